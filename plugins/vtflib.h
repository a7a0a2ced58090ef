// The Valve texture plug-in, which the picture library loads as "VTFLib.so" from the plug-in folder. The
// functions work on the image that the calling thread has bound.
#pragma once

extern "C" {

enum VtfFlag { VtfOneBitAlpha = 0x1000, VtfEightBitAlpha = 0x2000, VtfCubeMap = 0x4000 };
enum VtfFormat { VtfRgba = 0, VtfRgb = 2 };  // the target formats of vlImageConvert

bool vlInitialize(void);
void vlShutdown(void);
bool vlCreateImage(unsigned* image);
bool vlBindImage(unsigned image);
void vlDeleteImage(unsigned image);
bool vlCreateMaterial(unsigned* material);
bool vlBindMaterial(unsigned material);
void vlDeleteMaterial(unsigned material);

bool vlImageLoad(const char* path, bool headerOnly);
unsigned vlImageGetFlags(void);
unsigned vlImageGetWidth(void);
unsigned vlImageGetHeight(void);
int vlImageGetFormat(void);
// The total over frames, faces and slices. Other builds of the library may lack this function.
unsigned vlImageGetPictureCount(void);
// Only the first picture at full size is available. Null for all others, and if the file is truncated.
const unsigned char* vlImageGetData(unsigned frame, unsigned face, unsigned slice, unsigned mipmap);
bool vlImageConvert(const unsigned char* from, unsigned char* to, unsigned width, unsigned height,
                    int fromFormat, int toFormat);
}
