// The format modules, in the order in which files are tried on them.
#include <algorithm>

#include "libtvk/core/formattable.h"
#include "libtvk/formats-outside/hosts/hosts.h"

// Each module ends with its rows. A misspelt name is an error of the linker.
#define MODULE(rows)              \
    extern const FormatRows rows; \
    table.insert(table.end(), rows.begin(), rows.end())

static void addCommonModules(FormatRows& table)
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
    MODULE(jpegXlFormats);
    MODULE(flifFormats);
    MODULE(exrFormats);
    MODULE(cameraRawFormats);  // before the next two, some of whose files it develops better
    MODULE(jpegCameraFormats);
    MODULE(ccdCameraFormats);
    MODULE(rawzorFormats);
    MODULE(metafileFormats);
    MODULE(iconLibraryFormats);
    MODULE(jbig2Formats);
    MODULE(vtfFormats);
    MODULE(clipStudioFormats);
    MODULE(paintNetFormats);
    MODULE(lwfFormats);
    MODULE(ldfFormats);
    MODULE(lwfJp2Formats);
    MODULE(ldfJpmFormats);
    MODULE(cadFormats);  // its SVG library before the program of the next
    MODULE(svgFormats);
    MODULE(programFormats);  // its packed JPEG files before those of the next
    MODULE(packJpgFormats);
}

// Their rows are sorted by evidence afterwards; among equals the order here holds.
static void addSpecialistModules(FormatRows& table)
{
    // Paint programs and workstations
    MODULE(runLengthFormats);
    MODULE(pictorFormats);
    MODULE(gemFormats);
    MODULE(workstationFormats);
    MODULE(textRasterFormats);
    MODULE(vortFormats);
    MODULE(quadtreeFormats);
    MODULE(fixedLayoutFormats);
    MODULE(plainRasterFormats);
    MODULE(sideFileFormats);
    MODULE(wrappedCodecFormats);
    MODULE(qoiFormats);

    // Home computers
    MODULE(c64ScreenFormats);
    MODULE(c64FliFormats);
    MODULE(c64PrintFormats);
    MODULE(atariScreenFormats);
    MODULE(spectrum512Formats);
    MODULE(atariPaintFormats);
    MODULE(eightBitScreenFormats);
    MODULE(acornFormats);
    MODULE(amigaIconFormats);
    MODULE(hruFormats);
    MODULE(magFormats);
    MODULE(pcScreenFormats);

    // Fax and document scanners
    MODULE(faxProgramFormats);
    MODULE(documentArchiveFormats);
    MODULE(structuredFieldFormats);
    MODULE(tiledPageFormats);
    MODULE(scannerFormats);
    MODULE(pclFormats);

    // Pictures inside the files of applications
    MODULE(scannedDocumentFormats);
    MODULE(locatedPictureFormats);
    MODULE(galleryFormats);
    MODULE(documentPreviewFormats);
    MODULE(wpgFormats);
    MODULE(hemeraFormats);
    MODULE(brushFormats);

    // Science
    MODULE(fitsFormats);
    MODULE(nitfFormats);
    MODULE(planetaryFormats);
    MODULE(viffFormats);
    MODULE(arcInfoFormats);
    MODULE(radianceFormats);
    MODULE(volumeFormats);
    MODULE(telescopeFormats);
    MODULE(csvFormats);
    MODULE(remoteSensingFormats);
    MODULE(michelinFormats);
    MODULE(analysisFormats);
    MODULE(nistFormats);
    MODULE(instrumentFormats);
    MODULE(deepSampleFormats);

    // Telephones and calculators
    MODULE(nokiaFormats);
    MODULE(grobFormats);
    MODULE(tiFormats);
    MODULE(palmtopFormats);

    // Games
    MODULE(divFormats);
    MODULE(paletteTextureFormats);
    MODULE(kissCelFormats);
    MODULE(b3dFormats);
    MODULE(gameRasterFormats);
    MODULE(blockTextureFormats);
    MODULE(gameWrapperFormats);
}

FormatRows tvkModuleRows(bool allFormats)
{
    FormatRows table, specialists;
    addCommonModules(table);
    addSpecialistModules(specialists);
    // A row that tests little would take the files of one that tests more.
    const auto rank = [](const _tvk_format& row) {
        return std::pair(!(row.Flags & AlwaysPresent), row.KnownBy);
    };
    std::stable_sort(specialists.begin(), specialists.end(),
                     [&](const _tvk_format& a, const _tvk_format& b) { return rank(a) < rank(b); });
    for (const _tvk_format& row : specialists)
        if (allFormats || row.Flags & AlwaysPresent)
            table.push_back(row);
    tvkAddOutsideReaders(table);
    tvkAddPluginRows(table);
    MODULE(jpegInsideFormats);  // takes files that any other reader may know better
    return table;
}
