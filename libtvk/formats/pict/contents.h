// What a walk through a picture's drawing commands finds.
#pragma once

#include <optional>

#include "libtvk/formats/pict/canvas.h"
#include "libtvk/formats/pict/pixels.h"

struct PictPiece {
    std::optional<PictPixels> pixels;  // none for a JPEG file
    size_t place = 0;                  // of the rows or the JPEG file
    PictBox from, to;                  // the part that is drawn, in pixels, and its place in the frame
    int mode = PictCopy;
    PictRegion region;
};

class PictContents {
public:
    // From the first command on. Those of the second version are words.
    PictContents(ByteReader& in, const PictBox& frame, bool isSecondVersion);

    const PictBox& frame() const { return m_frame; }
    const std::vector<PictPiece>& pieces() const { return m_pieces; }
    bool hasEnd() const { return m_hasEnd; }
    bool isCut() const;  // some programs leave out only the closing command
    // Drawings, or bitmaps that can't be read.
    bool holdsMore() const { return m_holdsMore || m_isDrawnOn; }

private:
    void take(ByteReader& in, int opcode);
    void takePixels(ByteReader& in, int opcode);
    void takeQuickTime(ByteReader& in);
    void takeOther(ByteReader operand, int opcode);
    void add(PictPiece piece);
    bool isSubstitute(const PictPixels& pixels) const;

    PictBox m_frame;
    double m_originX = 0, m_originY = 0;
    std::vector<PictPiece> m_pieces;
    std::optional<PictBox> m_quickTime;  // the place of the last QuickTime picture, until other pixels follow
    size_t m_pixelsEnd = 0;              // of the last piece
    bool m_hasEnd = false, m_holdsMore = false, m_isDrawnOn = false;
};
