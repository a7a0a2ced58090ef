#pragma once

#include "libtvk/core/module.h"

// The rows of all modules in table order. Without allFormats most specialist rows stay out.
FormatRows tvkModuleRows(bool allFormats);

// The rows of the running library; read-only between tvkInitLibraryEx and tvkExitLibrary.
const FormatRows& tvkFormats();
const _tvk_format* tvkFormatAt(int index);  // null outside the table
// Compares without regard to case; "?" in the list stands for any character.
bool tvkHasExtension(const _tvk_format& format, const char* extension);
const char* tvkExtensionOf(const char* path);  // after the last dot of the file name, or empty
// The pixel types that a writer accepts; empty if it accepts all.
std::vector<_tvk_savetype> tvkAcceptedTypes(const _tvk_format& format);
// The entry for such a picture, or null.
const _tvk_savetype* tvkFindSaveType(const std::vector<_tvk_savetype>& types, const TVK_BITMAP& picture);
