// How the strips of a TIFF page are coded.
#pragma once

#include <memory>

#include "libtvk/core/module.h"

struct _tiff_writer;

// For each strip: start, its rows in any number of calls, finish. All of it goes to the stream at once or
// with finish. The answers are results.
class TiffStripCoder {
public:
    virtual ~TiffStripCoder() = default;

    virtual short start(int /*rows*/) { return tvkOk; }
    // May change the rows.
    virtual short add(unsigned char* rows, int count) = 0;
    virtual short finish() { return tvkOk; }
    // After the last strip: writes what all of them share.
    virtual short writeTables() { return tvkOk; }
};

typedef std::unique_ptr<TiffStripCoder> TiffStripCoderPointer;

TiffStripCoderPointer tvkTiffStripCoder(const _tiff_writer& page, int quality, _tvk_iostream_* stream);

// ---- The larger ones ----

TiffStripCoderPointer tvkTiffLzwCoder(const _tiff_writer& page, _tvk_iostream_* stream);
TiffStripCoderPointer tvkTiffJpegCoder(const _tiff_writer& page, int quality, _tvk_iostream_* stream);
