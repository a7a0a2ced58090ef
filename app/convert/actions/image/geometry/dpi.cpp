// Sets the resolution of pictures.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/geometry.h"
#include "libtvk/core/exif/exif.h"

QWidget* createDpiPanel();

namespace {

// The size in pixels that keeps the print size.
int resampled(int size, int oldDpi, int newDpi)
{
    const int screenDpi = 72;
    // Also keeps the divisor below from being zero or negative.
    const int64_t old = oldDpi > 0 ? oldDpi : screenDpi;
    // Adding old - 1 rounds up: 100 pixels going from 72 to 100 dpi give (10000 + 71) / 72 = 139,
    // where plain division gives 138. The product is formed in 64 bits because a large side times
    // the resolution can exceed an int.
    return int((int64_t(size) * newDpi + old - 1) / old);
}

class ProcessConvertDpi : public ProcessBase {
public:
    ProcessConvertDpi() : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Set DPI")) {}

    QWidget* createPanel() const override { return createDpiPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const int x = params["x"].toInt(), y = params["y"].toInt();
        // The resize has to come before the assignments below, since it needs the old resolution.
        // If it fails, the old resolution stays in place.
        if (params["keep"].toBool() &&
            tvkResize(bitmap, nullptr, resampled(bitmap->Width, bitmap->Xdpi, x),
                      resampled(bitmap->Height, bitmap->Ydpi, y), tvkFilterAverage))
            return false;
        bitmap->Xdpi = x;
        bitmap->Ydpi = y;
        // The metadata carry the resolution as well, and must agree with the bitmap's fields.
        EXIFSetDPI(bitmap->Metadata, x, y);
        return true;
    }

    bool changesLook() const override { return false; }

    QByteArray commandLine(const ParamList& params) const override
    {
        return "-dpi " + QByteArray::number(params["x"].toInt());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createDpi()
{
    return std::make_unique<ProcessConvertDpi>();
}
