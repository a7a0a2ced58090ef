#include "libtvk/formats/psd/merged.h"

#include <algorithm>
#include <string>

namespace {

// Whether the colours were blended onto white with the last channel as alpha: then no level is below 255 -
// alpha. A saved selection, or alpha with unblended colours, fails this test.
bool isMixedWithWhite(const PsdPage& page)
{
    const int tolerance = 4;  // for rounding and dither
    const size_t colours = page.channels.size() - 1;
    PsdPageRows rows(page);
    bool isOpaque = true;
    for (int y = 0; y < page.height && rows.read(); ++y) {
        const unsigned char* const alpha = rows.channel(colours);
        isOpaque &= std::count(alpha, alpha + page.width, 255) == page.width;
        for (size_t c = 0; c < colours; ++c) {
            const unsigned char* const levels = rows.channel(c);
            for (int x = 0; x < page.width; ++x)
                if (levels[x] + tolerance < 255 - alpha[x])
                    return false;
        }
    }
    return !isOpaque;
}

// How many channels are delivered. A fourth one is often just a saved selection.
int shownChannels(const PsdDocument& document, const TVK_LOAD_PARAMS& params)
{
    const int colours = document.colours(), channels = std::min(document.channels, 4);
    if (colours == 1 || channels == 2)
        return 1;
    if (document.mode == PsdCmyk || document.isTransparent())
        return channels;
    if (document.firstAlpha == PsdDocument::Selection)
        return std::min(channels, 3);
    const size_t firstChannels = document.layers.firstChannels;
    const bool hasAlpha =
        firstChannels > 0 ? firstChannels != 3 : params.PsdNoAlphaForNonLayer || document.mode == PsdLab;
    return hasAlpha ? channels : std::min(channels, 3);
}

bool isBlack(const PsdPage& page)
{
    PsdPageRows rows(page);
    const size_t size = page.channels.size() * size_t(page.rowBytes);
    for (int y = 0; y < page.height; ++y)
        if (!rows.read() || size_t(std::count(rows.channel(0), rows.channel(0) + size, 0)) < size)
            return false;
    return true;
}

// Photoshop writes on a white page, if there is room, that the picture is missing: in one more colour, which
// is black in RGB and grey.
bool isNotice(const PsdDocument& document, const PsdPage& page)
{
    const size_t colours = std::min(page.channels.size(), size_t(document.colours()));
    const std::string white = document.mode == PsdLab ? "\xFF\x80\x80" : std::string(colours, '\xFF');
    std::string pixel = white, ink(document.isRgbOrGrey() ? colours : 0, '\0');
    PsdPageRows rows(page);
    bool hasWhite = false;
    for (int y = 0; y < page.height; ++y) {
        if (!rows.read())
            return false;
        for (int x = 0; x < page.rowBytes; ++x) {
            for (size_t c = 0; c < colours; ++c)
                pixel[c] = char(rows.channel(c)[x]);
            if (pixel == white)
                hasWhite = true;
            else if (ink.empty())
                ink = pixel;
            else if (pixel != ink)
                return false;
        }
    }
    return hasWhite;
}

}  // namespace

short tvkOpenShownPsdChannels(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                              PsdPage* page)
{
    const int shown = shownChannels(document, context->Params), withAlpha = document.colours() + 1;
    const bool mayBeMixed = document.isRgbOrGrey() && document.depth >= 8 && document.channels >= withAlpha;
    const bool isMarked = document.isTransparent() && shown == withAlpha;
    if (!context->Bitmap || !mayBeMixed || !(isMarked || context->Params.PsdFixAlpha))
        return tvkOpenPsdMerged(stream, context, document, shown, page);
    if (const short failure = tvkOpenPsdMerged(stream, context, document, withAlpha, page))
        return failure;
    page->onWhite = isMixedWithWhite(*page);
    if (!page->onWhite && shown < withAlpha)
        page->channels.pop_back();
    return tvkOk;
}

bool tvkHasOtherPsdChannels(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                            size_t shown)
{
    PsdPage all(document, document.width, document.height);
    if (shown >= size_t(document.channels) ||
        tvkOpenPsdMerged(stream, context, document, document.channels, &all))
        return false;
    PsdPageRows rows(all);
    const size_t rowBytes = size_t(all.rowBytes);
    std::vector<unsigned char> levels;  // of the first pixel
    for (int y = 0; y < all.height && rows.read(); ++y)
        for (size_t c = shown; c < all.channels.size(); ++c) {
            const unsigned char* const row = rows.channel(c);
            if (y == 0)
                levels.push_back(*row);
            if (size_t(std::count(row, row + rowBytes, levels[c - shown])) < rowBytes)
                return true;
        }
    return false;
}

// Photoshop says so, but some programs that do have a good page. Others leave a black one without a word.
bool tvkLacksPsdMerged(const PsdDocument& document, const PsdPage& page)
{
    if (document.layers.all.empty() && !document.layers.hasDeep)
        return false;
    return (document.merged == PsdDocument::NotMerged && isNotice(document, page)) ||
           (document.isRgbOrGrey() && isBlack(page));
}
