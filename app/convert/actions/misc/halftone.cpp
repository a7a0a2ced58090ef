// Renders pictures as the halftone dots of colour printing.
#include "app/convert/actions/genericactions.h"
#include "libtvk/api/pattern.h"

namespace {

class ProcessConvertHalftone : public ProcessConvertDblValue {
public:
    ProcessConvertHalftone()
        : ProcessConvertDblValue({Misc, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Halftone"), "",
                                 {0.01, 1, "Frequency"})
    {
    }

private:
    // Hands back the library's own code, where zero is success, unlike process, which returns true
    // for success.
    short apply(TVK_BITMAP* bitmap, double frequency) const override
    {
        // The null destination makes the operation change the picture itself.
        return tvkHalftone2(bitmap, nullptr, frequency);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createHalftone()
{
    return std::make_unique<ProcessConvertHalftone>();
}
