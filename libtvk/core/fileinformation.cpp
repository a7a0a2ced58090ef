// Defaults, copies and release of the records that callers own.
#include <cstdlib>

#include "libtvk/core/module.h"

// Sets every member, so the record may be uninitialised before. What is not named below stays
// zero.
void tvkDefaultLoadParams(TVK_LOAD_PARAMS* params)
{
    *params = {};
    params->Format = -1;
    params->RowAlignment = 4;
    params->WantedWidth = params->WantedHeight = -1;
    params->Width = 768;
    params->Height = 576;
    params->BitsPerPixel = 24;
    params->GrobBpp = 1;
    params->PostscriptDpi = 72;
    params->CameraRawCameraBalance = 1;
    params->CameraRawAutoBright = 1;
    params->CameraRawGamma = 0.6f;
    params->CameraRawBrightness = 0.8f;
    params->CameraRawRedScaling = params->CameraRawBlueScaling = 1;
    params->EXRGamma = 1;
    params->HDRGamma = 2.2f;  // which leaves the levels as they are stored
}

// As with the load parameters, earlier contents are overwritten and unnamed members end up zero.
void tvkDefaultSaveParams(TVK_SAVE_PARAMS* params)
{
    *params = {};
    params->Format = -1;
    params->Quality = 100;
    params->PngCompressionLevel = 6;
    params->DctMethod = params->SubSampling = -1;
    params->KeepExif = params->KeepIptc = params->KeepXmp = 1;
    params->WebpCompress = 4;
    params->WebpStrength = 60;
    params->JpegXlEffort = 7;
    params->LwfQuality = 100;
    params->LwfRatio = 10;
    params->LwfSize = 1024;
    params->LwfSwitch = params->LdfSwitch = 1;
    params->LdfQuality = 3;
    params->JpmQuality = 8;
    params->JpmReductions[0] = params->JpmReductions[1] = 1;
}

// Copies the plain members at once, then replaces the pointers to owned data by copies. Whatever
// the target held before is overwritten without being freed.
void tvkFileInformationCopy(TVK_FILEINFO* to, const TVK_FILEINFO* from)
{
    *to = *from;
    if (from->Comment)
        to->Comment = MyStrdup(from->Comment);
    // Counts only the texts that could be copied. If the second of three fails, the target gets
    // two, without a gap that would upset the loop in tvkFileInformationFree.
    to->InfoCount = 0;
    for (int i = 0; i < from->InfoCount; ++i)
        if (char* const text = MyStrdup(from->Infos[i]))
            to->Infos[to->InfoCount++] = text;
    to->Metadata = tvkDuplicateMetadata(from->Metadata);
}

void tvkFileInformationFree(TVK_FILEINFO* info)
{
    free(info->Comment);
    for (int i = 0; i < info->InfoCount; ++i)
        free(info->Infos[i]);
    tvkFreeMetadata(&info->Metadata);
    // With the pointer and the count cleared, a second call does not free the comment or the texts
    // again.
    info->Comment = nullptr;
    info->CommentLength = 0;
    info->InfoCount = 0;
}
