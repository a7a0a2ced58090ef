/*
 * Defines the logging category; by default it passes warnings and worse.
 */
#include "app/output/trace.h"

Q_LOGGING_CATEGORY(outputTrace, "ravinex.output", QtWarningMsg)
