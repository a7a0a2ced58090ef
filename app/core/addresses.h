// Where the program and its makers are found. Whoever publishes a build fills these in. An empty address
// makes no request, and its link or button is not shown.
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

// Defaults of the settings of the two photo services. A service is offered only when all of its own are set.
constexpr char picasaAccountHost[] = "";  // such as "accounts.example.org"
constexpr char picasaAlbumHost[] = "";
constexpr char flickrRestHost[] = "";
constexpr char flickrAuthHost[] = "";
constexpr char flickrUploadHost[] = "";
constexpr char flickrApiKey[] = "";
constexpr char flickrSecret[] = "";

}  // namespace Address
