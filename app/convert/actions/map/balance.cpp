// Makes each of red, green and blue stronger or weaker.
#include "app/convert/actions/map/channeltables.h"
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

// Hands three amounts to the library, in the order red, green, blue, after making sure that a grey
// picture can hold the result.
QWidget* createBalancePanel();

namespace {

class ProcessConvertRGB : public ProcessBase {
public:
    ProcessConvertRGB() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Color balance")) {}

    QWidget* createPanel() const override { return createBalancePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const int amounts[3] = {params["red"].toInt(), params["green"].toInt(), params["blue"].toInt()};
        // Equal amounts, such as 10, 10, 10, keep grey pixels grey, so the picture need not grow
        // to true colour. 10, 0, 0 would tint them.
        const bool addsColour = amounts[0] != amounts[1] || amounts[0] != amounts[2];
        // The conversion has to come before the balance, and its failure skips it.
        return (!addsColour || letTakeColour(bitmap)) && !tvkBalance(bitmap, nullptr, nullptr, amounts);
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        return QString("-balance %1 %2 %3")
            .arg(params["red"].toInt())
            .arg(params["green"].toInt())
            .arg(params["blue"].toInt())
            .toUtf8();
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createBalance()
{
    return std::make_unique<ProcessConvertRGB>();
}
