// The URLs of the two photo services, from the settings groups "Picasa" and "Flickr". A host may include a
// port. Requests use HTTPS, except to a host written as "http://127.0.0.1".
#pragma once

#include <QUrl>

struct PicasaService {
    static PicasaService load();
    bool isSet() const { return !accounts.isEmpty() && !albums.isEmpty(); }

    QUrl accounts, albums;
};

struct FlickrService {
    static FlickrService load();
    bool isSet() const;

    QUrl rest, authorisation, upload;
    QString apiKey, secret;
};
