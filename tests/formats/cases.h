// The tables that every format fills: one file here for each module, with its rows.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "libtvk/api/save.h"
#include "tests/support/picture.h"

// A file made by hand, byte by byte.
inline std::string bytes(std::initializer_list<int> values)
{
    return std::string(values.begin(), values.end());
}
// The same from a literal, which may hold zeros.
template <size_t size>
std::string bytes(const char (&literal)[size])
{
    return std::string(literal, size - 1);
}
inline std::string le16(int value)
{
    return bytes({value & 255, value >> 8 & 255});
}
inline std::string le32(uint32_t value)
{
    return le16(int(value & 0xFFFF)) + le16(int(value >> 16));
}
inline std::string be32(uint32_t value)
{
    const std::string reversed = le32(value);
    return std::string(reversed.rbegin(), reversed.rend());
}

// A painted picture is saved and loaded again.
struct WriterCase {
    const char* format;
    int type;
    int width = 47, height = 33;
    int tolerance = 0;
    std::function<void(TVK_SAVE_PARAMS&)> options = {};
    int colours = 256;
    int loadedType = 0;    // when it is not the saved one
    bool isDrawn = false;  // as a page, by another program: that takes long and is never quite the same
};

// A file put together byte by byte. Its pixels follow row by row.
struct ReaderCase {
    const char* format;
    const char* what;  // the kind of file, for people
    std::string file;
    int type, width, height;
    std::vector<Colour> pixels;
    bool isDrawn = false;
};

// A file of the given kind as this library writes it.
std::string saved(const WriterCase& row);

std::vector<WriterCase>& writerCases();
std::vector<ReaderCase>& readerCases();

// Adds a module's rows before the tests run: const CaseRows rows(writers, readers);
struct CaseRows {
    CaseRows(const std::vector<WriterCase>& writers, const std::vector<ReaderCase>& readers)
    {
        writerCases().insert(writerCases().end(), writers.begin(), writers.end());
        readerCases().insert(readerCases().end(), readers.begin(), readers.end());
    }
};
