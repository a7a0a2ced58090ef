// Removes selected kinds of metadata from a JPEG file or a metadata list.
#include "libtvk/core/exif/exif.h"
#include "libtvk/edit/edit.h"
#include "libtvk/edit/jpegrecode.h"

namespace {

bool isUnwanted(const JPEG_SECTION& section, int flags)
{
    // Sections the decoder needs are not metadata and stay, whatever the flags.
    // tvkRemoveEverything is compared as a whole and takes every metadata section, even APP0,
    // which the switch below would keep.
    if (!section.isMetadata() || flags == tvkRemoveEverything)
        return section.isMetadata();
    switch (section.code) {
        case JPEG_APP0:
            return false;
        case MarkerExif:
            // EXIF and XMP share this marker code. One flag takes just the sections with its own
            // signature; both flags together take every section with the code, even those with
            // neither signature.
            return (flags & tvkRemoveExif && (section.isExif() || flags & tvkRemoveXmp)) ||
                   (flags & tvkRemoveXmp && section.isXmp());
        case MarkerIcc:
            return flags & tvkRemoveIcc;
        case MarkerIptc:
            return flags & tvkRemoveIptc;
        case JPEG_COM:
            return flags & tvkRemoveComments;
        default:
            return flags & tvkRemoveOthers;
    }
}

// Without the JFIF and Adobe sections readers have to guess the colour space, which is safe only for grey and
// YCbCr.
bool needsColourSections(const JPEG_SECTIONS& jpeg)
{
    std::vector<JPEG_SECTION> bare;
    std::copy_if(jpeg.sections.begin(), jpeg.sections.end(), std::back_inserter(bare),
                 std::not_fn(&JPEG_SECTION::isMetadata));
    // Both headers must give grey or YCbCr, the present one and the one stripped of metadata. An
    // RGB picture fails the first test, so its colour sections stay. A header that cannot be read
    // counts as a failure too.
    return !jpegHasUsualColours(jpeg.sections) || !jpegHasUsualColours(bare);
}

bool clean(JPEG_SECTIONS* jpeg, int flags)
{
    // Must come first: the loops below look at `sections`, not at the image data.
    jpeg->gatherLateMetadata();
    // Decided before anything is removed, since the colour test needs the original sections. The
    // index stays as long as there are further pictures, because file() writes their new offsets
    // into it.
    const bool keepsColours = needsColourSections(*jpeg), keepsIndex = !jpeg->further.empty();
    jpeg->remove([&](const JPEG_SECTION& section) {
        const bool isNeeded =
            section.isIndex() ? keepsIndex
                              : keepsColours && (section.isJfif() || section.begins(MarkerAdobe, "Adobe"));
        return !isNeeded && isUnwanted(section, flags);
    });

    const int parts =
        (flags & tvkRemoveThumbnail ? ExifPartThumbnail : 0) | (flags & tvkRemoveGps ? ExifPartGps : 0);
    for (JPEG_SECTION& section : jpeg->sections) {
        if (!parts || !section.isExif())
            continue;
        // The entry points into the payload, so EXIFRemove changes the section itself. The string
        // must then be cut to the size left in the entry.
        _tvk_metadatentry entry = section.exif();
        EXIFRemove(&entry, parts);
        section.payload.resize(size_t(entry.Size));
    }
    return !(flags & tvkRemoveOptimize) || jpegRecode(jpeg, {});
}

// A preview or the other half of a stereo picture carries the GPS position as well.
void cleanFurther(std::string* data, int flags)
{
    JPEG_SECTIONS jpeg;
    // read() returns null on success. A picture that cannot be parsed keeps its bytes as they are.
    if (!jpeg.read(*data) && clean(&jpeg, flags & ~tvkRemoveOptimize))
        *data = jpeg.file();
}

}  // namespace

int tvkMetadataRemove(const char* path, int flags)
{
    return !tvkEditJpeg(path, path, [&](JPEG_SECTIONS& jpeg) -> short {
        for (JPEG_SECTIONS::Further& further : jpeg.further)
            cleanFurther(&further.data, flags);
        return clean(&jpeg, flags) ? tvkOk : tvkCorrupt;
    });
}

// Returns 1 in all cases, even for a null list. Flags that are not in the table, apart from the
// one for the thumbnail, have no effect here.
int tvkRemoveMetadataEx(_tvk_metadatentry** list, int flags)
{
    static const std::pair<int, int> kinds[] = {{tvkRemoveExif, tvkMetaExif},
                                                {tvkRemoveXmp, tvkMetaXmp},
                                                {tvkRemoveXmp, tvkMetaExtendedXmp},
                                                {tvkRemoveIptc, tvkMetaIptc},
                                                {tvkRemoveIcc, tvkMetaIcc}};
    if (!list)
        return 1;
    for (const auto& [flag, type] : kinds)
        if (flags & flag)
            tvkRemoveMetadata(list, type);
    if (flags & tvkRemoveThumbnail)
        EXIFRemoveThumbnail(*list, 0);
    return 1;
}
