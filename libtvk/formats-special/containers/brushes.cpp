// Photoshop brush sets. Each sampled tip is a picture; computed brushes have none.
#include <algorithm>

#include "libtvk/formats-special/containers/documentrow.h"
#include "libtvk/formats-special/shared/pictures.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// The head of a sampled tip: top, left, bottom and right, the depth, and a byte telling whether
// the data is packed. The pixel data follows directly.
struct Tip {
    Tip(_tvk_iostream_* stream, int64_t offset)
    {
        const int headSize = 19, largestSide = 32000;
        seekTo(stream, offset);
        ByteReader head(stream, headSize);
        const uint32_t top = head.be32(), left = head.be32();
        // Unsigned on purpose of the check below: reversed bounds such as top 10 and bottom 5 wrap
        // to 4294967291 and fail the limit on the sides.
        height = head.be32() - top;
        width = head.be32() - left;
        bits = head.be16();
        isPacked = head.u8();
        data = offset + headSize;
        isPossible = !head.cut() && width <= largestSide && height <= largestSide;
    }

    uint32_t width, height;
    int bits;
    bool isPacked, isPossible;
    int64_t data;
};

// Versions 1 and 2.
std::vector<Tip> findOldTips(_tvk_iostream_* stream, int version, int brushes)
{
    const int sampled = 2;
    std::vector<Tip> tips;
    // Records start after the version and the count. The loop ends at the first unreadable record
    // or impossible tip and keeps the tips found before it.
    for (int64_t offset = 4; brushes > 0; --brushes) {
        seekTo(stream, offset);
        ByteReader head(stream, 16);
        const int type = head.be16();
        const int64_t size = head.be32(), nameLetters = head.at(12).be32() & INT32_MAX;
        if (head.cut())
            break;
        if (type == sampled) {
            // Version 2 puts a name of 16-bit letters, preceded by its 32-bit letter count, before
            // the tip. With 5 letters the tip is at 12 + 4 + 10 + 9 = 35 bytes into the record; in
            // version 1 it is at 21.
            const Tip tip(stream, offset + 12 + (version == 2 ? 4 + 2 * nameLetters : 0) + 9);
            if (!tip.isPossible)
                break;
            tips.push_back(tip);
        }
        // The size does not count the type and itself, which take 6 bytes.
        offset += 6 + size;
    }
    return tips;
}

// Versions 6 and 10: the first section holds the tips.
std::vector<Tip> findTips(_tvk_iostream_* stream, int subVersion, int64_t sectionSize)
{
    // 51 bytes for subversion 1, otherwise 305.
    const int nameSize = 37, beforeTip = 4 + nameSize + (subVersion == 1 ? 10 : 264);
    std::vector<Tip> tips;
    // The section's content begins at 16, so a record starting at sectionSize + 11 or later would
    // have at most 5 bytes left.
    for (int64_t offset = 16; offset < sectionSize + 11;) {
        seekTo(stream, offset);
        const int64_t size = tvkStreamReadLongMsbf(stream);
        const Tip tip(stream, offset + beforeTip);
        // The lower limit on the size also ensures that the offset grows with each turn.
        if (!tip.isPossible || size < beforeTip)
            break;
        tips.push_back(tip);
        // Records are padded to multiples of 4: a size of 301 advances by 4 + 304 = 308.
        offset += 4 + (size + 3) / 4 * 4;
    }
    return tips;
}

// PackBits, except that 0x80 is a run rather than a no-op and that runs may cross row boundaries.
class RunReader {
public:
    uint8_t next(ByteReader& in)
    {
        if (m_left == 0) {
            // 0x02 announces 3 literal bytes, 0xFE repeats the next byte 3 times, and 0x80 repeats
            // it 129 times.
            const int count = in.u8();
            m_repeats = count >= 0x80;
            m_left = m_repeats ? 257 - count : count + 1;
            if (m_repeats)
                m_value = in.u8();
        }
        --m_left;
        return m_repeats ? m_value : in.u8();
    }

private:
    int m_left = 0;
    bool m_repeats = false;
    uint8_t m_value = 0;
};

short readTip(_tvk_iostream_* stream, _ld_fileio* context, const Tip& tip)
{
    const bool deep = tip.bits == 16;
    Raster raster("Adobe Brush", tip.width, tip.height, deep ? 8 : tip.bits);
    if (raster.BitsPerPlane > 8)
        return tvkNotRecognised;
    if (deep)
        raster.setFileDepth(tip.bits);
    seekTo(stream, tip.data);
    // 16-bit tips are shown with 8 bits but take two bytes per sample in the file.
    size_t size = size_t(raster.storedBytes()) * (deep ? 2 : 1);
    if (tip.isPacked) {
        raster.Compression = CompressionRle;
        size = 0;
        // Packed data is preceded by a 16-bit length for each row. Only their sum matters, since
        // the runs are read as one sequence.
        for (ByteReader rowSizes(stream, 2 * tip.height); rowSizes.left() >= 2;)
            size += rowSizes.be16();
    }
    ByteReader in(stream, context->Bitmap ? size : 0);
    RunReader runs;
    const auto next = [&] { return tip.isPacked ? runs.next(in) : in.u8(); };
    return makeRows(stream, context, raster, [&](int, uint8_t* row) {
        for (int x = 0; x < raster.BytesPerPlane; ++x) {
            row[x] = next();
            // Samples are big-endian, so the first byte is the high one: 0x1234 becomes 0x12. The
            // low byte must still be drawn, or the runs would get out of step.
            if (deep)
                next();
        }
        return !in.cut();
    });
}

short LoadAbr(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 16);
    const int version = head.be16(), countOrSubVersion = head.be16();
    std::vector<Tip> tips;
    if (version == 1 || version == 2)
        tips = findOldTips(stream, version, countOrSubVersion);
    else if (version == 6 || version == 10)
        tips = findTips(stream, countOrSubVersion, head.at(12).be32());
    // Unknown versions leave the list empty and are refused here, like a number past the last tip.
    if (wantedPicture(context) >= tips.size())
        return tvkNotRecognised;
    context->NumberOfImages = int(tips.size());
    return readTip(stream, context, tips[wantedPicture(context)]);
}

}  // namespace

extern const FormatRows brushFormats = {
    documentRow("abr", "PS Brush", "abr").weak().reads(LoadAbr).alwaysPresent(),
};
