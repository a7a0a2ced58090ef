// One-bit pages in the codings of fax machines, behind any header.
#pragma once

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats/fax/rowreader.h"

constexpr FaxCoding group3MsbFirst = {FaxGroup3, FaxMsbFirst}, group3LsbFirst = {FaxGroup3, FaxLsbFirst};
constexpr FaxCoding group4MsbFirst = {FaxGroup4, FaxMsbFirst}, group4LsbFirst = {FaxGroup4, FaxLsbFirst};
constexpr int standardFaxWidth = 1728;

Raster faxPage(const char* description, int64_t width, int64_t height, int64_t xDpi = 0, int64_t yDpi = 0);

// Decodes the next row of a page whose height is known; a bad one marks the picture. False when it is
// missing.
bool readFaxRow(FaxRowReader& rows, uint8_t* row, _ld_fileio* context);

// A page whose header gives its size.
short readFaxPage(_tvk_iostream_* stream, _ld_fileio* context, Raster& page, int64_t offset,
                  FaxCoding coding);

// A Group 3 page that is as long as its data.
struct OpenFaxPage {
    const char* description;
    int64_t offset;
    FaxFillOrder order;
    int width = standardFaxWidth;
    int mostRows = 4300;
    int xDpi = 0, yDpi = 0;
};
short LoadFaxData(_tvk_iostream_* stream, _ld_fileio* context, const OpenFaxPage& layout);
