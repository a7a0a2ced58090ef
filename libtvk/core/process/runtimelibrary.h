// External libraries that are loaded on first use.
#pragma once

#include <dlfcn.h>

#include <memory>
#include <mutex>

#include "libtvk/core/module.h"

// The functions that a module uses, under their own names; the types come from the library's header:
//
//   struct Decoder : RuntimeFunctions {
//       using RuntimeFunctions::RuntimeFunctions;
//       TVK_FUNCTION(WebPGetInfo)
//       TVK_FUNCTION(WebPDecode)
//   };
class RuntimeFunctions {
public:
    explicit RuntimeFunctions(void* library) : m_library(library) {}
    bool complete() const { return m_complete; }

protected:
    struct Address {
        void* place;
        template <class Function>
        operator Function*() const
        {
            return reinterpret_cast<Function*>(place);
        }
    };
    Address find(const char* name)
    {
        void* const place = dlsym(m_library, name);
        m_complete &= place != nullptr;
        return {place};
    }

private:
    void* m_library;
    bool m_complete = true;
};

#define TVK_FUNCTION(name) decltype(&::name) name = find(#name);

// An object that one of the library's functions frees: RuntimeOwned<opj_image_t> image(made,
// library.opj_image_destroy).
template <class Thing, class Argument = Thing>
using RuntimeOwned = std::unique_ptr<Thing, void (*)(Argument*)>;

// The library under the name that my_dlopen_plugin knows.
template <class Functions>
class RuntimeLibrary {
public:
    explicit RuntimeLibrary(const char* name) : m_name(name) {}

    // Null when the library or one of the functions is missing.
    const Functions* get()
    {
        const std::lock_guard<std::mutex> lock(m_guard);
        if (!m_functions && !(m_handle = my_dlopen_plugin(m_name, 1)))
            return nullptr;
        if (!m_functions)
            m_functions = std::make_unique<Functions>(m_handle);
        return m_functions->complete() ? m_functions.get() : nullptr;
    }
    // Called at shutdown, when no module is running.
    void close()
    {
        const std::lock_guard<std::mutex> lock(m_guard);
        m_functions.reset();
        if (m_handle)
            dlclose(m_handle);
        m_handle = nullptr;
    }

private:
    const char* m_name;
    std::mutex m_guard;
    void* m_handle = nullptr;
    std::unique_ptr<const Functions> m_functions;
};
