// Outside libraries that are looked up when they are first needed.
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
    explicit RuntimeFunctions(void* library) : library_(library) {}
    bool complete() const { return complete_; }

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
        void* const place = dlsym(library_, name);
        complete_ &= place != nullptr;
        return {place};
    }

private:
    void* library_;
    bool complete_ = true;
};

#define TVK_FUNCTION(name) decltype(&::name) name = find(#name);

// What a function of the library releases: RuntimeOwned<opj_image_t> image(made, library.opj_image_destroy).
template <class Thing, class Argument = Thing>
using RuntimeOwned = std::unique_ptr<Thing, void (*)(Argument*)>;

// The library under the name that my_dlopen_plugin knows.
template <class Functions>
class RuntimeLibrary {
public:
    explicit RuntimeLibrary(const char* name) : name_(name) {}

    // Null when the library or one of the functions is missing.
    const Functions* get()
    {
        const std::lock_guard<std::mutex> lock(guard_);
        if (!functions_ && !(handle_ = my_dlopen_plugin(name_, 1)))
            return nullptr;
        if (!functions_)
            functions_ = std::make_unique<Functions>(handle_);
        return functions_->complete() ? functions_.get() : nullptr;
    }
    // For the end of the picture library, when no module is at work.
    void close()
    {
        const std::lock_guard<std::mutex> lock(guard_);
        functions_.reset();
        if (handle_)
            dlclose(handle_);
        handle_ = nullptr;
    }

private:
    const char* name_;
    std::mutex guard_;
    void* handle_ = nullptr;
    std::unique_ptr<const Functions> functions_;
};
