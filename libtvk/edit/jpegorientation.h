// The EXIF orientation of a JPEG file, which says how to turn the picture for display.
#pragma once

#include "libtvk/edit/jpegsections.h"

// The orientation after an additional turn; `code` is a tvkLosslessCode from 1 to 3.
int jpegTurnedOrientation(int orientation, int code);

// Both use the first EXIF block that has an orientation, and return false if none has. Setting it also
// updates a copy in the XMP packet.
bool jpegGetOrientation(JPEG_SECTIONS* jpeg, int* orientation);
bool jpegSetOrientation(JPEG_SECTIONS* jpeg, int orientation);
