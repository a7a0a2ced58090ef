// The FTP commands needed for an upload, on one connection. Each blocks until the server has replied.
//
// Folders are relative to the site's folder; they are empty or end with "/".
#pragma once

#include <optional>

#include "app/output/ftp/ftpsite.h"
#include "app/output/transfer/curlsession.h"

class QFile;

class FtpConnection {
public:
    enum Result { Done, NoConnection, LoginRefused, FolderRefused, Failed };

    FtpConnection(const FtpSite& site, TaskContext* task);

    void limitTime(long milliseconds) { m_session.set(CURLOPT_TIMEOUT_MS, milliseconds); }

    Result logIn();
    // These two make the folder when it is missing.
    Result list(const QString& folder, QStringList& names);
    Result put(QFile& file, const QString& folder, const QString& name);
    bool hasPutBegun() const { return m_hasPutBegun; }  // the server has opened the last put's file
    std::optional<qint64> keptSize() const;             // of that file, if the server tells it

    std::optional<bool> exists(const QString& folder, const QString& name);  // empty if unknown
    bool rename(const QString& folder, const QString& from, const QString& to);
    // Asks without renaming anything, by a name that no file has. Not every server that forbids it says so
    // then.
    bool forbidsToRename(const QString& folder, const QString& unusedName);
    bool remove(const QString& folder, const QString& name);

    QString reason() const { return m_session.reason(); }                 // of the last failure
    bool isRefused() const { return m_session.reply().startsWith('5'); }  // the last command, for good

private:
    static size_t onRead(char* data, size_t, size_t size, void* connection);
    void prepare(const QString& folder, const QString& name);
    Result perform();
    Result performWith(const QByteArrayList& commands);  // in the same folder, when all else is done
    bool command(const QString& folder, const QByteArrayList& lines);

    CurlSession m_session;
    QByteArray m_serverUrl, m_siteFolder;
    bool m_isLoginValid;
    QFile* m_file = nullptr;
    bool m_hasPutBegun = false;
};
