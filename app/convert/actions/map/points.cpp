// Stretches the levels between a black and a white point.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

QWidget* createPointsPanel();

namespace {

class ProcessConvertPoints : public ProcessBase {
public:
    ProcessConvertPoints() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Black/White Points")) {}

    QWidget* createPanel() const override { return createPointsPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // Both points are read as whole numbers, black before white. A status other than 0 means
        // failure and comes back as false.
        return !tvkLevels(bitmap, nullptr, nullptr, params["black"].toInt(), params["white"].toInt());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // Uses the same conversion to whole numbers as process(), so the text names the values
        // that are applied: black 10 and white 240 give "-levels 10 240".
        return QString("-levels %1 %2").arg(params["black"].toInt()).arg(params["white"].toInt()).toUtf8();
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createPoints()
{
    return std::make_unique<ProcessConvertPoints>();
}
