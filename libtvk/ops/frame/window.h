// What the filters have in common that make each byte of a pixel from the bytes around it:
//
//     return tvkWindowFilter(from, to, rect, {3}, [&](const uint8_t* const rows[], int step, uint8_t* out,
//     int count) {
//         for (int i = 0; i < count; ++i)
//             out[i] = ... rows[1][i + step] is the byte itself, rows[0][i] that of the pixel up to the left
//             ...
//     });
//
// Beyond its edges a picture goes on as it ends there. Pictures whose bytes are no colours are converted
// first: palettes, greys of few levels and whatever has more than 8 bits.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "libtvk/ops/frame/frame.h"

struct FilterWindow {
    enum Alpha {
        Counts,  // transparent pixels do not lend their colour to others, and alpha is filtered too
        Stays,   // each pixel's own; with it the black of CMYK
        IsByte,  // like any other, for factors that make no average
    };

    int size;  // rows and columns; an even window reaches further up and left
    Alpha alpha = Counts;
};

// Rows of a picture as they are seen from top to bottom, with pixels beyond both ends.
class WindowRows {
public:
    WindowRows(const TVK_BITMAP& picture, const FilterWindow& window);
    // Those around a stored row, from the given column on.
    const uint8_t* const* around(int y, int x);

private:
    uint8_t* load(int y);

    const TVK_BITMAP& m_picture;
    const int m_size, m_before;  // m_before: how far it reaches up and left
    const int m_weightedBy;      // the byte of alpha, or -1
    const size_t m_rowBytes;
    std::vector<uint8_t> m_bytes;
    std::vector<int> m_held;  // the picture's row in each place
    std::vector<const uint8_t*> m_rows;
};

// Completes a row that was filtered.
void tvkFinishAlpha(const TVK_BITMAP& from, int y, const Area& area, const FilterWindow& window,
                    uint8_t* row);

// The refusals of a filter whose caller gives the size of the window.
inline short tvkCheckWindow(const TVK_BITMAP& picture, int size, int smallest = 2, int largest = 15)
{
    return picture.Type == tvkTypeBit          ? tvkNeverSuitable
           : size < smallest || size > largest ? tvkUnsuitable
                                               : tvkOk;
}

typedef std::function<void(const uint8_t* const rows[], int step, uint8_t* out, int count)> RowFilter;
short tvkWindowFilter(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const FilterWindow& window,
                      const RowFilter& filter);
