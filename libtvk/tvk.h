// Quorvane: reads, changes and writes pictures of many formats.
//
// A program calls tvkInitLibraryEx once, then tvkLoad, the operations and tvkSave with records of its own.
// All functions may run on several threads at once, each with its own records.
#pragma once

#include <cstddef>
#include <cstdint>

// ---- Result codes ----

enum tvkResult : short {
    tvkInfoOnly = -1,  // a reader has described the picture and no rows were asked for
    tvkOk = 0,
    tvkNoMemory = 1,
    tvkNotRecognised = 2,
    tvkCannotOpen = 3,
    tvkReadError = 4,  // read error, or the file is cut short
    tvkCannotCreate = 5,
    tvkWriteError = 6,
    tvkWrongType = 7,  // the writer does not take this type of picture
    tvkNoFormat = 8,   // no such format, or it cannot be written
    tvkDeclined = 9,   // the reader knows the format but not this kind of it; ErrorText says why
    tvkCorrupt = 10,
    tvkCodecFailed = 11,    // a codec did not start, or the file ended inside a table
    tvkStopped = 15,        // the progress callback asked to stop
    tvkUnsuitable = 16,     // empty rectangle, unknown conversion code or unsuitable type of picture
    tvkNeverSuitable = 17,  // an operation that never takes such a picture
};

// ---- Pixel types ----

enum tvkPixelType {
    tvkTypeBit = 1,   // most significant bit first, a set bit is white
    tvkTypeGrey = 2,  // levels from 0 to ColorUsed - 1
    tvkTypePalette = 4,
    tvkTypeRgb = 16,
    tvkTypeRgba = 32,
    tvkTypeBgr = 64,
    tvkTypeAbgr = 128,
    tvkTypeBgra = 256,
    tvkTypeArgb = 512,
    tvkTypeCmyk = 1024,

    tvkThreeByteTypes = 80,
    tvkFourByteTypes = 1952,  // with CMYK, which has no alpha
    tvkTrueColourTypes = 2032,
    tvkAlphaTypes = 928,
};

// ---- Metadata ----

enum tvkMetadataType {
    tvkMetaExif = 1,  // "Exif", two zero bytes, a TIFF structure
    tvkMetaIptc = 2,  // "Photoshop 3.0", a zero byte, image resources
    tvkMetaXmp = 3,   // the bare packet
    tvkMetaIcc = 4,
    tvkMetaTiff32932 = 10,
    tvkMetaJpegApp6 = 11,
    tvkMetaAdobe = 12,
    tvkMetaExtendedXmp = 50,  // one part of a long packet, with its namespace name
    tvkMetaPngTexts = 51,     // a 32-bit count, then that many pairs of zero-terminated key and text
    tvkMetaExifTable = 255,   // only while a load runs
};

// A node of a metadata list. Behind the Size bytes of Data stands one zero byte that does not count.
struct _tvk_metadatentry {
    int Type;
    int Size;
    unsigned char* Data;
    _tvk_metadatentry* Next;
};

enum tvkExifGroup { tvkExifIfd0 = 1, tvkExifPhoto = 2, tvkExifGps = 16 };

struct _tvk_exifentry {
    uint16_t Tag;
    uint16_t Type;  // TIFF field type, 1 to 13
    int Group;      // tvkExifGroup
    int Count;
    unsigned char Value[4];  // data of up to 4 bytes, as it stands in a file of the table's byte order
    int Length;              // bytes at Data, 0 when the value fits into Value
    unsigned char* Data;     // owned, in the table's byte order
};

struct _tvk_exiftable {
    bool BigEndian;
    int Count;
    _tvk_exifentry* Entries;  // owned
};

// ---- Pictures ----

const int tvkColorMapSize = 1028;      // red, green, blue and alpha planes of 256 bytes, then four bytes
const int tvkColorMapHasAlpha = 1024;  // the byte that is not 0 when the alpha plane counts

struct TVK_BITMAP {
    int Width, Height;
    int BytesPerLine;
    int Type;               // one tvkPixelType
    uint16_t BytePerPixel;  // 1 for one bit per pixel too
    uint16_t BitsPerComponent;
    uint16_t ComponentsPerPixel;
    uint16_t Pack;    // rows fill a multiple of this many bytes
    uint16_t Origin;  // 0x10 bottom row first, 0x01 columns from right to left
    int Xdpi, Ydpi;
    int16_t ColorUsed;
    int16_t TransparentIndex;  // -1 for none
    unsigned char* ColorMap;   // tvkColorMapSize bytes, palette pictures only
    unsigned char* Data;
    _tvk_metadatentry* Metadata;
    char* Comment;
    bool DataNotOwned;
};

inline unsigned char* tvkRow(const TVK_BITMAP* bitmap, int y)
{
    return bitmap->Data + ptrdiff_t(y) * bitmap->BytesPerLine;
}

// ---- Loading ----

// A non-zero answer stops the work.
typedef int (*tvkProgress)(int done, int total, void* data);

enum tvkLoadFlags : uint32_t {
    tvkLoadWithoutAlpha = 0x4,
    tvkLoadBestIcon = 0x40,
    tvkLoadDamaged = 0x400,       // keep what a damaged or cut file gave
    tvkLoadReduced = 0x800,       // a picture reduced towards the wanted size, or a preview, is welcome
    tvkLoadByExtension = 0x1000,  // do not recognise by content
    tvkLoadOnePicture = 0x8000,   // stop after the wanted picture; counts may stay incomplete
    tvkLoadComments = 0x10000,
    tvkLoadTexts = 0x20000,
    tvkLoadMetadata = 0x40000,
    tvkLoadCmyk = 0x100000,             // PostScript and PDF only
    tvkLoadCoveringPreview = 0x400000,  // an embedded thumbnail must cover the wanted size
    tvkLoadFast = 0x800000,
    tvkLoadMainPicture = 0x1000000,  // information or main picture only
    tvkLoadJpegQuality = 0x2000000,  // estimate the quality of a JPEG file
    tvkLoadByApplication = 0x10000000,
    tvkLoadRawPreviewFacts = 0x20000000,
    tvkLoadRawOtherDecoder = 0x40000000,
};

struct TVK_LOAD_PARAMS {
    int16_t Data;     // 0
    int16_t Format;   // index of the only reader to try, or -1
    int16_t Origin;   // 0
    uint32_t Flags;   // tvkLoadFlags
    int ImageWanted;  // page, from 0
    int16_t RowAlignment;
    uint8_t Thumbnail, Preview, ReduceQuality;
    int WantedWidth, WantedHeight;
    tvkProgress Progress;
    void* ProgressData;
    int Width, Height;  // of files without a header
    int BitsPerPixel, Offset;
    int16_t ChannelOrder, ChannelType, ByteOrder;
    uint8_t PcdBase, GrobBpp;
    uint8_t PngComposeWithTransparency, PngComposeWithAlpha;
    int16_t PostscriptDpi, PostscriptWidth, PostscriptHeight;
    uint8_t PostscriptUseCIE, DjVuMaxDpi, WMFHighResolution, IcoIn32bits;
    uint8_t UseEmbeddedThumbnail;  // 2 also gives the thumbnail's size back
    uint8_t PsdNoAlphaForNonLayer, PsdFixAlpha;
    uint8_t CRAWHighResolution, CameraRawAutomaticBalance, CameraRawCameraBalance, CameraRawAutoBright;
    int CameraRawHighlight, CameraRawUseColorMatrix;
    float CameraRawGamma, CameraRawBrightness, CameraRawRedScaling, CameraRawBlueScaling;
    float EXRGamma, HDRGamma;
    char *IccProfile, *IccDefaultProfile, *IccDefaultCmykProfile;  // owned, released with tvkMemoryFree
    uint8_t IccFlags;  // 1 CMYK to RGB through profiles, 2 also convert to IccProfile
    int16_t IccDefault, IccDefaultCmyk, IccIntent;
    uint8_t DpxLutType, DpxInRgb, DpxLut, DpxPack32bits;
    void* UserParams;
    uint8_t IccBlackPointCompensation, FitsMode, CameraRawSrgb, CameraRawUseLibRaw;
};

// ---- File information ----

enum tvkPictureFlags : uint32_t {
    tvkPicturePreview = 0x1,      // an embedded preview was delivered
    tvkPictureTurnedRight = 0x2,  // stored turned, needs -90 degrees
    tvkPictureTurnedLeft = 0x4,   // stored turned, needs 90 degrees
    tvkPictureProgressive = 0x8,
    tvkPictureOrientationDone = 0x10,  // the stored orientation has been applied
    tvkPictureIncomplete = 0x20,       // the file is damaged, and only what could be read was delivered
    tvkPictureXmpSidecar = 0x8000000,
};

const int tvkMaxInfoTexts = 64;

// Copied by plain assignment, so it stays a plain record. The texts, the comment and the metadata are owned.
struct TVK_FILEINFO {
    int64_t FileSize;  // above 0 in a filled record
    int16_t Format;    // index, or -1
    int Width, Height;
    int16_t BitsPerComponent, ComponentsPerPixel;
    int NumberOfImages, ImageIndex;
    int BestIcon;
    int16_t Xdpi, Ydpi;
    int BytesPerLine;
    int16_t Origin;
    int X, Y;
    int16_t Compression, ColorModel;  // codes of _ld_info
    char CompressionText[32];
    char ColorModelText[32];
    char Description[64];
    char* Comment;
    int CommentLength;
    int InfoCount;
    char* Infos[tvkMaxInfoTexts];  // "key: value"
    _tvk_metadatentry* Metadata;
    char ErrorText[64];
    int JpegQuality;        // 1 to 100, or -1
    int ChromaSubsampling;  // 0 2x2, 1 2x1, 2 other, 3 1x2
    uint32_t PictureFlags;  // tvkPictureFlags
};

// ---- Saving ----

enum tvkSaveFlags : uint32_t {
    tvkSaveFixExtension = 0x40,
    tvkSaveKeepIcc = 0x2000000,
};

struct TVK_SAVE_PARAMS {
    int16_t Format;
    uint32_t Flags;       // tvkSaveFlags
    int16_t Compression;  // each writer's own codes
    int16_t Quality;      // -1 for lossless WebP
    int RawHeaderSize;
    int16_t RawChannelOrder, RawChannelType;
    uint8_t Interlaced;  // JPEG: progressive
    int16_t SubSampling;
    int16_t DctMethod;
    int16_t SmoothFactor;
    uint8_t OptimizeHuffman;
    uint8_t KeepExif, KeepIptc, KeepXmp;
    int16_t PngCompressionLevel, PngFilter;
    uint8_t Gif87aHeader, Os2Header, TgaBottomUp;
    uint8_t HP49Header;
    uint8_t OnlyOneStrip;
    uint8_t PnmAscii;
    int16_t PsPageWidth, PsPageHeight, PsPagePercent;
    uint8_t JxrColorFormat, JxrFilter;
    int16_t Jp2kRatio;
    uint32_t FileSize;  // wanted size in kilobytes
    int16_t WebpCompress, WebpStrength, WebpSharpness, WebpPreset;
    int16_t AvifCodec, AvifFormat, AvifSpeed;
    int16_t AvifColorLossless, AvifColorMin, AvifColorMax, AvifAlphaLossless, AvifAlphaMin, AvifAlphaMax;
    uint8_t DpxByteOrder, DpxInRgb;
    uint8_t WebpSharpYuv;
    int16_t JpegXlEffort;
    tvkProgress Progress;
    void* ProgressData;
};

// ---- Formats ----

struct TVK_FORMATINFO {
    char Name[9];
    int16_t Index;
    bool Readable, Writable;
    char Description[65];
    char Extensions[11][10];  // the first is the writer's; an empty one ends the list
    int Types[11];            // pixel types and groups that the writer takes, ended by -1
};

// ---- Library and format table ----

void tvkSetExeArg(const char* programPath);
// Without allFormats the specialist formats stay out. Later calls only count.
void tvkInitLibraryEx(bool allFormats, const char* const* plugins = nullptr, int pluginCount = 0);
void tvkExitLibrary();

int tvkCount();
int tvkFormatGetIndex(const char* shortName);                             // -1 when absent
int tvkFormatGetInfo(int index, TVK_FORMATINFO* info, int reserved = 0);  // -1 outside the table
const char* tvkFormatGetName(int index);
const char* tvkFormatGetDefaultSuffix(int index);
bool tvkFormatIsReadable(int index);
bool tvkFormatIsWritable(int index);
bool tvkFormatIsSupported(const char* shortName);
int tvkFormatSupportAlpha(int index);
int tvkSupportMultiPage(int index);

void tvkDefaultLoadParams(TVK_LOAD_PARAMS* params);
void tvkDefaultSaveParams(TVK_SAVE_PARAMS* params);

short tvkLoad(const char* path, TVK_BITMAP* bitmap, const TVK_LOAD_PARAMS* params, TVK_FILEINFO* info);
short tvkFileInformation(const char* path, int format, unsigned flags, TVK_FILEINFO* info, int page = 0);
short tvkSave(const char* path, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS* params);

// Files of several pictures. Pages beyond the declared count are refused.
struct tvkPageFile;
short tvkFileCreate(tvkPageFile** file, const char* path, int pages, const TVK_SAVE_PARAMS* params);
short tvkFileAddPicture(tvkPageFile* file, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS* params);
short tvkFileClose(tvkPageFile* file);

void tvkFileInformationCopy(TVK_FILEINFO* to, const TVK_FILEINFO* from);
void tvkFileInformationFree(TVK_FILEINFO* info);

// Threads that one call of the library may use.
void tvkSetOmpMaxThread(int count);
int tvkGetOmpMaxThread();

// Whether PostScript and PDF files can be drawn here.
int GSCheck();

const char* tvkPluginsGetPathname(char* buffer = nullptr);  // ends with "/"
void tvkSetPluginsPathname(const char* path);

// ---- Metadata lists ----

const _tvk_metadatentry* tvkMetadataGetConst(const _tvk_metadatentry* list, int type);
_tvk_metadatentry* tvkMetadataGet(_tvk_metadatentry** list, int type, bool create);
const _tvk_metadatentry* tvkHasIccProfile(const _tvk_metadatentry* list);
// Gives the entry a copy of the data; the old data is released.
bool tvkMetadataSet(_tvk_metadatentry* entry, const void* data, int size);
_tvk_metadatentry* tvkDuplicateMetadata(const _tvk_metadatentry* list);
void tvkFreeMetadata(_tvk_metadatentry** list);
void tvkRemoveMetadata(_tvk_metadatentry** list, int type);

// ---- Pictures in memory ----

// These two answer 1 when done and 0 without memory.
int tvkAllock(TVK_BITMAP* bitmap, int type, int pack, int width, int height);
int tvkAllockEx(TVK_BITMAP* bitmap, int type, int pack, int width, int height, int bitsPerComponent);
// A bitmap with the model's size, row alignment and extended data; 0 when done, 1 without memory.
short tvkAllockSame(TVK_BITMAP* to, int type, const TVK_BITMAP* model);
void* tvkColorMapAllock(int type);
void tvkFree(TVK_BITMAP* bitmap);
void tvkCopyExtendedData(TVK_BITMAP* to, const TVK_BITMAP* from);
short tvkCopy(const TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkGetClippingRect(const TVK_BITMAP* bitmap, const int rect[4], int out[4]);

inline int tvkGetBitAtBuffer(const unsigned char* row, int x)
{
    return row[x >> 3] >> (7 - (x & 7)) & 1;
}
inline void tvkSetBitAtBuffer(unsigned char* row, int x)
{
    row[x >> 3] |= 0x80 >> (x & 7);
}
inline void tvkCleanAndSetBitAtBuffer(unsigned char* row, int x, int bit)
{
    row[x >> 3] = (row[x >> 3] & ~(0x80 >> (x & 7))) | (bit ? 0x80 >> (x & 7) : 0);
}

void* tvkMemoryAlloc(size_t size);
void tvkMemoryFree(void* memory);

// ---- Operations: with a destination the result is built there, without one it replaces the source ----

enum tvkResampleFilter : short {
    tvkFilterAverage = 0,
    tvkFilterNearest = 2,
    tvkFilterHermite = 3,
    tvkFilterGaussian = 4,
    tvkFilterBell = 5,
    tvkFilterBSpline = 6,
    tvkFilterMitchell = 7,
    tvkFilterLanczos = 8,
    tvkFilterHanning = 9,
    tvkFilterCubic = 10,
    tvkFilterLanczos2 = 11,
};

enum tvkResizeFlags { tvkResizeKeepAspect = 1, tvkResizeEnlarge = 2, tvkResizeOrientBox = 4 };

short tvkResize(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, short filter);
short tvkResizeInRGB(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, tvkProgress progress,
                     void* data);
short tvkResizeEx(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, int flags, short filter);
short tvkFlipHorizontal(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkFlipVertical(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkRotate(TVK_BITMAP* from, TVK_BITMAP* to, int angle, const unsigned char* background,
                tvkProgress progress, void* data);
short tvkRotateWithFloat(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);

// As tvkRotateWithFloat, with smooth edges. The background is a colour: red, green, blue, alpha.
short tvkRotate2(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);

// Without a rectangle a plain copy.
short tvkCrop(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// The old picture lies at one of nine positions: 0 top left, 1 top, 2 top right ... 8 bottom right, others
// the centre. The colour around it is red, green, blue and alpha, by default opaque black.
short tvkCanvasResize(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, const unsigned char* colour,
                      int position);
// Pastes a rectangle of one picture into another, with an opacity from 0 to 255. With useAlpha, what is
// transparent in the source lets the destination show through. A destination that cannot take the source's
// colours changes its type.
short tvkBitblt(TVK_BITMAP* from, const int rect[4], TVK_BITMAP* to, int x, int y, int opacity, int useAlpha);
// Repeats a picture to fill the size, with `mirror` every second copy in a row turned left to right.
short tvkImageTiling(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, int mirror);

// The colour (red, green, blue, alpha) as a pixel of the bitmap. A one-bit pixel is 0 or 255.
void tvkColorToPixel(const TVK_BITMAP* bitmap, const unsigned char colour[4], unsigned char pixel[4]);
// Fills the rectangle. The colour is a pixel of the bitmap, for palette pictures red, green and blue.
short tvkDelete(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char colour[4]);

// These three take colours as red, green and blue.
short tvkMergeWithAlpha(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char background[3]);
short tvkRemoveAlpha(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkSetAlpha(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char transparent[3]);
// Colours nearer than the tolerance count as the same; 0 and palette pictures ask for exactly this one.
short tvkReplaceColorEx(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3],
                        int tolerance);
short tvkReplaceColor(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3]);
// In an ellipse that fills the rectangle.
short tvkRedEyes(TVK_BITMAP* bitmap, const int rect[4]);
// Hue from 0 to 360 degrees, lightness and saturation from 0 to 1.
void tvkRgbToHls(int red, int green, int blue, double* hue, double* lightness, double* saturation);

// Codes of tvkConvert. The number is that of the levels or colours.
enum tvkConversion : short {
    tvkToBits = 1,
    tvkToGrey4 = 2,
    tvkToGrey8,
    tvkToGrey16,
    tvkToGrey32,
    tvkToGrey64,
    tvkToGrey128,
    tvkToGrey216,
    tvkToGrey,
    tvkToPalette8 = 12,
    tvkToPalette16,
    tvkToPalette32,
    tvkToPalette64,
    tvkToPalette128,
    tvkToPalette216,
    tvkToPalette,
    tvkToRgb = 19,
    tvkToRgba,
    tvkToBgr,
    tvkToAbgr,
    tvkToBgra,
    tvkToArgb,
};

enum tvkDither : short {
    tvkDitherNone = 0,
    tvkDitherOrdered = 1,
    tvkDitherHalftone45 = 2,  // the halftones are for tvkToBits only
    tvkDitherHalftone90 = 3,
    tvkDitherDiffusion = 5,
};

short tvkConvert(TVK_BITMAP* from, TVK_BITMAP* to, short code, short option);
short tvkToColorsAdaptive(TVK_BITMAP* from, TVK_BITMAP* to, short colours, short dither);
// Filters: each pixel is made from those around it. Pictures of few colours or greys become RGB or grey
// first.
struct TVK_KERNEL {
    int16_t Size;        // rows and columns, 1 to 7
    int16_t Matrix[49];  // factors, row by row
    int16_t Divisor, Bias;
};
short tvkConvolve(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const TVK_KERNEL* kernel);
short tvkConvolveIndex(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int preset);  // 0 to 11
short tvkEnhanceDetail(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEnhanceFocus(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkFocusRestoration(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEdgeDetectLight(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEdgeDetectMedium(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEdgeDetectHeavy(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEmboss(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEmbossMore(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkSobel(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEdge2(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkAverage(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);  // 2 to 15
// The strength of these four goes from 0 to 100.
short tvkSoften(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkBlur(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkEdge(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkSharpen(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkEmbossEx(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int distance);
// White edges on black, or with `overlay` the picture with dark edges; of each colour or of the brightness.
short tvkSobel2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength, int overlay,
                int luminance);
short tvkStackBlur(TVK_BITMAP* from, TVK_BITMAP* to, int radius);  // 1 to 254
// Differences to the blurred picture grow by the amount, unless twice the difference is below the threshold.
short tvkUnsharpMask(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius, double amount,
                     double threshold);

// Above 1 the middle tones become lighter.
short tvkGamma(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double gamma);
// Byte positions inside a true-colour pixel; alpha is -1 when there is none.
void GetComponentIndex(const TVK_BITMAP* bitmap, int* red, int* green, int* blue, int* alpha);

void tvkConvertIccProfile(TVK_BITMAP* bitmap, const char* in, const char* out, bool ignoreEmbedded,
                          bool blackPoint, int intent);
