// Samples of more than 8 bits, shown from their smallest value as black to their largest as white.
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
    // The next samples, as many as the vector has.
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
    double low() const { return m_low; }  // above high() while nothing is included
    double high() const { return m_high; }

    // Not-a-number and a flat picture give 0.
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

// Stored rows that have a sample for each byte of the Raster's rows; all channels share one range. The file
// is read twice, so no array of samples is needed. Reports the depth of the file.
short readStretchedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, StoredRows rows,
                        SampleFormat format);

// The same with levels of the reader's own. It chooses them once rows are wanted, and may scan all samples
// for that as often as it likes.
typedef std::function<void(double sample)> SampleVisitor;
typedef std::function<void(const SampleVisitor&)> SampleScan;
typedef std::function<uint8_t(double sample)> SampleLevel;
short readMappedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, StoredRows rows,
                     SampleFormat format, const std::function<SampleLevel(const SampleScan&)>& chooseLevels);

// Cut off at 0 and 255; not-a-number is 0.
inline uint8_t clampedLevel(double level)
{
    return level >= 255 ? 255 : level > 0 ? uint8_t(level) : 0;
}

// Unsigned 16-bit samples of which eight bits are shown, from this one up.
short readShiftedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, StoredRows rows,
                      Endian order, int shift);
