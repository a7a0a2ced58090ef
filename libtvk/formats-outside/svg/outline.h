#pragma once

#include <set>
#include <string>
#include <string_view>

// What the text of an SVG document tells without being drawn.
struct SvgOutline {
    static constexpr size_t mostPictures = 1000;

    bool isSvg = false;
    int width = 0, height = 0;       // as rsvg-convert draws it; 0 if only the drawing can tell
    std::set<std::string> pictures;  // other files that it shows: paths, relative to its folder or absolute
    bool showsMore = true;           // than rsvg-convert draws, as far as is known
};

SvgOutline tvkOutlineSvg(std::string_view text);
