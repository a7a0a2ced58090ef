// The part of the PackJPG API that is used here.
#pragma once

extern "C" {

// Restores the original JPEG file from a packed one. `message` must have room for 256 characters.
bool convert_packJPG(const char* source, const char* target, char* message);
}
