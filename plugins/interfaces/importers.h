// Interfaces of third-party libraries that the picture library uses if they are in the plug-in folder.
// "Bitmap" means a device-independent bitmap: header, colour table and rows.
#pragma once

#include <cstdint>

#include "plugins/interfaces/memoryhandle.h"

extern "C" {

// ---- CADImage.so, or one of CS_DXF.so, CS_DWG.so, CS_HPGL.so, CS_CGM.so and CS_SVG.so ----

const int cadMessageSize = 1024;

void SetBMSize(int size);
void DrawCADtoDIB(void);                             // never called: its presence marks a supported version
tvkHandle ReadCAD(const char* path, char* message);  // a bitmap, or null
tvkHandle ReadDXF(const char* path, int* value);     // and ReadDWG, ReadHPGL, ReadCGM, ReadSVG

// ---- paintnetlib.so ----

// Returns the flattened layers as BGRA rows, top row first.
void LoadPaintNetFile(const char* path, int* width, int* height, tvkHandle* rows);

// ---- dc120.so; all functions return 0 on success ----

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
// BGR rows, bottom row first, without padding.
int DCProcNativePicture(DCCamera* camera, DCPictInfo* info, const DCBuffer* file, DCBuffer* rows,
                        int* status);
int DCCloseCamera(DCCamera* camera);
int DCCloseDriver(void* handle);

// ---- cpa.so ----

struct CpaRecord {
    char Own[32];
};
const int cpaByteSamples = 2;  // a value of sampleKind

// The rows are a list of pointers to 16-bit samples, or with several planes a list of such lists.
void LoadCPA(const char* path, CpaRecord* first, CpaRecord* second, int* value, int* width, int* height,
             int* sampleKind, void** rows, int* planes, int* error);
void ReleaseMemory(int width, int height, int sampleKind, void* rows, int planes);

// ---- pcdlib32.so; all functions return 0 on success ----

const int pcdBitmapFormat = 11, pcdUpright = 1 << 4;

int PCDopen(const char* path, void** handle);
int PCDsetResolution(void* handle, int step);  // 1 is 192 x 128; each step doubles both sides
int PCDsetFormat(void* handle, int format);
int PCDgetRotation(void* handle, int* rotation);
int PCDloadImage(void* handle, const void* area, tvkHandle* bitmap);
int PCDclose(void* handle);
}
