// The short way between two RGB profiles that are three curves and a matrix, as those of cameras, screens and
// editors are. It takes a fraction of the colour engine's time.
#pragma once

#include <cstddef>
#include <memory>

// Where the colours of a row lie: bytes from pixel to pixel, and from a pixel to its red, green and blue.
struct RgbLayout {
    int step = 3;
    ptrdiff_t red = 0, green = 1, blue = 2;
};

class MatrixTransform {
public:
    // Between open profiles of the colour engine; null when one has no matrix. Tables that a profile has
    // besides, and intents, are not looked at.
    static std::unique_ptr<MatrixTransform> create(void* from, void* to);

    void convert(unsigned char* row, int pixels, const RgbLayout& layout) const;

private:
    typedef float Light __attribute__((vector_size(16)));
    static const int white = 65535;

    Light m_shares[3][256];  // of each level of each channel in the output's red, green and blue light
    unsigned char m_levels[white + 1];
};
