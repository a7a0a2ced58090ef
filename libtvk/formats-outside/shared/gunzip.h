#pragma once

#include "libtvk/core/module.h"

// Unpacks a gzip file. Returns tvkNotRecognised if it is damaged, and tvkNoMemory if it holds more than
// `most` bytes.
short tvkGunzip(const ByteReader& packed, int64_t most, ByteWriter* file);
