// Declarations shared by the files of the PNG module.
#pragma once

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats/png/chunks.h"
#include "libtvk/formats/png/codec.h"

// Keys of the texts that are metadata blocks.
const char pngXmpKey[] = "XML:com.adobe.xmp";
const char pngProfileKey[] = "Raw profile type ";   // EXIF, XMP and others, written by older programs
const char pngIptcKey[] = "Raw profile type iptc";  // only the key's start; writers differ in the rest

// Adds the texts, profile and EXIF data that precede the image data. start: the offset of the PNG file.
void pngAddMetadata(_tvk_iostream_* stream, int64_t start, const PngDecoder& decoder, _ld_fileio* context);
// Adds the texts and EXIF data that follow it. position: the offset of any IDAT chunk, or the end of the
// last.
void pngAddLateMetadata(_tvk_iostream_* stream, int64_t position, _ld_fileio* context);

// A profile for a file that gives primary colours other than those of sRGB in numbers; else empty.
std::string pngProfileOfNumbers(const PngDecoder& decoder);
// For a file whose gamma is given as a number: the sRGB level of each of its levels, 256 or 65536. Empty when
// its levels are those of sRGB, or when the metadata has a profile that describes them.
PngBytes pngSrgbLevels(const PngDecoder& decoder);

// The number of frames of the PNG file at offset `start`; 1 if it is not animated.
int pngCountFrames(_tvk_iostream_* stream, int64_t start);
// The animation composited up to that frame, as unpadded RGBA rows. Null when the frame is missing or
// damaged.
PixelBlock pngComposeFrame(_tvk_iostream_* stream, int64_t start, int width, int height, int frame);

// Reads the non-standard "CgBI" variant found in phone apps.
short pngLoadPhoneVariant(_tvk_iostream_* stream, int64_t start, _ld_fileio* context, const char* formatName);

uint32_t pngBeside(FileBytes& file);

short SavePng(const char* path, _sv_fileio* context);
void PngGetFormat(_tvk_savetype* types);
