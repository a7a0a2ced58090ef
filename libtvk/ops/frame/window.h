// Shared scaffolding for neighbourhood filters, which compute each byte from the bytes around it:
//
//     return tvkWindowFilter(from, to, rect, {3}, [&](const auto* rows, int step, uint8_t* out, int count) {
//         for (int i = 0; i < count; ++i)
//             out[i] = ...;
//     });
//
// Here rows[1][i + step] is the byte itself, and rows[0][i] the same channel of its upper left neighbour.
// Edge pixels are repeated outside the picture. Palette pictures, greys with fewer than 256 levels and
// pictures deeper than 8 bits are converted first.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "libtvk/ops/frame/frame.h"

struct FilterWindow {
    enum Alpha {
        Counts,  // colours are premultiplied by alpha, and alpha is filtered too
        Stays,   // alpha (or the black of CMYK) is left unchanged
        IsByte,  // alpha is filtered like any other byte, without premultiplying
    };

    int size;  // rows and columns; an even window reaches further up and left
    Alpha alpha = Counts;
};

// The rows of a sliding window, in display order, padded at both ends with the edge pixel.
class WindowRows {
public:
    WindowRows(const TVK_BITMAP& picture, const FilterWindow& window);
    // The window's rows for stored row y, each pointing at the left edge of the window for column x.
    const uint8_t* const* around(int y, int x);

private:
    uint8_t* load(int y);

    const TVK_BITMAP& m_picture;
    const int m_size, m_before;  // m_before: how far it reaches up and left
    const int m_weightedBy;      // index of the alpha byte to premultiply by, or -1
    const size_t m_rowBytes;
    std::vector<uint8_t> m_bytes;
    std::vector<int> m_held;  // the picture row cached in each slot
    std::vector<const uint8_t*> m_rows;
};

// Unpremultiplies a filtered row, or restores its original alpha, as window.alpha requires.
void tvkFinishAlpha(const TVK_BITMAP& from, int y, const Area& area, const FilterWindow& window,
                    uint8_t* row);

// Argument check for filters with a caller-supplied window size.
inline short tvkCheckWindow(const TVK_BITMAP& picture, int size, int smallest = 2, int largest = 15)
{
    return picture.Type == tvkTypeBit          ? tvkNeverSuitable
           : size < smallest || size > largest ? tvkUnsuitable
                                               : tvkOk;
}

typedef std::function<void(const uint8_t* const rows[], int step, uint8_t* out, int count)> RowFilter;
short tvkWindowFilter(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const FilterWindow& window,
                      const RowFilter& filter);
