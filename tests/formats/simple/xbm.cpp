/*
 * Lists XBM cases: two pictures to write and read back, and one file made by hand.
 */
#include "tests/formats/cases.h"

namespace {

const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255};

// 0x0201 has bits 0 and 9 set and the lowest bit is leftmost, so x = 0 and x = 9 are black.
const CaseRows rows(
    {
        {"xbm", tvkTypeBit, 3, 2},
        {"xbm", tvkTypeBit},
    },
    {
        {"xbm",
         "words, behind other values",
         "/* X10 */\n#define a_width 10\n#define a_height 1\n#define a_x_hot 2\nstatic unsigned short "
         "a_bits[] =\n {0x0201};",
         tvkTypeBit,
         10,
         1,
         {black, white, white, white, white, white, white, white, white, black}},
    });

}  // namespace
