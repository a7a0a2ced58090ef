// Removes the comment and kinds of metadata.
#include "app/convert/actions/image/metadata/cleanmeta.h"

#include <QCoreApplication>

#include "app/convert/actions/processbase.h"
#include "app/meta/cleanmetadata.h"
#include "app/meta/colourspace.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/exif/walk.h"
#include "libtvk/core/metadata/namedtexts.h"

QWidget* createCleanMetaPanel();

namespace {

// As tvkRemoveFlags.
int kindsOf(const ParamList& params)
{
    const unsigned flags = params["flags"].toUInt();
    int kinds = 0;
    // Bit n selects entry n of the table, and bits past its end are ignored. Flags of 5, with bits
    // 0 and 2 set, give tvkRemoveComments | tvkRemoveXmp.
    for (size_t bit = 0; bit < std::size(cleanedKindOfBit); ++bit)
        kinds |= flags >> bit & 1 ? cleanedKindOfBit[bit] : 0;
    return kinds;
}

// TIFF files have one field for both.
bool isCaption(const _tvk_metadatentry* list, const char* comment)
{
    // The returned text belongs to this function and is freed below; free accepts null if there
    // was no caption.
    char* const caption = EXIFSearch(list, tvkExifIfd0, ExifCaption);
    const bool isSame = caption && comment && tvkToUtf8(comment) == caption;
    free(caption);
    return isSame;
}

class ProcessConvertCleanMeta : public ProcessBase {
public:
    ProcessConvertCleanMeta()
        : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Clean metadata"))
    {
    }

    QWidget* createPanel() const override { return createCleanMetaPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const int kinds = kindsOf(params);
        if (kinds & tvkRemoveComments) {
            // Must run before the comment is released, since the caption is only removed if it
            // repeats the comment. A caption with a text of its own stays.
            if (isCaption(bitmap->Metadata, bitmap->Comment))
                EXIFRemove(bitmap->Metadata, ExifPartCaption);
            // Leaves null in the bitmap, so that nothing can reach the released text.
            tvkMemoryFree(std::exchange(bitmap->Comment, nullptr));
        }
        // The PNG texts go with either of the two kinds.
        if (kinds & (tvkRemoveComments | tvkRemoveXmp))
            tvkRemoveMetadata(&bitmap->Metadata, tvkMetaPngTexts);
        // The thumbnail is part of the EXIF data, so removing those counts as well.
        if (kinds & (tvkRemoveExif | tvkRemoveThumbnail))
            context.outcome.hasRemovedThumbnail = true;
        if (kinds & tvkRemoveXmp)
            context.outcome.hasRemovedXmp = true;
        // Without its profile, a wide-gamut photo would look faded.
        bool hasKeptLook = true;
        // The pixels must be converted while the profile is still there, hence before
        // cleanMetadata. This is left out if an "ICC convert" action has already set
        // hasConvertedProfile, or if the picture is sRGB anyway.
        if (kinds & tvkRemoveIcc && !context.outcome.hasConvertedProfile && !tvkIsSrgb(bitmap)) {
            hasKeptLook = !tvkConvertToSrgb(bitmap, nullptr);
            noteColourSpace(bitmap->Metadata, true);
        }
        if (!cleanMetadata(bitmap->Metadata, kinds))
            return context.fail(
                QCoreApplication::translate("Convert", "The XMP data could not be read, and are left out"));
        // A failed conversion does not stop the cleaning; it is only reported here, at the end.
        return hasKeptLook;
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // Writes the combined tvkRemoveFlags, not the panel's bit numbers.
        return "-clean " + QByteArray::number(kindsOf(params));
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createCleanMeta()
{
    return std::make_unique<ProcessConvertCleanMeta>();
}
