// Rows of fax machines (ITU-T T.4 and T.6), in TIFF files and in those of many fax programs. In decoded rows
// a set bit is white.
#pragma once

#include "libtvk/core/module.h"

enum FaxCompression { FaxModifiedHuffman = 2, FaxGroup3, FaxGroup4 };  // as TIFF counts them
enum FaxOptions { FaxTwoDimensional = 0x1 };             // rows of Group 3 may refer to the row before
enum FaxFillOrder { FaxMsbFirst = 1, FaxLsbFirst = 2 };  // 0 counts as FaxMsbFirst

// Zeroed by its owner, who sets the first five and calls Fax3Free in the end.
struct FAX3_STATE {
    int Compression;  // FaxCompression
    int Options;      // FaxOptions
    int FillOrder;    // FaxFillOrder
    int Width, RowBytes;
    const unsigned char *Data, *DataEnd;  // the coded bytes, for calls with a null stream

    bool Damaged;  // some row has an invalid code, and is white from there on

    // The decoder's own.
    unsigned char* Coded;
    int64_t CodedOffset, CodedSize, BitsUsed;
    int *Changes, *ReferenceChanges;
    int ReferenceCount, Room;
};

// 0, or tvkNoMemory.
short Fax3Initialize(FAX3_STATE* state);
void Fax3Free(FAX3_STATE* state);
// Before each strip or tile, or once for a picture.
void Fax3PreDecode(FAX3_STATE* state);

// Decode bytes / RowBytes rows from the stream's position on, and leave it behind the last byte used. Rows
// that are passed to ReadBlock overwrite each other; otherwise they are stored one after another. Unless the
// stream is moved, a later call continues with the next bit. At the end of the data the last row is padded,
// and the result is tvkReadError, but tvkOk for one-dimensional rows that were passed on. codedBytes: the
// size of the strip or tile; with 0 or less the whole rest of the file is read into memory.
short Fax3DecodeRLE(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                    _ld_fileio* context);
short Fax3Decode1D(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                   _ld_fileio* context, int pass);
short Fax3Decode2D(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                   _ld_fileio* context);
short Fax4Decode(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                 _ld_fileio* context, int pass);

// The same for a strip in memory and any coding. Returns how many rows it held.
int tvkDecodeFax(const unsigned char* coded, size_t size, unsigned char* rows, int count, FAX3_STATE* state);
