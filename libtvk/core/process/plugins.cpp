// The plug-in folder and libraries that are looked up at run time.
#include <dlfcn.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <mutex>
#include <string>

#include "libtvk/api/library.h"
#include "libtvk/core/module.h"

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

// CMakeLists.txt defines their names on this system.
const struct {
    const char *name, *systemName;
} systemLibraries[] = {
    {"openjp2", openjp2_name},
    {"libwebp", webp_name},
    {"libwebpdemux", webpdemux_name},
    {"charls", charls_name},
    {"IlmImf", OpenEXR_name},
    {"heif", heif_name},
    {"avif", avif_name},
    {"jxl", jxl_name},
    {"sqlite3", sqlite3_name},
};

const char* systemNameOf(const char* name)
{
    for (const auto& known : systemLibraries)
        if (!strcmp(known.name, name))
            return known.systemName;
    return nullptr;
}

std::string pluginPath(const char* name, bool addSuffix)
{
    return std::string(tvkPluginsGetPathname()) + name + (addSuffix ? ".so" : "");
}

// Looks in the dynamic loader's search path.
bool isInstalled(const char* file)
{
    void* const program = dlopen(nullptr, RTLD_LAZY);
    Dl_serinfo facts;
    if (!program || dlinfo(program, RTLD_DI_SERINFOSIZE, &facts))
        return false;
    std::vector<char> memory(facts.dls_size);
    Dl_serinfo* const folders = reinterpret_cast<Dl_serinfo*>(memory.data());
    *folders = facts;
    if (dlinfo(program, RTLD_DI_SERINFO, folders))
        return false;
    return std::any_of(
        folders->dls_serpath, folders->dls_serpath + folders->dls_cnt,
        [&](const Dl_serpath& folder) { return !access((withSlash(folder.dls_name) + file).c_str(), R_OK); });
}

}  // namespace

void tvkSetExeArg(const char* programPath)
{
    const std::lock_guard<std::mutex> lock(guard);
    // A relative path would depend on the current folder, from which no library may be loaded.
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
    if (void* const library = dlopen(pluginPath(name, addSuffix).c_str(), RTLD_NOW | RTLD_LOCAL))
        return library;
    const char* const systemName = systemNameOf(name);
    return systemName ? dlopen(systemName, RTLD_NOW | RTLD_LOCAL) : nullptr;
}

int tvkHasPlugin(const char* name)
{
    if (!access(pluginPath(name, true).c_str(), R_OK))
        return true;
    const char* const systemName = systemNameOf(name);
    if (!systemName || isInstalled(systemName))
        return systemName != nullptr;
    // The loader's own cache may know it elsewhere.
    void* const library = dlopen(systemName, RTLD_LAZY | RTLD_LOCAL);
    if (library)
        dlclose(library);
    return library != nullptr;
}

std::vector<std::string> tvkMissingLibraries()
{
    std::vector<std::string> missing;
    for (const auto& known : systemLibraries)
        if (!tvkHasPlugin(known.name))
            missing.push_back(known.systemName);
    return missing;
}
