#pragma once

#include "libtvk/edit/edit.h"

// What each bit of the "flags" of Clean metadata removes.
const tvkRemoveFlags cleanedKindOfBit[] = {tvkRemoveComments,  tvkRemoveExif, tvkRemoveXmp,
                                           tvkRemoveThumbnail, tvkRemoveIptc, tvkRemoveIcc};
