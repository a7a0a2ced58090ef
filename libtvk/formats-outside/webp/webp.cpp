/*
 * Reads WebP pictures through libwebp, and the frames of animations through libwebpdemux as well.
 * load() checks the head, reads the whole file, collects metadata and marks a cut file before it
 * decodes pixels. An animation then goes through LoadWebPFrame(), which picks one frame, and both
 * ways meet in loadStill() and decode(). WebPDecompressData() uses the same decoder for data in
 * memory, without a stream or context. The library objects are shared between calls until
 * ExitWebP() closes them.
 */
#include "libtvk/formats-outside/webp/webp.h"

#include <webp/demux.h>

#include <algorithm>

#include "libtvk/api/library.h"
#include "libtvk/core/beside/beside.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/rows/wholepicture.h"

// Visible to other files, unlike demuxLibrary below.
RuntimeLibrary<WebPFunctions> webpLibrary("libwebp");

namespace {

struct DemuxFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(WebPDemuxInternal)
    TVK_FUNCTION(WebPDemuxGetI)
    TVK_FUNCTION(WebPDemuxGetFrame)
    TVK_FUNCTION(WebPDemuxReleaseIterator)
    TVK_FUNCTION(WebPDemuxDelete)
};

// Kept apart from libwebp, so that still pictures load without it.
RuntimeLibrary<DemuxFunctions> demuxLibrary("libwebpdemux");

// "RIFF", the size of the rest, "WEBP" and the name of the first chunk, four bytes each.
const size_t headSize = 16;

// Reads 15 bytes, which the caller must have checked. The last comparison stops after "VP8", so it
// accepts "VP8 ", "VP8L" and "VP8X" alike.
bool isWebP(const void* data)
{
    const char* const head = static_cast<const char*>(data);
    return !memcmp(head, "RIFF", 4) && !memcmp(head + 8, "WEBPVP8", 7);
}

// A paint program's older versions end the name with a zero byte.
bool isXmp(uint32_t name)
{
    return name == be32Of("XMP ") || name == be32Of("XMP\0");
}

// The first chunk of each kind counts, wherever it stands.
void addMetadata(_ld_fileio* context, ByteReader file)
{
    if (!(context->Params.Flags & tvkLoadMetadata))
        return;
    // To the name of the first chunk, at byte 12.
    file.skip(headSize - 4);
    while (file.left() >= 8) {
        const uint32_t name = file.be32(), stated = file.le32();
        // A chunk that runs past the end is cut to what is there.
        const size_t size = std::min<size_t>(stated, file.left());
        const auto isFirst = [&](int type) { return !tvkMetadataGetConst(context->Metadata, type); };
        if (name == be32Of("ICCP") && isFirst(tvkMetaIcc))
            AddMetadata(context, tvkMetaIcc, file.data(), int(size));
        else if (isXmp(name) && isFirst(tvkMetaXmp))
            AddMetadata(context, tvkMetaXmp, file.data(), int(size));
        else if (name == be32Of("EXIF") && isFirst(tvkMetaExif))
            tvkAddTiffAsExif(context, file.data(), size);
        // Chunks are padded to an even length: one of 5 bytes takes 6. The limit covers a last
        // chunk without its padding.
        file.skip(std::min(size + (size & 1), file.left()));
    }
}

// Reads only headers. The public WebPGetFeatures() is an inline wrapper in the header around this
// exported function, which checks the version itself.
bool getFeatures(const WebPFunctions& webp, const WebPData& data, WebPBitstreamFeatures* features)
{
    return webp.WebPGetFeaturesInternal(data.bytes, data.size, features, WEBP_DECODER_ABI_VERSION) ==
           VP8_STATUS_OK;
}

// Returns the number of decoded rows, which is less than the height if the data are damaged or truncated.
int decode(const WebPFunctions& webp, const WebPData& data, WEBP_CSP_MODE mode, const WebPRGBABuffer& target)
{
    WebPDecoderConfig config;
    if (!webp.WebPInitDecoderConfigInternal(&config, WEBP_DECODER_ABI_VERSION))
        return 0;
    config.output.colorspace = mode;
    // libwebp writes straight into the caller's memory, within the step and size given in target.
    config.output.is_external_memory = 1;
    config.output.u.RGBA = target;
    config.options.use_threads = tvkGetOmpMaxThread() > 1;
    // The incremental decoder, because it can tell how many rows are good when the data break off.
    // It keeps pointers into config, which must outlive it.
    WebPIDecoder* const decoder = webp.WebPIDecode(nullptr, 0, &config);
    if (!decoder)
        return 0;
    // The status is not needed: the row count below shows how far it came.
    webp.WebPIUpdate(decoder, data.bytes, data.size);
    int rows = 0;
    if (!webp.WebPIDecGetRGB(decoder, &rows, nullptr, nullptr, nullptr))
        rows = 0;
    webp.WebPIDelete(decoder);
    return rows;
}

// Where a picture lies on a larger, transparent canvas.
struct Canvas {
    int width, height, left, top;
};

// With a canvas, the picture gets the canvas's size and always an alpha channel, as the area
// around the frame is transparent. Animations are refused here, which is why LoadWebP2() does not
// read them.
short loadStill(const WebPFunctions& webp, const WebPData& data, _ld_fileio* context,
                const Canvas* canvas = nullptr)
{
    WebPBitstreamFeatures features;
    if (!getFeatures(webp, data, &features) || features.has_animation)
        return tvkNotRecognised;
    const Canvas place = canvas ? *canvas : Canvas{features.width, features.height, 0, 0};
    // Keeps the decoder's rows inside the canvas: left 50 and width 100 do not fit into 120.
    if (place.left + features.width > place.width || place.top + features.height > place.height)
        return tvkCorrupt;
    const bool hasAlpha = features.has_alpha || canvas;
    _ld_info info;
    LoadInfoInit(&info);
    tvkSetText(info.Description, "WebP");
    info.Width = place.width;
    info.Height = place.height;
    info.BitsPerPlane = hasAlpha ? 32 : 24;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    WholePicture picture(context, info);
    if (!picture.rows())
        return tvkNoMemory;
    // The decoder writes only the frame's own rectangle, so the rest must be cleared first.
    if (canvas)
        for (int y = 0; y < place.height; ++y)
            memset(picture.rows() + y * picture.step(), 0, size_t(place.width) * 4);
    // With top 2, a step of 400 and left 10 in RGBA this is 2 * 400 + 10 * 4 = 840. The size
    // handed to decode() shrinks by as much, so that it still ends with the picture.
    const size_t start = place.top * picture.step() + size_t(place.left) * (hasAlpha ? 4 : 3);
    const int rows = decode(webp, data, hasAlpha ? MODE_RGBA : MODE_RGB,
                            {picture.rows() + start, int(picture.step()), picture.size() - start});
    const bool isWhole = rows == features.height;
    // Of a damaged frame at top 20 with 30 good rows, 50 rows are delivered before the read error
    // is returned.
    const short stop = picture.deliver(isWhole ? place.height : place.top + rows);
    return stop ? stop : isWhole ? short(tvkOk) : short(tvkReadError);
}

// Whether earlier frames show through this one.
bool isTransparent(const DemuxFunctions& demux, const WebPDemuxer* frames, const WebPIterator& frame)
{
    WebPIterator before = {};
    const RuntimeOwned<WebPIterator> owner(&before, demux.WebPDemuxReleaseIterator);
    return frame.frame_num > 1 && frame.has_alpha && frame.blend_method == WEBP_MUX_BLEND &&
           demux.WebPDemuxGetFrame(frames, frame.frame_num - 1, &before) &&
           before.dispose_method == WEBP_MUX_DISPOSE_NONE;
}

// The first frame shows the whole canvas. Later ones are pages of their own size, and are not composited onto
// earlier ones.
short LoadWebPFrame(const WebPFunctions& webp, const WebPData& file, _ld_fileio* context)
{
    const DemuxFunctions* const demux = demuxLibrary.get();
    if (!demux)
        return tvkNotRecognised;
    WebPDemuxState state;
    // The 1 accepts partial data, so that a truncated animation still yields frames. The demuxer
    // does not copy the file's bytes, which must stay in place while it is used.
    const RuntimeOwned<WebPDemuxer> frames(demux->WebPDemuxInternal(&file, 1, &state, WEBP_DEMUX_ABI_VERSION),
                                           demux->WebPDemuxDelete);
    if (!frames)
        return tvkNotRecognised;
    context->NumberOfImages = int(demux->WebPDemuxGetI(frames.get(), WEBP_FF_FRAME_COUNT));
    const int wanted = context->Params.ImageWanted;
    WebPIterator frame = {};
    const RuntimeOwned<WebPIterator> owner(&frame, demux->WebPDemuxReleaseIterator);
    // Pages count from 0, libwebpdemux's frames from 1. Its frame 0 means the last one, so a
    // negative page must be refused before the call.
    if (wanted < 0 || wanted >= context->NumberOfImages ||
        !demux->WebPDemuxGetFrame(frames.get(), wanted + 1, &frame))
        return tvkNotRecognised;
    const Canvas canvas = {int(demux->WebPDemuxGetI(frames.get(), WEBP_FF_CANVAS_WIDTH)),
                           int(demux->WebPDemuxGetI(frames.get(), WEBP_FF_CANVAS_HEIGHT)), frame.x_offset,
                           frame.y_offset};
    const bool isPart = frame.width < canvas.width || frame.height < canvas.height;
    if (isPart && wanted == 0)
        return loadStill(webp, frame.fragment, context, &canvas);
    // Such a page does not show all that a viewer of the animation would see at this moment.
    if (isPart || isTransparent(*demux, frames.get(), frame))
        context->PictureFlags |= tvkPictureHoldsMore;
    return loadStill(webp, frame.fragment, context);
}

// Metadata mostly follow the pixels, so a cut file may still have all of these. Some programs state a wrong
// file size: that alone says nothing.
bool isCut(ByteReader file)
{
    const uint32_t promisesXmp = 4, promisesExif = 8;
    // Reading the size leaves the reader at byte 8, from where RIFF counts, so the order of the
    // two matters: a size of 100 puts the end at 108.
    const uint64_t size = file.at(4).le32(), end = file.position() + size;
    file.skip(4);
    uint32_t promised = 0;
    while (file.left() >= 8 && file.position() < end) {
        const uint32_t name = file.be32(), chunkSize = file.le32();
        if (chunkSize > file.left())
            return true;
        // The flags in VP8X announce metadata; each kind found later clears its bit.
        if (name == be32Of("VP8X") && chunkSize > 0)
            promised = *file.data() & (promisesXmp | promisesExif);
        else if (name == be32Of("EXIF"))
            promised &= ~promisesExif;
        else if (isXmp(name))
            promised &= ~promisesXmp;
        file.skip(std::min<size_t>(chunkSize + size_t(chunkSize & 1), file.left()));
    }
    // An end beyond the file is not enough. Either announced metadata must be missing too, or a
    // fragment of a chunk's head must be left over.
    return end > file.size() && (promised || file.left() > 0);
}

short load(_tvk_iostream_* stream, _ld_fileio* context, bool withAnimations)
{
    const ByteReader head(stream, headSize);
    if (head.left() < headSize)
        return tvkReadError;
    // The library is fetched only once the head fits, so other files do not cause it to load.
    const WebPFunctions* const webp = isWebP(head.data()) ? webpLibrary.get() : nullptr;
    if (!webp)
        return tvkNotRecognised;
    // The head has been read from the same file, and the next reader must start at its first byte.
    rewind(stream->File);
    const ByteReader file(stream);
    if (!file.data())
        return tvkNoMemory;
    const WebPData data = {file.data(), file.left()};
    WebPBitstreamFeatures features;
    if (!getFeatures(*webp, data, &features))
        return tvkNotRecognised;
    addMetadata(context, ByteReader(data.bytes, data.size));
    if (isCut(ByteReader(data.bytes, data.size)))
        context->PictureFlags |= tvkPictureIncomplete;
    return withAnimations && features.has_animation ? LoadWebPFrame(*webp, data, context)
                                                    : loadStill(*webp, data, context);
}

uint32_t webPBeside(FileBytes& file)
{
    // Unknown chunks of up to 256 bytes in total are not reported. This headSize of 12 hides the
    // outer one of 16.
    const int64_t longestNote = 256, headSize = 12;
    file.useLittleEndian();
    const int64_t end = file.u32(4) + int64_t(8);
    int64_t at = headSize, foreign = 0;
    while (at < file.size()) {
        // Names are compared in big-endian order, while sizes are stored in little-endian order.
        file.useLittleEndian(false);
        const uint32_t name = file.u32(at);
        file.useLittleEndian();
        const int64_t size = file.u32(at + 4);
        // The last one holds an editor's settings.
        const bool isKnown = isXmp(name) || tvkIsListed(name, "VP8  VP8L VP8X ALPH ANIM ANMF ICCP EXIF PSAI");
        // Known chunks are followed even beyond the stated end; an unknown one there counts as
        // lying behind the picture.
        if (!isKnown && at >= end)  // some programs state a wrong size of the whole
            break;
        foreign += isKnown ? 0 : size;
        at += size + (size & 1) + 8;
    }
    return foreign > longestNote ? besideMore : tvkBehindPicture(file, at);
}

int InitWebP()
{
    return tvkHasPlugin("libwebp");
}

void ExitWebP()
{
    webpLibrary.close();
    demuxLibrary.close();
}

}  // namespace

short LoadWebP(_tvk_iostream_* stream, _ld_fileio* context)
{
    return load(stream, context, true);
}

short LoadWebP2(_tvk_iostream_* stream, _ld_fileio* context)
{
    return load(stream, context, false);
}

// The size must match the data exactly, and channels other than 4 mean RGB. Damaged data are
// refused, though some rows may already have been written.
short WebPDecompressData(const void* data, size_t length, unsigned char* destination, int width, int height,
                         size_t destinationStep, int channels)
{
    const WebPFunctions* const webp = length > headSize - 2 && isWebP(data) ? webpLibrary.get() : nullptr;
    const WebPData file = {static_cast<const uint8_t*>(data), length};
    WebPBitstreamFeatures features;
    if (!webp || !getFeatures(*webp, file, &features) || features.width != width || features.height != height)
        return tvkNotRecognised;
    const size_t rowBytes = size_t(width) * (channels == 4 ? 4 : 3);
    // The last row needs no padding: 4 rows of 20 RGB pixels with a step of 64 take 3 * 64 + 60 =
    // 252 bytes.
    const int rows =
        decode(*webp, file, channels == 4 ? MODE_RGBA : MODE_RGB,
               {destination, int(destinationStep), destinationStep * size_t(height - 1) + rowBytes});
    return rows == height ? tvkOk : tvkNotRecognised;
}

extern const FormatRows webpFormats = {
    formatRow("webp", "WebP", "webp,wep")
        .reads(LoadWebP)
        .looksBeside(webPBeside)
        .writes(SaveWebP, WebPGetFormat)
        .holdsSidesUpTo(WEBP_MAX_DIMENSION)
        .holds(tvkPartExif | tvkPartXmp | tvkPartIcc, HoldsAlpha)
        .byContent()
        .onlyIf(InitWebP)
        .onExit(ExitWebP),
};
