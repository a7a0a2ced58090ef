// Pictures that are moved in their frame or joined, and the blur beside a line.
#include "libtvk/api/compose.h"
#include "libtvk/api/filter.h"
#include "tests/operations/cases.h"

namespace {

// Checks shifting, joining and the blur beside a line, mostly on one 3 x 2 picture whose six
// values all differ, so each result shows where its pixels came from. The helpers bind the
// arguments into Runs, and the rows pair these with exact results.
Run offset(int dx, int dy, int mode)
{
    static const unsigned char white[4] = {255, 255, 255, 255};
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
        return tvkOffset(from, to, dx, dy, white, mode);
    };
}

// The static picture is shared by the Runs made here and outlives them. It is one pixel wide and
// three high, so beside the 3 x 2 picture its 9 is cut off, and below it the missing columns
// become 0.
Run join(unsigned side)
{
    static Picture second(tvkTypeGrey, {{7}, {8}, {9}});
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
        return tvkPasteSpecial(from, to, &second, side);
    };
}

const Run tiltShift = [](TVK_BITMAP* from, TVK_BITMAP* to, const int*) {
    return tvkTiltShift(from, to, 0, 0, 0, 9, 2, 2);
};
const Picture six(tvkTypeGrey, {{1, 2, 3}, {4, 5, 6}});

// Stands below tiltShift and six because a file's globals are initialised from top to bottom. In
// the wrapping example, -7 columns equal -1 and 3 rows equal 1, so the first row becomes 5, 6, 4.
const OperationRows rows(
    {{"offset with edges", offset(-11, 2, tvkOffsetRepeatEdges)},
     {"offset that wraps", offset(-11, 2, tvkOffsetWrap)},
     {"join", join(tvkPasteLeft)},
     {"tilt shift", tiltShift, 0, tvkTypeBit, tvkUnsuitable}},
    {{"offset fills", offset(-1, 1, tvkOffsetFill), six,
      Picture(tvkTypeGrey, {{255, 255, 255}, {2, 3, 255}})},
     {"offset repeats edges", offset(1, -5, tvkOffsetRepeatEdges), six,
      Picture(tvkTypeGrey, {{4, 4, 5}, {4, 4, 5}})},
     {"offset wraps more than once", offset(-7, 3, tvkOffsetWrap), six,
      Picture(tvkTypeGrey, {{5, 6, 4}, {2, 3, 1}})},
     {"offset of bits", offset(-2, 0, tvkOffsetRepeatEdges), Picture(tvkTypeBit, {{1, 1, 0, 1}}),
      Picture(tvkTypeBit, {{0, 1, 1, 1}})},
     {"join left", join(tvkPasteLeft), six, Picture(tvkTypeGrey, {{7, 1, 2, 3}, {8, 4, 5, 6}})},
     {"join below", join(tvkPasteBelow), six,
      Picture(tvkTypeGrey, {{1, 2, 3}, {4, 5, 6}, {7, 0, 0}, {8, 0, 0}, {9, 0, 0}})},
     {"tilt shift is sharp on its line", tiltShift, Picture(tvkTypeGrey, {{200, 0, 0, 0}}),
      Picture(tvkTypeGrey, {{200, 96, 23, 0}})}});

}  // namespace
