// EXIF values as display text.
#include <iconv.h>

#include <cfloat>
#include <charconv>
#include <climits>
#include <cmath>

#include "libtvk/core/exif/walk.h"
#include "libtvk/core/metadata/namedtexts.h"
#include "libtvk/core/module.h"

namespace {

const uint32_t mostShown = 16;  // values of one field

// As printf with "%.*f", but with a decimal point in every locale.
std::string fixed(double value, int decimals)
{
    // Holds the largest double: 309 digits, a sign, the point and the few decimals asked for.
    // to_chars writes no terminating zero, so its end pointer gives the length.
    char text[DBL_MAX_10_EXP + 16];
    return std::string(
        text, std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, decimals).ptr);
}

std::string shortNumber(double value)
{
    // 5.04 becomes "5", while 2.5 stays "2.5".
    std::string text = fixed(value, 1);
    if (text.compare(text.size() - 2, 2, ".0") == 0)
        text.resize(text.size() - 2);
    return text;
}

// "1/125" for the times that are given so, else nothing.
std::string fraction(double seconds)
{
    // The added half rounds: 0.008 gives 125.5 and so "1/125". The limit lies just above a
    // quarter, so that 1/4 is still included, and INT_MAX guards the conversion to int.
    const double part = 1 / seconds + 0.5;
    return seconds > 0 && seconds < 0.25001 && part < INT_MAX ? "1/" + std::to_string(int(part))
                                                              : std::string();
}

std::string shutterSpeed(double apex)
{
    if (apex <= INT_MIN)
        return "0";
    if (std::fabs(apex) >= 100)
        return "0.00";
    // The value is a negated base-2 logarithm: 7 gives "1/128", and -1 gives "2.00".
    const double seconds = std::exp2(-apex);
    const std::string text = fraction(seconds);
    return text.empty() ? fixed(seconds, 2) : text;
}

std::string exposureTime(double seconds)
{
    const std::string text = fraction(seconds);
    return text.empty() ? shortNumber(seconds) : text;
}

std::string numbers(const ExifBlock& block, const ExifField& field)
{
    std::string text;
    for (uint32_t i = 0; i < field.count && i < mostShown; ++i) {
        const double value = block.number(field, i);
        // One value that is not finite empties the whole text, so EXIFSearch returns null.
        if (!std::isfinite(value))
            return std::string();
        text += (i ? " " : "") + shortNumber(value);
    }
    return text;
}

// Up to its first zero. Many programs use the other order than the block's: most letters have a zero byte,
// which tells it.
std::string fromUtf16(std::string_view bytes, bool isBigEndian)
{
    int zeros[2] = {};
    for (size_t i = 0; i < bytes.size(); ++i)
        zeros[i % 2] += !bytes[i];
    // "Hi" as 48 00 69 00 has its zeros at odd positions, so it is little-endian. With equal
    // counts the caller's order holds.
    if (zeros[0] != zeros[1])
        isBigEndian = zeros[0] > zeros[1];
    const iconv_t converter = iconv_open("UTF-8", isBigEndian ? "UTF-16BE" : "UTF-16LE");
    if (converter == iconv_t(-1))
        return {};
    // Two bytes of UTF-16 give at most three of UTF-8. The buffer is zeroed, so the returned text
    // ends where the conversion stopped, even if it stopped early.
    std::string text(bytes.size() * 2, '\0');
    char *from = const_cast<char*>(bytes.data()), *to = text.data();
    size_t left = bytes.size(), room = text.size();
    iconv(converter, &from, &left, &to, &room);
    iconv_close(converter);
    return text.c_str();
}

std::string displayText(const ExifBlock& block, const ExifField& field)
{
    const std::string_view bytes(reinterpret_cast<const char*>(block.at(field.data)), field.size);
    const size_t codeSize = 8;  // names the comment's coding
    if (field.type == ExifAscii)
        return tvkToUtf8(block.text(field));  // phones write UTF-8, older programs Latin-1
    // Must come before the numeric part, since these fields hold text even when their type is not
    // ExifAscii.
    if (field.tag >= ExifWindowsTitle && field.tag <= ExifWindowsSubject)
        return fromUtf16(bytes, false);
    if (field.tag == ExifUserComment && bytes.size() > codeSize)
        return bytes.substr(0, 7) == "UNICODE" ? fromUtf16(bytes.substr(codeSize), block.order().bigEndian)
                                               : tvkToUtf8(std::string(bytes.substr(codeSize)).c_str());
    const double value = block.number(field);
    if (!std::isfinite(value))
        return std::string();
    switch (field.tag) {
        case ExifShutterSpeed:
            return shutterSpeed(value);
        case ExifAperture: {
            // 5 gives 2 to the power of 2.5, shown as "F5.7"; a huge value overflows to infinity
            // and gives no text.
            const double stop = std::exp2(value / 2);
            return std::isfinite(stop) ? "F" + fixed(stop, 1) : std::string();
        }
        case ExifExposureTime:
            return exposureTime(value);
        default:
            return numbers(block, field);
    }
}

}  // namespace

char* EXIFSearch(const _tvk_metadatentry* list, int groupMask, int tag)
{
    if (!(list = firstExif(list)))
        return nullptr;
    const ExifBlock block(list);
    const ExifField* const field = block.find(groupMask, tag);
    const std::string text = field ? displayText(block, *field) : std::string();
    // Empty text counts as absent. The string ends with this function, so the caller gets a copy.
    return text.empty() ? nullptr : MyStrdup(text.c_str());
}

// Tag names are shown nowhere, so there is no language file to load.
void EXIFLangCheck() {}
