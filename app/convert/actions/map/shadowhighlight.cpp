// Changes the dark and the light parts, and leaves the middle tones.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

QWidget* createShadowHighlightPanel();

namespace {

class ProcessConvertShadow : public ProcessBase {
public:
    ProcessConvertShadow()
        : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Shadow-Highlight"), "cmd_shadowHighlight.svg")
    {
    }

    QWidget* createPanel() const override { return createShadowHighlightPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The shadow amount comes before the highlight amount, and since both are plain integers
        // the compiler would not notice an exchange. A status of 0 is success.
        return !tvkAdjustShadowHighlight(bitmap, nullptr, nullptr, params["shadow"].toInt(),
                                         params["highlight"].toInt());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // Each arg() fills the lowest marker that is left, so the order of the calls has to match
        // the order of the values: shadow 20 and highlight 30 give "-shadow 20 30".
        return QString("-shadow %1 %2")
            .arg(params["shadow"].toInt())
            .arg(params["highlight"].toInt())
            .toUtf8();
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createShadowHighlight()
{
    return std::make_unique<ProcessConvertShadow>();
}
