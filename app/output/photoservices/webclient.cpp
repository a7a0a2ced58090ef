#include "app/output/photoservices/webclient.h"

#include <QAuthenticator>
#include <QMimeDatabase>
#include <QTimer>

#include "app/output/trace.h"

namespace {

const int stallMilliseconds = 120000;
const qint64 largestReply = 16 << 20;

}  // namespace

WebClient::WebClient(QObject* parent) : QObject(parent)
{
    m_network.setRedirectPolicy(QNetworkRequest::ManualRedirectPolicy);
    m_network.setTransferTimeout(stallMilliseconds);
    // Unhandled, both make the request fail. These connections only log the reason.
    connect(&m_network, &QNetworkAccessManager::sslErrors, this,
            [](QNetworkReply*, const QList<QSslError>& errors) {
                qCDebug(outputTrace, "onSslErrors %s", qPrintable(errors.value(0).errorString()));
            });
    connect(&m_network, &QNetworkAccessManager::authenticationRequired, this,
            [] { qCDebug(outputTrace, "onAuthenticationRequired "); });
}

QByteArray WebClient::encodeFields(const Fields& fields)
{
    QByteArrayList items;
    for (const auto& [key, value] : fields)
        items += QUrl::toPercentEncoding(key) + '=' + QUrl::toPercentEncoding(value);
    return items.join('&');
}

QByteArray WebClient::contentType(const QString& fileName, QIODevice* content)
{
    // Check the content first: an output may have kept the extension of its source.
    const QMimeDatabase types;
    const QMimeType type = types.mimeTypeForData(content);
    const bool isPicture = type.name().startsWith("image/");
    return (isPicture ? type : types.mimeTypeForFile(fileName, QMimeDatabase::MatchExtension))
        .name()
        .toLatin1();
}

// The connection is queued, with the manager as context, so that the handler does not run for replies that
// finish because the client is being destroyed.
void WebClient::whenFinished(QNetworkReply* reply, const std::function<void(const Body&)>& handle)
{
    connect(reply, &QNetworkReply::readyRead, reply, [reply] {
        if (reply->bytesAvailable() > largestReply)
            reply->abort();
    });
    // Replies are short, so one that still goes on so long after the request never ends.
    auto* const limit = new QTimer(reply);
    connect(limit, &QTimer::timeout, reply, &QNetworkReply::abort);
    connect(reply, &QNetworkReply::uploadProgress, limit, [limit] { limit->start(); });
    limit->start(stallMilliseconds);
    const auto finish = [reply, handle] {
        const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        const bool isSuccess = reply->error() == QNetworkReply::NoError && status / 100 == 2;
        if (!isSuccess)
            qCDebug(outputTrace, "ERROR ReplyFinished : %d, status %d", int(reply->error()), status);
        const Body body = isSuccess ? Body(reply->readAll()) : std::nullopt;
        reply->deleteLater();
        handle(body);
    };
    connect(reply, &QNetworkReply::finished, &m_network, finish, Qt::QueuedConnection);
}

void WebClient::followUpload(QNetworkReply* reply)
{
    connect(reply, &QNetworkReply::uploadProgress, this, [this](qint64 sent, qint64 total) {
        if (total != 0)
            emit uploadProgress(total < 0 ? -1 : qRound(100.0 * double(sent) / double(total)));
    });
}
