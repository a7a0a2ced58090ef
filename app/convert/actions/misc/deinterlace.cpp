// Takes the comb pattern out of frames of interlaced video.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/distort.h"

QWidget* createDeinterlacePanel();

namespace {

// Both keys store flag bits and not the indexes of entries, so they can simply be joined. Whatever
// is stored under them must therefore be the library's own values.
unsigned flagsOf(const ParamList& params)
{
    return params["eliminate"].toUInt() | params["new_fields"].toUInt();
}

class ProcessConvertDeinterlace : public ProcessBase {
public:
    ProcessConvertDeinterlace() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "De-interlace")) {}

    QWidget* createPanel() const override { return createDeinterlacePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        return !tvkDeinterlace(bitmap, nullptr, nullptr, flagsOf(params));
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        const unsigned flags = flagsOf(params);
        // Translates the flags back into words: none set gives "-deinter odd int", and both set
        // give "-deinter even dup". The brackets are needed because + binds more tightly than the
        // choice.
        return QByteArray("-deinter ") + (flags & tvkDeinterlaceOddRows ? "even " : "odd ") +
               (flags & tvkDeinterlaceDuplicate ? "dup" : "int");
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createDeinterlace()
{
    return std::make_unique<ProcessConvertDeinterlace>();
}
