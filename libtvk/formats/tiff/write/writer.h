// Writing TIFF files, and what the parts of the writer know of the page at work.
#pragma once

#include "libtvk/core/module.h"
#include "libtvk/formats/tiff/tags.h"
#include "libtvk/formats/tiff/write/directory.h"

short SaveTiff(const char* path, _sv_fileio* context);
void TiffGetFormat(_tvk_savetype* types);
extern const tvkPageWriter tiffPages;

struct _tiff_writer {
    int Width, Height;
    int Bits;  // of a pixel
    bool IsCmyk;
    int Compression;  // TiffCompression
    int Options2D;    // FaxOptions
    bool PredictorFlag;
    int RowsPerStrip, StripCount;
    int RowsPerBlock;  // that the pipeline delivers at once; at most one strip
    int StripRowBytes;
};

// ---- metadata.cpp ----

// Many makers count the offsets inside their notes from the start of the EXIF block, which in a TIFF file is
// the file's start. They stay right when the note gets the same place there.
struct TiffMakerNote {
    uint32_t place;
    std::vector<unsigned char> bytes;  // none when the picture has no note, or it is not to be kept

    bool operator==(const TiffMakerNote& other) const { return place == other.place && bytes == other.bytes; }
};
TiffMakerNote tvkTiffMakerNote(const _sv_fileio& context);

// Adds what the picture's metadata say, as far as the save parameters keep it. The file holds the note
// already.
void tvkWriteTiffMetadata(const _sv_fileio& context, const TiffMakerNote& note,
                          TiffDirectoryWriter* directory);
