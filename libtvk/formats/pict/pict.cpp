// Macintosh PICT: a list of drawing commands after 512 unused bytes. Only its bitmaps are read: lines, shapes
// and texts are not drawn. One bitmap is the picture itself; several are mostly the bands of one picture, and
// are put where the commands say.
#include "libtvk/formats/pict/pict.h"

#include <algorithm>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/core/rows/innerload.h"
#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/pict/contents.h"

namespace {

const int headerSize = 512;

short declineFormat(_ld_fileio* context)
{
    return tvkDecline(context, "APPLE pict : Bad picture's format !");
}

// Reads one piece, either kind, by the position that PictContents noted. It only refers to the
// stream and the reader, which must outlive it.
struct PictFile {
    _tvk_iostream_* stream;
    ByteReader& in;  // from the first command on

    short read(const PictPiece& piece, _ld_fileio* context) const
    {
        if (piece.pixels)
            return piece.pixels->read(in.at(piece.place), context);
        // Positions count from the first command, and `in` reaches to the end of the file, so the
        // place is found from there: 200 of 1000 bytes is 800 before the end. The casts come first
        // because an unsigned difference would wrap round.
        fseeko(stream->File, off_t(piece.place) - off_t(in.size()), SEEK_END);
        return LoadJpegData(stream, context, "Macintosh PICT 2", 0);
    }
};

// The canvas has the resolution of the largest piece. It has no size when the pieces have no places.
PictCanvas makeCanvas(const PictContents& contents)
{
    const auto area = [](const PictPiece& piece) { return piece.from.width() * piece.from.height(); };
    const std::vector<PictPiece>& pieces = contents.pieces();
    // There must be at least one piece; LoadPict comes here only with several.
    const auto largest = std::max_element(
        pieces.begin(), pieces.end(),
        [&](const PictPiece& one, const PictPiece& other) { return area(one) < area(other); });
    const PictBox &from = largest->from, &to = largest->to;
    // The scale is pixels per unit of the frame: a piece 400 pixels wide on 100 units gives 4, and
    // a frame of 200 units becomes 800 pixels. An empty place would mean a division by zero; the
    // canvas without size is then refused by isPossible.
    return to.isEmpty()
               ? PictCanvas({}, 0, 0)
               : PictCanvas(contents.frame(), from.width() / to.width(), from.height() / to.height());
}

// In a damaged file, any number of pieces can cover any area.
bool isPossible(const _tvk_iostream_* stream, const PictContents& contents, const PictCanvas& canvas)
{
    const double mostLayers = 64;
    const PictBox& frame = contents.frame();
    double layers = 0;
    // Adds up the shares of the frame that the pieces cover, each at most 1: ten bands of a tenth
    // make one layer. This limits the work of drawing, as the size of the canvas alone doesn't.
    for (const PictPiece& piece : contents.pieces())
        layers += std::min(piece.to.width() / frame.width(), 1.0) *
                  std::min(piece.to.height() / frame.height(), 1.0);
    _ld_info info;
    LoadInfoInit(&info);
    info.Width = canvas.width();
    info.Height = canvas.height();
    // The canvas may become RGBA while it is drawn, so its size is judged with 32 bits.
    info.BitsPerPlane = 32;
    return info.Width > 0 && info.Height > 0 && layers <= mostLayers && !tvkIsBomb(info, stream->Size);
}

// Without a bitmap to fill, one piece is enough to describe the picture. The size of the canvas is
// set after the reading, so that it replaces the size of that piece.
short readInformation(const PictFile& file, const PictContents& contents, const PictCanvas& canvas,
                      _ld_fileio* context)
{
    const short result = file.read(contents.pieces()[0], context);
    context->Info->Width = canvas.width();
    context->Info->Height = canvas.height();
    return result;
}

short join(const PictFile& file, const PictContents& contents, PictCanvas& canvas, _ld_fileio* context)
{
    if (!context->Bitmap)
        return readInformation(file, contents, canvas, context);
    _ld_info info = {};
    bool isDamaged = contents.isCut();
    for (const PictPiece& piece : contents.pieces()) {
        if (tvkCheck(context))
            return tvkStopped;
        // Each piece is loaded into a picture of its own, which is gone after its turn; only what
        // draw has put on the canvas remains.
        InnerLoad load(file.stream);
        const short result = load.run([&](_ld_fileio* inner) {
            tvkRefuseBombs(inner);
            return file.read(piece, inner);
        });
        // Lack of memory ends everything. After other failures the remaining pieces are still
        // drawn, and damage is remembered for the result.
        if (result == tvkNoMemory)
            return result;
        isDamaged |= result == tvkReadError || result == tvkCorrupt;
        context->PictureFlags |= load.PictureFlags;
        if (!load.picture.Data) {
            context->PictureFlags |= tvkPictureHoldsMore;
            continue;
        }
        // The description comes from the first piece that gets onto the canvas. It must be taken
        // before draw, which allocates the canvas.
        if (!canvas.picture().Data)
            info = load.toDeliver();
        if (const short failure = canvas.draw(&load.picture, piece.from, piece.to, piece.mode, piece.region))
            return failure;
    }
    if (!canvas.picture().Data)
        return isDamaged ? short(tvkCorrupt) : declineFormat(context);
    if (const short failure = canvas.finish())
        return failure;
    if (canvas.isResampled())
        context->PictureFlags |= tvkPictureFiner;
    const short result = tvkDeliverBitmap(context, &info, canvas.picture());
    // The picture is delivered even if parts are damaged, and the read error tells so. A failure
    // to deliver it goes first.
    return result == tvkOk && isDamaged ? short(tvkReadError) : result;
}

}  // namespace

short LoadPict(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint16_t firstVersion = 0x1101, secondVersion = 0x0011;
    fseeko(stream->File, headerSize, SEEK_SET);
    // Two bytes of size, eight of the frame and two of the version.
    ByteReader head(stream, 12);
    head.skip(2);  // size
    const PictBox frame = tvkReadPictBox(head);
    const uint16_t version = head.be16();
    if (version != firstVersion && version != secondVersion)
        return tvkNotRecognised;

    ByteReader in(stream);
    const bool isSecond = version == secondVersion;
    // In the second version 0x0011 is only the opcode, and a word with the number follows. In the
    // first, 0x1101 holds both.
    in.skip(isSecond ? 2 : 0);
    const PictContents contents(in, frame, isSecond);
    const std::vector<PictPiece>& pieces = contents.pieces();
    // The version is a weak sign. Only a closing command or content that can't be read shows that
    // this is a PICT file after all, and then the error is more definite.
    if (pieces.empty())
        return contents.hasEnd() || contents.holdsMore() ? declineFormat(context) : short(tvkNotRecognised);
    if (contents.holdsMore())
        context->PictureFlags |= tvkPictureHoldsMore;
    const PictFile file = {stream, in};
    // A single piece is read directly, without a canvas, and so keeps its own size and type.
    if (pieces.size() == 1) {
        const short result = file.read(pieces[0], context);
        return result == tvkOk && contents.isCut() ? short(tvkReadError) : result;
    }
    PictCanvas canvas = makeCanvas(contents);
    if (isPossible(stream, contents, canvas))
        return join(file, contents, canvas, context);
    // If the places make no sense or ask for too much, the first piece stands for the whole, and
    // the flag tells that there are others.
    context->PictureFlags |= tvkPictureHoldsMore;
    return file.read(pieces[0], context);
}

extern const FormatRows pictFormats = {
    formatRow("pict", "QuickDraw picture", "pict,pct,pic").reads(refusingBombs(LoadPict)).byContent(),
};
