// Demosaicing of Fuji's 6 x 6 pattern. Its greens repeat every three cells: a solitary one, and a block of 2
// x 2 diagonally beside it; red and blue lie in pairs between the blocks.
//
// Candidates are interpolated in four directions, and refined into four more. A pixel is the mean of those
// that are smoothest around it.
#include <cfloat>

#include "libtvk/core/fast.h"
#include "libtvk/raw/develop/colourspace.h"

namespace {

const int green = 1;
const int side = 512;     // of a tile
// Results this near to a tile's edge lack neighbours and are not stored. Adjoining tiles overlap
// by twice this, so that one goes on where the other stops.
const int margin = 8;     // of a tile, and the border of the picture
const int firstCell = 3;  // reach of the first green interpolation

struct Step {
    int y, x;
    // The same step serves the mosaic and the planes, whose rows differ in length.
    ptrdiff_t in(ptrdiff_t rowLength) const { return y * rowLength + x; }
};

// For a red or blue cell the six greens around its pair. For a green of a block, four pairs of red and blue
// cells.
typedef std::array<Step, 8> Hexagon;

struct Pattern {
    // Remain -1 if no cell has four neighbours of other colours, by which has_xtrans_pattern
    // recognises an unsuitable pattern.
    int solitaryRow = -1, solitaryColumn = -1;
    Hexagon hexagons[3][3] = {};

    explicit Pattern(const RAW& raw)
    {
        for (int row = 0; row < 3; ++row)
            for (int col = 0; col < 3; ++col)
                examine(raw, row, col);
    }

    bool isSolitaryRow(int row) const { return row % 3 == solitaryRow; }
    bool isSolitaryColumn(int col) const { return col % 3 == solitaryColumn; }
    // Green are the cells where both row and column are solitary, and those where neither is,
    // which form the blocks: 1 + 4 of 9 cells.
    bool isGreen(int row, int col) const { return isSolitaryRow(row) == isSolitaryColumn(col); }

private:
    // Goes round the four neighbours and turns the cell's shape to where the run of other colours ends.
    void examine(const RAW& raw, int row, int col)
    {
        // The first two steps are repeated at the end: the fifth turn finds a run that goes on
        // from the last neighbour to the first, and `aside` looks one step further.
        static const Step round[6] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}, {1, 0}, {0, -1}};
        static const Hexagon shapes[2] = {
            {{{0, 1}, {0, -1}, {2, 0}, {-1, 0}, {1, 1}, {1, -1}, {0, 0}, {0, 0}}},
            {{{0, 1}, {0, -2}, {1, 0}, {-2, 0}, {1, 1}, {-2, -2}, {1, -1}, {-1, 1}}}};
        // Also the index of the shape. A red or blue cell has one neighbour that is not green, the
        // other of its pair; a green in a block has two, next to each other. So the runs to wait
        // for are 1 and 2 long.
        const int isGreen = raw.fcol(row, col) == green;
        for (int turn = 0, run = 0; turn < 5; ++turn) {
            const Step ahead = round[turn], aside = {-round[turn + 1].y, -round[turn + 1].x};
            run = raw.fcol(row + ahead.y, col + ahead.x) == green ? 0 : run + 1;
            if (run == 4) {
                solitaryRow = row;
                solitaryColumn = col;
            }
            if (run != isGreen + 1)
                continue;
            // The shape is given in steps ahead and aside. For a green reached on an odd turn,
            // ahead is horizontal, and i ^ 2 exchanges the pairs, so that the first pair lies in
            // the row, the second in the column, and the diagonals keep their places too.
            for (int i = 0; i < 8; ++i) {
                const Step& shape = shapes[isGreen][i];
                hexagons[row][col][isGreen && turn & 1 ? i ^ 2 : i] = {ahead.y * shape.y + aside.y * shape.x,
                                                                       ahead.x * shape.y + aside.x * shape.x};
            }
        }
    }
};

typedef uint16_t Plane[side * side];

struct Candidate {
    Plane rgb[3];
};

struct Workspace {
    // Entries 0 to 3 belong to the directions across, down and the two diagonals; d + 4 is the
    // refined form of d. They take over 12 million bytes, too much for a stack.
    Candidate candidates[8];
    // The range of the six greens around a red or blue cell. interpolateGreen sets it, and
    // refineGreen is held to it as well.
    Plane leastGreen, mostGreen;
    uint8_t homogeneity[8][side * side];
    int lab[8][3][3][side];         // of each candidate the last three rows
    float derivatives[8][3][side];  // likewise
};

// ---- Measuring smoothness, row by row ----

// Second derivative along the direction from `before` to `behind`.
TVK_FAST void derive(const int* __restrict before, const int* __restrict lab, const int* __restrict behind,
                     int first, int end, float* __restrict result)
{
    for (int i = first; i < end; ++i) {
        const auto bend = [&](int channel) {
            return 2 * lab[channel * side + i] - before[channel * side + i] - behind[channel * side + i];
        };
        // Part of the lightness is contained in a and b and is taken out of them here: a bend of
        // 232 in L adds 500 to that of a and subtracts 200 from that of b. The squares are taken
        // in float, as int could overflow.
        const int l = bend(0), a = bend(1) + l * 500 / 232, b = bend(2) - l * 500 / 580;
        result[i] = float(l) * float(l) + float(a) * float(a) + float(b) * float(b);
    }
}

// After a call for each candidate, the limit is eight times the least derivative found at the
// pixel.
TVK_FAST void lowerLimits(float* __restrict limits, const float* __restrict derivatives, int first, int end)
{
    for (int i = first; i < end; ++i)
        limits[i] = 8 * derivatives[i] < limits[i] ? 8 * derivatives[i] : limits[i];
}

TVK_FAST void countSmooth(const float (&rows)[3][side], const float* __restrict limits, int first, int end,
                          uint8_t* __restrict result)
{
    // The limit of the middle pixel applies to all nine, so the result is 0 to 9. The order of the
    // three rows does not matter, which lets them be a ring buffer.
    for (int i = first; i < end; ++i) {
        int count = 0;
        for (const float* const row : rows)
            count += (row[i - 1] <= limits[i]) + (row[i] <= limits[i]) + (row[i + 1] <= limits[i]);
        result[i] = uint8_t(count);
    }
}

// Over 5 x 5 pixels; at most 225.
TVK_FAST void sumAround(const uint8_t* __restrict row, int first, int end, uint8_t* __restrict result)
{
    // Sums of five rows, at most 45. They are needed two columns beyond either end.
    uint8_t columns[side];
    for (int i = first - 2; i < end + 2; ++i)
        columns[i] = uint8_t(row[i - 2 * side] + row[i - side] + row[i] + row[i + side] + row[i + 2 * side]);
    for (int i = first; i < end; ++i)
        result[i] = uint8_t(columns[i - 2] + columns[i - 1] + columns[i] + columns[i + 1] + columns[i + 2]);
}

// Turns the scores into 1 for the candidates to be averaged, else 0. Those that do not exist score 0.
TVK_FAST void elect(uint8_t (&scores)[8][side], int first, int end)
{
    for (int i = first; i < end; ++i) {
        uint8_t best = 0;
        for (int d = 0; d < 8; ++d)
            best = std::max(best, scores[d][i]);
        // Seven eighths of the best score suffice: 175 if the best is 200. The best itself passes,
        // so at least one candidate is elected and storeMeans does not divide by 0. If a plain and
        // a refined score are equal, both can pass.
        const uint8_t enough = uint8_t(best - (best >> 3));
        for (int d = 0; d < 4; ++d) {  // of a direction only the better of its two
            const uint8_t plain = scores[d][i], refined = scores[d + 4][i];
            scores[d][i] = uint8_t((plain >= refined) & (plain >= enough));
            scores[d + 4][i] = uint8_t((refined >= plain) & (refined >= enough));
        }
    }
}

TVK_FAST void addElected(const Candidate& candidate, int start, const uint8_t* __restrict elected, int first,
                         int end, int (&__restrict sums)[4][side])
{
    // The negative of 1 has all bits set and that of 0 none, so only elected values are added. The
    // fourth sum counts them.
    for (int i = first; i < end; ++i) {
        for (int c = 0; c < 3; ++c)
            sums[c][i] += candidate.rgb[c][start + i] & -elected[i];
        sums[3][i] += elected[i];
    }
}

TVK_FAST void storeMeans(const int (&sums)[4][side], int first, int end, uint16_t* __restrict pixels)
{
    for (int i = first; i < end; ++i) {
        for (int c = 0; c < 3; ++c)
            pixels[4 * i + c] = uint16_t(int(float(sums[c][i]) / float(sums[3][i])));
        pixels[4 * i + 3] = 0;
    }
}

// Rows and columns are relative to the tile's corner.
class Tile {
public:
    Tile(RAW& raw, const Pattern& pattern, int top, int left)
        : m_raw(raw),
          m_pattern(pattern),
          m_top(top),
          m_left(left),
          m_rows(std::min(side, raw.height - firstCell - top)),
          m_columns(std::min(side, raw.width - firstCell - left)),
          m_memory(tvkPixelsAllock(sizeof(Workspace))),
          m_work(reinterpret_cast<Workspace*>(m_memory.get()))
    {
        if (!m_work)
            throw std::bad_alloc();
    }

    void interpolate(int passes, const LabConverter& converter)
    {
        const int count = passes > 1 ? 8 : 4;
        Candidate* candidates = m_work->candidates;
        copyCells();
        interpolateGreen();
        for (int pass = 0; pass < passes; ++pass) {
            m_raw.poll();
            // The second pass copies the four candidates and works on the copies, as do later
            // ones, so the first four stay as the first pass left them.
            if (pass == 1)
                candidates = std::copy_n(candidates, 4, candidates + 4) - 4;
            // Needs red and blue at the green cells, which only an earlier pass has filled in.
            if (pass > 0)
                refineGreen(candidates);
            // The order matters: the pairs read the colours of the solitary greens beside them,
            // and the blocks read those of both.
            fillSolitaryGreens(candidates);
            fillPairs(candidates);
            fillGreenBlocks(candidates, count / 2);
        }
        m_raw.poll();
        measureHomogeneity(count, converter);
        storeResult(count);
    }

private:
    enum Kind { Solitary, Paired, InBlock };

    // Cells of one row that have the same place in the pattern.
    struct Run {
        int row, col;    // of the first one, in the picture
        int first, end;  // in a plane; they lie 6 apart
        int colour;
        bool solitaryRow;
        const Hexagon& hexagon;
    };

    // Visits all cells of the kind that are at least `inset` from the tile's edges.
    template <class Visit>
    void eachRun(Kind kind, int inset, const Visit& visit) const
    {
        for (int y = inset; y < m_rows - inset; ++y) {
            // Six starting columns cover a row, since the pattern repeats after six cells. It is
            // looked up by the place in the picture, so a tile may start anywhere in it.
            for (int x = inset; x < inset + 6; ++x) {
                const int row = m_top + y, col = m_left + x;
                const bool solitaryRow = m_pattern.isSolitaryRow(row);
                if (kind == (!m_pattern.isGreen(row, col) ? Paired : solitaryRow ? Solitary : InBlock))
                    visit(Run{row, col, y * side + x, y * side + m_columns - inset, m_raw.fcol(row, col),
                              solitaryRow, m_pattern.hexagons[row % 3][col % 3]});
            }
        }
    }

    uint16_t boundedGreen(int value, int at) const
    {
        // The estimate may be negative or above 65535; the bounds bring it back into range before
        // the cast.
        return uint16_t(std::min<int>(std::max<int>(value, m_work->leastGreen[at]), m_work->mostGreen[at]));
    }

    void copyCells()
    {
        Candidate& first = m_work->candidates[0];
        // The two colours that a cell does not have are 0 until they are interpolated.
        memset(&first, 0, sizeof first);
        for (const Kind kind : {Solitary, Paired, InBlock}) {
            eachRun(kind, 0, [&](const Run& run) {
                const uint16_t* cell = m_raw.mosaic_row(run.row) + run.col;
                for (int at = run.first; at < run.end; at += 6)
                    first.rgb[run.colour][at] = cell[at - run.first];
            });
        }
        std::fill_n(m_work->candidates + 1, 3, first);
    }

    void interpolateGreen()
    {
        eachRun(Paired, 0, [&](const Run& run) {
            ptrdiff_t to[6];
            for (int i = 0; i < 6; ++i)
                to[i] = run.hexagon[i].in(m_raw.mosaic_step);
            for (int at = run.first; at < run.end; at += 6) {
                const uint16_t* const cell = m_raw.mosaic_row(run.row) + run.col + (at - run.first);
                uint16_t least = 0xFFFF, most = 0;
                for (const ptrdiff_t step : to) {
                    least = std::min(least, cell[step]);
                    most = std::max(most, cell[step]);
                }
                m_work->leastGreen[at] = least;
                m_work->mostGreen[at] = most;
                // The weights of the greens, 164 and 92, make 256, and the part in the cell's own
                // colour adds nothing where that colour is even. Three steps away on the diagonal
                // lies a cell of the same colour.
                const auto diagonal = [&](ptrdiff_t step) {
                    return 164 * cell[step] + 92 * cell[-2 * step] +
                           33 * (2 * *cell - cell[3 * step] - cell[-3 * step]);
                };
                // In 1/256. The first guess goes across the pair and the second along it. With all
                // greens 100, the first is 174 * 200 - 46 * 200 = 25600, which is 100 after the
                // shift.
                const int guesses[4] = {
                    174 * (cell[to[0]] + cell[to[1]]) - 46 * (cell[2 * to[0]] + cell[2 * to[1]]),
                    223 * cell[to[3]] + 33 * cell[to[2]] + 92 * (*cell - cell[-to[2]]), diagonal(to[4]),
                    diagonal(to[5])};
                // A pair in a solitary row lies horizontally, so its first guess is vertical. The
                // exclusive or puts it into candidate 1 and also exchanges the diagonals, so that
                // a candidate keeps one direction throughout the picture.
                for (int d = 0; d < 4; ++d)
                    m_work->candidates[d ^ run.solitaryRow].rgb[green][at] =
                        boundedGreen(guesses[d] >> 8, at);
            }
        });
    }

    // From nearer cells, now that they have all colours.
    void refineGreen(Candidate* candidates)
    {
        eachRun(Paired, 2, [&](const Run& run) {
            // The guess across the pair is not refined. The cells read at `step` and `-2 * step`
            // are green ones, which this loop does not change.
            for (int d = 1; d < 4; ++d) {
                Candidate& candidate = candidates[d ^ run.solitaryRow];
                uint16_t* const greens = candidate.rgb[green];
                const uint16_t* const own = candidate.rgb[run.colour];
                const ptrdiff_t step = run.hexagon[d + 2].in(side);
                for (int at = run.first; at < run.end; at += 6) {
                    // The difference between green and the cell's colour, with the nearer cell
                    // counting twice: 30 and 60 with an own value of 100 give (30 + 120 + 300) / 3
                    // = 150.
                    const int sum =
                        greens[at - 2 * step] - own[at - 2 * step] + 2 * (greens[at + step] - own[at + step]);
                    greens[at] = boundedGreen((sum + 3 * own[at]) / 3, at);
                }
            }
        });
    }

    struct Estimate {
        int doubled[3];  // red and blue
        int64_t roughness;
    };

    // Along a row or column, the next cells have one colour and those behind them the other.
    static Estimate estimateAlong(const Candidate& candidate, int at, int step, int nearColour)
    {
        Estimate estimate = {};
        const uint16_t* const greens = candidate.rgb[green] + at;
        // 2 - colour exchanges red and blue. The step doubles for the second colour, which lies
        // two cells away.
        for (const int colour : {nearColour, 2 - nearColour}) {
            const uint16_t* const values = candidate.rgb[colour] + at;
            // The bend of green is added to the neighbours' values, as the other colours are taken
            // to curve like it. Roughness grows with this bend and with the slope in which green
            // and the colour differ.
            const int bend = 2 * *greens - greens[step] - greens[-step];
            const int64_t slope = greens[step] - greens[-step] - values[step] + values[-step];
            estimate.doubled[colour] = bend + values[step] + values[-step];
            estimate.roughness += slope * slope + int64_t(bend) * bend;
            step *= 2;
        }
        return estimate;
    }

    void fillSolitaryGreens(Candidate* candidates)
    {
        eachRun(Solitary, 2, [&](const Run& run) {
            const int beside = m_raw.fcol(run.row, run.col + 1);
            for (int d = 0; d < 4; ++d) {
                for (int at = run.first; at < run.end; at += 6) {
                    const Estimate across = estimateAlong(candidates[d], at, 1, beside);
                    const Estimate down = estimateAlong(candidates[d], at, side, 2 - beside);
                    // Candidates 0 and 1 keep to their direction; the diagonal ones take the
                    // smoother, and down if both are equal.
                    const bool goesAcross = d == 0 || (d > 1 && across.roughness < down.roughness);
                    for (const int c : {0, 2})
                        candidates[d].rgb[c][at] =
                            clip16((goesAcross ? across.doubled[c] : down.doubled[c]) / 2);
                }
            }
        });
    }

    // Red in blue cells and blue in red ones: across the pair, unless green is much smoother along it.
    void fillPairs(Candidate* candidates)
    {
        eachRun(Paired, 3, [&](const Run& run) {
            // The near cells are the other of the pair and a solitary green. The far ones, at a
            // right angle, are three cells away, where red and blue have changed places, so the
            // wanted colour is measured there.
            const int near = run.solitaryRow ? 1 : side, far = run.solitaryRow ? 3 * side : 3;
            for (int d = 0; d < 4; ++d) {
                const uint16_t* const greens = candidates[d].rgb[green];
                uint16_t* const values = candidates[d].rgb[2 - run.colour];
                // Only the candidate whose direction is that of the far cells may use them.
                const bool mayGoFar = d == (run.solitaryRow ? 1 : 0);
                for (int at = run.first; at < run.end; at += 6) {
                    const auto roughness = [&](int step) {
                        return abs(greens[at] - greens[at + step]) + abs(greens[at] - greens[at - step]);
                    };
                    const int step = mayGoFar && roughness(near) >= 2 * roughness(far) ? far : near;
                    const int bend = 2 * greens[at] - greens[at + step] - greens[at - step];
                    values[at] = clip16((values[at + step] + values[at - step] + bend) / 2);
                }
            }
        });
    }

    void fillGreenBlocks(Candidate* candidates, int count)
    {
        eachRun(InBlock, 2, [&](const Run& run) {
            for (int d = 0; d < count; ++d) {
                // Candidate d uses pair d of the hexagon, which lies in its own direction.
                const ptrdiff_t near = run.hexagon[2 * d].in(side), other = run.hexagon[2 * d + 1].in(side);
                const uint16_t* const greens = candidates[d].rgb[green];
                for (int at = run.first; at < run.end; at += 6) {
                    for (const int c : {0, 2}) {
                        uint16_t* const values = candidates[d].rgb[c];
                        // Green here plus the colour difference there. If the cells are not
                        // opposite and equally far, the nearer counts twice: estimates of 90 and
                        // 100 give (180 + 100) / 3 = 93.
                        const int first = greens[at] + values[at + near] - greens[at + near];
                        const int second = greens[at] + values[at + other] - greens[at + other];
                        values[at] =
                            clip16(near + other == 0 ? (first + second) / 2 : (2 * first + second) / 3);
                    }
                }
            }
        });
    }

    // How many of the 3 x 3 pixels around each are nearly as smooth in a candidate as it is in the best one.
    void measureHomogeneity(int count, const LabConverter& converter)
    {
        static const Step directions[4] = {{0, 1}, {1, 0}, {1, 1}, {1, -1}};
        memset(m_work->homogeneity, 0, size_t(count) * sizeof *m_work->homogeneity);
        // Each step lags a row behind the one before.
        for (int y = 2; y < m_rows - 2; ++y) {
            // Row y is converted, then row y - 1 gets its derivatives, as those need the rows on
            // either side. Row y - 2 is judged last, from the derivatives of three rows. Hence the
            // ring buffers by row % 3 and the starts at 4 and 6.
            for (int d = 0; d < count; ++d) {
                const Plane* const rgb = m_work->candidates[d].rgb;
                const auto lab = [&](int row) { return m_work->lab[d][row % 3][0]; };
                const uint16_t* const from[3] = {rgb[0] + y * side, rgb[1] + y * side, rgb[2] + y * side};
                int* const to[3] = {lab(y), lab(y) + side, lab(y) + 2 * side};
                converter.cielab(from, to, m_columns);
                const Step along = directions[d % 4];
                if (y >= 4)
                    derive(lab(y - 1 - along.y) - along.x, lab(y - 1), lab(y - 1 + along.y) + along.x, 3,
                           m_columns - 3, m_work->derivatives[d][(y - 1) % 3]);
            }
            if (y < 6)
                continue;
            float limits[side];
            std::fill_n(limits, side, FLT_MAX);
            // The limits must include all candidates before the first of them is counted.
            for (int d = 0; d < count; ++d)
                lowerLimits(limits, m_work->derivatives[d][(y - 2) % 3], 4, m_columns - 4);
            for (int d = 0; d < count; ++d)
                countSmooth(m_work->derivatives[d], limits, 4, m_columns - 4,
                            m_work->homogeneity[d] + (y - 2) * side);
        }
    }

    // The part of a side that this tile writes: up to its margins, or to the border of the picture.
    static std::pair<int, int> ownPart(int start, int pictureSide)
    {
        // Picture side 518 gives one tile at 3: 515 is below 516, so it writes to 515 - 8 = 507,
        // which is 510 in the picture. With 519 it stops at 504 and the second tile, at 499, goes
        // on from its 8, the same place.
        const bool isLast = pictureSide - start < side + 4;
        return {start == firstCell ? margin - firstCell : margin,
                (isLast ? pictureSide - start : side) - margin};
    }

    void storeResult(int count)
    {
        const auto [top, bottom] = ownPart(m_top, m_raw.height);
        const auto [first, end] = ownPart(m_left, m_raw.width);
        for (int y = top; y < bottom; ++y) {
            uint8_t scores[8][side] = {};
            for (int d = 0; d < count; ++d)
                sumAround(m_work->homogeneity[d] + y * side, first, end, scores[d]);
            elect(scores, first, end);
            int sums[4][side] = {};
            for (int d = 0; d < count; ++d)
                addElected(m_work->candidates[d], y * side, scores[d], first, end, sums);
            storeMeans(sums, first, end, m_raw.image_row(m_top + y)[m_left].data());
        }
    }

    RAW& m_raw;
    const Pattern& m_pattern;
    const int m_top, m_left, m_rows, m_columns;
    // Has to be declared before m_work, which is initialised from it.
    const PixelBlock m_memory;
    Workspace* const m_work;
};

const int tileStep = side - 2 * margin;

int tilesAlong(int pictureSide)
{
    // Rounded up, from what remains without the border: a side of 518 gives 991 / 496 = 1 and 519
    // gives 992 / 496 = 2. A side of 22 or less gives 0.
    return (pictureSide - 2 * firstCell - 2 * margin + tileStep - 1) / tileStep;
}

}  // namespace

bool RAW::has_xtrans_pattern() const
{
    if (cfa_pattern != xtransPattern)
        return false;
    const Pattern pattern(*this);
    // The rule of solitary rows and columns was derived from nine cells; here it has to hold for
    // all 36.
    for (int cell = 0; cell < 36; ++cell)
        if (pattern.solitaryRow < 0 ||
            pattern.isGreen(cell / 6, cell % 6) != (fcol(cell / 6, cell % 6) == green))
            return false;
    return true;
}

void RAW::xtrans_interpolate(int passes)
{
    const int across = tilesAlong(width), down = tilesAlong(height);
    // Nothing is left inside the border, so the whole picture is treated as border.
    if (across < 1 || down < 1)
        return border_interpolate(std::max(width, height));
    const Pattern pattern(*this);
    const LabConverter converter(*this);
    // Tiles are numbered row by row. They share the pattern and the converter, and the parts they
    // write do not overlap.
    share_work(across * down, [&](int number) {
        Tile(*this, pattern, firstCell + number / across * tileStep, firstCell + number % across * tileStep)
            .interpolate(passes, converter);
    });
    border_interpolate(margin);
}
