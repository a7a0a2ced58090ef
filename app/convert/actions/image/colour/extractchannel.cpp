// Makes a grey picture of one channel.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/tone.h"

QWidget* createExtractChannelPanel();

namespace {

class ProcessConvertExtractChan : public ProcessBase {
public:
    ProcessConvertExtractChan()
        : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Extract channel"))
    {
    }

    QWidget* createPanel() const override { return createExtractChannelPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The channel number is passed on unchecked, so the operation decides which ones it
        // accepts. Its result of 0 means success and becomes true.
        return !tvkExtractChannel(bitmap, nullptr, params["channel"].toInt());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // Writes the same number that process uses, without translating it to a name: channel 2
        // gives "-extract 2".
        return QString("-extract %1").arg(params["channel"].toInt()).toUtf8();
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createExtractChannel()
{
    return std::make_unique<ProcessConvertExtractChan>();
}
