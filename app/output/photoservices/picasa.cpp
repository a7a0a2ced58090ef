/*
 * Sends each command to the album service as one HTTP request and reports its outcome later
 * through commandFinished. Every request passes through await, which has readReply check and store
 * the answer. Signing in yields the token that authorised puts into later requests, so login must
 * have succeeded before the others are used. Listing albums and creating one both fill m_titles
 * and m_links, where upload looks up the address for a title. An album must therefore be listed or
 * created before an upload can name it.
 */
#include "app/output/photoservices/picasa.h"

#include <QDomDocument>
#include <QFileInfo>
#include <QTimer>
#include <QXmlStreamWriter>

#include "app/core/settings/settingshelper.h"
#include "app/output/credentials/password.h"
#include "app/output/trace.h"
#include "libtvk/core/metadata/xmlextent.h"

namespace {

// The XML writer escapes the title, so characters such as "&" or "<" cannot break the entry.
QByteArray newAlbumEntry(const QString& title)
{
    const QString photos = "http://schemas.google.com/photos/2007";
    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    xml.setAutoFormatting(true);
    xml.setAutoFormattingIndent(1);
    xml.writeStartElement("entry");
    xml.writeDefaultNamespace("http://www.w3.org/2005/Atom");
    xml.writeNamespace("http://search.yahoo.com/mrss/", "media");
    xml.writeNamespace(photos, "gphoto");
    xml.writeEmptyElement("category");
    xml.writeAttribute("scheme", "http://schemas.google.com/g/2005#kind");
    xml.writeAttribute("term", photos + "#album");
    xml.writeStartElement("title");
    xml.writeAttribute("type", "text");
    xml.writeCharacters(title);
    // Closes the title and the entry, which are both still open here.
    xml.writeEndDocument();
    // Auto-formatting may put line breaks around the entry; this leaves just one, at the end.
    return bytes.trimmed() + '\n';
}

bool isSameServer(const QUrl& a, const QUrl& b)
{
    const int usualPort = a.scheme() == "https" ? 443 : 80;
    return a.scheme() == b.scheme() && a.host() == b.host() && a.port(usualPort) == b.port(usualPort);
}

}  // namespace

void PicasaSettings::load(const QString& group)
{
    CRijndael cipher = credentialCipher();
    const SettingsHelper store(group);
    store.readString(user, "user");
    password = decodePassword(cipher, store.value("password").toString());
}

void PicasaSettings::save(const QString& group) const
{
    CRijndael cipher = credentialCipher();
    SettingsHelper store(group);
    store.writeString(user, "user");
    store.writeString(encodePassword(cipher, password), "password");
}

void Picasa::login(const QString& user, const QString& password)
{
    QNetworkRequest request(m_service.accounts);
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/x-www-form-urlencoded");
    const QByteArray form = encodeFields({{"accountType", "HOSTED_OR_GOOGLE"},
                                          {"service", "lh2"},
                                          {"Email", user},
                                          {"Passwd", password},
                                          {"source", "Pexolt-Ravinex-1.10"}});
    // isSet requires both addresses, so sign-in already fails if only the album address was
    // refused.
    await(SignIn, m_service.isSet() ? m_network.post(request, form) : nullptr);
}

QNetworkRequest Picasa::authorised(const QUrl& url) const
{
    QNetworkRequest request(url);
    request.setRawHeader("Authorization", "GoogleLogin auth=" + m_token);
    return request;
}

void Picasa::list()
{
    await(AlbumList, m_network.get(authorised(m_service.albums)));
}

void Picasa::mkdir(const QString& title)
{
    QNetworkRequest request = authorised(m_service.albums);
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/atom+xml; charset=UTF-8");
    // The reply is the entry of the new album. readReply records it, so an upload can name the
    // album without another list.
    await(NewAlbum, m_network.post(request, newAlbumEntry(title)));
}

// Empty if the album is unknown, or if its link would send the token and the pictures to another server.
QUrl Picasa::albumUrl(const QString& title) const
{
    // The default album needs no listing: its address is the albums path plus a suffix,
    // ".../user/default/albumid/default".
    if (title.isEmpty())
        return QUrl(m_service.albums.toString() + "/albumid/default");
    const QUrl link(m_links.value(title));
    return isSameServer(link, m_service.albums) ? link : QUrl();
}

void Picasa::upload(const QString& path, const QString& album)
{
    upload(std::make_unique<QFile>(path), QFileInfo(path).fileName(), album);
}

void Picasa::upload(std::unique_ptr<QIODevice> device, const QString& name, const QString& album)
{
    const QUrl url = albumUrl(album);
    // On either failure the device is destroyed on return, and the error still arrives through
    // commandFinished.
    if (url.isEmpty() || !device->open(QIODevice::ReadOnly))
        return await(Upload, nullptr);
    QNetworkRequest request = authorised(url);
    // The device must be open by now, because the type is judged by its content before its name.
    request.setHeader(QNetworkRequest::ContentTypeHeader, contentType(name, device.get()));
    request.setHeader(QNetworkRequest::ContentLengthHeader, device->size());
    // Header values must be ASCII, so a name such as "a b.jpg" is sent as "a%20b.jpg".
    request.setRawHeader("Slug", QUrl::toPercentEncoding(name));
    QNetworkReply* const reply = m_network.post(request, device.get());
    // The network manager reads the device while sending but does not own it. As a child of the
    // reply it lives as long as the transfer and is deleted with it.
    device.release()->setParent(reply);
    followUpload(reply);
    await(Upload, reply);
}

// A null reply means that the request could not be made.
void Picasa::await(Command command, QNetworkReply* reply)
{
    const auto finish = [this, command](const Body& body) {
        emit commandFinished(command, !body || !readReply(command, *body));
    };
    // The timer keeps the promise that signals come after the calling method has returned, even if
    // nothing was sent. With this client as context, nothing runs once it is destroyed.
    if (reply)
        whenFinished(reply, finish);
    else
        QTimer::singleShot(0, this, [finish] { finish({}); });
}

bool Picasa::readReply(Command command, const QByteArray& body)
{
    if (command == SignIn)
        return readToken(body);
    const int deepestElement = 100;  // QDomDocument calls itself for each level, also for those of entities
    // These checks must precede the parser. A reply without a DOCTYPE cannot declare entities, so
    // the depth measured in the raw text is also that of the tree. UTF-16 text contains null bytes
    // and would hide the DOCTYPE from this byte search, so it is refused as well.
    if (body.contains('\0') || body.contains("<!DOCTYPE") ||
        extentOfXml({body.constData(), size_t(body.size())}).depth > deepestElement)
        return false;
    QDomDocument document;
    // Namespace processing is on because localName is empty without it. A body that does not parse
    // gives a null element, which fails the name check below.
    const QDomElement root = document.setContent(body, true) ? document.documentElement() : QDomElement();
    if (root.localName() != (command == AlbumList ? "feed" : "entry"))
        return false;
    if (command == NewAlbum)
        parseDomElement(root);
    if (command == AlbumList)
        parseDom(document);
    return true;
}

bool Picasa::readToken(const QByteArray& body)
{
    const QByteArray key = "Auth=";
    // Cleared first, so that a reply without the key does not leave the token of an earlier
    // sign-in.
    m_token.clear();
    // The reply is a list of "name=value" lines: from "SID=1" and "Auth=abc" the token becomes
    // "abc". Trimming also removes a carriage return.
    for (const QByteArray& line : body.split('\n')) {
        if (line.trimmed().startsWith(key))
            m_token = line.trimmed().mid(key.size());
    }
    // The token goes into an HTTP header, so it must be printable ASCII.
    return !m_token.isEmpty() &&
           std::all_of(m_token.begin(), m_token.end(), [](char c) { return c >= ' ' && c <= '~'; });
}

void Picasa::parseDom(const QDomDocument& feed)
{
    QDomElement entry = feed.documentElement().firstChildElement("entry");
    // A feed without entries is only logged; the command still counts as successful.
    if (entry.isNull())
        qCDebug(outputTrace, "Can't find tag 'entry'");
    for (; !entry.isNull(); entry = entry.nextSiblingElement("entry"))
        parseDomElement(entry);
}

void Picasa::parseDomElement(const QDomElement& entry)
{
    const QString title = entry.firstChildElement("title").text();
    // Listing again adds no title twice. If two entries share a title, it keeps its first position
    // in the list, while the link is that of the later entry.
    if (!m_links.contains(title))
        m_titles += title;
    m_links[title] = entry.firstChildElement("link").attribute("href");
}
