// Memory that a plug-in hands over to the picture library, which releases it: a block of malloc with its size
// in front.
#pragma once

#include <cstddef>
#include <cstdlib>

struct alignas(std::max_align_t) tvkHandleHead {
    size_t Size;
};
typedef tvkHandleHead* tvkHandle;

// Cleared; null without memory.
inline tvkHandle tvkHandleAlloc(size_t size)
{
    const tvkHandle handle = static_cast<tvkHandle>(calloc(1, sizeof(tvkHandleHead) + size));
    if (handle)
        handle->Size = size;
    return handle;
}

inline unsigned char* tvkHandleBytes(tvkHandle handle)
{
    return reinterpret_cast<unsigned char*>(handle + 1);
}

inline void tvkHandleFree(tvkHandle handle)
{
    free(handle);
}
