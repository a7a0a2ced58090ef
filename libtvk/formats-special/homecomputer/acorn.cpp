// Sprite files of RISC OS: a chain of pictures, whose screen mode gives the depth. Rows are whole words with
// the first pixel in the lowest bits. Masks are not read.
#include <algorithm>

#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// Shows one picture of a chain of sprites. LoadSprite follows the chain by the size at the start
// of each sprite, notes where the wanted one begins and passes that file position to readSprite.
// That reads the sprite's header, gets the depth from riscosmode_info, chooses between the
// sprite's own palette and the desktop one, and unpacks each row from its words. The offsets
// inside a sprite count from its own start.
const int spriteHeaderBytes = 44;

// Bits per pixel; 0 for text modes and unknown ones.
int riscosmode_info(uint32_t mode)
{
    static const uint8_t RiscOsModeTable[32] = {1, 2, 4, 0, 1, 2, 0, 0, 2, 4, 8, 2, 4, 8, 4, 8,
                                                4, 4, 1, 2, 4, 8, 4, 1, 8, 1, 2, 4, 8, 1, 2, 4};
    if (mode < 256)
        return mode < 32 ? RiscOsModeTable[mode] : 0;
    // Larger mode words hold a type in bits 27 to 30; types 1 to 6 give 1, 2, 4, 8, 16 and 32
    // bits, so type 4 is 1 << 3 = 8.
    const uint32_t type = mode >> 27 & 15;
    return type >= 1 && type <= 6 ? 1 << (type - 1) : 0;
}

void setDesktopPalette(Raster& raster, int bits)
{
    if (bits == 2)
        raster.setPalette({0x000000, 0xFF0000, 0xFFFF00, 0xFFFFFF});
    if (bits == 4)
        raster.setPalette({0xFFFFFF, 0xDDDDDD, 0xBBBBBB, 0x999999, 0x777777, 0x555555, 0x333333, 0x000000,
                           0x004499, 0xEEEE00, 0x00CC00, 0xDD0000, 0xEEEEBB, 0x558800, 0xFFBB00, 0x00BBFF});
    if (bits != 8)
        return;
    uint32_t colours[256];
    for (uint32_t i = 0; i < 256; ++i) {
        // The two lowest index bits brighten all three channels, and two further bits belong to
        // each channel. Index 0x14 has bits 2 and 4 set, so red is 0x44 + 0x88 = 0xCC and the
        // colour is 0xCC0000.
        const auto level = [i](int low, int high) {
            return 0x11 * (i & 3) + 0x44 * (i >> low & 1) + 0x88 * (i >> high & 1);
        };
        colours[i] = level(2, 4) << 16 | level(5, 6) << 8 | level(3, 7);
    }
    raster.setColours(colours, 256);
}

// Each entry has two words, for flashing colours; only the first is used.
void readOwnPalette(ByteReader& in, Raster& raster, size_t count)
{
    uint32_t colours[256];
    for (size_t i = 0; i < count; ++i) {
        colours[i] = in.be32() & 0xFFFFFF;
        in.skip(4);
    }
    raster.setColours(colours, count);
}

short readSprite(_tvk_iostream_* stream, _ld_fileio* context, int64_t start)
{
    seekTo(stream, start);
    ByteReader head(stream, spriteHeaderBytes + 8 * 256);
    // Both are stored minus one; the sum has 64 bits so that 0xFFFFFFFF does not wrap to 0.
    const int64_t words = head.at(16).le32() + int64_t(1), height = head.le32() + int64_t(1);
    const uint32_t firstBit = head.le32(), lastBit = head.le32(), image = head.le32(), mask = head.le32();
    const int bits = riscosmode_info(head.le32());
    // A depth of 0 must stop here because the width is divided by it, and a smaller image offset
    // would wrap in the subtraction of the header size below.
    if (head.cut() || bits == 0 || firstBit > 31 || lastBit > 31 || image < spriteHeaderBytes)
        return tvkNotRecognised;
    // Unused bits at both ends of a row are taken off: 3 words with last bit 15 and 4 bits per
    // pixel give (96 - 16) / 4 = 20 pixels.
    const int64_t width = (32 * words - (31 - lastBit) - firstBit) / bits;
    Raster raster("Sprite (Risc OS)", width, height,
                  bits == 32   ? 24
                  : bits == 16 ? 15
                               : bits,
                  1, FlagBytePerPixel | Flag555Bgr);
    // The palette lies between header and pixels and counts only if complete: 16 colours need 128
    // bytes, so an image offset of at least 172. The reader already stands at byte 44, where the
    // palette starts.
    if (bits <= 8 && (image - spriteHeaderBytes) / 8 >= 1u << bits)
        readOwnPalette(head, raster, size_t(1) << bits);
    else
        setDesktopPalette(raster, bits);
    if (mask != image && mask != 0)
        context->PictureFlags |= tvkPictureHoldsMore;

    const size_t pixelBytes = size_t(raster.BitsPerPlane + 7) / 8;
    const auto unpack = [&](ByteReader& stored, uint8_t* row) {
        LsbBitReader pixels(stored);
        pixels.skip(int(firstBit));
        for (int x = 0; x < raster.Width; ++x, row += pixelBytes) {
            // The lowest byte must come first in memory, as only the first pixelBytes are copied;
            // a 32-bit pixel thus loses its top byte.
            const uint32_t pixel = le32toh(pixels.get(bits));
            memcpy(row, &pixel, pixelBytes);
        }
    };
    return readStoredRows(stream, context, raster, {start + image, 4 * words, unpack});
}

short LoadSprite(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 12);
    const int64_t count = head.le32();
    // Offsets include a word that exists only in memory, not in the file.
    int64_t next = head.le32() - int64_t(4);
    if (head.at(12).cut() || count < 1 || count > 1 << 24 || next < 12)
        return tvkNotRecognised;
    context->NumberOfImages = int(count);
    context->Params.ImageWanted = std::clamp(context->Params.ImageWanted, 0, int(count) - 1);

    int64_t wanted = -1;
    // The walk goes on past the wanted sprite to find the end of the chain. A size below the
    // header's ends it, as a size of 0 would stay on the same spot for all remaining rounds.
    for (int i = 0; i < count && next < stream->Size; ++i) {
        if (i == context->Params.ImageWanted)
            wanted = next;
        seekTo(stream, next);
        const uint32_t size = tvkStreamReadLongLsbf(stream);
        if (size < spriteHeaderBytes)
            break;
        next += size;
    }
    const short result = wanted < 0 ? short(tvkNotRecognised) : readSprite(stream, context, wanted);
    seekTo(stream, std::max<int64_t>(next, ftello(stream->File)));  // the other sprites are not unused data
    return result;
}

}  // namespace

extern const FormatRows acornFormats = {
    formatRow("acorn", "Acorn Sprite", "acorn").weak().reads(LoadSprite),
};
