// Lossless transforms of a JPEG picture's 8 x 8 blocks. The results are those of the jpegtran program.
#pragma once

#include "libtvk/formats/jpeg/codec.h"

// Each transform has the number of the EXIF orientation that it corrects.
enum JpegMove {
    MoveNone = 1,
    MoveFlipHorizontal,
    MoveTurn180,
    MoveFlipVertical,
    MoveTranspose,
    MoveTurn90,
    MoveTransverse,
    MoveTurn270,
};

inline bool swapsSides(JpegMove move)
{
    return move >= MoveTranspose;
}

struct JpegRecoding {
    JpegMove move = MoveNone;
    bool trim = false;
    int x = 0, y = 0, width = 0, height = 0;  // crop rectangle, after the move; width 0: no cropping
};

// Transforms the picture and encodes it with optimised Huffman tables. The decoder must have read the header.
// False when the picture is damaged or the crop rectangle is not inside it.
bool jpegMoveBlocks(JpegDecoder* from, JpegEncoder* to, const JpegRecoding& recoding);
