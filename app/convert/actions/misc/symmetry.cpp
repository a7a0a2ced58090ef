// Mirrors a part of pictures over the rest.
#include <QtMath>

#include "app/convert/actions/processbase.h"
#include "libtvk/api/pattern.h"

QWidget* createSymmetryPanel();

namespace {

// Must differ from every mode of tvkSymmetry, since process tests for this value first.
const int kaleidoscope = 3;  // the other methods are modes of tvkSymmetry

class ProcessConvertSymmetry : public ProcessBase {
public:
    ProcessConvertSymmetry() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Symmetry")) {}

    QWidget* createPanel() const override { return createSymmetryPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const int method = params["method"].toInt();
        // Other methods go to the library unchecked, and `sides` and `angle` play no part in them.
        if (method != kaleidoscope)
            return !tvkSymmetry(bitmap, nullptr, method);
        const int sides = params["sides"].toInt();
        if (sides < 2)
            return context.failBelowRange();
        // The panel's angle is in whole degrees, while the library takes radians: 90 becomes about
        // 1.571.
        return !tvkKaleidoscope(bitmap, nullptr, sides, qDegreesToRadians(double(params["angle"].toInt())));
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createSymmetry()
{
    return std::make_unique<ProcessConvertSymmetry>();
}
