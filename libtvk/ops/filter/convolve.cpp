// Convolution filters.
#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/window.h"

namespace {

const int largestKernel = 7;

struct Preset {
    // The matrix is stored row by row. The weighted sum is divided first, then the bias is added.
    int matrix[9], divisor, bias;
};

// Each value is an index into presets, so the two must change together. Entries 3 and 9 have no
// name here but can be reached through tvkConvolveIndex.
enum PresetIndex {
    EnhanceDetail,
    EnhanceFocus,
    FocusRestoration,
    EdgeDetectLight = 4,
    EdgeDetectMedium,
    EdgeDetectHeavy,
    Emboss,
    EmbossMore,
    SobelDown = 10,
    SobelAcross,
};

// Where the weights add up to the divisor, flat areas keep their level: in the first, 10 - 4 = 6.
// Those with bias 128 add up to 0, so flat areas turn mid-grey and edges go lighter or darker.
const Preset presets[] = {
    {{0, -1, 0, -1, 10, -1, 0, -1, 0}, 6, 0},  {{-1, 0, -1, 0, 7, 0, -1, 0, -1}, 3, 0},
    {{0, -1, 0, -1, 5, -1, 0, -1, 0}, 1, 0},   {{1, -2, 1, -2, 5, -2, 1, -2, 1}, 1, 0},
    {{0, 1, 0, 1, -4, 1, 0, 1, 0}, 1, 128},    {{-1, -1, -1, -1, 8, -1, -1, -1, -1}, 1, 128},
    {{1, -2, 1, -2, 4, -2, 1, -2, 1}, 1, 128}, {{-1, 0, 0, 0, 0, 0, 0, 0, 1}, 1, 128},
    {{-1, -2, 0, -2, 0, 2, 0, 2, 1}, 1, 128},  {{-1, -1, 0, -1, 1, 1, 0, 1, 1}, 1, 0},
    {{-1, -2, -1, 0, 0, 0, 1, 2, 1}, 1, 128},  {{-1, 0, 1, -2, 0, 2, -1, 0, 1}, 1, 0},
};

// This many sums fit in the L1 cache.
const int sumsAtOnce = 1024;

// Adds one weight's share for a whole run of bytes; filterRow calls it once per weight that is not
// 0.
template <class Sum>
inline void add(const uint8_t* bytes, int factor, Sum* sums, int count)
{
    for (int i = 0; i < count; ++i)
        sums[i] = Sum(sums[i] + factor * bytes[i]);
}

TVK_FAST
void addLarge(const uint8_t* bytes, int factor, int* sums, int count)
{
    add(bytes, factor, sums, count);
}

TVK_FAST
void addSmall(const uint8_t* bytes, int factor, int16_t* sums, int count)
{
    add(bytes, factor, sums, count);
}

template <class Sum>
inline void divide(const Sum* sums, int divisor, int bias, uint8_t* out, int count)
{
    // Skips the floating-point division, which would change nothing. Otherwise the quotient is cut
    // towards zero before the bias is added: -7 / 3 with bias 128 gives 126.
    if (divisor == 1)
        for (int i = 0; i < count; ++i)
            out[i] = uint8_t(std::clamp(sums[i] + bias, 0, 255));
    else
        for (int i = 0; i < count; ++i)
            out[i] = uint8_t(std::clamp(int(sums[i] / double(divisor)) + bias, 0, 255));
}

TVK_FAST
void divideLarge(const int* sums, int divisor, int bias, uint8_t* out, int count)
{
    divide(sums, divisor, bias, out, count);
}

TVK_FAST
void divideSmall(const int16_t* sums, int divisor, int bias, uint8_t* out, int count)
{
    divide(sums, divisor, bias, out, count);
}

struct Kernel {
    // Not owned: the matrix must live until convolve returns. It has size * size weights, row
    // after row without gaps.
    const int16_t* matrix;
    int size, divisor, bias;
};

template <class Sum, class Add, class Divide>
void filterRow(const Kernel& kernel, const Add& add, const Divide& divide, const uint8_t* const rows[],
               int step, uint8_t* out, int count)
{
    // The sums live on the stack, so a long row is handled in parts, each finished before the next
    // starts.
    Sum sums[sumsAtOnce];
    for (int start = 0; start < count; start += sumsAtOnce) {
        const int part = std::min(count - start, sumsAtOnce);
        std::fill_n(sums, part, Sum(0));
        // Weight i belongs to window row i / size and column i % size: with size 3, i = 5 reads
        // row 1, two pixels to the right. Each row must therefore be readable for (size - 1) *
        // step bytes past count. Weights of 0 cost no pass.
        for (int i = 0; i < kernel.size * kernel.size; ++i)
            if (kernel.matrix[i])
                add(rows[i / kernel.size] + start + i % kernel.size * step, kernel.matrix[i], sums, part);
        divide(sums, kernel.divisor, kernel.bias, out + start, part);
    }
}

short convolve(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const Kernel& kernel,
               FilterWindow::Alpha alpha)
{
    // Taking absolute values bounds every partial sum too, whatever the order of the weights.
    // Weights of 128 in total give 32640 and fit 16 bits; 129 give 32895 and need an int.
    int largestSum = 0;
    for (int i = 0; i < kernel.size * kernel.size; ++i)
        largestSum += 255 * std::abs(kernel.matrix[i]);
    const bool isSmall = largestSum <= INT16_MAX;
    return tvkWindowFilter(from, to, rect, {kernel.size, alpha},
                           [&](const auto* rows, int step, uint8_t* out, int count) {
                               if (isSmall)
                                   filterRow<int16_t>(kernel, addSmall, divideSmall, rows, step, out, count);
                               else
                                   filterRow<int>(kernel, addLarge, divideLarge, rows, step, out, count);
                           });
}

}  // namespace

short tvkConvolve(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const TVK_KERNEL* kernel)
{
    if (from->Type == tvkTypeBit)
        return tvkNeverSuitable;
    // A divisor of 0 has no meaning in divide, so it is refused here.
    if (kernel->Size < 1 || kernel->Size > largestKernel || !kernel->Divisor)
        return tvkUnsuitable;
    return convolve(from, to, rect, {kernel->Matrix, kernel->Size, kernel->Divisor, kernel->Bias},
                    FilterWindow::IsByte);
}

short tvkConvolveIndex(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int index)
{
    if (from->Type == tvkTypeBit)
        return tvkNeverSuitable;
    if (index < 0 || index >= int(std::size(presets)))
        return tvkUnsuitable;
    // The presets are stored as int but Kernel points to 16-bit weights; this copy lives until
    // convolve returns.
    int16_t matrix[9];
    std::copy(std::begin(presets[index].matrix), std::end(presets[index].matrix), matrix);
    // Alpha is left out because a matrix adding up to 0 with bias 128 would turn an opaque 255
    // into 128.
    return convolve(from, to, rect, {matrix, 3, presets[index].divisor, presets[index].bias},
                    FilterWindow::Stays);
}

short tvkEnhanceDetail(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkConvolveIndex(from, to, rect, EnhanceDetail);
}

short tvkEnhanceFocus(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkConvolveIndex(from, to, rect, EnhanceFocus);
}

short tvkFocusRestoration(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkConvolveIndex(from, to, rect, FocusRestoration);
}

short tvkEdgeDetectLight(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkConvolveIndex(from, to, rect, EdgeDetectLight);
}

short tvkEdgeDetectMedium(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkConvolveIndex(from, to, rect, EdgeDetectMedium);
}

short tvkEdgeDetectHeavy(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkConvolveIndex(from, to, rect, EdgeDetectHeavy);
}

short tvkEmboss(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkConvolveIndex(from, to, rect, Emboss);
}

short tvkEmbossMore(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkConvolveIndex(from, to, rect, EmbossMore);
}

short tvkSobel(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    // Both passes work on this bitmap, so if either fails, nothing has been handed over yet.
    OwnedBitmap edges;
    if (const short stop = tvkConvolveIndex(from, &edges, rect, SobelDown))
        return stop;
    // Runs in place on the first pass's result, not on the source. That result is centred on 128,
    // but these weights add up to 0, so the offset cancels and flat areas become 0.
    if (const short stop = tvkConvolveIndex(&edges, nullptr, rect, SobelAcross))
        return stop;
    return edges.handOver(from, to);
}

short tvkReduceNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    // The weights add up to 7 + 4 * 3 - 4 = 15, the divisor, so flat areas keep their level.
    const int16_t matrix[5][5] = {
        {0, 0, -1, 0, 0}, {0, 0, 3, 0, 0}, {-1, 3, 7, 3, -1}, {0, 0, 3, 0, 0}, {0, 0, -1, 0, 0}};
    TVK_KERNEL kernel = {5, {}, 15, 0};
    // The 25 weights go to the front of Matrix without gaps, as filterRow steps through it by the
    // kernel's size, not by the largest one.
    memcpy(kernel.Matrix, matrix, sizeof matrix);
    return tvkConvolve(from, to, rect, &kernel);
}

short tvkEdge2(TVK_BITMAP* from, TVK_BITMAP* to)
{
    int16_t matrix[25];
    std::fill_n(matrix, 25, int16_t(-1));
    // The centre balances the 24 weights of -1, so flat areas become 0. A pixel of 110 among
    // pixels of 100 gives 24 * 10 = 240; one darker than its surroundings is clamped to 0.
    matrix[12] = 24;
    // An opaque picture has no edges in its alpha: all of it would become transparent.
    const auto alpha = from->Type == tvkTypeCmyk ? FilterWindow::IsByte : FilterWindow::Stays;
    return convolve(from, to, nullptr, {matrix, 5, 1, 0}, alpha);
}
