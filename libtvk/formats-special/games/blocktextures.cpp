// Textures that may hold DXT blocks: ACE (train simulators) and Blizzard's BLP. Only the first mipmap level
// is read.
#include <algorithm>

#include "libtvk/api/pixeltype.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/core/rows/innerload.h"
#include "libtvk/formats-special/games/inflated.h"
#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats/dds/blocks.h"
#include "libtvk/formats/jpeg/data.h"

namespace {

short readBlocks(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                 BlockCoding coding)
{
    // With so little data, this is more likely a decompression bomb than a truncated file.
    if (int64_t(raster.Width) * raster.Height / 1000 > stream->Size)
        return tvkNotRecognised;
    seekTo(stream, offset);
    return tvkLoadBlocks(stream, context, &raster, coding);
}

// Red, green and blue are followed by a one-bit mask (4 channels) and by alpha (5 channels), which replaces
// it.
bool readAceRow(_tvk_iostream_* stream, uint32_t channels, size_t width, uint8_t* row)
{
    // The mask is padded to whole bytes: a row of 10 pixels with 5 channels has 30 bytes of
    // colour, 2 of mask and 10 of alpha.
    const size_t colourBytes = std::min(channels, 3u) * width, maskBytes = channels > 3 ? (width + 7) / 8 : 0;
    // Asks for alpha bytes even if the row has none. That does not disturb the next row, which is
    // sought by its own offset.
    ByteReader in(stream, colourBytes + maskBytes + width);
    in.copy(row, colourBytes);
    const uint8_t* const mask = in.take(maskBytes);
    // With real alpha the mask has been stepped over and is ignored. Otherwise each mask bit,
    // highest first, becomes 255 or 0: pixel 10 is tested with 0x80 >> 2 = 0x20 in byte 1.
    if (channels == 5)
        in.copy(row + colourBytes, width);
    else if (mask && maskBytes > 0)
        for (size_t x = 0; x < width; ++x)
            row[colourBytes + x] = mask[x / 8] & 0x80 >> x % 8 ? 255 : 0;
    return !in.cut();
}

// The body follows the signature; its offsets are relative to its own start.
short readAceBody(_tvk_iostream_* stream, _ld_fileio* context, int64_t start, const char* description)
{
    const uint32_t hasBlocks = 0x10;
    seekTo(stream, start);
    ByteReader head(stream, 24);
    const uint32_t flags = head.at(4).le32(), width = head.le32(), height = head.le32(),
                   channels = head.at(20).le32();
    // Five stored channels give four in the picture, since mask and alpha share one.
    Raster raster(description, width, height, 8, std::min(channels, 4u));
    // The row offsets come after 16 bytes for each stored channel, so this must use the unclamped
    // count: 4 channels put them at 152 + 64 = 216.
    seekTo(stream, start + 152 + int64_t(16) * channels);
    ByteReader offsets(stream, 4 * size_t(raster.Height));
    // One offset is the least that is needed: blocks use only the first, while plain rows take one
    // each and stop where the table is cut.
    if (offsets.size() < 4)
        return tvkNotRecognised;
    if (flags & hasBlocks)
        return readBlocks(stream, context, raster, start + offsets.le32() + 4, BlockCoding::Dxt1);
    return makeRows(stream, context, raster, [&](int, uint8_t* row) {
        // Each call takes the next offset from the table, so rows must be made in order from the
        // top.
        seekTo(stream, start + offsets.le32());
        return !offsets.cut() && readAceRow(stream, channels, width, row);
    });
}

short LoadAce(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int signatureSize = 16;
    ByteReader head(stream, signatureSize);
    if (!head.accept("SIMISA@F"))
        return readAceBody(stream, context, signatureSize, "ACE texture");
    const uint32_t size = head.le32();
    // The inflated data begin directly with the body, hence the start of 0. The inner stream must
    // be used from here on, as the offsets count from the body.
    return readInflated(stream, context, signatureSize, size, [](_tvk_iostream_* body, _ld_fileio* context) {
        return readAceBody(body, context, 0, "ACE texture (compressed)");
    });
}

short readBlpJpeg(_tvk_iostream_* jpeg, _ld_fileio* context)
{
    const bool isPreview = false, isBgra = true, withMetadata = false;
    tvkRefuseBombs(context);
    return LoadJpegDataEx(jpeg, context, "BLP", 0, -1, -1, 8, isPreview, isBgra, withMetadata);
}

// The JPEG picture has a fourth channel all the same, with any values.
short readBlpWithoutAlpha(_tvk_iostream_* jpeg, _ld_fileio* context)
{
    // The JPEG is decoded into a picture of its own, because the alpha channel must be gone before
    // anything is delivered to the caller's context.
    InnerLoad load(jpeg);
    const short result = load.run([&](_ld_fileio* inner) { return readBlpJpeg(jpeg, inner); });
    if (!load.picture.Data)
        return result;
    context->PictureFlags |= load.PictureFlags;
    if (load.picture.Type & tvkAlphaTypes)
        if (const short failure = tvkRemoveAlpha(&load.picture, nullptr))
            return failure;
    _ld_info info = load.toDeliver();
    const short stop = tvkDeliverBitmap(context, &info, load.picture);
    // A failed or stopped delivery comes first; otherwise the JPEG decoder's own result is passed
    // on, even though a picture was delivered.
    return stop ? stop : result;
}

// All mipmap levels share one JPEG header.
short readBlp1(_tvk_iostream_* stream, _ld_fileio* context, ByteReader& head)
{
    const uint32_t alphaBits = head.at(8).le32();
    const uint32_t offset = head.at(28).le32(), size = head.at(92).le32();
    // The length of the shared header is at 156 and its bytes follow at 160, where reading `head`
    // has left the stream. This must therefore come before the seek to the level.
    const ByteReader start(stream, head.at(156).le32());
    seekTo(stream, offset);
    const ByteReader level(stream, size);
    if (head.cut() || level.size() == 0)
        return tvkNotRecognised;
    ByteWriter joined;
    joined.put(start.data(), start.size());
    joined.put(level.data(), level.size());
    const MemoryStream jpeg(joined.data(), joined.size());
    if (!jpeg)
        return tvkNoMemory;
    // Removing alpha needs the pixels, so a call without a bitmap goes straight to the JPEG
    // reader.
    return alphaBits == 0 && context->Bitmap ? readBlpWithoutAlpha(jpeg, context)
                                             : readBlpJpeg(jpeg, context);
}

short LoadBlp(_tvk_iostream_* stream, _ld_fileio* context)
{
    enum { Blocks = 2, Stored = 3 };
    ByteReader head(stream, 160);
    // The second signature is tested at the same place, which relies on a failed accept() not
    // moving the reader.
    if (head.accept("BLP1\0\0\0\0"))
        return readBlp1(stream, context, head);
    if (!head.accept("BLP2\1\0\0\0"))
        return tvkNotRecognised;
    const int compression = head.u8(), alphaType = head.at(10).u8();
    const uint32_t width = head.at(12).le32(), height = head.le32(), offset = head.le32();
    Raster raster("BLP", width, height, 32, 1, FlagBgra | FlagAlphaIfUsed);
    if (head.cut() || (compression != Blocks && compression != Stored))
        return tvkNotRecognised;
    if (compression == Stored)
        return readStoredRows(stream, context, raster, offset);
    // The first pair is spelt out because bare braces give the compiler no type to deduce. Any
    // other alpha type falls through to the message below.
    for (const auto& [type, coding] :
         {std::pair(0, BlockCoding::Dxt1), {1, BlockCoding::Dxt3}, {7, BlockCoding::Dxt5}})
        if (alphaType == type)
            return readBlocks(stream, context, raster, offset, coding);
    return tvkDecline(context, "BLP: Data type is not supported !");
}

}  // namespace

extern const FormatRows blockTextureFormats = {
    formatRow("ace", "ACE texture", "ace").signature("SIMISA").reads(LoadAce).byContent(),
    formatRow("blp", "BLP textures", "blp").signature("BLP").reads(LoadBlp).byContent().alwaysPresent(),
};
