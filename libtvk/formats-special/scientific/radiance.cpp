// High dynamic range formats: Radiance, whose three mantissas share an exponent, and portable float maps. A
// value of 1 is white; brighter values are clipped.
#include <algorithm>
#include <cmath>

#include "libtvk/formats-special/scientific/labels.h"
#include "libtvk/formats-special/shared/stretch.h"
#include "libtvk/formats/shared/levels.h"

namespace {

const int exponentOfOne = 128;  // at this exponent the mantissas equal the 8-bit levels

// Scales the mantissa by a power of two with integer rounding.
uint8_t levelOf(int mantissa, int exponent)
{
    const int shift = exponent - exponentOfOne;
    // Takes the middle of the mantissa's step: 100 at shift 1 gives 201, and at shift 2 it would
    // be 402, which is clipped. Beyond 8 even a mantissa of 0 reaches 256, so the answer is known
    // without a shift that could overflow.
    if (shift > 0)
        return shift > 8 ? 255 : uint8_t(std::min(255, (2 * mantissa + 1) << (shift - 1)));
    if (shift == 0)
        return uint8_t(mantissa);
    // Keeps one extra bit to round halves up: 100 at shift -3 is 12.5, computed as (25 + 1) >> 1 =
    // 13. Below -8 even 255 rounds to 0.
    return shift < -8 ? 0 : uint8_t(((mantissa >> (-shift - 1)) + 1) >> 1);
}

// At the default gamma the stored values are used as levels directly. A higher gamma brightens the picture;
// it is applied before rounding to 8 bits, which keeps the detail in the shadows.
class Levels {
public:
    explicit Levels(float gamma)
    {
        const float usual = 2.2f;
        // The table stays empty, which tells the call operator to compute levels directly. The
        // negated comparison also catches NaN.
        if (gamma == usual || !(gamma > 0))
            return;
        // The exponent must be the outer loop, because lookups use 256 * exponent + mantissa.
        for (int exponent = 0; exponent < 256; ++exponent)
            for (int mantissa = 0; mantissa < 256; ++mantissa) {
                const double value = std::ldexp(mantissa, exponent - exponentOfOne) / 255;
                // At gamma 4.4 the power is 0.5, so a value of 0.25 becomes 127.5 and is stored as
                // 128.
                const double level = value >= 1 ? 255 : 255 * std::pow(value, double(usual / gamma));
                // Exponent 0 means black whatever the mantissa.
                m_corrected.push_back(exponent ? uint8_t(level + 0.5) : 0);
            }
    }

    uint8_t operator()(uint8_t mantissa, uint8_t exponent) const
    {
        return m_corrected.empty() ? levelOf(mantissa, exponent) : m_corrected[256u * exponent + mantissa];
    }

private:
    std::vector<uint8_t> m_corrected;
};

// The four components one after another, each as runs and literals.
void decodeRuns(ByteReader& in, std::vector<uint8_t>& rgbe)
{
    const size_t width = rgbe.size() / 4;
    for (size_t c = 0; c < 4; ++c)
        for (size_t x = 0; x < width && !in.cut();) {
            // Above 128 is a run: 131, 7 stands for three sevens. Up to 128 is a count of literal
            // bytes.
            const size_t code = in.u8(), count = code > 128 ? code - 128 : code;
            // Neither runs nor literals may cross into the next component; this also keeps the
            // writes within the row.
            if (count > width - x)
                return in.giveUp();
            const uint8_t repeated = code > 128 ? in.u8() : 0;
            for (const size_t end = x + count; x < end; ++x)
                rgbe[4 * x + c] = code > 128 ? repeated : in.u8();
        }
}

// Interleaved pixels. A pixel 1, 1, 1, n repeats the previous one; n is one byte of the repeat count.
void decodeFlat(ByteReader& in, std::vector<uint8_t>& rgbe)
{
    ByteSink row(rgbe.data(), rgbe.size());
    // Successive repeat pixels supply a count from its low byte up: 1, 1, 1, 44 and then 1, 1, 1,
    // 1 repeat the pixel 44 + 256 = 300 times. An ordinary pixel starts again at the low byte.
    for (int shift = 0; row.wants(in);) {
        if (!in.accept("\1\1\1")) {
            row.put(in, 4);
            shift = 0;
            continue;
        }
        const uint64_t count = uint64_t(in.u8()) << shift;
        // The limit keeps the shift defined for 64 bits, however many repeat pixels follow one
        // another.
        shift = std::min(shift + 8, 32);
        // A repeat needs a pixel before it in the same row and must fit the space left.
        if (row.used() == 0 || count > row.room() / 4)
            return in.giveUp();
        row.repeat(row.data() + row.used() - 4, 4, count);
    }
}

void decodeScanline(ByteReader& in, std::vector<uint8_t>& rgbe)
{
    const size_t width = rgbe.size() / 4;
    // Run-length rows start with 2, 2 and the width in two bytes, the first below 128. Accept
    // comes last because it consumes the marker, which flat decoding must still see as pixel data
    // if another test fails.
    if (width < 8 || width > 32767 || in.left() < 4 || in.data()[2] >= 128 || !in.accept("\2\2"))
        return decodeFlat(in, rgbe);
    if (in.be16() != width)
        return in.giveUp();
    decodeRuns(in, rgbe);
}

short LoadRadiance(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 64 << 10);
    // Either the opening characters or a FORMAT line is enough. The header ends at the first empty
    // line, and the line after it holds the sizes.
    bool isKnown = beginsWith(textOf(head), "#?"), isXyz = false;
    for (std::string_view line; !(line = readLine(head)).empty();) {
        const auto [key, value] = keyAndValue(line);
        if (key == "FORMAT" && beginsWith(value, "32-bit_rle_")) {
            isKnown = true;
            isXyz = value.find("xyze") != value.npos;
        }
    }
    const std::string_view sizes = readLine(head);
    const size_t x = sizes.find('X'), y = sizes.find('Y');
    if (!isKnown || head.cut() || x == sizes.npos || y == sizes.npos)
        return tvkNotRecognised;
    if (isXyz)
        return tvkDecline(context, "Radiance: XYZ colours are not supported !");

    // The axis named last runs along the stored rows: -Y 512 +X 768 gives rows of 768 pixels and
    // 512 of them. With X first, the rows are columns of the picture.
    Raster raster("Radiance", decimalOf(sizes.substr(std::max(x, y) + 1)),
                  decimalOf(sizes.substr(std::min(x, y) + 1)), 24);
    // The sign before each letter gives the direction. Down and to the right, -Y and +X, is the
    // usual case and sets no flag.
    raster.Origin = int16_t((x > 0 && sizes[x - 1] == '-' ? OriginRight : 0) |
                            (y > 0 && sizes[y - 1] == '+' ? OriginBottom : 0) | (x < y ? OriginColumns : 0));
    std::vector<uint8_t> rgbe(4 * size_t(raster.Width));
    const Levels levels(context->Params.HDRGamma);
    return readCodedRows(stream, context, raster, int64_t(head.position()),
                         [&](ByteReader& in, ByteSink& row) {
                             decodeScanline(in, rgbe);
                             for (size_t at = 0; at < rgbe.size(); at += 4)
                                 for (size_t c = 0; c < 3; ++c)
                                     row.put(levels(rgbe[at + c], rgbe[at + 3]));
                         });
}

// Normalises each pixel so that its largest mantissa has the top bit set.
void codeRow(const uint8_t* rgb, int size, ByteWriter& out)
{
    for (const uint8_t* const end = rgb + size; rgb < end; rgb += 3) {
        // For 10, 20, 40 the shift is 2, which stores 40, 80, 160 and exponent 126; levelOf turns
        // these back into the same levels. The top bit also keeps a pixel from being read as the
        // repeat marker or the start of a run-length row. Black has no bit to shift and is written
        // as four zeros.
        const int largest = std::max({rgb[0], rgb[1], rgb[2]});
        int shift = 0;
        while (largest && largest << shift < 128)
            ++shift;
        for (int c = 0; c < 3; ++c)
            out.u8(rgb[c] << shift);
        out.u8(largest ? exponentOfOne - shift : 0);
    }
}

short writeRadiance(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "Radiance");
    info.BitsPerPlane = 24;
    if (const short stop = InitializeWriteBlock(context, &info))
        return stop;
    // The empty line ends the header, and -Y first declares rows from top to bottom.
    tvkStreamPrintFormat(stream, "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y %d +X %d\n", context->Height,
                         context->Width);
    return tvkWriteCodedRows(stream, context, info, codeRow);
}

short SaveRadiance(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeRadiance);
}

void RadianceGetFormat(_tvk_savetype* list)
{
    tvkAccept(list, {tvkThreeByteTypes});
}

void skipComments(ByteReader& head)
{
    // Comments may follow one another, with white space before and after each.
    for (skipWhiteSpace(head); head.accept("#"); skipWhiteSpace(head))
        readLine(head);
}

// Distances and other measurements are as common in these files as pictures.
SampleLevels levelsOf(const SampleScan& scan, double unit, bool areColours)
{
    SampleKind kind = {};
    kind.white = unit;
    kind.contrast = unit / 16;
    kind.mayBePale = kind.areUnlimited = true;
    kind.areColours = areColours;
    SampleMeasurements found(kind);
    scan([&](double sample) {
        // Infinities and NaN would spoil the measured range, so they are left out.
        if (std::isfinite(sample))
            found.add(sample);
    });
    return found.choose();
}

short LoadPfm(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 1024);
    const bool isColour = head.accept("PF");
    if (!isColour && !head.accept("Pf"))
        return tvkNotRecognised;
    skipComments(head);
    // A missing number becomes 0. The width is read first, in the order of the declarations.
    const int width = readDecimal(head).value_or(0), height = readDecimal(head).value_or(0);
    skipComments(head);
    // The sign gives the byte order, negative for little endian, and the magnitude is the value of
    // white. Zero would leave neither, so it is refused.
    const double scale = realOf(readLine(head));
    if (head.cut() || scale == 0)
        return tvkNotRecognised;
    Raster raster("PFM", width, height, isColour ? 24 : 8);
    raster.Origin = OriginBottom;
    // The raster counts one byte for each sample, while the file stores a float of four.
    const int64_t offset = int64_t(head.position()), pixelsEnd = offset + 4 * raster.storedBytes();
    if (stream->Size > pixelsEnd)  // such files may follow one another
        context->PictureFlags |= tvkPictureHoldsMore;
    return readMappedRows(
        stream, context, raster, offset, {SampleType::Float, scale < 0 ? Endian::Little : Endian::Big},
        [&](const SampleScan& scan) {
            SampleLevels levels = levelsOf(scan, std::abs(scale), isColour);
            if (levels.areMeasured)
                context->PictureFlags |= tvkPictureHoldsMore;
            // Without a stretch, white is the scale from the header.
            if (!levels.areStretched())
                levels.white = std::abs(scale);
            // The levels are captured by value because the returned function outlives this call.
            // With black 0 and white 2, a sample of 1 becomes 127.5.
            return [=](double sample) {
                return clampedLevel((sample - levels.black) / (levels.white - levels.black) * 255);
            };
        });
}

}  // namespace

extern const FormatRows radianceFormats = {
    formatRow("rad", "Radiance", "rad,img,pic,hdr")
        .reads(LoadRadiance)
        .writes(SaveRadiance, RadianceGetFormat)
        .marks(tvkPictureFiner)
        .alwaysPresent(),
    formatRow("pfm", "PFM graphic", "pfm").reads(LoadPfm).marks(tvkPictureFiner).alwaysPresent(),
};
