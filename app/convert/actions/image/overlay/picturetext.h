#pragma once

#include "app/convert/actions/processcontext.h"
#include "libtvk/api/bitmap.h"

// Expands a text template for the picture that an action is working on.
QString pictureText(const QString& tmpl, const QString& source, const TVK_BITMAP* bitmap,
                    const ProcessContext& context);
