// Filters that make a pixel from those around it.
#include "libtvk/api/filter.h"
#include "tests/operations/cases.h"

namespace {

// Makes a row for a filter that refuses bits with the default result. Filters that drop the
// rectangle have to pass 0 for the traits, or they would be held to leaving the outside alone.
template <class Operation>
OperationCase filter(const char* name, const Operation& operation, int traits = TakesRectangle)
{
    return {name, operation, traits, tvkTypeBit};
}

// The weight is the third of 2 x 2, the lower left one. An even kernel has its surplus row and
// column above and to the left, so this weight falls on the pixel's own row, one column back. The
// row 1, 2, 3 becomes 1, 1, 2, as the first pixel has only itself to repeat.
const TVK_KERNEL shift = {2, {0, 0, 1, 0}, 1, 0};  // the pixel to the left
// A single weight of 1 divided by 2. The result is cut, so 255 becomes 127.
const TVK_KERNEL half = {1, {1}, 2, 0};
// Columns 1 and 2 of row 1, in the order x, y, width, height.
const int middle[] = {1, 1, 2, 1};

// The operations that the examples share must be defined above the table. Objects in a file are
// initialised from top to bottom and the table copies them at once, so further down they would
// still be empty functions.
const Run toEdges = [](auto... pictures) { return tvkEdgeDetectMedium(pictures...); };
const Run blurred = [](auto... pictures) { return tvkBlur(pictures..., 100); };
const Run sharpened = [](auto... pictures) { return tvkSharpen(pictures..., 50); };
const Run averaged = [](auto... pictures) { return tvkAverage(pictures..., 3); };
// Passing the address is enough, because the kernel lives as long as the program.
const Run shifted = [](auto... pictures) { return tvkConvolve(pictures..., &shift); };

// Averages repeat the edge pixels. For the upper left pixel of the average example the nine values
// add up to 9, giving 1; for the one beside it they add up to 279, giving 31. Blurring weights
// colours by alpha, so white next to a fully transparent black stays 255 and only alpha is spread,
// whereas a plain kernel treats alpha as one more byte. Black ink must change along with the other
// inks. Within the small rectangle 100 and 140 become 90 and 150, the same as in the ink example
// where nothing lies around them. Palettes come out as RGB, since averages are rarely among their
// colours.
const OperationRows rows(
    {
        filter("convolve", shifted),
        filter("enhance detail", [](auto... pictures) { return tvkEnhanceDetail(pictures...); }),
        filter("emboss", [](auto... pictures) { return tvkEmboss(pictures...); }),
        filter("sobel", [](auto... pictures) { return tvkSobel(pictures...); }),
        filter(
            "edges 5 x 5", [](auto* from, auto* to, auto) { return tvkEdge2(from, to); }, 0),
        filter("average", [](auto... pictures) { return tvkAverage(pictures..., 4); }),
        filter("soften", [](auto... pictures) { return tvkSoften(pictures..., 30); }),
        filter("blur", blurred),
        filter("edge", [](auto... pictures) { return tvkEdge(pictures..., 60); }),
        filter("sharpen", sharpened),
        filter("relief", [](auto... pictures) { return tvkEmbossEx(pictures..., 2); }),
        filter("edge map", [](auto... pictures) { return tvkSobel2(pictures..., 1, 1, 0); }),
        filter("edge map of brightness", [](auto... pictures) { return tvkSobel2(pictures..., 1, 0, 1); }),
        filter(
            "stack blur", [](auto* from, auto* to, auto) { return tvkStackBlur(from, to, 5); }, 0),
        filter("unsharp mask", [](auto... pictures) { return tvkUnsharpMask(pictures..., 2, 1.5, 3); }),
    },
    {
        {"edges of a dot", toEdges, Picture(tvkTypeGrey, {{0, 0, 0}, {0, 10, 0}, {0, 0, 0}}),
         Picture(tvkTypeGrey, {{118, 118, 118}, {118, 208, 118}, {118, 118, 118}})},
        {"edges leave alpha", toEdges, Picture(tvkTypeArgb, {{7, 1, 2, 3, 9, 1, 2, 3}}),
         Picture(tvkTypeArgb, {{7, 128, 128, 128, 9, 128, 128, 128}})},
        {"an even kernel reaches to the left", shifted, Picture(tvkTypeGrey, {{1, 2, 3}, {4, 5, 6}}),
         Picture(tvkTypeGrey, {{1, 1, 2}, {4, 4, 5}})},
        {"average", averaged, Picture(tvkTypeGrey, {{0, 0, 90}, {0, 9, 90}}),
         Picture(tvkTypeGrey, {{1, 31, 61}, {2, 32, 62}})},
        {"blur", blurred, Picture(tvkTypeGrey, {{100, 100, 100}, {100, 0, 100}, {100, 100, 100}}),
         Picture(tvkTypeGrey, {{91, 83, 91}, {83, 97, 83}, {91, 83, 91}})},
        {"sharpen", sharpened, Picture(tvkTypeGrey, {{100, 100, 120, 120}}),
         Picture(tvkTypeGrey, {{100, 92, 127, 120}})},
        {"the strongest sharpening keeps flat areas",
         [](auto... pictures) { return tvkSharpen(pictures..., 100); }, Picture(tvkTypeGrey, {{77, 77}}),
         Picture(tvkTypeGrey, {{77, 77}})},
        {"transparent pixels lend no colour", blurred,
         Picture(tvkTypeRgba, {{255, 255, 255, 255, 0, 0, 0, 0}}),
         Picture(tvkTypeRgba, {{255, 255, 255, 171, 255, 255, 255, 83}})},
        {"a kernel takes alpha like any byte",
         [](auto... pictures) { return tvkConvolve(pictures..., &half); },
         Picture(tvkTypeRgba, {{200, 100, 50, 255}}), Picture(tvkTypeRgba, {{100, 50, 25, 127}})},
        {"edges of black ink grow too", [](auto... pictures) { return tvkEdge(pictures..., 100); },
         Picture(tvkTypeCmyk, {{100, 0, 0, 100, 110, 0, 0, 110}}),
         Picture(tvkTypeCmyk, {{70, 0, 0, 70, 140, 0, 0, 140}})},
        {"unsharp mask of black ink", [](auto... pictures) { return tvkUnsharpMask(pictures..., 1, 1, 0); },
         Picture(tvkTypeCmyk, {{100, 0, 0, 100, 140, 0, 0, 140}}),
         Picture(tvkTypeCmyk, {{90, 0, 0, 90, 150, 0, 0, 150}})},
        {"unsharp mask sees nothing around its rectangle",
         [](auto* from, auto* to, auto) { return tvkUnsharpMask(from, to, middle, 1, 1, 0); },
         Picture(tvkTypeGrey, {{0, 0, 0, 0}, {0, 100, 140, 0}}),
         Picture(tvkTypeGrey, {{0, 0, 0, 0}, {0, 90, 150, 0}})},
        {"relief", [](auto... pictures) { return tvkEmbossEx(pictures..., 1); },
         Picture(tvkTypeGrey, {{0, 10, 20}, {5, 250, 0}}),
         Picture(tvkTypeGrey, {{133, 133, 255}, {133, 133, 255}})},
        {"a palette becomes colours", averaged,
         Picture(tvkTypePalette, {{0, 1}}).colours({{0, 30, 60}, {90, 30, 0}}),
         Picture(tvkTypeRgb, {{30, 30, 40, 60, 30, 20}})},
    });

}  // namespace
