/*
 * Provides the settings object from which the template code takes its code page.
 */
#include "options.h"

MetaOptions metaOptions;
