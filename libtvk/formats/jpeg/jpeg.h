// What other modules use of the JPEG reader and writer.
#pragma once

#include "libtvk/core/module.h"
#include "libtvk/formats/jpeg/codec.h"
#include "libtvk/formats/jpeg/imageresources.h"

enum tvkJpegMarker {
    MarkerExif = JPEG_APP0 + 1,  // also XMP
    MarkerIcc = JPEG_APP0 + 2,
    MarkerApp6 = JPEG_APP0 + 6,
    MarkerIptc = JPEG_APP0 + 13,
};

// Rows that are decoded at once.
const int tvkJpegRowsPerBlock = 16;

// Adds the comments and metadata in the saved markers to the context.
void tvkAddJpegMarkers(const jpeg_decompress_struct& jpeg, _ld_fileio* context, bool onlyFirstComment);

// Fills in the layout of the rows that `rows` decodes, and the file's properties from `file`. The two differ
// when `rows` is a preview. False for unsupported colour spaces.
bool tvkDescribeJpeg(const jpeg_decompress_struct& rows, const jpeg_decompress_struct& file, _ld_info* info);

// Refuses decompression bombs: libjpeg makes up missing data, however large the picture claims to be.
short tvkCheckForJpegBomb(const jpeg_decompress_struct& jpeg, _ld_fileio* context, int64_t fileSize);

// Previews are decoded faster, and a little coarser.
void tvkSetJpegSpeed(jpeg_decompress_struct* jpeg, const TVK_LOAD_PARAMS& params);

// The quality that a file with these quantisation tables was saved with, 1 to 100; -1 when they tell nothing.
int JpegEstimateQuality(const jpeg_decompress_struct& jpeg);

short LoadJpeg(_tvk_iostream_* stream, _ld_fileio* context);
// For what LoadJpeg has read.
uint32_t jpegBeside(FileBytes& file);

// Loading row by row: LoadJpegRead decodes the next row, which the caller passes to ReadBlock in Info.Buffer.
struct JpegLoad {
    explicit JpegLoad(_ld_fileio* context) : Context(context), Info() {}

    _ld_fileio* Context;
    _ld_info Info;
    JpegDecoder Decoder;
};
// Delivers all rows. InitializeReadBlock and jpeg_start_decompress must have been called.
short tvkReadJpegRows(JpegLoad* load);
short LoadJpegBegin(_tvk_iostream_* stream, _ld_fileio* context, JpegLoad** handle);
short LoadJpegRead(JpegLoad* handle, unsigned char* row);
short LoadJpegEnd(JpegLoad* handle);  // releases the handle

void JpegGetFormat(_tvk_savetype* types);
short SaveJpeg(const char* path, _sv_fileio* context);
// Writes a whole JPEG file at the stream's position.
short SaveJpegData(_tvk_iostream_* stream, _sv_fileio* context);

// Saving row by row: WriteBlock fills Info.Buffer, and SaveJpegWrite takes the row from there.
struct JpegSave {
    explicit JpegSave(_sv_fileio* context) : Context(context), Info() {}

    _sv_fileio* Context;
    _sv_info Info;
    JpegEncoder Encoder;
    OwnedStream Stream;  // opened by SaveJpegBegin
};
short SaveJpegBegin(const char* path, _sv_fileio* context, JpegSave** handle);
short SaveJpegWrite(JpegSave* handle, const unsigned char* row);
short SaveJpegEnd(JpegSave* handle);  // releases the handle
