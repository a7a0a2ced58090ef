/*
 * Counts how many pixels have each level, and how many different colours a picture has. The entry
 * points that take a bitmap pointer go through inBytes, which cuts deeper pictures to 8 bits a
 * component before counting. Luminance and channel counts feed whole rows to a ByteCounter, whose
 * scattered counters are summed only when ofByte asks for a histogram. Counts stay 64-bit until
 * store limits them to the int tables of the callers.
 */
#include "libtvk/ops/tone/histogram.h"

#include <algorithm>
#include <climits>
#include <numeric>
#include <vector>

#include "libtvk/api/histogram.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// Neighbouring pixels often have the same level, and repeated increments of one counter stall the CPU. So
// consecutive bytes use different sets of counters; the number of sets is a multiple of every pixel size.
class ByteCounter {
public:
    // Byte k of a call goes to set k % 12, so a call must start at a pixel's first byte. The
    // leftover bytes may start again at set 0 because the blocks before them hold whole pixels.
    void add(const uint8_t* bytes, int64_t count)
    {
        int64_t* const counts = m_counts.data();
        for (; count >= sets; count -= sets, bytes += sets) {
#pragma GCC unroll 12
            for (int set = 0; set < sets; ++set)
                ++counts[set * stride + bytes[set]];
        }
        for (int set = 0; set < count; ++set)
            ++counts[set * stride + bytes[set]];
    }

    Histogram ofByte(int place, int pixelSize) const
    {
        Histogram histogram;
        // For 3-byte pixels, place 1 lives in sets 1, 4, 7 and 10.
        for (int set = place; set < sets; set += pixelSize)
            for (size_t level = 0; level < 256; ++level)
                histogram.counts[level] += m_counts[size_t(set * stride) + level];
        return histogram;
    }

private:
    static const int sets = 12;
    static const int stride = 264;  // not a power of two, to avoid cache conflicts between the sets
    std::vector<int64_t> m_counts = std::vector<int64_t>(sets * stride);
};

void store(const Histogram& histogram, int counts[256])
{
    std::transform(histogram.counts.begin(), histogram.counts.end(), counts,
                   [](int64_t count) { return int(std::min<int64_t>(count, INT_MAX)); });
}

// Runs count(picture) on the bitmap, or on a copy with 8 bits a component.
template <class Count>
short inBytes(const TVK_BITMAP* bitmap, const Count& count)
{
    OwnedBitmap bytes;
    if (bitmap->BitsPerComponent > 8)
        if (const short stop = tvkCutToBytes(const_cast<TVK_BITMAP*>(bitmap), &bytes))
            return stop;
    return tvkTry([&] { count(bytes.Data ? bytes : *bitmap); });
}

void createHistograms(const TVK_BITMAP* bitmap, int* counts, int histograms)
{
    // CMYK pictures and failed conversions keep these zeros.
    std::fill_n(counts, 256 * histograms, 0);
    if (bitmap->Type == tvkTypeBit) {
        // Nothing is counted here: each histogram just gets a 1 at level 0.
        for (int i = 0; i < histograms; ++i)
            counts[256 * i] = 1;
    } else if (bitmap->Type != tvkTypeCmyk) {
        inBytes(bitmap, [&](const TVK_BITMAP& picture) {
            store(tvkLuminanceHistogram(picture), counts);
            // Luminance comes first, then red, green and blue at steps of 256. Other types leave
            // those three at zero.
            if (histograms > 1 && picture.Type & tvkRgbTypes)
                for (const Histogram& channel : tvkChannelHistograms(picture))
                    store(channel, counts += 256);
        });
    }
}

int countColours(const TVK_BITMAP& picture, int limit)
{
    // The black of CMYK is left out like alpha.
    TVK_BITMAP view = picture;
    if (view.Type == tvkTypeCmyk)
        view.Type = tvkTypeRgba;
    std::vector<bool> isSeen(1 << 24);
    ColourRows rows(view);
    int count = 0;
    for (int y = 0; y < view.Height; ++y) {
        const Colour* const row = rows.row(y);
        for (int x = 0; x < view.Width; ++x) {
            // A proxy for one bit, so assigning to it writes into isSeen; a bool would be a mere
            // copy.
            auto seen = isSeen[size_t(row[x].red << 16 | row[x].green << 8 | row[x].blue)];
            if (seen)
                continue;
            seen = true;
            // With a limit the result stops at limit + 1, meaning more than that; a limit of 0 or
            // less counts them all.
            if (++count > limit && limit > 0)
                return count;
        }
    }
    return count;
}

}  // namespace

int64_t Histogram::total() const
{
    return std::accumulate(counts.begin(), counts.end(), int64_t(0));
}

int Histogram::levelFromBlack(int64_t pixels) const
{
    // With counts of 5, 10 and 20, asking for 12 leaves 7 after level 0 and -3 after level 1, so 1
    // is returned. Asking for more pixels than there are gives 255.
    size_t level = 0;
    while (level < 255 && (pixels -= counts[level]) > 0)
        ++level;
    return int(level);
}

int Histogram::levelFromWhite(int64_t pixels) const
{
    size_t level = 255;
    while (level > 0 && (pixels -= counts[level]) > 0)
        --level;
    return int(level);
}

Histogram tvkLuminanceHistogram(const TVK_BITMAP& picture)
{
    ByteCounter counter;
    GreyRows rows(picture);
    for (int y = 0; y < picture.Height; ++y)
        counter.add(rows.row(y), picture.Width);
    return counter.ofByte(0, 1);
}

std::array<Histogram, 3> tvkChannelHistograms(const TVK_BITMAP& picture)
{
    if (!(picture.Type & tvkRgbTypes)) {
        const Histogram luminance = tvkLuminanceHistogram(picture);
        return {luminance, luminance, luminance};
    }
    const int size = picture.BytePerPixel;
    ByteCounter counter;
    for (int y = 0; y < picture.Height; ++y)
        counter.add(tvkRow(&picture, y), int64_t(picture.Width) * size);
    int red, green, blue, alpha;
    // The indexes serve as byte offsets within a pixel, as ofByte expects.
    GetComponentIndex(&picture, &red, &green, &blue, &alpha);
    return {counter.ofByte(red, size), counter.ofByte(green, size), counter.ofByte(blue, size)};
}

void tvkCreateAllHistogram(const TVK_BITMAP* bitmap, int histogram[1024])
{
    createHistograms(bitmap, histogram, 4);
}

void tvkCreateHistogramOnLuminance(const TVK_BITMAP* bitmap, int histogram[256])
{
    createHistograms(bitmap, histogram, 1);
}

int tvkGetCountColors(const TVK_BITMAP* bitmap, int limit)
{
    if (bitmap->Type == tvkTypeBit)
        return 2;
    // Stays the answer if inBytes fails before counting.
    int count = -1;
    inBytes(bitmap, [&](const TVK_BITMAP& picture) {
        // The limit holds for true colour only; other pictures are counted to the end.
        count = countColours(picture, picture.Type & tvkTrueColourTypes ? limit : 0);
    });
    return count;
}
