// Chinon's ES-1000 and Kodak's DC25, which store the bytes of a CCD with filters of complementary colours.
#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "libtvk/core/module.h"

namespace {

// Picture cells run from margin_left up to, but not including, right(), and from margin_top up to
// bottom(). The top and bottom margins must be at least 1, because DC_interpolate_horizontally
// also works on the row before margin_top and on the row at bottom(). wideCcd leaves 512 - 2 - 10
// = 500 columns and 243 - 1 - 1 = 241 rows.
struct Geometry {
    int ccd_columns, ccd_rows, margin_left, margin_right, margin_top, margin_bottom;

    int right() const { return ccd_columns - margin_right; }
    int bottom() const { return ccd_rows - margin_bottom; }
};

const Geometry wideCcd = {512, 243, 2, 10, 1, 1}, narrowCcd = {256, 243, 2, 8, 1, 1};
// A byte reaches at most 255 * 64 = 16320, which leaves room for estimates up to the cap of 32767.
const int scale = 64;  // from bytes to levels

typedef std::array<int, 3> Colour;

// 0 if the whole is 0.
double ratio(double part, double whole)
{
    return whole > 0 ? part / whole : 0;
}

int toLevel(double value)
{
    return int(std::min(value + 0.5, 32767.0));
}

// For each cell, the level that the filter of its neighbours in the row would give there.
std::vector<int> DC_set_initial_interpolation(const uint8_t* ccd, const Geometry& g)
{
    std::vector<int> other(size_t(g.ccd_columns) * g.ccd_rows);
    for (int row = 0; row < g.ccd_rows; ++row) {
        const int first = row * g.ccd_columns + g.margin_left, last = row * g.ccd_columns + g.right() - 1;
        // At either end of the row, the one neighbour inside the picture counts twice.
        for (int i = first; i <= last; ++i)
            other[i] = (ccd[i > first ? i - 1 : i + 1] + ccd[i < last ? i + 1 : i - 1]) * scale / 2;
    }
    return other;
}

// Brightness changes faster than colour: each estimate takes the ratio of the filters from its neighbours.
void DC_interpolate_horizontally(const uint8_t* ccd, std::vector<int>& other, const Geometry& g)
{
    for (int row = g.margin_top - 1; row <= g.bottom(); ++row) {
        const int start = row * g.ccd_columns;
        // Each pass writes every second cell and reads estimates only from the cells between, so
        // updating in place is independent of the direction. The first and last columns keep their
        // initial estimates. For a byte of 100 between two bytes of 50 whose other level is 6400,
        // each ratio is 1/128, and 100 * 2/128 * 64 * 64 / 2 gives 3200, which is 50 * 64.
        for (int pass = 0; pass < 6; ++pass)
            for (int i = start + g.margin_left + 1 + pass % 2; i < start + g.right() - 1; i += 2)
                other[i] =
                    toLevel(ccd[i] * (ratio(ccd[i + 1], other[i + 1]) + ratio(ccd[i - 1], other[i - 1])) *
                            scale * scale / 2);
    }
}

// From the levels of three filters: the cell's own, that beside it and that above and below it.
Colour separate(int own, int beside, int vertical, bool oddRow, bool oddColumn)
{
    // Solves own = 2 * first + green + second, beside = 2 * green + second and vertical = first +
    // 2 * green, where first is red in odd rows and blue in even ones. Levels of 700, 700 and 500
    // in an odd row give red 500 / 5 = 100, green 400 / 2 = 200 and blue 700 - 400 = 300.
    if (oddRow == oddColumn) {
        const int first = (vertical - 2 * (beside - own)) / 5, green = (vertical - first) / 2,
                  second = beside - 2 * green;
        return oddRow ? Colour{first, green, second} : Colour{second, green, first};
    }
    // Here own = 2 * green + second, beside = 2 * first + green + second and vertical = first +
    // green + 2 * second. Levels that do not fit these equations can give negative results, which
    // the caller clamps.
    const int first = (3 * beside - own - vertical) / 5;
    const int green = oddRow ? own + 2 * first - beside : (own + beside - vertical - first) / 2;
    return oddRow ? Colour{first, green, own - 2 * green} : Colour{own - 2 * green, green, first};
}

// The pixels of the picture, row by row.
std::vector<Colour> DC_interpolate_vertically(const uint8_t* ccd, const std::vector<int>& other,
                                              const Geometry& g)
{
    // In this model a cell's two levels add up to 2 red + 3 green + 2 blue in every row, so a
    // filter's share of that sum can be carried over from the rows above and below even where the
    // brightness differs.
    const auto shareAt = [&](int i) { return ratio(scale * ccd[i], scale * ccd[i] + other[i]); };
    std::vector<Colour> pixels;
    for (int row = g.margin_top; row < g.bottom(); ++row) {
        // The first and last picture rows use their one neighbour inside the picture twice.
        const int up = row == g.margin_top ? g.ccd_columns : -g.ccd_columns;
        const int down = row == g.bottom() - 1 ? -g.ccd_columns : g.ccd_columns;
        for (int col = g.margin_left; col < g.right(); ++col) {
            const int i = row * g.ccd_columns + col, own = scale * ccd[i];
            const int vertical = int((own + other[i]) * (shareAt(i + down) + shareAt(i + up)) / 2 + 0.5);
            // The parity is that of the CCD's rows and columns, not the picture's, so changing a
            // margin does not shift the filter pattern.
            pixels.push_back(separate(own, other[i], vertical, row & 1, col & 1));
            // DC_determine_limits uses levels as indices, so no negative one may get through.
            for (int& level : pixels.back())
                level = std::clamp(level, 0, 32767);
        }
    }
    return pixels;
}

// Raises the saturation by 50%, keeping the intensity.
void DC_adjust_color_and_saturation(std::vector<Colour>& pixels)
{
    for (Colour& pixel : pixels) {
        double rgb[3] = {0.64 * pixel[0], 0.58 * pixel[1], double(pixel[2])};
        const auto intensity = [&] { return 0.476 * rgb[0] + 0.299 * rgb[1] + 0.175 * rgb[2]; };
        const double before = intensity(), least = std::min({rgb[0], rgb[1], rgb[2]});
        const int larger = rgb[0] > rgb[1] ? 0 : 1, largest = rgb[larger] > rgb[2] ? larger : 2;
        // The least component stays, the largest goes to 1.5 times its distance from it and the
        // middle one to about 1.22 times. So 100, 200, 300 become 100, 222, 400, and the factor
        // 159.9 / 184.1 then restores the intensity, giving 87, 193, 347.
        for (int c = 0; c < 3; ++c)
            rgb[c] = least + (c == largest ? 1.5 : sqrt(1.5)) * (rgb[c] - least);
        const double factor = ratio(before, intensity());
        for (int c = 0; c < 3; ++c)
            pixel[c] = toLevel(rgb[c] * factor);
    }
}

struct Limits {
    int low, high;
};

// The levels that clip 3% of the pixels at each end.
Limits DC_determine_limits(const std::vector<Colour>& pixels)
{
    const int top = 4096;
    // Starts at 1 so that a black picture does not cause a division by 0.
    int brightest = 1;
    for (const Colour& pixel : pixels)
        brightest = std::max({brightest, pixel[0], pixel[1], pixel[2]});
    std::vector<size_t> lows(top + 1), highs(top + 1);
    for (const Colour& pixel : pixels) {
        ++lows[std::min({pixel[0], pixel[1], pixel[2]}) * top / brightest];
        ++highs[std::max({pixel[0], pixel[1], pixel[2]}) * top / brightest];
    }
    const size_t beyond = 3 * pixels.size() / 100;
    int low = 0, high = top;
    // Stops one bin above the one where the count of the darkest components reaches the 3%; the
    // loop for high stops one below its own. For 120500 pixels, 3% is 3615.
    for (size_t count = 0; low <= top && count < beyond; ++low)
        count += lows[low];
    for (size_t count = 0; high >= 0 && count < beyond; --high)
        count += highs[high];
    const Limits limits = {(brightest * low + top / 2) / top, (brightest * high + top / 2) / top};
    return limits.low < limits.high ? limits : Limits{0, brightest};  // a flat frame has no range to spread
}

std::vector<uint8_t> DC_make_gamma_table(int size)
{
    std::vector<uint8_t> table(size);
    for (int i = 0; i < size; ++i)
        table[i] = uint8_t(std::min(255.0, sqrt(i * 65536.0 / size) + 0.5));
    return table;
}

uint8_t DC_lookup_gamma_table(int level, Limits limits, const std::vector<uint8_t>& table)
{
    return level <= limits.low ? 0 : level < limits.high ? table[level - limits.low] : 255;
}

short loadCcd(_tvk_iostream_* stream, _ld_fileio* context, int offset, const Geometry& g,
              const char* description)
{
    _ld_info info;
    LoadInfoInit(&info);
    info.Width = g.right() - g.margin_left;
    info.Height = g.bottom() - g.margin_top;
    info.BitsPerPlane = 24;
    tvkSetText(info.Description, description);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    RowFeeder rows(context, info);
    rewind(stream->File);
    ByteReader in(stream);
    const uint8_t* const ccd = in.at(size_t(offset)).take(size_t(g.ccd_columns) * g.ccd_rows);
    if (!ccd)
        return tvkReadError;
    std::vector<int> other = DC_set_initial_interpolation(ccd, g);
    DC_interpolate_horizontally(ccd, other, g);
    std::vector<Colour> pixels = DC_interpolate_vertically(ccd, other, g);
    DC_adjust_color_and_saturation(pixels);
    const Limits limits = DC_determine_limits(pixels);
    const std::vector<uint8_t> table = DC_make_gamma_table(limits.high - limits.low);
    for (auto pixel = pixels.begin(); pixel != pixels.end() && !rows.done(); ++pixel)
        for (const int level : *pixel)
            rows.fill(DC_lookup_gamma_table(level, limits, table), 1);
    return rows.result();
}

short LoadCmt(_tvk_iostream_* stream, _ld_fileio* context)
{
    if (stream->Size != 125056)
        return tvkNotRecognised;
    return loadCcd(stream, context, 640, wideCcd, "Chinon ES-1000 Digital Camera");
}

short LoadK25(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Each size is an offset plus a whole CCD: 15936 + 512 * 243 = 140352 and 15680 + 256 * 243 =
    // 77888. The stated width only selects the geometry: the pictures come out 500 or 246 columns
    // wide.
    if (stream->Size != 140352 && stream->Size != 77888)
        return tvkNotRecognised;
    const int statedWidth = ByteReader(stream, 552).at(550).be16();
    if (statedWidth != 493 && statedWidth != 320)
        return tvkNotRecognised;
    const bool isWide = statedWidth == 493;
    return loadCcd(stream, context, isWide ? 15936 : 15680, isWide ? wideCcd : narrowCcd,
                   "Kodak DC25 Camera");
}

}  // namespace

extern const FormatRows ccdCameraFormats = {
    formatRow("cmt", "Chinon ES-1000 digital camera", "cmt")
        .signature("COME")
        .reads(LoadCmt)
        .byContent()
        .marks(tvkPictureFiner),
    formatRow("k25", "Kodak DC25 Camera", "k25")
        .signature("MM")
        .reads(LoadK25)
        .byContent()
        .marks(tvkPictureFiner),
};
