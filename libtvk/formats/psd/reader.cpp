// Photoshop documents. The first page is the merged picture, the others are its layers, without their
// effects. A document that was saved without a merged picture has a white page in its place.
#include <algorithm>
#include <numeric>

#include "libtvk/api/pixeltype.h"
#include "libtvk/core/beside/beside.h"
#include "libtvk/core/bitmap/opaque.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/core/rows/innerload.h"
#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/psd/blending.h"
#include "libtvk/formats/psd/layers.h"
#include "libtvk/formats/psd/psd.h"
#include "libtvk/formats/psd/rows.h"

namespace {

struct Document {
    bool large;
    int channels, width, height, depth, mode;
    bool hasPalette;
    unsigned char palette[3 * 256];
    int xDpi, yDpi;
    int64_t thumbnail;  // file offset of its JPEG data, 0 when there is none
    int thumbnailWidth, thumbnailHeight;
    enum { Unsaid, Merged, NotMerged } merged;  // whether it says that it has a merged picture
    int transparentIndex;                       // -1 for none
    enum { Unknown, Transparency, Selection } firstAlpha;
    bool hasFourthInk;  // of a multichannel document
    PsdLayers layers;
};

// ---- Header and resources ----

short readHeader(_tvk_iostream_* stream, _ld_fileio* context, Document* document)
{
    const int mostChannels = 99, largestSide = 399999;
    ByteReader in(stream, 26);
    const uint32_t signature = in.be32();
    const int version = in.be16();
    in.skip(6);
    document->large = version == 2;
    document->channels = in.be16();
    const uint32_t height = in.be32(), width = in.be32();
    document->depth = in.be16();
    document->mode = in.be16();
    if (signature != be32Of("8BPS") || version < 1 || version > 2)
        return tvkNotRecognised;
    if (in.cut())
        return tvkReadError;
    if (document->channels < 1 || document->channels > mostChannels || height > largestSide ||
        width > largestSide)
        return tvkNotRecognised;
    document->height = int(height);
    document->width = int(width);
    if (document->depth > 8 && document->depth != 16)
        return tvkDecline(context, "PSD: Depth != 8/16!");
    const bool isUnassigned = document->mode > PsdCmyk && document->mode < PsdMultichannel;
    if (isUnassigned || document->mode > PsdLab)
        return tvkDecline(context, "PSD: Invalid Picture Mode !");
    return tvkOk;
}

// The merged picture is examined before it is delivered.
short checkSize(_ld_fileio* context, const Document& document)
{
    _ld_info info;
    LoadInfoInit(&info);
    info.Width = document.width;
    info.Height = document.height;
    info.BitsPerPlane = int16_t(std::min(document.depth, 8));
    return tvkCheckRows(context, info);
}

void readPalette(_tvk_iostream_* stream, Document* document)
{
    const uint32_t size = ByteReader(stream, 4).be32();
    const int64_t end = ftello(stream->File) + size;
    document->hasPalette = document->mode == PsdIndexed && size > 0;
    ByteReader(stream, std::min<size_t>(size, sizeof document->palette))
        .copy(document->palette, sizeof document->palette);
    fseeko(stream->File, end, SEEK_SET);
}

void takeThumbnail(const PsdResource& resource, int64_t place, Document* document)
{
    const uint32_t jpegFormat = 1;
    const size_t headSize = 28;
    ByteReader in(resource.data, resource.size);
    if (in.be32() != jpegFormat || resource.size <= headSize)
        return;
    document->thumbnailWidth = int(in.be32());
    document->thumbnailHeight = int(in.be32());
    document->thumbnail = place + int64_t(headSize);
}

int roundedFixed(uint32_t value)
{
    return int((uint64_t(value) + 0x8000) >> 16);
}

bool isInk(ByteReader& in, size_t channel)
{
    const size_t headSize = 4, recordSize = 13;
    const int spotColour = 2;
    return in.at(headSize + channel * recordSize + recordSize - 1).u8() == spotColour;
}

// What describes the picture wherever it is stored. The other resources belong to the document's layers and
// channels, or to the program.
bool isForPicture(int id)
{
    const int guides = 1032, copyrightFlag = 1034, address = 1035, firstPath = 2000, clippingPath = 2999;
    return id == PsdIptc || id == guides || id == copyrightFlag || id == address ||
           (id >= firstPath && id <= clippingPath);
}

void takeResource(const PsdResource& resource, int64_t place, _ld_fileio* context, Document* document)
{
    ByteReader in(resource.data, resource.size);
    ByteWriter entry;
    switch (resource.id) {
        case PsdResolution:
            document->xDpi = roundedFixed(in.be32());
            in.skip(4);  // display units
            document->yDpi = roundedFixed(in.be32());
            return;
        case PsdVersion:
            in.skip(4);
            if (resource.size > 4)
                document->merged = in.u8() ? Document::Merged : Document::NotMerged;
            return;
        case PsdTransparentIndex:
            document->transparentIndex = in.be16();
            return;
        case PsdAlphaIds:
            if (resource.size >= 4)
                document->firstAlpha = in.be32() == 0 ? Document::Transparency : Document::Selection;
            return;
        case PsdInks:
            document->hasFourthInk = isInk(in, 3);
            return;
        case PsdThumbnail:
            return takeThumbnail(resource, place, document);
        case PsdIccProfile:
            return AddMetadata(context, tvkMetaIcc, resource.data, int(resource.size));
        case PsdXmp:
            return AddMetadata(context, tvkMetaXmp, resource.data, int(resource.size));
        case PsdExif:
            entry.put(PsdExifName, sizeof PsdExifName);
            entry.put(resource.data, resource.size);
            return AddMetadata(context, tvkMetaExif, entry.data(), int(entry.size()));
    }
}

// False when the file ends inside the section.
bool readResources(_tvk_iostream_* stream, _ld_fileio* context, Document* document)
{
    ByteReader length(stream, 4);
    const uint32_t size = length.be32();
    const int64_t start = ftello(stream->File);
    ByteReader in(stream, size);
    PsdResource resource;
    ByteWriter kept;
    while (tvkReadResource(in, &resource)) {
        takeResource(resource, start + (resource.data - (in.data() - in.position())), context, document);
        if (isForPicture(resource.id))
            tvkWriteResource(kept, resource);
    }
    tvkAddImageResources(context, kept.data(), kept.size());
    fseeko(stream->File, start + size, SEEK_SET);
    return !length.cut() && in.size() == size;
}

// ---- Rows ----

bool isRgbOrGrey(const Document& document)
{
    return document.mode == PsdRgb || document.mode == PsdGrey;
}

int coloursOf(const Document& document)
{
    switch (document.mode) {
        case PsdRgb:
        case PsdLab:
        case PsdMultichannel:
            return 3;
        case PsdCmyk:
            return 4;
        default:
            return 1;
    }
}

struct Page {
    int width, height;
    std::vector<PsdRows> channels;
    bool onWhite = false;  // the last channel is alpha, and the others are mixed with white

    // For each plane of the picture, the channel that it comes from. Grey with alpha becomes RGBA.
    std::vector<int> planes() const
    {
        if (channels.size() == 2)
            return {0, 0, 0, 1};
        std::vector<int> all(channels.size());
        std::iota(all.begin(), all.end(), 0);
        return all;
    }
};

// Reads the next row of each channel, with 8 bits a sample or fewer.
class PageRows {
public:
    PageRows(const Document& document, const Page& page, int rowBytes)
        : m_channels(page.channels),
          m_planeBytes(size_t(document.depth == 16 ? page.width : rowBytes)),
          m_stored(document.depth == 16 ? size_t(rowBytes) : 0),
          m_row(m_channels.size() * m_planeBytes)
    {
    }

    // A channel's missing row (usually of the last channel) is filled with 0; the other channels are
    // unaffected.
    bool read()
    {
        bool complete = true;
        for (size_t c = 0; c < m_channels.size(); ++c)
            if (!readChannel(m_channels[c], channel(c))) {
                memset(channel(c), 0, m_planeBytes);
                complete = false;
            }
        return complete;
    }
    unsigned char* channel(size_t index) { return m_row.data() + index * m_planeBytes; }

private:
    bool readChannel(PsdRows& rows, unsigned char* row)
    {
        if (m_stored.empty())
            return rows.read(row);
        if (!rows.read(m_stored.data()))
            return false;
        for (size_t x = 0; x < m_planeBytes; ++x)
            row[x] = m_stored[2 * x];
        return true;
    }

    std::vector<PsdRows> m_channels;
    const size_t m_planeBytes;
    std::vector<unsigned char> m_stored, m_row;
};

// Whether the colours were blended onto white with the last channel as alpha: then no level is below 255 -
// alpha. A saved selection, or alpha with unblended colours, fails this test.
bool isMixedWithWhite(const Document& document, const Page& page, int rowBytes)
{
    const int tolerance = 4;  // for rounding and dither
    const size_t colours = page.channels.size() - 1;
    PageRows rows(document, page, rowBytes);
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

enum Coding { Raw = 0, PackBits = 1 };

bool readRowSizes(_tvk_iostream_* stream, bool large, int rows, std::vector<uint32_t>* sizes)
{
    ByteReader in(stream, size_t(rows) * (large ? 4 : 2));
    sizes->clear();
    for (int i = 0; i < rows && !in.cut(); ++i)
        sizes->push_back(large ? in.be32() : in.be16());
    return !in.cut();
}

short declineCoding(_ld_fileio* context)
{
    return tvkDecline(context, "PSD: Invalid Compression !");
}

// How many channels of the merged picture are delivered. A fourth one is often just a saved selection.
int shownChannels(const Document& document, const TVK_LOAD_PARAMS& params)
{
    const int colours = coloursOf(document), channels = std::min(document.channels, 4);
    if (colours == 1 || channels == 2)
        return 1;
    if (document.mode == PsdCmyk)
        return channels;
    if (document.layers.onWhite || document.firstAlpha == Document::Transparency)
        return channels;
    if (document.firstAlpha == Document::Selection)
        return std::min(channels, 3);
    const size_t firstChannels = document.layers.firstChannels;
    const bool hasAlpha =
        firstChannels > 0 ? firstChannels != 3 : params.PsdNoAlphaForNonLayer || document.mode == PsdLab;
    return hasAlpha ? channels : std::min(channels, 3);
}

short openMergedChannels(_tvk_iostream_* stream, _ld_fileio* context, const Document& document, int channels,
                         int rowBytes, Page* page)
{
    page->width = document.width;
    page->height = document.height;
    ByteReader head(stream, 2);
    const int coding = head.be16();
    if (head.cut())
        return tvkReadError;
    if (coding > PackBits)
        return declineCoding(context);
    int64_t place = ftello(stream->File);
    if (coding == Raw) {
        for (int i = 0; i < channels; ++i, place += int64_t(rowBytes) * page->height)
            page->channels.push_back(PsdRows(stream, place, rowBytes));
        return tvkOk;
    }
    place += int64_t(document.channels) * page->height * (document.large ? 4 : 2);
    for (int i = 0; i < channels; ++i) {
        std::vector<uint32_t> sizes;
        if (!readRowSizes(stream, document.large, page->height, &sizes))
            return tvkReadError;
        int64_t size = 0;
        for (const uint32_t rowSize : sizes)
            size += rowSize;
        page->channels.push_back(PsdRows(stream, place, rowBytes, std::move(sizes)));
        place += size;
    }
    return tvkOk;
}

// Some programs mark a document as transparent but do not blend its colours onto white, so the pixels decide.
// Others blend without the mark: with PsdFixAlpha, those documents and grey ones are examined too.
short openMerged(_tvk_iostream_* stream, _ld_fileio* context, const Document& document, int rowBytes,
                 Page* page)
{
    const int shown = shownChannels(document, context->Params), withAlpha = coloursOf(document) + 1;
    const bool mayBeMixed = isRgbOrGrey(document) && document.depth >= 8 && document.channels >= withAlpha;
    const bool isMarked =
        (document.layers.onWhite || document.firstAlpha == Document::Transparency) && shown == withAlpha;
    if (!context->Bitmap || !mayBeMixed || !(isMarked || context->Params.PsdFixAlpha))
        return openMergedChannels(stream, context, document, shown, rowBytes, page);
    if (const short failure = openMergedChannels(stream, context, document, withAlpha, rowBytes, page))
        return failure;
    page->onWhite = isMixedWithWhite(document, *page, rowBytes);
    if (!page->onWhite && shown < withAlpha)
        page->channels.pop_back();
    return tvkOk;
}

// Whether the merged picture has selections or spot colours behind the channels that are shown. One without
// any difference says nothing.
bool holdsOtherChannels(_tvk_iostream_* stream, _ld_fileio* context, const Document& document, int rowBytes,
                        size_t shown)
{
    Page all;
    if (shown >= size_t(document.channels) ||
        openMergedChannels(stream, context, document, document.channels, rowBytes, &all))
        return false;
    PageRows rows(document, all, rowBytes);
    const size_t rowSize = size_t(document.depth == 16 ? all.width : rowBytes);
    std::vector<unsigned char> levels;  // of the first pixel
    for (int y = 0; y < all.height && rows.read(); ++y)
        for (size_t c = shown; c < all.channels.size(); ++c) {
            const unsigned char* const row = rows.channel(c);
            if (y == 0)
                levels.push_back(*row);
            if (size_t(std::count(row, row + rowSize, levels[c - shown])) < rowSize)
                return true;
        }
    return false;
}

short openChannel(_tvk_iostream_* stream, _ld_fileio* context, const Document& document, int64_t place,
                  int rowBytes, Page* page)
{
    fseeko(stream->File, place, SEEK_SET);
    ByteReader head(stream, 2);
    const int coding = head.be16();
    if (head.cut())
        return tvkReadError;
    if (coding > PackBits)
        return declineCoding(context);
    if (coding == Raw) {
        page->channels.push_back(PsdRows(stream, place + 2, rowBytes));
        return tvkOk;
    }
    std::vector<uint32_t> sizes;
    if (!readRowSizes(stream, document.large, page->height, &sizes))
        return tvkReadError;
    const int64_t rows = ftello(stream->File);
    page->channels.push_back(PsdRows(stream, rows, rowBytes, std::move(sizes)));
    return tvkOk;
}

// Finds the channels by their ids. A layer may lack transparency.
short openChannels(_tvk_iostream_* stream, _ld_fileio* context, const Document& document,
                   const PsdLayer& layer, const std::vector<int>& wanted, int rowBytes, Page* page)
{
    for (const int id : wanted) {
        int64_t place = layer.place;
        auto channel = layer.channels.begin();
        for (; channel != layer.channels.end() && channel->id != id; ++channel)
            place += channel->size;
        if (channel == layer.channels.end() && id == PsdTransparency)
            continue;
        if (channel == layer.channels.end())
            return tvkCorrupt;
        if (const short failure = openChannel(stream, context, document, place, rowBytes, page))
            return failure;
    }
    return tvkOk;
}

// Layers store their transparency first, and masks among the colours.
short openLayer(_tvk_iostream_* stream, _ld_fileio* context, const Document& document, const PsdLayer& layer,
                int rowBytes, Page* page)
{
    page->width = layer.width;
    page->height = layer.height;
    std::vector<int> wanted;
    for (int i = 0; i < coloursOf(document); ++i)
        wanted.push_back(i);
    if (document.mode != PsdCmyk && document.mode != PsdIndexed)
        wanted.push_back(PsdTransparency);
    return openChannels(stream, context, document, layer, wanted, rowBytes, page);
}

void describe(const Document& document, const Page& page, int rowBytes, _ld_info* info)
{
    LoadInfoInit(info);
    info->Width = page.width;
    info->Height = page.height;
    info->NumberOfPlanes = int16_t(page.planes().size());
    info->BitsPerPlane = int16_t(std::min(document.depth, 8));
    info->BytesPerPlane = document.depth == 16 ? page.width : rowBytes;
    info->Xdpi = document.xDpi;
    info->Ydpi = document.yDpi;
    if (document.mode == PsdCmyk) {
        info->Flags = FlagInvertedCmyk;
        info->ColorModel = ModelCmyk;
    } else if (document.mode == PsdLab) {
        info->Flags = FlagLabPhotoshop;
        info->ColorModel = ModelLab;
    }
    if (document.mode == PsdIndexed && document.transparentIndex < 256)
        info->TransparentIndex = int16_t(document.transparentIndex);
    info->FileWidth = page.width;
    info->FileHeight = page.height;
    info->FileBytesPerPlane = rowBytes;
    info->FileBitsPerPlane = document.depth;
    info->FileNumberOfPlanes = int(page.channels.size());
    info->Compression = CompressionRle;
    tvkSetText(info->Description, "Adobe Photoshop Document");
}

void unmixWhite(unsigned char* planes, int colours, int width)
{
    const unsigned char* const alpha = planes + colours * ptrdiff_t(width);
    for (int c = 0; c < colours; ++c, planes += width)
        for (int x = 0; x < width; ++x)
            if (alpha[x])
                planes[x] = (unsigned char)(255 - std::min(255, (255 - planes[x]) * 255 / alpha[x]));
}

short readRows(_ld_fileio* context, const Document& document, const Page& page, int rowBytes,
               const _ld_info& info)
{
    RowFeeder rows(context, info);
    if (document.hasPalette)
        rows.setPalette(PaletteRgb | PaletteSeparate, 8, document.palette);
    else if (document.depth == 1)
        rows.setPalette(PaletteInvertBits, 0, nullptr);
    const std::vector<int> planes = page.planes();
    PageRows stored(document, page, rowBytes);
    bool complete = true;
    while (!rows.done()) {
        complete &= stored.read();
        if (page.onWhite)
            unmixWhite(stored.channel(0), coloursOf(document), page.width);
        for (const int plane : planes)
            rows.put(stored.channel(size_t(plane)), size_t(info.BytesPerPlane));
    }
    return complete || rows.result() ? rows.result() : short(tvkReadError);
}

short readPage(_ld_fileio* context, const Document& document, const Page& page, int rowBytes)
{
    _ld_info info;
    describe(document, page, rowBytes, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    return readRows(context, document, page, rowBytes, info);
}

short readLayer(_tvk_iostream_* stream, _ld_fileio* context, const Document& document, const PsdLayer& layer)
{
    Page page;
    const int rowBytes = tvkPaddedBytes(layer.width, document.depth, 1);
    const short result = openLayer(stream, context, document, layer, rowBytes, &page);
    return result ? result : readPage(context, document, page, rowBytes);
}

// ---- Thumbnail ----

bool wantsThumbnail(const Document& document, const TVK_LOAD_PARAMS& params)
{
    if (!document.thumbnail || !(params.Flags & tvkLoadReduced) || !params.UseEmbeddedThumbnail)
        return false;
    return !(params.Flags & tvkLoadCoveringPreview) || params.WantedWidth < 1 || params.WantedHeight < 1 ||
           document.thumbnailHeight >= params.WantedHeight || document.thumbnailWidth >= params.WantedWidth;
}

// False when it is damaged; the document itself may still be good.
bool loadThumbnail(_tvk_iostream_* stream, _ld_fileio* context, const Document& document, short* result)
{
    fseeko(stream->File, document.thumbnail, SEEK_SET);
    *result = LoadJpegDataEx(stream, context, "PSD thumbnail", 0, document.width, document.height, 8, true,
                             false, false);
    if (*result != tvkNotRecognised && *result != tvkCorrupt)
        return true;
    context->PictureFlags = 0;
    return false;
}

// ---- Documents without a merged picture ----

// All samples are 255 (white) or 0 (black).
bool isBlank(const Document& document, const Page& page, int rowBytes, int level)
{
    PageRows rows(document, page, rowBytes);
    const size_t rowSize = size_t(document.depth == 16 ? page.width : rowBytes);
    for (int y = 0; y < page.height; ++y) {
        if (!rows.read())
            return false;
        for (size_t c = 0; c < page.channels.size(); ++c)
            if (size_t(std::count(rows.channel(c), rows.channel(c) + rowSize, level)) < rowSize)
                return false;
    }
    return true;
}

// Weakens an RGBA picture, whose upper left corner is at these coordinates of the document, by a mask.
short applyMask(_tvk_iostream_* stream, _ld_fileio* context, const Document& document, const PsdStep& step,
                TVK_BITMAP* picture, int left, int top)
{
    const int userMask = -2;
    const PsdMask& mask = step.mask;
    Page page;
    page.width = mask.width;
    page.height = mask.height;
    const int rowBytes = tvkPaddedBytes(mask.width, document.depth, 1);
    if (mask.width > 0 && mask.height > 0)
        if (const short failure =
                openChannels(stream, context, document, *step.layer, {userMask}, rowBytes, &page))
            return failure;
    PageRows rows(document, page, rowBytes);
    const int64_t end = int64_t(mask.top) + mask.height;
    int64_t next = mask.top;  // the row that follows those read
    for (int64_t y = top; y < int64_t(top) + picture->Height; ++y) {
        for (; next <= y && next < end; ++next)
            rows.read();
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

short readStep(_tvk_iostream_* stream, const Document& document, const PsdStep& step, OwnedBitmap* picture)
{
    InnerLoad load(stream);
    const short result =
        load.run([&](_ld_fileio* inner) { return readLayer(stream, inner, document, *step.layer); });
    return result ? result : tvkConvert(&load.picture, picture, tvkToRgba, tvkDitherNone);
}

// tvkDeclined: the layers need more than to be laid over each other, or can't be read.
short mergeLayers(_tvk_iostream_* stream, _ld_fileio* context, const Document& document, _ld_info* info)
{
    const std::vector<PsdStep> steps =
        isRgbOrGrey(document) ? tvkPlanPsdLayers(stream, document.layers.all) : std::vector<PsdStep>();
    if (steps.empty())
        return tvkDeclined;
    if (const short bomb = tvkCheckForBomb(context, *info, stream->Size))
        return bomb;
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
    OwnedBitmap& merged = pictures.front();
    if (tvkIsOpaque(merged))
        if (const short failure = tvkConvert(&merged, nullptr, tvkToRgb, tvkDitherNone))
            return failure;
    return tvkDeliverBitmap(context, info, merged);
}

short loadWithoutMerged(_tvk_iostream_* stream, _ld_fileio* context, const Document& document)
{
    short result;
    if (document.thumbnail && loadThumbnail(stream, context, document, &result))
        return result;
    return tvkDecline(context, "PSD: Saved without a merged picture !");
}

short LoadPsd(_tvk_iostream_* stream, _ld_fileio* context)
{
    Document document = {};
    document.transparentIndex = -1;
    if (const short refusal = readHeader(stream, context, &document))
        return refusal;
    if (const short refusal = checkSize(context, document))
        return refusal;
    readPalette(stream, &document);
    if (!readResources(stream, context, &document))
        return tvkReadError;
    if (document.mode == PsdMultichannel && document.hasFourthInk && document.channels >= 4)
        document.mode = PsdCmyk;  // as which it was made
    document.layers = tvkReadPsdLayers(stream, document.large);
    const std::vector<PsdLayer>& layers = document.layers.shown;
    const int64_t merged = ftello(stream->File);
    const bool isFlat = tvkIsFlatPsd(
        stream, document.layers, {merged, document.width, document.height, document.channels, document.large},
        context->Bitmap);
    context->NumberOfImages = isFlat ? 1 : 1 + int(layers.size());
    const int wanted = context->Params.ImageWanted;
    const PsdLayer* const layer =
        wanted > 0 && wanted <= int(layers.size()) ? &layers[size_t(wanted - 1)] : nullptr;

    short result;
    if (!layer && wantsThumbnail(document, context->Params) &&
        loadThumbnail(stream, context, document, &result))
        return result;

    if (!layers.empty() && !isFlat)
        context->PictureFlags |= tvkPictureFiner;  // masks, text and blending are not loaded
    if (context->Bitmap && (document.layers.hasDeep || document.layers.hasOthers ||
                            tvkHasPsdAdjustments(stream, document.layers.all)))
        context->PictureFlags |= tvkPictureHoldsMore;
    if (layer) {
        context->X = layer->left;
        context->Y = layer->top;
        return readLayer(stream, context, document, *layer);
    }
    fseeko(stream->File, merged, SEEK_SET);
    Page page;
    const int rowBytes = tvkPaddedBytes(document.width, document.depth, 1);
    if (const short failure = openMerged(stream, context, document, rowBytes, &page))
        return failure;
    fseeko(stream->File, merged, SEEK_SET);
    if (context->Bitmap && holdsOtherChannels(stream, context, document, rowBytes, page.channels.size()))
        context->PictureFlags |= tvkPictureHoldsMore;
    // Photoshop leaves a white page and says so, others a black one without a word.
    const bool hasLayers = !document.layers.all.empty() || document.layers.hasDeep;
    if (context->Bitmap && hasLayers &&
        ((document.merged == Document::NotMerged && isBlank(document, page, rowBytes, 255)) ||
         (isRgbOrGrey(document) && isBlank(document, page, rowBytes, 0)))) {
        _ld_info info;
        describe(document, page, rowBytes, &info);
        const short result = mergeLayers(stream, context, document, &info);
        if (result != tvkDeclined)
            return result;
        if (document.merged != Document::Merged)
            return loadWithoutMerged(stream, context, document);
    }
    return readPage(context, document, page, rowBytes);
}

}  // namespace

extern const FormatRows psdFormats = {
    formatRow("psd", "Adobe Photoshop", "psd")
        .reads(refusingBombs(LoadPsd))
        .looksBeside(psdBeside)
        .writes(SavePsd, PsdGetFormat)
        .holds(tvkPartsMetadata & ~tvkPartComment, HoldsAlpha)
        .writesPages(&psdPages)
        .byContent(),
    formatRow("psb", "Adobe Photoshop (large)", "psb")
        .reads(refusingBombs(LoadPsd))
        .looksBeside(psdBeside)
        .byContent(),
    formatRow("pdd", "Photo Deluxe", "pdd,pdb").reads(refusingBombs(LoadPsd)).looksBeside(psdBeside),
};
