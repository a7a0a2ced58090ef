// How the strips of a TIFF page are coded.
#pragma once

#include <memory>

#include "libtvk/core/module.h"

struct _tiff_writer;

// For each strip, call start, add for its rows (any number of times), and finish. Output goes to the stream
// immediately or in finish. All functions return a tvkResult.
class TiffStripCoder {
public:
    virtual ~TiffStripCoder() = default;

    virtual short start(int /*rows*/) { return tvkOk; }
    // May change the rows.
    virtual short add(unsigned char* rows, int count) = 0;
    virtual short finish() { return tvkOk; }
    // After the last strip: writes the tables that all strips share.
    virtual short writeTables() { return tvkOk; }
};

typedef std::unique_ptr<TiffStripCoder> TiffStripCoderPointer;

TiffStripCoderPointer tvkTiffStripCoder(const _tiff_writer& page, int quality, _tvk_iostream_* stream);

// ---- Coders in files of their own ----

TiffStripCoderPointer tvkTiffLzwCoder(const _tiff_writer& page, _tvk_iostream_* stream);
TiffStripCoderPointer tvkTiffJpegCoder(const _tiff_writer& page, int quality, _tvk_iostream_* stream);
