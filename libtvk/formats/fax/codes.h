// The codes of ITU-T T.4 and T.6, for reading and writing.
#pragma once

#include <array>
#include <cstdint>

struct FaxCode {
    uint8_t length;
    uint16_t bits;  // the lowest ones; the first bit of the code is the highest of them
};

// From digits as people read them, up to the first other character.
constexpr FaxCode faxCode(const char* digits)
{
    FaxCode code = {0, 0};
    for (; *digits == '0' || *digits == '1'; ++digits, ++code.length)
        code.bits = uint16_t(code.bits << 1 | (*digits == '1'));
    return code;
}

// The codes of runs: 0 to 63 pixels, which end a run, then 64, 128 ... 2560, which another code follows.
const int faxRunCodes = 104, faxLongRun = 64, faxLongestRun = 2560;
typedef std::array<FaxCode, faxRunCodes> FaxRunCodes;
extern const FaxRunCodes faxWhiteRuns, faxBlackRuns;

constexpr int faxRunOf(int code)
{
    return code < faxLongRun ? code : (code - faxLongRun + 1) * faxLongRun;
}

// How a row differs from the one before: a change of colour lies up to three pixels beside the one above it.
const int faxMostShift = 3;
constexpr FaxCode faxShifts[] = {faxCode("0000010"), faxCode("000010"), faxCode("010"),    faxCode("1"),
                                 faxCode("011"),     faxCode("000011"), faxCode("0000011")};
constexpr FaxCode faxPass = faxCode("0001"), faxHorizontal = faxCode("001");

constexpr FaxCode faxEndOfLine = faxCode("000000000001");
