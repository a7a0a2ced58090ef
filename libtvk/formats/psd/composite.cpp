#include "libtvk/formats/psd/composite.h"

#include <algorithm>

#include "libtvk/api/pixeltype.h"
#include "libtvk/core/bitmap/colourmodels.h"
#include "libtvk/core/bitmap/opaque.h"
#include "libtvk/core/rows/innerload.h"
#include "libtvk/formats/psd/blending.h"

namespace {

// A part of the document.
struct Area {
    int64_t left, top, right, bottom;

    bool isEmpty() const { return left >= right || top >= bottom; }
    int width() const { return int(right - left); }
    int height() const { return int(bottom - top); }
};

Area partOf(const PsdLayer& layer, const Area& area)
{
    return {std::max<int64_t>(layer.left, area.left), std::max<int64_t>(layer.top, area.top),
            std::min(int64_t(layer.left) + layer.width, area.right),
            std::min(int64_t(layer.top) + layer.height, area.bottom)};
}

// Where the steps that follow this Begin, up to its End, draw something.
Area drawnBehind(const PsdStep* step, const Area& area)
{
    Area drawn = {area.right, area.bottom, area.left, area.top};
    for (int open = 1; open > 0;) {
        ++step;
        open += (step->kind == PsdStep::Begin) - (step->kind == PsdStep::End);
        const Area part = partOf(*step->layer, area);
        if (step->kind == PsdStep::Draw && !part.isEmpty())
            drawn = {std::min(drawn.left, part.left), std::min(drawn.top, part.top),
                     std::max(drawn.right, part.right), std::max(drawn.bottom, part.bottom)};
    }
    return drawn;
}

// The picture of an area, or none of an empty one.
struct Canvas {
    Area area;
    OwnedBitmap picture = {};

    bool clear()
    {
        return area.isEmpty() || tvkAllock(&picture, tvkTypeRgba, 4, area.width(), area.height());
    }
};

// Weakens a picture by a layer's or group's mask.
short applyMask(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document, const PsdStep& step,
                Canvas* canvas)
{
    const int userMask = -2;
    const PsdMask& mask = step.mask;
    const auto [left, top, right, bottom] = canvas->area;
    PsdPage page(document, mask.width, mask.height);
    if (mask.width > 0 && mask.height > 0)
        if (const short failure =
                tvkOpenPsdChannels(stream, context, document, *step.layer, {userMask}, &page))
            return failure;
    const int above = int(std::clamp<int64_t>(top - mask.top, 0, mask.height));
    page.crop(0, above, mask.width, mask.height - above);
    PsdPageRows rows(page);
    for (int64_t y = top; y < bottom; ++y) {
        const bool isInside = y >= mask.top && y < int64_t(mask.top) + mask.height && mask.width > 0;
        if (isInside && !rows.read())
            return tvkReadError;
        unsigned char* alpha = tvkRow(&canvas->picture, int(y - top)) + 3;
        for (int64_t x = left - mask.left; x < right - mask.left; ++x, alpha += 4) {
            const int level = isInside && x >= 0 && x < mask.width ? rows.channel(0)[x] : mask.outside;
            *alpha = (unsigned char)((*alpha * level + 127) / 255);
        }
    }
    return tvkOk;
}

// Reads what a layer has in this part of the document.
short readStep(_tvk_iostream_* stream, const PsdDocument& document, const PsdLayer& layer, const Area& part,
               OwnedBitmap* picture)
{
    InnerLoad load(stream);
    const short result = load.run([&](_ld_fileio* inner) {
        PsdPage page(document, layer.width, layer.height);
        if (const short failure = tvkOpenPsdLayer(stream, inner, document, layer, &page))
            return failure;
        page.crop(int(part.left - layer.left), int(part.top - layer.top), part.width(), part.height());
        return tvkReadPsdPage(inner, document, page);
    });
    return result ? result : tvkConvert(&load.picture, picture, tvkToRgba, tvkDitherNone);
}

short compose(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
              const std::vector<PsdStep>& steps, Canvas* band)
{
    std::vector<Canvas> open;  // the groups that are not finished
    for (const PsdStep& step : steps) {
        const bool isLayer = step.kind == PsdStep::Draw;
        if (tvkCheck(context))
            return tvkStopped;
        if (step.kind == PsdStep::Begin) {
            open.push_back({drawnBehind(&step, band->area)});
            if (!open.back().clear())
                return tvkNoMemory;
            continue;
        }
        Canvas over = {partOf(*step.layer, band->area)};
        if (!isLayer) {
            over = std::move(open.back());
            open.pop_back();
        }
        if (over.area.isEmpty())
            continue;
        short result =
            isLayer ? readStep(stream, document, *step.layer, over.area, &over.picture) : short(tvkOk);
        if (!result && step.mask.isUsed)
            result = applyMask(stream, context, document, step, &over);
        Canvas& below = open.empty() ? *band : open.back();
        if (!result)
            result = tvkBlendAsPsd(&over.picture, &below.picture, int(over.area.left - below.area.left),
                                   int(over.area.top - below.area.top), step.blending, step.opacity,
                                   step.isClipped);
        if (result)
            return result == tvkNoMemory ? result : short(tvkDeclined);
    }
    return tvkOk;
}

// Whether the file is large enough for the layers. Those that lie about their places could share a few bytes,
// which would be unpacked for hours.
bool holdsLayers(const _tvk_iostream_* stream, const PsdDocument& document, const std::vector<PsdStep>& steps)
{
    const auto leastBytes = [](int64_t width, int64_t height) {
        const int bestCompression = 64;
        return height * (width / bestCompression + 1);
    };
    int64_t bytes = 0;
    for (const PsdStep& step : steps) {
        if (step.kind == PsdStep::Draw && !step.layer->isEmpty())
            bytes += document.colours() * leastBytes(step.layer->width, step.layer->height);
        if (step.mask.isUsed && step.mask.width > 0)
            bytes += leastBytes(step.mask.width, step.mask.height);
    }
    return bytes <= stream->Size;
}

// Puts the document together in bands of rows, because each open group takes memory for them.
short deliver(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
              const std::vector<PsdStep>& steps, const _ld_info& info, bool* isOpaque)
{
    const int mostBands = 64, harmless = 4 << 20;
    const int bandHeight = std::max(document.height / mostBands + 1, harmless / document.width);
    RowFeeder rows(context, info);
    *isOpaque = true;
    for (int top = 0; top < document.height && !rows.done(); top += bandHeight) {
        Canvas band = {{0, top, document.width, std::min(top + bandHeight, document.height)}};
        if (!band.clear())
            return tvkNoMemory;
        if (const short failure = compose(stream, context, document, steps, &band))
            return failure;
        *isOpaque = *isOpaque && tvkIsOpaque(band.picture);
        for (int y = 0; y < band.picture.Height; ++y)
            rows.put(tvkRow(&band.picture, y), size_t(tvkStoredRowBytes(info)));
    }
    return rows.result();
}

}  // namespace

short tvkMergePsdLayers(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                        const PsdPage& merged)
{
    std::vector<PsdStep> steps;
    if (document.isRgbOrGrey() && document.depth >= 8)
        steps = tvkPlanPsdLayers(stream, document.layers.all);
    if (steps.empty() || !holdsLayers(stream, document, steps))
        return tvkDeclined;
    _ld_info info;
    tvkDescribePsdPage(document, merged, &info);
    info.NumberOfPlanes = 1;
    info.BitsPerPlane = 32;
    info.BytesPerPlane = 0;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    bool isOpaque;
    const short result = deliver(stream, context, document, steps, info, &isOpaque);
    if (!result && isOpaque && context->Bitmap->Type == tvkTypeRgba)
        tvkDropAlpha(context->Bitmap);
    return result;
}
