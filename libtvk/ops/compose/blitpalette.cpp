// Pasting between palette pictures.
#include <algorithm>
#include <cstring>

#include "libtvk/ops/compose/blit.h"
#include "libtvk/ops/compose/fill.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// Marks the indexes that occur among the pixels. It reads the whole picture, so a source colour
// outside the pasted rectangle gets an entry in the destination too.
struct Usage {
    explicit Usage(const TVK_BITMAP& picture)
    {
        for (int y = 0; y < picture.Height; ++y) {
            const unsigned char* const row = tvkRow(&picture, y);
            for (int x = 0; x < picture.Width; ++x)
                used[row[x]] = true;
        }
    }

    bool used[256] = {};
};

// The palette is stored as planes of 256 bytes: reds, greens, blues and then alphas. The last
// plane is written only if the palette is marked as having alpha.
void setEntry(TVK_BITMAP& picture, int index, const Colour& colour)
{
    unsigned char* const entry = picture.ColorMap + index;
    entry[0] = colour.red;
    entry[256] = colour.green;
    entry[512] = colour.blue;
    if (picture.ColorMap[tvkColorMapHasAlpha])
        entry[768] = colour.alpha;
}

// What each index of the source becomes in the destination.
class NewIndexes {
public:
    // Starts with each index standing for itself and leaves it so if the palettes agree. Otherwise
    // the destination's palette is extended here, before tvkPasteIndexes writes any pixel.
    NewIndexes(const TVK_BITMAP& from, TVK_BITMAP& to, int leftOut)
    {
        for (int i = 0; i < 256; ++i)
            indexes[i] = (unsigned char)i;
        Usage source(from);
        // Pixels with this index are not pasted, so its colour must not take up an entry.
        if (leftOut >= 0 && leftOut < 256)
            source.used[leftOut] = false;
        Colour colours[256];
        tvkGetColours(from, colours);
        if (!hasColours(to, colours, source))
            addColours(to, colours, source);
    }

    unsigned char operator[](int index) const { return indexes[index]; }

private:
    // True if every used index has the same colour in both palettes, as in two parts of one picture.
    static bool hasColours(const TVK_BITMAP& to, const Colour colours[256], const Usage& source)
    {
        Colour present[256];
        tvkGetColours(to, present);
        // Entries that no source pixel uses may differ. The comparison includes alpha, so equal
        // colours of different opacity do not match.
        for (int i = 0; i < 256; ++i)
            if (source.used[i] && (i >= to.ColorUsed || memcmp(&present[i], &colours[i], sizeof(Colour))))
                return false;
        return true;
    }

    // Appends the colours after the last index in use. Once the palette is full, the nearest entry is used.
    void addColours(TVK_BITMAP& to, const Colour colours[256], const Usage& source)
    {
        const Usage old(to);
        // Ends up one past the highest index in use: if that is 17, new colours start at 18.
        // Entries from there on may be overwritten because no pixel refers to them, while unused
        // ones further down are left alone.
        int next = 256;
        while (next > 0 && !old.used[next - 1])
            --next;
        for (int i = 0; i < 256; ++i) {
            if (!source.used[i])
                continue;
            // A colour stored at the transparent index would vanish, so that index is passed over.
            if (next == to.TransparentIndex)
                ++next;
            if (next < 256)
                setEntry(to, next, colours[i]);
            // Each used index gets an entry of its own while there is room, even if the
            // destination already has the same colour. The fallback leaves out the transparent
            // entry for the same reason as above.
            indexes[i] = (unsigned char)(next < 256 ? next++
                                                    : tvkNearestEntry(to, colours[i].red, colours[i].green,
                                                                      colours[i].blue, to.TransparentIndex));
            // The count has to keep up, because tvkNearestEntry looks only at entries below it and
            // would miss the colours just added.
            to.ColorUsed = std::max(to.ColorUsed, int16_t(next));
        }
    }

    unsigned char indexes[256];
};

}  // namespace

void tvkPasteIndexes(const TVK_BITMAP& from, TVK_BITMAP& to, const Pasted& place, int leftOut)
{
    const NewIndexes indexes(from, to, leftOut);
    for (int y = 0; y < place.height; ++y) {
        const unsigned char* const source = tvkRow(&from, tvkSeenRow(from, place.fromY + y)) + place.fromX;
        unsigned char* const target = tvkRow(&to, tvkSeenRow(to, place.toY + y)) + place.toX;
        // With leftOut at -1 no byte can match, so the whole row is translated.
        for (int x = 0; x < place.width; ++x)
            if (source[x] != leftOut)
                target[x] = indexes[source[x]];
    }
}
