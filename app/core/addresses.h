// The web and mail addresses of the program, to be filled in by whoever publishes a build. With an empty
// address no request is made, and its link or button is hidden.
#pragma once

namespace Address {

constexpr char updateHost[] = "";  // such as "https://example.org"; the update check's files lie in its root
constexpr char download[] = "";
constexpr char website[] = "";
constexpr char forum[] = "";
constexpr char ghostscriptHelp[] = "";
constexpr char email[] = "";  // without "mailto:"
constexpr char twitter[] = "";
constexpr char facebook[] = "";

constexpr char mapHost[] = "https://www.google.com";  // of the links in QR codes; never asked by the program

// Default settings of the two photo services. A service is offered only if all of its settings are set.
constexpr char picasaAccountHost[] = "";  // such as "accounts.example.org"
constexpr char picasaAlbumHost[] = "";
constexpr char flickrRestHost[] = "";
constexpr char flickrAuthHost[] = "";
constexpr char flickrUploadHost[] = "";
constexpr char flickrApiKey[] = "";
constexpr char flickrSecret[] = "";

}  // namespace Address
