// For actions that treat red, green and blue differently.
#pragma once

#include <array>
#include <cstdint>

struct TVK_BITMAP;

// A grey picture becomes true colour; others stay. False without memory.
bool letTakeColour(TVK_BITMAP* bitmap);

typedef std::array<uint8_t, 768> ChannelTables;  // red, green, blue
// A grey picture stays one only when the tables are equal.
bool applyChannelTables(TVK_BITMAP* bitmap, const ChannelTables& tables);
