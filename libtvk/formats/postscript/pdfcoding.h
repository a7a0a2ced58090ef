// How the pixels of a PDF file are coded.
#pragma once

#include "libtvk/core/module.h"

// The values of the save parameter Compression.
enum PdfFilter { PdfAscii85, PdfGroup4, PdfRunLength, PdfLzw, PdfFlate, PdfDct };

struct Ascii85State {
    unsigned char Pending[4];
    int PendingCount;
    int Room;  // characters until the line ends
};
void Ascii85Initialize(Ascii85State* state);
void Ascii85Encode(ByteWriter& out, Ascii85State* state, unsigned char byte);
void Ascii85Flush(ByteWriter& out, Ascii85State* state);
// Encodes a whole buffer, with the end mark.
void tvkPutAscii85(ByteWriter& out, const unsigned char* bytes, size_t size);

// Writes all rows; InitializeWriteBlock must have accepted `info`. Not for PdfDct.
short tvkWritePdfPixels(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info, PdfFilter filter);
// The alpha channel, coded as PdfFlate.
short tvkWritePdfMask(_tvk_iostream_* stream, _sv_fileio* context);
