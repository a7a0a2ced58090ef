// Result codes of the library's functions.
#pragma once

enum tvkResult : short {
    tvkInfoOnly = -1,  // a reader has filled in the information; no pixels were requested
    tvkOk = 0,
    tvkNoMemory = 1,
    tvkNotRecognised = 2,
    tvkCannotOpen = 3,
    tvkReadError = 4,  // read error, or the file is cut short
    tvkCannotCreate = 5,
    tvkWriteError = 6,
    tvkWrongType = 7,  // the writer does not take this type of picture
    tvkNoFormat = 8,   // no such format, or it cannot be written
    tvkDeclined = 9,   // the reader knows the format but not this variant; ErrorText says why
    tvkCorrupt = 10,
    tvkCodecFailed = 11,    // a codec did not start, or the file ended inside a table
    tvkStopped = 15,        // the progress callback asked to stop
    tvkUnsuitable = 16,     // empty rectangle, unknown conversion code or unsuitable type of picture
    tvkNeverSuitable = 17,  // the operation does not support this type of picture at all
    tvkDiskFull = 18,       // or the user has no room left there
    tvkWrongSize = 19,      // the format does not hold pictures of this size
};

// A non-zero return value cancels the work.
typedef int (*tvkProgress)(int done, int total, void* data);
