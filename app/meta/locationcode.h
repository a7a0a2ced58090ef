// Open Location Codes, the "plus codes" of map services: 8FVC9G8F+6X.
#pragma once

struct Location {
    double latitude, longitude;  // finite degrees, negative in the south and in the west
};

const int locationCodeSize = 17;  // the longest code, including "+" and the terminating zero

// length is the number of digits, from 2 to 15. Both functions return the code's string length.
int LocationCodeEncode(const Location& location, int length, char code[locationCodeSize]);
int LocationCodeEncodeDefault(const Location& location, char code[locationCodeSize]);  // 10 digits, 14 metres
