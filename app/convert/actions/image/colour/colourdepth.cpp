// Changes the type of a picture's pixels.
#include <QColor>
#include <algorithm>

#include "app/convert/actions/processbase.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/frame/rows.h"

QWidget* createColourDepthPanel();

namespace {

// The values of the "method" parameter, so their numbers must agree with those that the panel
// stores.
enum Method { toBits = 0, toPalette, toGrey, toRgb, toRgba };

// The conversion codes are consecutive, in the order of the counts; the code for 256 follows them.
short codeOfCount(tvkConversion first, std::initializer_list<int> counts, int count)
{
    // A count that isn't listed gives the distance to the end, hence the code after the last
    // listed one. For palettes, 32 is at index 2 and gives tvkToPalette8 + 2, while 256 gives
    // tvkToPalette8 + 6.
    return short(first + (std::find(counts.begin(), counts.end(), count) - counts.begin()));
}

short conversion(const ParamList& params)
{
    switch (params["method"].toInt()) {
        case toPalette:
            return codeOfCount(tvkToPalette8, {8, 16, 32, 64, 128, 216}, params["ncompo"].toInt());
        case toGrey:
            // Grey has one more count than palettes, the 4 at the front, so the same count lies
            // one step further from its first code.
            return codeOfCount(tvkToGrey4, {4, 8, 16, 32, 64, 128, 216}, params["ncompo"].toInt());
        case toRgb:
            return tvkToRgb;
        case toRgba:
            return tvkToRgba;
        default:
            return tvkToBits;
    }
}

// Otherwise the colours hidden under transparent pixels would show.
bool layOnBackground(TVK_BITMAP* bitmap, const ParamList& params)
{
    if (!tvkIsTransparent(*bitmap))
        return true;
    QColor colour;
    // A missing or invalid colour falls back to white.
    if (!params.get("back_color", colour) || !colour.isValid())
        colour = Qt::white;
    const uint8_t background[3] = {uint8_t(colour.red()), uint8_t(colour.green()), uint8_t(colour.blue())};
    // The order matters: the bitmap becomes true colour first, then its pixels are merged with the
    // background. If the first step fails, the second is not tried.
    return !tvkMakeTrueColour(bitmap) && !tvkMergeWithAlpha(bitmap, nullptr, background);
}

// Existing transparency is kept unless "replace_alpha" is set and the pixel type has an alpha
// channel. Otherwise the whole picture gets the constant "alpha", limited to 0 to 255, so that 300
// becomes 255.
bool giveAlpha(TVK_BITMAP* bitmap, const ParamList& params)
{
    const QVariant* const replaces = params.find("replace_alpha");
    // A missing "replace_alpha" counts as false. A picture that is transparent without an alpha
    // type takes the converting path below even when the parameter is set.
    const bool isReplaced = bitmap->Type & tvkAlphaTypes && replaces && replaces->toBool();
    if (tvkIsTransparent(*bitmap) && !isReplaced)
        return !tvkConvert(bitmap, nullptr, tvkToRgba, tvkDitherNone);
    return !tvkAddAlpha(bitmap, nullptr, std::clamp(params["alpha"].toInt(), 0, 255));
}

const char* ditherWord(int dither)
{
    switch (dither) {
        case tvkDitherNone:
            return "nodither";
        case tvkDitherHalftone45:
            return "halft45";
        case tvkDitherHalftone90:
            return "halft90";
        case tvkDitherDiffusion:
            return "floyd";
        default:
            return "pattern";
    }
}

class ProcessConvertColors : public ProcessBase {
public:
    ProcessConvertColors()
        : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Change color depth"),
                      "cmd_changeColorDepth.svg")
    {
    }

    QWidget* createPanel() const override { return createColourDepthPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const short code = conversion(params);
        // Conversion to RGBA is split off before the background is laid, since merging would
        // destroy the transparency it has to keep.
        if (code == tvkToRgba)
            return giveAlpha(bitmap, params);
        return layOnBackground(bitmap, params) &&
               !tvkConvert(bitmap, nullptr, code, short(params["dither"].toInt()));
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        const int method = params["method"].toInt(), dither = params["dither"].toInt();
        if (method == toBits)
            return QByteArray("-binary ") + ditherWord(dither);
        // The command line only says whether to dither, not how: grey with 16 shades and a nonzero
        // dither gives "-dither -grey 16".
        if (method == toPalette || method == toGrey)
            return QByteArray(dither ? "-dither " : "") + (method == toGrey ? "-grey " : "-colors ") +
                   QByteArray::number(params["ncompo"].toInt());
        // RGBA gives an empty text, as no option is written for it.
        return method == toRgb ? "-truecolors" : "";
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createColourDepth()
{
    return std::make_unique<ProcessConvertColors>();
}
