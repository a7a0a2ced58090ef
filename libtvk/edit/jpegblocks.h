// The 8 x 8 blocks of a JPEG picture, moved without loss. The results are those of the jpegtran program.
#pragma once

#include "libtvk/formats/jpeg/codec.h"

// Bears the number of the EXIF orientation whose pictures it makes upright.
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
    int x = 0, y = 0, width = 0, height = 0;  // of the moved picture; without a width all of it
};

// Codes the picture, whose header the decoder has read, with the best Huffman tables. False when it is
// damaged, or the rectangle does not lie in it.
bool jpegMoveBlocks(JpegDecoder* from, JpegEncoder* to, const JpegRecoding& recoding);
