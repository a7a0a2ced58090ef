#include "app/meta/colourspace.h"

#include "app/meta/iptc/imageresources.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/core/exif/exif.h"

namespace {

void noteInXmp(_tvk_metadatentry*& list, bool isSrgb)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(list, tvkMetaXmp);
    if (!entry)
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
    XmpMeta xmp(entry);
    bool hasChanged = false;
    for (const auto& [path, value] : properties) {
        if (xmp.getTag(path).empty())
            continue;
        xmp.setTag(path, value);
        hasChanged = true;
    }
    if (hasChanged)
        xmp.toData(list);
}

}  // namespace

void noteColourSpace(_tvk_metadatentry*& list, bool isSrgb)
{
    EXIFSetColourSpace(list, isSrgb);
    removeResources(list, {profileResource});
    noteInXmp(list, isSrgb);
}
