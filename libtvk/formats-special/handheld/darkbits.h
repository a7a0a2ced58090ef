// What the writers for small screens share.
#pragma once

#include "libtvk/core/module.h"

// Asks for rows of bit planes in which black has every bit set.
inline short startDarkBits(_sv_fileio* context, _sv_info& info, const char* description, int planes = 1,
                           uint32_t flags = 0)
{
    SaveInfoInit(&info);
    tvkSetText(info.Description, description);
    info.Flags = FlagInvertLevels | flags;
    info.NumberOfPlanes = int16_t(planes);
    return InitializeWriteBlock(context, &info);
}

inline void acceptOneBit(_tvk_savetype* list)
{
    tvkAccept(list, {tvkTypeBit});
}
