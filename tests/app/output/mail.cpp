// Mails to a real server, through real proxies, and to the desktop's client.
#include <utime.h>
#include <QStandardPaths>
#include <QTcpServer>
#include <QTcpSocket>

#include "app/output/handover.h"
#include "app/output/mail/clientmail.h"
#include "app/output/mail/email.h"
#include "app/output/transfer/curlsession.h"
#include "app/output/transfer/task.h"
#include "tests/app/output/output.h"
#include "tests/app/support/certificate.h"
#include "tests/app/support/runs.h"
#include "tests/app/support/servers.h"

namespace {

class Mail : public Output {
protected:
    Mail() { options.recipient = "you@example.org"; }
    ~Mail() override { CurlSession::setTrustedCertificates({}); }

    // The reason of a failure, which the user has been shown.
    QString send(const QStringList& files, const SmtpSettings& account)
    {
        const Delivery delivery = sendEmail(&window, files, {}, options, account, task);
        EXPECT_EQ(std::exchange(messages, {}).join('|'), delivery.reason);
        EXPECT_EQ(delivery.state == Delivery::Failed, !delivery.reason.isEmpty());
        EXPECT_FALSE(delivery.reason.contains(serverPassword));
        return delivery.reason;
    }

    EmailOptions options;
    Task task;
};

TEST_F(Mail, ArrivesAsWrittenAndNoTextAddsAHeader)
{
    MailServer server;
    options.recipient = "Zoë <you@example.org>";
    options.subject = "Grüße aus 東京 😀 and more\r\nBcc: spy@example.org";
    options.text = "one\n.\ntwo ü";
    const QString oddName = "é\"\r\nBcc: x.png";
    EXPECT_EQ(send(add({"a/x.png=3", "b/x.png=5", oddName + "=7"}), server.account()), "");

    auto got = server.folder.contents(), sent = folder.contents();
    EXPECT_EQ(QString(got.take("mail.txt")),
              "me@example.org\nyou@example.org\nContent-Type Date From Message-ID Mime-Version Subject To\n" +
                  options.subject + "\none\n.\ntwo ü\n----------------\n\n");
    EXPECT_TRUE(got ==
                (QMap<QString, QByteArray>{
                    {"x.png", sent["a/x.png"]}, {"x_1.png", sent["b/x.png"]}, {oddName, sent[oddName]}}));
}

TEST_F(Mail, TellsWhyItFailed)
{
    MailServer server("login");
    const QStringList files = add({"a.png=3"});
    const struct {
        std::function<void(SmtpSettings&, EmailOptions&)> spoil;
        const char* reason;
    } cases[] = {
        {[](auto& account, auto&) { account.password = "wrong"; }, "Authentication failed: 535"},
        {[](auto& account, auto&) { account.port = 1; }, "Connection failed: "},
        {[](auto& account, auto&) { account.server = "a/b@127.0.0.1"; }, "Connection failed: The server's"},
        {[](auto& account, auto&) { account.server.clear(); },
         "Your address or your mail server is missing."},
        {[](auto& account, auto&) { account.address = " "; }, "Your address or your mail server is missing."},
        {[](auto&, auto& mail) { mail.recipient.clear(); }, "The recipient is missing."},
        {[](auto& account, auto&) { account.address = "nobody@x"; }, "Sender rejected: 550 Unknown sender"},
        {[](auto& account, auto&) { account.address = "a@x>\r\nRCPT TO:<spy@x"; }, "Sender rejected: \""},
        {[](auto&, auto& mail) { mail.recipient = "nobody@x"; }, "Recipient rejected: 550 Unknown recipient"},
        {[](auto&, auto& mail) { mail.recipient = "a@x>\r\nRCPT TO:<spy@x"; }, "Recipient rejected: \""},
    };
    for (const auto& c : cases) {
        SmtpSettings account = server.accountWithLogin();
        options.recipient = "you@example.org";
        c.spoil(account, options);
        EXPECT_EQ(send(files, account).left(int(strlen(c.reason))), c.reason);
    }
    options.recipient = "you@example.org";
    EXPECT_TRUE(send(files + QStringList("missing"), server.account()).contains("could not be attached"));
    EXPECT_EQ(server.folder.pictures(), "");
}

TEST_F(Mail, UsesTlsOnlyWithAGoodCertificate)
{
    const CertificateFolder keys;
    const QStringList files = add({"a.png=3"});
    for (const QString kind : {"tls", "starttls"}) {
        MailServer server("login " + kind, keys.path());
        SmtpSettings account = server.accountWithLogin();
        account.secure = kind == "tls";
        CurlSession::setTrustedCertificates({});
        EXPECT_TRUE(send(files, account).startsWith("Connection failed: SSL certificate problem"));
        CurlSession::setTrustedCertificates(keys.path("cert.pem"));
        SmtpSettings misnamed = account;
        misnamed.server = "localhost";
        EXPECT_TRUE(send(files, misnamed).startsWith("Connection failed: SSL"));
        EXPECT_EQ(server.folder.pictures(), "");
        EXPECT_EQ(send(files, account), "");
    }
}

TEST_F(Mail, TellsWhenThePasswordCouldBeRead)
{
    const CertificateFolder keys;
    CurlSession::setTrustedCertificates(keys.path("cert.pem"));
    for (const QString kind : {"login", "login starttls"}) {
        MailServer server(kind, keys.path());
        SmtpSettings account = server.accountWithLogin();
        const QString warning = sendEmail(&window, {}, {}, options, account, task).warning;
        EXPECT_EQ(warning, kind == "login" ? "The password went to 127.0.0.1 without encryption." : "");
        account.password = "wrong";
        EXPECT_EQ(sendEmail(&window, {}, {}, options, account, task).warning, warning);
    }
}

// As from a network that suppresses the server's offer.
TEST_F(Mail, SendsNoReadablePasswordToTheSubmissionPort)
{
    QByteArray received;
    QTcpServer proxy;  // plays the mail server too
    ASSERT_TRUE(proxy.listen(QHostAddress::LocalHost));
    QObject::connect(&proxy, &QTcpServer::newConnection, [&] {
        QTcpSocket* const client = proxy.nextPendingConnection();
        QObject::connect(client, &QTcpSocket::readyRead, [&received, client] {
            const QByteArray line = client->readAll();
            received += line;
            client->write(line.startsWith("CONNECT") ? "HTTP/1.1 200 OK\r\n\r\n220 test\r\n"
                          : line.startsWith("EHLO")  ? "250-test\r\n250 AUTH PLAIN LOGIN\r\n"
                                                     : "250 OK\r\n");
        });
    });
    SmtpSettings account;
    account.address = "me@example.org";
    account.server = "example.org";
    account.port = 587;
    account.auth = SmtpSettings::Login;
    account.user = serverUser;
    account.password = serverPassword;
    account.proxy = SmtpSettings::HttpProxy;
    account.proxyServer = "127.0.0.1";
    account.proxyPort = proxy.serverPort();
    for (const bool secure : {false, true}) {
        account.secure = secure;
        EXPECT_TRUE(send({}, account).startsWith("Connection failed: "));
        EXPECT_TRUE(received.contains("EHLO"));
        EXPECT_FALSE(received.contains("AUTH")) << received.constData();
        received.clear();
    }
}

TEST_F(Mail, GoesThroughTheChosenProxyOnly)
{
    MailServer server;
    qputenv("all_proxy", "socks5://127.0.0.1:1");
    qputenv("no_proxy", "*");
    for (const int kind : {SmtpSettings::Socks5Proxy, SmtpSettings::HttpProxy}) {
        QTcpServer freePort;
        ASSERT_TRUE(freePort.listen(QHostAddress::LocalHost));
        const quint16 port = freePort.serverPort();
        freePort.close();
        const bool isSocks = kind == SmtpSettings::Socks5Proxy;
        const QString password = isSocks ? "p%41:@" : "pass";
        QProcess proxy;
        if (isSocks) {
            proxy.start("microsocks",
                        {"-i", "127.0.0.1", "-p", QString::number(port), "-u", "bob", "-P", password});
        } else {
            QFile config(folder.path("proxy.conf"));
            config.open(QIODevice::WriteOnly);
            config.write("Listen 127.0.0.1\nBasicAuth bob pass\nPort " + QByteArray::number(port) + '\n');
            config.close();
            proxy.start("tinyproxy", {"-d", "-c", config.fileName()});
        }
        ASSERT_TRUE(QTest::qWaitFor(
            [&] {
                QTcpSocket probe;
                probe.connectToHost(QHostAddress::LocalHost, port);
                return probe.waitForConnected();
            },
            60000));

        SmtpSettings account = server.account();
        account.proxy = kind;
        account.proxyServer = "127.0.0.1";
        account.proxyPort = port;
        account.proxyUser = "bob";
        account.proxyPassword = "wrong";
        EXPECT_TRUE(send({}, account).startsWith("Connection failed: "));
        account.proxyPassword = password;
        EXPECT_EQ(send({}, account), "");
        proxy.kill();
        proxy.waitForFinished();
    }
    qunsetenv("no_proxy");
    EXPECT_EQ(send({}, server.account()), "");
    qunsetenv("all_proxy");
}

TEST_F(Mail, ReducesConvertsAndPacksWhatTheOptionsAskFor)
{
    const QStringList files = add({"big.png=640", "big.JPEG=8", "small.png=4"});
    const struct {
        int size;
        bool useJPEG, zip;
        const char* attachments;
    } cases[] = {
        {EmailOptions::Original, true, false, "big.JPEG=8 big.jpg=640 small.jpg=4"},
        {EmailOptions::Small, false, false, "big.JPEG=8 big.jpg=320 small.png=4"},
        {EmailOptions::Small, true, true, "big.jpg=320 big_1.jpg=8 small.jpg=4"},
    };
    for (const auto& c : cases) {
        MailServer server;
        options.size = c.size;
        options.useJPEG = c.useJPEG;
        options.zip = c.zip;
        EXPECT_EQ(send(files, server.account()), "");
        const QString archive = server.folder.path("archive.zip");
        EXPECT_EQ(runs("unzip", {archive, "-d", server.folder.path()}), c.zip);
        QFile::remove(archive);
        QFile::remove(server.folder.path("mail.txt"));
        EXPECT_EQ(server.folder.pictures(), c.attachments);
    }
}

// Nobody knows whether the user sends it.
TEST_F(Mail, KeepsTheOriginalsOfWhatTheClientGets)
{
    class Client : public OutputTarget {
        Delivery deliver(const Outputs& outputs, QWidget*) override
        {
            return Delivery::passedOn(outputs.folder);
        }
        void abort() override {}
    };
    const QStringList originals = add({"x.png=3"});
    HandOver(std::make_unique<Client>()).run({}, {SourceFile(originals[0])}, nullptr);
    EXPECT_EQ(folder.pictures(), "x.png=3");
}

TEST_F(Mail, GoesToTheClientAsCopiesThatLastAWeek)
{
    const PictureFolder programs;
    const auto addProgram = [&](const QString& name, const QByteArray& script) {
        QFile file(programs.path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("#!/bin/sh\n" + script) &&
                    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    };
    const QByteArray usualPath = qgetenv("PATH");
    qputenv("PATH", QFile::encodeName(programs.path()) + ':' + usualPath);
    addProgram("xdg-email", "printf '%s\\n' \"$@\" >\"$0.part\" && mv \"$0.part\" \"$0.txt\"");
    addProgram("xdg-mime", "true");
    options.useClient = true;
    options.subject = "a&bcc=b";
    const QStringList files = add({"it's,a.png=3"});
    EXPECT_TRUE(send(files, {}).startsWith("No e-mail program is set up"));

    addProgram("xdg-mime", "echo client.desktop");
    const Delivery delivery = sendEmail(&window, files, {}, options, {}, task);
    qputenv("PATH", usualPath);
    EXPECT_EQ(delivery.state, Delivery::PassedOn);
    ASSERT_TRUE(QTest::qWaitFor([&] { return QFile::exists(programs.path("xdg-email.txt")); }, 60000));
    const QString copy = delivery.folder + "/it_s_a.png";
    EXPECT_EQ(QString(programs.contents()["xdg-email.txt"]),
              "--utf8\n--attach\n" + copy +
                  "\nmailto:you@example.org?subject=a%26bcc%3Db&body=%0D%0A----------------%0D%0A%0D%0A\n");

    removeOldMailFolders();
    EXPECT_TRUE(QFile::exists(copy));
    const time_t old = time(nullptr) - 8 * 24 * 3600;
    const utimbuf times = {old, old};
    utime(QFile::encodeName(delivery.folder), &times);
    removeOldMailFolders();
    EXPECT_FALSE(QFile::exists(delivery.folder));
}

}  // namespace
