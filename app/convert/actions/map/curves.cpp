// A tone curve for all channels, or one for each.
#include <QCoreApplication>

#include "app/convert/actions/map/channeltables.h"
#include "app/convert/actions/map/curveparams.h"
#include "app/convert/actions/processbase.h"
#include "app/panels/widgets/tones/curvesview.h"

// Reads the curves from the parameters, turns them into one lookup table per channel and applies
// these to the picture.
QWidget* createCurvesPanel();

namespace {

class ProcessConvertCurves : public ProcessBase {
public:
    ProcessConvertCurves() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Curves"), "cmd_curves.svg") {}

    QWidget* createPanel() const override { return createCurvesPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const QVector<ToneCurve> curves = readCurves(params);
        // Empty when the stored count is neither 1 nor 3. The picture is still untouched then.
        if (curves.isEmpty())
            return context.fail(QCoreApplication::translate("Convert", "There must be one curve or three"));
        ChannelTables tables;
        CurvesView::getLut(tables.data(), curves);
        // A grey picture becomes true colour only if the tables differ, as they can with three
        // curves.
        return applyChannelTables(bitmap, tables);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createCurves()
{
    return std::make_unique<ProcessConvertCurves>();
}
