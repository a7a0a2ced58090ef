// The looks of the action Fantasy, which its panel shows too.
#pragma once

#include "libtvk/api/bitmap.h"

// Without a destination the result replaces the picture. False also when there is no such preset.
bool applyFantasyPreset(TVK_BITMAP* from, TVK_BITMAP* to, int preset);

// The panel offers all but the last, which only scripts reach.
const int offeredFantasyPresets = 13;
const char* fantasyPresetName(int preset);
