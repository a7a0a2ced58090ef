/*
 * Builds the service URLs from the settings, with built-in hosts as fallback. Each goes through
 * endpoint, which returns an empty URL for a host it refuses, and isSet then tells the clients
 * that the service cannot be used.
 */
#include "app/output/photoservices/serviceaddresses.h"

#include "app/core/addresses.h"
#include "app/core/settings/settingshelper.h"

namespace {

// Empty if the host is invalid, or if tokens would be sent unencrypted.
QUrl endpoint(const SettingsHelper& group, const char* key, const char* fallback, const QString& path)
{
    const QString host = group.value(key, fallback).toString().trimmed();
    QUrl url = QUrl(host.contains("://") ? host : "https://" + host)
                   .adjusted(QUrl::RemoveUserInfo | QUrl::RemoveQuery | QUrl::RemoveFragment);
    // Replaces any path given in the setting, so only scheme, host and port come from there.
    url.setPath(path);
    const bool isSafe = url.scheme() == "https" || (url.scheme() == "http" && url.host() == "127.0.0.1");
    return isSafe && url.isValid() && !url.host().isEmpty() ? url : QUrl();
}

}  // namespace

PicasaService PicasaService::load()
{
    const SettingsHelper group("Picasa");
    // The values follow the order in which the struct declares its members.
    return {endpoint(group, "accountHost", Address::picasaAccountHost, "/accounts/ClientLogin"),
            endpoint(group, "albumHost", Address::picasaAlbumHost, "/data/feed/api/user/default")};
}

FlickrService FlickrService::load()
{
    const SettingsHelper group("Flickr");
    return {endpoint(group, "restHost", Address::flickrRestHost, "/services/rest/"),
            endpoint(group, "authHost", Address::flickrAuthHost, "/services/auth/"),
            endpoint(group, "uploadHost", Address::flickrUploadHost, "/services/upload/"),
            group.value("apiKey", Address::flickrApiKey).toString(),
            group.value("secret", Address::flickrSecret).toString()};
}

bool FlickrService::isSet() const
{
    // One refused address or an empty key disables the whole service.
    return !rest.isEmpty() && !authorisation.isEmpty() && !upload.isEmpty() && !apiKey.isEmpty() &&
           !secret.isEmpty();
}
