/*
 * Brings the metadata into line with pixels that were converted to sRGB or to another colour
 * space. One overload opens an XmpEdit, lets the other do the updates and then writes the packet.
 * That other one changes EXIF, drops the profile resource and edits XMP that is already open.
 */
#include "app/meta/colourspace.h"

#include "app/meta/iptc/imageresources.h"
#include "app/meta/xmp/xmpedit.h"
#include "libtvk/core/exif/exif.h"

void noteColourSpace(_tvk_metadatentry*& list, bool isSrgb)
{
    XmpEdit xmp(list);
    noteColourSpace(list, xmp, isSrgb);
    xmp.write();
}

void noteColourSpace(_tvk_metadatentry* list, XmpEdit& xmp, bool isSrgb)
{
    EXIFSetColourSpace(list, isSrgb);
    removeResources(list, {profileResource});
    if (!xmp.mentions(
            {"ColorSpace", "ICCProfile", "Interop", "Gamma", "WhitePoint", "Primary", "TransferFunction"}))
        return;
    const struct {
        const char *path, *value;
    } properties[] = {{"exif.ColorSpace", isSrgb ? "1" : "65535"},
                      {"photoshop.ICCProfile", isSrgb ? "sRGB IEC61966-2.1" : ""},
                      {"exifEX.InteroperabilityIndex", isSrgb ? "R98" : ""},
                      {"exifEX.Gamma", ""},
                      {"tiff.WhitePoint", ""},
                      {"tiff.PrimaryChromaticities", ""},
                      {"tiff.TransferFunction", ""}};
    // Replaces only values that exist, so that the packet gains no new properties. The last four
    // are cleared in both cases.
    for (const auto& [path, value] : properties)
        if (!xmp.packet().getTag(path).empty())
            xmp.packet().setTag(path, value);
}
