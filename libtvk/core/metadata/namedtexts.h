// The texts of PNG files, such as "Title" and "Author", as a metadata entry: a 32-bit count, then that many
// pairs of zero-terminated key and text.
#pragma once

#include <string>
#include <vector>

#include "libtvk/api/metadata.h"

struct tvkNamedText {
    std::string key, text;  // in UTF-8
};

std::vector<tvkNamedText> tvkNamedTexts(const _tvk_metadatentry* list);
// Replaces the entry's texts, and removes it when there are none. False when out of memory.
bool tvkSetNamedTexts(_tvk_metadatentry** list, const std::vector<tvkNamedText>& texts);

// Old files have Latin-1 where UTF-8 is expected.
std::string tvkToUtf8(const std::string& text);
