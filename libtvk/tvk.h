// Quorvane: reads, changes and writes pictures of many formats.
//
// A program calls tvkInitLibraryEx once, then tvkLoad, the operations and tvkSave with records of its own.
// All functions may run on several threads at once, each with its own records.
// An operation with a destination builds its result there; without one the result replaces the source.
//
// This header is the whole interface. Sources of this project include only the parts that they use, so that a
// new declaration has few of them compiled again.
#pragma once

#include "libtvk/api/bitmap.h"
#include "libtvk/api/blend.h"
#include "libtvk/api/border.h"
#include "libtvk/api/compose.h"
#include "libtvk/api/distort.h"
#include "libtvk/api/effect.h"
#include "libtvk/api/fileinfo.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/histogram.h"
#include "libtvk/api/library.h"
#include "libtvk/api/load.h"
#include "libtvk/api/look.h"
#include "libtvk/api/metadata.h"
#include "libtvk/api/pattern.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/profile.h"
#include "libtvk/api/result.h"
#include "libtvk/api/save.h"
#include "libtvk/api/tone.h"
