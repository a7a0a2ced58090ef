// Texts and metadata that a load collects for the file information.
#pragma once

#include "libtvk/core/module.h"

const char* tvkCompressionText(const _ld_info& info);
const char* tvkColorModelText(int model);
// Adds a text whether the load asked for texts or not.
void tvkAddInfoText(TVK_FILEINFO* info, const char* key, const char* text, int length);
