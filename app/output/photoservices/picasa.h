// The client of the photo-album service: its sign-in, its Atom feed of albums, and uploads.
#pragma once

#include <QHash>
#include <QStringList>
#include <memory>

#include "app/output/photoservices/serviceaddresses.h"
#include "app/output/photoservices/webclient.h"

class QDomDocument;
class QDomElement;

struct PicasaSettings {
    void load(const QString& group);
    void save(const QString& group) const;

    QString user, password;
};

class Picasa : public WebClient {
    Q_OBJECT

public:
    enum Command { SignIn, AlbumList, Upload, NewAlbum };

    // Asynchronous. Each later emits commandFinished.
    void login(const QString& user, const QString& password);
    void list();
    void mkdir(const QString& title);
    // An empty album title means the default album.
    void upload(const QString& path, const QString& album);
    void upload(std::unique_ptr<QIODevice> device, const QString& name, const QString& album);

    QStringList albumList() const { return m_titles; }  // in the service's order

signals:
    void commandFinished(int command, bool error);

private:
    QNetworkRequest authorised(const QUrl& url) const;
    QUrl albumUrl(const QString& title) const;
    void await(Command command, QNetworkReply* reply);
    bool readReply(Command command, const QByteArray& body);
    bool readToken(const QByteArray& body);
    void parseDom(const QDomDocument& feed);
    void parseDomElement(const QDomElement& entry);

    const PicasaService m_service = PicasaService::load();
    QByteArray m_token;
    QStringList m_titles;
    QHash<QString, QString> m_links;  // by title
};
