// Puts a picture in the middle of a frame that is filled with a blurred copy of it.
#include <QSize>
#include <algorithm>

#include "app/convert/actions/processbase.h"
#include "libtvk/api/compose.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/bitmap/ownedbitmap.h"

QWidget* createBlurredFramePanel();

namespace {

// The middle of the picture, scaled to cover the frame.
short makeBackground(TVK_BITMAP* picture, const QSize& frame, int blur, TVK_BITMAP* background)
{
    // Finds the largest area with the shape of the frame that fits into the picture. For a picture
    // of 400 x 300 and a square frame that is 300 x 300, cut out at (50, 0). A very long, thin
    // frame could round one side down to 0, so each side is kept at 1 or more.
    const QSize part = frame.scaled(picture->Width, picture->Height, Qt::KeepAspectRatio).expandedTo({1, 1});
    const int rect[4] = {(picture->Width - part.width()) / 2, (picture->Height - part.height()) / 2,
                         part.width(), part.height()};
    if (const short stop = tvkCrop(picture, background, rect))
        return stop;
    // The part already has the frame's proportions, apart from rounding, so this fills the frame
    // without visible stretching.
    if (const short stop = tvkResize(background, nullptr, frame.width(), frame.height(), tvkFilterAverage))
        return stop;
    const int longerSide = std::max(frame.width(), frame.height());
    // The blur is given in thousandths of the frame's longer side, so the look does not depend on
    // the size: 50 gives a radius of 50 for a side of 1000 and 200 for 4000. The product is formed
    // in 64 bits because it may not fit an int.
    return tvkStackBlur(background, nullptr, int(int64_t(blur) * longerSide / 1000));
}

class ProcessConvertBlurredFrame : public ProcessBase {
public:
    ProcessConvertBlurredFrame() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Blurred frame")) {}

    QWidget* createPanel() const override { return createBlurredFramePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const int longerSide = std::max(bitmap->Width, bitmap->Height);
        // A square frame takes its side from the picture and ignores the stored width and height.
        const QSize frame = params["square"].toBool()
                                ? QSize(longerSide, longerSide)
                                : QSize(params["width"].toInt(), params["height"].toInt());
        OwnedBitmap framed;
        // The chain stops at the first failure, and its order matters. The conversion to true
        // colour comes first so that the background and the picture have the same kind of pixels,
        // and the background is made before tvkResizeEx scales the picture it is cut from.
        if (bitmap->Type == tvkTypeBit || frame.isEmpty() || tvkMakeTrueColour(bitmap) ||
            makeBackground(bitmap, frame, params["blur"].toInt(), &framed) ||
            tvkResizeEx(bitmap, nullptr, frame.width(), frame.height(),
                        tvkResizeKeepAspect | tvkResizeEnlarge, tvkFilterAverage))
            return false;
        const int opaque = 255, useAlpha = false;  // what is transparent stays so
        // Centres the scaled picture: 400 x 300 in a frame of 1000 x 1000 becomes 1000 x 750 and
        // goes to (0, 125). The finished frame takes the place of the picture only after the copy
        // has succeeded.
        return !tvkBitblt(bitmap, nullptr, &framed, (frame.width() - bitmap->Width) / 2,
                          (frame.height() - bitmap->Height) / 2, opaque, useAlpha) &&
               !framed.handOver(bitmap, nullptr);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createBlurredFrame()
{
    return std::make_unique<ProcessConvertBlurredFrame>();
}
