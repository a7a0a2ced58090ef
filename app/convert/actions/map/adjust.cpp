// Brightness, contrast and gamma.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

// Passes brightness, contrast and gamma to the library in a single call, and writes the same three
// values as options for the command line.
QWidget* createAdjustPanel();

namespace {

class ProcessConvertAdjust : public ProcessBase {
public:
    ProcessConvertAdjust() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Adjust"), "cmd_balance.svg") {}

    QWidget* createPanel() const override { return createAdjustPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        return !tvkAdjust(bitmap, nullptr, nullptr, params["brightness"].toInt(), params["contrast"].toInt(),
                          params["gamma"].toDouble());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        QByteArray text;
        // A brightness or contrast of 0 changes nothing, so its option is left out. If all three
        // are left out, the text is empty.
        if (const int brightness = params["brightness"].toInt())
            text += "-brightness " + QByteArray::number(brightness) + ' ';
        if (const int contrast = params["contrast"].toInt())
            text += "-contrast " + QByteArray::number(contrast) + ' ';
        // A missing or unreadable gamma is read as 0 and gets no option. A gamma of 1 is still
        // written.
        if (const double gamma = params["gamma"].toDouble(); gamma > 0.001)
            text += "-gamma " + QByteArray::number(gamma) + ' ';
        return text;
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createAdjust()
{
    return std::make_unique<ProcessConvertAdjust>();
}
