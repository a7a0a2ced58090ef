// What a file holds beside the picture that was read from it. Its source may be deleted after the conversion,
// so whatever people would miss must be known by then.
//
// The row of a format names the function that accounts for the parts of its files: `.looksBeside(pngBeside)`.
// A part that it does not know to be harmless is something to keep, unless it is so small that it can only be
// a note of the program that wrote it. Without such a function, foreign things are looked for behind the
// place where the reader stopped.
#pragma once

#include "libtvk/core/beside/filebytes.h"
#include "libtvk/core/module.h"

// The answers; 0 when there is nothing.
const uint32_t besideMore = tvkPictureHoldsMore;  // the source must stay
const uint32_t besideFiner = tvkPictureFiner;     // it may be deleted on request

// Whether a four-letter code is one of `names`, which are separated by one character: "IHDR PLTE IDAT".
bool tvkIsListed(uint32_t code, std::string_view names);

// Things that people would miss.
enum tvkForeign {
    tvkForeignDocument = 1,  // also archives with a directory at their end
    tvkForeignPicture = 2,
    tvkForeignFilm = 4,  // or sound
    tvkForeignArchive = 8,
    tvkForeignAny = 15,
};
// Whether one of these kinds begins in so many bytes from an offset on.
bool tvkBeginsForeign(FileBytes& file, int64_t from, int64_t searched, int kinds);
// An archive is read from its end, where its directory lies, so it may stand behind anything.
bool tvkEndsWithArchive(FileBytes& file);
// Where padding ends, or the file's size.
int64_t tvkSkipPadding(FileBytes& file, int64_t from);
// The answer for bytes of which nothing is known: "finer" unless they are few.
uint32_t tvkUnknownRest(FileBytes& file, int64_t from);

// The answer for what lies behind the last byte that belongs to the picture. An unknown rest is only "finer":
// most are what an older and longer file has left there.
uint32_t tvkBehindPicture(FileBytes& file, int64_t end);

// tvkPictureIncomplete if there are zeros before the end of coded data, as after an unfinished download or a
// crash. Some decoders make grey areas of these, without a word. Not for codings that need many zeros for an
// even area, such as WebP.
uint32_t tvkUnwrittenEnd(FileBytes& file, int64_t end);

// For formats whose readers leave the stream just behind the picture.
uint32_t tvkBehindReader(FileBytes& file);
// For files of which nobody knows where the picture ends, or that may hold pictures of their own at any
// place, as those of cameras do: only archives, films and sound are foreign.
uint32_t tvkArchiveBeside(FileBytes& file);

// Asked by tvkLoad, right after the reader. Moves the stream.
uint32_t tvkBesidePicture(const _ld_fileio& context, const _tvk_format& format);
