// Rotates pictures by an angle, or by their EXIF orientation.
#include <cmath>

#include "app/convert/actions/overlay.h"
#include "app/convert/actions/processbase.h"
#include "app/core/bridge/loadpicture.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"

QWidget* createRotatePanel();

namespace {

enum Only { allPictures = 0, onlyUpright, onlyLying };

struct Size {
    int width, height;
};

// The largest centred rectangle of the picture's aspect ratio that shows no background after the rotation.
Size cropSize(int width, int height, double angle)
{
    const double rounding = 1e-6;
    // The crop depends only on how far the picture is tilted, so sign, full turns and half turns
    // are folded away: 200 becomes 160 and then 20, and -20 becomes 20 at once.
    double degrees = fmod(fabs(angle), 360);
    if (degrees > 180)
        degrees = 360 - degrees;
    if (degrees > 135)  // the orientation is the same as before
        degrees = 180 - degrees;
    // From 90 to 135 degrees the result lies on its side. The tilt is then measured from 90, so
    // 100 counts as 10 degrees with the sides swapped.
    const bool isOnItsSide = degrees >= 90;
    const double radians = (isOnItsSide ? degrees - 90 : degrees) * M_PI / 180;

    const int shorter = std::min(width, height), longer = std::max(width, height);
    const double proportion = double(shorter) / longer;
    // A rectangle with sides L and L * proportion, tilted by the angle, spans L * sin + L *
    // proportion * cos, which must not exceed the shorter side. Solved for L, with cos taken out,
    // this is the line below. For 400 x 300 at 90 degrees the tilt is 0, so L = 300 / 0.75 = 400.
    // The small addition keeps a result such as 399.9999999 from being cut to 399.
    const int longSide = int(shorter / cos(radians) / (tan(radians) + proportion) + rounding);
    const int shortSide = int(proportion * longSide + rounding);
    // Swaps the sides for an upright picture or for a turn onto its side, but not for both: 400 x
    // 300 at 90 degrees gives 300 x 400.
    return (width >= height) != isOnItsSide ? Size{longSide, shortSide} : Size{shortSide, longSide};
}

class ProcessConvertRotate : public ProcessBase {
public:
    ProcessConvertRotate() : ProcessBase(Image, QT_TRANSLATE_NOOP("Convert", "Rotate"), "cmd_rotate.svg") {}

    QWidget* createPanel() const override { return createRotatePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const int only = params["orient"].toInt();
        // A picture that the filter leaves out counts as a success and stays as it is. Square
        // pictures pass both filters.
        if ((only == onlyUpright && bitmap->Width > bitmap->Height) ||
            (only == onlyLying && bitmap->Width < bitmap->Height))
            return true;
        return params["byexif"].toBool() ? TVK::applyEXIFOrientation(bitmap) : turnByAngle(bitmap, params);
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        if (params["byexif"].toBool())
            return "-jpegtrans exif";
        return (params["smooth"].toBool() ? "-rotate_flag smooth -rotate " : "-rotate ") +
               QByteArray::number(params["angle"].toDouble());
    }

private:
    static bool turnByAngle(TVK_BITMAP* bitmap, const ParamList& params)
    {
        const double angle = fmod(params["angle"].toDouble(), 360);
        // fmod yields NaN for an infinite angle too, so this refuses both kinds of bad input.
        if (std::isnan(angle))
            return false;
        const auto background = colourIn(*bitmap, params.color("color"));
        // Corners are uncovered only by angles that are no multiple of 90, and cropping cuts them
        // off again. In the other cases the bitmap need not make room for the colour.
        const bool isCropped = params["crop"].toBool(), showsBackground = !isCropped && fmod(angle, 90) != 0;
        if (showsBackground && tvkMakeRoomForColour(bitmap, background.data()))
            return false;
        // Has to be computed before the turn, from the original sides, as the rotation changes the
        // bitmap's Width and Height.
        const Size part = cropSize(bitmap->Width, bitmap->Height, angle);
        const auto rotate = params["smooth"].toBool() ? tvkRotate2 : tvkRotateOnColour;
        const short result = rotate(bitmap, nullptr, background.data(), angle);
        if (result || !isCropped)
            return !result;
        // Centres the part in the turned bitmap, whose sides are read anew here. An odd remainder
        // leaves the extra pixel on the right or at the bottom.
        const int rect[4] = {(bitmap->Width - part.width) / 2, (bitmap->Height - part.height) / 2, part.width,
                             part.height};
        return !tvkCrop(bitmap, nullptr, rect);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createRotate()
{
    return std::make_unique<ProcessConvertRotate>();
}
