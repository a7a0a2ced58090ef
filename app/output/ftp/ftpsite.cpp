/*
 * Interprets the host field of a site, which may be a bare name or a whole address.
 */
#include "app/output/ftp/ftpsite.h"

#include <QUrl>

namespace {

QUrl addressOf(const FtpSite& site)
{
    const QString text = site.host.trimmed();
    return QUrl(text.startsWith("ftp://", Qt::CaseInsensitive) ? text : "ftp://" + text);
}

}  // namespace

QString ftpHost(const FtpSite& site)
{
    return addressOf(site).host();
}

bool isSamePlace(const FtpSite& a, const FtpSite& b)
{
    // The password and the options do not count.
    return ftpHost(a) == ftpHost(b) && a.port == b.port && a.user == b.user && a.path == b.path;
}

QString storedHost(const FtpSite& site)
{
    return site.host.contains('@') ? addressOf(site).toString(QUrl::RemoveUserInfo) : site.host;
}
