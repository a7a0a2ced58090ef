// Documents that Ghostscript draws, in a process of its own.
#pragma once

#include "../core/program.h"
#include "pnm.h"

struct GhostscriptPage {
    std::string Source;    // the document's path
    const char* Settings;  // begins the lines of gs.config that count
    const char* Description;
    int Number;         // from 1
    int Width, Height;  // in pixels; 0 when only Ghostscript knows
    double Dpi;
};

// Points at that resolution.
int tvkPixelsOf(double points, double dpi);
// Delivers the page. Its own comments and metadata are the caller's business.
short tvkDrawPage(const GhostscriptPage& page, const ExchangeFolder& folder, _ld_fileio* context);

short LoadPs(_tvk_iostream_* stream, _ld_fileio* context);
short LoadPdf(_tvk_iostream_* stream, _ld_fileio* context);
