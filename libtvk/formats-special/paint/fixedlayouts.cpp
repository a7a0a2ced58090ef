// Printing, video and measuring systems whose files have a fixed header, or a fixed size.
#include <algorithm>
#include <string>

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/stretch.h"

namespace {

short LoadIris(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 17);
    // The sides are at offset 12, and the byte after them must be a space. The rows start at an
    // offset that grows with the width: 666 for a width of 100.
    const int width = head.at(12).le16(), height = head.le16();
    Raster raster("Iris Graphics", width, height, 32, 1, FlagCmyk);
    return head.accept(" ") ? readStoredRows(stream, context, raster, 4 * width + 266)
                            : short(tvkNotRecognised);
}

// Edge tiles are stored at full size. The inks of a CMYK pixel are in reverse order.
short readEclipseTiles(_tvk_iostream_* stream, _ld_fileio* context, const Raster& raster)
{
    const int side = 256;
    // The first tile starts at 4096, and each one takes 4 * 256 * 256 = 262144 bytes, even where
    // the picture covers only part of it.
    int64_t tile = 4096;
    for (int top = 0; top < raster.Height; top += side)
        for (int left = 0; left < raster.Width; left += side, tile += 4 * side * side) {
            // In a picture 300 pixels wide the second tile has 44 visible pixels, so each of its
            // lines is followed by 212 unused pixels, or 848 bytes, that must be skipped to reach
            // the next line.
            const int pixels = std::min(side, raster.Width - left);
            seekTo(stream, tile);
            for (int y = top; y < std::min(top + side, raster.Height); ++y) {
                if (fread(raster.Buffer, 4, size_t(pixels), stream->File) < size_t(pixels))
                    return tvkReadError;
                tvkStreamSeekFromCurrent(stream, 4 * (side - pixels));
                for (int x = 0; raster.Flags & FlagCmyk && x < pixels; ++x)
                    std::reverse(raster.Buffer + 4 * x, raster.Buffer + 4 * x + 4);
                // Any result other than zero ends the reading at once and is handed back to
                // LoadTile.
                if (const short stop = ReadTiledBlock(context, -1, y, 1, left, pixels))
                    return stop;
            }
        }
    return tvkOk;
}

short LoadTile(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 132);
    const uint32_t width = head.at(4).be32(), height = head.be32();
    // Byte 131 selects the kind of pixel: 255 means CMYK, any other value BGR with a fourth byte
    // that may be alpha.
    const uint32_t colours = head.at(131).u8() == 255 ? uint32_t(FlagCmyk) : FlagBgr | FlagAlphaIfUsed;
    Raster raster("Eclipse", width, height, 32, 1, FlagTiled | colours);
    raster.Origin = OriginBottom;
    if (const short stop = raster.begin(stream, context))
        return stop;
    // The result is kept rather than returned at once, so that end is called after a failed read
    // too.
    const short result = readEclipseTiles(stream, context, raster);
    raster.end(context);
    return result;
}

short LoadFrm(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 8);
    const int width = head.at(4).le16(), height = head.le16();
    Raster raster("Megalux Frame", width, height, 32, 1, FlagBgra | FlagAlphaIfUsed);
    return readStoredRows(stream, context, raster, 24);
}

// In place of a signature the file holds its own name.
short LoadPixelPower(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Indexed by the type in the header. Types above 2 must be refused before the raster is made,
    // since they would read past this table.
    const int depths[] = {32, 24, 8};
    ByteReader head(stream, 84);
    // One byte more than is copied, so that a name filling all 32 bytes still ends in a zero.
    char ownName[33] = {};
    head.copy(ownName, 32);
    // If the path has no separator, find_last_of returns npos, and adding 1 wraps it to 0, which
    // keeps the whole path as the name.
    const std::string path = stream->Path, name = path.substr(path.find_last_of("/\\") + 1);
    const uint32_t type = head.at(64).be32(), width = head.at(76).be32(), height = head.be32();
    if (head.cut() || name.empty() || MyStricmp(ownName, name.c_str()) || type > 2)
        return tvkNotRecognised;
    Raster raster("Pixel Power Collage", width, height, depths[type], 1, FlagBgr | FlagAlphaIfUsed);
    return readStoredRows(stream, context, raster, 128);
}

// The header is at the end of the file.
short LoadIdc(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int64_t trailerAt = stream->Size - 32;
    seekTo(stream, trailerAt);
    ByteReader trailer(stream);
    const int64_t width = trailer.be32(), height = trailer.be32(), planes = trailer.be16(),
                  bits = trailer.be16();
    Raster raster("Core IDC", width, height, bits, planes, FlagSeparatePlanes);
    // Rows are not padded here, and the division rounds down. A row of fewer than eight bits comes
    // to zero bytes and is refused below.
    raster.BytesPerPlane = raster.Width * raster.BitsPerPlane / 8;
    if (!trailer.at(24).accept("IDC21") || raster.BytesPerPlane == 0)
        return tvkNotRecognised;
    // The rows start at offset 0 and must end before the trailer. Rows that would run into it
    // count as cut short.
    return unlessCut(readStoredRows(stream, context, raster, 0), raster.storedBytes() > trailerAt);
}

short LoadIss(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int bitmap = 1, grey = 2;
    ByteReader head(stream, 26);
    const int type = head.at(10).be16();
    // The height comes before the width here.
    const uint32_t height = head.at(18).be32(), width = head.be32();
    if (type != bitmap && type != grey)
        return tvkNotRecognised;
    Raster raster("ISS", width, height, type == bitmap ? 1 : 8);
    // The rows of a bitmap are padded to a multiple of 32; a multiple of 1 leaves grey rows
    // unpadded.
    raster.padRowsTo(type == bitmap ? 32 : 1);
    raster.invert();
    return readStoredRows(stream, context, raster, 512);
}

// The header gives the range of sample values to display.
short LoadWinMIPS(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerBytes = 290;
    ByteReader head(stream, headerBytes);
    const int width = head.at(68).le16(), height = head.le16(), oneLimit = head.at(118).le16(),
              otherLimit = head.le16();
    Raster raster("WinMIPS", width, height, 8);
    // The raster has one byte per pixel but the file has two, hence twice the stored size: 256 x
    // 256 pixels need 290 + 131072 = 131362 bytes.
    if (stream->Size != headerBytes + 2 * raster.storedBytes())
        return tvkNotRecognised;
    raster.setFileDepth(16);
    // The two limits may come in either order.
    const int low = std::min(oneLimit, otherLimit), high = std::max(oneLimit, otherLimit);
    const auto window = [&](ByteReader& stored, uint8_t* row) {
        while (stored.left() > 0) {
            // With limits 100 and 300, a sample of 200 becomes 100 * 255 / 200 = 127. If both
            // limits are equal, every sample meets one of the first two tests, so the division by
            // zero is never reached.
            const int sample = stored.le16();
            *row++ = uint8_t(sample > high ? 255 : sample <= low ? 0 : (sample - low) * 255 / (high - low));
        }
    };
    return readStoredRows(stream, context, raster, {headerBytes, 2 * width, window});
}

// A row holds either plain 16-bit samples or one-byte differences. False if it is truncated.
bool readPrismRow(ByteReader& in, int width, std::vector<int16_t>& samples)
{
    const int fullSample = 0xFF, noStep = 127;
    // The word before each row is compared with the size of plain samples; any other value means
    // differences.
    const bool stored = in.le16() == 2 * width;
    for (int x = 0; x < width && !in.cut(); ++x) {
        // The first sample is always a full one, as there is none before it in the row to add to.
        // After that a byte of 127 repeats the previous sample, 130 adds 3, and 255 announces a
        // full 16-bit sample.
        const int step = stored || x == 0 ? fullSample : in.u8();
        samples.push_back(int16_t(step == fullSample ? in.le16() : samples.back() + step - noStep));
    }
    return !in.cut();
}

// Each plane is stretched by its own range.
short LoadCpa(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 62);
    const int width = head.at(4).le16(), height = head.le16(), kind = head.at(60).u8(), planes = head.u8();
    if (kind != 3)
        return tvkNotRecognised;
    Raster raster("PRISM", width, height, 8, planes, FlagSeparatePlanes);
    raster.setFileDepth(16);
    ByteReader in = pixelData(stream, context, 867);
    std::vector<int16_t> samples;
    Stretch stretch;
    int soundRows = 0;
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        // The planes follow each other, so y runs through the height once per plane.
        y %= height;
        // The stretch needs the range of the whole plane, so all of the plane is decoded when its
        // first row is asked for. The rows must therefore be requested from the top down. The
        // reader keeps its place between planes.
        if (y == 0) {
            samples.clear();
            for (soundRows = 0; soundRows < height && readPrismRow(in, width, samples);)
                ++soundRows;
            // Without this reset a plane would also be stretched by the range of the planes before
            // it.
            stretch = {};
            for (const int16_t sample : samples)
                stretch.include(sample);
        }
        // soundRows counts the complete rows only. A row beyond them is not filled, and the false
        // below reports it as missing.
        for (int x = 0; y < soundRows && x < width; ++x)
            row[x] = stretch.level(samples[size_t(y) * size_t(width) + size_t(x)]);
        return y < soundRows;
    });
}

short LoadCvp(_tvk_iostream_* stream, _ld_fileio* context)
{
    // There is no header, so the size alone identifies the file: 512 * 512 * 3 = 786432 bytes.
    Raster raster("Portrait", 512, 512, 8, 3, FlagSeparatePlanes);
    return stream->Size == raster.storedBytes() ? readStoredRows(stream, context, raster, 0)
                                                : short(tvkNotRecognised);
}

// YUV 4:1:1: four pixels have a luminance each and share their chroma.
void convertMavicaRow(ByteReader& stored, uint8_t* row)
{
    // Four luminance bytes, then u and v. Fewer than six remaining bytes end the loop.
    while (const uint8_t* const group = stored.take(6)) {
        const double u = group[4] - 128, v = group[5] - 128;
        for (int i = 0; i < 4; ++i)
            for (const double colour : {1.1398 * v, -0.336453 * u - 0.698195 * v, 1.732445 * u})
                *row++ = uint8_t(std::clamp(int(group[i] + colour), 0, 255));
    }
}

short Load411(_tvk_iostream_* stream, _ld_fileio* context)
{
    // A row takes 64 / 4 * 6 = 96 bytes, so the file must have exactly 48 * 96 = 4608.
    const int width = 64, height = 48, rowBytes = width / 4 * 6;
    if (stream->Size != height * rowBytes)
        return tvkNotRecognised;
    Raster raster("Mavica Thumbnail", width, height, 24);
    return readStoredRows(stream, context, raster, {0, rowBytes, convertMavicaRow});
}

short LoadRawDvr(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 20 + 4 * 256);
    const int rowBytes = head.at(8).le16(), width = head.at(12).le16(), height = head.le16(),
              colours = head.at(18).le16();
    Raster raster("RAW DVR", width, height, 8);
    raster.readPalette(head, size_t(std::min(colours, 256)), PaletteBgra);
    if (head.cut() || rowBytes < width || stream->Size < raster.storedBytes())
        return tvkNotRecognised;
    // Rows in the file may be longer than the picture is wide. The size check above is done before
    // this and so counts the width only.
    raster.BytesPerPlane = rowBytes;
    // At most 256 colours are read, but the offset counts all that the header declares.
    return readStoredRows(stream, context, raster, 20 + 4 * colours);
}

}  // namespace

// Where no signature is given, the loader decides: by the stored name for Pixel Power, the
// trailer's tag for Core IDC, and the exact size for Portrait and Mavica.
extern const FormatRows fixedLayoutFormats = {
    formatRow("iris", "Iris Graphics", "iris").signature("\xF8\0\x82\0").reads(LoadIris).byContent(),
    formatRow("tile", "Eclipse", "tile").signature("\x07\x28\0\1").reads(LoadTile).byContent(),
    formatRow("mfrm", "Megalux Frame", "frm").signature("FRM\4").reads(LoadFrm).byContent(),
    formatRow("pixp", "Pixel Power Collage", "ib7,i17,i18,if9").reads(LoadPixelPower),
    formatRow("icd", "Core IDC", "idc").reads(LoadIdc),
    formatRow("iss", "ISS", "iss").signature("3KCBIMSP").reads(LoadIss).byContent(),
    formatRow("winm", "WinMIPS", "pic").signature("\xFC\x31\x22\x01").reads(LoadWinMIPS).byContent(),
    formatRow("cpa", "Prism", "cpa").signature("\xFA\xD1\xC7\xF5").reads(LoadCpa),
    formatRow("cvp", "Portrait", "cvp").exactSize().reads(LoadCvp),
    formatRow("411", "Mavica", "411").exactSize().reads(Load411),
    formatRow("rawdvr", "RAW DVR", "raw").signature(" WAR", 4).reads(LoadRawDvr).byContent().alwaysPresent(),
};
