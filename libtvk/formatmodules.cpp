// The format modules, in the order in which files are tried on them.
#include "libtvk/core/formattable.h"

// Each module ends with its rows. A misspelt name is an error of the linker.
#define MODULE(rows)              \
    extern const FormatRows rows; \
    modules.push_back(&rows)

static void addCommonModules(FormatModules& modules)
{
    MODULE(jpegFormats);
    MODULE(jpegMacFormats);
    MODULE(mpoFormats);
    MODULE(psdFormats);
    MODULE(tiffFormats);
    MODULE(pngFormats);
    MODULE(gifFormats);
    MODULE(bmpFormats);
    MODULE(targaFormats);
    MODULE(iffFormats);
    MODULE(pcxFormats);
    MODULE(icoFormats);
    MODULE(pictFormats);
    MODULE(xpmFormats);
    MODULE(pnmFormats);
    MODULE(pamFormats);
    MODULE(xbmFormats);
    MODULE(ddsFormats);
    MODULE(pcdFormats);
    MODULE(bioradFormats);
    MODULE(kroFormats);
    MODULE(jpegXrFormats);
    MODULE(jp2kFormats);
    MODULE(webpFormats);
    MODULE(ghostscriptFormats);
    MODULE(jpegLsFormats);
    MODULE(heifFormats);  // before the next, whose files it reads better
    MODULE(avifFormats);
    MODULE(flifFormats);
    MODULE(exrFormats);
    MODULE(rawzorFormats);
    MODULE(programFormats);  // its packed JPEG files before those of the next
    MODULE(packJpgFormats);
}

static void addSpecialistModules(FormatModules&) {}

FormatModules tvkFormatModules(bool allFormats)
{
    FormatModules modules;
    addCommonModules(modules);
    if (allFormats)
        addSpecialistModules(modules);
    MODULE(jpegInsideFormats);  // takes files that any other reader may know better
    return modules;
}
