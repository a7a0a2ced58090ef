#include "app/core/bridge/scaledrows.h"

#include <algorithm>
#include <cstring>

#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// The weights of a pixel add up to it.
const int one = 1 << 14;

// Sums over rows and columns would need more than 32 bits.
const int bitsDropped = 5, bitsLeft = 14 + 14 - bitsDropped;

// Rows of any picture in the target's type, from the first column on that counts.
class SourceRows {
public:
    SourceRows(const TVK_BITMAP& source, int firstColumn, int endColumn)
        : m_source(source), m_first(firstColumn), m_count(endColumn - firstColumn)
    {
        tvkGetColours(source, m_colours);
        m_row.resize(source.Type & tvkTrueColourTypes ? 0 : size_t(m_count) * sizeof(Colour));
    }

    const uint8_t* row(int y)
    {
        const uint8_t* const from = tvkRow(&m_source, y);
        if (m_source.Type & tvkTrueColourTypes)
            return from + ptrdiff_t(m_first) * m_source.BytePerPixel;
        for (int x = 0; x < m_count; ++x) {
            if (m_source.Type == tvkTypePalette)
                memcpy(&m_row[size_t(x) * sizeof(Colour)], &m_colours[from[m_first + x]], sizeof(Colour));
            else
                m_row[size_t(x)] = m_colours[valueAt(from, m_first + x)].red;
        }
        return m_row.data();
    }

private:
    int valueAt(const uint8_t* row, int x) const
    {
        return m_source.Type == tvkTypeBit ? tvkGetBitAtBuffer(row, x) : row[x];
    }

    const TVK_BITMAP& m_source;
    const int m_first, m_count;
    Colour m_colours[256];
    std::vector<uint8_t> m_row;
};

TVK_FAST void addRow(const uint8_t* row, unsigned weight, uint32_t* sums, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        sums[i] += row[i] * weight;
}

template <int channels>
void mixColumns(const uint32_t* sums, const ScaledAxis& columns, uint8_t* to)
{
    for (int x = 0; x < columns.size(); ++x, to += channels) {
        const ScaledAxis::Entry& entry = columns[x];
        const uint16_t* const weights = columns.weights(entry);
        const uint32_t* from = sums + ptrdiff_t(entry.start - columns.begin()) * channels;
        uint32_t mixed[channels] = {};
        for (int i = 0; i < entry.count; ++i, from += channels)
            for (int channel = 0; channel < channels; ++channel)
                mixed[channel] += from[channel] * weights[i];
        for (int channel = 0; channel < channels; ++channel)
            to[channel] = uint8_t((mixed[channel] + (1u << (bitsLeft - 1))) >> bitsLeft);
    }
}

}  // namespace

ScaledAxis::ScaledAxis(int sourceSize, qint64 scaledSize, qint64 first, int size, bool isSmooth)
{
    const qint64 step = (qint64(sourceSize) << 16) / scaledSize;
    const int share =
        int((scaledSize << 14) / sourceSize) + 1;  // of a source pixel, when the picture gets smaller
    m_entries.reserve(size_t(size));
    for (qint64 i = first; i < first + size; ++i) {
        const int start = int(i * step >> 16);
        const int fraction = int(i * step >> 8 & 255);
        if (!isSmooth || (scaledSize >= sourceSize && start >= sourceSize - 1))
            add(sourceSize, start, one, 0);
        else if (scaledSize >= sourceSize)
            add(sourceSize, start, one - fraction * one / 256, one);
        else
            add(sourceSize, start, (256 - fraction) * share / 256, share);
    }
}

void ScaledAxis::add(int sourceSize, int start, int first, int next)
{
    Entry entry = {std::min(start, sourceSize - 1), 0, int(m_weights.size())};
    for (int left = one, weight = first; left > 0; weight = next) {
        const bool isLast = entry.start + entry.count == sourceSize - 1;
        m_weights.push_back(uint16_t(isLast ? left : std::min(weight, left)));
        left -= m_weights.back();
        ++entry.count;
    }
    m_entries.push_back(entry);
    m_end = std::max(m_end, entry.start + entry.count);
}

void scaleRows(const TVK_BITMAP& source, const ScaledAxis& columns, const ScaledAxis& rows,
               TVK_BITMAP* target)
{
    SourceRows from(source, columns.begin(), columns.end());
    const int channels = target->BytePerPixel;
    const size_t count = size_t(columns.end() - columns.begin()) * size_t(channels);
    std::vector<uint32_t> sums(count);
    for (int y = 0; y < rows.size(); ++y) {
        const ScaledAxis::Entry& entry = rows[y];
        std::fill(sums.begin(), sums.end(), 0);
        for (int i = 0; i < entry.count; ++i)
            addRow(from.row(entry.start + i), rows.weights(entry)[i], sums.data(), count);
        for (uint32_t& sum : sums)
            sum >>= bitsDropped;
        uint8_t* const to = tvkRow(target, y);
        if (channels == 1)
            mixColumns<1>(sums.data(), columns, to);
        else if (channels == 3)
            mixColumns<3>(sums.data(), columns, to);
        else
            mixColumns<4>(sums.data(), columns, to);
    }
}
