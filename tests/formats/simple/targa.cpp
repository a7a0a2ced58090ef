/*
 * Builds small TGA files byte by byte and lists them with the pixels they must show, beside
 * pictures that are to be written and read back. The helper file() makes header and body, and the
 * two map helpers patch its result, so they rely on the fixed places of the header.
 */
#include "tests/formats/cases.h"

namespace {

void coded(TVK_SAVE_PARAMS& params)
{
    params.Compression = 1;
}
void bottomUp(TVK_SAVE_PARAMS& params)
{
    params.TgaBottomUp = 1;
}

// Types: 1 with a map of colours, 2 colours, 3 grey; 8 more with runs.
std::string file(int type, int width, int height, int depth, int descriptor, const std::string& rest)
{
    // The header has 18 bytes: 3, then 9 zeros for map and origin, then sides, depth and
    // descriptor. That is why the map helpers insert their colours at offset 18.
    return bytes({0, 0, type}) + std::string(9, '\0') + le16(width) + le16(height) +
           bytes({depth, descriptor}) + rest;
}

// Colours 2 and 3 of 15 bits: red and blue.
std::string withMap(std::string file)
{
    // Bytes 1 to 7 now say: a map, type 1, first index 2, two colours, 15 bits each. Pixel value 2
    // is thus the first colour.
    file.replace(1, 7, bytes({1, 1, 2, 0, 2, 0, 15}));
    return file.insert(18, le16(0x7C00) + le16(0x1F));
}

// The same with their alpha: red is opaque, blue is not.
std::string withAlphaMap(std::string file)
{
    file.replace(1, 7, bytes({1, 1, 2, 0, 2, 0, 32}));
    return file.insert(18, bytes({0, 0, 255, 255, 255, 0, 0, 0}));
}

const Colour red = {255, 0, 0, 255}, blue = {0, 0, 255, 255};

// In the run over two rows, 0x82 repeats one pixel 0x82 - 0x7F = 3 times, and 0 announces a single
// pixel. In the map of greys, 9 and 200 are the map itself, so pixels 1 and 0 show 200 and 9.
const CaseRows rows(
    {
        {"tga", tvkTypeBit, 3, 2, 0, {}, 256, tvkTypeGrey},
        {"tga", tvkTypeGrey},
        {"tga", tvkTypePalette},
        {"tga", tvkTypeRgb, 1, 1},
        {"tga", tvkTypeRgba, 47, 33, 0, bottomUp},
        {"tga", tvkTypeGrey, 300, 2, 0, coded},
        {"tga", tvkTypePalette, 47, 33, 0, coded, 5},
        {"tga", tvkTypeRgb, 47, 33, 0, coded},
        {"tga", tvkTypeRgba, 47, 33, 0, coded},
    },
    {
        {"tga",
         "grey with alpha, from right to left",
         file(3, 2, 1, 16, 0x30, bytes({9, 0, 200, 255})),
         tvkTypeRgba,
         2,
         1,
         {{200, 200, 200, 255}, {9, 9, 9, 0}}},
        {"tga",
         "colours counted from 2",
         withMap(file(1, 2, 1, 8, 0, bytes({3, 2}))),
         tvkTypePalette,
         2,
         1,
         {blue, red}},
        {"tga",
         "a map of greys",
         file(1, 2, 1, 8, 0, bytes({9, 200, 1, 0})).replace(1, 7, bytes({1, 1, 0, 0, 2, 0, 8})),
         tvkTypePalette,
         2,
         1,
         {{200, 200, 200, 255}, {9, 9, 9, 255}}},
        {"tga",
         "a transparent colour",
         withAlphaMap(file(1, 2, 1, 8, 0, bytes({3, 2}))),
         tvkTypePalette,
         2,
         1,
         {{0, 0, 255, 0}, red}},
        {"tga",
         "colours that the header denies",
         withMap(file(1, 2, 1, 8, 0, bytes({3, 2}))).replace(1, 1, 1, '\0'),
         tvkTypePalette,
         2,
         1,
         {blue, red}},
        {"tga",
         "a run over two rows",
         file(10, 2, 2, 24, 0x20, bytes({0x82, 0, 0, 255, 0, 255, 0, 0})),
         tvkTypeRgb,
         2,
         2,
         {red, red, red, blue}},
        {"tga", "unused alpha", file(2, 1, 1, 32, 0x20, bytes({0, 0, 255, 0})), tvkTypeRgba, 1, 1, {red}},
    });

}  // namespace
