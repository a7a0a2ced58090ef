/*
 * Loads two PAM files written by hand: grey with alpha, whose samples of 0 and 1 are stretched to
 * 0 and 255 behind a header with a comment line, and inks that become red.
 */
#include "tests/formats/cases.h"

namespace {

const CaseRows rows(
    {}, {
            {"pam",
             "grey with alpha",
             "P7\nWIDTH 1\nHEIGHT 1\n# by hand\nDEPTH 2\nMAXVAL 1\nTUPLTYPE BLACKANDWHITE_ALPHA\nENDHDR\n" +
                 bytes({1, 0}),
             tvkTypeRgba,
             1,
             1,
             {{255, 255, 255, 0}}},
            {"pam",
             "inks",
             "P7\nWIDTH 1\nHEIGHT 1\nDEPTH 4\nMAXVAL 255\nTUPLTYPE CMYK\nENDHDR\n" + bytes({0, 255, 255, 0}),
             tvkTypeRgb,
             1,
             1,
             {{255, 0, 0, 255}}},
        });

}  // namespace
