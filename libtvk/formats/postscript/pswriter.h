#pragma once

#include <string>

#include "libtvk/core/module.h"

// Formats a number like "%g", with a decimal point in every locale.
std::string tvkNumberText(double value);

void PsGetFormat(_tvk_savetype* types);
short SavePs(const char* path, _sv_fileio* context);
