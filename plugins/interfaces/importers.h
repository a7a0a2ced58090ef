// Libraries of other makers that the picture library uses when they lie in the plug-in folder. A "bitmap" is
// a device-independent one: header, colour table and rows.
#pragma once

#include <cstdint>

#include "plugins/interfaces/memoryhandle.h"

extern "C" {

// ---- CADImage.so, or one of CS_DXF.so, CS_DWG.so, CS_HPGL.so, CS_CGM.so and CS_SVG.so ----

const int cadMessageSize = 1024;

void SetBMSize(int size);
void DrawCADtoDIB(void);                             // not called: it tells the versions that can be used
tvkHandle ReadCAD(const char* path, char* message);  // a bitmap, or null
tvkHandle ReadDXF(const char* path, int* value);     // and ReadDWG, ReadHPGL, ReadCGM, ReadSVG

// ---- paintnetlib.so ----

// All layers in one, as rows of B,G,R,A from the top.
void LoadPaintNetFile(const char* path, int* width, int* height, tvkHandle* rows);

// ---- dc120.so; all answer 0 for success ----

struct DCDriver {
    uint32_t Size;
    char Own[336];
};
struct DCCamera {
    void* Driver;
    char Own[256];
};
struct DCBuffer {
    size_t Size;
    void* Bytes;
};
struct DCPictInfo {
    int Width, Height;
    char Own[256];
};

int DCOpenDriver(DCDriver* driver, void** handle);
int DCOpenCamera(DCCamera* camera);
int DCGetNativeCameraType(DCCamera* camera, const DCBuffer* file, int* type);
int DCGetNativePictInfo(DCCamera* camera, const DCBuffer* file, int reserved, DCPictInfo* info,
                        int reserved2);
// Rows of B,G,R from the bottom, without padding.
int DCProcNativePicture(DCCamera* camera, DCPictInfo* info, const DCBuffer* file, DCBuffer* rows,
                        int* status);
int DCCloseCamera(DCCamera* camera);
int DCCloseDriver(void* handle);

// ---- cpa.so ----

struct CpaRecord {
    char Own[32];
};
const int cpaByteSamples = 2;  // a kind of sample

// The rows are a list of pointers to 16-bit samples, or with several planes a list of such lists.
void LoadCPA(const char* path, CpaRecord* first, CpaRecord* second, int* value, int* width, int* height,
             int* sampleKind, void** rows, int* planes, int* error);
void ReleaseMemory(int width, int height, int sampleKind, void* rows, int planes);

// ---- pcdlib32.so; all answer 0 for success ----

const int pcdBitmapFormat = 11, pcdUpright = 1 << 4;

int PCDopen(const char* path, void** handle);
int PCDsetResolution(void* handle, int step);  // 1: 192 x 128, and twice that with each step
int PCDsetFormat(void* handle, int format);
int PCDgetRotation(void* handle, int* rotation);
int PCDloadImage(void* handle, const void* area, tvkHandle* bitmap);
int PCDclose(void* handle);
}
