// Rows of fax machines (ITU-T T.4 and T.6), in TIFF files and in those of many fax programs. In decoded rows
// a set bit is white.
#pragma once

#include "libtvk/core/module.h"

enum FaxCompression { FaxModifiedHuffman = 2, FaxGroup3, FaxGroup4 };  // as TIFF counts them

// Zeroed by its owner, who sets the first five.
struct FAX3_STATE {
    int Compression;  // FaxCompression
    int Options;      // bit 0: rows of Group 3 may refer to the row before
    int FillOrder;    // 2 when the first pixel is the lowest bit of its byte
    int Width, RowBytes;

    bool Damaged;  // some row has a code that nobody writes, and is white from there on

    // The decoder's own. Coded bytes may also come from memory, with a null stream.
    const unsigned char *Data, *DataEnd;
    uint64_t Bits;
    int BitCount;
    int *Changes, *ReferenceChanges;
    int ReferenceCount, Room;
};

// 0, or tvkNoMemory.
short Fax3Initialize(FAX3_STATE* state);
void Fax3Free(FAX3_STATE* state);
// Before each strip or tile, or once for a picture.
void Fax3PreDecode(FAX3_STATE* state);

// Decode bytes / RowBytes rows from the stream's position on. Passed to ReadBlock, each row takes the place
// of the one before; otherwise they stand one behind the other. A later call goes on with the next bit. At
// the end of the data the last row is filled up, and the answer is tvkReadError, but 0 for one-dimensional
// rows that were passed on. codedBytes: how many belong to the picture, when above 0.
short Fax3DecodeRLE(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                    _ld_fileio* context);
short Fax3Decode1D(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                   _ld_fileio* context, int pass);
short Fax3Decode2D(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                   _ld_fileio* context);
short Fax4Decode(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                 _ld_fileio* context, int pass);

// The same for a strip in memory and any coding. Answers how many rows it held.
int tvkDecodeFax(const unsigned char* coded, size_t size, unsigned char* rows, int count, FAX3_STATE* state);
