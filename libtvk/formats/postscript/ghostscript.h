// Documents that Ghostscript draws, in a process of its own.
#pragma once

#include "libtvk/core/process/program.h"
#include "libtvk/formats/pnm/pnm.h"

struct GhostscriptPage {
    enum Kind { Postscript, Encapsulated, Pdf };

    Kind Document;
    std::string Source;  // the document's path
    int Number;          // from 1
    int Pages;           // as far as the document says
    int Width, Height;   // in pixels; 0 when only Ghostscript knows
    double Dpi;
};

// With the right to read the fonts and files that the user has named for it.
Program tvkGhostscript();

// Points at that resolution.
int tvkPixelsOf(double points, double dpi);
// Delivers the page. Its own comments and metadata are the caller's business.
short tvkDrawPage(const Program& program, const GhostscriptPage& page, const ExchangeFolder& folder,
                  _ld_fileio* context);

short LoadPs(_tvk_iostream_* stream, _ld_fileio* context);
short LoadPdf(_tvk_iostream_* stream, _ld_fileio* context);
