// Bevels the edges of pictures.
#include "app/convert/actions/processbase.h"
#include "app/convert/actions/shellword.h"
#include "libtvk/api/border.h"

QWidget* createBorder3DPanel();

namespace {

class ProcessConvert3DBorder : public ProcessBase {
public:
    ProcessConvert3DBorder() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Border 3D")) {}

    QWidget* createPanel() const override { return createBorder3DPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const int size = params["size"].toInt();
        // A size below 1 is reported before the library is called, so the picture stays as it was.
        // The temporary that holds the colour lives until the call has returned.
        return size >= 1 ? !tvk3DButton(bitmap, nullptr, nullptr, params.color("color").data(), size)
                         : context.failBelowRange();
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // The size is followed by a space and then the colour as words, which is the order a
        // reader of the command has to expect. Both come from the same keys as in process().
        return "-border3d " + QByteArray::number(params["size"].toInt()) + ' ' +
               colourWords(params.color("color"));
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createBorder3D()
{
    return std::make_unique<ProcessConvert3DBorder>();
}
