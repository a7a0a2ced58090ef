// The tables of the specialist formats. A file here holds the cases of one family:
//     const SpecialCases cases("Family", samples, madeFiles);
// and gets the tests Family.Samples, .CutSamples, .MadeFiles, .CutMadeFiles and .Damage.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "libtvk/api/fileinfo.h"
#include "tests/support/bytes.h"
#include "tests/support/picture.h"

inline std::string zeros(size_t count)
{
    return std::string(count, '\0');
}
// A file of zeros with pieces at their offsets.
std::string placed(size_t size, const std::map<size_t, std::string>& pieces);
std::string repeated(const std::string& piece, int count);
std::string zlibPacked(const std::string& data);
// A file in a common format, for embedding in another: 16 x 16 pixels, red at the top left, blue elsewhere.
std::string commonFile(const char* format);
// The picture as this library saves it; empty on failure.
std::string written(const char* format, const TVK_BITMAP& picture);

// A folder of real files below "special", named after their format. NAME.png next to a file is its expected
// first picture, NAME.N.png picture N; files in "refused" must not load. A case for "folder/file" overrides
// the folder's case for that file.
struct Sample {
    Sample(const char* path, int tolerance = 4) : path(path), tolerance(tolerance) {}

    Sample& readBy(const char* name) { return format = name, *this; }  // when it is not the folder's name
    Sample& marked(uint32_t pictureFlags) { return flags = pictureFlags, *this; }
    Sample& meanBelow(double difference) { return mean = difference, *this; }  // in place of the tolerance
    Sample& withOddPixels(int count) { return oddPixels = count, *this; }
    Sample& withMoreRows(int count) { return moreRows = count, *this; }
    // Alpha is compared if the expected picture has it. Use this if it only marks what its decoder left out.
    Sample& ignoringAlpha() { return comparesAlpha = false, *this; }

    std::string path;
    int tolerance;
    std::string format;
    uint32_t flags = 0;  // exactly these of the keepingFlags must be set
    double mean = 0;
    int oddPixels = 0, moreRows = 0;
    bool comparesAlpha = true;
};

struct Spot {
    int x, y;
    uint32_t colour;  // 0xRRGGBB
    int alpha = 255;
};

// A small generated file, asymmetric so that flips, inversion and swapped colours show. It is loaded under
// its name and must be detected as its own format.
struct MadeFile {
    MadeFile(const char* format, const char* name, std::string content, int width, int height,
             std::vector<Spot> spots);

    MadeFile& marked(uint32_t pictureFlags) { return flags = pictureFlags, *this; }
    MadeFile& within(int difference) { return tolerance = difference, *this; }
    MadeFile& picture(int wanted, int of) { return page = wanted, pages = of, *this; }
    MadeFile& beside(const char* name, const std::string& content)
    {
        return sideFiles[name] = content, *this;
    }

    std::string format, name, content;
    int width, height;
    std::vector<Spot> spots;
    uint32_t flags = 0;
    int tolerance = 0;
    int page = 0, pages = 1;
    std::map<std::string, std::string> sideFiles;
};

// A case whose expected picture is that of commonFile.
MadeFile wrapping(const char* format, const char* name, const std::string& content);

struct SpecialCases {
    // The functions are called when a test runs, after the library is initialised. Either may be null.
    SpecialCases(const char* family, std::vector<Sample> (*samples)(), std::vector<MadeFile> (*madeFiles)());
};
