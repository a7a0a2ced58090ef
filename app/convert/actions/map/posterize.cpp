// Leaves fewer levels in each channel.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

QWidget* createPosterizePanel();

namespace {

class ProcessConvertPosterize : public ProcessBase {
public:
    ProcessConvertPosterize() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Posterize")) {}

    QWidget* createPanel() const override { return createPosterizePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The count is passed on as it is stored, with no limits applied here. If the library
        // refuses it, its nonzero status makes this return false.
        return !tvkPosterize(bitmap, nullptr, nullptr, params["count"].toInt());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // Reads the same key in the same way as process(), so a count of 4 is written as
        // "-posterize 4".
        return QString("-posterize %1").arg(params["count"].toInt()).toUtf8();
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createPosterize()
{
    return std::make_unique<ProcessConvertPosterize>();
}
