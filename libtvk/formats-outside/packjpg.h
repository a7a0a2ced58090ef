// The part of the PackJPG API that is used here.
#pragma once

extern "C" {

// Turns a packed file into the JPEG file that it was. The message has room for 256 characters.
bool convert_packJPG(const char* source, const char* target, char* message);
}
