// What the modules share that hand their files to a plug-in or a program.
#pragma once

#include "libtvk/core/process/program.h"
#include "libtvk/core/process/runtimelibrary.h"

// A library of the plug-in folder, loaded for one call.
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

    // For entry points that may be missing. Null then.
    template <class Function>
    Function* lookUp(const char* name) const
    {
        return m_handle ? reinterpret_cast<Function*>(dlsym(m_handle, name)) : nullptr;
    }

protected:
    void* const m_handle;
};

// The same with the RuntimeFunctions that it must have. False when it or one of them is missing.
template <class Functions>
struct Plugin : PluginFile, Functions {
    explicit Plugin(const char* name, bool addSuffix = true)
        : PluginFile(name, addSuffix), Functions(m_handle)
    {
    }
    explicit operator bool() const { return m_handle && Functions::complete(); }
};

#define TVK_OPTIONAL(plugin, name) (plugin).template lookUp<decltype(::name)>(#name)

// Calls the function at the end of the scope, for the handles of outside libraries.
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

// An _ld_info that has only its format's name yet.
_ld_info tvkInfoNamed(const char* description);
// Runs the program until it ends or the load is stopped.
short tvkRunFor(_ld_fileio* context, const Program& program, const std::vector<std::string>& arguments,
                const ExchangeFolder& folder);
// The PNG file that was left in the folder; tvkReadError without one.
short tvkLoadPngIn(const ExchangeFolder& folder, const char* name, _ld_fileio* context,
                   const char* description);
