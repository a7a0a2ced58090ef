// Icons of Windows: pictures of up to 256 x 256 pixels, each with a mask of the pixels that are not drawn.
#include <algorithm>
#include <memory>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/bmp/bmp.h"
#include "libtvk/formats/ico/reader.h"

namespace {

const int largestSide = 256;
const int directoryHeadSize = 6, entrySize = 16;

// `pictures` counts those added so far. It picks the directory entry of the next one and becomes
// the count in the header.
struct IcoFile {
    OwnedStream stream;
    int pictures;
};

void describe(const _sv_fileio& context, _sv_info* info)
{
    SaveInfoInit(info);
    info->Origin = OriginBottom;
    if (context.Type == tvkTrueColourTypes) {
        info->Flags = context.BitsPerPixel == 24 ? FlagBgr : FlagBgra;
        info->BitsPerPlane = int16_t(context.BitsPerPixel);
        info->BytesPerPlane = tvkPaddedBytes(context.Width, context.BitsPerPixel, 4);
        return;
    }
    // Other programs refuse icons of two bits.
    info->BitsPerPlane = context.ColorUsed > 16 ? 8 : context.ColorUsed > 2 ? 4 : 1;
    // Indexes arrive one per byte at any depth; putIndexes packs them.
    info->Flags = FlagBytePerPixel;
    info->PaletteKind = PaletteRgb;
    info->PaletteBits = 8;
}

// Packs the palette indexes of a row. Transparent pixels get index 0 and are marked in the mask.
void putIndexes(const unsigned char* pixels, int width, int bits, int transparent, ByteWriter& colours,
                ByteWriter& mask)
{
    std::vector<unsigned char> packed(size_t(tvkPaddedBytes(width, bits, 4))),
        marks(size_t(tvkPaddedBytes(width, 1, 4)));
    for (int x = 0; x < width; ++x) {
        // `end` is where the pixel's bits stop in their byte. With 4 bits, pixel 2 ends at 4 and
        // is shifted left by 4, pixel 3 ends at 8 and is not shifted.
        const int end = x * bits % 8 + bits;
        if (pixels[x] == transparent)
            tvkSetBitAtBuffer(marks.data(), x);
        else
            packed[size_t(x) * bits / 8] |= (unsigned char)(pixels[x] << (8 - end));
    }
    colours.put(packed.data(), packed.size());
    mask.put(marks.data(), marks.size());
}

short IcoCreate(const char* path, int pages, const TVK_SAVE_PARAMS*, void** handle)
{
    OwnedStream stream = tvkCreateFile(path);
    if (!stream)
        return tvkCannotCreate;
    ByteWriter directory;
    // Reserves zeroed room for the header and `pages` entries, since the pictures follow them.
    // Adding more pictures than that would write entries over the first picture.
    directory.fill(0, size_t(directoryHeadSize) + size_t(pages) * entrySize);
    directory.writeTo(stream.get());
    *handle = new IcoFile{std::move(stream), 0};
    return tvkOk;
}

short IcoAddPicture(void* handle, _sv_fileio* context)
{
    IcoFile* const file = static_cast<IcoFile*>(handle);
    const int width = context->Width, height = context->Height;
    _sv_info info;
    describe(*context, &info);
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;

    const int bits = info.BitsPerPlane, colours = info.Palette ? 1 << bits : 0;
    const int maskBytes = tvkPaddedBytes(width, 1, 4);
    // Both parts are collected in memory, so a failure while fetching rows leaves the file and the
    // directory as they were.
    ByteWriter picture, mask;
    // The size includes the mask. A row of 17 pixels at 4 bits takes 12 bytes and its mask 4, so
    // each row counts 16.
    tvkPutBitmapHeader(
        picture, {width, 2 * height, bits, 0, height * (tvkPaddedBytes(width, bits, 4) + maskBytes), 0, 0});
    tvkPutBitmapColours(picture, info.Palette, colours, true);
    for (int y = 0; y < height; ++y) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        if (colours) {
            putIndexes(info.Buffer, width, bits, tvkStoredTransparent(context), picture, mask);
        } else {
            picture.put(info.Buffer, size_t(info.BytesPerPlane));
            // Nothing is masked here: transparency, if there is any, lies in the alpha channel.
            mask.fill(0, size_t(maskBytes));
        }
    }
    picture.put(mask.data(), mask.size());

    ByteWriter entry;
    entry.u8(width);  // 256 is stored as 0
    entry.u8(height);
    // 256 colours become 0 too, and so does the lack of a palette.
    entry.u8(colours);
    entry.u8(0);
    entry.le16(1);
    entry.le16(bits);
    entry.le32(uint32_t(picture.size()));
    // Taken before the picture is written, this is its place in the file. It relies on the file
    // position being at the end, where IcoCreate and the last seek below leave it.
    entry.le32(uint32_t(ftello(file->stream->File)));
    picture.writeTo(file->stream.get());
    // Entries lie behind the 6 bytes of the header: the second one starts at 6 + 16 = 22.
    fseeko(file->stream->File, directoryHeadSize + entrySize * file->pictures++, SEEK_SET);
    entry.writeTo(file->stream.get());
    fseeko(file->stream->File, 0, SEEK_END);
    return tvkOk;
}

// The header counts the pictures actually added, which may be fewer than announced to IcoCreate.
short IcoClose(void* handle)
{
    const std::unique_ptr<IcoFile> file(static_cast<IcoFile*>(handle));
    ByteWriter head;
    head.le16(0);
    head.le16(1);
    head.le16(file->pictures);
    fseeko(file->stream->File, 0, SEEK_SET);
    head.writeTo(file->stream.get());
    // The stream is released from its owner so that closing it happens once and its result reaches
    // the caller.
    return tvkStreamClose(file->stream.release());
}

const tvkPageWriter icoPages = {IcoCreate, IcoAddPicture, IcoClose};

}  // namespace

short SaveIco(const char* path, _sv_fileio* context)
{
    return tvkSaveOnePage(icoPages, path, context);
}

void IcoGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes, tvkTypePalette, tvkTypeGrey, tvkTypeBit});
}

extern const FormatRows icoFormats = {
    formatRow("ico", "Windows Icon", "ico")
        .reads(refusingBombs(LoadIco))
        .writes(SaveIco, IcoGetFormat)
        .holdsSidesUpTo(largestSide)
        .holds(0, HoldsIndex | HoldsAlpha)
        .writesPages(&icoPages),
};
