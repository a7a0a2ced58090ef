// Plug-ins that write a format: shared objects that end in ".usr" in the plug-in folder.
#pragma once

extern "C" {

enum tvpAbility { tvpReads = 1, tvpWrites = 2 };  // reading through them is not supported
enum tvpPictureType { tvpRgb = 0, tvpBgr = 1 };

// The extensions are separated by commas or semicolons. Returns 0 on failure.
int tvpGetPluginInfo(char* name, int nameSize, char* extensions, int extensionsSize, int* abilities);

int tvpSavePictureIsSupported(int width, int height, int bitsPerPixel, int hasPalette);
void* tvpSavePictureInit(const char* path, int width, int height, int bitsPerPixel, int dpi, int* pictureType,
                         char* label, int labelSize);
void tvpSavePicturePutColormap(void* handle,
                               const unsigned char* planes);  // optional; 256 reds, greens, blues
int tvpSavePicturePutLine(void* handle, int row, const unsigned char* pixels);  // 0 for failure
void tvpSavePictureExit(void* handle);
}
