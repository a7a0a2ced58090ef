/*
 * Carries out each FTP step as one libcurl request on a single session, which keeps the login and
 * the options from one request to the next. prepare() sets the address and puts the changing
 * options back to their defaults; the public methods then switch on what they need, and perform()
 * turns libcurl's code into a Result. SIZE, renames and deletions are sent as commands after the
 * transfer. The reply and the reason belong to the latest request, so callers must read them
 * before the next one.
 */
#include "app/output/ftp/ftpconnection.h"

#include <QFile>
#include <QRegularExpression>
#include <QUrl>

namespace {

const long longestListing = 300;  // seconds: a server may send names for ever

// In an FTP URL, a path is relative to the login folder unless its leading slash is escaped.
QByteArray encodedFolder(const QString& folder)
{
    // "/pub/my pics" becomes "%2F/pub/my%20pics/", "pub" becomes "pub/", and an empty folder stays
    // empty.
    QByteArray encoded = folder.startsWith('/') ? "%2F/" : "";
    for (const QString& part : folder.split('/', Qt::SkipEmptyParts))
        encoded += QUrl::toPercentEncoding(part) + '/';
    return encoded;
}

}  // namespace

FtpConnection::FtpConnection(const FtpSite& site, TaskContext* task)
    : m_session(task),
      m_serverUrl(serverUrl("ftp", ftpHost(site), site.port)),
      m_siteFolder(encodedFolder(site.path))
{
    // A line break would end the login command early, so perform() refuses such a login without
    // sending anything.
    m_isLoginValid = !hasControlCharacter(site.user + site.password);
    if (!site.user.isEmpty()) {
        m_session.setText(CURLOPT_USERNAME, site.user);
        m_session.setText(CURLOPT_PASSWORD, site.password);
    }
    if (!site.passive)
        m_session.set(CURLOPT_FTPPORT, "-");  // the address of the control connection
    // Otherwise libcurl would resolve "." and ".." in the path itself instead of leaving them to
    // the server.
    m_session.set(CURLOPT_PATH_AS_IS, 1L);
    m_session.set(CURLOPT_READFUNCTION, onRead);
    m_session.set(CURLOPT_READDATA, this);
}

// Sets up a request that changes to the folder and transfers nothing.
void FtpConnection::prepare(const QString& folder, const QString& name)
{
    const QByteArray url =
        m_serverUrl + '/' + m_siteFolder + encodedFolder(folder) + QUrl::toPercentEncoding(name);
    m_session.set(CURLOPT_URL, url.constData());
    // list() and put() switch these options the other way, and the session would keep that for the
    // next request.
    m_session.set(CURLOPT_UPLOAD, 0L);
    m_session.set(CURLOPT_NOBODY, 1L);
    m_session.set(CURLOPT_DIRLISTONLY, 0L);
    m_session.set(CURLOPT_FTP_CREATE_MISSING_DIRS, long(CURLFTP_CREATE_DIR_RETRY));
}

// libcurl itself refuses control characters in a path.
FtpConnection::Result FtpConnection::perform()
{
    if (m_serverUrl.isEmpty())
        return NoConnection;
    if (!m_isLoginValid)
        return LoginRefused;
    switch (m_session.perform()) {
        case CURLE_OK:
            return Done;
        case CURLE_LOGIN_DENIED:
            return LoginRefused;
        case CURLE_REMOTE_ACCESS_DENIED:
        case CURLE_URL_MALFORMAT:
            return FolderRefused;
        default:
            return Failed;
    }
}

FtpConnection::Result FtpConnection::logIn()
{
    prepare({}, {});
    // Replaces the address with the bare server, so that a bad site folder is not mistaken for a
    // bad login.
    m_session.set(CURLOPT_URL, m_serverUrl.constData());
    const Result result = perform();
    if (result == FolderRefused)  // libcurl gives the same code for a rejected user name
        return LoginRefused;
    return result == Failed ? NoConnection : result;
}

FtpConnection::Result FtpConnection::list(const QString& folder, QStringList& names)
{
    prepare(folder, {});
    m_session.set(CURLOPT_NOBODY, 0L);
    m_session.set(CURLOPT_DIRLISTONLY, 1L);
    m_session.set(CURLOPT_TIMEOUT, longestListing);
    Result result = perform();
    if (result == Done && m_session.reply().startsWith("450"))  // no files, or no permission
        result = Failed;
    // 0 means no limit. Without this, a long upload on the same session would be cut off after 300
    // seconds.
    m_session.set(CURLOPT_TIMEOUT, 0L);
    // Names that came before a failure are added too. Some servers send paths: "trip/a.jpg" with a
    // carriage return gives "a.jpg".
    for (const QString& line : QString::fromUtf8(m_session.received()).split('\n', Qt::SkipEmptyParts))
        names += line.section('/', -1).remove('\r');
    return result;
}

// The unnamed parameter is libcurl's item size, which is always 1, so "size" is the number of
// bytes.
size_t FtpConnection::onRead(char* data, size_t, size_t size, void* connection)
{
    auto* const self = static_cast<FtpConnection*>(connection);
    self->m_hasPutBegun = true;
    const qint64 count = self->m_file->read(data, qint64(size));
    // A read error must abort, because a return of 0 would mean the end of the file.
    return count < 0 ? CURL_READFUNC_ABORT : size_t(count);
}

FtpConnection::Result FtpConnection::put(QFile& file, const QString& folder, const QString& name)
{
    // The file must be open. Reading starts at its current position, so a second attempt needs a
    // seek to 0 first.
    m_file = &file;
    m_hasPutBegun = false;
    prepare(folder, name);
    m_session.set(CURLOPT_NOBODY, 0L);
    m_session.set(CURLOPT_UPLOAD, 1L);
    m_session.set(CURLOPT_INFILESIZE_LARGE, curl_off_t(file.size()));
    return performWith({"*SIZE " + name.toUtf8()});  // "*": the server may refuse it
}

std::optional<qint64> FtpConnection::keptSize() const
{
    const QByteArray fileStatus = "213 ";
    bool isNumber = false;
    // "213 5120" gives 5120. Another reply code, or text instead of a number, gives no size.
    const qint64 size = m_session.reply().mid(fileStatus.size()).toLongLong(&isNumber);
    return isNumber && m_session.reply().startsWith(fileStatus) ? std::optional(size) : std::nullopt;
}

std::optional<bool> FtpConnection::exists(const QString& folder, const QString& name)
{
    prepare(folder, name);
    // Calls the session directly, because perform() would hide the code for a missing file among
    // other failures.
    const CURLcode result = m_session.perform();
    if (result == CURLE_REMOTE_FILE_NOT_FOUND)
        return false;
    curl_off_t size = -1;
    curl_easy_getinfo(m_session.handle(), CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &size);
    return result == CURLE_OK && size >= 0 ? std::optional(true) : std::nullopt;
}

FtpConnection::Result FtpConnection::performWith(const QByteArrayList& commands)
{
    // The commands are sent as they stand, so a line break in a file name would begin another
    // command.
    if (hasControlCharacter(QString::fromUtf8(commands.join())))
        return Failed;
    const CurlList list = curlList(commands);
    m_session.set(CURLOPT_POSTQUOTE, list.get());
    const Result result = perform();
    // libcurl keeps only the pointer, so it must be cleared before the list is freed on return.
    m_session.set(CURLOPT_POSTQUOTE, static_cast<curl_slist*>(nullptr));
    return result;
}

bool FtpConnection::command(const QString& folder, const QByteArrayList& lines)
{
    prepare(folder, {});
    return performWith(lines) == Done;
}

bool FtpConnection::rename(const QString& folder, const QString& from, const QString& to)
{
    return command(folder, {"RNFR " + from.toUtf8(), "RNTO " + to.toUtf8()});
}

bool FtpConnection::forbidsToRename(const QString& folder, const QString& unusedName)
{
    const QRegularExpression refusal("^50\\d|denied|permi|privilege|allowed|rename/move failure",
                                     QRegularExpression::CaseInsensitiveOption);
    // The name does not exist, so a refusal alone proves nothing: "550 Permission denied" counts
    // as forbidden, "550 No such file" does not.
    return !command(folder, {"RNFR " + unusedName.toUtf8()}) && reason().contains(refusal);
}

bool FtpConnection::remove(const QString& folder, const QString& name)
{
    return command(folder, {"DELE " + name.toUtf8()});
}
