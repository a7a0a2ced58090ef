// Straightens scanned pages.
#include "app/convert/actions/overlay.h"
#include "app/convert/actions/processbase.h"
#include "libtvk/api/geometry.h"

// Declared here and defined elsewhere, so that this file needs none of the panel's own types.
QWidget* createDeskewPanel();

namespace {

const double inkBelow = 0.4;  // of white

class ProcessConvertAutoDeskew : public ProcessBase {
public:
    ProcessConvertAutoDeskew() : ProcessBase(Image, QT_TRANSLATE_NOOP("Convert", "Automatic deskew")) {}

    QWidget* createPanel() const override { return createDeskewPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // find returns null if the parameter is absent, which then counts as off.
        const QVariant* const smooth = params.find("smooth");
        // The library returns non-zero on failure, hence the negation. The converted colour is a
        // temporary that lives until the call has ended, so its data pointer stays valid for the
        // call.
        return !tvkDeskew2(bitmap, nullptr, nullptr, colourIn(*bitmap, params.color("color")).data(),
                           inkBelow, smooth && smooth->toBool());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createAutoDeskew()
{
    return std::make_unique<ProcessConvertAutoDeskew>();
}
