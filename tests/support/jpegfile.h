// JPEG files, of one colour or of given samples, made by libjpeg without the library under test.
#pragma once

#include <string>
#include <vector>

struct JpegMarker {
    int code;
    std::string content;
};

struct JpegFile {
    int width = 8, height = 8;
    int level = 128;  // of every sample
    int channels = 3;
    std::vector<JpegMarker> markers = {};
    int across = 1, down = 1;  // sampling of the first component
    bool progressive = false;
    int quality = 75;
    int densityUnit = 0, density = 1;
    std::string samples = {};  // of all rows, in place of `level`
};

std::string makeJpeg(const JpegFile& file);
