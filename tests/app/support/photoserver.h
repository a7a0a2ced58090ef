// A mock of both photo services on 127.0.0.1. It writes its own address into the settings.
#pragma once

#include <QSslSocket>
#include <QTcpServer>

#include "app/core/settings/settingshelper.h"
#include "tests/app/support/picturefolder.h"

class PhotoServer : private QTcpServer {
public:
    struct Request {
        QByteArray line;  // without the protocol
        QMap<QByteArray, QByteArray> headers;
        QByteArray body;
    };

    // Speaks HTTPS when it gets a folder that holds cert.pem and key.pem.
    explicit PhotoServer(const QString& certificates = {}, const QByteArray& name = "127.0.0.1")
        : m_certificates(certificates), m_name(name)
    {
        EXPECT_TRUE(listen(QHostAddress::LocalHost));
        for (const char* const key : {"accountHost", "albumHost"})
            SettingsHelper("Picasa").setValue(key, QString(host()));
        SettingsHelper flickr("Flickr");
        for (const char* const key : {"restHost", "authHost", "uploadHost"})
            flickr.setValue(key, QString(host()));
        flickr.setValue("apiKey", "key");
        flickr.setValue("secret", "secret");
    }

    QByteArray host() const
    {
        return (m_certificates.isEmpty() ? "http://" : "https://") + m_name + ':' +
               QByteArray::number(serverPort());
    }
    static QByteArray reply(const QByteArray& body, const QByteArray& status = "200 OK")
    {
        return "HTTP/1.1 " + status + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" +
               body;
    }

    QList<Request> requests;
    // Overrides the reply to a request, by its number from 0. An empty value means no reply at all.
    QMap<int, QByteArray> otherReplies;
    PictureFolder folder;  // the uploads

private:
    void incomingConnection(qintptr descriptor) override
    {
        auto* const socket = new QSslSocket(this);
        socket->setSocketDescriptor(descriptor);
        connect(socket, &QTcpSocket::readyRead, [this, socket] { read(socket); });
        if (m_certificates.isEmpty())
            return;
        socket->setLocalCertificate(m_certificates + "/cert.pem");
        socket->setPrivateKey(m_certificates + "/key.pem", QSsl::Ec);
        socket->startServerEncryption();
    }

    void read(QTcpSocket* socket)
    {
        const QByteArray bytes = socket->peek(socket->bytesAvailable());
        const int end = bytes.indexOf("\r\n\r\n");
        if (end < 0)
            return;
        QByteArrayList lines = bytes.left(end).split('\n');
        Request request = {lines.takeFirst().replace(" HTTP/1.1\r", ""), {}, bytes.mid(end + 4)};
        for (const QByteArray& line : lines)
            request.headers[line.left(line.indexOf(':'))] = line.mid(line.indexOf(':') + 1).trimmed();
        if (request.body.size() < request.headers.value("Content-Length").toInt())
            return;
        socket->readAll();
        const int number = requests.size();
        requests += request;
        socket->write(otherReplies.contains(number) ? otherReplies[number] : reply(answer(request)));
    }

    QByteArray album(const QByteArray& title) const
    {
        return "<entry xmlns='http://www.w3.org/2005/Atom'><title>" + title + "</title><link href='" +
               host() + "/album/" + title + "'/></entry>";
    }

    static QByteArray between(const QByteArray& text, const QByteArray& before, const QByteArray& after)
    {
        const int start = text.indexOf(before) + before.size();
        return text.mid(start, text.indexOf(after, start) - start);
    }

    void keep(const QByteArray& encodedName, const QByteArray& content)
    {
        QFile file(folder.path(QUrl::fromPercentEncoding(encodedName)));
        ASSERT_TRUE(file.open(QIODevice::NewOnly));
        file.write(content);
    }

    QByteArray answer(const Request& request)
    {
        if (request.line == "POST /accounts/ClientLogin")
            return "SID=1\nnoise\nAuth=to=ken\r\n";
        if (request.line == "GET /data/feed/api/user/default")
            return "<feed xmlns='http://www.w3.org/2005/Atom'>" + album("Rome") + album("Oslo") + "</feed>";
        if (request.line == "POST /data/feed/api/user/default")
            return album(between(request.body, "<title type=\"text\">", "<"));
        if (request.line.contains("getFrob"))
            return "<rsp stat='ok'><frob>f 1</frob></rsp>";
        if (request.line.contains("getToken"))
            return "<rsp stat='ok'><auth><token>t1</token><user username='ann' fullname='A'/></auth></rsp>";
        if (request.line == "POST /services/upload/") {
            const QByteArray photo = request.body.mid(request.body.indexOf("name=\"photo\""));
            keep(between(photo, "filename=\"", "\""), between(photo, "\r\n\r\n", "\r\n-------="));
            return "<rsp stat='ok'><photoid>1</photoid></rsp>";
        }
        keep(request.headers["Slug"], request.body);
        return album("picture");
    }

    const QString m_certificates;
    const QByteArray m_name;
};
