// FITS, used in astronomy: header cards of 80 characters in blocks of 2880 bytes, then big-endian samples,
// bottom row first. Only the first header and data unit of a file is read.
#include <algorithm>

#include "libtvk/formats-special/scientific/labels.h"
#include "libtvk/formats-special/shared/stretch.h"

namespace {

const char name[] = "Flexible Image Transport System";
const int cardSize = 80, blockSize = 2880;
const int lastIndex = 65535;  // of the display table

enum FitsMode { MinMax, Linear, Logarithm, SquareRoot, Square, Asinh, MedianStretch };

struct FitsHeader {
    int bits = 0, axes = 0, width = 0, height = 0, planes = 0;
    // With these defaults, a file without scaling cards keeps its stored values.
    double zero = 0, scale = 1;
    int windowCards = 0;
    double black = 0, white = 0;

    // The window applies only once two window cards have been counted; a single one is ignored.
    bool hasWindow() const { return windowCards == 2; }
    // The ends are cut to whole numbers and held within the display table: a black of 100.7 and a
    // white of 70000 give 100 and 65535.
    double low() const { return hasWindow() && black > 0 ? std::trunc(black) : 0; }
    double high() const { return hasWindow() && white < lastIndex ? std::trunc(white) : lastIndex; }
    // Lets signed samples stand for unsigned ones: with a zero of 32768, the stored -32768 means
    // 0.
    double valueOf(double stored) const { return zero + scale * stored; }
};

// Rounds up to whole blocks: 2881 becomes 5760, while 0 and 2880 stay as they are.
int64_t paddedToBlock(int64_t size)
{
    return (size + blockSize - 1) / blockSize * blockSize;
}

// The value must not be empty, since its first character is read; FitsReadHeader skips such cards.
// Keys not listed here are ignored.
short takeCard(std::string_view key, std::string_view value, FitsHeader& h, _ld_fileio* context)
{
    if (key == "SIMPLE" && value[0] != 'T' && value[0] != 'F')
        return tvkNotRecognised;
    if (key == "BITPIX") {
        h.bits = decimalOf(value);
        if (h.bits != 8 && h.bits != 16 && h.bits != 32 && h.bits != -32)
            return tvkDecline(context, "FITS: Bad Bits Per Pixel !");
    } else if (key == "NAXIS") {
        h.axes = decimalOf(value);
        if (h.axes < 0 || h.axes > 999)
            return tvkDecline(context, "FITS: Bad NAXIS value !");
        if (h.axes < 2)
            return tvkDecline(context,
                              h.axes ? "FITS: Bad z dimension !" : "FITS: Does not contain any image !");
    } else if (key == "NAXIS1") {
        h.width = decimalOf(value);
    } else if (key == "NAXIS2") {
        h.height = decimalOf(value);
    } else if (key == "NAXIS3") {
        h.planes = decimalOf(value);
    } else if (key == "BZERO") {
        h.zero = realOf(value);
    } else if (key == "BSCALE") {
        h.scale = realOf(value);
    } else if (key == "CBLACK" || key == "CWHITE") {
        (key == "CBLACK" ? h.black : h.white) = realOf(value);
        ++h.windowCards;
    }
    return tvkOk;
}

// On success the stream stands just behind the END card, and LoadFits works out the start of the
// samples from that position. A file that stops before END is a read error.
short FitsReadHeader(_tvk_iostream_* stream, FitsHeader& h, _ld_fileio* context)
{
    char letters[cardSize];
    while (fread(letters, cardSize, 1, stream->File) == 1) {
        const std::string_view card(letters, cardSize);
        // The blank is part of the match, so a longer key that starts with END doesn't close the
        // header.
        if (beginsWith(card, "END "))
            return tvkOk;
        const size_t equals = card.find('=');
        // A remark behind the value may stay, because the numbers are read from the start of the
        // text only.
        const std::string_view value = equals == card.npos ? "" : trimmed(card.substr(equals + 1));
        if (value.empty() || card[0] == ' ')
            continue;
        if (const short refusal = takeCard(trimmed(card.substr(0, equals)), value, h, context))
            return refusal;
    }
    return tvkReadError;
}

Stretch rangeOf(const SampleScan& scan)
{
    Stretch range;
    scan([&](double value) { range.include(value); });
    return range;
}

// Finds the median without sorting, in two scans: one for the range, one to count values in 65536
// bins. It then walks up the bins until half the values are used and interpolates within the last
// one. For 0, 10, 10 and 65535, half is 2; bin 0 takes 1, and the remaining 1 of the 2 values in
// bin 10 gives 10.5.
double medianOf(const SampleScan& scan)
{
    const Stretch range = rangeOf(scan);
    const double binsPerUnit = lastIndex / (range.high() - range.low());
    // A range without extent gives no finite bin width, so the median is taken as 0.
    if (!(binsPerUnit > 0 && std::isfinite(binsPerUnit)))
        return 0;
    std::vector<uint32_t> bins(lastIndex + 1);
    double half = 0;
    scan([&](double value) {
        // NaN and infinity have no bin, and converting NaN to an index would be undefined.
        if (std::isfinite(value)) {
            ++bins[size_t(std::clamp<double>((value - range.low()) * binsPerUnit, 0, lastIndex))];
            half += 0.5;
        }
    });
    size_t bin = 0;
    for (; half > bins[bin] && bin < lastIndex; ++bin)
        half -= bins[bin];
    return (double(bin) + half / bins[bin]) / binsPerUnit + range.low();
}

// A curve through 0 at `low`, one half where the fraction `t` equals `balance`, and 1 at `high`.
// With a balance of 0.25, t = 0.25 gives -0.1875 / -0.375 = 0.5.
double FitsMidtones(double x, double balance, double low, double high)
{
    // This also catches `high` at or below `low`, so the division that follows never has a zero
    // divisor from equal ends.
    if (x <= low || x >= high)
        return x > low;
    const double t = (x - low) / (high - low);
    return (balance - 1) * t / ((2 * balance - 1) * t - balance);
}

// The brightness, from 0 to 1, of the value `i` in a display window of size `window`.
double brightness(int mode, double i, double window, double median)
{
    switch (mode) {
        case Linear:
            return i / window;
        case Logarithm:
            // Values below 10 are black and 10 itself starts at 0. In a window of 10000, the value
            // 1000 gives log 100 / log 1000, about 0.67.
            return i < 10 ? 0 : std::log(i / 10) / std::abs(std::log(window / 10));
        case SquareRoot:
            return std::sqrt(i / window);
        case Square:
            return i * i / (window * window);
        case Asinh:
            return std::asinh(i / 1000) / std::asinh(window / 1000);
        default:
            // The inner call turns the median into a balance, and the outer one stretches what
            // lies above the median; the window plays no part. A median at 0.1 of the table gives
            // a balance of 0.25, so a value a quarter of the way from the median to the top gets
            // half brightness.
            return FitsMidtones(i, FitsMidtones(median / lastIndex, 0.25, 0, 1), median, lastIndex);
    }
}

// The 8-bit level of each value, indexed from the lower end of the window.
std::vector<uint8_t> FitsBuildDisplayTable(int mode, double window, double median)
{
    std::vector<uint8_t> table(lastIndex + 1);
    for (int i = 0; i <= lastIndex; ++i)
        table[size_t(i)] = clampedLevel(255 * brightness(mode, i, window, median) + 0.5);
    return table;
}

SampleLevel tableLevels(const FitsHeader& h, int mode, const SampleScan& scan)
{
    const double median = mode == MedianStretch ? medianOf(scan) : 0;
    // A white at or below black would leave a window of zero or less, which the curves divide by.
    const double low = h.low(), window = std::max(h.high() - low, 1.0);
    const std::vector<uint8_t> table = FitsBuildDisplayTable(mode, window, median);
    // The header and table are captured by copy, because the function is used after this one has
    // returned.
    return [=](double stored) {
        // Adding 0.5 rounds to the nearest entry: with a low end of 100, the value 102.7 gives 3.2
        // and so entry 3. NaN fails the comparison below and becomes black.
        const double index = h.valueOf(stored) + 0.5 - low;
        return index >= 0 ? table[size_t(std::min<double>(index, lastIndex))] : uint8_t(0);
    };
}

SampleLevel rangeLevels(const FitsHeader& h, const SampleScan& scan)
{
    const Stretch range = rangeOf(scan);
    // The low end is raised to that of the window, or to 0 without one, unless all values lie at
    // or below it. Values from -50 to 1000 are shown from 0, but values from -50 to -10 keep their
    // own range.
    const double low = range.high() > h.low() ? std::max(range.low(), h.low()) : range.low();
    const double high = h.hasWindow() ? std::min(range.high(), h.high()) : range.high();
    Stretch shown;
    shown.include(low);
    shown.include(std::max(low, high));
    return [=](double stored) { return shown.level(h.valueOf(stored)); };
}

// The mapping is derived from the first plane and applied to all.
SampleLevel chooseLevels(const FitsHeader& h, int mode, const SampleScan& scanStored)
{
    const SampleScan scan = [&](const SampleVisitor& visit) {
        // The count starts afresh on each scan, as the median needs two. It stops the visits after
        // the first plane.
        int64_t left = int64_t(h.width) * h.height;
        scanStored([&](double stored) {
            if (left-- > 0)
                visit(h.valueOf(stored));
        });
    };
    // Integers of 32 bits use the plain range in every mode, as do modes outside the list.
    const bool hasTable = h.bits != 32 && mode > MinMax && mode <= MedianStretch;
    return hasTable ? tableLevels(h, mode, scan) : rangeLevels(h, scan);
}

short LoadFits(_tvk_iostream_* stream, _ld_fileio* context)
{
    FitsHeader h;
    if (const short refusal = FitsReadHeader(stream, h, context))
        return refusal;
    // With two axes a plane count in the header is ignored. Two planes are shown as one and four
    // as three.
    const int planes = h.axes == 2 ? 1 : h.planes, shown = planes < 3 ? 1 : 3;
    Raster raster(name, h.width, h.height, 8, shown, shown > 1 ? uint32_t(FlagSeparatePlanes) : 0);
    raster.Origin = OriginBottom;
    if (h.bits == 0 || planes < 1 || planes > 4 || !raster.sidesWithin(32000))
        return tvkNotRecognised;
    const int64_t offset = paddedToBlock(ftello(stream->File));
    // There is more to see if planes were left out or the file goes on after the padded samples.
    // The raster counts one byte per sample, hence the factor; `bits` is negative for floating
    // point.
    if (planes > shown || stream->Size > paddedToBlock(offset + raster.storedBytes() * std::abs(h.bits) / 8))
        context->PictureFlags |= tvkPictureHoldsMore;
    // Bytes are shown as stored, without the scaling cards, window or mode.
    if (h.bits == 8)
        return readStoredRows(stream, context, raster, offset);
    const SampleType type = h.bits == 16   ? SampleType::S16
                            : h.bits == 32 ? SampleType::S32
                                           : SampleType::Float;
    return readMappedRows(stream, context, raster, offset, {type, Endian::Big}, [&](const SampleScan& scan) {
        return chooseLevels(h, context->Params.FitsMode, scan);
    });
}

short writeFits(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, name);
    info.BitsPerPlane = 8;
    info.Origin = OriginBottom;
    if (const short stop = InitializeWriteBlock(context, &info))
        return stop;
    const std::pair<const char*, std::string> cards[] = {{"SIMPLE", "T"},
                                                         {"BITPIX", "8"},
                                                         {"NAXIS", "2"},
                                                         {"NAXIS1", std::to_string(context->Width)},
                                                         {"NAXIS2", std::to_string(context->Height)}};
    // Each card comes to 8 + 2 + 20 + 50 = 80 characters, as the reader expects.
    for (const auto& [key, value] : cards)
        tvkStreamPrintFormat(stream, "%-8s= %20s%50s", key, value.c_str(), "");
    ByteWriter out;
    out.put("END", 3);
    // Five cards and END take 403 bytes, so 2477 blanks complete the block.
    out.fill(' ', blockSize - std::size(cards) * cardSize - 3);
    out.writeTo(stream);
    if (const short stop = WriteUncompressedData(stream, context, info))
        return stop;
    const int64_t size = int64_t(context->Width) * context->Height;
    // The samples are padded with zeros to a whole block: 5000 bytes get 760 more.
    out.fill(0, size_t(paddedToBlock(size) - size));
    out.writeTo(stream);
    return tvkOk;
}

short SaveFits(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeFits);
}

void FitsGetFormat(_tvk_savetype* list)
{
    tvkAccept(list, {tvkTypeGrey});
}

}  // namespace

extern const FormatRows fitsFormats = {
    formatRow("fits", name, "fts,fits,fit")
        .signature("SIMPLE")
        .reads(LoadFits)
        .writes(SaveFits, FitsGetFormat)
        .byContent(),
};
