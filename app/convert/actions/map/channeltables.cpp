/*
 * Applies a table per channel, converting grey pictures first if needed.
 */
#include "app/convert/actions/map/channeltables.h"

#include <algorithm>

#include "libtvk/api/pixeltype.h"
#include "libtvk/api/tone.h"

bool letTakeColour(TVK_BITMAP* bitmap)
{
    return bitmap->Type != tvkTypeGrey || !tvkMakeTrueColour(bitmap);
}

bool applyChannelTables(TVK_BITMAP* bitmap, const ChannelTables& tables)
{
    // Compares each entry with the one 256 before it: green with red, blue with green.
    const bool areEqual = std::equal(tables.begin() + 256, tables.end(), tables.begin());
    return (areEqual || letTakeColour(bitmap)) && !tvkApplyLutMore(bitmap, nullptr, nullptr, tables.data());
}
