// Writes an enhanced metafile that draws one bitmap on a black background, as if recorded on a 96 dpi screen.
#include "libtvk/formats-outside/metafile/emf.h"
#include "libtvk/formats/bmp/layout.h"

namespace {

// 508 mm are 20 inches, and 1920 / 20 = 96 dpi; likewise 960 pixels on 10 inches.
const uint32_t screenPixels[] = {1920, 960}, screenMillimetres[] = {508, 254};
const uint32_t selectSize = 12, fillSize = 100;

void put(ByteWriter& out, std::initializer_list<uint32_t> fields)
{
    for (const uint32_t field : fields)
        out.le32(field);
}

// The five records are this header, the brush selection, the fill, the bitmap and the end. The
// file size must be known here, before any pixels are written.
void putHeader(ByteWriter& out, uint32_t width, uint32_t height, uint32_t fileSize)
{
    const uint32_t version = 0x10000, records = 5, handles = 1;
    // 192 pixels give 508 * 192 * 100 / 1920 = 5080 hundredths of a millimetre, which is two
    // inches.
    const auto hundredths = [](uint64_t pixels, int axis) {
        return uint32_t(screenMillimetres[axis] * pixels * 100 / screenPixels[axis]);
    };
    put(out, {EmfHeader, emfHeaderSize, 0, 0, width - 1, height - 1});
    put(out, {0, 0, hundredths(width, 0), hundredths(height, 1)});
    put(out, {le32Of(" EMF"), version, fileSize, records, handles, 0, 0, 0});
    put(out, {screenPixels[0], screenPixels[1], screenMillimetres[0], screenMillimetres[1]});
}

// The brush must be selected before the fill that uses it. The fill has 13 + 6 + 6 fields of 4
// bytes, the 100 bytes of fillSize.
void putGround(ByteWriter& out, uint32_t width, uint32_t height)
{
    const uint32_t blackBrush = 0x80000004, copyBrush = 0xF00021, one = 0x3F800000;
    put(out, {EmfSelectObject, selectSize, blackBrush});
    put(out, {EmfBitBlt, fillSize, 0, 0, width - 1, height - 1, 0, 0, width, height, copyBrush, 0, 0});
    put(out, {one, 0, 0, one, 0, 0});  // the identity matrix, as floats
    put(out, {0, 0, 0, 0, 0, 0});      // no source bitmap
}

Dib EmfBitmapInfo(const _sv_fileio& context)
{
    Dib bitmap;
    bitmap.width = context.Width;
    bitmap.height = context.Height;
    bitmap.bits = context.BitsPerPixel;
    bitmap.colours = int(DibColorCount(bitmap.bits, 0));
    return bitmap;
}

// Must match what writePicture puts out, byte for byte, since the header announces it. It is
// counted in 64 bits, so that SaveEmf can detect a size beyond the 32-bit field.
uint64_t fileSizeOf(const Dib& bitmap)
{
    return emfHeaderSize + selectSize + fillSize + emfBitmapRecordSize + windowsHeaderSize +
           4 * uint64_t(bitmap.colours) + uint64_t(bitmap.rowBytes()) * uint64_t(bitmap.height) + emfEndSize;
}

short writePicture(_tvk_iostream_* stream, _sv_fileio* context)
{
    Dib bitmap = EmfBitmapInfo(*context);
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "Enhanced Windows Metafile");
    // Bitmap rows are stored from the bottom up.
    info.Origin = OriginBottom;
    info.BitsPerPlane = int16_t(bitmap.bits);
    info.BytesPerPlane = int(bitmap.rowBytes());
    if (bitmap.colours) {
        info.PaletteKind = PaletteRgb;
        info.PaletteBits = 8;
    } else {
        info.Flags = FlagBgr;
    }
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;

    ByteWriter table, out;
    tvkPutBitmapColours(table, info.Palette, bitmap.colours, true);
    bitmap.table = table.data();
    putHeader(out, uint32_t(bitmap.width), uint32_t(bitmap.height), uint32_t(fileSizeOf(bitmap)));
    putGround(out, uint32_t(bitmap.width), uint32_t(bitmap.height));
    tvkPutEmfBitmap(out, 0, 0, bitmap);
    out.writeTo(stream);
    // The bitmap record is still open here: its length already includes the rows that follow now.
    // The end record is written even if they fail, and the failure is returned.
    const short result = WriteUncompressedData(stream, context, info);
    tvkPutEmfEnd(out);
    out.writeTo(stream);
    return result;
}

}  // namespace

short SaveEmf(const char* path, _sv_fileio* context)
{
    if (fileSizeOf(EmfBitmapInfo(*context)) > UINT32_MAX)
        return tvkWrongSize;
    return tvkWriteFile(path, context, writePicture);
}
