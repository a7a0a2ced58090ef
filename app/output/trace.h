// The debug log of the output targets. Off unless QT_LOGGING_RULES has "ravinex.output.debug=true". It never
// contains a password, a token or a signed URL.
#pragma once

#include <QLoggingCategory>

Q_DECLARE_LOGGING_CATEGORY(outputTrace)
