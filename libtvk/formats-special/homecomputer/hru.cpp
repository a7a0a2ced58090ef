// HRU: the palette and LZW data of a GIF picture, with different headers.
#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats/gif/lzw.h"

namespace {

// Reading takes sizes and palette from the header, then lets DecodeGifLzw feed the rows; writing
// builds the same header and leaves the rest to CodeGifLzw. The two sides share fixed offsets and
// must change together.
const char signature[] = "5KP51]*grr";

short LoadHru(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Enough for the largest palette, 256 colours of 3 bytes.
    ByteReader head(stream, 35 + 768 + 11);
    const int width = head.at(28).le16(), height = head.le16(), bits = (head.u8() & 7) + 1;
    Raster raster("HRU", width, height, bits, 1, FlagBytePerPixel);
    raster.Compression = CompressionLzw;
    raster.readPalette(head.at(35), size_t(1) << bits);
    // Counts from the end of the palette, whose length varies: with 4 bits it ends at 35 + 48 =
    // 83, so the code size is byte 93.
    head.skip(10);
    const int codeSize = head.u8();
    if (codeSize < 2 || codeSize > 9) {
        tvkSetText(context->ErrorText, "HRU : Bad code's size !");
        return tvkNotRecognised;
    }
    if (const short stop = raster.begin(stream, context))
        return stop;
    RowFeeder rows(context, raster);
    raster.lendPalette(rows);
    // With a smaller palette, `head` has read into the LZW data, so the unused bytes must go back
    // before decoding.
    giveBack(stream, head);
    DecodeGifLzw(stream, codeSize, rows);
    return rows.result();
}

short writeHru(_tvk_iostream_* stream, _sv_fileio* context)
{
    const int bits = context->Type == tvkTypeBit ? 1 : GetBitsPerColors(context->ColorUsed);
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "HRU");
    info.Flags = FlagBytePerPixel;
    info.BitsPerPlane = int16_t(bits);
    info.PaletteKind = PaletteRgb;
    info.PaletteBits = 8;
    if (const short stop = InitializeWriteBlock(context, &info))
        return stop;
    ByteWriter head;
    head.put(signature, 10);
    // The literal is split because the "c" would otherwise be read as part of the hex escape. Its
    // 18 bytes put the width at offset 28.
    head.put(
        "\x80\x83\x85"
        "cz}kCjUISdOQa0\r",
        18);
    head.le16(context->Width);
    head.le16(context->Height);
    // The lower three bits hold the depth less one: 8 bits give 0xF7.
    head.u8(0xF0 | (bits - 1));
    head.le16(0);
    head.put(info.Palette, size_t(3) << bits);
    // LoadHru skips these ten bytes and expects the code size next.
    head.put("\x85\0\0\0\0\x38\x04\x90\x06\0", 10);
    head.writeTo(stream);
    return CodeGifLzw(stream, context, info, bits, false);
}

short SaveHru(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeHru);
}

void HruGetFormat(_tvk_savetype* list)
{
    tvkAccept(list, {tvkWithMaxColours(tvkTypePalette, 256), tvkTypeGrey, tvkTypeBit});
}

}  // namespace

extern const FormatRows hruFormats = {
    formatRow("hru", "HRU", "hru")
        .signature(signature)
        .reads(LoadHru)
        .writes(SaveHru, HruGetFormat)
        .holdsSidesUpTo(UINT16_MAX)
        .byContent(),
};
