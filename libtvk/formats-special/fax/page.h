// Reads one-bit pages in Group 3 or Group 4 fax compression, whatever header precedes them.
#pragma once

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats/fax/rowreader.h"

constexpr FaxCoding group3MsbFirst = {FaxGroup3, FaxMsbFirst}, group3LsbFirst = {FaxGroup3, FaxLsbFirst};
constexpr FaxCoding group4MsbFirst = {FaxGroup4, FaxMsbFirst}, group4LsbFirst = {FaxGroup4, FaxLsbFirst};
constexpr int standardFaxWidth = 1728;

Raster faxPage(const char* description, int64_t width, int64_t height, int64_t xDpi = 0, int64_t yDpi = 0);

// Decodes the next row of a page of known height. A damaged row sets tvkPictureIncomplete. False if the row
// is missing, or if it is damaged and the format is only weakly recognised (unless tvkLoadDamaged is set).
bool readFaxRow(FaxRowReader& rows, uint8_t* row, _ld_fileio* context);

// A page whose header gives its size.
short readFaxPage(_tvk_iostream_* stream, _ld_fileio* context, Raster& page, int64_t offset,
                  FaxCoding coding);

// A Group 3 page without a stated height: it is as tall as its data.
struct OpenFaxPage {
    const char* description;
    int64_t offset;
    FaxFillOrder order;
    int width = standardFaxWidth;
    int mostRows = 4300;
    int xDpi = 0, yDpi = 0;
};
short LoadFaxData(_tvk_iostream_* stream, _ld_fileio* context, const OpenFaxPage& layout);
