// Clip Studio files for the picture library, which looks for this as "clip.so" in the plug-in folder. Both
// functions write the picture that the file keeps of its canvas as a PNG file, and answer 0 when they cannot.
#pragma once

extern "C" {
int sqlite_from_clip(const char* source, const char* png);
int sqlite_from_lip(const char* source, const char* png);
}
