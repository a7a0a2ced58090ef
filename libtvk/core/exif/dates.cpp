// The three dates of an EXIF block: texts "YYYY:MM:DD HH:MM:SS".
#include <cstdio>
#include <cstring>

#include "libtvk/core/exif/walk.h"

namespace {

// The order is that of the parameters below, and the index of a row is also its bit in the result
// of EXIFGetDate.
const struct {
    int group, tag;
} dateFields[] = {
    {tvkExifPhoto, ExifDateTaken}, {tvkExifPhoto, ExifDateDigitized}, {tvkExifIfd0, ExifDateModified}};

// Some programs separate with other characters or leave out the time. An unknown date is all blanks or zeros.
bool parseDate(const std::string& text, tm* date)
{
    tm read = {};
    // Each %*c skips one character of any kind and is not counted. "2024:05:17" gives three
    // values, and the time stays at midnight.
    const int values = sscanf(text.c_str(), "%4d%*c%2d%*c%2d%*c%2d%*c%2d%*c%2d", &read.tm_year, &read.tm_mon,
                              &read.tm_mday, &read.tm_hour, &read.tm_min, &read.tm_sec);
    const auto within = [](int value, int lowest, int highest) {
        return value >= lowest && value <= highest;
    };
    if (values < 3 || !within(read.tm_year, 1, 9999) || !within(read.tm_mon, 1, 12) ||
        !within(read.tm_mday, 1, 31) || !within(read.tm_hour, 0, 23) || !within(read.tm_min, 0, 59) ||
        !within(read.tm_sec, 0, 59))
        return false;
    // A tm counts years from 1900 and months from 0, so 2024:05 becomes 124 and 4.
    read.tm_year -= 1900;
    read.tm_mon -= 1;
    // Whether summer time applies is unknown.
    read.tm_isdst = -1;
    *date = read;
    return true;
}

bool setDate(const ExifBlock& block, int index, const char* text)
{
    const ExifField* const field = block.find(dateFields[index].group, dateFields[index].tag);
    const size_t length = strlen(text);
    // The text is written over the old one in place, so it must fit into the existing field.
    if (!field || field->type != ExifAscii || length > field->size)
        return false;
    // Clears the whole field first, so nothing of a longer old text remains.
    memset(block.at(field->data), 0, field->size);
    memcpy(block.at(field->data), text, length);
    return true;
}

}  // namespace

int EXIFGetDate(const _tvk_metadatentry* list, tm* taken, tm* digitized, tm* modified)
{
    if (!(list = firstExif(list)))
        return 0;
    const ExifBlock block(list);
    tm* const dates[] = {taken, digitized, modified};
    int found = 0;
    for (int i = 0; i < 3; ++i) {
        const ExifField* const field = block.find(dateFields[i].group, dateFields[i].tag);
        // Dates taken and modified without the digitized one give 1 + 4 = 5. Where a bit is
        // missing, the caller's tm is left untouched.
        if (field && parseDate(block.text(*field), dates[i]))
            found |= 1 << i;
    }
    return found;
}

int EXIFSetDate(_tvk_metadatentry* list, const char* taken, const char* digitized, const char* modified)
{
    if (!(list = firstExif(list)))
        return 0;
    const ExifBlock block(list);
    const char* const texts[] = {taken, digitized, modified};
    bool done = true;
    // A null text leaves its date alone. A failure does not stop the loop, so the other dates may
    // be changed although the result is 0.
    for (int i = 0; i < 3; ++i)
        if (texts[i] && !setDate(block, i, texts[i]))
            done = false;
    return done;
}
