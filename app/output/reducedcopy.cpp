/*
 * Loads pictures upright and shrinks them in place through the imaging library, whose calls return
 * nonzero on failure.
 */
#include "app/output/reducedcopy.h"

#include "app/core/bridge/fileinfo.h"
#include "app/core/bridge/loadpicture.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"

Bitmap loadUpright(const QString& path, const TVKLoadSettings& settings)
{
    TvkLoadParams params(path, settings, false);
    params.Flags |= tvkLoadMetadata;
    params.resetOrientation = true;
    TVK_BITMAP record;
    TvkFileInfo info;
    if (TVK::loadUpright(path, record, params, settings, &info))
        return {};
    return Bitmap(&record, &info);
}

bool reduceToBox(Bitmap& picture, const QSize& box, bool turnsBox)
{
    // Detach before taking the pointer, since the calls below change the record itself.
    picture.detach();
    TVK_BITMAP* const record = picture.bitmap();
    // Averaging produces mixed colours that a palette may lack, so such pictures become true
    // colour first.
    if (record->Type == tvkTypePalette && tvkMakeTrueColour(record))
        return false;
    const int flags = tvkResizeKeepAspect | (turnsBox ? tvkResizeOrientBox : 0);
    return !tvkResizeEx(record, nullptr, box.width(), box.height(), flags, tvkFilterAverage);
}
