// Rectangles and regions in a picture's coordinates.
#pragma once

#include <vector>

#include "libtvk/core/io/bytereader.h"

struct PictBox {
    double left = 0, top = 0, right = 0, bottom = 0;

    double width() const { return right - left; }
    double height() const { return bottom - top; }
    bool isEmpty() const { return width() <= 0 || height() <= 0; }
    bool covers(const PictBox& other) const
    {
        return left <= other.left && top <= other.top && right >= other.right && bottom >= other.bottom;
    }
};

PictBox tvkReadPictBox(ByteReader& in);

// An area that a bitmap is clipped to. The reader's data must outlive it.
struct PictRegion {
    PictRegion() = default;  // without limits
    explicit PictRegion(ByteReader& in);

    bool isRectangle() const { return outlineSize == 0; }
    bool covers(const PictBox& other) const { return !isLimited || (isRectangle() && box.covers(other)); }

    bool isLimited = false;
    PictBox box;
    const uint8_t* outline = nullptr;
    size_t outlineSize = 0;
};

class PictOutline {
public:
    explicit PictOutline(const PictRegion& region);

    bool contains(double x, double y) const;

private:
    struct Line {
        int y;
        std::vector<int> edges;  // in order; the area begins and ends there in turn
    };

    const PictRegion& m_region;
    std::vector<Line> m_lines;  // each holds for the rows down to the next
};
