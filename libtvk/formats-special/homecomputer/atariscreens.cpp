// The screen of the Atari ST and TT, stored or packed: bit planes interleaved in words, and a palette of
// colour words. Degas files are written too.
#include <algorithm>
#include <numeric>
#include <string>

#include "libtvk/formats-special/homecomputer/screenmemory.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// Loads screens of several paint programs and writes those of Degas. Each loader finds out the
// resolution, lets screen() build a Raster from the matching entry of StResolutionTable, sets the
// colours with readColourWords where the format has a palette, and then reads plain rows or
// unpacks the picture. Programs that pack by columns decode through unpackColumns, which puts the
// bytes back in row order. The resolutions index the table and also equal codes in Degas and Tiny
// files and the digit in Dali's file names, so their order must stay.
enum Resolution { StLow, StMedium, StHigh, TtLow, TtMedium, TtHigh };

const struct {
    int width, height, planes, xdpi, ydpi;
    const char* name;
    // The code that writeDegas stores. It equals the table index except for the low TT resolution,
    // where LoadDegas turns 7 back into TtLow.
    int degasCode;
    // Palette words in the header. The high TT resolution has none under code 5, so its rows start
    // at byte 2.
    size_t degasColours;
    const char* degasSuffix;
} StResolutionTable[] = {
    {320, 200, 4, 75, 68, "Low", 0, 16, "pi1"},    {640, 200, 2, 150, 68, "Medium", 1, 16, "pi2"},
    {640, 400, 1, 68, 68, "High", 2, 16, "pi3"},   {320, 480, 8, 75, 68, "Low", 7, 256, "pi4"},
    {640, 480, 4, 68, 68, "Medium", 4, 16, "pi5"}, {1280, 960, 1, 68, 68, "High", 5, 0, "pi6"},
};

// All three ST resolutions need this much: 320 x 200 x 4, 640 x 200 x 2 and 640 x 400 x 1 bits are
// 256000 each.
const int stScreenBytes = 32000;

Raster screen(const std::string& description, int resolution, uint32_t flags = FlagAtariPlanes)
{
    const auto& mode = StResolutionTable[resolution];
    Raster raster(description.c_str(), mode.width, mode.height, 1, mode.planes, flags);
    raster.Xdpi = mode.xdpi;
    raster.Ydpi = mode.ydpi;
    return raster;
}

Raster blackOnWhiteScreen(const char* description)
{
    Raster raster = screen(description, StHigh);
    raster.Xdpi = 75;
    raster.invert();
    return raster;
}

// The monochrome monitor has no palette: the lowest bit of the first word selects a white background.
void readColourWords(ByteReader& in, Raster& raster, size_t count, int kind)
{
    if (raster.NumberOfPlanes > 1)
        return raster.readPalette(in, count, kind);
    // The words are taken even though just one bit of them counts, because LoadDegas uses the
    // reader's position afterwards as the start of the rows.
    const uint8_t* const words = in.take(2 * count);
    // The words have the high byte first, so the lowest bit is in the second byte: 0x0777 selects
    // white, 0 does not. The wide TT screen is inverted whatever its words say.
    if (raster.Width > 640 || (words && words[1] & 1))
        raster.invert();
}

int paletteKindOf(int resolution)
{
    return resolution >= TtLow ? PaletteAtariTt : PaletteAtariSt;
}

std::string degasName(int resolution, bool packed)
{
    return std::string(resolution >= TtLow ? "Degas TT (" : "Degas (") + StResolutionTable[resolution].name +
           (packed ? " Resolution - RLE)" : " Resolution)");
}

// Degas Elite appends 32 bytes of colour animation data.
short LoadDegas(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int ttHighWithPalette = 6;
    // Room for the longest header: two code bytes and 256 colour words.
    ByteReader head(stream, 2 + 512);
    const int compression = head.u8(), code = head.u8();
    const int resolution = code == ttHighWithPalette ? TtHigh : code == 7 ? TtLow : code;
    const bool packed = compression == 0x80;
    // Code 3 must be refused by itself, since as an index it would select the low TT resolution,
    // whose code is 7. Code 6 has already become TtHigh here, and codes from 8 on fail the last
    // test.
    if ((compression != 0 && !packed) || code == 3 || resolution > TtHigh)
        return tvkNotRecognised;
    // Packed rows hold their planes one after another, plain ones interleave them word by word,
    // hence the different flags.
    Raster raster = screen(degasName(resolution, packed), resolution, packed ? 0u : FlagAtariPlanes);
    const size_t colours = code == ttHighWithPalette ? 2 : StResolutionTable[resolution].degasColours;
    readColourWords(head, raster, colours, paletteKindOf(resolution));
    if (head.cut())
        return tvkNotRecognised;
    // The tail is what remains after the rows. A low resolution file has its rows at 34, so 32034
    // bytes leave 0, and 32066 leave the 32 of Degas Elite.
    const int64_t offset = int64_t(head.position()), tail = stream->Size - offset - raster.storedBytes();
    if (packed)
        return readCodedRows(stream, context, raster, offset, decodePackBits);
    // The format has no signature, so a plain file with any other tail is refused, including a
    // negative one from a file that is too short. Only the high TT resolution goes without this
    // test.
    if (tail != 0 && resolution != TtHigh && !(tail == 32 && resolution <= StHigh))
        return tvkNotRecognised;
    return readStoredRows(stream, context, raster, offset);
}

// Returns -1 if no screen mode matches the picture.
int resolutionFor(const _sv_fileio* context)
{
    for (int i = StLow; i <= TtHigh; ++i) {
        const auto& mode = StResolutionTable[i];
        // A one-plane mode takes only bilevel pictures. The others take grey or palette pictures
        // whose colours fit the planes, such as up to 16 for four planes. No two modes have the
        // same size, so at most one can match.
        const bool fits = mode.planes == 1 ? context->Type == tvkTypeBit
                                           : context->Type & (tvkTypeGrey | tvkTypePalette) &&
                                                 context->ColorUsed <= 1 << mode.planes;
        if (fits && context->Width == mode.width && context->Height == mode.height)
            return i;
    }
    return -1;
}

short writeDegas(_tvk_iostream_* stream, _sv_fileio* context)
{
    // The result is used as an index without a test, because SaveDegas has already refused
    // pictures for which it is -1.
    const int resolution = resolutionFor(context);
    const auto& mode = StResolutionTable[resolution];
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, degasName(resolution, false).c_str());
    info.Flags = mode.planes > 1 ? FlagAtariPlanes : FlagInvertLevels;
    info.NumberOfPlanes = int16_t(mode.planes);
    info.PaletteKind = paletteKindOf(resolution);
    info.PaletteBits = 8;
    if (const short stop = InitializeWriteBlock(context, &info))
        return stop;
    // The first word is 0x0777 and the rest are 0. Its lowest bit is set, so readColourWords
    // inverts the picture on loading, which matches the inverted levels written here.
    const uint8_t whiteAndBlack[32] = {0x07, 0x77};
    ByteWriter head;
    head.be16(mode.degasCode);
    head.put(mode.planes > 1 ? info.Palette : whiteAndBlack, 2 * mode.degasColours);
    head.writeTo(stream);
    return WriteUncompressedData(stream, context, info);
}

short SaveDegas(const char* path, _sv_fileio* context)
{
    return resolutionFor(context) < 0 ? short(tvkWrongType) : tvkWriteFile(path, context, writeDegas);
}

void DegasGetFormat(_tvk_savetype* list)
{
    // Six entries are written through the pointer, so the caller's list needs room for them.
    for (const int resolution : {StHigh, TtHigh, StLow, TtMedium, TtLow, StMedium}) {
        const auto& mode = StResolutionTable[resolution];
        const int types = mode.planes == 1 ? tvkTypeBit : tvkTypePalette | tvkTypeGrey;
        *list++ = {tvkWithMaxColours(types, 1 << mode.planes), mode.width, mode.height, mode.degasSuffix};
    }
}

short LoadNeochrome(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4 + 512);
    const bool extended = head.accept("\xBA\xBE\0\7");
    if (!extended && !head.accept("\0\0\0\0"))
        return tvkNotRecognised;
    const int resolution = extended ? TtLow : StLow;
    Raster raster = screen(extended ? "Neochrome Extended" : "Neochrome", resolution);
    readColourWords(head, raster, extended ? 256 : 16, paletteKindOf(resolution));
    // The extended form has 256 colour words from byte 4 and its rows right after them, at 516.
    // The normal one has 16 words, and its rows start at 128.
    return readRowsToEnd(stream, context, raster, extended ? head : head.at(128));
}

// Eight palettes follow the screen, then the number of the one in use.
short LoadArtDirector(_tvk_iostream_* stream, _ld_fileio* context)
{
    if (stream->Size != stScreenBytes + 512)
        return tvkNotRecognised;
    seekTo(stream, stScreenBytes);
    ByteReader tail(stream);
    // The palettes take 8 * 32 = 256 bytes of the 512 after the screen; the number is at byte 287
    // of these.
    const size_t palette = tail.at(287).u8();
    Raster raster = screen("Art Director", StLow);
    // Palette 3 starts at byte 96 of the tail. A number above 7 falls back to the first palette.
    readColourWords(tail.at(palette < 8 ? 32 * palette : 0), raster, 16, PaletteAtariSt);
    return readStoredRows(stream, context, raster, 0);
}

// The resolution is given only by the last character of the file name.
short LoadDali(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t length = strlen(stream->Path);
    // The extensions sd0, sd1 and sd2 end in the table index of the low, medium and high
    // resolution. An empty path gives -1 and is refused.
    const int resolution = length > 0 ? stream->Path[length - 1] - '0' : -1;
    if (resolution < StLow || resolution > StHigh)
        return tvkNotRecognised;
    ByteReader head(stream, 128);
    Raster raster =
        screen(std::string("Dali (") + StResolutionTable[resolution].name + " Resolution)", resolution);
    // The 16 colour words start at byte 4, and the rows only at 128.
    readColourWords(head.at(4), raster, 16, PaletteAtariSte);
    return readRowsToEnd(stream, context, raster, head.at(128));
}

short LoadDoodle(_tvk_iostream_* stream, _ld_fileio* context)
{
    Raster raster = blackOnWhiteScreen("Doodle Atari");
    // The file is the bare screen without a header, so its size is all there is to test.
    return stream->Size == stScreenBytes ? readStoredRows(stream, context, raster, 0)
                                         : short(tvkNotRecognised);
}

// Several programs compress the screen column by column, which gives longer runs.
bool unpackColumns(ByteSink& picture, int rows, int unitBytes, const std::function<void(ByteSink&)>& unpack)
{
    // The columns are unpacked into a zeroed buffer as large as the picture. If the data ends
    // early, the rest stays zero, the bytes are still put in row order, and the result is false.
    std::vector<uint8_t> bytes(picture.size());
    ByteSink columns(bytes.data(), bytes.size());
    unpack(columns);
    // The number of columns follows from the size: 32000 bytes in 200 rows of 2-byte units make 80
    // columns.
    columnsToRows(bytes.data(), picture.data(), int(bytes.size()) / rows / unitBytes, rows, unitBytes);
    return columns.full();
}

void unpackTinyWords(ByteReader& controls, ByteReader& words, ByteSink& out)
{
    while (out.wants(words) && controls.left() > 0) {
        // Negative codes copy that many words and codes from 2 repeat one word. 0 and 1 take a
        // longer count from the next two control bytes, 0 to repeat and 1 to copy. So 0xFE copies
        // two words, 0x05 repeats one five times, and 00 01 00 repeats one 256 times.
        const int code = int8_t(controls.u8());
        const size_t count = code == 0 || code == 1 ? controls.be16() : size_t(std::abs(code));
        if (code < 0 || code == 1)
            out.put(words, 2 * count);
        else if (const uint8_t* const word = words.take(2))
            out.repeat(word, 2, count);
    }
}

// The columns of words are always ordered as for the planes of the low resolution, whatever the actual one
// is.
bool unpackTiny(ByteReader& in, ByteSink& picture)
{
    const size_t controlBytes = in.be16(), wordBytes = 2 * size_t(in.be16());
    const uint8_t* const controlData = in.take(controlBytes);
    if (!controlData)
        return false;
    // Control bytes and words are two separate streams, read side by side. The word count is
    // limited to what the file still has, so a shortened file gives a partial picture.
    ByteReader controls(controlData, controlBytes), words(in.data(), std::min(wordBytes, in.left()));
    const bool whole =
        unpackColumns(picture, 200, 2, [&](ByteSink& out) { unpackTinyWords(controls, words, out); });
    // The words were read through a reader of their own, so this one has to be moved past them.
    in.skip(words.size());
    // Each row now has the 20 words of one plane, then those of the next. The second exchange
    // interleaves them: words 0, 20, 40 and 60 become the first four.
    for (uint8_t* row = picture.data(); row < picture.data() + picture.size(); row += 160) {
        uint8_t planes[160];
        memcpy(planes, row, sizeof planes);
        columnsToRows(planes, row, 4, 20, 2);
    }
    return whole;
}

short LoadTiny(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int animated = 3;
    ByteReader head(stream, 5 + 32);
    const int code = head.u8();
    if (code >= 2 * animated)
        return tvkNotRecognised;
    // Codes 3 to 5 are the same three resolutions with four more bytes before the palette, which
    // are skipped; code 4 is thus medium resolution.
    head.skip(code >= animated ? 4 : 0);
    Raster raster = screen("Tiny", code % animated);
    readColourWords(head, raster, 16, PaletteAtariSt);
    if (head.cut())
        return tvkNotRecognised;
    return readWholePicture(stream, context, raster, int64_t(head.position()), unpackTiny);
}

void unpackStad(ByteReader& in, ByteSink& out)
{
    const uint8_t fillEscape = in.u8(), fill = in.u8(), runEscape = in.u8();
    while (out.wants(in)) {
        const uint8_t code = in.u8();
        // The value has to be read before the count, so the two stand in separate statements. The
        // fill escape is followed by a count only, the run escape by value and count, and counts
        // are stored minus one: a run escape, 0x55 and 3 give four bytes 0x55.
        const uint8_t value = code == fillEscape ? fill : code == runEscape ? in.u8() : code;
        out.fill(value, code == fillEscape || code == runEscape ? in.u8() + 1u : 1);
    }
}

short LoadStad(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4);
    const bool inColumns = head.accept("pM86");
    if (!inColumns && !head.accept("pM85"))
        return tvkNotRecognised;
    Raster raster = blackOnWhiteScreen("Stad");
    return readWholePicture(stream, context, raster, 4, [&](ByteReader& in, ByteSink& picture) {
        // "pM86" files run down 80 columns of single bytes, 400 rows each; "pM85" files are packed
        // row by row.
        if (inColumns)
            return unpackColumns(picture, 400, 1, [&](ByteSink& out) { unpackStad(in, out); });
        unpackStad(in, picture);
        return picture.full();
    });
}

// The author's name follows the signature. All run lengths come first, then all run values.
short LoadZzrough(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Runs count units of 4 bytes, so a screen has 8000. There cannot be more useful runs than
    // that, which also limits the header read below.
    const int screenUnits = stScreenBytes / 4;
    ByteReader head(stream, 64 + screenUnits);
    const int runs = readDecimal(head.at(12)).value_or(-1);
    if (runs < 0 || runs > screenUnits || !head.accept("\r\n"))
        return tvkNotRecognised;
    Raster raster = screen("ZZ Rough", StLow);
    readColourWords(head, raster, 16, PaletteAtariSt);
    // A text file that starts with "(c)" also gets this far, but its "runs" would fill many screens.
    const uint8_t* const lengths = head.take(size_t(runs));
    // The last run may go past the end of the screen, hence the allowance of one longest run, 255
    // units.
    if (!lengths || std::accumulate(lengths, lengths + runs, 0) > screenUnits + UINT8_MAX)
        return tvkNotRecognised;
    // The picture is packed in 40 columns of 4-byte units. The lengths still point into the
    // header's reader, which must therefore outlive the unpacking; the other reader supplies only
    // the values.
    const auto unpack = [&](ByteReader& in, ByteSink& picture) {
        return unpackColumns(picture, 200, 4, [&](ByteSink& out) {
            for (int i = 0; i < runs && out.wants(in); ++i)
                if (const uint8_t* const value = in.take(4))
                    out.repeat(value, 4, lengths[i]);
        });
    };
    return readWholePicture(stream, context, raster, int64_t(head.position()), unpack);
}

}  // namespace

extern const FormatRows atariScreenFormats = {
    formatRow("degas", "Degas & Degas Elite", "pi1,pc1,pi2,pc2,pi3,pc3,pi4,pi5,pi6")
        .weak()
        .reads(LoadDegas)
        .writes(SaveDegas, DegasGetFormat),
    formatRow("neo", "Neochrome (ST & TT)", "neo").exactSize().reads(LoadNeochrome),
    formatRow("artdir", "Art Director", "art").exactSize().reads(LoadArtDirector),
    formatRow("dali", "Dali Raw", "sd0,sd1,sd2").signature("\0\0\0\0").exactSize().reads(LoadDali),
    formatRow("tiny", "Tiny", "tny,tn1,tn2,tn3").weak().reads(LoadTiny),
    formatRow("doodle", "Doodle Atari", "doo").exactSize().reads(LoadDoodle),
    formatRow("stad", "Stad", "pic,pac,seq").signature("pM8").reads(LoadStad).byContent(),
    formatRow("zzrough", "ZZ Rough", "rgh").signature("(c)").weak().reads(LoadZzrough).byContent(),
};
