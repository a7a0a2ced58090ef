// One action on a picture, in a run and in the preview alike.
#pragma once

#include "app/convert/actions/processbase.h"

// Empty when the picture is as asked, and else the line that tells the user why it is not.
QString applyAction(const ProcessBase& action, const QString& source, TVK_BITMAP* bitmap,
                    const ParamList& params, const ProcessContext& context);
