// Everything that a format module needs.
//
// A reader describes the stored rows in an _ld_info, calls InitializeReadBlock and passes the rows on exactly
// as they are stored; the pipeline converts them to the bitmap's layout and puts them in place. A writer does
// the same with an _sv_info and gets its rows from the pipeline.
#pragma once

#include <cstring>
#include <functional>
#include <vector>

#include "libtvk/api/load.h"
#include "libtvk/api/save.h"
#include "libtvk/core/formatrow.h"
#include "libtvk/core/io/bytereader.h"
#include "libtvk/core/io/bytewriter.h"
#include "libtvk/core/io/stream.h"

// ---- Description of stored rows ----

enum tvkRowFlags : uint32_t {
    FlagAtariPlanes = 0x1,     // bit planes interleaved in words of 16 pixels
    FlagBytePerPixel = 0x2,    // depths up to 8 with one pixel a byte
    FlagSeparatePlanes = 0x4,  // each plane is passed as rows of its own
    FlagBgr = 0x8,             // B,G,R; with 32 bits A,B,G,R; planes B,G,R
    FlagArgb = 0x10,           // A,R,G,B; of four planes the first is alpha
    FlagBgra = 0x20,
    Flag555 = 0x80,  // the default for 15 and 16 bits
    Flag565 = 0x100,
    Flag555Bgr = 0x200,   // red in the low bits
    Flag4444 = 0x400,     // red, green, blue in bits 12, 8, 4
    Flag4444Low = 0x800,  // red, green, blue in bits 8, 4, 0
    Flag5515 = 0x1000,    // red from bit 11, green from 6, blue from 0
    FlagInvertedCmyk = 0x4000,
    FlagCmyk = 0x8000,
    FlagInvertLevels = 0x10000,   // writers: black has every bit set
    FlagLabPhotoshop = 0x40000,   // a and b with an offset of 128
    FlagLabTiff = 0x80000,        // a and b signed
    FlagNoReduce = 0x400000,      // the reader reduces the picture itself, or gives rows out of order
    FlagTiled = 0x1000000,        // rows come through ReadTiledBlock
    FlagAlphaIfUsed = 0x2000000,  // the fourth byte is alpha only when some pixel has it non-zero
};

enum tvkPaletteKind {
    PaletteInvertBits = 0x1,  // without a palette: the highest level is black
    PaletteAtariSt = 0x2,
    PaletteAtariSte = 0x4,
    PaletteAtariTt = 0x8,
    PaletteSeparate = 0x10,  // added: three tables instead of triplets
    PaletteRgb = 0x100,
    PaletteBgr = 0x200,
    PaletteRgba = 0x400,
    PaletteAbgr = 0x800,
    PaletteBgra = 0x1000,
    Palette256 = 0x80000,  // writers: always 256 entries
};

enum tvkCompression {
    CompressionNone,
    CompressionRle,
    CompressionLzw,
    CompressionJpeg,
    CompressionZip,
    CompressionSgiRle,
    CompressionCcittRle,
    CompressionGroup3,
    CompressionGroup32D,
    CompressionGroup4,
    CompressionWavelet,
    CompressionLossless,
    CompressionBc1,
    CompressionBc3,
    CompressionOther = 255,  // CompressionText says which
};

enum tvkColorModel {
    ModelRgb = 0,
    ModelCmy = 2,
    ModelCmyk,
    ModelYCbCr,
    ModelYuv16,
    ModelLab,
    ModelLogLuv,
    ModelLogL,
};

struct _ld_info {
    uint32_t Flags;  // tvkRowFlags
    // tvkOrigin. A reader that derives it from an orientation tag also sets tvkPictureOrientationDone.
    int16_t Origin;
    int RowsPerBlock;
    unsigned char* Buffer;  // filled by the reader before each ReadBlock
    int Width, Height;      // 1 to 399999
    int16_t NumberOfPlanes;
    int16_t BitsPerPlane;  // planes x bits: 1 to 32
    // 0 if the depth alone describes the pixel; otherwise the number of samples of BitsPerPlane bits each
    int16_t ComponentsPerPixel;
    int BytesPerPlane;  // per row; 0 for rows without padding
    int Xdpi, Ydpi;
    // The properties of the stored picture, if the rows are a reduced or converted one (FileWidth above 0).
    int FileWidth;
    int FileHeight;
    int FileBytesPerPlane;
    int FileBitsPerPlane;
    int FileNumberOfPlanes;
    int16_t Compression;  // tvkCompression
    int16_t ColorModel;   // tvkColorModel
    int16_t TransparentIndex;
    char CompressionText[32];
    char Description[128];
};

struct _sv_info {
    uint32_t Flags;
    int16_t Origin;
    int RowsPerBlock;
    unsigned char* Buffer;  // filled by WriteBlock
    int16_t NumberOfPlanes, BitsPerPlane, BitsPerComponent, ComponentsPerPixel;
    int BytesPerPlane;  // per row; 0 for rows without padding
    int PaletteKind;    // 0: no palette wanted
    int16_t PaletteBits;
    unsigned char* Palette;
    char Description[128];
};

// ---- Contexts of one load and one save ----

struct RowReceiver;
struct RowSource;

struct _ld_fileio {
    _tvk_iostream_* Stream;
    TVK_LOAD_PARAMS Params;  // the reader may change its copy
    int NumberOfImages;      // 1 at the start
    char ErrorText[64];      // why the reader declines
    int X, Y;
    int JpegQuality;
    uint32_t PictureFlags;
    int ChromaSubsampling;  // tvkChromaSubsampling
    int PluginIndex;
    bool WeakEvidence;   // the row is weak: a file that is too short is probably of another format
    bool Stopped;        // the progress callback has asked to stop
    TVK_BITMAP* Bitmap;  // null when only information is wanted
    TVK_FILEINFO* Info;  // never null
    _tvk_metadatentry* Metadata;
    int MetadataSize, MetadataBlocks;  // kept so far, comments too
    bool LeavesMetadata;               // there is more of it than is worth reading
    RowReceiver* Rows;                 // from InitializeReadBlock to ExitReadBlock
    bool Started;                      // InitializeReadBlock has accepted the picture
    int RowsDelivered;                 // with separate planes, the rows of each
    short Failure;                     // the error of ExitReadBlock, which has no return value
};

struct _sv_fileio {
    int Type;          // tvkTypeBit, tvkTypeGrey, tvkTypePalette or tvkTrueColourTypes
    int SourceType;    // the bitmap's own type, which tells CMYK from RGB
    int BitsPerPixel;  // as delivered: 1, 8, 24 (CMYK too) or 32
    int Width, Height, Xdpi, Ydpi;
    int16_t ColorUsed, TransparentIndex;
    bool ColorMapHasAlpha;
    int16_t BitsPerComponent, ComponentsPerPixel;
    const char* Comment;  // null when there is none
    const _tvk_metadatentry* Metadata;
    TVK_SAVE_PARAMS Params;
    const char* Path;
    const TVK_BITMAP* Bitmap;
    uint32_t Lost;    // tvkPart bits of the metadata that the writer had to leave out
    RowSource* Rows;  // from InitializeWriteBlock to ExitWriteBlock
};

// ---- Rows ----

void LoadInfoInit(_ld_info* info);
// Bytes of a row that is padded to a multiple of unit bytes.
inline int tvkPaddedBytes(int64_t pixels, int bits, int unit)
{
    const int64_t bytes = (pixels * bits + 7) / 8;
    return int((bytes + unit - 1) / unit * unit);
}
// The size of one row of all planes in Buffer.
int tvkStoredRowBytes(const _ld_info& info);
// The height; with separate planes, the total number of rows of all planes.
int tvkStoredRowCount(const _ld_info& info);
// Returns 0, or a result that the reader must return at once: tvkInfoOnly if no pixels are wanted.
short InitializeReadBlock(_ld_fileio* context, _ld_info* info);
// Plane -1 means plane 0, and row -1 the next row. Returns 0 or tvkStopped.
short ReadBlock(_ld_fileio* context, int plane, int row, int count);
// Where a decoder should write its next whole rows, *step bytes apart. That is the bitmap itself if the rows
// need no conversion, which saves a copy, and otherwise Buffer. Call ReadBlock afterwards in both cases.
unsigned char* tvkRowPlace(_ld_fileio* context, size_t* step);
short ReadTiledBlock(_ld_fileio* context, int plane, int row, int count, int firstColumn, int pixels);
short ReadUncompressedData(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info);
void ExitReadBlock(_ld_fileio* context, int paletteKind, int paletteBits, const void* palette);
int tvkCheck(_ld_fileio* context);

void SaveInfoInit(_sv_info* info);
short InitializeWriteBlock(_sv_fileio* context, _sv_info* info);
short WriteBlock(_sv_fileio* context, int row, int count);
void ExitWriteBlock(_sv_fileio* context);
// The transparent level or index as the rows hold it, or -1.
int tvkStoredTransparent(const _sv_fileio* context);
// Leaves out a comment whose length with its final zero doesn't fit into a byte.
void tvkLeaveOutLongComment(_sv_fileio* context);

// Creates the file, calls `write` and closes the file.
short tvkWriteFile(const char* path, _sv_fileio* context, short (*write)(_tvk_iostream_*, _sv_fileio*));
// Writes all rows in the layout that was requested from InitializeWriteBlock.
short WriteUncompressedData(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info);
// The same with a function that encodes each row.
typedef std::function<void(const unsigned char* row, int size, ByteWriter& out)> tvkRowCoder;
short tvkWriteCodedRows(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info,
                        const tvkRowCoder& code);

// ---- Comments, information texts and metadata; each does nothing unless the load asks for it ----

// The limit for one block, and for all texts and blocks of a load together, in bytes after unpacking.
const int tvkMaxMetadataSize = 1 << 24;

void AddMetadata(_ld_fileio* context, int type, const void* data, int size);
void AddComment(_ld_fileio* context, const char* text, int length);
void AddCommentFromStream(_tvk_iostream_* stream, _ld_fileio* context, int length);
void AddStringInfos(_ld_fileio* context, const char* key, const char* text, int length);
void AddStringInfosFromStream(_tvk_iostream_* stream, _ld_fileio* context, const char* key, int length);
void AddIntegerInfos(_ld_fileio* context, const char* key, int value);
void AddRealInfos(_ld_fileio* context, const char* key, double value);
void AddMetadataExif(_ld_fileio* context, bool bigEndian);
_tvk_exifentry* AddMetadataExifEntry(_ld_fileio* context);  // null without a table

// ---- Utilities ----

// Copies as much of the text as fits; the result is always zero-terminated.
template <size_t size>
void tvkSetText(char (&to)[size], const char* text)
{
    const size_t length = strnlen(text, size - 1);
    memcpy(to, text, length);
    to[length] = 0;
}

// The result for a reader that knows the format but does not support this variant.
inline short tvkDecline(_ld_fileio* context, const char* reason)
{
    tvkSetText(context->ErrorText, reason);
    return tvkDeclined;
}

// PackBits rows. 0, tvkNoMemory, or tvkReadError when the data end before the row is full.
short PlaneUnPackbits(_tvk_iostream_* stream, unsigned char* row, int rowBytes);
short tvkUnpackBits(ByteReader& in, unsigned char* row, int rowBytes);
short PlanePackbits(_tvk_iostream_* stream, const unsigned char* row, int length, int* written);
void tvkPackBits(const unsigned char* row, int length, ByteWriter& out);
int GetBitsPerColors(int colours);
extern const unsigned char BitRevTable[256];
int tvkIsLZWEnabled();
void* my_dlopen_plugin(const char* name, int addSuffix);
// Whether the plug-in exists, without loading it: some codecs take longer to load than a picture to decode.
int tvkHasPlugin(const char* name);

// ASCII letters only, whatever the locale.
char tvkLowerCase(char c);
int MyStricmp(const char* a, const char* b);
void MyStrlwr(char* text);
char* MyStrdup(const char* text);

#include "libtvk/core/rows/rowfeeder.h"
