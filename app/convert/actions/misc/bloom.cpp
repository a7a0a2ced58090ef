// Makes pictures glow.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/blend.h"
#include "libtvk/api/look.h"

QWidget* createBloomPanel();

namespace {

// The numbers are the values stored under "method", so the order must stay as it is.
enum Method { vivid, screen };  // any other is soft light

class ProcessConvertBloom : public ProcessBase {
public:
    ProcessConvertBloom() : ProcessBase({Misc, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Bloom")) {}

    QWidget* createPanel() const override { return createBloomPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const int method = params["method"].toInt(), blur = params["blur"].toInt(),
                  opacity = params["opacity"].toInt();
        // Comes before either library call, so values below the range leave the picture untouched.
        if (blur < 0 || opacity < 0)
            return context.failBelowRange();
        // The two operations take their amounts in opposite order: opacity before blur here, blur
        // before opacity in tvkBloom.
        if (method == vivid)
            return !tvkVividBlur(bitmap, nullptr, opacity, blur);
        // Method 1 blends as screen; 2, or an unknown number such as -1, blends as soft light.
        return !tvkBloom(bitmap, nullptr, method == screen ? tvkBlendScreen : tvkBlendSoftLight2, blur,
                         opacity);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createBloom()
{
    return std::make_unique<ProcessConvertBloom>();
}
