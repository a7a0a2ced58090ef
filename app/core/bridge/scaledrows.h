// Zooming for the screen: computes only the part of the scaled picture that is visible, in integers.
#pragma once

#include <QtGlobal>
#include <vector>

#include "libtvk/api/bitmap.h"

// What each visible column, or row, of a scaled picture takes from the source.
class ScaledAxis {
public:
    struct Entry {
        int start, count;  // in the source
        int weights;       // index of the first; zeros make them at least three
    };

    // From `first` on, `size` entries. They are the nearest pixels, or smooth: averages where the picture
    // gets smaller, and mixtures of two neighbours where it grows.
    ScaledAxis(int sourceSize, qint64 scaledSize, qint64 first, int size, bool isSmooth);

    bool isSmooth() const { return m_isSmooth; }
    int size() const { return int(m_entries.size()); }
    const Entry& operator[](int i) const { return m_entries[size_t(i)]; }
    const uint16_t* weights(const Entry& entry) const { return &m_weights[size_t(entry.weights)]; }

    // The part of the source that counts.
    int begin() const { return m_entries.front().start; }
    int end() const { return m_end; }

private:
    void add(int sourceSize, int start, int first, int next);

    std::vector<Entry> m_entries;
    std::vector<uint16_t> m_weights;
    int m_end = 0;
    bool m_isSmooth;
};

// The source's own type, but RGBA for palettes and transparent greys, and grey for single bits.
int scaledType(const TVK_BITMAP& source);
// The target is of that type.
void scaleRows(const TVK_BITMAP& source, const ScaledAxis& columns, const ScaledAxis& rows,
               TVK_BITMAP* target);
