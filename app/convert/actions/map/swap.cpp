// Exchanges red, green and blue.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

QWidget* createSwapPanel();

namespace {

class ProcessConvertSwap : public ProcessBase {
public:
    ProcessConvertSwap() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Swap component")) {}

    QWidget* createPanel() const override { return createSwapPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The stored number is the library's own code for the exchange and is passed on unchanged.
        return !tvkSwapColors(bitmap, nullptr, nullptr, params["method"].toInt());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // A name's place in this list is the number that process() passes on, so the order must
        // not change. Method 1 gives "-swap bgr", and a number outside the list, such as -1 or 7,
        // gives the last name.
        const QByteArrayList orders = {"rbg", "bgr", "brg", "grb", "gbr"};
        return "-swap " + orders.value(params["method"].toInt(), orders.last());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createSwap()
{
    return std::make_unique<ProcessConvertSwap>();
}
