// SGI's codings of pictures with a large range of brightness. Rows come out with 8 bits a channel.
#pragma once

#include "libtvk/formats/tiff/codecs.h"

size_t LogL16Decode(const TiffCoded& coded, const TiffRoom& room);  // grey
size_t LogLuv24Decode(const TiffCoded& coded, const TiffRoom& room);
size_t LogLuv32Decode(const TiffCoded& coded, const TiffRoom& room);
