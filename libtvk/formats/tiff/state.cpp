/*
 * Gathers what the decoder needs from a page's directory into one _tiff_state, with defaults for
 * missing tags and corrections for files that describe themselves badly. tvkReadTiffState() fills
 * the state step by step, and the order matters: the helpers, colours() and isFax() look at fields
 * that must have been set before. The layout of strips or tiles therefore comes after size,
 * compression and sample format. A page may also stand for a single strip of the directory, in
 * which case its sample format and its lists of blocks are narrowed down to that strip.
 */
#include "libtvk/formats/tiff/state.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

#include "libtvk/formats/psd/psd.h"

namespace {

// The rows in each strip of an uncompressed picture whose directory claims that one strip holds them all,
// although it lists several. The height if the strips don't tell.
int rowsInStrips(const _tiff_state& tiff)
{
    // Divides the size of the first strip by that of a row. At 1000 pixels of 24 bits a row has
    // 3000 bytes, so 48000 bytes make 16 rows.
    const int64_t rowBits = int64_t(tiff.Width) * tiff.samplesInRow() * tiff.BitsPerSample;
    const int64_t strips =
        int64_t(tiff.StripOffsets.size()) / (tiff.separatePlanes() ? tiff.SamplesPerPixel : 1);
    // Compressed sizes tell nothing about rows. Samples of mixed sizes have BitsPerSample 0, which
    // would lead to a division by zero below.
    if (tiff.Compression != TiffUncompressed || strips < 2 || rowBits <= 0 || tiff.StripByteCounts.empty())
        return tiff.Height;
    const int64_t rows = tiff.StripByteCounts[0] / ((rowBits + 7) / 8);
    // Believed if the last strip is needed and the strips reach the bottom: 10 strips of 16 rows
    // suit a height of 150, since 144 < 150 <= 160.
    const bool fits = rows * (strips - 1) < tiff.Height && rows * strips >= tiff.Height;
    return fits ? int(rows) : tiff.Height;
}

void readBlocks(const TiffDirectory& directory, const TiffPage& page, _tiff_state* tiff)
{
    const bool tiled = directory.number(TiffTileWidth, 0) > 0 && directory.number(TiffTileLength, 0) > 0;
    const uint32_t height = uint32_t(tiff->Height);
    uint32_t rows = directory.number(tiled ? TiffTileLength : TiffRowsPerStrip, height);
    // Files may give a huge number for a single strip, which would not fit the int below. Tiles
    // keep their length even if it exceeds the height, because they are stored in full.
    if (rows == 0 || (!tiled && rows > height))
        rows = height;
    tiff->RowsPerStrip = int(rows);
    tiff->TileWidth = tiled ? int(directory.number(TiffTileWidth, 0)) : 0;

    // Some files list their tiles under the strip tags.
    const size_t most = size_t(1) << 28;
    const bool ownTags = directory.find(TiffTileOffsets);
    tiff->StripOffsets = directory.numbers(ownTags ? TiffTileOffsets : TiffStripOffsets, most);
    tiff->StripByteCounts =
        directory.numbers(directory.find(TiffTileByteCounts) ? TiffTileByteCounts : TiffStripByteCounts,
                          tiff->StripOffsets.size());
    // A negative strip means the whole picture; otherwise that one strip is the page.
    if (page.strip < 0) {
        if (!tiled && rows == height)
            tiff->RowsPerStrip = rowsInStrips(*tiff);
        return;
    }
    // A strip beyond the end of the list leaves the list empty.
    const auto keepOne = [&](std::vector<uint32_t>* values) {
        const size_t strip = size_t(page.strip);
        *values = strip < values->size() ? std::vector<uint32_t>{(*values)[strip]} : std::vector<uint32_t>();
    };
    keepOne(&tiff->StripOffsets);
    keepOne(&tiff->StripByteCounts);
    tiff->RowsPerStrip = tiff->Height;
}

void readBits(const TiffDirectory& directory, _tiff_state* tiff)
{
    const size_t most = 0xFFFF;
    const std::vector<uint32_t> bits = directory.numbers(TiffBitsPerSample, most);
    const bool mixed = std::any_of(bits.begin(), bits.end(), [&](uint32_t b) { return b != bits[0]; });
    // 0 stands for samples of different sizes, such as 5, 6 and 5 bits. Without the tag, TIFF
    // assumes 1 bit.
    tiff->BitsPerSample = mixed ? 0 : bits.empty() ? 1 : int(bits[0]);
    // If the count is missing, the number of sizes listed takes its place, but at least 1.
    tiff->SamplesPerPixel =
        int(directory.number(TiffSamplesPerPixel, std::max(uint32_t(bits.size()), 1u)) & 0xFFFF);
    tiff->SampleFormat = int(directory.number(TiffSampleFormat, 1));
    tiff->MaxSampleValue = directory.number(TiffMaxSampleValue, 0);
    tiff->HasProfile = directory.find(TiffIccProfile);
    tiff->ExtraSamples = directory.numbers(TiffExtraSamples, size_t(tiff->SamplesPerPixel));
}

std::vector<uint16_t> readColourMap(const TiffDirectory& directory, int bits)
{
    // Three runs, of red, green and blue, with an entry for each index: 48 for 4 bits, 768 for 8.
    // The clamp keeps the size sensible for deep samples and for the 0 of mixed ones.
    const size_t size = size_t(3) << std::clamp(bits, 1, 8);
    const std::vector<uint32_t> colours = directory.numbers(TiffColorMap, size);
    std::vector<uint16_t> map(colours.begin(), colours.end());
    if (map.empty())
        return map;
    // A short map is filled up with zeros, so that an index within its bits finds an entry.
    map.resize(size);
    // Old programs store 8-bit values, which would all be black as 16-bit ones.
    if (*std::max_element(map.begin(), map.end()) < 256)
        for (uint16_t& value : map)
            value = uint16_t(value * 257);
    return map;
}

std::string textOf(const TiffDirectory& directory, int tag)
{
    const std::vector<unsigned char> text = directory.data(tag);
    // Text ends at the first zero byte, or with the data if there is none.
    return std::string(text.begin(), std::find(text.begin(), text.end(), 0));
}

// Photoshop always says so when a sample is transparency, and lists the selections that are none.
bool hasSelections(const TiffDirectory& directory)
{
    const std::vector<unsigned char> resources = directory.data(TiffPhotoshop);
    ByteReader in(resources.data(), resources.size());
    // A list whose first identifier isn't 0 names a selection. Failing that, the name of the
    // program at the start of the software tag decides.
    for (PsdResource resource; tvkReadResource(in, &resource);)
        if (resource.id == PsdAlphaIds && ByteReader(resource.data, resource.size).be32() != 0)
            return true;
    return textOf(directory, TiffSoftware).rfind("Adobe Photoshop", 0) == 0;
}

void readYCbCr(const TiffDirectory& directory, TiffColourBlocks* coding)
{
    const std::vector<uint32_t> sampling = directory.numbers(TiffYCbCrSubSampling, 2);
    *coding = {2, 2, 0.299, 0.587, 0.114, 0, 1, 1};
    if (sampling.size() == 2) {
        coding->across = int(sampling[0]);
        coding->down = int(sampling[1]);
    }
    // The three coefficients are replaced together, and just when green is positive, because
    // TiffYCbCrToRgb() divides by it.
    if (directory.ratio(TiffYCbCrCoefficients, 1) > 0) {
        coding->red = directory.ratio(TiffYCbCrCoefficients, 0);
        coding->green = directory.ratio(TiffYCbCrCoefficients, 1);
        coding->blue = directory.ratio(TiffYCbCrCoefficients, 2);
    }
    const std::vector<uint32_t> whole = directory.numbers(TiffReferenceBlackWhite, 6);  // in old files
    // Takes whole numbers if the tag has them, else ratios.
    const auto limit = [&](size_t i) {
        return i < whole.size() ? whole[i] : directory.ratio(TiffReferenceBlackWhite, i);
    };
    // Limits of 16 and 235 stretch luma by 255 / 219 = 1.16, and 128 and 240 stretch colours by
    // 127 / 112 = 1.13. Limits that are equal or reversed are passed over, which also avoids
    // dividing by zero.
    if (limit(1) > limit(0)) {
        coding->black = limit(0);
        coding->lumaScale = 255 / (limit(1) - limit(0));
    }
    if (limit(3) > limit(2))
        coding->colourScale = 127 / (limit(3) - limit(2));
}

}  // namespace

int _tiff_state::colours() const
{
    switch (Photometric) {
        case TiffWhiteIsZero:
        case TiffPalette:
        case TiffLogL:
            return 1;
        // Two samples are a grey and something beside it, so they count as one colour.
        case TiffBlackIsZero:  // three or more are the bands of a satellite or a microscope
            return SamplesPerPixel < 3 ? 1 : 3;
        case TiffCmyk:
            return 4;
        default:
            return 3;
    }
}

_tiff_state tvkReadTiffState(const TiffDirectory& directory, const TiffPage& page)
{
    static const int microscopeTags[] = {33628, 34361, 34362};
    _tiff_state tiff = {};
    tiff.BigEndian = directory.bigEndian();
    tiff.Width = int(directory.number(TiffImageWidth, 0));
    tiff.Height = int(directory.number(TiffImageLength, 0));
    tiff.Compression = directory.number(TiffCompressionTag, TiffUncompressed);
    // Needs Compression, which isFax() looks at, to choose the default.
    tiff.Photometric = directory.number(TiffPhotometricTag, tiff.isFax() ? TiffWhiteIsZero : TiffBlackIsZero);
    readBits(directory, &tiff);
    tiff.PlanarConfiguration = int(directory.number(TiffPlanarConfiguration, 1));
    // Replaces what readBits() found: a single strip holds one sample per pixel, of 8 bits unless
    // the directory says otherwise.
    if (page.strip >= 0) {
        tiff.BitsPerSample = int(directory.number(TiffBitsPerSample, 8));
        tiff.SamplesPerPixel = 1;
        tiff.ExtraSamples.clear();
    }
    tiff.FillOrder = int(directory.number(TiffFillOrder, 1));
    // The predictor tag is heeded for LZW and Deflate; with other compressions it is ignored, and
    // 1 means no prediction.
    const bool mayPredict =
        tiff.Compression == TiffLzw || tiff.Compression == TiffDeflate || tiff.Compression == TiffOldDeflate;
    tiff.Predictor = mayPredict ? int(directory.number(TiffPredictor, 1)) : 1;
    tiff.T4Options = int(directory.number(TiffT4Options, 0));
    // Asked when there are samples beyond the colours, since only those can be transparency or
    // selections.
    if (tiff.SamplesPerPixel > tiff.colours()) {
        tiff.HasSelections = hasSelections(directory);
        // This program doesn't say that its last sample is transparency.
        if (tiff.ExtraSamples.size() == 1 && textOf(directory, TiffSoftware).rfind("GraphicsMagick", 0) == 0)
            tiff.ExtraSamples = {TiffPlainAlpha};
    }
    tiff.IsMap = tvkIsTiffMap(directory) || directory.find(TiffNoData);
    const std::string noData = textOf(directory, TiffNoData);
    // Must be set first: from_chars() leaves the number untouched if the text is empty or no
    // number. NaN equals nothing, so no sample is then taken for missing.
    tiff.NoData = NAN;
    std::from_chars(noData.data(), noData.data() + noData.size(), tiff.NoData);
    // Comes after the size, compression, bits and planes, from which rowsInStrips() works out the
    // rows.
    readBlocks(directory, page, &tiff);
    readYCbCr(directory, &tiff.YCbCr);
    tiff.ColorMap = readColourMap(directory, tiff.BitsPerSample);
    tiff.JPEGTables = directory.data(TiffJpegTables);
    // One of these tags is enough. mayBeMeasured() then lets 16-bit pictures with one sample per
    // pixel be measured even if they have a profile.
    tiff.StackFlag = std::any_of(std::begin(microscopeTags), std::end(microscopeTags),
                                 [&](int tag) { return directory.find(tag); });
    return tiff;
}
