// The list of sites, in the settings group "FTP".
#include <QDataStream>

#include "app/core/settings/settingshelper.h"
#include "app/output/credentials/password.h"
#include "app/output/ftp/dlgftp.h"

namespace {

// readList() skips records with any other number. It must change whenever the fields, their types
// or their order change.
const qint32 recordVersion = 1;

// Keys count from 1. The first gap ends the list.
QByteArray record(SettingsHelper& group, int number)
{
    return group.store().value(QString::number(number)).toByteArray();
}

}  // namespace

QVector<FtpSite> DlgFtp::readList()
{
    SettingsHelper group("FTP");
    QVector<FtpSite> sites;
    for (int number = 1; !record(group, number).isEmpty(); ++number) {
        QDataStream in(record(group, number));
        qint32 version = 0;
        in >> version;
        if (version != recordVersion)
            continue;
        FtpSite site;
        in >> site.name >> site.host >> site.user >> site.password >> site.port >> site.path >>
            site.overwrite >> site.passive >> site.resize >> site.width >> site.height;
        CRijndael cipher = credentialCipher();
        site.password = decodePassword(cipher, site.password);
        // The stream keeps its first error, so one check after the last field also catches a
        // record that ends too early.
        if (in.status() == QDataStream::Ok)
            sites += site;
    }
    return sites;
}

std::optional<FtpSite> DlgFtp::findSite(const QString& name)
{
    // The comparison is case-sensitive, and the first of several equal names wins.
    for (const FtpSite& site : readList()) {
        if (site.name == name)
            return site;
    }
    return {};
}

void DlgFtp::writeList(const QVector<FtpSite>& sites, const QString& defaultName)
{
    CRijndael cipher = credentialCipher();
    SettingsHelper group("FTP");
    // With three sites stored and two left, key "3" would otherwise come back as a site. "default"
    // converts to 0 and is kept.
    for (const QString& key : group.store().childKeys()) {
        if (key.toInt() > 0)
            group.store().remove(key);
    }
    int number = 0;
    for (const FtpSite& site : sites) {
        QByteArray bytes;
        // QDataStream stores no field names, so the order must be the one in which readList()
        // reads.
        QDataStream(&bytes, QIODevice::WriteOnly)
            << recordVersion << site.name << storedHost(site) << site.user
            << encodePassword(cipher, site.password) << site.port << site.path << site.overwrite
            << site.passive << site.resize << site.width << site.height;
        group.store().setValue(QString::number(++number), bytes);
    }
    group.writeString(defaultName, "default");
}

int DlgFtp::ftpList(QStringList& names)
{
    names.clear();
    for (const FtpSite& site : readList())
        names += site.name;
    // The index follows the stored order, which the dialog's m_sites shares. It is -1 if the
    // default name belongs to no stored site.
    return names.indexOf(SettingsHelper("FTP").value("default").toString());
}
