// Rotation by three shears: rows, columns, then rows again. In each shear a pixel moves along one axis and
// passes a fraction of its value to the next pixel, which anti-aliases the edges.
//
// All three shears are done one strip of the result at a time, so that the intermediate data stay in the CPU
// cache.
#include "libtvk/ops/geometry/rotatebyshears.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstring>
#include <vector>

#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/frame.h"
#include "libtvk/ops/frame/premultiply.h"

namespace {

const int stripWidth = 512;

struct Shift {
    explicit Shift(double distance)
        : whole(int(std::floor(distance))), part(uint8_t(int((distance - std::floor(distance)) * 255 + 1)))
    {
    }

    int whole;
    uint8_t part;  // the fraction passed to the next pixel, in 256ths
};

struct Shears {
    Shears(int width, int height, double angle);

    Shift ofRow(int y) const { return Shift((y + 0.5 - (tangent >= 0 ? 0 : height)) * tangent); }
    Shift ofColumn(int x) const { return Shift((fixedColumn - x) * sine); }
    Shift ofNewRow(int y) const { return Shift(newRowsStart + y * tangent); }
    // The column of a shifted row that ends at the given column of the result.
    double columnFor(int newColumn, int row) const
    {
        return (newColumn - newRowsStart - (row + fixedColumn * sine) * tangent) / cosine;
    }

    double sine, cosine, tangent;
    int width, height;            // of the picture
    int shiftedWidth, newHeight;  // after the first shift, after the second
    int newWidth;
    int fixedColumn;  // the column that the vertical shear does not move
    double newRowsStart;
};

Shears::Shears(int width, int height, double angle) : width(width), height(height)
{
    const double radians = angle * 3.14159265358979323846 / 180;
    sine = std::sin(radians);
    cosine = std::cos(radians);
    tangent = std::tan(radians / 2);
    shiftedWidth = int(std::abs(tangent) * height) + width;
    newHeight = int(cosine * height + std::abs(sine) * width) + 1;
    newWidth = int(cosine * width + std::abs(sine) * height) + 1;
    fixedColumn = sine > 0 ? width - 1 : shiftedWidth - width;
    newRowsStart = -((width - 1) * sine + (sine >= 0 ? 0 : newHeight - 1)) * tangent;
}

// The amount a byte passes to the next pixel: a fraction of its difference from the background.
inline uint8_t give(uint8_t byte, uint8_t ground, uint8_t part)
{
    const uint8_t high = byte > ground ? byte : ground, low = byte < ground ? byte : ground;
    const uint8_t given = uint8_t(uint16_t(uint8_t(high - low) * part) >> 8);
    const uint8_t below = byte < ground ? 255 : 0;
    return uint8_t((given ^ below) - below);  // negative when below
}

TVK_FAST
void giveAll(const uint8_t* bytes, const uint8_t* ground, uint8_t part, uint8_t* given, int count)
{
    for (int i = 0; i < count; ++i)
        given[i] = give(bytes[i], ground[i], part);
}

TVK_FAST
void giveEach(const uint8_t* bytes, const uint8_t* ground, const uint8_t* parts, uint8_t* given, int count)
{
    for (int i = 0; i < count; ++i)
        given[i] = give(bytes[i], ground[i], parts[i]);
}

TVK_FAST
void exchange(const uint8_t* bytes, const uint8_t* given, const uint8_t* received, uint8_t* result, int count)
{
    for (int i = 0; i < count; ++i)
        result[i] = uint8_t(bytes[i] - given[i] + received[i]);
}

// The rows of a strip are too far apart in memory for the hardware prefetcher.
void fetchAhead(const TVK_BITMAP& picture, int y, int left, int width)
{
    if (y + 2 >= picture.Height)
        return;
    const uint8_t* const pixels = tvkRow(&picture, y + 2) + ptrdiff_t(left) * picture.BytePerPixel;
    for (int i = 0; i < width * picture.BytePerPixel; i += 64)
        __builtin_prefetch(pixels + i);
}

typedef std::vector<uint8_t> Bytes;

class Turn {
public:
    Turn(const TVK_BITMAP& from, const Shears& shears, const unsigned char* background);
    void drawStrip(TVK_BITMAP& result, int left, int width);

private:
    uint8_t* at(Bytes& pixels, int x) const { return pixels.data() + ptrdiff_t(x) * size; }
    void shiftRow(const uint8_t* pixels, uint8_t part, uint8_t* result, int count);
    void keepRow(int row, int left);
    void keepRowsFor(int newRow, int first, int end, int left);
    void gather(int newRow, int first, int left);

    const TVK_BITMAP& from;
    const Shears& shears;
    const int size;       // of a pixel
    const int keptWidth;  // pixels of a shifted row that a strip can need
    const unsigned char* const background;
    int alpha;     // index of the alpha byte, or -1
    Bytes ground;  // pixels of the background

    struct Run {
        int end;  // in bytes
        int down;
    };
    std::vector<Run> runs;   // of columns that are shifted by the same number of pixels
    std::vector<int> runOf;  // for each column
    Bytes columnParts;       // for each byte of the columns, with room for a strip on both sides

    Bytes kept;  // the latest rows after the first shift
    std::vector<ptrdiff_t> keptAt;
    int nextRow;

    Bytes row, given;                     // of the first and the last shift
    Bytes line, lineGiven, lineReceived;  // of the second
};

// A strip needs a pixel more on its left for each shift, and room for the next row to begin beside this one.
const int lineWidth = stripWidth + 3;

Turn::Turn(const TVK_BITMAP& from, const Shears& shears, const unsigned char* background)
    : from(from),
      shears(shears),
      size(from.BytePerPixel),
      keptWidth(int((stripWidth + 6) / shears.cosine) + 3),
      background(background),
      runOf(size_t(shears.shiftedWidth)),
      columnParts(size_t(shears.shiftedWidth + 2 * lineWidth) * size)
{
    for (int x = 0; x < shears.shiftedWidth; ++x) {
        const Shift shift = shears.ofColumn(x);
        if (runs.empty() || runs.back().down != shift.whole)
            runs.push_back({0, shift.whole});
        runs.back().end = (x + 1) * size;
        runOf[size_t(x)] = int(runs.size()) - 1;
        memset(at(columnParts, x + lineWidth), shift.part, size_t(size));
    }
    size_t rows = 1;
    while (rows < lineWidth * std::abs(shears.sine) + 2)
        rows *= 2;
    keptAt.resize(rows);
    kept.resize(rows * keptWidth * size + 16);
    for (Bytes* bytes : {&ground, &row, &given, &line, &lineGiven, &lineReceived})
        bytes->resize(size_t(keptWidth + 1) * size + 16);
    for (size_t i = 0; i < ground.size(); ++i)
        ground[i] = background[i % size];
    int red, green, blue;
    GetComponentIndex(&from, &red, &green, &blue, &alpha);
    if (alpha >= 0)
        tvkPremultiply(ground.data(), alpha, int(ground.size()) / size);
}

// Shifts pixels right by a fraction of a pixel. Also reads the pixel before the first.
void Turn::shiftRow(const uint8_t* pixels, uint8_t part, uint8_t* result, int count)
{
    giveAll(pixels - size, ground.data(), part, given.data(), (count + 1) * size);
    exchange(pixels, at(given, 1), given.data(), result, count * size);
}

// The first shear, for the columns that the strip needs. Rounding the shifts to whole pixels moves a column
// up to two pixels from its exact position.
void Turn::keepRow(int y, int left)
{
    const int first = int(std::floor(shears.columnFor(left - 3, y)));
    const size_t place = size_t(y) & (keptAt.size() - 1);
    uint8_t* const result = &kept[place * keptWidth * size];
    keptAt[place] = result - kept.data() - ptrdiff_t(first) * size;
    if (y < 0 || y >= from.Height) {
        memcpy(result, ground.data(), size_t(keptWidth) * size);
        return;
    }
    const Shift shift = shears.ofRow(y);
    fetchAhead(from, y, std::max(first - shift.whole, 0), keptWidth);
    const int oldFirst = first - shift.whole - 1, count = keptWidth + 1;
    const int start = std::clamp(-oldFirst, 0, count), end = std::clamp(from.Width - oldFirst, start, count);
    memcpy(row.data(), ground.data(), size_t(start) * size);
    memcpy(at(row, start), tvkRow(&from, y) + ptrdiff_t(oldFirst + start) * size, size_t(end - start) * size);
    memcpy(at(row, end), ground.data(), size_t(count - end) * size);
    if (alpha >= 0)
        tvkPremultiply(at(row, start), alpha, end - start);
    shiftRow(at(row, 1), shift.part, result, keptWidth);
}

void Turn::keepRowsFor(int newRow, int first, int end, int left)
{
    // The column shift is monotonic, so the two end columns determine the range of rows needed.
    const auto [least, most] =
        std::minmax(runs[size_t(runOf[size_t(first)])].down, runs[size_t(runOf[size_t(end - 1)])].down);
    nextRow = std::max(nextRow, newRow - most);
    for (; nextRow <= newRow - least; ++nextRow)
        keepRow(nextRow, left);
}

// A row of columns that have been shifted by whole pixels.
void Turn::gather(int newRow, int first, int left)
{
    const int start = std::clamp(-first, 0, lineWidth);
    const int end = std::clamp(shears.shiftedWidth - first, start, lineWidth);
    memcpy(line.data(), ground.data(), size_t(start) * size);
    if (start < end) {
        keepRowsFor(newRow, first + start, first + end, left);
        const int mask = int(keptAt.size()) - 1, offset = first * size, lineEnd = end * size;
        const Run* run = &runs[size_t(runOf[size_t(first + start)])];
        for (int i = start * size; i < lineEnd; ++run) {
            const int runEnd = std::min(run->end - offset, lineEnd);
            const uint8_t* const pixels = kept.data() + keptAt[size_t((newRow - run->down) & mask)] + offset;
            // Copies 16 bytes at a time; the next run overwrites the excess.
            for (int from = i; from < runEnd; from += 16)
                memcpy(&line[size_t(from)], pixels + from, 16);
            i = runEnd;
        }
    }
    memcpy(at(line, end), ground.data(), size_t(lineWidth - end) * size);
}

void Turn::drawStrip(TVK_BITMAP& result, int left, int width)
{
    nextRow = INT_MIN;
    int firstBefore = 0;
    for (int y = -1; y < result.Height; ++y) {
        const Shift shift = shears.ofNewRow(y);
        const int first = left - 2 - shift.whole;
        gather(y, first, left);
        std::swap(lineGiven, lineReceived);
        const int room = std::clamp(first + lineWidth, 0, shears.shiftedWidth + lineWidth);
        giveEach(line.data(), ground.data(), at(columnParts, room), lineGiven.data(), lineWidth * size);
        fetchAhead(result, y, left, width);
        if (y >= 0) {
            exchange(at(line, 1), at(lineGiven, 1), at(lineReceived, 1 + first - firstBefore), at(row, 0),
                     (width + 1) * size);
            uint8_t* const pixels = tvkRow(&result, y) + ptrdiff_t(left) * size;
            shiftRow(at(row, 1), shift.part, pixels, width);
            if (alpha >= 0)
                tvkUnpremultiply(pixels, alpha, width, background);
        }
        firstBefore = first;
    }
}

}  // namespace

short tvkRotateByShears(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle)
{
    const Shears shears(from->Width, from->Height, angle);
    OwnedBitmap result;
    if (!tvkAllockLike(&result, from, shears.newWidth, shears.newHeight))
        return tvkNoMemory;
    const short stop = tvkTry([&] {
        Turn turn(*from, shears, background);
        for (int left = 0; left < result.Width; left += stripWidth)
            turn.drawStrip(result, left, std::min(stripWidth, result.Width - left));
    });
    return stop ? stop : result.handOver(from, to);
}
