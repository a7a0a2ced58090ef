#include "libtvk/formats/psd/composite.h"

#include "libtvk/api/pixeltype.h"
#include "libtvk/core/bitmap/opaque.h"
#include "libtvk/core/rows/innerload.h"
#include "libtvk/formats/psd/blending.h"

namespace {

// Weakens an RGBA picture, whose upper left corner is at these coordinates of the document, by a mask.
short applyMask(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document, const PsdStep& step,
                TVK_BITMAP* picture, int left, int top)
{
    const int userMask = -2;
    const PsdMask& mask = step.mask;
    PsdPage page(document, mask.width, mask.height);
    if (mask.width > 0 && mask.height > 0)
        if (const short failure =
                tvkOpenPsdChannels(stream, context, document, *step.layer, {userMask}, &page))
            return failure;
    PsdPageRows rows(page);
    const int64_t end = int64_t(mask.top) + mask.height;
    int64_t next = mask.top;  // the row that follows those read
    for (int64_t y = top; y < int64_t(top) + picture->Height; ++y) {
        for (; next <= y && next < end; ++next)
            if (!rows.read())
                return tvkReadError;
        const bool isInside = y >= mask.top && y < end && mask.width > 0;
        unsigned char* alpha = tvkRow(picture, int(y - top)) + 3;
        for (int64_t x = int64_t(left) - mask.left; x < int64_t(left) - mask.left + picture->Width;
             ++x, alpha += 4) {
            const int level = isInside && x >= 0 && x < mask.width ? rows.channel(0)[x] : mask.outside;
            *alpha = (unsigned char)((*alpha * level + 127) / 255);
        }
    }
    return tvkOk;
}

short readStep(_tvk_iostream_* stream, const PsdDocument& document, const PsdStep& step, OwnedBitmap* picture)
{
    InnerLoad load(stream);
    const short result =
        load.run([&](_ld_fileio* inner) { return tvkReadPsdLayer(stream, inner, document, *step.layer); });
    return result ? result : tvkConvert(&load.picture, picture, tvkToRgba, tvkDitherNone);
}

}  // namespace

short tvkMergePsdLayers(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                        const PsdPage& merged)
{
    std::vector<PsdStep> steps;
    if (document.isRgbOrGrey() && document.depth >= 8)
        steps = tvkPlanPsdLayers(stream, document.layers.all);
    if (steps.empty())
        return tvkDeclined;
    std::vector<OwnedBitmap> pictures;  // the document, and the groups that are not finished
    const auto begin = [&] {
        pictures.emplace_back();
        return tvkAllock(&pictures.back(), tvkTypeRgba, 4, document.width, document.height);
    };
    if (!begin())
        return tvkNoMemory;
    for (const PsdStep& step : steps) {
        const bool isLayer = step.kind == PsdStep::Draw;
        if (tvkCheck(context))
            return tvkStopped;
        if (isLayer && step.layer->isEmpty())
            continue;
        if (step.kind == PsdStep::Begin) {
            if (!begin())
                return tvkNoMemory;
            continue;
        }
        const int left = isLayer ? step.layer->left : 0, top = isLayer ? step.layer->top : 0;
        OwnedBitmap picture;
        short result = tvkOk;
        if (isLayer) {
            result = readStep(stream, document, step, &picture);
        } else {
            picture = std::move(pictures.back());
            pictures.pop_back();
        }
        if (!result && step.mask.isUsed)
            result = applyMask(stream, context, document, step, &picture, left, top);
        if (!result)
            result = tvkBlendAsPsd(&picture, &pictures.back(), left, top, step.blending, step.opacity,
                                   step.isClipped);
        if (result)
            return result == tvkNoMemory ? result : short(tvkDeclined);
    }
    OwnedBitmap& whole = pictures.front();
    if (tvkIsOpaque(whole))
        if (const short failure = tvkConvert(&whole, nullptr, tvkToRgb, tvkDitherNone))
            return failure;
    _ld_info info;
    tvkDescribePsdPage(document, merged, &info);
    return tvkDeliverBitmap(context, &info, whole);
}
