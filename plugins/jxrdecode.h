// What the program "jxrdecode" writes to its output: this record, the texts, then the rows without gaps. It
// finds the JPEG XR file open as tvkPictureHandle; its argument is the page.
#pragma once

#include <cstddef>

struct JxrPicture {
    enum Pixels : unsigned { Bits, Grey, Rgb, Rgba, PremultipliedBgra };

    bool readable;  // else no rows follow
    bool complete;  // else the file ends before the picture does, and jxrlib makes up the rest
    bool finer;     // the file has inks, or samples of more than 8 bits
    int width, height, xdpi, ydpi, pages;
    Pixels pixels;
    size_t textSize;  // of pairs of key and text, each closed by a zero

    int pixelBits() const
    {
        static const int bits[] = {1, 8, 24, 32, 32};
        return bits[pixels];
    }
    size_t rowBytes() const { return (size_t(width) * size_t(pixelBits()) + 7) / 8; }
};
