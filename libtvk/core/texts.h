// Texts and metadata that a load collects for the file information.
#pragma once

#include "module.h"

// As much of the text as fits, always closed by a zero.
template <size_t size>
void tvkSetText(char (&to)[size], const char* text)
{
    const size_t length = strnlen(text, size - 1);
    memcpy(to, text, length);
    to[length] = 0;
}

const char* tvkCompressionText(const _ld_info& info);
const char* tvkColorModelText(int model);
// Adds a text whether the load asked for texts or not.
void tvkAddInfoText(TVK_FILEINFO* info, const char* key, const char* text, int length);
