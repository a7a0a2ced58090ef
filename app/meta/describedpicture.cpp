#include "app/meta/describedpicture.h"

#include <QString>
#include <algorithm>
#include <cstdlib>

#include "app/meta/iptc/iptcfields.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/core/exif/exif.h"

namespace {

// The other fields note how programs and agencies have handled the picture.
bool isAboutPicture(const IptcField& field)
{
    const int handling[] = {7, 10, 12, 22, 30, 55, 65, 70, 75};
    return std::find(std::begin(handling), std::end(handling), field.dataset) == std::end(handling);
}

template <class Wanted>
bool hasTexts(const IPTC_DATA& record, const Wanted& isWanted)
{
    return std::any_of(iptcFields().begin(), iptcFields().end(), [&](const IptcField& field) {
        return isAboutPicture(field) && isWanted(field) &&
               !IptcHelper::getValues(record, field.dataset).isEmpty();
    });
}

}  // namespace

bool describesPicture(const _tvk_metadatentry* list)
{
    IptcRecord iptc, xmp;
    IptcHelper::get(list, &iptc, 1);
    XmpMeta::toIPTC(list, &xmp, false);
    const auto isAny = [](const IptcField&) { return true; };
    return hasTexts(iptc, isAny) || hasTexts(xmp, isAny);
}

bool describesPictureInExif(const _tvk_metadatentry* list)
{
    const int caption = 0x10E, comment = 0x9286;
    const int windowsTitle = 0x9C9B, windowsComment = 0x9C9C, windowsKeywords = 0x9C9E,
              windowsSubject = 0x9C9F;
    const int tags[] = {caption, comment, windowsTitle, windowsComment, windowsKeywords, windowsSubject};
    return std::any_of(std::begin(tags), std::end(tags), [list](int tag) {
        char* const text = EXIFSearch(list, tvkExifIfd0 | tvkExifPhoto, tag);
        const bool hasWords = !QString::fromUtf8(text).trimmed().isEmpty();
        free(text);
        return hasWords;
    });
}

void moveIptcToXmp(_tvk_metadatentry*& list)
{
    IptcRecord record;
    IptcHelper::get(list, &record, 1);
    const bool isAllXmp = !hasTexts(record, [](const IptcField& field) { return !field.property; });
    XmpMeta::toIPTC(list, &record, true);  // what XMP has is kept
    if (XmpMeta::fromIPTC(list, record, true) && isAllXmp)
        tvkRemoveMetadata(&list, tvkMetaIptc);
}
