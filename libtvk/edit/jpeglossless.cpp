// JPEG files turned, flipped and cropped without loss, with their EXIF block kept in step.
#include "libtvk/core/exif/exif.h"
#include "libtvk/core/exif/jpegframe.h"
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
    if (EXIFThumbGet(entry.Data, entry.Size, &facts) && facts.OrientationField)
        EXIFSetValue(entry.Data + facts.OrientationField, MoveNone, facts.BigEndian, 2);
}

}  // namespace

int tvkJpegLosslessTransform2(const char* source, const char* destination, int x, int y, int width,
                              int height, int code, int flags)
{
    return !tvkEditJpeg(source, destination, [&](JPEG_SECTIONS& jpeg) -> short {
        const bool resets = code == tvkLosslessUpright || flags & tvkLosslessResetOrientation;
        int orientation = MoveNone;
        // With its old orientation the picture would be shown turned twice.
        if (jpegGetOrientation(&jpeg, &orientation) && resets && !jpegSetOrientation(&jpeg, MoveNone) &&
            orientation != MoveNone)
            return tvkDeclined;
        const bool isKnown = orientation >= MoveNone && orientation <= MoveTurn270;
        const JpegMove move = moveOf(code, flags, isKnown ? orientation : MoveNone);
        const bool crops = width && height;
        if (!jpegRecode(&jpeg, {move, bool(flags & tvkLosslessTrim), x, y, crops ? width : 0, height}))
            return tvkCorrupt;
        JPEG_SECTION* const exif = jpeg.findExif();
        if (exif && (move != MoveNone || crops))
            setExifSize(jpeg, exif);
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
    return tvkJpegLosslessTransform2(source, destination, x, y, width, height, tvkLosslessNone,
                                     trim ? tvkLosslessTrim : 0);
}
