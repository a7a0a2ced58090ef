// SGI's LogL and LogLuv codings for high dynamic range. Rows are delivered with 8 bits per channel.
#pragma once

#include "libtvk/formats/tiff/codecs.h"

size_t LogL16Decode(const TiffCoded& coded, const TiffRoom& room);  // grey
size_t LogLuv24Decode(const TiffCoded& coded, const TiffRoom& room);
size_t LogLuv32Decode(const TiffCoded& coded, const TiffRoom& room);
