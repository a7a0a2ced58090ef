// Helpers for the writers of handheld device formats.
#pragma once

#include "libtvk/core/module.h"

// Starts a save whose rows are bit planes in which black has all bits set.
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
