// A fast transform between two RGB profiles that consist of three curves and a matrix, as those of cameras,
// screens and editors do. It takes a fraction of the time that Little CMS needs.
#pragma once

#include <cstddef>
#include <memory>

// The layout of a row: the pixel stride, and the offsets of red, green and blue within a pixel.
struct RgbLayout {
    int step = 3;
    ptrdiff_t red = 0, green = 1, blue = 2;
};

class MatrixTransform {
public:
    // Takes open Little CMS profiles; null if one has no matrix. Their lookup tables and intents are ignored.
    static std::unique_ptr<MatrixTransform> create(void* from, void* to);

    void convert(unsigned char* row, int pixels, const RgbLayout& layout) const;

private:
    typedef float Light __attribute__((vector_size(16)));
    static const int white = 65535;

    Light m_shares[3][256];  // each input level's contribution to the linear output
    unsigned char m_levels[white + 1];
};
