// Operations that give a picture another look: distortions, textures, noise, frames.
#pragma once

#include "libtvk/api/bitmap.h"
