// Applies one action to a picture; used by both runs and the preview.
#pragma once

#include "app/convert/actions/processbase.h"

// Returns an empty string on success, and otherwise the error message for the user.
QString applyAction(const ProcessBase& action, const QString& source, TVK_BITMAP* bitmap,
                    const ParamList& params, const ProcessContext& context);
