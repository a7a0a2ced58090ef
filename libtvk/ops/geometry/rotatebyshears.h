#pragma once

#include "libtvk/api/bitmap.h"

// Turns a picture of whole bytes by up to 45 degrees, against the clock as its rows are stored, with smooth
// edges. The background is a pixel of the picture.
short tvkRotateByShears(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* background, double angle);
