// Photoshop documents. Of several pictures the last one becomes the merged picture, the others are layers.
// One transparent picture becomes both: without a layer, editors take its alpha for a saved selection.
#include <algorithm>
#include <memory>

#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/formats/psd/psd.h"

namespace {

// The state between PsdCreate and PsdClose, passed around as the handle. The first page sets
// `channels` and `section`, which later pages rely on.
struct PsdFile {
    OwnedStream stream;
    int pages;
    int written = 0;      // pages
    int channels = 0;     // of every page
    int64_t section = 0;  // file offset of the layer section
    bool onWhite =
        false;  // the merged picture is that of the one layer, and its colours are mixed with white
};

// One bit per pixel gives 1 / 8 = 0, hence the lower limit of 1; 24 bits give 3 channels and 32
// give 4.
int channelsOf(const _sv_fileio& context)
{
    return std::max(context.BitsPerPixel / 8, 1);
}

// Must equal what putRecord writes, because startLayers reserves this room and writeLayer fills it
// later. The fixed part is 16 for the rectangle, 2 for the channel count, 16 up to the length of
// the extra data, and 20 for that data. Four channels make 78 bytes.
size_t recordSize(int channels)
{
    return 54 + 6 * size_t(channels);
}

// ---- Header and resources ----

void putHeader(const _sv_fileio& context, ByteWriter& out)
{
    const int mode = context.Type == tvkTypeBit       ? PsdBitmap
                     : context.Type == tvkTypeGrey    ? PsdGrey
                     : context.Type == tvkTypePalette ? PsdIndexed
                                                      : PsdRgb;
    out.put("8BPS", 4);
    out.be16(1);
    out.fill(0, 6);
    out.be16(channelsOf(context));
    out.be32(uint32_t(context.Height));
    out.be32(uint32_t(context.Width));
    out.be16(mode == PsdBitmap ? 1 : 8);
    out.be16(mode);
}

void putResolution(const _sv_fileio& context, ByteWriter& out)
{
    const int perInch = 1, inches = 1;
    ByteWriter resolution;
    for (const int dpi : {context.Xdpi, context.Ydpi}) {
        resolution.be16(dpi);
        resolution.be16(0);  // its fraction
        resolution.be16(perInch);
        resolution.be16(inches);
    }
    tvkWriteResource(out, {PsdResolution, resolution.data(), resolution.size()});
}

void putMetadata(const _sv_fileio& context, ByteWriter& out)
{
    // Metadata that is absent, or that tvkBlockToWrite gives no bytes for, leaves no empty
    // resource behind.
    const auto put = [&](int type, int id) {
        const tvkBlock block = tvkBlockToWrite(context, type);
        if (block.size > 0)
            tvkWriteResource(out, {id, block.data, block.size});
    };
    put(tvkMetaExif, PsdExif);
    // The size includes the terminating zero, 14 bytes in all. What follows it in the entry is a
    // run of resource blocks, which can be copied as they are.
    const size_t nameSize = sizeof PsdIptcName;
    for (const _tvk_metadatentry* entry = context.Metadata; entry && context.Params.KeepIptc;
         entry = entry->Next)
        if (entry->Type == tvkMetaIptc && size_t(entry->Size) > nameSize &&
            !memcmp(entry->Data, PsdIptcName, nameSize))
            tvkCopyResources(ByteReader(entry->Data + nameSize, size_t(entry->Size) - nameSize), out);
    put(tvkMetaXmp, PsdXmp);
    if (context.SourceType != tvkTypeCmyk)  // CMYK is written as RGB
        put(tvkMetaIcc, PsdIccProfile);
}

// Writes everything before the layer section.
void writeStart(_tvk_iostream_* stream, const _sv_fileio& context, const _sv_info& info)
{
    // Gathered first, because their total size precedes them in the file.
    ByteWriter resources;
    putResolution(context, resources);
    putMetadata(context, resources);
    const size_t paletteSize = info.Palette ? 3 * 256 : 0;
    ByteWriter out;
    putHeader(context, out);
    out.be32(uint32_t(paletteSize));
    out.put(info.Palette, paletteSize);
    out.be32(uint32_t(resources.size()));
    out.put(resources.data(), resources.size());
    out.writeTo(stream);
}

// ---- Pictures ----

void describe(const _sv_fileio& context, _sv_info* info)
{
    SaveInfoInit(info);
    info->NumberOfPlanes = int16_t(channelsOf(context));
    info->BitsPerPlane = context.Type == tvkTypeBit ? 1 : 8;
    info->BytesPerPlane = tvkPaddedBytes(context.Width, info->BitsPerPlane, 1);
    // In bitmap mode a set bit is black.
    if (context.Type == tvkTypeBit)
        info->Flags = FlagInvertLevels;
    if (context.Type == tvkTypePalette) {
        info->PaletteKind = PaletteRgb | PaletteSeparate | Palette256;
        info->PaletteBits = 8;
    }
    tvkSetText(info->Description, "PSD");
}

struct PackedChannel {
    ByteWriter sizes, rows;  // the size of each packed row

    // The size that a layer record states for the channel, with the 2 bytes of the compression
    // code. Ten rows packed into 300 bytes give 2 + 20 + 300 = 322.
    uint32_t size() const { return uint32_t(2 + sizes.size() + rows.size()); }
};

// An alpha channel alone is not enough: a picture whose alpha is 255 everywhere counts as opaque.
// The search ends at the first pixel below that.
bool isTransparent(const TVK_BITMAP& bitmap)
{
    if (!(bitmap.Type & tvkAlphaTypes))
        return false;
    const int alpha = bitmap.Type & (tvkTypeAbgr | tvkTypeArgb) ? 0 : 3;
    for (int y = 0; y < bitmap.Height; ++y) {
        const unsigned char* const row = tvkRow(&bitmap, y);
        for (int x = 0; x < bitmap.Width; ++x)
            if (row[4 * x + alpha] < 255)
                return true;
    }
    return false;
}

// Expects one row as three colour planes and then alpha, each `width` bytes long. Colour 100 at
// alpha 128 becomes 255 - (155 * 128 + 127) / 255 = 177. Alpha 0 gives white, alpha 255 keeps the
// colour, and the alpha plane itself stays.
void mixWithWhite(unsigned char* planes, int width)
{
    const unsigned char* const alpha = planes + 3 * ptrdiff_t(width);
    for (int c = 0; c < 3; ++c, planes += width)
        for (int x = 0; x < width; ++x)
            planes[x] = (unsigned char)(255 - ((255 - planes[x]) * alpha[x] + 127) / 255);
}

// Packs the whole picture in memory, since the sizes of the rows go into the file before the rows.
// Each WriteBlock call puts the next row into info.Buffer, one plane after another, and a result
// other than 0 ends the work.
short packRows(_sv_fileio* context, const _sv_info& info, bool onWhite, std::vector<PackedChannel>* channels)
{
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        if (onWhite)
            mixWithWhite(info.Buffer, context->Width);
        const unsigned char* row = info.Buffer;
        for (PackedChannel& channel : *channels) {
            const size_t before = channel.rows.size();
            tvkPackBits(row, info.BytesPerPlane, channel.rows);
            channel.sizes.be16(int(channel.rows.size() - before));
            row += info.BytesPerPlane;
        }
    }
    return tvkOk;
}

void writeNumber(_tvk_iostream_* stream, int number)
{
    tvkStreamWriteWordMsbf(uint16_t(number), stream);
}

void writeMerged(_tvk_iostream_* stream, std::vector<PackedChannel>& channels)
{
    writeNumber(stream, 1);
    // Here the sizes of all channels come first and then all rows, after a single compression
    // code. In a layer, each channel has its own code, sizes and rows.
    for (PackedChannel& channel : channels)
        channel.sizes.writeTo(stream);
    for (PackedChannel& channel : channels)
        channel.rows.writeTo(stream);
}

// ---- Layers ----

// Begins the layer section, leaving room for the layer records.
void startLayers(PsdFile* file)
{
    const int layers = file->pages - 1;
    file->section = ftello(file->stream->File);
    ByteWriter out;
    // With a single page the section is just this zero length. Otherwise the zeros hold places:
    // endLayers fills in the two lengths, writeLayer the records.
    out.be32(0);
    if (layers > 0) {
        out.be32(0);
        // A negative count says that the first alpha channel of the merged picture is its
        // transparency.
        out.be16(file->onWhite ? -layers : layers);
        out.fill(0, size_t(layers) * recordSize(file->channels));
    }
    out.writeTo(file->stream.get());
}

void putRecord(const _sv_fileio& context, const std::vector<PackedChannel>& channels, ByteWriter& out)
{
    // The length byte and the name are separate literals because the B would otherwise be read as
    // another hexadecimal digit. With the final zero it takes 12 bytes, a multiple of four as the
    // format requires.
    static const char name[] =
        "\x0A"
        "Background";
    out.be32(0);  // top
    out.be32(0);  // left
    out.be32(uint32_t(context.Height));
    out.be32(uint32_t(context.Width));
    out.be16(int(channels.size()));
    for (size_t i = 0; i < channels.size(); ++i) {
        // Red, green and blue are 0, 1 and 2; a fourth channel is the transparency.
        out.be16(i < 3 ? int(i) : PsdTransparency);
        out.be32(channels[i].size());
    }
    out.put("8BIMnorm", 8);
    out.u8(255);  // opaque
    out.fill(0, 3);
    out.be32(8 + sizeof name);
    out.fill(0, 8);  // no mask, no blending ranges
    out.put(name, sizeof name);
}

void writeLayer(PsdFile* file, const _sv_fileio& context, std::vector<PackedChannel>& channels)
{
    _tvk_iostream_* const stream = file->stream.get();
    ByteWriter record;
    // Built before the channels are written, as it needs their sizes and writeTo may leave the
    // writers empty.
    putRecord(context, channels, record);
    for (PackedChannel& channel : channels) {
        writeNumber(stream, 1);
        channel.sizes.writeTo(stream);
        channel.rows.writeTo(stream);
    }
    // Past two lengths of 4 bytes and the layer count of 2. With four channels, the record of the
    // second layer is at section + 10 + 78.
    const int64_t records = file->section + 10;
    fseeko(stream->File, records + file->written * int64_t(recordSize(file->channels)), SEEK_SET);
    record.writeTo(stream);
    // The next layer or the merged picture is appended here.
    fseeko(stream->File, 0, SEEK_END);
}

// Patches the section's sizes and rewrites the header: the last picture determines the document's size.
short endLayers(PsdFile* file, const _sv_fileio& context)
{
    _tvk_iostream_* const stream = file->stream.get();
    // The section's own length field is not counted. An odd size gets one byte of padding: 1001
    // becomes 1002.
    const int64_t used = ftello(stream->File) - file->section - 4;
    const int64_t size = used + (used & 1);
    if (size > UINT32_MAX)
        return tvkWriteError;
    ByteWriter out;
    out.fill(0, size_t(size - used));
    out.writeTo(stream);
    // Takes the same 26 bytes as the first header, so it can overwrite that in place. `out` is
    // used three times, which relies on writeTo emptying it.
    putHeader(context, out);
    fseeko(stream->File, 0, SEEK_SET);
    out.writeTo(stream);
    out.be32(uint32_t(size));
    // The inner length leaves out its own 4 bytes.
    out.be32(uint32_t(size - 4));
    fseeko(stream->File, file->section, SEEK_SET);
    out.writeTo(stream);
    fseeko(stream->File, 0, SEEK_END);
    return tvkOk;
}

// ---- The file ----

short PsdCreate(const char* path, int pages, const TVK_SAVE_PARAMS*, void** handle)
{
    // The layer count is a signed 16-bit number. Too many pages are refused before a file is
    // created.
    OwnedStream stream = pages <= INT16_MAX ? tvkCreateFile(path) : nullptr;
    if (!stream)
        return tvkCannotCreate;
    *handle = new PsdFile{std::move(stream), pages};
    return tvkOk;
}

// Layers must be RGB or RGBA, and all pages must have the same number of channels.
bool fits(const PsdFile& file, const _sv_fileio& context)
{
    const int channels = channelsOf(context);
    return (file.pages == 1 || channels > 1) && (file.written == 0 || channels == file.channels);
}

// Packing comes before any output, so a picture that is refused or stopped there leaves the file
// as it was. The first page also writes the header and resources, and the last one closes the
// layer section before its own pixels.
short writePage(PsdFile* file, _sv_fileio* context)
{
    _tvk_iostream_* const stream = file->stream.get();
    if (!fits(*file, *context))
        return tvkWrongType;
    _sv_info info;
    describe(*context, &info);
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    std::vector<PackedChannel> channels(size_t(info.NumberOfPlanes));
    // Single-channel pictures are stored unpacked. `fits` allows them only in files of one page,
    // so an unpacked page is also the last.
    const bool packed = channels.size() > 1, last = file->written == file->pages - 1;
    if (packed)
        if (const short stop = packRows(context, info, last && file->onWhite, &channels))
            return stop;

    if (file->written == 0) {
        // startLayers needs this to size the records.
        file->channels = info.NumberOfPlanes;
        writeStart(stream, *context, info);
        startLayers(file);
    }
    // Must precede the merged picture, because the section is measured up to the current end of
    // the file.
    if (last && file->pages > 1)
        if (const short failure = endLayers(file, *context))
            return failure;
    if (!packed) {
        writeNumber(stream, 0);
        if (const short failure = WriteUncompressedData(stream, context, info))
            return failure;
    } else if (last) {
        writeMerged(stream, channels);
    } else {
        writeLayer(file, *context, channels);
    }
    // Counted only on success, which is how PsdClose notices a missing page.
    ++file->written;
    return tvkOk;
}

short PsdAddPicture(void* handle, _sv_fileio* context)
{
    PsdFile* const file = static_cast<PsdFile*>(handle);
    // The page count has to change before the first writePage, which then sees a page that is not
    // the last and stores it as a layer with its colours unmixed. The second call writes the same
    // picture as the merged one, mixed with white.
    if (file->pages == 1 && isTransparent(*context->Bitmap)) {
        file->pages = 2;
        file->onWhite = true;
        if (const short failure = writePage(file, context))
            return failure;
        // Ends the first pass over the picture, so that writePage can start another.
        ExitWriteBlock(context);
    }
    return writePage(file, context);
}

// A document is invalid without its last page, the merged picture.
short PsdClose(void* handle)
{
    const std::unique_ptr<PsdFile> file(static_cast<PsdFile*>(handle));
    // The stream is closed even when pages are missing.
    const short closed = tvkStreamClose(file->stream.release());
    return file->written < file->pages ? short(tvkWriteError) : closed;
}

}  // namespace

extern const tvkPageWriter psdPages = {PsdCreate, PsdAddPicture, PsdClose, true};

short SavePsd(const char* path, _sv_fileio* context)
{
    return tvkSaveOnePage(psdPages, path, context);
}

void PsdGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes, tvkTypeGrey, tvkTypePalette, tvkTypeBit});
}
