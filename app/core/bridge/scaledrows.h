// Zooming for the screen: computes only the part of the scaled picture that is visible, in integers.
#pragma once

#include <QtGlobal>
#include <vector>

#include "libtvk/api/bitmap.h"

// The source pixels and weights for each visible column (or row) of a scaled picture.
class ScaledAxis {
public:
    struct Entry {
        int start, count;  // in the source
        int weights;       // index of the first weight; padded with zeros to at least three
    };

    // Computes `size` entries from `first` on. Uses the nearest pixel, or with isSmooth area averaging when
    // reducing and linear interpolation when enlarging.
    ScaledAxis(int sourceSize, qint64 scaledSize, qint64 first, int size, bool isSmooth);

    bool isSmooth() const { return m_isSmooth; }
    int size() const { return int(m_entries.size()); }
    const Entry& operator[](int i) const { return m_entries[size_t(i)]; }
    const uint16_t* weights(const Entry& entry) const { return &m_weights[size_t(entry.weights)]; }

    // The range of source pixels that is used.
    int begin() const { return m_entries.front().start; }
    int end() const { return m_end; }

private:
    void add(int sourceSize, int start, int first, int next);

    std::vector<Entry> m_entries;
    std::vector<uint16_t> m_weights;
    int m_end = 0;
    bool m_isSmooth;
};

// The source's own type, except RGBA for palettes and transparent grey, and grey for one-bit pictures.
int scaledType(const TVK_BITMAP& source);
// The target must have the type that scaledType returns.
void scaleRows(const TVK_BITMAP& source, const ScaledAxis& columns, const ScaledAxis& rows,
               TVK_BITMAP* target);
