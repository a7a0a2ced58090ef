// Maps samples of more than 8 bits to 8-bit levels: the smallest value becomes black, the largest white.
#pragma once

#include <cmath>
#include <limits>

#include "libtvk/formats-special/shared/raster.h"

enum class SampleType { U8, S8, U16, S16, U32, S32, Float, Double };
enum class Endian { Little, Big };

struct SampleFormat {
    SampleType type;
    Endian order;

    int bytes() const;
    // Reads samples.size() samples.
    void read(ByteReader& in, std::vector<double>& samples) const;
};

class Stretch {
public:
    void include(double sample)
    {
        if (!std::isfinite(sample))
            return;
        m_low = sample < m_low ? sample : m_low;
        m_high = sample > m_high ? sample : m_high;
    }
    double low() const { return m_low; }  // greater than high() until a sample is included
    double high() const { return m_high; }

    // Returns 0 for NaN, and when all samples are equal.
    uint8_t level(double sample) const
    {
        if (!(m_high > m_low && sample > m_low))
            return 0;
        const double level = (sample - m_low) * 255 / (m_high - m_low);
        return sample < m_high && level < 255 ? uint8_t(level) : 255;
    }

private:
    double m_low = std::numeric_limits<double>::infinity();
    double m_high = -std::numeric_limits<double>::infinity();
};

// Reads uncompressed rows with one sample for each byte of the Raster's rows, and stretches all channels by
// one common range. The file is read twice, so the samples need not be kept in memory. Also sets the file's
// depth in the Raster.
short readStretchedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, StoredRows rows,
                        SampleFormat format);

// The same with a mapping chosen by the reader. `chooseLevels` is called only when pixels are requested, and
// may scan all samples any number of times.
typedef std::function<void(double sample)> SampleVisitor;
typedef std::function<void(const SampleVisitor&)> SampleScan;
typedef std::function<uint8_t(double sample)> SampleLevel;
short readMappedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, StoredRows rows,
                     SampleFormat format, const std::function<SampleLevel(const SampleScan&)>& chooseLevels);

// Clamps to 0..255; NaN gives 0.
inline uint8_t clampedLevel(double level)
{
    return level >= 255 ? 255 : level > 0 ? uint8_t(level) : 0;
}

// Reads unsigned 16-bit samples and keeps the eight bits from bit `shift` upwards.
short readShiftedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, StoredRows rows,
                      Endian order, int shift);
