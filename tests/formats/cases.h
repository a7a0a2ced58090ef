// The test tables for all formats. Each format module has a file here that adds its rows.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "libtvk/api/fileinfo.h"
#include "libtvk/api/save.h"
#include "tests/support/bytes.h"
#include "tests/support/picture.h"

// A painted picture is saved and loaded again.
struct WriterCase {
    const char* format;
    int type;
    int width = 47, height = 33;
    int tolerance = 0;
    std::function<void(TVK_SAVE_PARAMS&)> options = {};
    int colours = 256;
    int loadedType = 0;    // when it is not the saved one
    bool isDrawn = false;  // rendered by an external program: slow, and never exact
};

// A file put together byte by byte. Its pixels follow row by row.
struct ReaderCase {
    const char* format;
    const char* what;  // a description, for test messages
    std::string file;
    int type, width, height;
    std::vector<Colour> pixels;
    bool isDrawn = false;
    uint32_t flags = isDrawn ? uint32_t(tvkPictureFiner) : 0;  // the expected source-keeping flags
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
