/*
 * Declares the availability check, accepted bitmap types and writer for Guetzli.
 */
#pragma once

#include "libtvk/core/module.h"

int InitGuetzli();
void GuetzliGetFormat(_tvk_savetype* types);
short SaveGuetzli(const char* path, _sv_fileio* context);
