/*
 * Offers PDF saving, of one picture or page by page.
 */
#pragma once

#include "libtvk/core/module.h"

void PdfGetFormat(_tvk_savetype* types);
short SavePdf(const char* path, _sv_fileio* context);
extern const tvkPageWriter pdfPages;
