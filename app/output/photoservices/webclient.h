// The base of the two photo service clients. It follows no redirects and ignores no certificate errors. A
// reply's own error text is never used, because it quotes the URL, which may contain the token.
#pragma once

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <functional>
#include <optional>

class WebClient : public QObject {
    Q_OBJECT

public:
    explicit WebClient(QObject* parent = nullptr);

signals:
    void uploadProgress(int percent);  // -1 for unknown

protected:
    typedef QList<QPair<QString, QString>> Fields;
    typedef std::optional<QByteArray> Body;  // no value if the request failed

    static QByteArray encodeFields(const Fields& fields);  // as a query or a form
    static QByteArray contentType(const QString& fileName, QIODevice* content);

    void whenFinished(QNetworkReply* reply, const std::function<void(const Body&)>& handle);
    void followUpload(QNetworkReply* reply);

    QNetworkAccessManager m_network;
};
