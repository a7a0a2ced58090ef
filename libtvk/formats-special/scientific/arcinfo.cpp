// ArcInfo float grids. The file that is opened is a text header; the cells are in a ".flt" side file and the
// colours in a ".clr" one. A true-colour picture is written as three grids.
#include "libtvk/core/formattable.h"
#include "libtvk/formats-special/scientific/labels.h"
#include "libtvk/formats-special/shared/sidefile.h"
#include "libtvk/formats-special/shared/stretch.h"

namespace {

const size_t longestText = 64 << 10;

struct Header {
    int width = 0, height = 0;
    float noData = -9999;
    Endian order = Endian::Little;
    bool isCut = false;  // truncated within a line, before the byte order was given

    // The tolerance allows for a marker rounded to float. A cell that is not a number also fails
    // the comparison and so counts as missing.
    bool isData(double cell) const { return std::abs(cell - noData) > 1e-5; }
};

bool readHeader(_tvk_iostream_* stream, Header& h)
{
    bool hasOrder = false;
    for (ByteReader in(stream, longestText); in.left() > 0;) {
        const std::string line = inSmallLetters(readLine(in));
        const auto [key, value] = keyAndValue(line);
        // A key without a value shows that this is no grid header. Unknown keys with a value are
        // passed over.
        if (!key.empty() && value.empty())
            return false;
        if (key == "ncols")
            h.width = decimalOf(value);
        else if (key == "nrows")
            h.height = decimalOf(value);
        else if (key == "nodata_value" || key == "nodata")
            h.noData = float(realOf(value));
        else if (key == "byteorder")
            h.order = value == "i" || value.find("lsbfirst") != value.npos ? Endian::Little : Endian::Big;
        // A file may end without a line break, so a byte order on a cut line still counts if its
        // value is recognisably complete. A value such as \"lsbf\" is not.
        hasOrder = hasOrder || (key == "byteorder" && (!in.cut() || value == "i" || value == "m" ||
                                                       value.find("first") != value.npos));
        // Set anew for each line, so the state after the last one remains.
        h.isCut = in.cut() && !hasOrder;
    }
    return true;
}

void readColours(_tvk_iostream_* file, Raster& raster)
{
    // Starts out black, which is what indexes without a line of their own keep.
    uint8_t palette[256][3] = {};
    for (ByteReader in(file, longestText); in.left() > 0;) {
        const std::string_view text = readLine(in);
        ByteReader line(text.data(), text.size());
        // A line without a leading number gets -1, which the loop below skips, as it does indexes
        // above 255.
        const int index = readDecimal(line).value_or(-1);
        for (int c = 0; c < 3 && index >= 0 && index < 256; ++c)
            palette[index][c] = clampedLevel(readDecimal(line).value_or(0));
    }
    raster.setPalette(palette, 256);
}

// Grids of whole numbers from 0 to 255 are used unchanged. Others, such as heights, are stretched, and the
// colour file then no longer applies.
SampleLevel chooseLevels(const Header& h, const SampleScan& scan, const _tvk_iostream_* stream,
                         Raster& raster)
{
    Stretch stretch;
    bool areBytes = true;
    // All cells must be seen before the first one can be converted. A single 12.5 or 300 makes the
    // whole grid a stretched one; missing cells have no say.
    scan([&](double cell) {
        if (h.isData(cell)) {
            stretch.include(cell);
            areBytes = areBytes && cell == clampedLevel(cell);
        }
    });
    if (const OwnedStream colours = areBytes ? openSideFile(stream, "clr") : nullptr)
        readColours(colours.get(), raster);
    // Captures by value, the header included, because the function is used after the local
    // variables here are gone.
    return [=](double cell) {
        return !h.isData(cell) ? uint8_t(0) : areBytes ? uint8_t(cell) : stretch.level(cell);
    };
}

short LoadArcInfoBin(_tvk_iostream_* stream, _ld_fileio* context)
{
    const OwnedStream cells = openSideFile(stream, "flt");
    Header h;
    if (!cells || !readHeader(stream, h))
        return tvkNotRecognised;
    Raster raster("ArcInfo Binary", h.width, h.height, 8);
    // The raster has one byte per cell and the file a float of four, so 100 by 50 cells need 20000
    // bytes. A longer file is accepted.
    const int64_t size = 4 * raster.storedBytes();
    if (cells->Size < size)
        return tvkNotRecognised;
    if (h.isCut)
        context->PictureFlags |= tvkPictureIncomplete;
    context->PictureFlags |= tvkPictureHoldsMore;  // the cells would be useless without this file
    return readMappedRows(cells.get(), context, raster, 0, {SampleType::Float, h.order},
                          [&](const SampleScan& scan) { return chooseLevels(h, scan, stream, raster); });
}

short writeText(const std::string& path, const std::string& text)
{
    OwnedStream file = tvkCreateFile(path.c_str());
    if (!file)
        return tvkCannotCreate;
    tvkStreamWriteString(file.get(), text.c_str());
    // Closing by hand instead of through the owner makes its result available, which is returned
    // to the caller.
    return tvkStreamClose(file.release());
}

short writeGrid(const std::string& header, const std::string& base, _sv_fileio* context, const _sv_info& info,
                int plane)
{
    // The byte order written here must match the little-endian words below. The marker cannot
    // clash with a cell, since cells are levels from 0 to 255.
    if (const short failure = writeText(header, "ncols  " + std::to_string(context->Width) + "\nnrows  " +
                                                    std::to_string(context->Height) +
                                                    "\nNODATA_value  -9999\nbyteorder  LSBFIRST\n"))
        return failure;
    OwnedStream cells = tvkCreateFile((base + ".flt").c_str());
    if (!cells)
        return tvkCannotCreate;
    ByteWriter out;
    for (int y = 0; y < context->Height; ++y) {
        // Brings row y into info.Buffer, where the planes lie BytesPerPlane apart. It must come
        // before the cells are read.
        if (const short stop = WriteBlock(context, y, 1))
            return stop;
        for (int x = 0; x < context->Width; ++x) {
            const float cell = info.Buffer[plane * info.BytesPerPlane + x];
            uint32_t bits;
            // Copies the bits of the float unchanged so that they can be written in a fixed byte
            // order: 1.0 is 0x3F800000 and is stored as 00 00 80 3F.
            memcpy(&bits, &cell, sizeof bits);
            out.le32(bits);
        }
        out.writeTo(cells.get());
    }
    return tvkStreamClose(cells.release());
}

// Writes the index and three levels on each line, as readColours expects them. The palette pointer
// moves on by three bytes per colour.
std::string colourLines(const uint8_t* palette, int count)
{
    std::string lines;
    for (int i = 0; i < count; ++i) {
        lines += std::to_string(i) + ' ';
        for (int c = 0; c < 3; ++c)
            lines += ' ' + std::to_string(*palette++);
        lines += '\n';
    }
    return lines;
}

short SaveArcInfoBin(const char* path, _sv_fileio* context)
{
    const bool isColour = context->Type == tvkTrueColourTypes, isIndexed = context->Type == tvkTypePalette;
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "ArcInfo binary");
    info.NumberOfPlanes = isColour ? 3 : 1;
    info.BitsPerPlane = 8;
    info.PaletteKind = isIndexed ? PaletteRgb : 0;
    info.PaletteBits = 8;
    if (const short stop = InitializeWriteBlock(context, &info))
        return stop;

    // Removes the extension together with its dot, so \"dem.hdr\" gives \"dem\". A path without an
    // extension is used whole.
    const size_t extension = strlen(tvkExtensionOf(path));
    const std::string base(path, strlen(path) - (extension ? extension + 1 : 0));
    if (!isColour) {
        const short result = writeGrid(path, base, context, info, 0);
        // The colour file is written for indexed pictures, and not before the grid has succeeded.
        return result || !isIndexed ? result
                                    : writeText(base + ".clr", colourLines(info.Palette, context->ColorUsed));
    }
    // Each grid goes through all the rows again and takes one plane from them. The files are named
    // after the channels, as in \"dem_red.hdr\", so nothing is written under the given path
    // itself.
    int plane = 0;
    for (const char* const channel : {"_red", "_green", "_blue"})
        if (const short failure = writeGrid(base + channel + ".hdr", base + channel, context, info, plane++))
            return failure;
    return tvkOk;
}

}  // namespace

extern const FormatRows arcInfoFormats = {
    formatRow("arcib", "ArcInfo Binary", "hdr")
        .reads(LoadArcInfoBin)
        .writes(SaveArcInfoBin)
        .hasSideFile("clr")
        .needsFile()
        .marks(tvkPictureFiner),
};
