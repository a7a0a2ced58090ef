#include "app/convert/loadsource.h"

#include "app/core/bridge/loadpicture.h"

SourcePicture loadSource(const QString& path, const TVKLoadSettings& settings, const std::atomic<bool>& stop)
{
    TvkLoadParams params(path, settings, false);
    params.Flags |= tvkLoadTexts | tvkLoadMetadata;
    params.IccFlags |= tvkIccCmykToRgb;
    params.Progress = [](int, int, void* flag) -> int { return *static_cast<std::atomic<bool>*>(flag); };
    params.ProgressData = const_cast<std::atomic<bool>*>(&stop);

    SourcePicture source;
    TVK_BITMAP record = {};
    source.result = TVK::load(path, record, params, &source.info);
    if (source.result)
        return source;
    TVK::checkEXIFOrientation(&record, &source.info, true, false, nullptr, nullptr, nullptr, settings);
    source.bitmap = Bitmap(&record, &source.info);
    return source;
}
