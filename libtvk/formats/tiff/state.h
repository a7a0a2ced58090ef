// The state of the page being read, and the declarations shared by the TIFF reader's files.
#pragma once

#include "libtvk/formats/tiff/directory.h"
#include "libtvk/formats/tiff/samples.h"
#include "libtvk/formats/tiff/tags.h"

// The values from the page's directory. In tiled files, the members named after strips describe tiles.
struct _tiff_state {
    bool BigEndian;
    int Width, Height;
    int BitsPerSample, SamplesPerPixel, SampleFormat;
    uint32_t MaxSampleValue;  // 0 when absent
    bool HasProfile;          // which says what the tones are
    std::vector<uint32_t> ExtraSamples;
    bool HasSelections;  // unspecified extra samples are known to be no alpha
    double NoData;       // stands for places where nothing was measured; NaN when absent
    int PlanarConfiguration, FillOrder, Predictor, T4Options;
    uint32_t Compression, Photometric;
    int TileWidth, RowsPerStrip;  // TileWidth is 0 in files with strips
    std::vector<uint32_t> StripOffsets, StripByteCounts;
    TiffColourBlocks YCbCr;
    std::vector<uint16_t> ColorMap;  // all red values, then green, then blue; empty or complete
    std::vector<unsigned char> JPEGTables;
    bool StackFlag;  // a series of microscope pictures
    bool IsMap;      // what was measured on Earth

    bool separatePlanes() const { return PlanarConfiguration == TiffSeparatePlanes && SamplesPerPixel > 1; }
    int samplesInRow() const { return separatePlanes() ? 1 : SamplesPerPixel; }
    int colours() const;  // how many samples make the colour of a pixel
    bool isFax() const { return Compression >= TiffCcittRle && Compression <= TiffGroup4; }
    int blockWidth() const { return TileWidth ? TileWidth : Width; }
};

// ---- tiff.cpp ----

// Whether the first directory is that of a camera raw file, whose real picture only the raw reader finds.
bool tvkIsCameraRawTiff(_tvk_iostream_* stream, const TiffDirectory& first);

// ---- pages.cpp ----

struct TiffPage {
    uint32_t directory;
    int strip;                 // the only one that belongs to the page, or -1 for all
    bool isBeforeCut = false;  // a later page lies beyond the end of the file
};
// Counts the pages and finds the wanted one.
short tvkFindTiffPage(_tvk_iostream_* stream, _ld_fileio* context, bool bigEndian, uint32_t firstDirectory,
                      TiffPage* page);

// ---- state.cpp ----

_tiff_state tvkReadTiffState(const TiffDirectory& directory, const TiffPage& page);

// ---- checks.cpp ----

const char tvkUnsupportedCameraRaw[] = "This kind of camera raw file is not supported";
// Returns 0, or the result code for a page that cannot be read.
short tvkCheckTiff(const TiffDirectory& directory, const _tiff_state& tiff, _ld_fileio* context);

// ---- description.cpp ----

int16_t tvkTiffOrigin(const TiffDirectory& directory);  // a tvkOrigin
int tvkTiffDotsPerInch(const TiffDirectory& directory, int tag);
// Fills in `info`, and returns the layout of the decoded samples.
TiffSamples tvkDescribeTiff(const TiffDirectory& directory, const _tiff_state& tiff, const char* formatName,
                            _ld_fileio* context, _ld_info* info);

// ---- beside.cpp ----

// Whether it says where on Earth its pixels lie.
bool tvkIsTiffMap(const TiffDirectory& directory);
// Whether it is a thumbnail or a mask of the other picture.
bool tvkIsTiffCopy(const TiffDirectory& directory, const TiffDirectory& other);
// tvkPictureHoldsMore, tvkPictureFiner or 0 for everything in the page's directory that is not its picture.
uint32_t tvkBesideTiffPage(_tvk_iostream_* stream, const TiffDirectory& directory, int pages);

// ---- metadata.cpp ----

void tvkAddTiffMetadata(_tvk_iostream_* stream, const TiffDirectory& directory, _ld_fileio* context);

// ---- rows.cpp ----

// Everything between InitializeReadBlock and ExitReadBlock.
short tvkReadTiffRows(_tvk_iostream_* stream, const _tiff_state& tiff, const TiffSamples& samples,
                      _ld_fileio* context, const _ld_info& info);

// ---- oldjpeg.cpp ----

// Loads a page with old-style JPEG compression, except for its metadata.
short tvkLoadOldTiffJpeg(_tvk_iostream_* stream, const TiffDirectory& directory, const _tiff_state& tiff,
                         _ld_fileio* context);
