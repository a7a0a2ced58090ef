// Interfaces of the LuraWave and LuraDocument codecs, which the picture library uses if they are in the
// plug-in folder. All functions return 0 on success. The property numbers are defined by the codecs.
#pragma once

#include <cstddef>
#include <cstdint>

extern "C" {

// Read and write at a file offset. They return the number of bytes transferred, or 0.
typedef size_t (*LuraRead)(void* bytes, size_t offset, size_t length, void* file);
typedef size_t (*LuraWrite)(const void* bytes, size_t offset, size_t length, void* file);
typedef void* (*LuraAllocate)(size_t size);
typedef int (*LuraFree)(void* memory);

// ---- lwf.so ----

enum LwfColourSpace { LwfGrey = 1, LwfColour = 2, LwfOtherColour = 6, LwfDeepGrey = 17 };
enum LwfPixelKind { LwfGreyPixels = 0, LwfColourPixels = 16, LwfDeepGreyPixels = 32 };

struct LwfMemory {
    struct Area {
        size_t Size;  // set by the codec; the caller then provides Bytes
        void* Bytes;
    } Header, Work[5];
};
struct LwfReader {
    size_t (*Read)(void* bytes, size_t length, void* file);
    int (*Seek)(long distance, void* file);
    void* File;
    size_t FirstRead, FileSize, LargestSize;
};
struct LwfWriter {
    int (*Write)(const void* bytes, size_t length, void* file);  // 0 when all were written
    int (*Seek)(long distance, void* file);
    void* File;
    size_t Step;
};
struct LwfImageInfo {
    int Width, Height, ColourSpace, Xdpi, Ydpi;
};
struct LwfPicture {
    int Height, Width;
    unsigned char* Rows;
    int RowBytes, PixelKind, Xdpi, Ydpi;
};
struct LwfDecoRequest {
    LwfPicture Picture;
    size_t ByteLimit;
    int Level;
};
struct LwfCompRequest {
    LwfPicture Picture;
    int ColourSpace;
    size_t TargetSize;  // 0 for no limit
    int Quality, Flag;
};

int LwfGetDecoHeaderMemoryRequirements(LwfMemory* memory);
int LwfGetImageInfo(LwfImageInfo* info, LwfReader* reader, LwfMemory* memory);
int LwfGetDecoMemoryRequirements(LwfDecoRequest* request, LwfReader* reader, LwfMemory* memory);
int LwfDecompressLuRaImage(LwfDecoRequest* request, LwfReader* reader, LwfMemory* memory);
int LwfGetCompMemoryRequirements(LwfCompRequest* request, LwfWriter* writer, LwfMemory* memory, int rows);
int LwfCompressLuRaImage(LwfCompRequest* request, LwfWriter* writer, LwfMemory* memory);

// ---- ldf.so ----

enum LdfCallback { LdfRead = 3, LdfReadFile, LdfWrite, LdfWriteFile, LdfRowSink, LdfRowSinkData };
enum LdfColours { LdfBit = 100, LdfGrey = 101, LdfRgb = 103, LdfBgr = 104 };
enum LdfReadProperty {
    LdfGetRowBytes = 7,
    LdfGetColours = 8,
    LdfGetHeight = 13,
    LdfGetResolution = 23,
    LdfGetRowStep = 25,
    LdfGetWidth = 37,
};
enum LdfWriteProperty {
    LdfPutColours = 6,
    LdfPutBuffer = 7,
    LdfPutHeight = 8,
    LdfPutWidth = 23,
    LdfPutResolution = 25
};
const int ldfAllLayers = 7;
// Returns the length, or 0 to stop.
typedef size_t (*LdfSink)(const unsigned char* row, size_t length, void* data);

int ILD_Decompress_StartProcess(void** handle, LuraAllocate allocate, LuraFree release, void* data);
int ILD_Decompress_SetCallback(void* handle, int which, void* value);
int ILD_Decompress_GetNumberPages(void* handle, int* pages);
int ILD_Decompress_SetPage(void* handle, int page);
int ILD_Decompress_GetProp(void* handle, int property, int* value);
int ILD_Decompress_SetProp(void* handle, int property, int value);
int ILD_Decompress_Merge(void* handle, int layers, int percent, int left, int top, int width, int height);
int ILD_Decompress_Thumbnail(void* handle);
int ILD_Decompress_EndProcess(void* handle);
int ILD_Compress_StartProcess(void** handle);
int ILD_Compress_AppendPage(void* handle);
int ILD_Compress_SetProp(void* handle, int property, int value);
int ILD_Compress_SetCallback(void* handle, int which, void* value);
int ILD_Compress_Compress(void* handle, const unsigned char* rows, const void* mask, const void* reserved);
int ILD_Compress_EndProcess(void* handle);

// ---- lwf_jp2.so ----

enum Jp2Property {
    Jp2Width = 1,
    Jp2Height,
    Jp2Components,
    Jp2Bits,
    Jp2IsCodeStream,
    Jp2Reduction = 23,
    Jp2Rows = 50,  // a Jp2Sink or a Jp2Source
    Jp2RowsData = 51,
};
// These three return 0 to continue. Samples of more than 8 bits are 16-bit numbers.
typedef int (*Jp2Write)(const void* bytes, size_t offset, size_t length, void* file);
typedef int (*Jp2Sink)(const void* samples, int component, int row, int column, int count, void* data);
typedef int (*Jp2Source)(unsigned char* samples, int component, int row, void* data);

int JP2_Decompress_Start(void** handle, LuraAllocate allocate, LuraFree release, LuraRead read, void* file);
int JP2_Decompress_GetProp(void* handle, int property, int* value);
int JP2_Decompress_SetProp(void* handle, int property, intptr_t value);
int JP2_Decompress_Image(void* handle);
int JP2_Decompress_End(void* handle);
int JP2_Compress_Start(void** handle, LuraAllocate allocate, LuraFree release, Jp2Write write, void* file);
int JP2_Compress_SetProp(void* handle, int property, intptr_t value);
int JP2_Compress_Image(void* handle);
int JP2_Compress_End(void* handle);

// ---- ldf_jpm.so ----

enum JpmProperty { JpmWidth = 10, JpmHeight, JpmColours, JpmBits, JpmPages = 70 };
enum JpmColourType { JpmBit = 20, JpmGrey = 30, JpmRgb = 40 };
// Both return 0 to continue.
typedef int (*JpmSink)(const unsigned char* row, size_t length, void* data);
typedef int (*JpmSource)(unsigned char* row, size_t length, void* data);

int JPM_Document_Start(void** document, LuraAllocate allocate, void* allocateData, LuraFree release,
                       void* releaseData, LuraRead read, void* file);
int JPM_Document_Get_Property(void* document, int property, int* value);
int JPM_Document_Set_Page(void* document, int page);
int JPM_Document_Get_Page_Property(void* document, int property, int* value);
int JPM_Document_Decompress_Page(void* document, int scale, const int region[4], JpmSink sink, void* data);
int JPM_Document_Add_External_Page_As_Copy(void* document, void* other);
int JPM_Document_Export_Document(void* document, LuraWrite write, void* file);
int JPM_Document_End(void* document);
int JPM_Compress_Start(void** handle, LuraAllocate allocate, LuraFree release, LuraRead read);
int JPM_Compress_Set_Property(void* handle, int property, int64_t value);
int JPM_Compress_Set_Resolution(void* handle, int xDpi, int yDpi);
int JPM_Compress_Page(void* handle, void** document, JpmSource source, void* data);
int JPM_Compress_End(void* handle);
}
