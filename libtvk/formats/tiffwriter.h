// Writing TIFF files, and what the parts of the writer know of the page at work.
#pragma once

#include "../core/module.h"
#include "tifftags.h"
#include "tiffwriterdirectory.h"

short SaveTiff(const char* path, _sv_fileio* context);
void TiffGetFormat(_tvk_savetype* types);
extern const tvkPageWriter tiffPages;

struct _tiff_writer {
    int Width, Height;
    int Bits;  // of a pixel
    bool IsCmyk;
    int Compression;  // TiffCompression
    int Options2D;    // bit 0: rows of Group 3 may refer to the row before
    bool PredictorFlag;
    int RowsPerStrip, StripCount;
    int RowsPerBlock;  // that the pipeline delivers at once; at most one strip
    int StripRowBytes;
};

// ---- tiffwritermetadata.cpp ----

// Adds what the picture's metadata say, as far as the save parameters keep it.
void tvkWriteTiffMetadata(const _sv_fileio& context, TiffDirectoryWriter* directory);
