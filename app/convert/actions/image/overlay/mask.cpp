// Fades pictures to a colour or to transparency where a mask is dark.
#include <QCoreApplication>

#include "app/convert/actions/overlay.h"
#include "app/convert/actions/picturecache.h"
#include "app/convert/actions/processbase.h"
#include "libtvk/api/blend.h"

QWidget* createMaskPanel();

namespace {

// Returns a null bitmap if the stretching fails, which process reports like an unreadable file.
Bitmap stretchedMask(const QString& path, int width, int height)
{
    // The size is part of the key, such as "mask 800 600", so pictures of different sizes do not
    // get each other's mask, while those of equal size can share one.
    return cachedPicture(path, QString("mask %1 %2").arg(width).arg(height), [&](const Bitmap& mask) {
        TVK_BITMAP stretched = {};
        return tvkStretchMask(mask.bitmap(), &stretched, width, height) ? Bitmap() : Bitmap(&stretched);
    });
}

class ProcessConvertMask : public ProcessBase {
public:
    ProcessConvertMask() : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Add mask")) {}

    QWidget* createPanel() const override { return createMaskPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const QString path = params["filename"].toString();
        // Checked apart from the reading, so that the user learns that the choice is missing and
        // not that a file with an empty name is unreadable.
        if (path.isEmpty())
            return context.fail(QCoreApplication::translate("Convert", "No mask is chosen"));
        const bool isStretched = params["stretch"].toBool();
        // The mask is first loaded in its own size, with context.stop at hand. Only if that works
        // is it replaced by the stretched one.
        Bitmap mask = cachedPicture(path, context.stop);
        if (isStretched && !mask.isNull())
            mask = stretchedMask(path, bitmap->Width, bitmap->Height);
        // Catches both a failed load and a failed stretch.
        if (mask.isNull())
            return context.fail(
                QCoreApplication::translate("Convert", "The mask could not be read: %1").arg(path));
        // tvkMask is told whether the mask has been stretched, so isStretched must match the
        // bitmap passed along with it.
        return !tvkMask(bitmap, nullptr, mask.bitmap(), params["opacity"].toInt(),
                        colourIn(*bitmap, params.color("color")).data(), isStretched, params["blur"].toBool(),
                        params["usealpha"].toBool());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createMask()
{
    return std::make_unique<ProcessConvertMask>();
}
