// Breaks pictures into cells of one colour.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/distort.h"

QWidget* createCrystallizePanel();

namespace {

class ProcessConvertCrystallize : public ProcessBase {
public:
    ProcessConvertCrystallize() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Crystallize")) {}

    QWidget* createPanel() const override { return createCrystallizePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The method goes on as the stored number, fade as yes or no, and the last three as real
        // numbers. Those three share a type, so an exchange of scale, random and edge would
        // compile without a warning. A status of 0 is success.
        return !tvkCrystallize(bitmap, nullptr, params["method"].toInt(), params["fade"].toBool(),
                               params["scale"].toDouble(), params["random"].toDouble(),
                               params["edge"].toDouble());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createCrystallize()
{
    return std::make_unique<ProcessConvertCrystallize>();
}
