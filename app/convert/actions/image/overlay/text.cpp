// Draws a text on pictures. The text is a template, which can insert their names, dates and metadata.
#include <QCoreApplication>
#include <algorithm>

#include "app/convert/actions/image/overlay/picturetext.h"
#include "app/convert/actions/image/overlay/textpainter.h"
#include "app/convert/actions/image/position.h"
#include "app/convert/actions/processbase.h"
#include "app/convert/actions/shellword.h"

// Turns the stored parameters of a text action into a TextSettings and hands it to paintText().
// process() first settles all lengths in pixels for the picture at hand, because percentages give
// another size for each picture. It refuses a font that is too large, and only then expands the
// template and paints. The values for painting are read through given(), so that a missing key
// means a default and not an error. commandLine() works from the same parameters, but without a
// picture.
QWidget* createTextPanel();

namespace {

// The "fontUnit" parameter holds these numbers, so their order must stay. Points have no case in
// measuredSide(), but share the default with unknown numbers.
enum Unit { points = 0, percentOfHeight, percentOfWidth, percentOfShorterSide };
enum Align { alignLeft = 0, alignCentre, alignRight };

// 12 points are 16 pixels. The dot matters: 96 / 72 in whole numbers would be 1.
const double pixelsPerPoint = 96. / 72;  // on every screen
const int largestFont = 16384;           // pixels; the font engine overflows not far above
const int mostBlur = 100;
const char* const fallbackFamily = "DejaVu Sans";

// Old scripts lack many of the keys.
QVariant given(const ParamList& params, const char* key, const QVariant& otherwise = {})
{
    const QVariant* const value = params.find(key);
    // The default replaces only a missing key. A value that is present but not a number still ends
    // as 0 in toInt().
    return value ? *value : otherwise;
}

// The side of the picture that percentages refer to; 0 if lengths are in points and pixels.
int measuredSide(const ParamList& params, const TVK_BITMAP& picture)
{
    // Without the key, toInt() of the empty QVariant gives 0, which is points.
    switch (given(params, "fontUnit").toInt()) {
        case percentOfHeight:
            return picture.Height;
        case percentOfWidth:
            return picture.Width;
        case percentOfShorterSide:
            return std::min(picture.Width, picture.Height);
        default:
            return 0;
    }
}

QFont readFont(const ParamList& params, int pixels)
{
    const QString family = given(params, "fontName").toString();
    QFont font(family);
    font.setFamilies({family, fallbackFamily});
    // Qt ignores a pixel size of 0 or less, so tiny and negative sizes become 1.
    font.setPixelSize(std::max(pixels, 1));
    font.setBold(given(params, "isBold").toBool());
    font.setItalic(given(params, "isItalic").toBool());
    font.setUnderline(given(params, "isUnderline").toBool());
    font.setStrikeOut(given(params, "isStrike").toBool());
    // Subpixel anti-aliasing is specific to one screen, and must not end up in a file.
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    font.setHintingPreference(QFont::PreferVerticalHinting);
    return font;
}

// Invalid when the part is switched off.
QColor readColour(const ParamList& params, const char* switchKey, const char* key,
                  const char* opacityKey = nullptr)
{
    // A null switchKey marks a part that cannot be switched off, such as the letters themselves.
    if (switchKey && !given(params, switchKey).toBool())
        return {};
    QColor colour = given(params, key).value<QColor>();
    // An invalid colour would mean "switched off" to the painter, so a part that is on falls back
    // to black.
    if (!colour.isValid())
        colour = Qt::black;
    // 50 percent becomes 50 * 255 / 100 = 127. Without an opacityKey the colour keeps the alpha it
    // was stored with.
    if (opacityKey)
        colour.setAlpha(std::clamp(given(params, opacityKey, 100).toInt(), 0, 100) * 255 / 100);
    return colour;
}

class ProcessConvertText : public ProcessBase {
public:
    ProcessConvertText()
        : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Text"), "cmd_addText.svg")
    {
    }

    QWidget* createPanel() const override { return createTextPanel(); }

    bool process(const QString& source, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const QString tmpl = given(params, "text").toString();
        if (tmpl.isEmpty())
            return true;
        const TextSettings settings = readSettings(params, *bitmap);
        // 12288 points are exactly 16384 pixels and still pass; 13000 points are 17333 and fail
        // before anything is painted.
        if (settings.font.pixelSize() > largestFont)
            return context.fail(QCoreApplication::translate("Convert", "The font is too large"));
        return paintText(bitmap, pictureText(tmpl, source, bitmap, context), settings);
    }

    // Lengths are written as stored, in their own unit, since there is no picture here to measure
    // them against.
    QByteArray commandLine(const ParamList& params) const override
    {
        const auto number = [&](const char* key) {
            return QByteArray::number(given(params, key).toDouble());
        };
        return "-text_font " + shellWord(given(params, "fontName").toString()) + ' ' + number("fontSize") +
               " -text_color " + colourWords(params.color("textColor")) + " -text_back " +
               colourWords(params.color("fillColor")) + " -text_flag " +
               positionName(given(params, "position").toInt()) + " -text_pos " + number("marginX") + ' ' +
               number("marginY") + " -text_rotation " + number("angle") + " -text " +
               shellWord(given(params, "text").toString());
    }

private:
    static TextSettings readSettings(const ParamList& params, const TVK_BITMAP& picture)
    {
        const int side = measuredSide(params, picture);
        const auto length = [&](const char* key) {
            // The bound keeps the later conversions to int in range, also after points have been
            // multiplied by 4/3.
            const double farthest = 1e7, value = given(params, key).toDouble();
            // On a side of 600 pixels a value of 5 percent gives 30 pixels.
            return qBound(-farthest, side ? side * value / 100 : value, farthest);
        };
        const int fontSize = int(length("fontSize")), align = given(params, "align").toInt();

        TextSettings settings;
        // A percentage has already given pixels; only points still need the factor.
        settings.font = readFont(params, side ? fontSize : qRound(fontSize * pixelsPerPoint));
        // AlignCenter centres vertically too, and letterShapes() in the text painter allows for
        // that.
        settings.alignment = align == alignCentre  ? Qt::AlignCenter
                             : align == alignRight ? Qt::AlignRight
                                                   : Qt::AlignLeft;
        settings.isSmooth = given(params, "antiAlias", true).toBool();
        settings.textColor = readColour(params, nullptr, "textColor", "textOpacity");
        settings.position = given(params, "position").toInt();
        settings.margin = {int(length("marginX")), int(length("marginY"))};
        settings.angle = given(params, "angle").toInt();
        settings.fillColor = readColour(params, "useFill", "fillColor", "fillOpacity");
        settings.borderColor = readColour(params, "useBorder", "borderColor", "borderOpacity");
        // The size is kept even when the border is off, because it then widens the filled box.
        settings.borderSize = std::max(int(length("borderSize")), 0);
        settings.fillsWidth = given(params, "fillWidth").toBool();
        settings.outlineColor = readColour(params, "useOutline", "outlineColor");
        settings.outlineSize = std::max(length("outlineSize"), 0.);
        settings.shadowColor = readColour(params, "useShadow", "shadowColor");
        settings.shadowOffset = {int(length("shadowOffsetX")), int(length("shadowOffsetY"))};
        // paintShadow() enlarges its image by twice this value on each side, so the limit also
        // bounds the memory: at most 200 pixels more per side.
        settings.shadowBlur = std::clamp(given(params, "shadowBlur").toInt(), 0, mostBlur);
        return settings;
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createText()
{
    return std::make_unique<ProcessConvertText>();
}
