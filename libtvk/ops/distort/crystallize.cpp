// A cellular texture. The plane is a grid of squares with a few points in each, and a pixel takes the colour
// that the picture has at the nearest point.
#include <cfloat>
#include <cmath>
#include <vector>

#include "libtvk/api/distort.h"
#include "libtvk/ops/distort/displace.h"
#include "libtvk/ops/distort/perlin.h"

namespace {

const int firstSquare = 1000;  // number of the top left square; keeps its neighbours' numbers positive
// Values up to these count as no randomness and no edge, negative ones included.
const float leastRandomness = 0.001f, thinnestEdge = 0.01f;

// Random numbers for one square, seeded only by its position.
class SquareRandom {
public:
    SquareRandom(int column, int row) : m_state(571u * uint32_t(column) + 23u * uint32_t(row)) {}

    // The remainder keeps the result below 1.
    float unit() { return float(next() % 32000) / 32000; }

    // Poisson-distributed with a mean of 2.5. The table is the cumulative distribution, in 8192nds.
    int pointCount()
    {
        static const int limits[] = {672, 2353, 4454, 6206, 7300, 7847, 8075, 8157, 8182, 8189};
        // Finds the first limit above a draw from 0 to 8191: a draw of 1000 is past 672 but below
        // 2353 and gives 1 point. The few draws from 8189 on are past the table and give 0.
        const int* const limit = std::upper_bound(limits, std::end(limits), next() & 0x1fff);
        return limit == std::end(limits) ? 0 : int(limit - limits);
    }

private:
    // A linear congruential generator that relies on unsigned wrap-around. The result comes from
    // the upper bits, since the low ones repeat after short periods.
    int next()
    {
        m_state = m_state * 214013 + 2531011;
        return int(m_state >> 16 & 0x7fff);
    }

    uint32_t m_state;
};

struct Point {
    float x, y;  // inside its square
    // Multiplies distances, so a point with a weight above 1 seems farther away and gets a smaller
    // cell.
    float weight;
    // Points into the source picture, which must outlive the point.
    const unsigned char* colour;
};

struct SquareRow {
    std::vector<Point> points;
    // Has one entry more than there are squares: the points of square i run from starts[i] up to,
    // but not including, starts[i + 1].
    std::vector<size_t> starts;  // of each square's points, from the square left of the picture on
};

// The three smallest distances in ascending order, with the colours of the first two. Adding 6 to
// 5, 7, 9 gives 5, 6, 7.
struct Nearest {
    float distances[3] = {FLT_MAX, FLT_MAX, FLT_MAX};
    const unsigned char* colours[2];

    void add(float distance, const unsigned char* colour)
    {
        if (distance >= distances[2])
            return;
        // The old second distance moves to third place, unless the new one lies between the two.
        distances[2] = std::max(distance, distances[1]);
        if (distance >= distances[1])
            return;
        const bool isFirst = distance < distances[0];
        distances[1] = isFirst ? distances[0] : distance;
        colours[1] = isFirst ? colours[0] : colour;
        if (isFirst) {
            distances[0] = distance;
            colours[0] = colour;
        }
    }
};

// Keeps the points of three rows of squares and moves them down with the picture. For each pixel
// it finds the nearest points, and the two closest decide the colour and how much of the edge
// shows.
class CellularFilter {
public:
    struct Settings {
        int grid;
        bool fades;
        float scale, randomness, edge;
    };

    CellularFilter(const TVK_BITMAP& source, const Area& area, const Settings& settings)
        : m_source(source), m_area(area), m_settings(settings), m_noise(noiseInit(Random(source)))
    {
        const unsigned char black[4] = {0, 0, 0, 255};
        tvkColorToPixel(&source, black, m_edgeColour);
        // If points stay inside their squares, a square farther away than the last needed point can be
        // skipped.
        const bool pointsStray = settings.grid != tvkGridRandom && settings.randomness > leastRandomness;
        // Without an edge only the nearest point matters, and with one the second too. Points that
        // stray may come from a square farther away than its border suggests, so the third
        // distance is used as a margin.
        m_limitingPoint = pointsStray ? 2 : settings.edge > thinnestEdge ? 1 : 0;
    }

    // Must be called in raster order. The result is valid until the next call.
    const unsigned char* crystallizePixel(int x, int y)
    {
        if (x == 0)
            beginRow(y);
        const Nearest nearest = crystallizeNearest(x, y);
        const float edge = m_settings.edge;
        if (edge <= thinnestEdge)
            return nearest.colours[0];
        // This is 0 on the border, where both points are equally far, and grows to 1 inside the
        // cell. With an edge of 0.5 and distances that differ by 0.1, depth is 0.4 and share
        // 0.352, so a value of 200 against a black rim becomes 70.
        const float depth = std::min((nearest.distances[1] - nearest.distances[0]) / edge / edge, 1.0f);
        const float share = depth * depth * (3 - 2 * depth);
        for (int i = 0; i < m_source.BytePerPixel; ++i) {
            const int own = nearest.colours[0][i];
            // The mean is the same from either side of the border, so fading cells meet without a
            // step.
            const int rim = m_settings.fades ? (own + nearest.colours[1][i]) / 2 : m_edgeColour[i];
            m_pixel[i] = (unsigned char)(float(own - rim) * share + float(rim));
        }
        return m_pixel;
    }

private:
    // At a scale of 10, pixel 25 is at 1002.5: halfway across square 1002.
    float inSquares(int pixels) const { return float(pixels) / m_settings.scale + firstSquare; }

    void beginRow(int y)
    {
        const float position = inSquares(y);
        m_down = position - float(int(position));
        // The first call runs this three times, for rows 999, 1000 and 1001. Later a row is added
        // whenever the pixels enter a new square. Rotating puts the topmost row last, where it is
        // refilled and its memory reused.
        while (m_lastRow <= int(position)) {
            std::rotate(m_rows, m_rows + 1, std::end(m_rows));
            fillRow(m_rows[2], ++m_lastRow);
        }
    }

    void fillRow(SquareRow& squares, int row) const
    {
        squares.points.clear();
        squares.starts.assign(1, 0);
        // One square beyond the last pixel's, so that a search to the right finds an entry.
        const int lastColumn = int(inSquares(m_area.width - 1)) + 1;
        for (int column = firstSquare - 1; column <= lastColumn; ++column) {
            addPoints(column, row, squares.points);
            squares.starts.push_back(squares.points.size());
        }
    }

    void addPoints(int column, int row, std::vector<Point>& points) const
    {
        const float left = float(column), top = float(row), scale = m_settings.scale;
        const float randomness = m_settings.randomness > leastRandomness ? m_settings.randomness : 0;
        const auto add = [&](float x, float y, float weight = 1) {
            // Back from squares to pixels. Points outside the picture take the colour at its
            // nearest edge.
            const Place place =
                tvkNearestPlace(m_area, (left + x - firstSquare) * scale, (top + y - firstSquare) * scale);
            points.push_back({x, y, weight, tvkPixelAt(m_source, m_area, place)});
        };
        const auto addShaken = [&](float x, float y, float weight = 1) {
            if (randomness > 0) {
                x += randomness * noise2(m_noise, 271 * (left + x), 271 * (top + y));
                // Uses the x that has just been moved, so swapping these two lines would change
                // the pattern.
                y += randomness * noise2(m_noise, 271 * (left + x) + 89, 271 * (top + y) + 137);
            }
            add(x, y, weight);
        };

        SquareRandom random(column, row);
        switch (m_settings.grid) {
            case tvkGridSquare: {
                // Without randomness the point is exactly in the middle, which gives plain
                // squares; with 1 it can be anywhere in its square. x is drawn in a statement of
                // its own because the order in which arguments are evaluated is not fixed.
                const float x = (random.unit() - 0.5f) * randomness + 0.5f;
                return add(x, (random.unit() - 0.5f) * randomness + 0.5f);
            }
            case tvkGridHexagonal:
                // Odd columns sit half a square lower, which staggers the cells.
                return addShaken(0.75f, column & 1 ? 0.5f : 0);
            case tvkGridOctagonal:
                addShaken(0.207f, 0.207f);
                // The heavier second point gets the small cells between the large ones.
                return addShaken(0.707f, 0.707f, 1.6f);
            case tvkGridTriangular:
                addShaken(row & 1 ? 0.75f : 0.25f, 0.35f);
                return addShaken(row & 1 ? 0.25f : 0.75f, 0.65f);
        }
        // Only the random grid gets here, since each case above returns.
        for (int count = random.pointCount(); count > 0; --count) {
            const float x = random.unit();
            add(x, random.unit());
        }
    }

    // Searches the pixel's own square, and those of its eight neighbours that are near enough.
    Nearest crystallizeNearest(int x, int y) const
    {
        const float position = inSquares(x), across = position - float(int(position));
        // Index into starts, where entry 0 is the square left of the picture; square 1000 is
        // therefore 1.
        const int ownColumn = int(position) - firstSquare + 1;
        const bool isRandom = m_settings.grid == tvkGridRandom;
        Nearest nearest;
        // A random grid may have no point nearby, and the pixel then keeps its own colour.
        nearest.colours[0] = nearest.colours[1] = tvkPixelAt(m_source, m_area, {x, y});
        const auto search = [&](int right, int below) {
            const SquareRow& squares = m_rows[1 + below];
            const size_t* const start = &squares.starts[size_t(ownColumn + right)];
            for (size_t i = start[0]; i < start[1]; ++i) {
                const Point& point = squares.points[i];
                // A neighbour's points are a whole square away: with across at 0.2, a point at 0.3
                // in the right square is 1.1 away.
                const float dx = std::abs(across - float(right) - point.x) * point.weight;
                const float dy = std::abs(m_down - float(below) - point.y) * point.weight;
                // The random grid measures along the axes, the others in a straight line.
                nearest.add(isRandom ? dx + dy : std::sqrt(dx * dx + dy * dy), point.colour);
            }
        };
        // If the border of a square is no nearer than the limiting point, the square is skipped.
        const auto isInReach = [&](float gap) { return gap < nearest.distances[m_limitingPoint]; };
        const auto searchColumn = [&](int right) {
            search(right, 0);
            if (isInReach(m_down))
                search(right, -1);
            if (isInReach(1 - m_down))
                search(right, 1);
        };
        // The own column comes first, as short distances found early let more neighbours be
        // skipped.
        searchColumn(0);
        if (isInReach(across))
            searchColumn(-1);
        if (isInReach(1 - across))
            searchColumn(1);
        return nearest;
    }

    const TVK_BITMAP& m_source;
    const Area m_area;
    const Settings m_settings;
    const NoiseTables m_noise;
    int m_limitingPoint;  // of the three nearest: its distance says which squares are searched
    unsigned char m_edgeColour[4], m_pixel[4] = {};

    SquareRow m_rows[3];  // above the present row of pixels, around it and below
    int m_lastRow = firstSquare - 2;
    float m_down = 0;  // where the row of pixels lies in its squares
};

}  // namespace

short tvkCrystallize(TVK_BITMAP* from, TVK_BITMAP* to, int grid, int fade, double scale, double randomness,
                     double edge)
{
    const double most = 1e6;
    // Each comparison is false for NaN, so that is refused as well.
    const bool isInRange = grid >= tvkGridRandom && grid <= tvkGridTriangular && scale >= 1 && scale < most &&
                           std::abs(randomness) < most && std::abs(edge) < most;
    if (from->Type == tvkTypeBit || !isInRange)
        return tvkUnsuitable;
    return tvkRedraw(from, to, nullptr, Pixels::Colours,
                     [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
                         CellularFilter cells(
                             source, area, {grid, fade != 0, float(scale), float(randomness), float(edge)});
                         // tvkGather goes row by row and copies each pixel before it asks for the
                         // next, as crystallizePixel requires.
                         tvkGather(result, area, [&](int x, int y) { return cells.crystallizePixel(x, y); });
                     });
}
