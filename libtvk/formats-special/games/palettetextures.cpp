// Textures of games of the 256-colour era. Most files hold several pictures: textures, frames or mipmap
// levels.
#include <algorithm>

#include "libtvk/formats-special/games/palettes.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

ByteReader blockAt(_tvk_iostream_* stream, int64_t offset, size_t size)
{
    seekTo(stream, offset);
    return ByteReader(stream, size);
}

short readWithPalette(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t rows,
                      int64_t palette, int kind = PaletteRgb)
{
    // 1024 bytes cover 256 colours of three or four bytes. The palette is read before the rows,
    // and one that is cut marks the picture as damaged even if all rows are there.
    ByteReader colours = blockAt(stream, palette, 1024);
    raster.readPalette(colours, 256, kind);
    return unlessCut(readStoredRows(stream, context, raster, rows), colours.cut());
}

// Sets the number of pictures, and returns whether the wanted one is among them.
bool hasWanted(_ld_fileio* context, size_t count)
{
    // Clamped because counts come from the file as 32-bit values and could turn negative as an
    // int.
    context->NumberOfImages = int(std::min<size_t>(count, INT32_MAX));
    return context->Params.ImageWanted >= 0 && context->Params.ImageWanted < context->NumberOfImages;
}

short LoadMdl(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 192);
    const uint32_t count = head.at(180).le32(), table = head.le32(), data = head.le32();
    if (count == 0 || table == 0 || data == 0)
        return tvkNotRecognised;
    // A number out of range selects the last texture. This needs the test for a zero count above,
    // or the number would become -1.
    if (!hasWanted(context, count))
        context->Params.ImageWanted = context->NumberOfImages - 1;
    // Multiplied in 64 bits, since the entry number may be as large as the file claims. Width,
    // height and offset are the last 12 of the entry's 80 bytes.
    ByteReader entry = blockAt(stream, table + int64_t(80) * context->Params.ImageWanted, 80);
    const uint32_t width = entry.at(68).le32(), height = entry.le32(), offset = entry.le32();
    Raster raster("Half-Life Model", width, height, 8);
    // The palette directly follows the pixels of its texture.
    return readWithPalette(stream, context, raster, offset, offset + raster.storedBytes());
}

short LoadM8(_tvk_iostream_* stream, _ld_fileio* context)
{
    struct Level {
        uint32_t width, height, offset;
    };
    ByteReader head(stream, 228);
    std::vector<Level> levels;
    // Three tables of 16 values lie 64 bytes apart: widths at 36, heights at 100 and offsets at
    // 164, which ends at 228. Levels with a zero in one of them are left out, so picture numbers
    // count only the used levels.
    for (size_t at = 36; at < 100; at += 4) {
        const Level level = {head.at(at).le32(), head.at(at + 64).le32(), head.at(at + 128).le32()};
        if (level.width && level.height && level.offset)
            levels.push_back(level);
    }
    if (head.cut() || levels.empty())
        return tvkNotRecognised;
    if (!hasWanted(context, levels.size()))
        context->Params.ImageWanted = context->NumberOfImages - 1;
    const Level& level = levels[size_t(context->Params.ImageWanted)];
    Raster raster("Heretic II MipMap", level.width, level.height, 8);
    return readWithPalette(stream, context, raster, level.offset, 260);
}

short LoadWal(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerSize = 100;
    ByteReader head(stream, headerSize);
    // The number of levels is fixed at 4, and a number out of range selects the largest one.
    if (!hasWanted(context, 4))
        context->Params.ImageWanted = 0;
    const int level = context->Params.ImageWanted;
    const uint32_t width = head.at(32).le32(), height = head.le32(),
                   offset = head.at(40 + 4 * size_t(level)).le32();
    // The format has no signature; an offset that points into the header is a sign of some other
    // file.
    if (offset < headerSize)
        return tvkNotRecognised;
    // Each level halves both sides: level 2 of a texture of 64 by 32 is 16 by 8.
    Raster raster("Quake Texture", width >> level, height >> level, 8);
    raster.setColours(Quake2Palette, 256);
    const short result = readStoredRows(stream, context, raster, offset);
    // The other levels are not unused data.
    seekTo(stream, head.at(52).le32() + int64_t(width / 8) * (height / 8));
    return result;
}

short LoadWad(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t entrySize = 32;
    ByteReader head(stream, 12);
    const size_t count = head.at(4).le32();
    ByteReader directory = blockAt(stream, head.le32(), count * entrySize);
    if (directory.size() < count * entrySize)
        return tvkReadError;
    // Positions of the texture entries within the directory. Picture numbers count only these,
    // while entries of other types just set the flag below.
    std::vector<size_t> textures;
    for (size_t at = 0; at < directory.size(); at += entrySize)
        if (directory.at(at + 12).u8() == 'C')
            textures.push_back(at);
    if (!hasWanted(context, textures.size()))
        return tvkNotRecognised;
    if (textures.size() < count)
        context->PictureFlags |= tvkPictureHoldsMore;
    const int64_t offset = directory.at(textures[size_t(context->Params.ImageWanted)]).le32(),
                  size = directory.le32();
    // The sides follow 16 bytes into the texture and its largest level starts at 40. The palette
    // is found from the end: 768 bytes of colours and 2 more bytes, hence 770.
    ByteReader texture = blockAt(stream, offset + 16, 8);
    const uint32_t width = texture.le32(), height = texture.le32();
    Raster raster("WAD3", width, height, 8);
    return readWithPalette(stream, context, raster, offset + 40, offset + size - 770);
}

// The lowest bits of a code choose the run: 0x07 gives 3 transparent pixels, 0x0E repeats the next
// byte 4 times and 0x08 copies 3 bytes. The row states its coded size, so a bad code cannot shift
// the rows after it.
void decodeGafRow(ByteReader& in, ByteSink& row, uint8_t transparent)
{
    const size_t size = in.le16();
    const uint8_t* const bytes = in.take(size);
    for (ByteReader codes(bytes, bytes ? size : 0); codes.left() > 0;) {
        const size_t code = codes.u8();
        if (code & 1)
            row.fill(transparent, code >> 1);
        else if (code & 2)
            row.fill(codes.u8(), (code >> 2) + 1);
        else
            row.put(codes, (code >> 2) + 1);
    }
    // A row whose codes end early is completed with transparent pixels.
    row.fill(transparent, row.room());
}

// The frames of the first animation.
short LoadGaf(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 16);
    const uint32_t entries = head.at(4).le32();
    if (entries == 0 || head.le32() != 0)
        return tvkNotRecognised;
    const int64_t entryAt = head.le32();
    ByteReader entry = blockAt(stream, entryAt, 8);
    if (!hasWanted(context, entry.le16()) || entry.at(4).le32() != 0)
        return tvkNotRecognised;
    if (entries > 1)
        context->PictureFlags |= tvkPictureHoldsMore;
    // The frame table follows the 40 bytes of the entry, with 8 bytes for each frame, of which the
    // first 4 are the frame's offset.
    const uint32_t frameAt = blockAt(stream, entryAt + 40 + 8 * context->Params.ImageWanted, 4).le32();
    ByteReader frame = blockAt(stream, frameAt, 24);
    const int width = frame.le16(), height = frame.le16();
    const uint8_t transparent = frame.at(8).u8(), isCoded = frame.u8();
    const uint32_t subframes = frame.le16(), offset = frame.at(16).le32();
    // Frames made of subframes are refused, as only a frame's own pixels are read here.
    if (subframes != 0 || frameAt == 0 || frame.cut())
        return tvkNotRecognised;
    Raster raster("Total Annihilation", width, height, 8);
    raster.setColours(GafPalette, 256);
    if (!isCoded)
        return readStoredRows(stream, context, raster, offset);
    return readCodedRows(stream, context, raster, offset,
                         [&](ByteReader& in, ByteSink& row) { decodeGafRow(in, row, transparent); });
}

// Codes in the first byte of a record, which tell palettes from pictures.
enum FshCode {
    FshDosPalette = 0x22,
    FshPalette = 0x24,
    FshAlphaPalette = 0x2A,
    FshIndexes = 0x7B,
    FshColours = 0x7D
};
const int fshHeaderSize = 16;

bool isFshPalette(int code)
{
    return code == FshDosPalette || code == FshPalette || code == FshAlphaPalette;
}

// The first palette in a chain of attached records.
bool readFshPalette(_tvk_iostream_* stream, int64_t offset, Raster& raster)
{
    // Distances are never negative, so a chain cannot run in circles; the limit bounds the number
    // of reads.
    const int longestChain = 16;
    for (int i = 0; i < longestChain; ++i) {
        ByteReader record = blockAt(stream, offset, fshHeaderSize + 1024);
        // The low byte is the code and the upper 24 bits are the distance to the next record,
        // counted from this one: 0x0001102A means code 0x2A and a distance of 0x110 = 272. A
        // distance of 0 ends the chain.
        const uint32_t start = record.le32(), code = start & 0xFF, distance = start >> 8;
        if (isFshPalette(int(code))) {
            const size_t count = std::clamp<size_t>(record.le16(), 1, 256);
            raster.readPalette(record.at(fshHeaderSize), count,
                               code == FshAlphaPalette ? PaletteBgra : PaletteRgb,
                               code == FshDosPalette ? 6 : 8);
            return !record.cut();
        }
        if (distance == 0)
            break;
        offset += distance;
    }
    return false;
}

short LoadFsh(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t count = ByteReader(stream, 16).at(8).le32(), mostEntries = 65536;
    ByteReader directory(stream, 8 * std::min(count, mostEntries));
    // Also refuses counts above the limit, because the directory was then read only up to 65536
    // entries and its size cannot match.
    if (directory.size() != 8 * count)
        return tvkNotRecognised;
    std::vector<uint32_t> pictures;
    uint32_t commonPalette = 0;
    while (directory.left() > 0) {
        const uint32_t tag = directory.be32(), offset = directory.le32();
        if (tag == be32Of("!pal"))
            commonPalette = offset;
        else if (!isFshPalette(blockAt(stream, offset, 1).u8()))
            pictures.push_back(offset);
    }
    if (!hasWanted(context, pictures.size()))
        return tvkNotRecognised;
    const int64_t offset = pictures[size_t(context->Params.ImageWanted)];
    ByteReader head = blockAt(stream, offset, 8);
    const int code = head.u8(), width = head.at(4).le16(), height = head.le16();
    if (code != FshColours && code != FshIndexes)
        return tvkDecline(context, "FSH: Data type is not supported !");
    const bool isIndexed = code == FshIndexes;
    Raster raster("EA Sports FSH", width, height, isIndexed ? 8 : 32, 1, isIndexed ? 0 : uint32_t(FlagBgra));
    // The search starts at the picture's own record and follows what is attached to it; the shared
    // palette is tried only if that fails. An offset of 0 means that there is none.
    if (isIndexed && !readFshPalette(stream, offset, raster) &&
        !(commonPalette && readFshPalette(stream, commonPalette, raster)))
        return tvkDecline(context, "FSH: No palette !");
    return readStoredRows(stream, context, raster, offset + fshHeaderSize);
}

short LoadLif(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 36);
    // One byte longer than what is copied, so the text stays terminated for the comparison even if
    // all 8 bytes are used.
    char signature[9] = {};
    head.copy(signature, 8);
    const uint32_t version = head.le32(), width = head.at(16).le32(), height = head.le32();
    const uint32_t isIndexed = head.le32(), offset = head.at(32).le32();
    if (MyStricmp(signature, "Willy 7") || (version != 260 && version != 50) || head.cut())
        return tvkNotRecognised;
    Raster raster("Homeworld Texture", width, height, isIndexed ? 8 : 24);
    // An indexed texture has its palette of four-byte colours right behind the pixels.
    return isIndexed
               ? readWithPalette(stream, context, raster, offset, offset + raster.storedBytes(), PaletteRgba)
               : readStoredRows(stream, context, raster, offset);
}

}  // namespace

extern const FormatRows paletteTextureFormats = {
    formatRow("mdl", "Half-Life Model", "mdl")
        .signature("IDST\x0A\0\0\0")
        .reads(LoadMdl)
        .marks(tvkPictureHoldsMore)
        .byContent(),
    formatRow("m8", "Heretic II MipMap", "m8").signature("\2\0\0\0").reads(LoadM8),
    formatRow("wal", "Quake Texture", "wal").weak().reads(LoadWal),
    formatRow("wad", "WAD (Half life)", "wad").signature("WAD3").reads(LoadWad).byContent(),
    formatRow("gaf", "Total Annihilation", "gaf").signature("\0\1\1\0").reads(LoadGaf).byContent(),
    formatRow("fsh", "EA Sports FSH", "fsh").signature("SHPI").reads(LoadFsh).byContent(),
    formatRow("lif", "Homeworld Texture", "lif").signature(" 7\0", 5).reads(LoadLif).byContent(),
};
