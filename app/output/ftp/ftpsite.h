// The user's FTP sites, in the settings group "FTP".
#pragma once

#include <QString>
#include <QVector>

struct FtpSite {
    QString name;
    QString host;  // may be written as an "ftp://" address
    QString user;  // empty for an anonymous login
    QString password;
    int port = 21;
    QString path;  // empty for the login folder
    bool overwrite = false;
    bool passive = true;
    bool resize = false;  // only for uploads from the site dialog
    int width = 1024, height = 768;
};

// Of an address only the host: the rest is not used, and may hold a password.
QString ftpHost(const FtpSite& site);

QVector<FtpSite> readFtpSites();
void writeFtpSites(const QVector<FtpSite>& sites, const QString& defaultName);

// Replaces the names with those of all sites. Answers the index of the one that was shown last, or -1.
int ftpList(QStringList& names);
