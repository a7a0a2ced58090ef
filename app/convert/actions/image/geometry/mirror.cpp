// Mirrors pictures.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/geometry.h"

QWidget* createMirrorPanel();

namespace {

class ProcessConvertMirror : public ProcessBase {
public:
    ProcessConvertMirror() : ProcessBase(Image, QT_TRANSLATE_NOOP("Convert", "Mirror")) {}

    QWidget* createPanel() const override { return createMirrorPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // Both functions have the same signature, so the condition picks one and the call is
        // written once. Non-zero means failure.
        return !(swapsColumns(params) ? tvkFlipHorizontal : tvkFlipVertical)(bitmap, nullptr, nullptr);
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        return swapsColumns(params) ? "-xflip" : "-yflip";
    }

private:
    // Shared by process and commandLine, so that both read the parameter alike. A missing or
    // non-numeric value converts to 0 and thus flips vertically; any other number flips
    // horizontally.
    static bool swapsColumns(const ParamList& params) { return params["method"].toInt() != 0; }
};

}  // namespace

std::unique_ptr<ProcessBase> createMirror()
{
    return std::make_unique<ProcessConvertMirror>();
}
