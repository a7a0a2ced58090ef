// Renders documents with Ghostscript, in a separate process.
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

// The interpreter, with read access to the fonts and files that the user has configured for it.
Program tvkGhostscript();

// Converts points to pixels; at least 1.
int tvkPixelsOf(double points, double dpi);
// Renders and delivers the page. The caller adds the document's comments and metadata.
short tvkDrawPage(const Program& program, const GhostscriptPage& page, const ExchangeFolder& folder,
                  _ld_fileio* context);

short LoadPs(_tvk_iostream_* stream, _ld_fileio* context);
short LoadPdf(_tvk_iostream_* stream, _ld_fileio* context);
