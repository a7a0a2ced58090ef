#pragma once

#include <string>

#include "libtvk/core/module.h"

// At most six digits, as short as can be, with a point in every locale.
std::string tvkNumberText(double value);

void PsGetFormat(_tvk_savetype* types);
short SavePs(const char* path, _sv_fileio* context);
