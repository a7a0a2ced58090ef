/*
 * Turns loaded pictures upright and keeps the metadata and the reported size in step with the
 * pixels. The orientation comes from EXIF, or else from XMP, and selects an entry in a table of
 * turns. The reader's flags and reported size tell whether the pixels have been turned already, so
 * that it is not done twice. checkEXIFOrientation serves a freshly loaded picture,
 * applyEXIFOrientation works the EXIF tag into the pixels, and turnInfoUpright adjusts the
 * information alone. A tag may be reset only after its old value has been read, since the face
 * tags are turned by it.
 */
#include <cstdlib>
#include <utility>

#include "app/core/bridge/loadpicture.h"
#include "app/meta/xmp/facetags.h"
#include "app/meta/xmp/xmpmeta.h"
#include "app/meta/xmp/xmppacket.h"
#include "libtvk/api/geometry.h"
#include "libtvk/core/exif/exif.h"

namespace {

// One rotation and one mirroring are enough for all eight orientations. Value 5, for instance, is
// 90 degrees clockwise and then mirrored columns, which together swap rows and columns.
struct Turn {
    int angle;  // clockwise, before the mirroring
    bool mirrorsColumns, mirrorsRows;
    unsigned code;  // for the caller
};

// Indexed by the value of the orientation tag.
const Turn turns[] = {{0, false, false, 0},    {0, false, false, 0},   {0, true, false, 0},
                      {180, false, false, 17}, {0, false, true, 0},    {90, true, false, 128},
                      {90, false, false, 1},   {270, true, false, 16}, {270, false, false, 16}};
const int upright = 1;

struct Progress {
    tvkProgress call;
    void* data;
};

// 0 when nothing is stored.
int storedOrientation(const _tvk_metadatentry* list)
{
    int orientation = 0;
    // The packet is parsed only if EXIF has no orientation and the packet mentions one.
    if (!EXIFGetOrientation(list, &orientation) &&
        mentions(tvkMetadataGetConst(list, tvkMetaXmp), {"Orientation"}))
        orientation = atoi(XmpMeta(list).getTag("tiff.Orientation").c_str());
    // The result is used as an index, so values outside the table, such as 9 or -1, count as
    // upright. A text that is not a number gives 0, as if nothing were stored.
    return orientation >= 0 && orientation < int(std::size(turns)) ? orientation : upright;
}

// What a reader has applied that keeps no such tag in the metadata. 0 when it does not tell.
int appliedOrientation(const TVK_FILEINFO* info)
{
    if (!info || !(info->PictureFlags & tvkPictureOrientationDone) || !info->Origin)
        return 0;
    // Indexed by right + 2 * bottom: top left, top right, bottom left, bottom right. An origin at
    // the right with OriginColumns gives corners[1] + 4 = 6, the clockwise quarter turn.
    static const int corners[] = {1, 2, 4, 3};
    const int corner = (info->Origin & OriginRight ? 1 : 0) + (info->Origin & OriginBottom ? 2 : 0);
    return corners[corner] + (info->Origin & OriginColumns ? 4 : 0);
}

void markUpright(_tvk_metadatentry*& list, const TVK_BITMAP& picture, const TVK_FILEINFO* info)
{
    const int applied = appliedOrientation(info);
    // What the reader has applied goes before the stored tag. The tag must be read here, before
    // the next statement overwrites it.
    const int orientation = applied ? applied : storedOrientation(list);
    EXIFSetOrientation(list, upright);
    if (!tvkMetadataGetConst(list, tvkMetaXmp))
        return;
    // Works on the list, so it comes before the packet is parsed from it.
    joinFaceTags(list);
    XmpMeta xmp(list);
    const bool hasTag = !xmp.getTag("tiff.Orientation").empty();
    if (hasTag)
        xmp.setTag("tiff.Orientation", "1");
    // turnFaceTags stands first in the condition so that it runs even if there is a tag. It gets
    // the shape of the picture after the turn. An unchanged packet is not written back.
    if (turnFaceTags(xmp, orientation, picture.Width > picture.Height) || hasTag)
        xmp.toData(list);
}

// False when the picture stays as it is.
bool turn(TVK_BITMAP* bitmap, const Turn& turn, const Progress& progress)
{
    // The library calls return 0 for success. A failed rotation skips the mirroring too, which
    // would be wrong on its own.
    if (turn.angle && tvkRotate(bitmap, nullptr, turn.angle, nullptr, progress.call, progress.data))
        return false;
    bool isMirrored = false;
    if (turn.mirrorsColumns)
        isMirrored = !tvkFlipHorizontal(bitmap, nullptr, nullptr);
    if (turn.mirrorsRows)
        isMirrored = !tvkFlipVertical(bitmap, nullptr, nullptr);
    return turn.angle || isMirrored;
}

// One is portrait, the other landscape.
bool areCrossed(const TVK_FILEINFO* info, const TVK_BITMAP* bitmap)
{
    // Only the shapes count, so a thumbnail of 120 x 160 can be compared with a reported 4000 x
    // 3000. Square sizes are never crossed.
    return info && ((info->Width > info->Height && bitmap->Width < bitmap->Height) ||
                    (info->Width < info->Height && bitmap->Width > bitmap->Height));
}

bool turnByMetadata(TVK_BITMAP* bitmap, TVK_FILEINFO* info, const _tvk_metadatentry* metadata,
                    unsigned* turnCode, const Progress& progress)
{
    int orientation = storedOrientation(metadata);
    if (!orientation)
        return false;
    // Some readers rotate the pixels themselves, but report the size from before the rotation.
    if (areCrossed(info, bitmap))
        orientation = upright;
    const bool isTurned = turn(bitmap, turns[orientation], progress);
    if (isTurned)
        *turnCode = turns[orientation].code;
    // Asked again, because the turn may have changed the bitmap's shape. With value 6, a bitmap of
    // 4000 x 3000 becomes 3000 x 4000 and the reported size follows. If the reader had rotated the
    // pixels, nothing was turned above and the swap only corrects the size.
    if (areCrossed(info, bitmap))
        std::swap(info->Width, info->Height);
    return isTurned;
}

bool turnUpright(TVK_BITMAP* bitmap, TVK_FILEINFO* info, const _tvk_metadatentry* metadata,
                 const TVKLoadSettings& settings, unsigned* turnCode, const Progress& progress)
{
    const unsigned flags = info ? info->PictureFlags : 0;
    if (flags & tvkPictureOrientationDone)
        return false;
    const unsigned lyingPreview = tvkPictureTurnedRight | tvkPictureTurnedLeft;
    // The preview lies on its side while the reported size is upright. It is turned back against
    // the direction in the flag, whatever useEXIFRotation says. The tag is not consulted, as it
    // could turn the preview again, and the caller's code stays 0.
    if (flags & lyingPreview && bitmap->Width > bitmap->Height && areCrossed(info, bitmap))
        return turn(bitmap, {flags & tvkPictureTurnedRight ? -90 : 90, false, false, 0}, progress);
    return settings.useEXIFRotation && turnByMetadata(bitmap, info, metadata, turnCode, progress);
}

bool hasReaderTurned(const TVK_BITMAP* bitmap, const TVK_FILEINFO* info, const _tvk_metadatentry* metadata,
                     const TVKLoadSettings& settings)
{
    if (info && info->PictureFlags & tvkPictureOrientationDone)
        return true;
    // Crossed shapes together with a tag for a quarter turn mean that the reader has done it. Half
    // turns and mirroring keep the shape and do not show here.
    return settings.useEXIFRotation && areCrossed(info, bitmap) &&
           turns[storedOrientation(metadata)].angle % 180;
}

void setResolution(TVK_BITMAP* bitmap, TVK_FILEINFO* info, const _tvk_metadatentry* metadata)
{
    int x, y;
    // The information's own metadata is asked first, the other list only if that has no
    // resolution.
    if (!(info && EXIFGetDPI(info->Metadata, &x, &y)) && !EXIFGetDPI(metadata, &x, &y))
        return;
    // Both values or neither: one outside 1 to 32767 leaves the old resolution in place.
    if (x < 1 || x > INT16_MAX || y < 1 || y > INT16_MAX)
        return;
    if (bitmap) {
        bitmap->Xdpi = x;
        bitmap->Ydpi = y;
    }
    if (info) {
        info->Xdpi = int16_t(x);
        info->Ydpi = int16_t(y);
    }
}

}  // namespace

bool TVK::checkEXIFOrientation(TVK_BITMAP* bitmap, TVK_FILEINFO* info, bool resetOrientation,
                               bool detachMetadata, unsigned* turnCode, tvkProgress progress, void* data,
                               const TVKLoadSettings& settings)
{
    unsigned code = 0;
    // Detached, because rotating would copy the list and free the original.
    _tvk_metadatentry* metadata = std::exchange(bitmap->Metadata, nullptr);
    // Asked before turnUpright, which can turn the bitmap and swap the reported size, so that the
    // shapes would no longer be crossed.
    const bool wasTurned = hasReaderTurned(bitmap, info, metadata, settings);
    const bool isTurned = turnUpright(bitmap, info, metadata, settings, &code, {progress, data});
    // Also needed when the reader did the turning: a program that follows the old tag would turn
    // the saved picture once more.
    if (resetOrientation && (isTurned || wasTurned))
        markUpright(metadata, *bitmap, info);
    if (settings.useEXIFDpi)
        setResolution(bitmap, info, metadata);
    if (!detachMetadata)
        bitmap->Metadata = metadata;
    if (turnCode)
        *turnCode = code;
    // Tells only of a turn made here, not of one made by the reader.
    return isTurned;
}

bool TVK::applyEXIFOrientation(TVK_BITMAP* bitmap)
{
    int orientation = 0;
    // No tag, an upright one or a value above 8 leaves nothing to do, which counts as success. XMP
    // is not asked here.
    if (!EXIFGetOrientation(bitmap->Metadata, &orientation) || orientation <= upright ||
        orientation >= int(std::size(turns)))
        return true;
    if (!turn(bitmap, turns[orientation], {}))
        return false;
    markUpright(bitmap->Metadata, *bitmap, nullptr);
    return true;
}

void TVK::turnInfoUpright(TVK_FILEINFO* info, const TVKLoadSettings& settings)
{
    const bool isDone = info->PictureFlags & tvkPictureOrientationDone;
    // There are no pixels to compare with, so the flag alone tells whether the reader has turned
    // them. Only quarter turns swap the sides: 270 % 180 is 90, but 180 % 180 is 0.
    if (settings.useEXIFRotation && !isDone && turns[storedOrientation(info->Metadata)].angle % 180)
        std::swap(info->Width, info->Height);
    if (settings.useEXIFDpi)
        setResolution(nullptr, info, nullptr);
}
