// Makes a colour transparent, and wipes out the colours that transparency hides.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/pixeltype.h"

QWidget* createEmptyPanel();
QWidget* createTransparentColourPanel();

namespace {

class ProcessConvertRemoveColor : public ProcessBase {
public:
    ProcessConvertRemoveColor()
        : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Transparent color"))
    {
    }

    QWidget* createPanel() const override { return createTransparentColourPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // Pixels are matched against "color" within "tolerance". The operation's 0 for success
        // becomes true.
        return !tvkHideColor(bitmap, nullptr, params.color("color").data(), params["tolerance"].toInt());
    }
};

// Has no parameters, hence the empty panel and the ignored list in process.
class ProcessConvertRemoveAlpha : public ProcessBase {
public:
    ProcessConvertRemoveAlpha()
        : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Clear transparent pixels"))
    {
    }

    QWidget* createPanel() const override { return createEmptyPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList&, const ProcessContext&) const override
    {
        // A picture whose type has no alpha channel counts as done and stays unchanged, so a batch
        // with mixed pictures doesn't fail on the opaque ones. Only for alpha types does the
        // result depend on the operation.
        return !(bitmap->Type & tvkAlphaTypes) || !tvkClearTransparentPixels(bitmap, nullptr);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createTransparentColour()
{
    return std::make_unique<ProcessConvertRemoveColor>();
}

std::unique_ptr<ProcessBase> createClearTransparent()
{
    return std::make_unique<ProcessConvertRemoveAlpha>();
}
