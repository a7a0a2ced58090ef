// Susie import filters of the kind "00IN": shared objects that end in ".spi" in the plug-in folder.
#pragma once

#include <cstdint>

#include "plugins/interfaces/memoryhandle.h"

extern "C" {

struct SusiePictureInfo {
    int32_t Left, Top, Width, Height;
    uint16_t XDensity, YDensity;
    int16_t ColorDepth;
    tvkHandle Text;
};

// 0: "00IN"; 1: the name; 2, 4, ...: patterns like "*.a;*.b", each followed by its type's name. The length of
// the text, 0 when there is none.
int GetPluginInfo(int number, char* text, int size);
int IsSupported(const char* path, int descriptor);
// These two answer 0 for success. The header is a bitmap's, with its colour table; the rows are padded to
// four bytes.
int GetPictureInfo(const char* path, long offset, unsigned isMemory, SusiePictureInfo* info);
int GetPicture(const char* path, long offset, unsigned isMemory, tvkHandle* header, tvkHandle* rows,
               int (*progress)(int, int, long), long data);
}
