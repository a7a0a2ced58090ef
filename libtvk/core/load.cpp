// Finding the reader of a file and running it.
#include <algorithm>
#include <cstdlib>

#include "libtvk/api/formats.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/beside/beside.h"
#include "libtvk/core/colour/colourtransform.h"
#include "libtvk/core/evidence.h"
#include "libtvk/core/exceptions.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/core/formattable.h"
#include "libtvk/core/metadata/infotexts.h"
#include "libtvk/core/plainlocale.h"

namespace {

struct Request {
    _tvk_iostream_* stream;
    const TVK_LOAD_PARAMS* params;
    TVK_BITMAP* bitmap;  // null for information only
    TVK_FILEINFO* info;
    FileStart* start;
};

void emptyInformation(TVK_FILEINFO* info)
{
    *info = {};
    info->Format = -1;
    info->JpegQuality = -1;
}

// Readers collect EXIF fields in a table; callers expect an EXIF block, which is built here.
void closeExifTable(_ld_fileio* context)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(context->Metadata, tvkMetaExifTable);
    if (!entry)
        return;
    _tvk_metadatentry* const block = ExifBuild(reinterpret_cast<const _tvk_exiftable*>(entry->Data));
    tvkRemoveMetadata(&context->Metadata, tvkMetaExifTable);
    if (block) {
        block->Next = context->Metadata;
        context->Metadata = block;
    }
}

void convertToWantedProfile(const _ld_fileio& context)
{
    const TVK_LOAD_PARAMS& params = context.Params;
    TVK_BITMAP* const bitmap = context.Bitmap;
    if (!bitmap || !(params.IccFlags & tvkIccToProfile) || context.PictureFlags & tvkPicturePreview)
        return;
    if (!(bitmap->Type & tvkTrueColourTypes))
        return;
    const char* const assumed = params.IccDefault ? params.IccDefaultProfile : nullptr;
    if (!tvkHasIccProfile(bitmap->Metadata) && !assumed && !params.IccProfile)
        return;  // from sRGB to sRGB
    tvkConvertIccProfile(bitmap, assumed, params.IccProfile, false, params.IccBlackPointCompensation,
                         params.IccIntent);
}

void finish(_ld_fileio* context, int format)
{
    TVK_FILEINFO* const info = context->Info;
    info->Format = int16_t(format);
    info->FileSize = std::max<int64_t>(context->Stream->Size, 1);
    // Every page needs some bytes of the file. A corrupt page count must not keep a run busy for hours.
    info->NumberOfImages = int(std::clamp<int64_t>(context->NumberOfImages, 1, info->FileSize / 16 + 1));
    info->ImageIndex = context->Params.ImageWanted;
    info->X = context->X;
    info->Y = context->Y;
    info->JpegQuality = context->JpegQuality;
    info->ChromaSubsampling = context->ChromaSubsampling;
    info->PictureFlags = context->PictureFlags | (context->LeavesMetadata ? besideMore : 0);
    if (info->PictureFlags & tvkPictureIncomplete)
        tvkAddInfoText(info, "Damaged", "Only a part of the picture could be read", 0);
    closeExifTable(context);
    // CMYK pictures have been converted to sRGB; keeping their CMYK profile would spoil the colours
    // elsewhere.
    const bool hasProfileOfInks = info->ColorModel == ModelCmyk;
    if (hasProfileOfInks || (context->Bitmap && isSenselessProfile(embeddedProfile(context->Metadata))))
        tvkRemoveMetadata(&context->Metadata, tvkMetaIcc);
    info->Metadata = context->Metadata;
    context->Metadata = nullptr;
    if (!context->Bitmap)
        return;
    context->Bitmap->Metadata = tvkDuplicateMetadata(info->Metadata);
    if (info->Comment)
        context->Bitmap->Comment = MyStrdup(info->Comment);
    // Grey with alpha has become RGBA, to which a grey profile does not apply.
    if (context->Bitmap->Type & tvkTrueColourTypes &&
        iccModelOf(embeddedProfile(info->Metadata)) == IccModel::Grey)
        tvkConvertToSrgb(context->Bitmap, nullptr);
    convertToWantedProfile(*context);
}

// Whether the partial picture of a damaged file is returned. The caller must ask for that, and the file
// information then marks it as incomplete.
bool keepsDamaged(const _ld_fileio& context, short result)
{
    const bool damaged = result == tvkReadError || result == tvkCorrupt;
    return damaged && context.Bitmap && context.Params.Flags & tvkLoadDamaged && context.RowsDelivered > 0;
}

short settle(_ld_fileio* context, short result)
{
    if (context->Stopped)
        return tvkStopped;
    if (result == tvkInfoOnly)
        return context->Bitmap ? short(tvkCorrupt) : short(tvkOk);
    // A bad sector, or a disk that is gone. Readers may take what they miss for the end of the file, and no
    // other one can do better.
    const bool unreadable = ferror(context->Stream->File);
    if (unreadable) {
        tvkSetText(context->ErrorText, "The file cannot be read from its disk");
        result = tvkReadError;
    }
    if (result == tvkReadError && !context->Started && !unreadable)
        return tvkNotRecognised;
    const bool damaged = keepsDamaged(*context, result);
    if (damaged)
        context->PictureFlags |= tvkPictureIncomplete;
    else if (result != tvkOk)
        return result;
    if (context->Failure)
        return context->Failure;
    return context->Bitmap && !context->Bitmap->Data ? short(tvkCorrupt) : short(tvkOk);
}

// Neither file information nor a thumbnail does, and they must be quick.
bool mayReplaceItsSource(const _ld_fileio& context)
{
    return context.Bitmap && !(context.Params.Flags & tvkLoadReduced) &&
           !(context.PictureFlags & (tvkPictureHoldsMore | tvkPictureIncomplete));
}

bool isFewLevels(const TVK_BITMAP& bitmap)
{
    const int fewest = 32, step = bitmap.BytePerPixel;
    if (int64_t(bitmap.Width) * bitmap.Height < fewest)  // which can't have more
        return false;
    int low[2] = {255, 255}, high[2] = {0, 0};  // of colours, and of alpha
    for (int y = 0; y < bitmap.Height; ++y) {
        const unsigned char* const row = tvkRow(&bitmap, y);
        for (int i = 0; i < bitmap.Width * step; ++i) {
            const int isAlpha = step == 4 && i % step == 3;
            low[isAlpha] = std::min<int>(low[isAlpha], row[i]);
            high[isAlpha] = std::max<int>(high[isAlpha], row[i]);
            if (high[isAlpha] - low[isAlpha] >= fewest)
                return false;
        }
    }
    return true;
}

// Distances, numbers of things and other measurements often use a small part of the range that their samples
// have, or go far beyond white. Next to nothing of them is left in 256 levels.
bool losesItsSamples(const _ld_fileio& context, const _tvk_format& format)
{
    const bool isDeep = context.Info->BitsPerComponent > 8 || format.PictureFlags & tvkPictureFiner;
    return isDeep && context.Bitmap->Type & (tvkTypeGrey | tvkTrueColourTypes) &&
           isFewLevels(*context.Bitmap);
}

short tryReader(const Request& request, int index)
{
    const _tvk_format& format = *tvkFormatAt(index);
    emptyInformation(request.info);
    if (!request.start->suits(format))
        return tvkNotRecognised;
    rewind(request.stream->File);
    _ld_fileio context = {};
    context.Stream = request.stream;
    context.Params = *request.params;
    context.NumberOfImages = 1;
    context.JpegQuality = -1;
    context.PluginIndex = format.PluginIndex;
    context.WeakEvidence = format.KnownBy == Evidence::Weak;
    context.Bitmap = request.bitmap;
    context.Info = request.info;
    if (request.bitmap)
        *request.bitmap = {};

    const short answer = tvkCatch([&] { return format.Load(request.stream, &context); });
    ExitReadBlock(&context, 0, 0, nullptr);
    context.PictureFlags |= format.PictureFlags;
    short result = settle(&context, answer);
    if (result == tvkOk)
        result = tvkCatch([&] {
            if (mayReplaceItsSource(context))
                context.PictureFlags |=
                    losesItsSamples(context, format) ? besideMore : tvkBesidePicture(context, format);
            finish(&context, index);
            return short(tvkOk);
        });
    if (result == tvkOk)
        return tvkOk;
    if (request.bitmap)
        tvkFree(request.bitmap);
    tvkFreeMetadata(&context.Metadata);
    tvkFileInformationFree(request.info);
    emptyInformation(request.info);
    tvkSetText(request.info->ErrorText, context.ErrorText);
    return result;
}

// Without a matching extension or a signature, only decoding all rows proves that the file has this format.
// So they are decoded even if only information is wanted.
short tryWeakReaderByContent(const Request& request, int index)
{
    TVK_LOAD_PARAMS params = *request.params;
    params.Flags &= ~tvkLoadDamaged;
    TVK_BITMAP unwanted = {};
    Request strict = request;
    strict.params = &params;
    if (!strict.bitmap)
        strict.bitmap = &unwanted;
    const short result = tryReader(strict, index);
    tvkFree(&unwanted);
    return result == tvkOk || result == tvkStopped ? result : short(tvkNotRecognised);
}

bool canTry(const _tvk_format& format, const _tvk_iostream_* stream)
{
    return format.Load && (!(format.Flags & NeedsFile) || *stream->Path);
}

short search(const Request& request)
{
    const char* const extension = tvkExtensionOf(request.stream->Path);
    const bool byContentToo = !(request.params->Flags & tvkLoadByExtension);
    char reason[sizeof request.info->ErrorText] = "";
    for (const bool byContent : {false, true}) {
        if (byContent && !byContentToo)
            break;
        for (int i = 0; i < tvkCount(); ++i) {
            const _tvk_format& format = *tvkFormatAt(i);
            const bool named = tvkHasExtension(format, extension);
            if (!canTry(format, request.stream) ||
                (byContent ? named || !(format.Flags & ByContent) : !named))
                continue;
            const bool doubtful = byContent && format.KnownBy == Evidence::Weak;
            const short result = doubtful ? tryWeakReaderByContent(request, i) : tryReader(request, i);
            if (result != tvkNotRecognised && result != tvkDeclined)
                return result;
            if (*request.info->ErrorText)
                tvkSetText(reason, request.info->ErrorText);
        }
    }
    tvkSetText(request.info->ErrorText, reason);
    return tvkNotRecognised;
}

short run(const char* path, int wantedFormat, const TVK_LOAD_PARAMS& params, TVK_BITMAP* bitmap,
          TVK_FILEINFO* info)
{
    const PlainLocale plain;
    if (bitmap)
        *bitmap = {};
    emptyInformation(info);
    const _tvk_format* const only = tvkFormatAt(wantedFormat);
    if (wantedFormat >= 0 && (!only || !only->Load))
        return tvkNoFormat;
    tvkStreamName name;
    tvkStreamNameSet(&name, path);
    _tvk_iostream_* const stream = tvkStreamOpen(&name, tvkStreamRead);
    if (!stream)
        return tvkCannotOpen;
    FileStart start(stream);
    const Request request = {stream, &params, bitmap, info, &start};
    const short result = only ? tryReader(request, wantedFormat) : search(request);
    tvkStreamClose(stream);
    return result;
}

}  // namespace

short tvkLoad(const char* path, TVK_BITMAP* bitmap, const TVK_LOAD_PARAMS* params, TVK_FILEINFO* info)
{
    TVK_LOAD_PARAMS defaults;
    if (!params) {
        tvkDefaultLoadParams(&defaults);
        params = &defaults;
    }
    if (info)
        return run(path, params->Format, *params, bitmap, info);
    TVK_FILEINFO unused;
    const short result = run(path, params->Format, *params, bitmap, &unused);
    tvkFileInformationFree(&unused);
    return result;
}

short tvkFileInformation(const char* path, int format, unsigned flags, TVK_FILEINFO* info, int page)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Flags = flags | tvkLoadMainPicture;
    params.ImageWanted = page;
    return run(path, format, params, nullptr, info);
}
