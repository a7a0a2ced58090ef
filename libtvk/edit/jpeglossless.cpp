// JPEG files turned, flipped and cropped without loss, with their EXIF block kept in step.
#include "../core/exif.h"
#include "../core/jpegframe.h"
#include "../formats/jpegthumbnail.h"
#include "edit.h"
#include "jpegrecode.h"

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

// 1 when none is known.
int takeOrientation(JPEG_SECTIONS& jpeg, bool resets)
{
    for (JPEG_SECTION& section : jpeg.sections) {
        _tvk_metadatentry entry = section.exif();
        int orientation;
        if (!section.isExif() || !EXIFGetOrientation(&entry, &orientation))
            continue;
        if (resets)
            EXIFSetOrientation(&entry, MoveNone);
        return orientation >= MoveNone && orientation <= MoveTurn270 ? orientation : MoveNone;
    }
    return MoveNone;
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
        const JpegMove move = moveOf(code, flags, takeOrientation(jpeg, resets));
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
