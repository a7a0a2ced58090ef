#include "app/output/mail/smtpsettings.h"

#include "app/core/settings/settingshelper.h"
#include "app/output/credentials/password.h"

void SmtpSettings::load(const QString& group)
{
    CRijndael cipher = credentialCipher();
    const SettingsHelper store(group);
    store.readString(address, "address");
    store.readString(server, "server");
    store.readInt(port, "port", defaultPort);
    store.readInt(auth, "auth", NoAuth);
    store.readString(user, "user");
    password = decodePassword(cipher, store.value("password").toString());
    store.readBool(secure, "secure", false);
    store.readInt(proxy, "proxy", NoProxy);
    store.readString(proxyServer, "proxyServer");
    store.readString(proxyUser, "proxyUser");
    proxyPassword = decodePassword(cipher, store.value("proxyPassword").toString());
    store.readInt(proxyPort, "proxyPort", defaultPort);
}

void SmtpSettings::save(const QString& group) const
{
    CRijndael cipher = credentialCipher();
    SettingsHelper store(group);
    store.writeString(address, "address");
    store.writeString(server, "server");
    store.writeInt(port, "port");
    store.writeInt(auth, "auth");
    store.writeString(user, "user");
    store.writeString(encodePassword(cipher, password), "password");
    store.writeBool(secure, "secure");
    store.writeInt(proxy, "proxy");
    store.writeString(proxyServer, "proxyServer");
    store.writeString(proxyUser, "proxyUser");
    store.writeString(encodePassword(cipher, proxyPassword), "proxyPassword");
    store.writeInt(proxyPort, "proxyPort");
}
