// The client of the photo-sharing service: signed REST requests, the sign-in through a browser, and uploads.
#pragma once

#include <QMap>

#include "app/output/photoservices/serviceaddresses.h"
#include "app/output/photoservices/webclient.h"

typedef QMap<QString, QString> FlickrAccounts;  // tokens by user name

void loadFlickrAccounts(FlickrAccounts& accounts, const QString& group);
void saveFlickrAccounts(const FlickrAccounts& accounts, const QString& group);

class Flickr : public WebClient {
    Q_OBJECT

public:
    typedef QMap<QString, QString> Parameters;

    void setToken(const QString& token) { m_token = token; }
    QUrl buildUrl(QUrl base, const Parameters& parameters) const;  // signed
    QUrl authenticationUrl(const QString& frob, const QString& permissions) const;

    // Asynchronous. Each later emits either the signal named beside it or error().
    void login();                                               // authorisationNeeded
    void getToken(const QString& frob);                         // logged
    void upload(const QString& fileName, const QString& path);  // uploaded

signals:
    void authorisationNeeded(const QString& frob);  // the user must open authenticationUrl(frob)
    void logged(const QString& userName, const QString& fullName, const QString& token);
    void uploaded();
    void error(int code, const QString& message);  // the service's error code, or -1

private:
    // A parsed reply: element texts keyed by element name, attributes keyed as "element/attribute".
    typedef QMap<QString, QString> Results;
    typedef std::function<void(const Results&)> Handler;

    Parameters withIdentity(Parameters parameters) const;
    Fields signedFields(const Parameters& parameters) const;
    QNetworkReply* get(const QString& method, Parameters arguments);
    void await(QNetworkReply* reply, const QString& element, const Handler& handle);
    void failLater(const QString& message);

    const FlickrService m_service = FlickrService::load();
    QString m_token;
};
