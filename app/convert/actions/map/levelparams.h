// The values of "Levels". Each key holds a number for every set, each followed by a comma.
#pragma once

#include <array>

#include "app/core/paramlist.h"
#include "app/panels/widgets/tones/channellevels.h"

typedef std::array<ChannelLevels, 4> LevelSets;  // all channels, red, green, blue

// Missing values are neutral.
LevelSets readLevels(const ParamList& params);
void writeLevels(const LevelSets& sets, ParamList& params);
