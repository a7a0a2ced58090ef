/*
 * Walks once through the commands of a picture and lists its bitmaps and JPEG files as pieces,
 * with their places, for a later reading of the pixels. Each command is passed on by its opcode;
 * most are only skipped, but a few change the origin or the frame, or show that there is more than
 * bitmaps. The walk depends on order, since the origin and the last QuickTime picture affect the
 * commands after them. Each operand has to be passed exactly, because the next opcode follows it.
 */
#include "libtvk/formats/pict/contents.h"

#include <algorithm>
#include <cmath>

namespace {

enum Opcode {
    Origin = 0x0C,
    PixelPattern = 0x12,  // and the next two opcodes
    FirstLine = 0x20,
    LastLine = 0x23,
    FirstText = 0x28,
    LastText = 0x2B,
    FirstShape = 0x30,
    LastShape = 0x8F,
    Comment = 0xA1,
    EndOfPicture = 0xFF,
    Header = 0xC00,
    QuickTime = 0x8200,
};

// The operands of opcodes: `bytes` fixed bytes, then optionally a length of `lengthBytes` bytes and that much
// data. `counted` bytes of the length are the length field itself. Unlisted opcodes have no operand.
const struct {
    int first, last;
    size_t bytes;
    int lengthBytes = 0;
    size_t counted = 0;
} PictOpcodeTable[] = {
    {0x01, 0x01, 0, 2, 2}, {0x02, 0x02, 8},    {0x03, 0x03, 2},    {0x04, 0x04, 1},
    {0x05, 0x05, 2},       {0x06, 0x07, 4},    {0x08, 0x08, 2},    {0x09, 0x0A, 8},
    {0x0B, 0x0C, 4},       {0x0D, 0x0D, 2},    {0x0E, 0x0F, 4},    {0x10, 0x10, 8},
    {0x11, 0x11, 1},       {0x15, 0x16, 2},    {0x1A, 0x1B, 6},    {0x1D, 0x1D, 6},
    {0x1F, 0x1F, 6},       {0x20, 0x20, 8},    {0x21, 0x21, 4},    {0x22, 0x22, 6},
    {0x23, 0x23, 2},       {0x24, 0x27, 0, 2}, {0x28, 0x28, 4, 1}, {0x29, 0x2A, 1, 1},
    {0x2B, 0x2B, 2, 1},    {0x2C, 0x2F, 0, 2}, {0x30, 0x37, 8},    {0x40, 0x47, 8},
    {0x50, 0x57, 8},       {0x60, 0x67, 12},   {0x68, 0x6F, 4},    {0x70, 0x77, 0, 2, 2},
    {0x80, 0x87, 0, 2, 2}, {0x92, 0x97, 0, 2}, {0x9C, 0x9F, 0, 2}, {0xA0, 0xA0, 2},
    {0xA1, 0xA1, 2, 2},    {0xA2, 0xAF, 0, 2}, {0xD0, 0xFE, 0, 4}, {0x8100, 0xFFFF, 0, 4},
};

void skipCounted(ByteReader& in, int lengthBytes, size_t counted)
{
    const size_t length = lengthBytes == 1 ? in.u8() : lengthBytes == 2 ? in.be16() : in.be32();
    // A length of 10 that counts its own 2 bytes leaves 8 to skip. The minimum keeps a length
    // below `counted` from wrapping round.
    in.skip(length - std::min(length, counted));
}

void skipOperand(ByteReader& in, int opcode)
{
    // Here the high byte of the opcode is the number of words that follow: 0x0C00 has 24 bytes.
    if (opcode >= 0x100 && opcode < 0x8000)
        return in.skip(size_t(opcode >> 8) * 2);
    for (const auto& row : PictOpcodeTable)
        if (opcode >= row.first && opcode <= row.last) {
            in.skip(row.bytes);
            if (row.lengthBytes)
                skipCounted(in, row.lengthBytes, row.counted);
            return;
        }
}

PictBox moved(PictBox box, double x, double y)
{
    return {box.left + x, box.top + y, box.right + x, box.bottom + y};
}

bool isText(int opcode)
{
    return opcode >= FirstText && opcode <= LastText;
}

// The low three bits of a shape's opcode say what is done with it. Erasing isn't counted as
// drawing: 0x30 counts, 0x32 doesn't.
bool draws(int opcode)
{
    const int eraseVerb = 2;
    return (opcode >= FirstLine && opcode <= LastLine) || isText(opcode) ||
           (opcode >= FirstShape && opcode <= LastShape && (opcode & 7) != eraseVerb);
}

}  // namespace

PictContents::PictContents(ByteReader& in, const PictBox& frame, bool isSecondVersion) : m_frame(frame)
{
    while (!m_hasEnd) {
        // Opcodes of the second version start at even positions, so an operand of odd length is
        // followed by a filling byte.
        if (isSecondVersion)
            in.skip(in.position() & 1);
        const int opcode = isSecondVersion ? in.be16() : in.u8();
        // Tested before the opcode is used, since it may have been read past the end.
        if (in.cut())
            break;
        take(in, opcode);
    }
    const size_t longestEnding = 32;
    // Without a closing command, a long rest after the last pixels is taken for content that
    // wasn't understood, and a short one for a mere ending.
    m_holdsMore |= !m_hasEnd && !m_pieces.empty() && in.size() - m_pixelsEnd > longestEnding;
}

// A missing end alone is not enough: if one piece reaches the lower right corner of the frame, the
// picture is taken as complete.
bool PictContents::isCut() const
{
    const auto reachesEnd = [&](const PictPiece& piece) {
        return piece.to.right >= m_frame.right && piece.to.bottom >= m_frame.bottom;
    };
    return !m_hasEnd && std::none_of(m_pieces.begin(), m_pieces.end(), reachesEnd);
}

void PictContents::take(ByteReader& in, int opcode)
{
    // An even opcode and the odd one after it are treated alike here, but takePixels still gets
    // the real one.
    const int first = opcode & ~1;
    if (opcode == EndOfPicture) {
        m_hasEnd = true;
    } else if (first == PlainBits || first == PackedBits || first == DirectBits) {
        takePixels(in, opcode);
    } else if (opcode == QuickTime) {
        takeQuickTime(in);
    } else if (opcode >= PixelPattern && opcode < PixelPattern + 3) {
        tvkSkipPictPattern(in);
    } else {
        const size_t place = in.position();
        skipOperand(in, opcode);
        // The operand is passed as a reader of its own, so takeOther may read as little of it as
        // it likes while `in` is already at the next command.
        takeOther(ByteReader(in.data() - (in.position() - place), in.position() - place), opcode);
    }
}

void PictContents::takeOther(ByteReader operand, int opcode)
{
    const int firstPostscript = 192, lastPostscript = 195, hasResolution = 0xFFFE;
    if (opcode == Origin) {
        // Moving the origin by 10 shifts later boxes by -10, hence the subtraction. The values are
        // signed: 0xFFF6 is -10.
        m_originX -= int16_t(operand.be16());
        m_originY -= int16_t(operand.be16());
    } else if (opcode == Header && operand.be16() == hasResolution) {
        // After the mark come 2 reserved bytes and two resolutions of 4 bytes each, then the
        // frame. An empty frame doesn't replace the one known so far.
        operand.skip(2 + 2 * 4);
        const PictBox frame = tvkReadPictBox(operand);
        if (!frame.isEmpty())
            m_frame = frame;
    } else if (opcode == Comment) {
        const int kind = operand.be16();
        m_holdsMore |= kind >= firstPostscript && kind <= lastPostscript;
    } else if (draws(opcode)) {
        // Text after a QuickTime picture belongs to the notice for computers without it and
        // doesn't count as a drawing.
        m_isDrawnOn |= !(isText(opcode) && m_quickTime);
    }
}

// What lies below a piece that covers everything can't be seen.
void PictContents::add(PictPiece piece)
{
    const bool isOpaque = (piece.mode & ~PictDither) == PictCopy;
    // The clipping region must cover the frame as well, or older pieces would still show around
    // it. An empty frame proves nothing, so everything is kept then.
    if (isOpaque && !m_frame.isEmpty() && piece.to.covers(m_frame) && piece.region.covers(m_frame)) {
        m_pieces.clear();
        m_isDrawnOn = false;
    }
    m_pieces.push_back(std::move(piece));
}

// Computers without QuickTime show a notice, or a plainer copy, in the place of such a picture.
bool PictContents::isSubstitute(const PictPixels& pixels) const
{
    if (!m_quickTime)
        return false;
    if (m_quickTime->isEmpty())  // its place is unknown
        return pixels.map.isBitmap;
    // One unit of difference is allowed, as the place of the QuickTime picture is computed with a
    // scale and needn't be whole.
    const auto near = [](double one, double other) { return std::abs(one - other) <= 1; };
    return (pixels.mode & ~PictDither) == PictCopy && near(pixels.to.left, m_quickTime->left) &&
           near(pixels.to.top, m_quickTime->top) && near(pixels.to.right, m_quickTime->right) &&
           near(pixels.to.bottom, m_quickTime->bottom);
}

void PictContents::takePixels(ByteReader& in, int opcode)
{
    PictPiece piece;
    PictPixels& pixels = piece.pixels.emplace(in, opcode);
    if (in.cut())
        return;
    // The reader is now at the rows. Their position is kept for later and they are skipped, which
    // brings the walk to the next command.
    piece.place = in.position();
    pixels.skipRows(in);
    m_pixelsEnd = in.position();
    // Must come before isSubstitute, because m_quickTime is also shifted by the origin.
    pixels.to = moved(pixels.to, m_originX, m_originY);
    if (isSubstitute(pixels))
        return;
    m_quickTime.reset();
    // Converts to columns and rows of the stored bitmap: with a map that starts at 100, a left
    // edge of 120 is column 20.
    piece.from = moved(pixels.from, -pixels.map.left, -pixels.map.top);
    piece.to = pixels.to;
    piece.mode = pixels.mode;
    piece.region = pixels.region;
    add(std::move(piece));
}

// Pictures that QuickTime has compressed are mostly JPEG files behind a description of varying length.
void PictContents::takeQuickTime(ByteReader& in)
{
    static const unsigned char begin[] = {0xFF, 0xD8, 0xFF};
    const size_t headSize = 68, length = in.be32(), place = in.position();
    // A length too small for the description can't be right, so all the rest is searched instead.
    // In either case no more is taken than there is.
    const size_t size = std::min(length < headSize ? in.left() : length, in.left());
    const uint8_t* const data = in.take(size);
    m_pixelsEnd = in.position();
    const uint8_t* const jpeg = std::search(data, data + size, begin, begin + sizeof begin);
    ByteReader head(data, size);
    head.skip(2);  // version
    double matrix[9];
    // Fixed-point numbers with 16 bits of fraction: 0x00018000 is 1.5. Of the nine, entries 0 and
    // 4 scale and 6 and 7 move the picture.
    for (double& value : matrix)
        value = int32_t(head.be32()) / 65536.0;
    head.skip(4 + 8);  // size and place of a matte

    PictPiece piece;
    piece.place = place + size_t(jpeg - data);
    piece.mode = head.be16();
    piece.from = tvkReadPictBox(head);
    const double scaleX = matrix[0], scaleY = matrix[4];
    piece.to = moved({piece.from.left * scaleX, piece.from.top * scaleY, piece.from.right * scaleX,
                      piece.from.bottom * scaleY},
                     matrix[6] + m_originX, matrix[7] + m_originY);
    m_quickTime = piece.to;
    // No JPEG file was found, so the data is in some other compression and is only reported.
    if (jpeg == data + size)
        m_holdsMore = true;
    else
        add(std::move(piece));
}
