// Cuts away a picture's background: at its sides, or wherever it fills a row or a column.
#include "app/convert/actions/image/cornercolour.h"
#include "app/convert/actions/processbase.h"
#include "app/convert/actions/shellword.h"
#include "libtvk/api/geometry.h"

QWidget* createAutoCropPanel();

namespace {

// Method 0 takes the background from a corner of the picture, any other from the "color"
// parameter.
bool takesCorner(const ParamList& params)
{
    return params["method"].toInt() == 0;
}

// Shared by both actions, which therefore agree on what counts as background. A corner brings its
// own alpha, while a chosen colour is treated as opaque.
std::array<uint8_t, 4> background(const TVK_BITMAP& bitmap, const ParamList& params)
{
    if (takesCorner(params))
        return cornerColour(bitmap, params["position"].toInt());
    const auto colour = params.color("color");
    return {colour[0], colour[1], colour[2], 255};
}

class ProcessConvertAutoCrop : public ProcessBase {
public:
    ProcessConvertAutoCrop() : ProcessBase(Image, QT_TRANSLATE_NOOP("Convert", "Automatic crop")) {}

    QWidget* createPanel() const override { return createAutoCropPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const QVariant* const sides = params.find("direction");
        // Without a "direction" parameter all sides are cropped; otherwise its value is passed on
        // as a set of flags. The array returned by background lives until the end of this full
        // expression, so its data stays valid during the call.
        return !tvkAutoCropEx(bitmap, nullptr, background(*bitmap, params).data(),
                              params["tolerance"].toInt(), sides ? sides->toUInt() : unsigned(tvkAllSides));
    }

    // The command line has no options for corners and sides.
    QByteArray commandLine(const ParamList& params) const override
    {
        // An empty result stands for an action that can't be exported.
        if (takesCorner(params))
            return {};
        return "-autocrop " + QByteArray::number(params["tolerance"].toInt()) + ' ' +
               colourWords(params.color("color"));
    }
};

// Uses the same panel and parameters as the automatic crop, but passes no sides on, so "direction"
// has no effect here.
class ProcessConvertZealousCrop : public ProcessBase {
public:
    ProcessConvertZealousCrop() : ProcessBase(Image, QT_TRANSLATE_NOOP("Convert", "Zealous crop")) {}

    QWidget* createPanel() const override { return createAutoCropPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        return !tvkZealousCrop(bitmap, nullptr, background(*bitmap, params).data(),
                               params["tolerance"].toInt());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createAutoCrop()
{
    return std::make_unique<ProcessConvertAutoCrop>();
}

std::unique_ptr<ProcessBase> createZealousCrop()
{
    return std::make_unique<ProcessConvertZealousCrop>();
}
