/*
 * Resizes bitmaps, by picking nearest pixels or by averaging. resize() checks the size and first
 * converts pictures whose values cannot be averaged; resample() then allocates the result and
 * chooses among nearest, byte and float resamplers, and makeRows() spreads the rows over threads.
 * A resampler needs just makeRow(thread, y, row), which must allow calls from several threads with
 * different indexes. The two public functions build the new bitmap apart and hand it over once
 * everything has succeeded.
 */
#include "libtvk/core/resample/resample.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <new>

#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/bitmap/opaque.h"
#include "libtvk/core/bitmap/pixelsize.h"
#include "libtvk/core/threads.h"

namespace {

// Beyond it, a new pixel is made of so many old ones that fixed-point weights would be too coarse.
const int mostFixedReduction = 128;

// Filters take up to some hundred bytes for each position along a side.
const int longestSide = 1 << 21;

bool isNearest(short filter)
{
    return filter != tvkFilterAverage && (filter < tvkFilterHermite || filter > tvkFilterLanczos2);
}

bool fitsBytes(const TVK_BITMAP& from, int width, int height)
{
    // Whole-number division: 25599 to 200 gives 127 and fits, 25600 gives 128 and needs floats.
    // Alpha is fine as long as it is opaque throughout; otherwise colours must be weighted by it,
    // which the byte passes don't do.
    return from.BitsPerComponent <= 8 && from.Width / width < mostFixedReduction &&
           from.Height / height < mostFixedReduction && (!(from.Type & tvkAlphaTypes) || tvkIsOpaque(from));
}

// Nearest-neighbour sampling.
class NearestResampler {
public:
    NearestResampler(const TVK_BITMAP& source, int width, int height)
        : m_from(source), m_newHeight(height), m_columns(width)
    {
        // The columns are the same for all rows, so they are looked up once here.
        for (int x = 0; x < width; ++x)
            m_columns[x] = placeOf(x, width, m_from.Width);
    }

    void makeRow(int, int y, uint8_t* row) const
    {
        const uint8_t* const old = tvkRow(&m_from, placeOf(y, m_newHeight, m_from.Height));
        if (m_from.Type == tvkTypeBit)
            return copyBits(old, row);
        tvkWithPixelSize(m_from.BytePerPixel, [&](auto size) {
            for (const int x : m_columns) {
                memcpy(row, old + ptrdiff_t(x) * size, size);
                row += size;
            }
        });
    }

private:
    const TVK_BITMAP& m_from;
    const int m_newHeight;
    std::vector<int> m_columns;

    static int placeOf(int position, int length, int oldLength)
    {
        // Takes the old pixel under the centre of the new one: 10 to 4 picks 1, 3, 6 and 8. The
        // result stays below `oldLength`, and 64 bits keep the product from overflowing.
        return int((2 * int64_t(position) + 1) * oldLength / (2 * int64_t(length)));
    }

    void copyBits(const uint8_t* old, uint8_t* row) const
    {
        for (size_t x = 0; x < m_columns.size(); ++x)
            tvkCleanAndSetBitAtBuffer(row, int(x), tvkGetBitAtBuffer(old, m_columns[x]));
    }
};

struct Progress {
    tvkProgress function;
    void* data;
};

template <class Resampler>
short makeRows(Resampler& resampler, int threads, const TVK_BITMAP& to, const Progress& progress)
{
    std::atomic<bool> stopped{false};
    tvkInParallel(threads, [&](int thread) {
        // Each band ends where the next begins, without gaps: 10 rows on 3 threads are 0-2, 3-5
        // and 6-9.
        const int end = int(int64_t(to.Height) * (thread + 1) / threads);
        for (int y = int(int64_t(to.Height) * thread / threads); y < end && !stopped; ++y) {
            resampler.makeRow(thread, y, tvkRow(&to, y));
            // Called after the row is finished; a value other than 0 ends the work before the next
            // row.
            if (progress.function && progress.function(y, to.Height, progress.data))
                stopped = true;
        }
    });
    return stopped ? tvkStopped : tvkOk;
}

short resample(const TVK_BITMAP& from, TVK_BITMAP* result, int width, int height, short filter,
               const Progress& progress)
{
    const int64_t bytes =
        int64_t(from.BytesPerLine) * from.Height + int64_t(width) * height * from.BytePerPixel;
    // With a progress function there is one thread, so it is called from a single thread with
    // rising row numbers. Otherwise no more threads than rows, so that none is without work.
    const int threads = progress.function ? 1 : std::min(tvkPartsFor(bytes), height);
    const auto run = [&](auto resampler) -> short {
        if (!tvkAllockLike(result, &from, width, height))
            return tvkNoMemory;
        return makeRows(resampler, threads, *result, progress);
    };
    // The resamplers allocate their tables and buffers in vectors; a failure there is reported
    // like one of the bitmap.
    try {
        if (isNearest(filter))
            return run(NearestResampler(from, width, height));
        if (!fitsBytes(from, width, height))
            return run(FloatResampler(from, width, height, filter, threads));
        const ResamplePasses* const avx2 = resampleAvx2();
        return run(ByteResampler(from, width, height, filter, threads, avx2 ? *avx2 : resamplePortable));
    } catch (const std::bad_alloc&) {
        return tvkNoMemory;
    }
}

// Palette indexes, bits and a transparent grey level cannot be averaged, and few grey levels only coarsely.
// Such pictures are converted first.
short codeToAverage(const TVK_BITMAP& from, short filter)
{
    // 0 means that the picture can be used as it is. Nearest pixels are merely copied, so they
    // never need a conversion.
    if (isNearest(filter) || from.BitsPerComponent > 8)
        return 0;
    if (from.Type == tvkTypePalette)
        return from.ColorMap[tvkColorMapHasAlpha] ? tvkToRgba : tvkToRgb;
    if (!(from.Type & (tvkTypeBit | tvkTypeGrey)))
        return 0;
    // Comes before the test for grey, because a transparent index has to become real alpha before
    // it can be blended.
    if (from.TransparentIndex >= 0)
        return tvkToRgba;
    return from.Type == tvkTypeBit || from.ColorUsed < 256 ? tvkToGrey : 0;
}

// `result` may own memory even after a failure.
short resize(TVK_BITMAP* from, TVK_BITMAP* result, int width, int height, short filter,
             const Progress& progress)
{
    *result = {};
    // Must come first: fitsBytes() later divides by both sides.
    if (width < 1 || height < 1)
        return tvkUnsuitable;
    if (width > longestSide || height > longestSide || int64_t(width) * height > tvkMemoryLimit)
        return tvkNoMemory;
    const short code = codeToAverage(*from, filter);
    if (!code)
        return resample(*from, result, width, height, filter, progress);
    TVK_BITMAP converted;
    if (const short stop = tvkConvert(from, &converted, code, tvkDitherNone))
        return stop;
    const short stop = resample(converted, result, width, height, filter, progress);
    // Needed after success and failure alike, as `result` has its own pixels.
    tvkFree(&converted);
    return stop;
}

}  // namespace

short tvkResize(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, short filter)
{
    // An equal size is a plain copy, unless averaging would convert the picture. Then it goes the
    // long way, so that the pixel type doesn't depend on the size asked for.
    if (width == from->Width && height == from->Height && !codeToAverage(*from, filter))
        return tvkCopy(from, to, nullptr);
    TVK_BITMAP result;
    if (const short stop = resize(from, &result, width, height, filter, {})) {
        tvkFree(&result);
        return stop;
    }
    tvkHandOver(from, to, result);
    return tvkOk;
}

short tvkResizeInRGB(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, tvkProgress progress,
                     void* data)
{
    TVK_BITMAP result;
    short stop = resize(from, &result, width, height, tvkFilterAverage, {progress, data});
    // Converting after resizing handles pixels of the new size only. There is no separate target;
    // the outcome is in `result`, which is handed over below.
    if (!stop)
        stop = tvkConvert(&result, nullptr, tvkToRgb, tvkDitherNone);
    // Also reached when the progress function has stopped the work: the partly filled bitmap is
    // released and tvkStopped returned.
    if (stop) {
        tvkFree(&result);
        return stop;
    }
    tvkHandOver(from, to, result);
    return tvkOk;
}
