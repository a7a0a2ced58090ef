#include "app/convert/applyaction.h"

#include "libtvk/api/pixeltype.h"
#include "libtvk/core/bitmap/ownedbitmap.h"

namespace {

// Most actions need more than black and white. One-bit pictures become grey for them; those that can leave
// them as they are, such as turns, keep them small.
bool process(const ProcessBase& action, const QString& source, TVK_BITMAP* bitmap, const ParamList& params,
             const ProcessContext& context)
{
    if (action.process(source, bitmap, params, context))
        return true;
    if (bitmap->Type != tvkTypeBit || !context.outcome.failure.isEmpty())
        return false;
    OwnedBitmap deeper;
    const short type = bitmap->TransparentIndex < 0 ? tvkToGrey : tvkToRgba;
    if (tvkConvert(bitmap, &deeper, type, tvkDitherNone) || !action.process(source, &deeper, params, context))
        return false;
    return !deeper.handOver(bitmap, nullptr);
}

}  // namespace

QString applyAction(const ProcessBase& action, const QString& source, TVK_BITMAP* bitmap,
                    const ParamList& params, const ProcessContext& context)
{
    context.outcome.failure.clear();
    if (process(action, source, bitmap, params, context))
        return {};
    const QString& reason = context.outcome.failure;
    return QCoreApplication::translate("Convert", "The action \"%1\" failed")
               .arg(QCoreApplication::translate("Convert", action.name())) +
           (reason.isEmpty() ? QString() : ": " + reason);
}
