// The codes of ITU-T T.4 and T.6, for reading and writing.
#pragma once

#include <array>
#include <cstdint>

struct FaxCode {
    uint8_t length;
    uint16_t bits;  // right-aligned; the code's first bit is the most significant
};

// Parses a string of '0' and '1', up to the first other character.
constexpr FaxCode faxCode(const char* digits)
{
    FaxCode code = {0, 0};
    for (; *digits == '0' || *digits == '1'; ++digits, ++code.length)
        code.bits = uint16_t(code.bits << 1 | (*digits == '1'));
    return code;
}

// Run-length codes: terminating codes for 0 to 63 pixels, then make-up codes for 64, 128 ... 2560.
const int faxRunCodes = 104, faxLongRun = 64, faxLongestRun = 2560;
typedef std::array<FaxCode, faxRunCodes> FaxRunCodes;
extern const FaxRunCodes faxWhiteRuns, faxBlackRuns;

constexpr int faxRunOf(int code)
{
    return code < faxLongRun ? code : (code - faxLongRun + 1) * faxLongRun;
}

// Modes of two-dimensional coding. A shift (vertical mode) puts a colour change up to three pixels to the
// side of the one in the row above.
const int faxMostShift = 3;
constexpr FaxCode faxShifts[] = {faxCode("0000010"), faxCode("000010"), faxCode("010"),    faxCode("1"),
                                 faxCode("011"),     faxCode("000011"), faxCode("0000011")};
constexpr FaxCode faxPass = faxCode("0001"), faxHorizontal = faxCode("001");

constexpr FaxCode faxEndOfLine = faxCode("000000000001");
