/*
 * Loads pictures with the user's options and brings their metadata into order. After the decoder
 * succeeds, load adds the XMP sidecar, merges it with the picture's own packet and then marks raw
 * files as developed. loadUpright adds the orientation step to this. TvkLoadParams owns its three
 * profile strings, which is why it has copying operations of its own.
 */
#include "app/core/bridge/loadpicture.h"

#include <QFile>
#include <cstring>
#include <utility>

#include "app/core/files/rawfiles.h"
#include "app/meta/xmp/xmpmeta.h"
#include "app/meta/xmp/xmppacket.h"
#include "app/meta/xmp/xmpparts.h"

namespace {

// Returns null for a null text and also when memory runs out, so the caller cannot tell the two
// apart.
char* copyOf(const char* text)
{
    char* const copy = text ? static_cast<char*>(tvkMemoryAlloc(strlen(text) + 1)) : nullptr;
    return copy ? strcpy(copy, text) : nullptr;
}

// The sidecar's packet comes first, and holds. With both in an output, other programs might believe the
// picture's own one. Returns false if something of that one is lost.
bool keepOnePacket(_tvk_metadatentry*& list)
{
    // The list must not be empty and must start with the sidecar's entry, so this may be called
    // only after addXmpSidecar has succeeded.
    _tvk_metadatentry* sidecar = list;
    if (!tvkMetadataGetConst(sidecar->Next, tvkMetaXmp))
        return true;
    if (!XmpMeta(sidecar).isReadable()) {
        // An unreadable sidecar is dropped in favour of the picture's own packet. Its Next is set
        // to null before the free, so that the rest of the list, now starting at the head,
        // survives.
        list = std::exchange(sidecar->Next, nullptr);
        tvkFreeMetadata(&sidecar);
        return true;
    }
    // The merge must come before the removals, which delete the entries it reads from. These start
    // at sidecar->Next and so spare the sidecar itself.
    const bool isWhole = addMissingXmp(sidecar, sidecar->Next);
    tvkRemoveMetadata(&sidecar->Next, tvkMetaXmp);
    tvkRemoveMetadata(&sidecar->Next, tvkMetaExtendedXmp);
    return isWhole;
}

// Programs that know a raw file's develop settings would otherwise apply them to the finished picture.
void markDeveloped(_tvk_metadatentry*& list)
{
    const _tvk_metadatentry* const xmp = tvkMetadataGetConst(list, tvkMetaXmp);
    // Packets that do not mention develop settings are left untouched, which also saves parsing
    // them.
    if (!mentions(xmp, {"camera-raw-settings"}))
        return;
    XmpMeta packet(xmp);
    packet.setTag("crs.AlreadyApplied", "True");
    packet.toData(list);
}

}  // namespace

TvkLoadParams::TvkLoadParams(bool forDisplay)
    : TvkLoadParams(QString(), MySingleton<TVKSettings>::instance().load, forDisplay)
{
}

TvkLoadParams::TvkLoadParams(const QString& path, int format)
{
    MySingleton<TVKSettings>::instance().load.setDefaultParams(path, *this, format, true);
}

TvkLoadParams::TvkLoadParams(const QString& path, const TVKLoadSettings& settings, bool forDisplay)
{
    settings.setDefaultParams(path, *this, -1, forDisplay);
}

TvkLoadParams::TvkLoadParams(const TvkLoadParams& other)
    : TVK_LOAD_PARAMS(other),
      resetOrientation(other.resetOrientation),
      readSidecar(other.readSidecar),
      sidecars(other.sidecars)
{
    // The base copy has taken over the other object's pointers. Each must be replaced by a copy of
    // its own, or both destructors would free the same strings.
    for (char** const text : {&IccProfile, &IccDefaultProfile, &IccDefaultCmykProfile})
        *text = copyOf(*text);
}

TvkLoadParams& TvkLoadParams::operator=(const TvkLoadParams& other)
{
    TvkLoadParams copy(other);
    // The old strings go into the temporary, whose destructor frees them. As the copy is made
    // before anything changes, self-assignment works too.
    std::swap(static_cast<TVK_LOAD_PARAMS&>(*this), static_cast<TVK_LOAD_PARAMS&>(copy));
    resetOrientation = other.resetOrientation;
    readSidecar = other.readSidecar;
    sidecars = other.sidecars;
    return *this;
}

namespace TVK {

short load(const QString& path, TVK_BITMAP& bitmap, const TvkLoadParams& params, TVK_FILEINFO* info)
{
    if (const short failure = tvkLoad(QFile::encodeName(path), &bitmap, &params, info))
        return failure;
    // The order of the conditions matters: keepOnePacket must run even when info is null, since it
    // also tidies the bitmap's list. The flag is set only if something of the picture's own packet
    // was lost.
    if (params.readSidecar && addXmpSidecar(path, params.sidecars, &bitmap.Metadata) &&
        !keepOnePacket(bitmap.Metadata) && info)
        info->PictureFlags |= tvkPictureHoldsMore;
    // This follows the merge, so that the mark goes into the packet that remains.
    if (isRawFile(path))
        markDeveloped(bitmap.Metadata);
    return tvkOk;
}

short load(const QString& path, TVK_BITMAP& bitmap, TVK_FILEINFO* info)
{
    return load(path, bitmap, TvkLoadParams(path, MySingleton<TVKSettings>::instance().load, false), info);
}

short load(const QString& path, TVK_BITMAP& bitmap, const TVKLoadSettings& settings, TVK_FILEINFO* info)
{
    return load(path, bitmap, TvkLoadParams(path, settings, true), info);
}

short loadUpright(const QString& path, TVK_BITMAP& bitmap, const TvkLoadParams& params,
                  const TVKLoadSettings& settings, TVK_FILEINFO* info, AppliedTurn* turn)
{
    // On failure the caller's turn is left as it was.
    if (const short failure = load(path, bitmap, params, info))
        return failure;
    AppliedTurn made;
    made.isTurned = checkEXIFOrientation(&bitmap, info, params.resetOrientation, false, &made.code, nullptr,
                                         nullptr, settings);
    if (turn)
        *turn = made;
    return tvkOk;
}

}  // namespace TVK
