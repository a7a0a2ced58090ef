// What a file holds beside the picture that was read from it. Its source may be deleted after the conversion,
// so whatever people would miss must be known by then.
//
// The row of a format names the function that accounts for the parts of its files: `.looksBeside(pngBeside)`.
// It answers tvkPictureHoldsMore, tvkPictureFiner (see libtvk/api/fileinfo.h) or 0. A part that it does not
// know to be harmless is something to keep, unless it is so small that it can only be a note of the program
// that wrote it. All files without such a function are searched for foreign things behind the picture.
#pragma once

#include "libtvk/core/beside/filebytes.h"
#include "libtvk/core/module.h"

// Whether a four-letter code is one of `names`, which are separated by one character: "IHDR PLTE IDAT".
bool tvkIsListed(uint32_t code, std::string_view names);

// Whether an archive, a document, a film, a sound or another picture begins in the bytes from here on.
bool tvkHoldsForeign(FileBytes& file, int64_t from);

// The answer for what lies behind the last byte that belongs to the picture. An unknown rest is only "finer":
// most are what an older and longer file has left there.
uint32_t tvkBehindPicture(FileBytes& file, int64_t end);

// For camera raw files and others that hold pictures of their own at any place: looks for an archive only,
// which is found from the end of the file.
uint32_t tvkBesideRaw(FileBytes& file);

// Asked by tvkLoad, right after the reader of this format. Moves the stream.
uint32_t tvkBesidePicture(_tvk_iostream_* stream, const _tvk_format& format);
