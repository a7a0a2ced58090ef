// DNG files made in code, and loading them.
#pragma once

#include <array>
#include <functional>

#include "tests/formats/tifffile.h"

// 12-bit sensor values, `samples` per pixel.
struct Sensor {
    int width = 0, height = 0, samples = 1;
    std::vector<uint32_t> pattern;  // colours of a square of cells; empty without a mosaic
    std::vector<uint16_t> values;

    uint16_t at(int row, int index) const { return values[size_t(row) * width * samples + index]; }
};

extern const std::vector<uint32_t> bayerPattern, xtransPattern, fourColourPattern;

// A synthetic photograph: soft colours, edges in all directions, noise and a blown highlight.
Sensor photograph(int width, int height, const std::vector<uint32_t>& pattern = bayerPattern,
                  int samples = 1);

struct Dng {
    Sensor sensor;
    std::vector<Field> fields = {};  // extra fields for the sensor's directory
    int orientation = 1;
    Bytes preview = {};  // a JPEG file, or RGB pixels
    int previewWidth = 0, previewHeight = 0;
    std::vector<Bytes> jpegTiles = {};  // in place of the sensor's values
    int tileSide = 0;
    bool bigEndian = false;
    bool isLossy = false;  // the tiles are JPEG files of 8 bits

    // The sensor data come last in the file.
    Bytes file() const;
};

// The camera make and the date in every generated file.
const char dngMake[] = "Pinhole", dngDate[] = "2021:03:04 05:06:07";

struct RawLoad {
    typedef std::function<void(TVK_LOAD_PARAMS&)> Options;

    // With the program's default options, as a file named *.dng, unless the options say otherwise.
    explicit RawLoad(const Bytes& file, const Options& options = {});
    ~RawLoad() { tvkFileInformationFree(&info); }

    // Whether the load gave the full picture: not incomplete, and not a preview.
    bool isWhole() const
    {
        return result == tvkOk && !(info.PictureFlags & (tvkPictureIncomplete | tvkPicturePreview));
    }

    Picture picture;
    TVK_FILEINFO info;
    short result;
};

// The mean absolute difference per sample; 1000 if the sizes or types differ.
double meanDifference(const TVK_BITMAP& one, const TVK_BITMAP& other);
