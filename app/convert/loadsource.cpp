/*
 * Adds texts, metadata and a CMYK to RGB conversion to the given load settings, and loads a
 * picture with them in such a way that the stop flag can end the load.
 */
#include "app/convert/loadsource.h"

#include "app/convert/cancelonstop.h"
#include "app/core/bridge/loadpicture.h"

TvkLoadParams sourceLoadParams(const QString& path, const TVKLoadSettings& settings,
                               const std::atomic<bool>& stop)
{
    TvkLoadParams params(path, settings, false);
    params.Flags |= tvkLoadTexts | tvkLoadMetadata;
    params.IccFlags |= tvkIccCmykToRgb;
    params.resetOrientation = true;
    cancelOnStop(stop, params);
    return params;
}

SourcePicture loadSource(const QString& path, const TVKLoadSettings& settings, const std::atomic<bool>& stop)
{
    SourcePicture source;
    TVK_BITMAP record = {};
    // A nonzero result means failure, and the empty return value then also drops any info already
    // filled in.
    if (TVK::loadUpright(path, record, sourceLoadParams(path, settings, stop), settings, &source.info))
        return {};
    source.bitmap = Bitmap(&record, &source.info);
    return source;
}
