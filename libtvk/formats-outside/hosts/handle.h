#pragma once

#include "libtvk/core/io/bytereader.h"
#include "plugins/interfaces/memoryhandle.h"

// Owns memory that a plug-in has returned.
struct OwnedHandle {
    OwnedHandle(tvkHandle given = nullptr) : handle(given) {}
    ~OwnedHandle() { tvkHandleFree(handle); }
    OwnedHandle(const OwnedHandle&) = delete;
    OwnedHandle& operator=(const OwnedHandle&) = delete;

    // Empty without a handle.
    ByteReader bytes() const
    {
        return ByteReader(handle ? tvkHandleBytes(handle) : nullptr, handle ? handle->Size : 0);
    }

    tvkHandle handle;
};
