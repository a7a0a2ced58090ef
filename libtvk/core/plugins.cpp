// The plug-in folder and libraries that are looked up at run time.
#include <dlfcn.h>
#include <unistd.h>

#include <climits>
#include <mutex>
#include <string>

#include "module.h"

namespace {

std::mutex guard;
std::string programFolder;  // with its closing "/"; empty until asked for
std::string pluginFolder;   // the one set, or found

std::string withSlash(std::string path)
{
    if (path.empty() || path.back() != '/')
        path += '/';
    return path;
}

std::string folderOf(const std::string& path)
{
    return path.substr(0, path.rfind('/') + 1);
}

std::string runningProgram()
{
    char path[PATH_MAX] = "/";
    return readlink("/proc/self/exe", path, sizeof path - 1) > 0 ? path : "/";
}

// Beside the program, or where an installed program has it.
std::string findFolder()
{
    if (programFolder.empty())
        programFolder = folderOf(runningProgram());
    const std::string beside = programFolder + "Plugins/";
    const std::string installed = programFolder + "../lib/ravinex/Plugins/";
    return access(beside.c_str(), X_OK) && !access(installed.c_str(), X_OK) ? installed : beside;
}

// What Debian calls a library.
const struct {
    const char *name, *systemName;
} systemLibraries[] = {
    {"openjp2", "libopenjp2.so.7"},    {"libwebp", "libwebp.so.7"},
    {"libwebpmux", "libwebpmux.so.3"}, {"libwebpdemux", "libwebpdemux.so.2"},
    {"charls", "libcharls.so.2"},      {"IlmImf", "libOpenEXR-3_1.so.30"},
    {"heif", "libheif.so.1"},
};

}  // namespace

void tvkSetExeArg(const char* programPath)
{
    const std::lock_guard<std::mutex> lock(guard);
    // A relative path would lead to the folder that the user happens to be in: libraries from there must not
    // run.
    programFolder = *programPath == '/' ? folderOf(programPath) : std::string();
}

void tvkSetPluginsPathname(const char* path)
{
    const std::lock_guard<std::mutex> lock(guard);
    pluginFolder = path && *path ? withSlash(path) : std::string();
}

const char* tvkPluginsGetPathname(char* buffer)
{
    static const int size = 1024;
    static thread_local char own[size];
    char* const answer = buffer ? buffer : own;
    const std::lock_guard<std::mutex> lock(guard);
    snprintf(answer, size, "%s", (pluginFolder.empty() ? findFolder() : pluginFolder).c_str());
    return answer;
}

void* my_dlopen_plugin(const char* name, int addSuffix)
{
    const std::string path = std::string(tvkPluginsGetPathname()) + name + (addSuffix ? ".so" : "");
    if (void* const library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL))
        return library;
    for (const auto& known : systemLibraries)
        if (!strcmp(known.name, name))
            return dlopen(known.systemName, RTLD_NOW | RTLD_LOCAL);
    return nullptr;
}
