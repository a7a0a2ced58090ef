// Enlarges or crops the canvas, without resampling.
#include <utility>

#include "app/convert/actions/image/cornercolour.h"
#include "app/convert/actions/image/lengths.h"
#include "app/convert/actions/image/position.h"
#include "app/convert/actions/overlay.h"
#include "app/convert/actions/processbase.h"
#include "app/convert/actions/shellword.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"

QWidget* createCanvasPanel();

namespace {

// The values of the "mode" parameter. Both square modes ignore the given size, unit and
// orientation.
enum Mode { givenSize = 0, squareOfLongestSide, squareOfShortestSide };

struct Size {
    int width, height;
};

// The panel keeps a pair of values for each kind of unit.
std::pair<double, double> givenValues(const ParamList& params, int unit)
{
    // Percentages are in "width2" and "height2", physical lengths in "width3" and "height3", and
    // any other unit reads whole pixels from "width" and "height". The range check relies on the
    // length units being numbered without a gap from inches to millimetres.
    if (unit == unitPercent)
        return {params["width2"].toDouble(), params["height2"].toDouble()};
    if (unit >= unitInches && unit <= unitMillimetres)
        return {params["width3"].toDouble(), params["height3"].toDouble()};
    return {params["width"].toInt(), params["height"].toInt()};
}

// Works out the new canvas from the picture's size alone, without a bitmap, so that process and
// updateFileInfo get the same answer from it.
Size computeSize(const Size& picture, int dpi, const ParamList& params)
{
    const int mode = params["mode"].toInt();
    if (mode == squareOfLongestSide || mode == squareOfShortestSide) {
        const auto [shortest, longest] = std::minmax(picture.width, picture.height);
        // A picture of 640 x 480 becomes 640 x 640 or 480 x 480.
        const int side = mode == squareOfLongestSide ? longest : shortest;
        return {side, side};
    }

    const int unit = params["unit"].toInt();
    auto [width, height] = givenValues(params, unit);
    // True if one is upright and the other wide: 800 x 600 given for a picture of 600 x 800 is
    // swapped to 600 x 800. If either is square, nothing is swapped.
    const bool isOtherWay = (picture.height > picture.width && width > height) ||
                            (picture.height < picture.width && width < height);
    if (params["orientation"].toBool() && isOtherWay)
        std::swap(width, height);

    Size size;
    if (unit == unitPercent)
        size = {wholePixels(width * picture.width / 100), wholePixels(height * picture.height / 100)};
    else if (unit >= unitInches && unit <= unitMillimetres)
        size = {lengthInPixels(width, unit, dpi), lengthInPixels(height, unit, dpi)};
    else
        size = {wholePixels(width), wholePixels(height)};
    // The values are then amounts to add, so this has to follow the conversion to pixels. For a
    // picture of 640 x 480, 20 and 10 pixels give 660 x 490, and 10 percent each gives 704 x 528.
    if (params["relative"].toBool())
        return {size.width + picture.width, size.height + picture.height};
    return size;
}

// A corner's colour is used with the alpha it has in the picture. A chosen colour gets its alpha
// from the separate "alpha" parameter, which overwrites the one from colourIn.
std::array<uint8_t, 4> background(const TVK_BITMAP& bitmap, const ParamList& params)
{
    const QVariant* const takesCorner = params.find("colorFlag");
    if (takesCorner && takesCorner->toBool())
        return cornerColour(bitmap, params["colorAt"].toInt());
    std::array<uint8_t, 4> colour = colourIn(bitmap, params.color("color"));
    colour[3] = uint8_t(params["alpha"].toInt());
    return colour;
}

class ProcessConvertCanvasResize : public ProcessBase {
public:
    ProcessConvertCanvasResize()
        : ProcessBase(Image, QT_TRANSLATE_NOOP("Convert", "Canvas resize"), "cmd_canvasResize.svg")
    {
    }

    QWidget* createPanel() const override { return createCanvasPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // Size and colour are both taken before the bitmap is changed below, since they depend on
        // its present dimensions and pixels.
        const Size size = computeSize({bitmap->Width, bitmap->Height}, bitmap->Xdpi, params);
        const auto colour = background(*bitmap, params);
        // The background shows only if at least one side grows. A pure crop skips making room for
        // the colour and so leaves the pixel type alone.
        const bool isEnlarged = size.width > bitmap->Width || size.height > bitmap->Height;
        return !(isEnlarged && tvkMakeRoomForColour(bitmap, colour.data())) &&
               !tvkCanvasResize(bitmap, nullptr, size.width, size.height, colour.data(),
                                params["position"].toInt());
    }

    bool changesSize() const override { return true; }

    // Predicts the size that process will produce, using the same computation and the horizontal
    // resolution for both sides. The new size is complete before either field is overwritten.
    void updateFileInfo(TVK_FILEINFO& info, const ParamList& params) const override
    {
        const Size size = computeSize({info.Width, info.Height}, info.Xdpi, params);
        info.Width = size.width;
        info.Height = size.height;
    }

    // The command line has no options for squares and physical lengths.
    QByteArray commandLine(const ParamList& params) const override
    {
        const int unit = params["unit"].toInt();
        if (params["mode"].toInt() != givenSize || (unit != unitPixels && unit != unitPercent))
            return {};
        const auto [width, height] = givenValues(params, unit);
        // A leading # marks a size relative to the picture. The percent sign comes in through the
        // second placeholder: 50 percent gives "50%", or "#50%" if relative.
        const QString word = QString(params["relative"].toBool() ? "#%1%2" : "%1%2");
        const QString end = unit == unitPercent ? "%" : "";
        return "-canvas " + shellWord(word.arg(width).arg(end)) + ' ' + shellWord(word.arg(height).arg(end)) +
               ' ' + positionName(params["position"].toInt()) + " -bgcolor " +
               colourWords(params.color("color"));
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createCanvasResize()
{
    return std::make_unique<ProcessConvertCanvasResize>();
}
