// What the parts of the PNG reader offer each other.
#pragma once

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats/png/chunks.h"
#include "libtvk/formats/png/codec.h"

// Keys of the texts that are metadata blocks.
const char pngXmpKey[] = "XML:com.adobe.xmp";
const char pngIptcKey[] = "Raw profile type iptc";  // what follows differs between writers

// The texts, profiles and EXIF data in front of the image data.
void pngAddMetadata(const PngDecoder& decoder, _ld_fileio* context);
// The same behind it: position is that of any image data chunk, or behind the last one.
void pngAddLateMetadata(_tvk_iostream_* stream, int64_t position, _ld_fileio* context);

// Frames of an animated picture that begins at start; 1 for others.
int pngCountFrames(_tvk_iostream_* stream, int64_t start);
// What a viewer shows at that frame: rows of red, green, blue and alpha without gaps. Null when the file does
// not hold it whole.
PixelBlock pngComposeFrame(_tvk_iostream_* stream, int64_t start, int width, int height, int frame);

// Reads the variant that phone apps carry: a chunk "CgBI", then data that no ordinary reader takes.
short pngLoadPhoneVariant(_tvk_iostream_* stream, int64_t start, _ld_fileio* context, const char* formatName);

short SavePng(const char* path, _sv_fileio* context);
void PngGetFormat(_tvk_savetype* types);
