// Builds a typical camera's EXIF block, in either byte order.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "tests/support/jpegfile.h"

// The numbers are TIFF's own field type codes, because directory() writes them into the entries
// unchanged. Short, Long and Rational count on from Ascii as 3, 4 and 5.
enum Type { Byte = 1, Ascii, Short, Long, Rational, Undefined = 7, SignedRational = 10 };

// Carries either numbers or text and leaves the other empty, so directory() can simply add both
// sizes. Rationals are listed as numerator and denominator in turn.
struct Field {
    Field(int tag, Type type, std::vector<uint32_t> numbers) : tag(tag), type(type), numbers(numbers) {}
    // TIFF counts the closing zero of ASCII text, so "S" is stored as two bytes.
    Field(int tag, const std::string& text) : Field(tag, text + '\0', Ascii) {}
    Field(int tag, const std::string& text, Type type) : tag(tag), type(type), text(text) {}

    int tag;
    Type type;
    std::vector<uint32_t> numbers;
    std::string text;
};

// The 6 is the length of the prefix that block() puts in front, so these places count from the
// start of the block and not from the TIFF header.
const size_t makerNotePlace = 6 + 538;
const size_t reducedPlace = 6 + 664;  // of the directory that describes the thumbnail

// The offsets inside the maker note count from the start of the TIFF structure, as Canon's do.
class Camera {
public:
    // Fills a zeroed buffer at fixed offsets, then appends the picture. A field that is added or
    // changes its length moves what follows it, so the offsets below must be adjusted too.
    explicit Camera(bool bigEndian, const std::string& picture = makeJpeg({160, 120}))
        : m_bigEndian(bigEndian), m_tiff(thumbnail, '\0')
    {
        m_tiff.replace(0, 2, bigEndian ? "MM" : "II");
        put(2, 2, 42);
        put(4, 4, 8);
        directory(8, reduced,
                  {{271, "Canon"},
                   {272, "Canon PowerShot S40"},
                   {274, Short, {6}},
                   {282, Rational, {180, 1}},
                   {283, Rational, {180, 1}},
                   {296, Short, {2}},
                   {306, "2004:05:06 07:08:09"},
                   {34665, Long, {photo}},
                   {34853, Long, {gps}}});
        directory(photo, 0,
                  {{33434, Rational, {1, 125}},
                   {34855, Short, {400}},
                   {36864, "0220", Undefined},
                   {36867, "2003:12:14 12:01:44"},
                   {36868, "2003:12:14 12:01:45"},
                   {37377, SignedRational, {6906, 1000}},
                   {37378, Rational, {4, 1}},
                   {37386, Rational, {45, 10}},
                   {37500, std::string(58, 'M'), Undefined},
                   {40962, Short, {2272}},
                   {40963, Short, {1704}},
                   {40965, Long, {interop}},
                   {50000, "known to nobody"}});
        // Must come after the photo directory, which fills this place with 58 letters. Two entries
        // take 30 bytes and the two texts 14 each with padding, which is 58 again.
        directory(makerNotePlace - 6, 0, {{6, "IMG:S40 JPEG"}, {7, "Firmware 1.00"}});
        directory(interop, 0, {{1, "R98"}, {2, "0100", Undefined}});
        directory(gps, 0,
                  {{0, Byte, {2, 2, 0, 0}},
                   {1, "S"},
                   {2, Rational, {33, 1, 51, 1, 3540, 100}},
                   {3, "E"},
                   {4, Rational, {151, 1, 12, 1, 0, 0}}});
        // Its three values fit into their entries, so it ends at 664 + 2 + 3 * 12 + 4 = 706, just
        // where the picture is appended.
        directory(reduced, 0,
                  {{259, Short, {6}}, {513, Long, {thumbnail}}, {514, Long, {uint32_t(picture.size())}}});
        m_tiff += picture;
    }

    // The explicit length keeps the two zero bytes, at which a plain C string would end.
    std::string block() const { return std::string("Exif\0\0", 6) + m_tiff; }

private:
    // Counted from the TIFF header. For example, the GPS directory has 66 bytes of entries and 48
    // of rationals, and 190 + 66 + 48 = 304 is the place of the next one.
    static const uint32_t gps = 190, photo = 304, interop = 634, reduced = reducedPlace - 6, thumbnail = 706;

    // Overwrites bytes that exist already. The value 42 in two bytes becomes 0, 42 in big-endian
    // order and 42, 0 otherwise.
    void put(size_t place, int width, uint32_t value)
    {
        for (int i = 0; i < width; ++i)
            m_tiff[place + i] = char(value >> 8 * (m_bigEndian ? width - 1 - i : i));
    }

    // Values of more than four bytes follow the entries.
    void directory(size_t place, uint32_t next, const std::vector<Field>& fields)
    {
        put(place, 2, uint32_t(fields.size()));
        size_t entry = place + 2, end = entry + 12 * fields.size();
        put(end, 4, next);
        end += 4;
        for (const Field& field : fields) {
            const int width = field.type == Byte ? 1 : field.type == Short ? 2 : 4;
            const size_t size = field.text.size() + width * field.numbers.size();
            const bool isPair = field.type == Rational || field.type == SignedRational;
            put(entry, 2, field.tag);
            put(entry + 2, 2, field.type);
            // Counts values, not numbers: the six numbers of a latitude are three rationals,
            // though they take 24 bytes.
            put(entry + 4, 4, uint32_t(field.text.size() + field.numbers.size() / (isPair ? 2 : 1)));
            size_t data = entry + 8;
            // Up to four bytes stay in the entry itself, from its first byte on. Longer values
            // leave their offset there, and an odd size is rounded up so that the next value
            // starts at an even offset.
            if (size > 4) {
                data = end;
                put(entry + 8, 4, uint32_t(data));
                end += size + size % 2;
            }
            m_tiff.replace(data, field.text.size(), field.text);
            for (size_t i = 0; i < field.numbers.size(); ++i)
                put(data + width * i, width, field.numbers[i]);
            entry += 12;
        }
    }

    bool m_bigEndian;
    std::string m_tiff;
};
