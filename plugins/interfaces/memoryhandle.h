// Memory that a plug-in returns to the picture library, which frees it: a malloc block that starts with its
// size.
#pragma once

#include <cstddef>
#include <cstdlib>

struct alignas(std::max_align_t) tvkHandleHead {
    size_t Size;
};
typedef tvkHandleHead* tvkHandle;

// Returns zeroed memory, or null if there is not enough.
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
