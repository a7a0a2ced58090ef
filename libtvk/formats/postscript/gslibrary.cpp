/*
 * Settles on a path or bare name for libgs.so, overwriting the outputs as it moves from one
 * candidate to the next. Our own copy counts only if it is readable; the last resort is the plain
 * name, which the loader has to find.
 */
#include "libtvk/formats/postscript/gslibrary.h"

#include <glob.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "libtvk/api/library.h"

namespace {

// Empty when there is none.
std::string newestInstalled()
{
    glob_t found = {};
    // The result is ignored: without a match, gl_pathc stays 0. Order does not matter, as the loop
    // seeks the highest number.
    glob("/usr/{local/lib,lib64,lib/*-linux-gnu*,lib}/libgs.so.[0-9]*", GLOB_BRACE | GLOB_NOSORT, nullptr,
         &found);
    std::string newest;
    long highest = 0;
    for (size_t i = 0; i < found.gl_pathc; ++i) {
        const long version = strtol(strstr(found.gl_pathv[i], ".so.") + 4, nullptr, 10);
        if (version > highest) {
            highest = version;
            newest = strrchr(found.gl_pathv[i], '/') + 1;  // the loader picks the one for this processor
        }
    }
    globfree(&found);
    // Keeps only the major version: "libgs.so.10.02" becomes "libgs.so.10". An empty name stays
    // empty.
    return newest.substr(0, newest.find('.', strlen("libgs.so.")));
}

}  // namespace

bool GSLocateDll(std::string* library, std::string* folder)
{
    const std::string own = std::string(tvkPluginsGetPathname()) + "gs/";
    *library = own + "bin/libgs.so";
    *folder = own + "lib";
    if (!access(library->c_str(), R_OK))
        return true;
    // PEXOLT_GS_LIB has an effect only together with PEXOLT_GS_DLL.
    const char *const namedLibrary = getenv("PEXOLT_GS_DLL"), *const namedFolder = getenv("PEXOLT_GS_LIB");
    *library = namedLibrary ? namedLibrary : "libgs.so";
    *folder = namedLibrary && namedFolder ? namedFolder : "";
    if (const std::string installed = folder->empty() ? newestInstalled() : ""; !installed.empty())
        *library = installed;
    return false;
}
