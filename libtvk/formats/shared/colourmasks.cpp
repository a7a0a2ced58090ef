/*
 * Loads uncompressed pixels whose channels are picked out by bit masks. Layouts that the pipeline
 * knows are turned into flags and left to ReadUncompressedData. For the rest, readRows looks up
 * each channel's level and feeds the pixels on as whole bytes. In that case `info` is changed to
 * describe the unpacked pixels, so a copy keeps the layout of the stored rows.
 */
#include "libtvk/formats/shared/colourmasks.h"

#include <algorithm>

namespace {

class Channel {
public:
    explicit Channel(uint32_t mask) : m_mask(mask)
    {
        // Mask 0x7C00 has 5 bits: shift 10, highest 31, and 16 becomes 16 * 255 / 31 = 131. Of
        // wider masks the top 8 bits count. An empty mask gives 255 throughout, so missing alpha
        // is opaque.
        const int bits = __builtin_popcount(mask), highest = (1 << std::min(bits, 8)) - 1;
        m_shift = mask ? __builtin_ctz(mask) + std::max(bits - 8, 0) : 0;
        // A mask with gaps can exceed `highest`: 0x5 has two bits, but yields up to 5, which is
        // cut to 3.
        for (int i = 0; i < 256; ++i)
            m_levels[i] = (unsigned char)(mask ? std::min(i, highest) * 255 / highest : 255);
    }
    unsigned char level(uint32_t pixel) const { return m_levels[(pixel & m_mask) >> m_shift & 255]; }

private:
    uint32_t m_mask;
    int m_shift;
    unsigned char m_levels[256];
};

// Finds the pipeline's flags for this pixel layout; false when the pipeline does not know it.
bool findFlags(const ColourMasks& masks, int bits, uint32_t* flags)
{
    static const struct {
        int bits;
        ColourMasks masks;
        uint32_t flags;
    } known[] = {
        {16, {0x7C00, 0x3E0, 0x1F, 0}, Flag555},
        {16, {0xF800, 0x7E0, 0x1F, 0}, Flag565},
        {16, {0xF00, 0xF0, 0xF, 0}, Flag4444Low},
        {32, {0xFF0000, 0xFF00, 0xFF, 0xFF000000}, FlagBgra},
        {32, {0xFF0000, 0xFF00, 0xFF, 0}, FlagBgra},  // only here do programs store alpha without saying so
        {32, {0xFF000000, 0xFF0000, 0xFF00, 0xFF}, FlagBgr},
        {32, {0xFF00, 0xFF0000, 0xFF000000, 0xFF}, FlagArgb},
        {32, {0xFF, 0xFF00, 0xFF0000, 0xFF000000}, 0},
    };
    // All four masks must match, alpha included.
    for (const auto& row : known)
        if (row.bits == bits && !memcmp(&row.masks, &masks, sizeof masks)) {
            *flags |= row.flags;
            return true;
        }
    return false;
}

void readRows(ByteReader& in, RowFeeder& rows, const ColourMasks& masks, const _ld_info& stored,
              size_t pixelBytes)
{
    const Channel channels[] = {Channel(masks.red), Channel(masks.green), Channel(masks.blue),
                                Channel(masks.alpha)};
    const int bits = stored.BitsPerPlane;
    const size_t used = size_t(stored.Width) * bits / 8;
    while (const uint8_t* row = rows.done() ? nullptr : in.take(used)) {
        for (ByteReader pixels(row, used); pixels.left() > 0;) {
            const uint32_t pixel = bits == 8 ? pixels.u8() : bits == 16 ? pixels.le16() : pixels.le32();
            unsigned char levels[4];
            for (int c = 0; c < 4; ++c)
                levels[c] = channels[c].level(pixel);
            // With 3 bytes per pixel the alpha level is dropped.
            rows.put(levels, pixelBytes);
        }
        // Three pixels of 16 bits use 6 bytes; in rows of 8, 2 are skipped.
        in.skip(size_t(stored.BytesPerPlane) - used);
    }
}

}  // namespace

short tvkLoadMaskedPixels(_tvk_iostream_* stream, _ld_fileio* context, const ColourMasks& masks,
                          _ld_info* info)
{
    const _ld_info stored = *info;
    const bool hasFlags = findFlags(masks, stored.BitsPerPlane, &info->Flags);
    if (!hasFlags) {
        info->BitsPerPlane = stored.BitsPerPlane == 32 || masks.alpha ? 32 : 24;
        info->BytesPerPlane = 0;
    }
    if (const short stop = InitializeReadBlock(context, info))
        return stop;
    RowFeeder rows(context, *info);
    if (hasFlags)
        return ReadUncompressedData(stream, context, info);
    ByteReader in(stream);
    readRows(in, rows, masks, stored, size_t(info->BitsPerPlane / 8));
    return rows.result();
}
