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

// Gets a text by number. 0: "00IN"; 1: the name; 2, 4, ...: patterns like "*.a;*.b", each followed by the
// name of its file type. Returns the length of the text, or 0 if there is none.
int GetPluginInfo(int number, char* text, int size);
int IsSupported(const char* path, int descriptor);
// These two return 0 on success. `header` is a Windows bitmap header with its colour table; the rows are
// padded to four bytes.
int GetPictureInfo(const char* path, long offset, unsigned isMemory, SusiePictureInfo* info);
int GetPicture(const char* path, long offset, unsigned isMemory, tvkHandle* header, tvkHandle* rows,
               int (*progress)(int, int, long), long data);
}
