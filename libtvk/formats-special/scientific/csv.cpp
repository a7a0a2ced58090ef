// Grey levels as decimal numbers for spreadsheets, a line for each row.
#include <charconv>

#include "libtvk/core/module.h"

namespace {

void codeRow(const uint8_t* row, int size, ByteWriter& out)
{
    // Levels are joined by a comma and a blank, so the row 7, 0, 255 becomes "7, 0, 255" with
    // nothing trailing.
    for (int x = 0; x < size; ++x) {
        // Three characters hold the longest level, 255. No terminator is written, so the length
        // comes from the returned pointer.
        char digits[3];
        out.put(", ", x > 0 ? 2 : 0);
        out.put(digits, size_t(std::to_chars(digits, digits + sizeof digits, row[x]).ptr - digits));
    }
    out.u8('\n');
}

short writeCsv(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "CSV");
    info.BitsPerPlane = 8;
    // A nonzero result ends the save before any row is written.
    const short stop = InitializeWriteBlock(context, &info);
    return stop ? stop : tvkWriteCodedRows(stream, context, info, codeRow);
}

short SaveCsv(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeCsv);
}

void CsvGetFormat(_tvk_savetype* list)
{
    tvkAccept(list, {tvkTypeGrey});
}

}  // namespace

extern const FormatRows csvFormats = {
    formatRow("csv", "CSV", "csv").writes(SaveCsv, CsvGetFormat),
};
