// How a JPEG picture is to be turned for showing: the numbers of EXIF.
#pragma once

#include "libtvk/edit/jpegsections.h"

// Of a picture that is shown turned further by a tvkLosslessCode from 1 to 3.
int jpegTurnedOrientation(int orientation, int code);

// Both mean the first EXIF block that has one, and are false without it. A copy in the XMP packet follows.
bool jpegGetOrientation(JPEG_SECTIONS* jpeg, int* orientation);
bool jpegSetOrientation(JPEG_SECTIONS* jpeg, int orientation);
