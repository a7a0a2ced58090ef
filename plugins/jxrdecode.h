// The output of the program "jxrdecode": this record, the texts, then the rows without padding. The program
// inherits the open JPEG XR file as descriptor tvkPictureHandle; its argument is the page number.
#pragma once

#include <cstddef>

struct JxrPicture {
    enum Pixels : unsigned { Bits, Grey, Rgb, Rgba, PremultipliedBgra };

    bool readable;  // if false, no rows follow
    bool complete;  // if false, the file is truncated and jxrlib invents the rest
    bool finer;     // the file is CMYK, or has samples of more than 8 bits
    int width, height, xdpi, ydpi, pages;
    Pixels pixels;
    size_t textSize;  // bytes of the key and value pairs; each string ends with a zero

    int pixelBits() const
    {
        static const int bits[] = {1, 8, 24, 32, 32};
        return bits[pixels];
    }
    size_t rowBytes() const { return (size_t(width) * size_t(pixelBits()) + 7) / 8; }
};
