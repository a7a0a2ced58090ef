#include "app/output/photoservices/flickr.h"

#include <QCryptographicHash>
#include <QFile>
#include <QHttpMultiPart>
#include <QRandomGenerator>
#include <QTimer>
#include <QXmlStreamReader>

#include "app/core/settings/settingshelper.h"
#include "app/output/credentials/password.h"

namespace {

const int ownError = -1;

QByteArray md5Hex(const QString& text)
{
    return QCryptographicHash::hash(text.toLatin1(), QCryptographicHash::Md5).toHex();
}

QByteArray makeBoundary()
{
    return "-----=" + md5Hex(QString::number(QRandomGenerator::system()->generate64())) + "--";
}

QHttpPart formPart(const QString& name, const QByteArray& moreDisposition)
{
    QHttpPart part;
    part.setRawHeader("Content-Disposition", "form-data; name=\"" + name.toLatin1() + '"' + moreDisposition);
    return part;
}

struct UploadRequest {
    QUrl url;
    QList<QPair<QString, QString>> parameters;
    QString fileName;
    QByteArray contentType;
    std::unique_ptr<QFile> file;  // already open; streamed during the upload
};

QNetworkReply* postMultipart(UploadRequest upload, QNetworkAccessManager& network)
{
    auto* const form = new QHttpMultiPart;
    form->setBoundary(makeBoundary());
    for (const auto& [key, value] : qAsConst(upload.parameters)) {
        QHttpPart part = formPart(key, {});
        part.setBody(value.toUtf8());
        form->append(part);
    }
    QHttpPart photo =
        formPart("photo", "; filename=\"" + QUrl::toPercentEncoding(upload.fileName, " ") + '"');
    photo.setRawHeader("Content-Type", upload.contentType);
    photo.setBodyDevice(upload.file.get());
    upload.file.release()->setParent(form);
    form->append(photo);

    QNetworkRequest request(upload.url);
    request.setHeader(QNetworkRequest::ContentTypeHeader,
                      "multipart/form-data; boundary=" + form->boundary());
    QNetworkReply* const reply = network.post(request, form);
    form->setParent(reply);
    return reply;
}

// Raises an error in the reader if the XML is not a reply from the service.
QMap<QString, QString> readResponse(QXmlStreamReader& xml)
{
    QMap<QString, QString> results;
    QString element;
    while (!xml.atEnd()) {
        xml.readNext();
        if (xml.isStartElement()) {
            if (element.isEmpty() && xml.name() != "rsp")
                xml.raiseError(Flickr::tr("Sent data are not RSP!"));
            element = xml.name().toString();
            for (const QXmlStreamAttribute& attribute : xml.attributes())
                results[element + '/' + attribute.name()] = attribute.value().toString();
        } else if (xml.isCharacters() && !xml.isWhitespace()) {
            results[element] += xml.text();
        }
    }
    return results;
}

}  // namespace

void loadFlickrAccounts(FlickrAccounts& accounts, const QString& group)
{
    CRijndael cipher = credentialCipher();
    const QVariantMap stored = SettingsHelper(group).value("account").toMap();
    for (auto account = stored.begin(); account != stored.end(); ++account)
        accounts[account.key()] = decodePassword(cipher, account->toString());
}

void saveFlickrAccounts(const FlickrAccounts& accounts, const QString& group)
{
    CRijndael cipher = credentialCipher();
    QVariantMap stored;
    for (auto account = accounts.begin(); account != accounts.end(); ++account)
        stored[account.key()] = encodePassword(cipher, *account);
    SettingsHelper(group).setValue("account", stored);
}

Flickr::Parameters Flickr::withIdentity(Parameters parameters) const
{
    parameters["api_key"] = m_service.apiKey;
    if (!m_token.isEmpty())
        parameters["auth_token"] = m_token;
    return parameters;
}

Flickr::Fields Flickr::signedFields(const Parameters& parameters) const
{
    Fields fields;
    QString text = m_service.secret;
    for (auto parameter = parameters.begin(); parameter != parameters.end(); ++parameter) {
        fields.append({parameter.key(), *parameter});
        text += parameter.key() + *parameter;
    }
    fields.append({"api_sig", md5Hex(text)});
    return fields;
}

QUrl Flickr::buildUrl(QUrl base, const Parameters& parameters) const
{
    base.setQuery(encodeFields(signedFields(parameters)));
    return base;
}

QUrl Flickr::authenticationUrl(const QString& frob, const QString& permissions) const
{
    return buildUrl(m_service.authorisation,
                    {{"api_key", m_service.apiKey}, {"frob", frob}, {"perms", permissions}});
}

QNetworkReply* Flickr::get(const QString& method, Parameters arguments)
{
    arguments["method"] = method;
    return m_network.get(QNetworkRequest(buildUrl(m_service.rest, withIdentity(arguments))));
}

void Flickr::login()
{
    m_token.clear();
    await(get("flickr.auth.getFrob", {}), "frob",
          [this](const Results& results) { emit authorisationNeeded(results["frob"]); });
}

void Flickr::getToken(const QString& frob)
{
    await(get("flickr.auth.getToken", {{"frob", frob}}), "token", [this](const Results& results) {
        m_token = results["token"];
        emit logged(results["user/username"], results["user/fullname"], m_token);
    });
}

void Flickr::upload(const QString& fileName, const QString& path)
{
    auto file = std::make_unique<QFile>(path);
    if (!file->open(QIODevice::ReadOnly))
        return failLater(tr("%1 could not be read.").arg(path));
    const QByteArray type = contentType(fileName, file.get());
    QNetworkReply* const reply = postMultipart(
        {m_service.upload, signedFields(withIdentity({})), fileName, type, std::move(file)}, m_network);
    followUpload(reply);
    await(reply, "photoid", [this](const Results&) { emit uploaded(); });
}

// A reply counts as a success only if its status is "ok" and it contains the element.
void Flickr::await(QNetworkReply* reply, const QString& element, const Handler& handle)
{
    whenFinished(reply, [this, element, handle](const Body& body) {
        const QString unknown = tr("An error has occured!!");
        if (!body)
            return emit error(ownError, unknown);
        QXmlStreamReader xml(*body);
        const Results results = readResponse(xml);
        if (xml.hasError())
            emit error(ownError, xml.errorString());
        else if (results["rsp/stat"] == "ok" && results.contains(element))
            handle(results);
        else if (!results["err/msg"].isEmpty())
            emit error(results["err/code"].toInt(), results["err/msg"]);
        else
            emit error(ownError, unknown);
    });
}

void Flickr::failLater(const QString& message)
{
    QTimer::singleShot(0, this, [this, message] { emit error(ownError, message); });
}
