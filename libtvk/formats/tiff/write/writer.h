// The TIFF writer's interface, and the page state that its files share.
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
    int RowsPerBlock;  // rows that the pipeline delivers at once; at most one strip
    int StripRowBytes;
};

// ---- metadata.cpp ----

// In many maker notes, offsets are relative to the start of the EXIF block, which in a TIFF file is the start
// of the file. They stay valid if the note is written at the same offset there.
struct TiffMakerNote {
    uint32_t place;
    std::vector<unsigned char> bytes;  // empty when the picture has no note, or it is not to be kept

    bool operator==(const TiffMakerNote& other) const { return place == other.place && bytes == other.bytes; }
};
TiffMakerNote tvkTiffMakerNote(const _sv_fileio& context);

// Adds the picture's metadata, as far as the save parameters ask to keep them. The note must have been
// written to the file already.
void tvkWriteTiffMetadata(const _sv_fileio& context, const TiffMakerNote& note,
                          TiffDirectoryWriter* directory);
