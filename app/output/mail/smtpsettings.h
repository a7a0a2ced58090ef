// The user's SMTP account.
#pragma once

#include <QString>

struct SmtpSettings {
    enum Auth { NoAuth, Login };
    enum Proxy { NoProxy, Socks5Proxy, HttpProxy };
    static constexpr int defaultPort = 25;

    void load(const QString& group);
    void save(const QString& group) const;

    QString address;  // of the sender
    QString server;
    int port = defaultPort;
    int auth = NoAuth;
    QString user, password;
    bool secure = false;  // TLS from the first byte, or after STARTTLS on port 587
    int proxy = NoProxy;
    QString proxyServer, proxyUser, proxyPassword;
    int proxyPort = defaultPort;
};
