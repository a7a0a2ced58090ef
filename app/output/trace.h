// Traces of the output targets. Off unless QT_LOGGING_RULES has "ravinex.output.debug=true". They never hold
// a password, a token or a signed address.
#pragma once

#include <QLoggingCategory>

Q_DECLARE_LOGGING_CATEGORY(outputTrace)
