// For actions that treat red, green and blue differently.
#pragma once

#include <array>
#include <cstdint>

struct TVK_BITMAP;

// Converts a grey picture to true colour, and leaves others unchanged. False when out of memory.
bool letTakeColour(TVK_BITMAP* bitmap);

typedef std::array<uint8_t, 768> ChannelTables;  // red, green, blue
// A grey picture stays grey only if the three tables are equal.
bool applyChannelTables(TVK_BITMAP* bitmap, const ChannelTables& tables);
