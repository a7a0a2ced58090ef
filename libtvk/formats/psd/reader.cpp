// Photoshop documents. The first page is the merged picture, the others are its layers, without their
// effects. A document that was saved without a merged picture has a white page or a notice in its place.
#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/psd/composite.h"
#include "libtvk/formats/psd/merged.h"

namespace {

// The thumbnail stands in for the merged picture only when a reduced picture is asked for and
// embedded thumbnails are allowed. An offset of 0 means that the document has none.
bool wantsThumbnail(const PsdDocument& document, const TVK_LOAD_PARAMS& params)
{
    if (!document.thumbnail || !(params.Flags & tvkLoadReduced) || !params.UseEmbeddedThumbnail)
        return false;
    // A covering preview must reach the wanted size in at least one direction. For a wanted 200 x
    // 200, a thumbnail of 200 x 150 will do, one of 160 x 120 will not. A wanted side below 1
    // switches the test off.
    return !(params.Flags & tvkLoadCoveringPreview) || params.WantedWidth < 1 || params.WantedHeight < 1 ||
           document.thumbnailHeight >= params.WantedHeight || document.thumbnailWidth >= params.WantedWidth;
}

// False when it is damaged; the document itself may still be good.
bool loadThumbnail(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document, short* result)
{
    fseeko(stream->File, document.thumbnail, SEEK_SET);
    *result = LoadJpegDataEx(stream, context, "PSD thumbnail", 0, document.width, document.height, 8, true,
                             false, false);
    // Just these two results count as damage. Any other, even a failure, is final and goes back to
    // the caller in `result`.
    if (*result != tvkNotRecognised && *result != tvkCorrupt)
        return true;
    // Flags set up to now must not stick to the picture that the caller loads instead.
    context->PictureFlags = 0;
    return false;
}

// The last resort when the layers could not be merged either. It takes any thumbnail, whatever
// wantsThumbnail would say.
short loadWithoutMerged(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document)
{
    short result;
    if (document.thumbnail && loadThumbnail(stream, context, document, &result))
        return result;
    return tvkDecline(context, "PSD: Saved without a merged picture !");
}

short LoadPsd(_tvk_iostream_* stream, _ld_fileio* context)
{
    PsdDocument document;
    if (const short refusal = tvkReadPsdDocument(stream, context, &document))
        return refusal;
    const std::vector<PsdLayer>& layers = document.layers.shown;
    const bool isFlat = tvkIsFlatPsd(
        stream, document.layers,
        {document.mergedPlace, document.width, document.height, document.channels, document.large},
        context->Bitmap);
    context->NumberOfImages = isFlat ? 1 : 1 + int(layers.size());
    const int wanted = context->Params.ImageWanted;
    // Page 0 is the merged picture and page n is layers[n - 1]. With 3 layers, 3 gives layers[2],
    // while 4 or a negative number gives null and so the merged picture.
    const PsdLayer* const layer =
        wanted > 0 && wanted <= int(layers.size()) ? &layers[size_t(wanted - 1)] : nullptr;

    short result;
    if (!layer && wantsThumbnail(document, context->Params) &&
        loadThumbnail(stream, context, document, &result))
        return result;

    if (!layers.empty() && !isFlat)
        context->PictureFlags |= tvkPictureFiner;  // masks, text and blending are not loaded
    // Scanning the layers for adjustments comes last, so it is left out when the cheaper tests
    // have settled the matter.
    if (context->Bitmap && (document.layers.hasDeep || document.layers.hasOthers ||
                            tvkHasPsdAdjustments(stream, document.layers.all)))
        context->PictureFlags |= tvkPictureHoldsMore;
    if (layer) {
        context->X = layer->left;
        context->Y = layer->top;
        return tvkReadPsdLayer(stream, context, document, *layer);
    }
    PsdPage page(document, document.width, document.height);
    if (const short failure = tvkOpenShownPsdChannels(stream, context, document, &page))
        return failure;
    if (context->Bitmap && tvkHasOtherPsdChannels(stream, context, document, page.channels.size()))
        context->PictureFlags |= tvkPictureHoldsMore;
    // Merging is tried only when pixels are wanted. If it is declined, a document with a real
    // merged picture still goes on to that one below; the others end with the thumbnail or a
    // refusal.
    if (context->Bitmap && tvkLacksPsdMerged(document, page)) {
        result = tvkMergePsdLayers(stream, context, document, page);
        if (result != tvkDeclined)
            return result;
        if (document.merged != PsdDocument::Merged)
            return loadWithoutMerged(stream, context, document);
    }
    return tvkReadPsdPage(context, document, page);
}

}  // namespace

extern const FormatRows psdFormats = {
    formatRow("psd", "Adobe Photoshop", "psd")
        .reads(refusingBombs(LoadPsd))
        .looksBeside(psdBeside)
        .writes(SavePsd, PsdGetFormat)
        .holdsSidesUpTo(30000)
        .holds(tvkPartsMetadata & ~tvkPartComment, HoldsAlpha)
        .writesPages(&psdPages)
        .byContent(),
    formatRow("psb", "Adobe Photoshop (large)", "psb")
        .reads(refusingBombs(LoadPsd))
        .looksBeside(psdBeside)
        .byContent(),
    formatRow("pdd", "Photo Deluxe", "pdd,pdb").reads(refusingBombs(LoadPsd)).looksBeside(psdBeside),
};
