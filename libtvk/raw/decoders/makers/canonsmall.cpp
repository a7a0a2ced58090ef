// Canon's small raw files: luma for every pixel and chroma for every two or four, as lossless JPEG in
// stripes.
#include <cstdio>

#include "libtvk/raw/decoders/shared/ljpeg.h"
#include "libtvk/raw/develop/crop.h"

namespace {

enum Channel { Luma, ChromaBlue, ChromaRed };  // as signed values, until they become red, green and blue

// convertToRgb compares these by size too, so their order matters: ids from Eos1DMark4 up count as
// later cameras, and ids below Eos5DMark2 get the luma offset.
enum Model : uint32_t {
    Eos5DMark2 = 0x80000218,
    Eos7D = 0x80000250,
    Eos50D = 0x80000261,
    Eos1DMark4 = 0x80000281,
    Eos60D = 0x80000287,
};

// The luma of two pixels in one or two rows, then their chroma.
void storeGroup(RAW& raw, int row, int col, const uint16_t* samples, int count)
{
    // The stripes can reach beyond the image, so groups to the right of it are read but dropped.
    if (col >= raw.width)
        return;
    for (int i = 0; i < count - 2; ++i)
        if (row + i / 2 < raw.height && col + i % 2 < raw.width)
            raw.image_row(row + i / 2)[col + i % 2][Luma] = samples[i];
    // Chroma is coded around 16384. A sample of 16380 becomes -4, held as 65532, so later steps
    // must cast it to int16_t before calculating.
    raw.image_row(row)[col][ChromaBlue] = uint16_t(samples[count - 2] - 16384);
    raw.image_row(row)[col][ChromaRed] = uint16_t(samples[count - 1] - 16384);
}

void readStripes(RAW& raw, jhead& frame)
{
    // With 4 components a group is two pixels of one row, with 6 it is 2 x 2 pixels, so the row
    // step below is 1 or 2.
    const int group = frame.components;
    int line = 0, index = 0, right = 0;
    const uint16_t* samples = nullptr;
    for (int stripe = 0; stripe <= raw.stripe_layout[0]; ++stripe) {
        const int left = right;
        // The layout counts samples: 2640 of them are 1320 columns with groups of 4, but 880 with
        // groups of 6.
        right += raw.stripe_layout[1] * 2 / group;
        if (raw.stripe_layout[0] == 0 || right > raw.raw_width - 1)
            right = raw.raw_width & ~1;
        for (int row = 0; row < raw.height && left < right; row += group / 2 - 1) {
            for (int col = left; col < right; col += 2) {
                if (index == 0)
                    samples = raw.ljpeg_row(line++, frame);
                storeGroup(raw, row, col, samples + index, group);
                // A line of the JPEG need not end where a row of the stripe does, so index and
                // line run on across rows and stripes. Index 0 makes the next group fetch a new
                // line.
                index = index + group < frame.lineSamples() ? index + group : 0;
            }
        }
    }
    RAW::require(right >= (raw.width & ~1));
}

// "Firmware Version 1.0.7" is 1000007.
int firmwareVersion(const std::string& text)
{
    int parts[3] = {};
    // Text without digits gives 0. At most three digits are taken per part, which keeps the result
    // within an int.
    const size_t start = text.find_first_of("0123456789");
    if (start != std::string::npos)
        sscanf(text.c_str() + start, "%3d.%3d.%3d", &parts[0], &parts[1], &parts[2]);
    return (parts[0] * 1000 + parts[1]) * 1000 + parts[2];
}

void meanChroma(RawPixel& pixel, const RawPixel& one, const RawPixel& other)
{
    // The casts restore the sign: -4 and 4 average to 0, while their unsigned forms would give
    // 32768.
    for (const int c : {ChromaBlue, ChromaRed})
        pixel[c] = uint16_t((int16_t(one[c]) + int16_t(other[c]) + 1) >> 1);
}

void fillChroma(RAW& raw, bool everyOtherRow)
{
    for (int row = 0; row < raw.height; ++row) {
        RawPixel* const pixels = raw.image_row(row);
        // Even columns of odd rows must be filled first, because the pass along the row takes the
        // odd columns from them. In the last row, the row above counts twice.
        if (everyOtherRow && row & 1) {
            const RawPixel* const above = raw.image_row(row - 1);
            const RawPixel* const below = row + 1 < raw.height ? raw.image_row(row + 1) : above;
            for (int col = 0; col < raw.width; col += 2)
                meanChroma(pixels[col], above[col], below[col]);
        }
        for (int col = 1; col < raw.width; col += 2)
            meanChroma(pixels[col], pixels[col - 1], pixels[col + 1 < raw.width ? col + 1 : col - 1]);
    }
}

void convertToRgb(RAW& raw, int extraLuma)
{
    const uint32_t model = raw.model_id;
    const bool later = model >= Eos1DMark4 || (model == Eos5DMark2 && firmwareVersion(raw.model2) > 1000006);
    const int hue = later ? 2 * extraLuma : 4 * (extraLuma + 1);
    const bool scaledChroma =
        model == Eos5DMark2 || model == Eos7D || model == Eos50D || model == Eos1DMark4 || model == Eos60D;
    const int lumaOffset = model < Eos5DMark2 ? 512 : 0;

    for (int row = 0; row < raw.height; ++row) {
        for (int col = 0; col < raw.width; ++col) {
            RawPixel& pixel = raw.image_row(row)[col];
            const int luma = int16_t(pixel[Luma] - lumaOffset);
            int blue = int16_t(pixel[ChromaBlue]), red = int16_t(pixel[ChromaRed]);
            std::array<int, 3> chroma;
            if (scaledChroma) {
                // The scaled form works in 1/16384: a red of 100 with no blue adds 139 to red and
                // takes 72 from green, as the shift rounds down. The other form works in 1/4096.
                blue = int16_t(4 * blue + hue);
                red = int16_t(4 * red + hue);
                chroma = {(50 * blue + 22929 * red) >> 14, (-5640 * blue - 11751 * red) >> 14,
                          (29040 * blue - 101 * red) >> 14};
            } else {
                chroma = {red, (-778 * blue - 2048 * red) >> 12, blue};
            }
            // A multiplier of 1024 leaves the level as it is.
            for (int c = 0; c < 3; ++c)
                pixel[c] = clip16(int(int64_t(luma + chroma[c]) * raw.small_raw_mul[c] >> 10));
        }
        raw.poll();
    }
}

}  // namespace

void RAW::canon_sraw_load_raw()
{
    maximum = 0x3FFF;
    jhead frame;
    require(ljpeg_start(frame) && frame.components >= 4 && frame.columns >= 2, ljpegRefused);
    frame.columns /= 2;

    // The stripes of later cameras hold the margins too.
    const Size visible = {width, height};
    const bool hasMargins = left_margin > 0 || height < raw_height;
    if (hasMargins) {
        // The three steps below work on height and width, so these cover the margins until
        // trimImage restores the visible size.
        allocate_image(height = raw_height, width = raw_width);
        clear_image();
    }

    // The decoded part of a damaged file must be converted to RGB too.
    std::optional<RawDamage> damage;
    try {
        readStripes(*this, frame);
    } catch (const RawDamage& thrown) {
        damage = thrown;
        ran_out = false;
    }
    fillChroma(*this, frame.sraw_extra >= 2);
    convertToRgb(*this, frame.sraw_extra);
    // Trimming comes last: chroma lies in even columns counted from the untrimmed edge, and pixels
    // at the new edge need neighbours outside it.
    if (hasMargins)
        trimImage(*this, top_margin, left_margin, visible);
    if (damage)
        throw *damage;
}
