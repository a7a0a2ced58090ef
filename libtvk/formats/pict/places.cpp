/*
 * Reads boxes and clipping regions and tells whether a point lies inside a region. PictRegion only
 * notes where its outline is stored; PictOutline expands that into lines of edges, which contains
 * then searches. PictOutline keeps a reference to its region, so the region has to outlive it.
 */
#include "libtvk/formats/pict/places.h"

#include <algorithm>

PictBox tvkReadPictBox(ByteReader& in)
{
    PictBox box;
    for (double* const side : {&box.top, &box.left, &box.bottom, &box.right})
        *side = int16_t(in.be16());
    return box;
}

PictRegion::PictRegion(ByteReader& in)
{
    const size_t headSize = 10, size = in.be16();  // with the size itself
    if (size < headSize) {
        // Skips what the size promises beyond its own two bytes: 4 bytes for a size of 6, none for
        // 0 or 1. The region stays without limits.
        in.skip(size - std::min<size_t>(size, 2));
        return;
    }
    isLimited = true;
    box = tvkReadPictBox(in);
    outlineSize = size - headSize;
    outline = in.take(outlineSize);
    // An outline that is cut off is dropped, which leaves the box as a plain rectangle.
    if (!outline)
        outlineSize = 0;
}

// Each line lists the columns where the area begins or ends, if the line above doesn't have them too.
PictOutline::PictOutline(const PictRegion& region) : m_region(region)
{
    const int end = 0x7FFF;
    const size_t mostEdges = 1000;  // damaged outlines could take any memory
    ByteReader in(region.outline, region.outlineSize);
    std::vector<int> edges;
    for (int y = in.be16(); y != end && !in.cut() && edges.size() < mostEdges; y = in.be16()) {
        for (int x = in.be16(); x != end && !in.cut(); x = in.be16()) {
            const int column = int16_t(x);
            const auto place = std::lower_bound(edges.begin(), edges.end(), column);
            // A column listed again cancels the edge: after 5 and 20, a line with 20 and 40 leaves
            // 5 and 40.
            if (place != edges.end() && *place == column)
                edges.erase(place);
            else
                edges.insert(place, column);
        }
        m_lines.push_back({int16_t(y), edges});
    }
}

bool PictOutline::contains(double x, double y) const
{
    if (!m_region.isLimited)
        return true;
    const PictBox& box = m_region.box;
    if (x < box.left || x >= box.right || y < box.top || y >= box.bottom)
        return false;
    if (m_region.isRectangle())
        return true;
    // Finds the first line below y; the one before it is in force. This relies on lines with
    // rising y.
    const auto below = std::upper_bound(m_lines.begin(), m_lines.end(), y,
                                        [](double wanted, const Line& line) { return wanted < line.y; });
    if (below == m_lines.begin())
        return false;
    const std::vector<int>& edges = std::prev(below)->edges;
    // An odd number of edges up to x means inside: with 5 and 20, column 5 is in and 20 is out.
    return (std::upper_bound(edges.begin(), edges.end(), x) - edges.begin()) % 2;
}
