#include "app/convert/applyaction.h"

QString applyAction(const ProcessBase& action, const QString& source, TVK_BITMAP* bitmap,
                    const ParamList& params, const ProcessContext& context)
{
    context.outcome.failure.clear();
    if (action.process(source, bitmap, params, context))
        return {};
    const QString& reason = context.outcome.failure;
    return QCoreApplication::translate("Convert", "The action \"%1\" failed")
               .arg(QCoreApplication::translate("Convert", action.name())) +
           (reason.isEmpty() ? QString() : ": " + reason);
}
