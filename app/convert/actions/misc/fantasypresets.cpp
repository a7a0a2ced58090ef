/*
 * Keeps a table of looks, each a name and a function that turns one picture into another, and runs
 * them by index. Most entries are library operations, some wrapped to fix their extra arguments,
 * and one is built here from two steps. An index from the caller is checked before a look is
 * applied, but not when a name is asked for.
 */
#include "app/convert/actions/misc/fantasypresets.h"

#include <iterator>

#include "libtvk/api/look.h"
#include "libtvk/api/pattern.h"
#include "libtvk/api/tone.h"

namespace {

short xRay(TVK_BITMAP* from, TVK_BITMAP* to)
{
    if (const short stop = tvkDesaturate(from, to, nullptr))
        return stop;
    // The grey picture is in the destination if there is one and otherwise in the source, so the
    // second step works in place on whichever holds it.
    return tvkNegate(to ? to : from, nullptr, nullptr);
}

// Scripts store the indexes of these presets.
const struct {
    const char* name;
    // Returns 0 for success, as the library does.
    short (*apply)(TVK_BITMAP* from, TVK_BITMAP* to);
} presets[] = {
    {"PhotoBar", tvkPhotoBar},
    {"Pop", [](auto from, auto to) { return tvkPop(from, to, 4); }},
    {"Pop", [](auto from, auto to) { return tvkPop(from, to, 0); }},
    {"Hope", tvkHope},
    {"Stamp", [](auto from, auto to) { return tvkStamp(from, to, 10); }},
    {"Charcoal", tvkCharcoal},
    {"Thermal 1", [](auto from, auto to) { return tvkThermal(from, to, from->Width / 50); }},
    {"Thermal 2", tvkThermal3},
    {"Tritone", tvkTritone},
    {"Silver", tvkSilver},
    {"XRay", xRay},
    {"Mars", tvkMars},
    {"Night vision", [](auto from, auto to) { return tvkNightVision(from, to, false, 0, 0); }},
    {"Night vision", [](auto from, auto to) { return tvkNightVision(from, to, true, 1.4, 1.3); }},
};

}  // namespace

bool applyFantasyPreset(TVK_BITMAP* from, TVK_BITMAP* to, int preset)
{
    // A negative index becomes a huge size_t and fails the same test as one that is too large,
    // before the table is read.
    return size_t(preset) < std::size(presets) && !presets[preset].apply(from, to);
}

// The index must be from 0 to 13. Names are not unique: 1 and 2 are both "Pop".
const char* fantasyPresetName(int preset)
{
    return presets[preset].name;
}
