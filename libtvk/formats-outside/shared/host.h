// Helpers for the format modules that pass their files to a plug-in or an external program.
#pragma once

#include "libtvk/core/process/program.h"
#include "libtvk/core/process/runtimelibrary.h"

// A library from the plug-in folder, loaded for the lifetime of this object.
class PluginFile {
public:
    explicit PluginFile(const char* name, bool addSuffix = true) : m_handle(my_dlopen_plugin(name, addSuffix))
    {
    }
    ~PluginFile()
    {
        if (m_handle)
            dlclose(m_handle);
    }
    PluginFile(const PluginFile&) = delete;
    PluginFile& operator=(const PluginFile&) = delete;

    // For optional entry points: null if the function is missing.
    template <class Function>
    Function* lookUp(const char* name) const
    {
        return m_handle ? reinterpret_cast<Function*>(dlsym(m_handle, name)) : nullptr;
    }

protected:
    void* const m_handle;
};

// A PluginFile with its required RuntimeFunctions. Converts to false if the library or any of them is
// missing.
template <class Functions>
struct Plugin : PluginFile, Functions {
    explicit Plugin(const char* name, bool addSuffix = true)
        : PluginFile(name, addSuffix), Functions(m_handle)
    {
    }
    explicit operator bool() const { return m_handle && Functions::complete(); }
};

#define TVK_OPTIONAL(plugin, name) (plugin).template lookUp<decltype(::name)>(#name)

// A scope guard, used to release the handles of external libraries.
template <class Function>
class AtEnd {
public:
    explicit AtEnd(Function function) : m_function(function) {}
    ~AtEnd() { m_function(); }
    AtEnd(const AtEnd&) = delete;
    AtEnd& operator=(const AtEnd&) = delete;

private:
    Function m_function;
};

// A default _ld_info with only the description set.
_ld_info tvkInfoNamed(const char* description);
// Runs the program until it ends or the load is stopped.
short tvkRunFor(_ld_fileio* context, const Program& program, const std::vector<std::string>& arguments,
                const ExchangeFolder& folder, int seconds = tvkLongestSeconds);
// Loads a PNG file that a plug-in or program wrote to the folder; tvkReadError if there is none.
short tvkLoadPngIn(const ExchangeFolder& folder, const char* name, _ld_fileio* context,
                   const char* description);
