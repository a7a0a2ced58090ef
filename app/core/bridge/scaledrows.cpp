/*
 * Scales the visible part of a picture in two passes, first across source rows and then along the
 * columns, with 14-bit integer weights. One ScaledAxis per direction must be built first; it holds
 * the source range and weights of each target column or row. For each target row, scaleRows() lets
 * mixRows() blend source rows into 32-bit sums, which mixColumns() turns into bytes. SourceRows
 * feeds them and expands palettes and bits into channels, since indexes cannot be averaged.
 * Without smoothing on either axis, pixels are copied and the weights are not used.
 */
#include "app/core/bridge/scaledrows.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// Fixed-point 1.0; the weights of a pixel add up to this.
const int one = 1 << 14;

// Without dropping bits, sums over rows and columns would overflow 32 bits.
const int bitsDropped = 5, bitsLeft = 14 + 14 - bitsDropped;

// Delivers source rows in the target's pixel type, starting at the first column that is needed.
class SourceRows {
public:
    SourceRows(const TVK_BITMAP& source, int firstColumn, int endColumn, int channels)
        : m_source(source), m_first(firstColumn), m_count(endColumn - firstColumn), m_channels(channels)
    {
        tvkGetColours(source, m_colours);
    }

    // Up to three consecutive rows stay valid at the same time.
    const uint8_t* row(int y)
    {
        const uint8_t* const from = tvkRow(&m_source, y);
        if (m_source.Type & tvkTrueColourTypes)
            return from + ptrdiff_t(m_first) * m_source.BytePerPixel;
        if (m_channels == 1 && tvkIsPlainGrey(m_source))
            return from + m_first;
        // Three consecutive rows fall into three different slots. When enlarging, successive
        // target rows often need the same source rows, which are then not expanded again.
        Row& row = m_rows[y % 3];
        if (std::exchange(row.y, y) == y)
            return row.bytes.data();
        row.bytes.resize(size_t(m_count) * size_t(m_channels));
        expand(from, row.bytes.data());
        return row.bytes.data();
    }

private:
    void expand(const uint8_t* from, uint8_t* __restrict to) const
    {
        const int first = m_first, count = m_count;
        if (m_source.Type == tvkTypeBit) {
            for (int x = 0; x < count; ++x)
                to[x] = m_colours[tvkGetBitAtBuffer(from, first + x)].red;
        } else if (m_channels == 1) {
            for (int x = 0; x < count; ++x)
                to[x] = m_colours[from[first + x]].red;
        } else {
            for (int x = 0; x < count; ++x)
                memcpy(to + size_t(x) * sizeof(Colour), &m_colours[from[first + x]], sizeof(Colour));
        }
    }

    const TVK_BITMAP& m_source;
    const int m_first, m_count, m_channels;
    Colour m_colours[256];
    struct Row {
        int y = -1;
        std::vector<uint8_t> bytes;
    } m_rows[3];
};

TVK_FAST void addRow(const uint8_t* row, unsigned weight, uint32_t* sums, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        sums[i] += row[i] * weight;
}

TVK_FAST void mixThreeRows(const uint8_t* const rows[3], const uint16_t weights[3], uint32_t* __restrict sums,
                           size_t count)
{
    const uint8_t *const a = rows[0], *const b = rows[1], *const c = rows[2];
    const uint32_t ofA = weights[0], ofB = weights[1], ofC = weights[2];
    for (size_t i = 0; i < count; ++i)
        sums[i] = (a[i] * ofA + b[i] * ofB + c[i] * ofC) >> bitsDropped;
}

// The sums leave here shifted down by bitsDropped, so they are at most 255 * 16384 >> 5 = 130560.
// Times the column weights, which add up to 16384, that makes 2139095040 and fits 32 bits.
void mixRows(SourceRows& from, const ScaledAxis::Entry& entry, const uint16_t* weights, uint32_t* sums,
             size_t count)
{
    if (entry.count <= 3) {
        const uint8_t* rows[3];
        // A shorter entry repeats its first row, which adds nothing because the padded weights are
        // zero.
        for (int i = 0; i < 3; ++i)
            rows[i] = i < entry.count ? from.row(entry.start + i) : rows[0];
        return mixThreeRows(rows, weights, sums, count);
    }
    std::fill_n(sums, count, 0);
    for (int i = 0; i < entry.count; ++i)
        addRow(from.row(entry.start + i), weights[i], sums, count);
    std::transform(sums, sums + count, sums, [](uint32_t sum) { return sum >> bitsDropped; });
}

// All channels of a pixel as one vector. With fewer than four, the extra lanes spill into the next pixel and
// are overwritten later.
typedef uint32_t Channels __attribute__((vector_size(16)));
typedef uint8_t ChannelBytes __attribute__((vector_size(16)));
const size_t spareChannels = 16;  // behind the last pixel

TVK_FAST void mixColumns(const uint32_t* sums, const ScaledAxis& columns, int channels,
                         uint8_t* __restrict to)
{
    const int size = columns.size(), begin = columns.begin();
    for (int x = 0; x < size; ++x, to += channels) {
        const ScaledAxis::Entry& entry = columns[x];
        const uint16_t* const weights = columns.weights(entry);
        const uint32_t* const from = sums + ptrdiff_t(entry.start - begin) * channels;
        // Half a unit, so that the final shift rounds to the nearest value instead of down.
        Channels mixed = Channels{} + (1u << (bitsLeft - 1));
        const auto add = [&](int i) {
            Channels pixel;
            memcpy(&pixel, from + i * channels, sizeof pixel);
            mixed += pixel * uint32_t(weights[i]);
        };
        // Three pixels are added without looking at the count, as the weights are padded with
        // zeros. At the right end this reads past the last sum, into the spare channels.
        add(0);
        add(1);
        add(2);
        for (int i = 3; i < entry.count; ++i)
            add(i);
        // Each lane is at most 255 now and fits its lowest byte, so bytes 0, 4, 8 and 12 are the
        // channels.
        const auto bytes = ChannelBytes(mixed >> bitsLeft);
        const ChannelBytes packed = __builtin_shuffle(bytes, ChannelBytes{0, 4, 8, 12});
        memcpy(to, &packed, 4);
    }
}

template <int channels>
void pickColumns(const uint8_t* row, const ScaledAxis& columns, uint8_t* __restrict to)
{
    const int size = columns.size(), begin = columns.begin();
    for (int x = 0; x < size; ++x, to += channels)
        memcpy(to, row + ptrdiff_t(columns[x].start - begin) * channels, channels);
}

void pickRows(SourceRows& from, const ScaledAxis& columns, const ScaledAxis& rows, TVK_BITMAP* target)
{
    const int channels = target->BytePerPixel;
    const auto pick = channels == 1 ? pickColumns<1> : channels == 3 ? pickColumns<3> : pickColumns<4>;
    for (int y = 0; y < rows.size(); ++y) {
        if (y > 0 && rows[y].start == rows[y - 1].start)
            memcpy(tvkRow(target, y), tvkRow(target, y - 1), size_t(target->BytesPerLine));
        else
            pick(from.row(rows[y].start), columns, tvkRow(target, y));
    }
}

}  // namespace

// Target pixel i begins at i * sourceSize / scaledSize in the source, and the remainder is kept in
// 256ths. Enlarging 2 pixels to 8, pixel 1 begins at 0.25: start is 0, fraction is 64, and the
// weights are 12288 and 4096. Reducing 3 to 2, pixel 1 begins at 1.5: it takes half a share of
// source pixel 1 (5461) and the rest from pixel 2 (10923).
ScaledAxis::ScaledAxis(int sourceSize, qint64 scaledSize, qint64 first, int size, bool isSmooth)
    : m_isSmooth(isSmooth)
{
    // Rounded up, so that the shares reach the full sum without needing one more pixel: reducing 3
    // to 1 gives 5462, 5462 and 5460.
    const int share =
        int((scaledSize << 14) / sourceSize) + 1;  // of a source pixel, when the picture gets smaller
    m_entries.reserve(size_t(size));
    m_weights.reserve(size_t(size) * 3);
    for (qint64 i = first; i < first + size; ++i) {
        const int start = int(i * sourceSize / scaledSize);
        const int fraction = isSmooth ? int(i * sourceSize % scaledSize * 256 / scaledSize) : 0;
        if (!isSmooth || (scaledSize >= sourceSize && start >= sourceSize - 1))
            add(sourceSize, start, one, 0);
        else if (scaledSize >= sourceSize)
            add(sourceSize, start, one - fraction * one / 256, one);
        else
            add(sourceSize, start, (256 - fraction) * share / 256, share);
    }
}

// Hands out a total of 16384: up to `first` to the first pixel, then up to `next` to each further
// one until nothing is left. The last source pixel takes whatever remains, so the weights always
// add up and no entry reaches beyond the source.
void ScaledAxis::add(int sourceSize, int start, int first, int next)
{
    Entry entry = {std::min(start, sourceSize - 1), 0, int(m_weights.size())};
    for (int left = one, weight = first; left > 0; weight = next) {
        const bool isLast = entry.start + entry.count == sourceSize - 1;
        m_weights.push_back(uint16_t(isLast ? left : std::min(weight, left)));
        left -= m_weights.back();
        ++entry.count;
    }
    m_weights.resize(m_weights.size() + size_t(std::max(3 - entry.count, 0)));
    m_entries.push_back(entry);
    m_end = std::max(m_end, entry.start + entry.count);
}

int scaledType(const TVK_BITMAP& source)
{
    if (source.Type == tvkTypePalette || (source.Type == tvkTypeGrey && source.TransparentIndex >= 0))
        return tvkTypeRgba;
    return source.Type == tvkTypeBit ? tvkTypeGrey : source.Type;
}

void scaleRows(const TVK_BITMAP& source, const ScaledAxis& columns, const ScaledAxis& rows,
               TVK_BITMAP* target)
{
    const int channels = target->BytePerPixel;
    SourceRows from(source, columns.begin(), columns.end(), channels);
    // If just one axis is smooth, the other has a single full weight per entry and passes through
    // the mixing unchanged.
    if (!columns.isSmooth() && !rows.isSmooth())
        return pickRows(from, columns, rows, target);

    const size_t count = size_t(columns.end() - columns.begin()) * size_t(channels);
    const size_t bytes = size_t(columns.size()) * size_t(channels);
    // mixColumns() reads whole vectors and writes four bytes for each pixel, so it can go beyond
    // the last one. The spare room takes that, and only the real bytes are copied to the target.
    std::vector<uint32_t> sums(count + spareChannels);
    std::vector<uint8_t> row(bytes + spareChannels);
    for (int y = 0; y < rows.size(); ++y) {
        mixRows(from, rows[y], rows.weights(rows[y]), sums.data(), count);
        mixColumns(sums.data(), columns, channels, row.data());
        memcpy(tvkRow(target, y), row.data(), bytes);
    }
}
