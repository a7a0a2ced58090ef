// Resamples pictures to a new size.
#include <algorithm>
#include <cmath>
#include <utility>

#include "app/convert/actions/image/lengths.h"
#include "app/convert/actions/processbase.h"
#include "libtvk/api/geometry.h"

QWidget* createResizePanel();

namespace {

// The "mode" parameter holds these numbers, so an entry inserted in between would change the
// meaning of those after it.
enum Mode { fitBox = 0, longestSide, shortestSide, megapixels, fillBox, givenWidth, givenHeight };
// Compared with the "enlarge" parameter. A value outside this list acts like always, because
// isWanted only tests for the other two.
enum Enlarge { always = 0, onlyReduce = 1, onlyEnlarge = 2 };

struct Size {
    int width, height;
};

// Indexed by the panel's entry.
const struct {
    tvkResampleFilter filter;
    const char* name;  // on command lines
} filters[] = {
    {tvkFilterNearest, "quick"},     {tvkFilterAverage, "linear"},  {tvkFilterHermite, "hermite"},
    {tvkFilterGaussian, "gaussian"}, {tvkFilterBell, "bell"},       {tvkFilterBSpline, "bspline"},
    {tvkFilterMitchell, "mitchell"}, {tvkFilterLanczos, "lanczos"}, {tvkFilterHanning, "hanning"},
    {tvkFilterCubic, "quick"},       {tvkFilterLanczos2, "quick"},
};

const auto& filterOf(const ParamList& params)
{
    // The table has 11 entries, so a choice of 11 or more falls back to entry 0 instead of reading
    // past the end.
    const unsigned choice = params["resample"].toUInt();
    return filters[choice < std::size(filters) ? choice : 0];
}

// A side derived from the other one. Thin pictures keep at least one pixel.
int side(float value)
{
    return std::max(wholePixels(double(value)), 1);
}

Size boxInPixels(const Size& picture, int dpi, const ParamList& params)
{
    double width = params["width"].toDouble(), height = params["height"].toDouble();
    const int mode = params["mode"].toInt(), unit = params["unit"].toInt();
    // A square picture is neither upright nor lying, so its box is never turned.
    const bool isUpright = picture.height > picture.width, isLying = picture.height < picture.width;
    const bool isOtherWay = (isUpright && width > height) || (isLying && width < height);
    const bool canTurn = mode == fitBox || mode == fillBox || mode == longestSide;
    // With "orientation" on, a 1920 x 1080 box becomes 1080 x 1920 for a picture of 3000 x 4000. A
    // box with a zero side stays as it is, because zero means that this side is not given.
    if (params["orientation"].toBool() && canTurn && isOtherWay && width != 0 && height != 0)
        std::swap(width, height);

    if (unit == unitPercent) {
        // For the two side modes the width field holds the wish for the chosen side, so the
        // percentage refers to that side: 50 % with shortestSide on a 4000 x 3000 picture gives 50
        // * 3000 / 100 = 1500.
        const int side = mode == longestSide    ? std::max(picture.width, picture.height)
                         : mode == shortestSide ? std::min(picture.width, picture.height)
                                                : picture.width;
        return {wholePixels(width * side / 100), wholePixels(height * picture.height / 100)};
    }
    // Both sides use the one resolution that was passed in, which the callers take from the
    // horizontal one.
    if (unit >= unitInches && unit <= unitMillimetres)
        return {lengthInPixels(width, unit, dpi), lengthInPixels(height, unit, dpi)};
    // Pixels, and also any unit number that is out of range.
    return {wholePixels(width), wholePixels(height)};
}

// Fits the picture into the box, or covers the box if fills is set. For 4000 x 3000 and a box of
// 1000 x 500, the full width needs a height of 750. Fitting takes the box's height instead and
// gives 667 x 500; filling keeps the width and gives 1000 x 750, which overlaps the box.
Size withRatio(const Size& picture, const Size& box, bool fills)
{
    const float widthPerHeight = float(picture.width) / picture.height;
    const float heightPerWidth = float(picture.height) / picture.width;
    // Without a width, the height alone decides. If neither is given, the box is returned
    // unchanged.
    if (box.width <= 0)
        return {box.height > 0 ? side(box.height * widthPerHeight) : box.width, box.height};
    const int height = side(box.width * heightPerWidth);
    const bool takesHeight = fills ? box.height > height : box.height < height;
    if (box.height > 0 && takesHeight)
        return {side(box.height * widthPerHeight), box.height};
    return {box.width, height};
}

// A side that is not given keeps the picture's own length, so only the other one is stretched. If
// both are missing, the box is returned unchanged, as in withRatio.
Size withoutRatio(const Size& picture, const Size& box)
{
    if (box.width <= 0 && box.height <= 0)
        return box;
    return {box.width > 0 ? box.width : picture.width, box.height > 0 ? box.height : picture.height};
}

Size withMegapixels(const Size& picture, double size)
{
    // Width times height shall be the wanted number of pixels, and height is width times the
    // ratio, so the width is the root of pixels / ratio. For 4000 x 3000 and 3 megapixels:
    // sqrt(3000000 / 0.75) = 2000, and the height follows as 1500. The clamp also catches negative
    // wishes.
    const int width = int(sqrt(std::clamp(size, 0.0, 1e6) * 1e6 / (double(picture.height) / picture.width)));
    return {width, int(int64_t(picture.height) * width / picture.width)};
}

// Depends on its arguments alone. process and updateFileInfo both call it, so the size that is
// announced matches the one that is made, provided that they start from the same size and
// resolution.
Size computeSize(const Size& picture, int dpi, const ParamList& params)
{
    // The ratios below divide by both sides, so an empty picture is returned before them.
    if (picture.width < 1 || picture.height < 1)
        return picture;
    const int mode = params["mode"].toInt();
    if (mode == megapixels)
        return withMegapixels(picture, params["sizeM"].toDouble());

    const Size box = boxInPixels(picture, dpi, params);
    // Prepared ahead of the switch because several modes use it. The product is formed in 64 bits,
    // as two large sides would overflow an int.
    const Size toWidth = {box.width, side(float(int64_t(picture.height) * box.width) / picture.width)};
    switch (mode) {
        case longestSide:
        case shortestSide:
            // True if the side that the mode names is the width. Otherwise box.width becomes the
            // height: longestSide with 1000 turns 3000 x 4000 into 750 x 1000. Square pictures
            // take the second way, with the same result.
            if (mode == longestSide ? picture.width > picture.height : picture.width < picture.height)
                return toWidth;
            return {side(float(int64_t(picture.width) * box.width) / picture.height), box.width};
        case givenWidth:
            return toWidth;
        case givenHeight:
            return {side(float(int64_t(picture.width) * box.height) / picture.height), box.height};
    }
    // Only fitBox, fillBox and unknown modes get here. Without "ratio" the two are the same, since
    // withoutRatio does not know about filling.
    return params["ratio"].toBool() ? withRatio(picture, box, mode == fillBox) : withoutRatio(picture, box);
}

// One side is enough: going from 800 x 600 to 1000 x 500 counts both as a reduction and as an
// enlargement. An unchanged size counts as neither.
bool isWanted(const Size& from, const Size& to, const ParamList& params)
{
    switch (params["enlarge"].toInt()) {
        case onlyReduce:
            return from.width > to.width || from.height > to.height;
        case onlyEnlarge:
            return from.width < to.width || from.height < to.height;
    }
    return true;
}

class ProcessConvertResize : public ProcessBase {
public:
    ProcessConvertResize()
        : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Resize"), "cmd_resize.svg")
    {
    }

    QWidget* createPanel() const override { return createResizePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const Size old = {bitmap->Width, bitmap->Height};
        const Size size = computeSize(old, bitmap->Xdpi, params);
        // Skipping the picture is a success, with the bitmap left untouched.
        if (!isWanted(old, size, params))
            return true;
        // Both functions take the same arguments, so only the choice depends on the parameter.
        const auto resize = params["gamma_correct"].toBool() ? tvkResizeInLinearLight : tvkResize;
        return !resize(bitmap, nullptr, size.width, size.height, filterOf(params).filter);
    }

    bool changesSize() const override { return true; }

    // Predicts the result without any pixels. It has to make the same decisions as process,
    // including isWanted, or the size shown would differ from the one produced.
    void updateFileInfo(TVK_FILEINFO& info, const ParamList& params) const override
    {
        const Size old = {info.Width, info.Height};
        const Size size = computeSize(old, info.Xdpi, params);
        if (!isWanted(old, size, params))
            return;
        info.Width = size.width;
        info.Height = size.height;
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // The size is tried first, because an inexpressible one makes the whole command line
        // empty, not just its last part.
        const QByteArray size = sizeText(params);
        if (size.isEmpty())
            return {};
        QByteArray text;
        if (params["ratio"].toBool())
            text += "-ratio ";
        text += "-rtype " + QByteArray(filterOf(params).name) + ' ';
        const int enlarge = params["enlarge"].toInt();
        if (enlarge == onlyReduce || enlarge == onlyEnlarge)
            text += enlarge == onlyReduce ? "-rflag decr " : "-rflag incr ";
        if (params["orientation"].toBool())
            text += "-rflag orient ";
        // The size comes last, after the flags. Example: "-ratio -rtype lanczos -rflag decr
        // -resize longest 1000 ".
        return text + size;
    }

private:
    // Empty if the command line cannot express the size: a bounding box instead would give a different
    // result.
    static QByteArray sizeText(const ParamList& params)
    {
        const int unit = params["unit"].toInt(), mode = params["mode"].toInt();
        // fillBox is refused only together with "ratio": without it, computeSize treats fillBox
        // like fitBox, and "-resize" can express that.
        if ((unit != unitPixels && unit != unitPercent) || mode == megapixels || mode == givenWidth ||
            mode == givenHeight || (mode == fillBox && params["ratio"].toBool()))
            return {};
        const QByteArray end = unit == unitPercent ? "% " : " ";
        const QByteArray width = QByteArray::number(params["width"].toInt()) + end;
        // These modes use the width field alone, as computeSize does.
        if (mode == longestSide || mode == shortestSide)
            return (mode == longestSide ? "-resize longest " : "-resize shortest ") + width;
        return "-resize " + width + QByteArray::number(params["height"].toInt()) + end;
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createResize()
{
    return std::make_unique<ProcessConvertResize>();
}
