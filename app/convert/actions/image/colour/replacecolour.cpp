// Replaces one colour with another.
#include "app/convert/actions/processbase.h"
#include "app/convert/actions/shellword.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/tone.h"

QWidget* createReplaceColourPanel();

namespace {

class ProcessConvertReplaceColor : public ProcessBase {
public:
    ProcessConvertReplaceColor()
        : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Replace color"))
    {
    }

    QWidget* createPanel() const override { return createReplaceColourPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const int tolerance = params["tolerance"].toInt();
        // With a tolerance of 0, a palette picture can keep its type, because changing the
        // matching entries is enough. With a tolerance of 10, or for another pixel type, the
        // picture is first made true colour.
        const bool changesEntries = bitmap->Type == tvkTypePalette && tolerance == 0;  // exact ones only
        // The conversion runs only when entries can't be changed, and its failure skips the
        // replacement.
        return (changesEntries || !tvkMakeTrueColour(bitmap)) &&
               !tvkReplaceColorEx(bitmap, params.color("src_color").data(), params.color("dst_color").data(),
                                  tolerance);
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // The order is source colour, new colour, tolerance, the same as in the call of the
        // operation.
        return "-replace_ex " + colourWords(params.color("src_color")) + ' ' +
               colourWords(params.color("dst_color")) + ' ' + QByteArray::number(params["tolerance"].toInt());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createReplaceColour()
{
    return std::make_unique<ProcessConvertReplaceColor>();
}
