/*
 * Drives one libcurl easy handle through a multi handle, which keeps the connection open between
 * transfers. The constructor points libcurl's callbacks at the session. perform() clears the last
 * results, and during the transfer the callbacks collect the body, the last reply line and any
 * refusal, from which reason() picks the message. Sockets are listed as libcurl opens them and
 * dropped as it closes them, under a lock, because cancelling shuts them down from another thread.
 */
#include "app/output/transfer/curlsession.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QUrl>
#include <algorithm>

#include "app/output/transfer/task.h"

namespace {

const long connectSeconds = 30, stallSeconds = 120;  // no limit on a transfer that makes progress
const int pollMilliseconds = 5;
// 64 << 20 is 67,108,864 bytes. The refusal limit is both the size of the read buffer in
// readLastWords() and the length of text that onReply() keeps.
const int largestDownload = 64 << 20, longestRefusal = 2000;

// Shared by all sessions and read without a lock, only when one is constructed. A change does not
// reach sessions that exist already.
QString trustedCertificates;

CURL* newHandle()
{
    // A local static is initialized once, even if two threads create their first session together.
    // If it fails, every handle is null and transfer() returns CURLE_FAILED_INIT.
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    return started == CURLE_OK ? curl_easy_init() : nullptr;
}

CurlSession& asSession(void* pointer)
{
    return *static_cast<CurlSession*>(pointer);
}

}  // namespace

CurlSession::CurlSession(TaskContext* task) : m_task(task), m_handle(newHandle()), m_driver(curl_multi_init())
{
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);  // do not wait for a pending DNS lookup
    set(CURLOPT_PROXY, "");
    set(CURLOPT_NOPROXY, "");
    set(CURLOPT_CONNECTTIMEOUT, connectSeconds);
    set(CURLOPT_SERVER_RESPONSE_TIMEOUT, stallSeconds);
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, stallSeconds);
    if (!trustedCertificates.isEmpty())
        setText(CURLOPT_CAINFO, trustedCertificates);

    set(CURLOPT_ERRORBUFFER, m_error);
    set(CURLOPT_SOCKOPTFUNCTION, onSocket);
    set(CURLOPT_CLOSESOCKETFUNCTION, onClose);
    set(CURLOPT_XFERINFOFUNCTION, onProgress);
    set(CURLOPT_HEADERFUNCTION, onReply);
    set(CURLOPT_WRITEFUNCTION, onData);
    // The callbacks are static, so each gets the session as its data pointer and recovers it with
    // asSession().
    for (const CURLoption data : {CURLOPT_SOCKOPTDATA, CURLOPT_CLOSESOCKETDATA, CURLOPT_XFERINFODATA,
                                  CURLOPT_HEADERDATA, CURLOPT_WRITEDATA})
        set(data, this);
    set(CURLOPT_NOPROGRESS, m_task ? 0L : 1L);
    if (m_task)
        m_task->setInterrupt([this] { shutDownSockets(); });
}

CurlSession::~CurlSession()
{
    // The connection belongs to the multi handle and is still open after this.
    curl_easy_cleanup(m_handle);
    curl_multi_cleanup(m_driver);  // sends QUIT, which must remain interruptible
    // Cancelling holds the task's lock while it calls the interrupt, and setInterrupt() takes the
    // same lock. So no call can still be using this session once it is gone.
    if (m_task)
        m_task->setInterrupt({});
}

void CurlSession::setTrustedCertificates(const QString& path)
{
    trustedCertificates = path;
}

CURLcode CurlSession::perform()
{
    m_received.clear();
    m_reply.clear();
    m_refusal.clear();
    // If the transfer never starts, libcurl writes nothing here, and an old text would pass for
    // the new error.
    m_error[0] = '\0';
    m_result = m_task && m_task->isCancelled() ? CURLE_ABORTED_BY_CALLBACK : transfer();
    return m_result;
}

// Not curl_easy_perform, which notices a new FTP data connection up to a second late, for each file.
CURLcode CurlSession::transfer()
{
    if (curl_multi_add_handle(m_driver, m_handle) != CURLM_OK)
        return CURLE_FAILED_INIT;
    int running = 0, unread = 0;
    m_isTransferring = true;
    // A round waits at most 5 ms, so a connection that the poll does not yet watch is noticed
    // soon.
    while (curl_multi_perform(m_driver, &running) == CURLM_OK && running)
        curl_multi_poll(m_driver, nullptr, 0, pollMilliseconds, nullptr);
    // Only one handle was added, so the first message is about its end. There is none if
    // curl_multi_perform() itself failed.
    const CURLMsg* const end = curl_multi_info_read(m_driver, &unread);
    // The result is copied now because the message does not survive removing the handle.
    const CURLcode result = end && end->msg == CURLMSG_DONE ? end->data.result : CURLE_FAILED_INIT;
    curl_multi_remove_handle(m_driver, m_handle);
    // Cleared only after the removal, which may close a broken connection: readLastWords() needs
    // the flag to be set then.
    m_isTransferring = false;
    return result;
}

QString CurlSession::curlError() const
{
    if (m_error[0])
        return QString::fromUtf8(m_error);
    return m_result == CURLE_OK ? QString() : curl_easy_strerror(m_result);
}

// The server's own words come first, as they say more than libcurl's description of the failure.
QString CurlSession::reason() const
{
    if (!m_refusal.isEmpty())
        return QString::fromUtf8(m_refusal).trimmed();
    if (curlError().startsWith("response reading failed"))  // "(errno: 115)", whatever was last
        return QCoreApplication::translate("CurlSession", "The connection to the server has broken off.");
    return curlError();
}

// The progress callback alone is not enough to cancel: a silent server would delay closing the connection.
void CurlSession::shutDownSockets()
{
    // shutdown() wakes a blocked wait but leaves the descriptor open, since closing it is up to
    // libcurl and onClose().
    const std::lock_guard lock(m_socketLock);
    for (const curl_socket_t socket : qAsConst(m_sockets))
        shutdown(socket, SHUT_RDWR);
}

int CurlSession::onSocket(void* session, curl_socket_t socket, curlsocktype purpose)
{
    CurlSession& self = asSession(session);
    // Keeps programs started meanwhile from inheriting the connection and holding it open.
    fcntl(socket, F_SETFD, FD_CLOEXEC);
    const std::lock_guard lock(self.m_socketLock);
    if (purpose == CURLSOCKTYPE_IPCXN)  // accepted sockets are closed without onClose
        self.m_sockets += socket;
    // Cancelling sets the flag before it shuts down the listed sockets. A socket added too late
    // for that therefore finds the flag set here.
    return self.m_task && self.m_task->isCancelled() ? CURL_SOCKOPT_ERROR : CURL_SOCKOPT_OK;
}

int CurlSession::onClose(void* session, curl_socket_t socket)
{
    CurlSession& self = asSession(session);
    // Done before locking: it can wait for a second, and a cancelling thread would have to wait
    // for the lock as long.
    self.readLastWords(socket);
    // Held until the socket is closed, so that shutDownSockets() cannot hit a new descriptor with
    // the same number.
    const std::lock_guard lock(self.m_socketLock);
    self.m_sockets.removeOne(socket);
    return close(socket);
}

// When an upload breaks, libcurl does not read why the server has ended it, as "552 Disk full".
void CurlSession::readLastWords(curl_socket_t socket)
{
    const int longestMilliseconds = 1000;
    const bool isUsed = m_isTransferring && !m_reply.isEmpty() && m_sockets.value(0, -1) == socket;
    const bool isCancelled = m_task && m_task->isCancelled();
    char text[longestRefusal];
    pollfd state = {socket, POLLIN, 0};
    // poll() comes last, so the wait of up to a second happens only for the command connection of
    // a running transfer that has had a reply but no refusal.
    if (!isUsed || isCancelled || !m_refusal.isEmpty() || poll(&state, 1, longestMilliseconds) <= 0)
        return;
    const ssize_t size = recv(socket, text, sizeof text, MSG_DONTWAIT);
    for (QByteArray& line : QByteArray(text, int(qMax<ssize_t>(0, size))).split('\n')) {
        // "552 Disk full" gives 552 and is passed on as if libcurl had read it. Binary data or an
        // empty line gives 0 and is skipped.
        if (line.left(3).toInt() > 99)  // encrypted ones are no text
            onReply(line.data(), 1, size_t(line.size()), this);
    }
}

int CurlSession::onProgress(void* session, curl_off_t, curl_off_t, curl_off_t total, curl_off_t sent)
{
    // The task is not null here, as the constructor turns progress off without one. A nonzero
    // return makes libcurl abort.
    TaskContext& task = *asSession(session).m_task;
    task.setProgress(sent, total);
    return task.isCancelled();
}

// FTP and SMTP replies begin with a three-digit code; 4xx and 5xx are refusals.
size_t CurlSession::onReply(char* line, size_t, size_t size, void* session)
{
    const char goodbye[] = "221";  // the reply to QUIT must not clear the refusal before it
    QByteArray& refusal = asSession(session).m_refusal;
    asSession(session).m_reply = QByteArray(line, int(size)).trimmed();
    // Refusal lines add up, and the oldest text is cut off first. After "550 No access", a "221
    // Bye" changes only the last reply, while a "250 OK" also empties the refusal.
    if (size > 3 && (line[0] == '4' || line[0] == '5'))
        refusal = (refusal + QByteArray(line, int(size)).trimmed() + '\n').right(longestRefusal);
    else if (size > 3 && line[0] >= '1' && line[0] <= '3' && qstrncmp(line, goodbye, 3) != 0)
        refusal.clear();
    return size;
}

size_t CurlSession::onData(char* data, size_t, size_t size, void* session)
{
    QByteArray& received = asSession(session).m_received;
    received.append(data, int(size));
    // Returning less than was offered makes libcurl end the transfer with a write error, which
    // bounds the memory a server can fill.
    return received.size() <= largestDownload ? size : 0;
}

// The strings are copied, but libcurl does not copy the list when it is set as an option: it must
// outlive the transfers that use it. No lines give a null list.
CurlList curlList(const QByteArrayList& lines)
{
    curl_slist* list = nullptr;
    for (const QByteArray& line : lines)
        list = curl_slist_append(list, line.constData());
    return {list, curl_slist_free_all};
}

// Covers tabs and null characters as well as line breaks.
bool hasControlCharacter(const QString& text)
{
    return std::any_of(text.begin(), text.end(),
                       [](QChar c) { return c.category() == QChar::Other_Control; });
}

QByteArray serverUrl(const QString& scheme, const QString& host, int port)
{
    QUrl url;
    url.setScheme(scheme);
    url.setHost(host.trimmed());
    url.setPort(port);
    return url.host().isEmpty() ? QByteArray() : url.toEncoded();
}
