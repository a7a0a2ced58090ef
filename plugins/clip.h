// The Clip Studio plug-in, which the picture library loads as "clip.so" from the plug-in folder. Both
// functions write the file's stored canvas preview to a PNG file, and return 0 on failure.
#pragma once

extern "C" {
int sqlite_from_clip(const char* source, const char* png);
int sqlite_from_lip(const char* source, const char* png);
}
