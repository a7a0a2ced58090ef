// A libcurl handle for use in a Task. Certificates are always verified, proxy environment variables are
// ignored, and cancelling the task stops a transfer at once.
#pragma once

#include <curl/curl.h>

#include <QByteArrayList>
#include <QString>
#include <QVector>
#include <memory>
#include <mutex>

class TaskContext;

class CurlSession {
public:
    // With a null task the session cannot be cancelled and reports no progress.
    explicit CurlSession(TaskContext* task);
    ~CurlSession();
    CurlSession(const CurlSession&) = delete;
    CurlSession& operator=(const CurlSession&) = delete;

    // Sets a CA certificate file to use instead of the system's. Do not call while a session is running.
    static void setTrustedCertificates(const QString& path);

    CURL* handle() const { return m_handle; }
    template <class Value>
    void set(CURLoption option, Value value)
    {
        curl_easy_setopt(m_handle, option, value);
    }
    void setText(CURLoption option, const QString& text) { set(option, text.toUtf8().constData()); }

    CURLcode perform();

    // Results of the last perform().
    const QByteArray& received() const { return m_received; }
    QString curlError() const;
    const QByteArray& reply() const { return m_reply; }  // the server's last
    QString reason() const;                              // the server's last refusal, or else what broke

private:
    static int onSocket(void* session, curl_socket_t socket, curlsocktype purpose);
    static int onClose(void* session, curl_socket_t socket);
    static int onProgress(void* session, curl_off_t, curl_off_t, curl_off_t total, curl_off_t sent);
    static size_t onReply(char* line, size_t, size_t size, void* session);
    static size_t onData(char* data, size_t, size_t size, void* session);
    CURLcode transfer();
    void readLastWords(curl_socket_t socket);
    void shutDownSockets();

    TaskContext* const m_task;
    CURL* const m_handle;
    CURLM* const m_driver;  // keeps the connection from one perform to the next
    CURLcode m_result = CURLE_OK;
    char m_error[CURL_ERROR_SIZE] = {};
    QByteArray m_received, m_reply, m_refusal;
    bool m_isTransferring = false;
    std::mutex m_socketLock;
    QVector<curl_socket_t> m_sockets;  // the first one carries the commands
};

typedef std::unique_ptr<curl_slist, void (*)(curl_slist*)> CurlList;
CurlList curlList(const QByteArrayList& lines);

// For preventing injection: libcurl passes on line breaks, which would start another command or header.
bool hasControlCharacter(const QString& text);

QByteArray serverUrl(const QString& scheme, const QString& host, int port);  // empty for an invalid host
