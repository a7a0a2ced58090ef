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

// Of an address only the host: the rest is not used, and may hold a password.
QString ftpHost(const FtpSite& site);
// Without the "user:password@" of an address, which must not be stored in the clear.
QString storedHost(const FtpSite& site);
