// One of the user's FTP sites.
#pragma once

#include <QString>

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

// Only the host name: the rest of a URL is not used, and may contain a password.
QString ftpHost(const FtpSite& site);
bool isSamePlace(const FtpSite& a, const FtpSite& b);
// The host field without any "user:password@", which must not be stored in clear text.
QString storedHost(const FtpSite& site);
