// Tests on text that do not depend on the locale.
#pragma once

#include <string_view>

inline bool beginsWith(std::string_view text, std::string_view start)
{
    return text.substr(0, start.size()) == start;
}

// -1 for a character that is not a hexadecimal digit.
inline int hexValue(int character)
{
    if (character >= '0' && character <= '9')
        return character - '0';
    const int letter = character | 0x20;
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

inline constexpr char hexDigits[] = "0123456789abcdef";
