// Where the two photo services are found: keys of the groups "Picasa" and "Flickr". A host may have a port.
// Requests use HTTPS; only a host written as "http://127.0.0.1" is reached without it.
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
