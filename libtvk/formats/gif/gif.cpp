// GIF. Every image of the file is a page of its own size; frames are not composited.
#include "libtvk/formats/gif/gif.h"

#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <string>
#include <utility>

#include "libtvk/core/asciitext.h"
#include "libtvk/core/beside/beside.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/gif/lzw.h"

namespace {

enum Mark { Extension = 0x21, Image = 0x2C, End = 0x3B };
enum Label { GraphicControl = 0xF9, Comment = 0xFE, Application = 0xFF };

const int hasColours = 0x80, isInterlaced = 0x40;  // flags in the byte with the colour table's size

// The table has room for 256 colours whatever bits says, and entries that the file does not give
// stay black.
struct Colours {
    int bits = 8;
    unsigned char table[3 * 256] = {};
};

struct GifFile {
    _tvk_iostream_* stream;
    _ld_fileio* context;
    char version[4] = {};
    int width = 0, height = 0;  // of the screen
    int aspect = 0;
    Colours colours = {};  // the global table, for images without a local one
};

// The offsets of a file's images and extensions, found by walking all its blocks.
struct Contents {
    struct Page {
        int64_t place;  // file offset after the image separator
        int transparent;
        // It is drawn onto a part of the screen, or earlier images show through it.
        bool isPartial;
    };
    std::vector<Page> pages;
    std::vector<int64_t> texts;    // offsets of the extensions that may hold a comment or XMP
    short end = tvkNotRecognised;  // the result for a page number beyond the last
    int64_t size = 0;              // up to here reaches the file, as far as it was walked through
};

struct GifImage {
    int width, height, codeSize;
    bool interlaced;
    Colours colours;
};

void readColours(_tvk_iostream_* stream, int packed, Colours* colours)
{
    // Without a table of its own, an image keeps the copy of the global one that readImageHeader
    // put here.
    if (!(packed & hasColours))
        return;
    *colours = {};
    colours->bits = (packed & 7) + 1;
    // Three bytes for each colour: a packed byte of 0x81 gives 2 bits, so 4 colours in 12 bytes.
    const size_t size = size_t(3) << colours->bits;
    ByteReader(stream, size).copy(colours->table, size);
}

// GifBlocks does the work during its short life. walk depends on the stream standing at the next
// mark once the object is gone.
void skipBlocks(_tvk_iostream_* stream)
{
    const GifBlocks unread(stream);
}

bool readScreen(GifFile* gif)
{
    ByteReader head(gif->stream, 13);
    char signature[7] = {};
    head.copy(signature, 6);
    if (strcmp(signature, "GIF87a") && strcmp(signature, "GIF89a"))
        return false;
    tvkSetText(gif->version, signature + 3);
    gif->width = head.le16();
    gif->height = head.le16();
    const int packed = head.u8();
    head.skip(1);  // background
    gif->aspect = head.u8();
    // Set even when no global table follows, since readColours then returns without touching it.
    gif->colours.bits = (packed & 7) + 1;
    readColours(gif->stream, packed, &gif->colours);
    return !head.cut();
}

void readComment(GifBlocks& blocks, _ld_fileio* context)
{
    std::string text;
    // readText has already fetched the first block, so it is taken before next is called.
    do
        text.append(reinterpret_cast<const char*>(blocks.data()), size_t(blocks.size()));
    while (blocks.next());
    if (!beginsWith(text, "nCC"))
        AddComment(context, text.c_str(), int(std::min<size_t>(text.size(), INT32_MAX)));
}

// XMP is stored raw, not in sub-blocks: the bytes that look like block lengths are part of the packet.
void readXmp(GifBlocks& blocks, _ld_fileio* context)
{
    std::string packet;
    while (blocks.next()) {
        // Puts the length byte back, as it is a character of the packet.
        packet += char(blocks.size());
        packet.append(reinterpret_cast<const char*>(blocks.data()), size_t(blocks.size()));
    }
    const size_t trailer = packet.find("<?xpacket end=");
    // Cutting here drops the filler bytes that follow the packet. If there is no trailer, the
    // search starts at npos and finds nothing, and the packet stays whole.
    const size_t end = packet.find("?>", trailer);
    if (end != std::string::npos)
        packet.resize(end + 2);
    AddMetadata(context, tvkMetaXmp, packet.data(), int(std::min<size_t>(packet.size(), INT32_MAX)));
}

// place is the offset of the label byte, one before the position that walk had reached after
// reading it.
void readText(GifFile* gif, int64_t place)
{
    fseeko(gif->stream->File, place, SEEK_SET);
    const int label = getc(gif->stream->File);
    GifBlocks blocks(gif->stream);
    if (!blocks.next())
        return;
    if (label == Comment)
        readComment(blocks, gif->context);
    else if (blocks.size() == 11 && !memcmp(blocks.data(), "XMP DataXMP", 11))
        readXmp(blocks, gif->context);
}

// Runs twice for a page that gets loaded: in walk, to check it and find its end, and in readImage.
// It leaves the stream at the first block of LZW data.
short readImageHeader(GifFile* gif, GifImage* image)
{
    ByteReader head(gif->stream, 9);
    head.skip(4);  // place on the screen
    image->width = head.le16();
    image->height = head.le16();
    const int packed = head.u8();
    image->interlaced = packed & isInterlaced;
    image->colours = gif->colours;
    readColours(gif->stream, packed, &image->colours);
    // A header cut short is noticed here too, since getc then meets the end of the file.
    image->codeSize = getc(gif->stream->File);
    if (image->codeSize == EOF)
        return tvkReadError;
    if (image->width == 0 || image->height == 0)
        return tvkDecline(gif->context, "GIF : Bad picture's size !");
    const int largestCodeSize = 11;  // some writers take more than the 8 bits of a pixel
    if (image->codeSize < 2 || image->codeSize > largestCodeSize)
        return tvkDecline(gif->context, "GIF : Bad code's size !");
    if (!tvkIsLZWEnabled())
        return tvkDecline(gif->context, "GIF : Bad compression (LZW) !");
    return tvkOk;
}

// Goes from mark to mark without decoding pixels. A byte that is no known mark is passed over, so
// padding between blocks does not end the walk. With mostPages reached, it stops before the data
// of the last image.
Contents walk(GifFile* gif, size_t mostPages)
{
    FILE* const file = gif->stream->File;
    Contents contents;
    const int toBackground = 2, toPrevious = 3;
    int transparent = -1, disposal = 0;  // for the next image only
    bool isScreenEmpty = true;
    for (int mark = getc(file); mark != EOF && mark != End; mark = getc(file)) {
        if (mark == Extension) {
            const int label = getc(file);
            if (label == Comment || label == Application)
                contents.texts.push_back(ftello(file) - 1);
            GifBlocks blocks(gif->stream);
            if (label == GraphicControl && blocks.next() && blocks.size() >= 4) {
                // The lowest bit says whether the index in byte 3 counts, and bits 2 to 4 hold the
                // disposal. A first byte of 0x09 means a transparent index and disposal 2, to the
                // background.
                transparent = blocks.data()[0] & 1 ? blocks.data()[3] : -1;
                disposal = blocks.data()[0] >> 2 & 7;
            }
        } else if (mark == Image) {
            const int64_t place = ftello(file);
            GifImage image;
            if (const short refusal = readImageHeader(gif, &image)) {
                // The images found so far remain usable; the refusal is reported when a page after
                // them is asked for.
                contents.end = refusal;
                break;
            }
            // A transparent image on a still empty screen is complete in itself, as nothing can
            // show through.
            const bool isPartial = image.width < gif->width || image.height < gif->height ||
                                   (transparent >= 0 && !isScreenEmpty);
            contents.pages.push_back({place, std::exchange(transparent, -1), isPartial});
            // toPrevious brings back the screen as it was before this image, so the flag keeps its
            // value. With other values except toBackground, the image stays in view.
            if (disposal != toPrevious)
                isScreenEmpty = disposal == toBackground;
            disposal = 0;
            if (contents.pages.size() == mostPages)
                break;
            skipBlocks(gif->stream);
        }
    }
    contents.size = ftello(file);
    return contents;
}

// The pages of an animation are loaded one by one, and walking the file for each would take longer than
// decoding them all. So each thread caches its last walk for the later pages of the same, unchanged file.
Contents findContents(GifFile* gif)
{
    const TVK_LOAD_PARAMS& params = gif->context->Params;
    const size_t wanted = size_t(params.ImageWanted);
    // Nothing after the wanted page is read, so NumberOfImages then counts just the pages up to
    // it.
    if (params.Flags & tvkLoadOnePicture)
        return walk(gif, wanted + 1);
    struct stat facts;
    // A load of page 0 neither uses nor fills the cache; the first later page does that.
    if (wanted == 0 || fstat(fileno(gif->stream->File), &facts))
        return walk(gif, SIZE_MAX);

    typedef std::array<int64_t, 6> Identity;
    static thread_local Identity walked;
    static thread_local Contents known;
    // The stream's position belongs to the identity because the GIF may be embedded, and one file
    // could hold several. The change time and size reveal a file that was rewritten in place.
    const Identity identity = {int64_t(facts.st_dev), int64_t(facts.st_ino), facts.st_size,
                               facts.st_ctim.tv_sec,  facts.st_ctim.tv_nsec, ftello(gif->stream->File)};
    // known is empty when a thread starts, so the second test forces a walk then. It also repeats
    // the walk for a page number beyond the last.
    if (identity != walked || wanted >= known.pages.size()) {
        known = walk(gif, SIZE_MAX);
        walked = identity;
    }
    return known;
}

void describe(const GifFile& gif, const GifImage& image, _ld_info* info)
{
    LoadInfoInit(info);
    info->Flags = FlagBytePerPixel;
    info->Width = image.width;
    info->Height = image.height;
    info->BitsPerPlane = int16_t(image.colours.bits);
    info->Xdpi = gif.aspect ? 72 : 0;
    // The aspect byte stores the width of a pixel over its height as (byte + 15) / 64. With 49
    // that is 64 / 64, so 72 dpi both ways; with 17 it is 32 / 64, so 36 dpi down the page.
    info->Ydpi = gif.aspect ? (gif.aspect + 15) * 72 / 64 : 0;
    info->Compression = CompressionLzw;
    snprintf(info->Description, sizeof info->Description, "Compuserve GIF (Version %s%s)", gif.version,
             image.interlaced ? " - Interlaced" : "");
}

short readImage(GifFile* gif, const Contents::Page& page, const char* description, int origin)
{
    GifImage image;
    fseeko(gif->stream->File, page.place, SEEK_SET);
    if (const short refusal = readImageHeader(gif, &image))
        return refusal;
    Colours& colours = image.colours;
    // Widens the palette to the code size so that the index fits. With 4 colours, index 5 and a
    // code size of 3, bits goes from 2 to 3; the added colours are black. It stays at 8 or below,
    // the limit of the table.
    if (page.transparent >= 1 << colours.bits)  // some files give an index beyond the table
        colours.bits = std::clamp(image.codeSize, colours.bits, 8);
    // Two black entries would make the image a black area, so the second becomes white. This also
    // covers a file with no table at all but a depth of 1.
    if (colours.bits == 1 && std::all_of(colours.table, colours.table + 6, [](int level) { return !level; }))
        memset(colours.table + 3, 255, 3);

    _ld_info info;
    describe(*gif, image, &info);
    // The -1 for no transparency passes this test as well.
    if (page.transparent < 1 << colours.bits)  // an index that no pixel can have is ignored
        info.TransparentIndex = int16_t(page.transparent);
    info.Origin = int16_t(origin);
    if (description)
        tvkSetText(info.Description, description);
    if (const short stop = InitializeReadBlock(gif->context, &info))
        return stop;

    // The palette and the row order must be set before decoding starts. Interlaced data bring the
    // rows in passes, and the order tells where each one belongs.
    RowFeeder rows(gif->context, info);
    rows.setPalette(PaletteRgb, 8, colours.table);
    if (image.interlaced)
        rows.setOrder(tvkGifInterlace(image.height));
    DecodeGifLzw(gif->stream, image.codeSize, rows);
    return rows.result();
}

void writeHeader(_tvk_iostream_* stream, const _sv_fileio& context, const _sv_info& info)
{
    // A negative transparent means that no graphic control block is written.
    const int bits = info.BitsPerPlane, transparent = tvkStoredTransparent(&context);
    // The terminating zero is stored too. The comment goes into a single block whose length is one
    // byte, so writeGif has to leave out longer ones before this is called.
    const size_t commentSize = context.Comment ? strlen(context.Comment) + 1 : 0;
    ByteWriter head;
    head.put(context.Params.Gif87aHeader ? "GIF87a" : "GIF89a", 6);
    head.le16(context.Width);
    head.le16(context.Height);
    head.u8(hasColours | (bits - 1));
    head.u8(0);   // background
    head.u8(49);  // square pixels
    head.put(info.Palette, size_t(3) << bits);
    if (transparent >= 0) {
        head.u8(Extension);
        head.u8(GraphicControl);
        head.u8(4);
        // The flag for a transparent index, with no disposal given.
        head.u8(1);
        head.le16(0);  // delay
        head.u8(transparent);
        head.u8(0);
    }
    if (commentSize > 0) {
        head.u8(Extension);
        head.u8(Comment);
        head.u8(int(commentSize));
        head.put(context.Comment, commentSize);
        head.u8(0);
    }
    head.u8(Image);
    head.le32(0);  // place on the screen
    head.le16(context.Width);
    head.le16(context.Height);
    // No colour table flag here: the image uses the global table written above.
    head.u8((context.Params.Interlaced ? isInterlaced : 0) | (bits - 1));
    head.writeTo(stream);
}

short writeGif(_tvk_iostream_* stream, _sv_fileio* context)
{
    tvkLeaveOutLongComment(context);
    _sv_info info;
    SaveInfoInit(&info);
    info.Flags = FlagBytePerPixel;
    info.BitsPerPlane = int16_t(context->Type == tvkTypeBit ? 1 : GetBitsPerColors(context->ColorUsed));
    // Asks for the palette as 8-bit RGB, the form in which writeHeader copies it to the file. That
    // is why InitializeWriteBlock must come first.
    info.PaletteKind = PaletteRgb;
    info.PaletteBits = 8;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    writeHeader(stream, *context, info);
    return CodeGifLzw(stream, context, info, info.BitsPerPlane, context->Params.Interlaced);
}

}  // namespace

// Also serves GIF data inside other files: the stream must stand at the signature. A description
// that is not null replaces the GIF's own, and origin is passed on with the picture's facts.
short LoadGifData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int origin)
{
    GifFile gif = {stream, context};
    if (!readScreen(&gif))
        return tvkNotRecognised;

    const Contents contents = findContents(&gif);
    const size_t wanted = size_t(context->Params.ImageWanted);
    // The result is the refusal of the image that ended the walk, or tvkNotRecognised if the walk
    // simply ran out of images.
    if (wanted >= contents.pages.size())
        return contents.end;
    context->NumberOfImages = int(contents.pages.size());
    if (contents.pages.size() > 1 && contents.pages[wanted].isPartial)
        context->PictureFlags |= tvkPictureHoldsMore;
    // Reading the texts moves the stream, which does not matter because readImage seeks to its
    // page.
    if (context->Params.Flags & (tvkLoadComments | tvkLoadMetadata))
        for (const int64_t place : contents.texts)
            readText(&gif, place);
    const short result = readImage(&gif, contents.pages[wanted], description, origin);
    // Moves past the GIF, as far as it was walked, whatever the decoder left unread.
    fseeko(stream->File, contents.size, SEEK_SET);
    return result;
}

short LoadGif(_tvk_iostream_* stream, _ld_fileio* context)
{
    return LoadGifData(stream, context, nullptr, 0);
}

short SaveGif(const char* path, _sv_fileio* context)
{
    if (!tvkIsLZWEnabled() || context->Type == tvkTrueColourTypes)
        return tvkWrongType;
    return tvkWriteFile(path, context, writeGif);
}

void GifGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkWithMaxColours(tvkTypePalette, 256), tvkTypeGrey, tvkTypeBit});
}

// The limit on the sides comes from the header, which stores width and height in two bytes each.
extern const FormatRows gifFormats = {
    formatRow("gif", "CompuServe GIF", "gif,giff")
        .reads(refusingBombs(LoadGif))
        .looksBeside(tvkBehindReader)
        .writes(SaveGif, GifGetFormat)
        .holdsSidesUpTo(UINT16_MAX)
        .holds(tvkPartComment, HoldsIndex)
        .byContent(),
};
