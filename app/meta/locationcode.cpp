/*
 * Turns a position into an Open Location Code. Latitude and longitude become whole numbers of the
 * smallest cells, from which the digits are split off last to first; a shorter code simply leaves
 * out the later ones.
 */
#include "app/meta/locationcode.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

const char alphabet[] = "23456789CFGHJMPQRVWX";
const int base = 20, gridRows = 5, gridColumns = 4;
// The first digits come in pairs of latitude and longitude; each later one names a cell of a grid.
const int pairedDigits = 10, mostDigits = 15, separatorPlace = 8;
const double rowsPerDegree = 2.5e7, columnsPerDegree = 8192000;  // at the last digit

// In degrees: 10 digits give 20^-3 = 0.000125.
double heightOfArea(int length)
{
    return length <= pairedDigits ? std::pow(base, 2 - length / 2)
                                  : std::pow(base, -3) / std::pow(gridRows, length - pairedDigits);
}

}  // namespace

int LocationCodeEncode(const Location& location, int length, char code[locationCodeSize])
{
    length = std::clamp(length, 2, mostDigits);
    // Areas reach up to the pole but do not include it, so it moves to the middle of the topmost
    // one.
    const double latitude =
        location.latitude >= 90 ? 90 - heightOfArea(length) / 2 : std::max(location.latitude, -90.);
    double longitude = std::remainder(location.longitude, 360);
    if (longitude == 180)
        longitude = -180;
    // Counted from the south pole and from 180° west, so neither is negative.
    auto row = int64_t(90 * rowsPerDegree + latitude * rowsPerDegree);
    auto column = int64_t(180 * columnsPerDegree + longitude * columnsPerDegree);

    char digits[mostDigits];
    for (int i = mostDigits - 1; i >= pairedDigits; --i, row /= gridRows, column /= gridColumns)
        digits[i] = alphabet[row % gridRows * gridColumns + column % gridColumns];
    for (int i = pairedDigits - 2; i >= 0; i -= 2, row /= base, column /= base) {
        digits[i] = alphabet[row % base];
        digits[i + 1] = alphabet[column % base];
    }

    int count = 0;
    // Codes under 8 digits are filled with zeros: 4 digits give "8FVC0000+".
    for (int i = 0; i < std::max(length, separatorPlace); ++i) {
        code[count++] = i < length ? digits[i] : '0';
        if (count == separatorPlace)
            code[count++] = '+';
    }
    code[count] = 0;
    return count;
}

int LocationCodeEncodeDefault(const Location& location, char code[locationCodeSize])
{
    return LocationCodeEncode(location, pairedDigits, code);
}
