// Fax decoder (ITU-T T.4 and T.6), for TIFF files and the files of many fax programs. In decoded rows a set
// bit is white.
#pragma once

#include "libtvk/core/module.h"

enum FaxCompression { FaxModifiedHuffman = 2, FaxGroup3, FaxGroup4 };  // the values of TIFF's Compression tag
enum FaxOptions { FaxTwoDimensional = 0x1 };             // rows of Group 3 may refer to the row before
enum FaxFillOrder { FaxMsbFirst = 1, FaxLsbFirst = 2 };  // 0 counts as FaxMsbFirst

// The caller zeroes it, sets the first five members, and calls Fax3Free when done.
struct FAX3_STATE {
    int Compression;  // FaxCompression
    int Options;      // FaxOptions
    int FillOrder;    // FaxFillOrder
    int Width, RowBytes;
    const unsigned char *Data, *DataEnd;  // the coded bytes, for calls with a null stream

    bool Damaged;  // some row has an invalid code, and is white from there on

    // Private to the decoder.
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

// These decode bytes / RowBytes rows from the stream's position, and leave the stream after the last byte
// used. Each row is passed to ReadBlock and overwritten by the next; with `pass` 0 the rows are stored one
// after another instead. Unless the stream is moved, a later call continues with the next bit. If the data
// end early, the last row is padded and the result is tvkReadError; Fax3Decode1D with `pass` returns tvkOk.
// codedBytes is the size of the strip or tile; with 0 or less the rest of the file is read into memory.
short Fax3DecodeRLE(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                    _ld_fileio* context);
short Fax3Decode1D(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                   _ld_fileio* context, int pass);
short Fax3Decode2D(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                   _ld_fileio* context);
short Fax4Decode(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                 _ld_fileio* context, int pass);

// Decodes a strip in memory, in any of the codings. Returns the number of rows decoded.
int tvkDecodeFax(const unsigned char* coded, size_t size, unsigned char* rows, int count, FAX3_STATE* state);
