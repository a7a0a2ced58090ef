/*
 * Turns logarithmic luminance and chroma codes into 8-bit grey or RGB pixels. The 16-bit and
 * 32-bit forms unpack the byte planes of a row, join them into one value for each pixel and pass
 * it to a small function, while the 24-bit form reads three plain bytes for each pixel. Colours
 * end in putColour, and levelOf makes the final bytes for grey and colour alike. A row that the
 * data don't complete is not counted.
 */
#include "libtvk/formats/tiff/codecs/logluv.h"

#include <algorithm>
#include <cmath>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/module.h"

namespace {

// ---- Colours ----

// The (u, v) grid of all visible colours, whose cells the 14-bit chroma code numbers row by row: each row's
// first u and its number of cells.
const struct GridRow {
    double u;
    int cells;
} grid[] = {
    {0.247663, 4},   {0.243779, 6},   {0.241684, 7},   {0.237874, 9},   {0.235906, 10},  {0.232153, 12},
    {0.228352, 14},  {0.226259, 15},  {0.222371, 17},  {0.220410, 18},  {0.214710, 21},  {0.212714, 22},
    {0.210721, 23},  {0.204976, 26},  {0.202986, 27},  {0.199245, 29},  {0.195525, 31},  {0.193560, 32},
    {0.189878, 34},  {0.186216, 36},  {0.186216, 36},  {0.182592, 38},  {0.179003, 40},  {0.175466, 42},
    {0.172001, 44},  {0.172001, 44},  {0.168612, 46},  {0.168612, 46},  {0.163575, 49},  {0.158642, 52},
    {0.158642, 52},  {0.158642, 52},  {0.153815, 55},  {0.153815, 55},  {0.149097, 58},  {0.149097, 58},
    {0.142746, 62},  {0.142746, 62},  {0.142746, 62},  {0.138270, 65},  {0.138270, 65},  {0.138270, 65},
    {0.132166, 69},  {0.132166, 69},  {0.126204, 73},  {0.126204, 73},  {0.126204, 73},  {0.120381, 77},
    {0.120381, 77},  {0.120381, 77},  {0.120381, 77},  {0.112962, 82},  {0.112962, 82},  {0.112962, 82},
    {0.107450, 86},  {0.107450, 86},  {0.107450, 86},  {0.107450, 86},  {0.100343, 91},  {0.100343, 91},
    {0.100343, 91},  {0.095126, 95},  {0.095126, 95},  {0.095126, 95},  {0.095126, 95},  {0.088276, 100},
    {0.088276, 100}, {0.088276, 100}, {0.088276, 100}, {0.081523, 105}, {0.081523, 105}, {0.081523, 105},
    {0.081523, 105}, {0.074861, 110}, {0.074861, 110}, {0.074861, 110}, {0.074861, 110}, {0.068290, 115},
    {0.068290, 115}, {0.068290, 115}, {0.068290, 115}, {0.063573, 119}, {0.063573, 119}, {0.063573, 119},
    {0.063573, 119}, {0.057219, 124}, {0.057219, 124}, {0.057219, 124}, {0.057219, 124}, {0.050985, 129},
    {0.050985, 129}, {0.050985, 129}, {0.050985, 129}, {0.050985, 129}, {0.044859, 134}, {0.044859, 134},
    {0.044859, 134}, {0.044859, 134}, {0.040571, 138}, {0.040571, 138}, {0.040571, 138}, {0.040571, 138},
    {0.036339, 142}, {0.036339, 142}, {0.036339, 142}, {0.036339, 142}, {0.032139, 146}, {0.032139, 146},
    {0.032139, 146}, {0.032139, 146}, {0.027947, 150}, {0.027947, 150}, {0.027947, 150}, {0.023739, 154},
    {0.023739, 154}, {0.023739, 154}, {0.023739, 154}, {0.019504, 158}, {0.019504, 158}, {0.019504, 158},
    {0.016976, 161}, {0.016976, 161}, {0.016976, 161}, {0.016976, 161}, {0.012639, 165}, {0.012639, 165},
    {0.012639, 165}, {0.009991, 168}, {0.009991, 168}, {0.009991, 168}, {0.009016, 170}, {0.009016, 170},
    {0.009016, 170}, {0.006217, 173}, {0.006217, 173}, {0.005097, 175}, {0.005097, 175}, {0.005097, 175},
    {0.003909, 177}, {0.003909, 177}, {0.002340, 177}, {0.002389, 170}, {0.001068, 164}, {0.001653, 157},
    {0.000717, 150}, {0.001614, 143}, {0.000270, 136}, {0.000484, 129}, {0.001103, 123}, {0.001242, 115},
    {0.001188, 109}, {0.001011, 103}, {0.000709, 97},  {0.000301, 89},  {0.002416, 82},  {0.003251, 76},
    {0.003246, 69},  {0.004141, 62},  {0.005963, 55},  {0.008839, 47},  {0.010490, 40},  {0.016994, 31},
    {0.023659, 21},
};
const int gridCells = 16289;
const double cellSize = 0.0035, firstV = 0.01694;
// The colour for codes from gridCells up to 16383, which fit in 14 bits but name no cell.
const double neutralU = 0.210526316, neutralV = 0.473684211;

// The first code of each row.
struct GridStarts {
    // Running totals of the cells: the rows of 4, 6 and 7 cells start at 0, 4 and 10, and the next
    // one at 17. They must rise steadily for the binary search in LogLuv24Decode.
    GridStarts()
    {
        int code = 0;
        for (const GridRow& row : grid) {
            starts.push_back(code);
            code += row.cells;
        }
    }
    std::vector<int> starts;
};

// The square root serves as the gamma curve, so a light of 0.25 gives 128. Negative light, which
// both LogL codes and colours outside the RGB range can produce, becomes 0, and anything from 1 up
// becomes 255.
unsigned char levelOf(double light)
{
    return (unsigned char)(light <= 0 ? 0 : light >= 1 ? 255 : int(256 * std::sqrt(light)));
}

// Decodes a LogL value: a sign bit and 15 bits of logarithm.
double luminanceOf(int code)
{
    // There are 256 steps to each doubling of light, and the half takes the middle of a step. Code
    // 0x3E00 is 15872, whose exponent is about -2, so the light is about 0.25. A size of 0 means
    // true black, not the smallest power.
    const int size = code & 0x7FFF;
    const double light = size ? std::exp2((size + 0.5) / 256 - 64) : 0;
    return code & 0x8000 ? -light : light;
}

void putColour(double light, double u, double v, unsigned char* pixel)
{
    // Goes from (u, v) to (x, y), then to X and Z with light as Y. Callers pass cell centres or
    // the neutral colour, so v is above 0 and y can be a divisor; v also stays below 0.63, which
    // keeps the first divisor positive. The neutral colour gives x = y = 1/3, hence X = Z = light,
    // and each row of factors below adds up to 1: a pure grey.
    const double scale = 1 / (6 * u - 16 * v + 12), x = 9 * u * scale, y = 4 * v * scale;
    const double X = x / y * light, Z = (1 - x - y) / y * light;
    pixel[0] = levelOf(2.690 * X - 1.276 * light - 0.414 * Z);
    pixel[1] = levelOf(-1.022 * X + 1.978 * light + 0.044 * Z);
    pixel[2] = levelOf(0.061 * X - 0.224 * light + 1.163 * Z);
}

// ---- Rows ----

// Reads one run-length coded plane, which has one byte for each pixel. False when the data end early.
bool readPlane(ByteReader& in, unsigned char* plane, int pixels)
{
    for (int x = 0; x < pixels;) {
        if (in.left() == 0)
            return false;
        const int head = in.u8(), room = pixels - x;
        // A head of 128 or more repeats the next byte 2 to 129 times; a smaller one announces that
        // many literal bytes. Both are clamped to the row, so plane is never overrun.
        if (head >= 128) {
            const int length = std::min(head - 126, room);
            memset(plane + x, in.u8(), size_t(length));
            x += length;
        } else {
            const int length = std::min(head, room);
            in.copy(plane + x, size_t(length));
            // Literal bytes beyond the row are passed over, so that the next plane starts at its
            // own head byte.
            in.skip(size_t(head - length));
            x += length;
        }
    }
    // Literals can begin inside the data and end past them, which the check at the top of the loop
    // doesn't see.
    return !in.cut();
}

// Each row is stored as `planes` byte planes, the most significant first. `put` gets each pixel's value and
// its destination.
template <class Put>
size_t decodePlanes(const TiffCoded& coded, const TiffRoom& room, int planes, int channels, const Put& put)
{
    ByteReader in(coded.data, coded.size);
    const PixelBlock bytes(tvkPixelsAllock(int64_t(room.pixels) * planes));
    if (!bytes)
        return 0;
    for (size_t done = 0; done < room.size; done += room.rowBytes) {
        // All planes of a row must be complete before its first pixel is put, so a broken row
        // leaves the room untouched.
        for (int plane = 0; plane < planes; ++plane)
            if (!readPlane(in, &bytes[size_t(plane) * size_t(room.pixels)], room.pixels))
                return done;
        for (int x = 0; x < room.pixels; ++x) {
            uint32_t value = 0;
            for (int plane = 0; plane < planes; ++plane)
                value = value << 8 | bytes[size_t(plane) * size_t(room.pixels) + size_t(x)];
            put(value, room.data + done + ptrdiff_t(x) * channels);
        }
    }
    return room.size;
}

}  // namespace

size_t LogL16Decode(const TiffCoded& coded, const TiffRoom& room)
{
    return decodePlanes(coded, room, 2, 1, [](uint32_t value, unsigned char* pixel) {
        *pixel = levelOf(luminanceOf(int(value)));
    });
}

size_t LogLuv32Decode(const TiffCoded& coded, const TiffRoom& room)
{
    return decodePlanes(coded, room, 4, 3, [](uint32_t value, unsigned char* pixel) {
        const double steps = 410;
        // The upper 16 bits are a LogL value, followed by a byte each for u and v. Adding a half
        // takes the middle of the step: byte 86 gives u = 86.5 / 410, about 0.211.
        putColour(luminanceOf(int(value >> 16)), ((value >> 8 & 255) + 0.5) / steps,
                  ((value & 255) + 0.5) / steps, pixel);
    });
}

size_t LogLuv24Decode(const TiffCoded& coded, const TiffRoom& room)
{
    static const GridStarts codes;
    ByteReader in(coded.data, coded.size);
    size_t done = 0;
    // Checking for a whole row up front means that the reads inside the loop can't run out.
    for (; done < room.size && in.left() >= size_t(room.pixels) * 3; done += room.rowBytes)
        for (int x = 0; x < room.pixels; ++x) {
            // The two reads happen in this order because each declarator is complete before the
            // next begins. The 24 bits are 10 of luminance and then 14 of chroma.
            const int high = in.be16(), value = high << 8 | in.u8();
            const int size = value >> 14, code = value & 0x3FFF;
            double u = neutralU, v = neutralV;
            if (code < gridCells) {
                // Finds the first row that starts beyond the code; the row before it holds the
                // cell. Code 12 lies between the starts 10 and 17, so it is cell 2 of row 2, with
                // u = 0.241684 + 2.5 * 0.0035 and v = 0.01694 + 2.5 * 0.0035.
                const auto next = std::upper_bound(codes.starts.begin(), codes.starts.end(), code);
                const auto row = next - codes.starts.begin() - 1;
                u = grid[row].u + (code - codes.starts[size_t(row)] + 0.5) * cellSize;
                v = firstV + (double(row) + 0.5) * cellSize;
            }
            // Here a doubling takes 64 steps, so a size of 768 gives a light just above 1, and 0
            // again means black.
            putColour(size ? std::exp2((size + 0.5) / 64 - 12) : 0, u, v,
                      room.data + done + ptrdiff_t(x) * 3);
        }
    return done;
}
