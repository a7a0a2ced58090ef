/*
 * Turns stored rows into numbers and 8-bit channels in two stages. TiffApplyPredictor() first
 * works in place, undoing the predictor and the file's byte order; measuring, comparing signs and
 * converting then read its output, and would get wrong numbers without it. These later steps find
 * a channel's samples through the same description, TiffSamples, whether the samples lie side by
 * side or in planes. Measurements gather in objects that the caller passes in from row to row, and
 * the levels chosen from them come back as an argument of the conversion. Subsampled YCbCr takes a
 * way of its own, from 8-bit blocks directly to RGB.
 */
#include "libtvk/formats/tiff/samples.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <vector>

#include "libtvk/formats/tiff/tags.h"

namespace {

template <class Number>
Number numberAt(const unsigned char* row, size_t index)
{
    Number number;
    // Copied rather than read through a cast pointer, because a row may start at an address that
    // doesn't suit the type.
    memcpy(&number, row + index * sizeof number, sizeof number);
    return number;
}

template <class Number>
void setNumber(unsigned char* row, size_t index, Number number)
{
    memcpy(row + index * sizeof number, &number, sizeof number);
}

// ---- Stored rows ----

void swapBytes(unsigned char* row, size_t rowBytes, int bits)
{
    // Other sizes are left alone, as are bytes at the end that don't fill a number.
    if (bits == 16)
        for (size_t i = 0; i < rowBytes / 2; ++i)
            setNumber(row, i, __builtin_bswap16(numberAt<uint16_t>(row, i)));
    else if (bits == 32)
        for (size_t i = 0; i < rowBytes / 4; ++i)
            setNumber(row, i, __builtin_bswap32(numberAt<uint32_t>(row, i)));
    else if (bits == 64)
        for (size_t i = 0; i < rowBytes / 8; ++i)
            setNumber(row, i, __builtin_bswap64(numberAt<uint64_t>(row, i)));
}

// With a constant step, the previous pixel stays in registers.
template <class Number, int step>
void addPixels(unsigned char* row, size_t count)
{
    // Starts at zero, so the first pixel stays as it is. The sums wrap at the size of Number,
    // which the predictor relies on: the bytes 10, 5, 250 become 10, 15, 9.
    Number last[step] = {};
    for (size_t i = 0; i + step <= count; i += step)
        for (int c = 0; c < step; ++c) {
            last[c] = Number(last[c] + numberAt<Number>(row, i + c));
            setNumber(row, i + c, last[c]);
        }
}

template <class Number>
void addDifferences(unsigned char* row, size_t rowBytes, int step)
{
    const size_t count = rowBytes / sizeof(Number);
    if (step == 1)
        return addPixels<Number, 1>(row, count);
    if (step == 3)
        return addPixels<Number, 3>(row, count);
    if (step == 4)
        return addPixels<Number, 4>(row, count);
    // Goes from left to right, since each sum needs the finished pixel before it.
    for (size_t i = size_t(step); i < count; ++i)
        setNumber(row, i, Number(numberAt<Number>(row, i) + numberAt<Number>(row, i - size_t(step))));
}

// Floating-point predictor: differenced byte planes, the most significant one first.
void joinFloats(unsigned char* row, size_t rowBytes, const TiffSamples& samples)
{
    // The differences run through the whole row of bytes, across the borders between planes, so
    // they must be added up before the bytes change places.
    addDifferences<unsigned char>(row, rowBytes, samples.step);
    // A copy is needed because the bytes of one number come from all over the row. With two 32-bit
    // floats, number 1 takes its highest byte from bytes[1] and its lowest from bytes[7].
    const std::vector<unsigned char> bytes(row, row + rowBytes);
    const size_t size = size_t(samples.bits) / 8, count = rowBytes / size;
    for (size_t i = 0; i < count; ++i)
        for (size_t byte = 0; byte < size; ++byte)
            row[size * i + byte] = bytes[(size - 1 - byte) * count + i];
}

// ---- Channels ----

unsigned char levelOf(double value)  // 0 for NaN too
{
    // The limits are tested before the conversion, as a double beyond the range of int has no
    // defined result. Fractions are cut off: 254.9 gives 254.
    return (unsigned char)(value >= 255 ? 255 : value > 0 ? int(value) : 0);
}

// Calls use(channel, x, row, i) for each pixel of some channels, where sample i of the row belongs to it.
template <class Use>
void eachSample(const unsigned char* stored, size_t planeBytes, int pixels, const TiffSamples& samples,
                int channels, const Use& use)
{
    // One channel is finished before the next begins, so successive calls with x > 0 concern
    // neighbouring pixels of the same channel; tvkCompareTiffSigns() needs that. With RGB side by
    // side, channel 1 of pixel 4 is sample 1 + 4 * 3 = 13. With planes it is sample 4 of the
    // channel's own plane.
    for (int c = 0; c < channels; ++c) {
        const unsigned char* const from = stored + (samples.separate ? samples.places[c] * planeBytes : 0);
        const int first = samples.separate ? 0 : samples.places[c];
        for (int x = 0; x < pixels; ++x)
            use(c, x, from, first + x * samples.step);
    }
}

// Gathers a row's channels. level(row, i) returns sample i of a stored row as 8 bits.
template <class Level>
void fill(const unsigned char* stored, size_t planeBytes, unsigned char* row, int pixels,
          const TiffSamples& samples, int channels, const Level& level)
{
    // Stored and converted samples have the same positions here, so one plain loop does. It can't
    // serve when fewer channels are asked for, because it would write over alpha.
    if (samples.isWhole() && channels == samples.channels) {
        const int count = pixels * samples.channels;
        for (int i = 0; i < count; ++i)
            row[i] = level(stored, i);
        return;
    }
    eachSample(stored, planeBytes, pixels, samples, channels,
               [&](int c, int x, const unsigned char* from, int i) {
                   row[x * samples.channels + c] = level(from, i);
               });
}

void divideByAlpha(unsigned char* pixel, int pixels)
{
    for (int x = 0; x < pixels; ++x, pixel += 4) {
        // Colours under alpha 128 double: 64 becomes 64 * 255 / 128 = 127. A colour greater than
        // its alpha is limited to 255, and alpha 0 gives black instead of a division by zero.
        const int alpha = pixel[3];
        for (int c = 0; alpha < 255 && c < 3; ++c)
            pixel[c] = (unsigned char)(alpha ? std::min(pixel[c] * 255 / alpha, 255) : 0);
    }
}

double halfFloat(uint16_t bits)
{
    const int exponent = bits >> 10 & 31, fraction = bits & 1023;
    // Exponent 31 marks infinity and NaN, and exponent 0 the small numbers without a hidden
    // leading bit. For 0x3C00 the exponent is 15 and the fraction 0, which makes 1024 / 1024 = 1.
    const double value = exponent == 31  ? (fraction ? NAN : INFINITY)
                         : exponent == 0 ? std::ldexp(fraction, -24)
                                         : std::ldexp(fraction + 1024, exponent - 25);
    return bits & 0x8000 ? -value : value;
}

// For samples of whole bytes.
double valueOf(const unsigned char* row, int index, const TiffSamples& samples)
{
    const size_t i = size_t(index);
    if (samples.isFloat)
        return samples.bits == 16   ? halfFloat(numberAt<uint16_t>(row, i))
               : samples.bits == 32 ? double(numberAt<float>(row, i))
                                    : numberAt<double>(row, i);
    if (samples.isSigned)
        return samples.bits == 8    ? numberAt<int8_t>(row, i)
               : samples.bits == 16 ? numberAt<int16_t>(row, i)
                                    : numberAt<int32_t>(row, i);
    // Unsigned samples must have 16 or 32 bits here; anything but 16 is read as 32.
    return samples.bits == 16 ? numberAt<uint16_t>(row, i) : numberAt<uint32_t>(row, i);
}

// For samples that are no whole bytes.
unsigned char levelOfBits(const unsigned char* row, int index, int bits)
{
    const int64_t start = int64_t(index) * bits;
    // At most the 8 highest bits of a sample are used, so 12-bit samples lose their lower 4.
    const int shift = int(start % 8), used = std::min(bits, 8), highest = (1 << used) - 1;
    int pair = row[start / 8] << 8;
    // The second byte is touched when the sample reaches into it, so the last sample doesn't read
    // beyond the row.
    if (shift + used > 8)
        pair |= row[start / 8 + 1];
    // Scales the highest number to 255: with 4 bits, 10 becomes 10 * 255 / 15 = 170.
    return (unsigned char)((pair >> (16 - shift - used) & highest) * 255 / highest);
}

// Ordinary pictures, whose samples range from black to white.
void fillAsStored(const unsigned char* stored, size_t planeBytes, unsigned char* row, int pixels,
                  const TiffSamples& samples)
{
    // The format is chosen once per row, and each choice gets a loop of its own. The cases that
    // take a single byte of a sample take the highest, which is the last one in the processor's
    // order.
    const auto fillWith = [&](const auto& level) {
        fill(stored, planeBytes, row, pixels, samples, samples.channels, level);
    };
    if (samples.isFloat)
        fillWith([&](const unsigned char* from, int i) { return levelOf(255 * valueOf(from, i, samples)); });
    else if (samples.bits == 8)
        fillWith([](const unsigned char* from, int i) { return from[i]; });
    else if (samples.bits < 16)
        fillWith([&](const unsigned char* from, int i) { return levelOfBits(from, i, samples.bits); });
    else if (samples.bits == 16 && samples.shift == 8)
        fillWith([](const unsigned char* from, int i) { return from[2 * i + 1]; });
    else if (samples.bits == 16)
        fillWith([&](const unsigned char* from, int i) {
            // Numbers may exceed what the shift allows for. With a shift of 4, 4095 gives 255, but
            // 5000 would give 312 and wrap without the limit.
            return (unsigned char)std::min(numberAt<uint16_t>(from, size_t(i)) >> samples.shift, 255);
        });
    else
        fillWith([](const unsigned char* from, int i) { return from[4 * i + 3]; });
}

}  // namespace

bool TiffSamples::isWhole() const
{
    // RGB followed by an unused fourth sample fails because step is 4 and channels 3; reversed
    // colours fail in the comparison.
    const int inOrder[] = {0, 1, 2, 3};
    return !separate && step == channels && std::equal(places, places + channels, inOrder);
}

void TiffApplyPredictor(unsigned char* row, size_t rowBytes, const TiffSamples& samples)
{
    // Comes before the swap because the byte planes have the same order in files of either byte
    // order; joinFloats() already leaves the numbers in the processor's.
    if (samples.predictor == TiffPredictFloats)
        return joinFloats(row, rowBytes, samples);
    // The differences were taken between numbers, so bytes must be swapped before they are added.
    if (samples.bigEndian)
        swapBytes(row, rowBytes, samples.bits);
    if (samples.predictor != TiffPredictDifferences)
        return;
    // Unsigned sums serve signed samples too, since wrapping gives the same bits.
    if (samples.bits == 16)
        addDifferences<uint16_t>(row, rowBytes, samples.step);
    else if (samples.bits == 32)
        addDifferences<uint32_t>(row, rowBytes, samples.step);
    else if (samples.bits == 64)
        addDifferences<uint64_t>(row, rowBytes, samples.step);
    else
        addDifferences<unsigned char>(row, rowBytes, samples.step);
}

void tvkMeasureTiffRow(const unsigned char* stored, size_t planeBytes, int pixels, const TiffSamples& samples,
                       double noData, SampleMeasurements* found)
{
    // The extreme numbers of a type stand for nothing, too.
    const double most = std::numeric_limits<float>::max();
    // Signed samples lose their lowest number, -32768 for 16 bits, while unsigned ones keep 0.
    const double least = samples.isSigned ? -std::ldexp(1, samples.bits - 1) : -most;
    eachSample(stored, planeBytes, pixels, samples, samples.colours(),
               [&](int, int, const unsigned char* row, int i) {
                   const double value = valueOf(row, i, samples);
                   // NaN and the infinities fail the first two comparisons. The file gives noData
                   // as text: 0.1 read as a double differs from a 32-bit sample of 0.1, hence the
                   // comparison with the rounded number as well. If noData is NaN, it excludes
                   // nothing.
                   if (value > least && value < most && value != noData && value != double(float(noData)))
                       found->add(value);
               });
}

void tvkCompareTiffSigns(const unsigned char* stored, size_t planeBytes, int pixels,
                         const TiffSamples& samples, TiffSigns* found)
{
    // Read as signed, the white of ordinary greys is -1, and the middle of their range lies at the
    // two ends. For 8 bits, 127 beside -128 is a step of 255, above 256 - 32, and counts for
    // acrossEnds; as ordinary greys they are 127 and 128. Going from 3 to -2 is a step of 5, below
    // 32, and counts for acrossZero.
    const double white = -1, all = std::ldexp(1, samples.bits);
    double last = 0;
    eachSample(stored, planeBytes, pixels, samples, samples.colours(),
               [&](int, int x, const unsigned char* row, int i) {
                   const double value = valueOf(row, i, samples), step = std::abs(value - last);
                   // Black beside white says nothing.
                   const bool isEdge = value == white || last == white || value == 0 || last == 0;
                   // At x = 0 the last value belongs to another channel or is the initial 0, so it
                   // is no neighbour.
                   if (x > 0 && (value < 0) != (last < 0)) {
                       found->meetAtZero |= step < all / 4;
                       found->acrossZero += step < all / 8 && !isEdge;
                       found->acrossEnds += step > all - all / 8;
                   }
                   found->white += value == white;
                   found->black += value == 0;
                   ++found->samples;
                   last = value;
               });
}

void tvkConvertTiffRow(const unsigned char* stored, size_t planeBytes, unsigned char* row, int pixels,
                       const TiffSamples& samples, const SampleLevels& levels)
{
    if (samples.channels == 0) {
        memcpy(row, stored, size_t(pixels * samples.bits + 7) / 8);
        return;
    }
    // With alpha, the whole row is first converted as stored, and the stretched colours are then
    // written over it. Alpha is no measurement and must keep its own scale.
    if (!levels.areStretched() || samples.hasAlpha)
        fillAsStored(stored, planeBytes, row, pixels, samples);
    if (levels.areStretched())
        fill(stored, planeBytes, row, pixels, samples, samples.colours(),
             [&, range = levels.white - levels.black](const unsigned char* from, int i) {
                 // With black at 1000 and white at 5000, a sample of 2000 gives 1000 * 255 / 4000
                 // = 63. Samples outside the levels end at 0 or 255.
                 return levelOf((valueOf(from, i, samples) - levels.black) * 255 / range);
             });
    // Comes last, when colours and alpha are both 8 bits. It takes four channels for granted.
    if (samples.alphaMultiplied)
        divideByAlpha(row, pixels);
}

void TiffYCbCrToRgb(const unsigned char* blocks, unsigned char* rows, int width,
                    const TiffColourBlocks& coding)
{
    // The usual coefficients 0.299 and 0.114 give 1.402 and 1.772. What red and blue add to the
    // luma must be balanced by green, weighted by the coefficients: a Cr of 178 adds 70.1 to red
    // and takes 35.7 from green.
    const double redness = (2 - 2 * coding.red) * coding.colourScale,
                 blueness = (2 - 2 * coding.blue) * coding.colourScale;
    for (int left = 0; left < width; left += coding.across) {
        // The two colour samples stand behind the luma samples of their block, at offset 4 in
        // blocks of 2 x 2.
        const unsigned char* const colour = blocks + coding.across * coding.down;
        const double blue = (colour[0] - 128) * blueness, red = (colour[1] - 128) * redness;
        const double green = (coding.blue * blue + coding.red * red) / coding.green;
        for (int y = 0; y < coding.down; ++y)
            for (int x = left; x < left + coding.across; ++x, ++blocks) {
                // Blocks at the right edge are stored whole. Their surplus luma samples are
                // skipped, but blocks must still move past them.
                if (x >= width)
                    continue;
                const double luma = (*blocks - coding.black) * coding.lumaScale;
                unsigned char* const pixel = rows + 3 * (ptrdiff_t(y) * width + x);
                pixel[0] = levelOf(luma + red);
                pixel[1] = levelOf(luma - green);
                pixel[2] = levelOf(luma + blue);
            }
        // Past Cb and Cr, to the next block.
        blocks += 2;
    }
}
