// The maps and libraries of maps of DIV Game Studio (indexes) and of its successor Fenix (16-bit colours).
// Each may be packed with gzip.
#include "libtvk/formats-special/games/inflated.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

using namespace std::string_view_literals;

// Lets one loader serve both the DIV and the Fenix variant. The signature may hold zero bytes, so
// its length comes from the view; it must not exceed the 8 bytes that plainOrPacked compares.
struct Kind {
    std::string_view signature;
    const char* description;
    bool isFenix;
    short (*read)(_tvk_iostream_*, _ld_fileio*, const Kind&);
};

const size_t paletteBytes = 768 + 576;  // including the colour ranges

Raster describe(const Kind& kind, uint32_t width, uint32_t height, ByteReader& palette)
{
    Raster raster(kind.description, width, height, kind.isFenix ? 16 : 8, 1,
                  kind.isFenix ? uint32_t(Flag565) : 0);
    // Only indexed pictures carry a palette, with 6 bits for each component; for Fenix the reader
    // is left unused.
    if (!kind.isFenix)
        raster.readPalette(palette, 256, PaletteRgb, 6);
    return raster;
}

short LoadMap(_tvk_iostream_* stream, _ld_fileio* context, const Kind& kind)
{
    ByteReader head(stream, 48 + paletteBytes + 2);
    const uint32_t width = head.at(8).le16(), height = head.le16();
    Raster raster = describe(kind, width, height, head.at(48));
    // Reading the count leaves the reader right behind it, where 4 bytes for each control point
    // follow. In a DIV map the count is at 48 + 1344 = 1392, so 3 points put the rows at 1394 + 12
    // = 1406.
    const int controlPoints = head.at(kind.isFenix ? 48 : 48 + paletteBytes).le16();
    if (head.cut())
        return tvkReadError;
    return readStoredRows(stream, context, raster, int64_t(head.position()) + 4 * controlPoints);
}

struct FpgEntry {
    uint32_t width = 0, height = 0;
    int64_t rows = 0;
};

bool readEntry(_tvk_iostream_* stream, FpgEntry& entry)
{
    // The low 12 bits of the flags count the control points: 0x1003 means 3 points, or 12 bytes to
    // skip, and then an animation block.
    const uint32_t pointCount = 0xFFF, hasAnimation = 0x1000;
    ByteReader head(stream, 64);
    entry.width = head.at(52).le32();
    entry.height = head.le32();
    const uint32_t flags = head.le32();
    tvkStreamSeekFromCurrent(stream, 4 * (flags & pointCount));
    if (flags & hasAnimation) {
        const int frames = ByteReader(stream, 6).at(2).le16();
        tvkStreamSeekFromCurrent(stream, 2 * frames);
    }
    entry.rows = ftello(stream->File);
    return !head.cut();
}

short LoadFpg(_tvk_iostream_* stream, _ld_fileio* context, const Kind& kind)
{
    const int mostEntries = 65536;
    ByteReader head(stream, kind.isFenix ? 8 : 8 + paletteBytes);
    FpgEntry entry, wanted;
    // The library states no count, so the entries are walked to the end even after the wanted one
    // is found. Each pass needs the stream at the start of an entry, first right after the head.
    for (context->NumberOfImages = 0; context->NumberOfImages < mostEntries && readEntry(stream, entry);) {
        if (tvkCheck(context))
            return tvkStopped;
        if (context->NumberOfImages++ == context->Params.ImageWanted)
            wanted = entry;
        // Computed as double because two 32-bit sides and 2 bytes a pixel can exceed 64 bits. Once
        // the end is known to lie within the file, it converts back exactly.
        const double end = double(entry.rows) + double(entry.width) * entry.height * (kind.isFenix ? 2 : 1);
        if (end > double(stream->Size)) {
            context->PictureFlags |= tvkPictureIncomplete;
            break;
        }
        seekTo(stream, int64_t(end));
    }
    if (context->NumberOfImages == mostEntries)
        context->PictureFlags |= tvkPictureHoldsMore;
    Raster raster = describe(kind, wanted.width, wanted.height, head.at(8));
    return readStoredRows(stream, context, raster, wanted.rows);
}

tvkLoadFunction plainOrPacked(const Kind& kind)
{
    // The kind is captured by value, since the table passes a temporary that is gone when the
    // loader runs.
    return [kind](_tvk_iostream_* stream, _ld_fileio* context) -> short {
        ByteReader head(stream, 1024);
        uint8_t start[8] = {};
        // Only the first 8 bytes are inflated here, enough to compare the signature before the
        // whole file is unpacked.
        const bool isPacked = head.accept("\x1F\x8B");
        if (isPacked)
            ByteSink(start, sizeof start).inflate(head.at(0));
        else
            head.copy(start, sizeof start);
        if (memcmp(start, kind.signature.data(), kind.signature.size()))
            return tvkNotRecognised;
        // The signature test has moved the stream, and the loaders expect to begin at its start.
        const auto read = [&](_tvk_iostream_* file, _ld_fileio*) {
            seekTo(file, 0);
            return kind.read(file, context, kind);
        };
        if (!isPacked)
            return read(stream, context);
        seekTo(stream, stream->Size - 4);  // a gzip file ends with the size of its content
        return readInflated(stream, context, 0, tvkStreamReadLongLsbf(stream), read);
    };
}

}  // namespace

extern const FormatRows divFormats = {
    formatRow("map", "DIV Game Studio Map", "map")
        .reads(plainOrPacked({"map\x1A\r\n\0\0"sv, "DIV Game Studio Map", false, LoadMap})),
    formatRow("fpg", "DIV Game Studio Multi Map", "fpg")
        .reads(plainOrPacked({"fpg", "DIV Game Studio Multi-Map", false, LoadFpg})),
    formatRow("fmap", "Fenix Map", "map")
        .reads(plainOrPacked({"m16\x1A\r\n\0\0"sv, "Fenix Map", true, LoadMap})),
    formatRow("ffpg", "Fenix Multi Map", "fpg")
        .reads(plainOrPacked({"f16", "Fenix Multi-Map", true, LoadFpg})),
};
