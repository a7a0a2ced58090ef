// JPEG files turned, flipped and cropped without loss, with their EXIF block kept in step.
#include "libtvk/core/exif/exif.h"
#include "libtvk/core/exif/jpegframe.h"
#include "libtvk/core/metadata/previews.h"
#include "libtvk/edit/edit.h"
#include "libtvk/edit/jpegorientation.h"
#include "libtvk/edit/jpegrecode.h"
#include "libtvk/formats/jpeg/thumbnail.h"

namespace {

JpegMove moveOf(int code, int flags, int orientation)
{
    const int combining = tvkLosslessCombine | tvkLosslessResetOrientation;
    switch (code) {
        case tvkLosslessTurn90:
        case tvkLosslessTurn180:
        case tvkLosslessTurn270:
            // The orientation that results from the turn is also the number of the move that
            // corrects it. When combining, a picture with orientation 6 that is turned by 90
            // degrees gets 3, a half turn: 90 degrees to make it upright and 90 more. Otherwise
            // the turn starts from 1, so the same code gives 6, MoveTurn90.
            return JpegMove(
                jpegTurnedOrientation((flags & combining) == combining ? orientation : MoveNone, code));
        case tvkLosslessFlipVertical:
            return MoveFlipVertical;
        case tvkLosslessFlipHorizontal:
            return MoveFlipHorizontal;
        case tvkLosslessUpright:
            return JpegMove(orientation);
        default:
            return MoveNone;
    }
}

void setExifSize(const JPEG_SECTIONS& jpeg, JPEG_SECTION* exif)
{
    // The size is read from the new frame header, not taken from the request, since trimming and
    // block boundaries change it. Without a readable frame the EXIF block keeps its old size.
    const std::string head = jpegHead(jpeg.sections);
    _tvk_metadatentry entry = exif->exif();
    int width, height;
    if (JpegFrameSize(head.data(), head.size(), &width, &height))
        EXIFSetImageSize(&entry, width, height);
}

void resetThumbnailOrientation(JPEG_SECTION* exif)
{
    const _tvk_metadatentry entry = exif->exif();
    EXIF_THUMB_INFO facts;
    // The field is an offset into the block, and 0 means that the thumbnail has no orientation of
    // its own. The two bytes are overwritten in the block's byte order.
    if (EXIFThumbGet(entry.Data, entry.Size, &facts) && facts.OrientationField)
        EXIFSetValue(entry.Data + facts.OrientationField, MoveNone, facts.BigEndian, 2);
}

void blankPictures(std::string* data)
{
    tvkBlankPictures(reinterpret_cast<unsigned char*>(data->data()), data->size());
}

// Previews would still show what has been cut off.
void removePreviews(JPEG_SECTIONS* jpeg)
{
    const auto isExtension = [](const JPEG_SECTION& section) {
        return section.isXmp() && !section.isPacket();
    };
    // The section is passed by value, so this trial cut changes only a copy. One part with a
    // picture is enough to drop all parts.
    if (std::any_of(jpeg->sections.begin(), jpeg->sections.end(), [&](JPEG_SECTION section) {
            return isExtension(section) && tvkCutPictures(&section.payload);
        }))
        jpeg->remove(isExtension);  // parts of a packet that have to keep their sizes
    for (JPEG_SECTION& section : jpeg->sections) {
        // A packet may shrink, while pictures in other metadata are blanked at their old length.
        // ICC profiles are left alone.
        if (section.isPacket())
            tvkCutPictures(&section.payload);
        else if (section.isMetadata() && section.code != MarkerIcc)
            blankPictures(&section.payload);
        if (!section.isExif())
            continue;
        _tvk_metadatentry entry = section.exif();
        EXIFRemove(&entry, ExifPartThumbnail);
        // The payload must follow the size that EXIFRemove leaves in the entry, or remains of the
        // old block would be written after it.
        section.payload.resize(size_t(entry.Size));
    }
    blankPictures(&jpeg->trailer);
    for (JPEG_SECTIONS::Further& further : jpeg->further)
        if (!further.isView)
            blankPictures(&further.data);
}

}  // namespace

int tvkJpegLosslessTransform2(const char* source, const char* destination, int x, int y, int width,
                              int height, int code, int flags)
{
    return !tvkEditJpeg(source, destination, [&](JPEG_SECTIONS& jpeg) -> short {
        const bool resets = code == tvkLosslessUpright || flags & tvkLosslessResetOrientation;
        // Read before it is reset, because the move depends on the old value; it stays at MoveNone
        // if there is no orientation.
        int orientation = MoveNone;
        // With its old orientation the picture would be shown turned twice.
        if (jpegGetOrientation(&jpeg, &orientation) && resets && !jpegSetOrientation(&jpeg, MoveNone) &&
            orientation != MoveNone)
            return tvkDeclined;
        // Values outside 1 to 8 count as upright, as no move corresponds to them.
        const bool isKnown = orientation >= MoveNone && orientation <= MoveTurn270;
        const JpegMove move = moveOf(code, flags, isKnown ? orientation : MoveNone);
        const bool crops = width && height;
        if (!jpegRecode(&jpeg, {move, bool(flags & tvkLosslessTrim), x, y, crops ? width : 0, height}))
            return tvkCorrupt;
        if (crops)
            removePreviews(&jpeg);
        // Looked up only now: jpegRecode rebuilds the list of sections, so an earlier pointer
        // could be stale.
        JPEG_SECTION* const exif = jpeg.findExif();
        if (exif && (move != MoveNone || crops))
            setExifSize(jpeg, exif);
        // A thumbnail that cannot be turned does not fail the whole edit; it keeps its picture and
        // its own orientation. After a crop there is normally none left, and both calls then
        // change nothing.
        if (exif && code != tvkLosslessNone && jpegMoveThumbnail(exif, move))
            resetThumbnailOrientation(exif);
        return tvkOk;
    });
}

int tvkJpegLosslessTransform(const char* path, int code, int flags)
{
    return tvkJpegLosslessTransformEx(path, path, code, flags);
}

int tvkJpegLosslessTransformEx(const char* source, const char* destination, int code, int flags)
{
    return tvkJpegLosslessTransform2(source, destination, 0, 0, 0, 0, code, flags);
}

int tvkJpegLosslessCrop(const char* path, int x, int y, int width, int height, bool trim)
{
    return tvkJpegLosslessCropEx(path, path, x, y, width, height, trim);
}

int tvkJpegLosslessCropEx(const char* source, const char* destination, int x, int y, int width, int height,
                          bool trim)
{
    // No turn and no reset are requested, so the EXIF orientation stays, and the rectangle refers
    // to the picture as stored, not as displayed.
    return tvkJpegLosslessTransform2(source, destination, x, y, width, height, tvkLosslessNone,
                                     trim ? tvkLosslessTrim : 0);
}
