// Shifts hue, lightness and saturation, or gives the whole picture one hue.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

// Chooses between two library operations that take the same three numbers, for the picture and for
// the command line alike.
QWidget* createHlsPanel();

namespace {

class ProcessConvertHLS : public ProcessBase {
public:
    ProcessConvertHLS() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "HLS")) {}

    QWidget* createPanel() const override { return createHlsPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // Both functions have the same signature, so one call serves either. "colorize" changes
        // the meaning of the numbers from shifts to the one hue that the picture gets.
        const auto operation = params["colorize"].toBool() ? tvkColorize : tvkAdjustHLS;
        return !operation(bitmap, nullptr, nullptr, params["hue"].toInt(), params["lightness"].toInt(),
                          params["saturation"].toInt());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // The order of hue, lightness, saturation is the same as in process().
        return QString(params["colorize"].toBool() ? "-colorize %1 %2 %3" : "-hls %1 %2 %3")
            .arg(params["hue"].toInt())
            .arg(params["lightness"].toInt())
            .arg(params["saturation"].toInt())
            .toUtf8();
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createHls()
{
    return std::make_unique<ProcessConvertHLS>();
}
