#include "libtvk/formats-outside/heif/heif.h"

#include <algorithm>
#include <cmath>

#include "libtvk/api/library.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/colour/codepoints.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/metadata/measure.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats-outside/heif/items.h"
#include "libtvk/formats-outside/shared/room.h"
#include "libtvk/ops/frame/premultiply.h"

RuntimeLibrary<HeifFunctions> heifLibrary("heif");

namespace {

typedef RuntimeOwned<heif_context> Context;
typedef RuntimeOwned<heif_image_handle, const heif_image_handle> Handle;
typedef RuntimeOwned<heif_image, const heif_image> Image;

const char extensions[] = "heic,heif,hif,hei,avif";

// libheif aborts the program when a read fails, so it gets zeros for what cannot be read.
struct Source {
    _tvk_iostream_* stream;
    FILE* file;
    int64_t size;
    Box meta = {};
    std::string newMeta = {};  // what libheif gets instead of it, unless empty
    bool isCut = false;
};

Source& sourceOf(void* source)
{
    return *static_cast<Source*>(source);
}

// In `data`, which was read from an offset on.
void replaceMeta(const Source& source, int64_t at, char* data, int64_t size)
{
    const int64_t start = source.meta.start, from = std::max(at, start),
                  end = std::min(at + size, start + int64_t(source.newMeta.size()));
    if (from < end)
        source.newMeta.copy(data + (from - at), size_t(end - from), size_t(from - start));
}

const heif_reader fileReader = [] {
    heif_reader reader = {};  // later versions have more members
    reader.reader_api_version = 1;
    reader.get_position = [](void* source) { return int64_t(ftello(sourceOf(source).file)); };
    reader.read = [](void* data, size_t size, void* source) {
        const int64_t at = sourceOf(source).newMeta.empty() ? 0 : ftello(sourceOf(source).file);
        const size_t there = fread(data, 1, size, sourceOf(source).file);
        if (there < size) {
            sourceOf(source).isCut = true;
            memset(static_cast<char*>(data) + there, 0, size - there);
        }
        replaceMeta(sourceOf(source), at, static_cast<char*>(data), int64_t(size));
        return 0;
    };
    reader.seek = [](int64_t position, void* source) {
        return fseeko(sourceOf(source).file, position, SEEK_SET);
    };
    reader.wait_for_file_size = [](int64_t size, void* source) {
        return size <= sourceOf(source).size ? heif_reader_grow_status_size_reached
                                             : heif_reader_grow_status_size_beyond_eof;
    };
    return reader;
}();

const char* formatName(const ByteReader& head)
{
    return memcmp(head.data() + 8, "avi", 3) ? "HEIF" : "AVIF";
}

Context createContext(const HeifFunctions& heif)
{
    Context context(heif.heif_context_alloc(), heif.heif_context_free);
    if (!context)
        return context;
    if (tvkGetOmpMaxThread() == 1)
        heif.heif_context_set_max_decoding_threads(context.get(), 0);
    return context;
}

// What decoding may take beside the picture, as for large tiles.
const int64_t harmlessPixels = 32'000'000;

// No coded picture may be longer than declared, but for padding: it could take any memory.
void limitSize(const HeifFunctions& heif, const Context& context, const heif_image_handle* handle)
{
    const int longest = std::max(heif.heif_image_handle_get_ispe_width(handle),
                                 heif.heif_image_handle_get_ispe_height(handle));
    heif.heif_context_set_maximum_image_size_limit(
        context.get(), std::max(int(std::sqrt(harmlessPixels)), longest + heifLargestBlock));
}

short openFile(const HeifFunctions& heif, Source* source, Context* file)
{
    *file = createContext(heif);
    if (!*file)
        return tvkNoMemory;
    const heif_error error = heif.heif_context_read_from_reader(file->get(), &fileReader, source, nullptr);
    return failed(error) ? tvkNotRecognised : tvkOk;
}

short openAnyFile(const HeifFunctions& heif, Source* source, Context* file)
{
    const short result = openFile(heif, source, file);
    if (result != tvkNotRecognised)
        return result;
    FileBytes bytes(source->stream);
    source->newMeta = heifWithOneReferenceEach(bytes, source->meta);
    rewind(source->file);
    return source->newMeta.empty() ? result : openFile(heif, source, file);
}

Handle findPrimary(const HeifFunctions& heif, const Context& context, heif_item_id* id)
{
    heif_image_handle* handle = nullptr;
    if (failed(heif.heif_context_get_primary_image_ID(context.get(), id)) ||
        failed(heif.heif_context_get_primary_image_handle(context.get(), &handle)))
        handle = nullptr;
    return Handle(handle, heif.heif_image_handle_release);
}

Handle findThumbnail(const HeifFunctions& heif, const heif_image_handle* picture, heif_item_id* id)
{
    heif_image_handle* handle = nullptr;
    if (heif.heif_image_handle_get_list_of_thumbnail_IDs(picture, id, 1) != 1 ||
        failed(heif.heif_image_handle_get_thumbnail(picture, *id, &handle)))
        handle = nullptr;
    return Handle(handle, heif.heif_image_handle_release);
}

// Bitmaps hold straight, not premultiplied, alpha.
void undoWeights(const HeifFunctions& heif, heif_image* image)
{
    static const uint8_t hidden[4] = {};
    const int width = heif.heif_image_get_width(image, heif_channel_interleaved),
              height = heif.heif_image_get_height(image, heif_channel_interleaved);
    int step;
    uint8_t* row = heif.heif_image_get_plane(image, heif_channel_interleaved, &step);
    for (int y = 0; row && y < height; ++y, row += step)
        tvkUnpremultiply(row, 3, width, hidden);
}

bool isPadded(int coded, int declared)
{
    return coded >= declared && coded < declared + heifLargestBlock;
}

// Null if decoding fails or gives another size than the file declares, but for padding.
Image decode(const HeifFunctions& heif, const heif_image_handle* handle, bool alpha)
{
    heif_image* decoded = nullptr;
    const heif_error error =
        heif.heif_decode_image(handle, &decoded, heif_colorspace_RGB,
                               alpha ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB, nullptr);
    Image image(failed(error) ? nullptr : decoded, heif.heif_image_release);
    if (image && !(isPadded(heif.heif_image_get_width(decoded, heif_channel_interleaved),
                            heif.heif_image_handle_get_width(handle)) &&
                   isPadded(heif.heif_image_get_height(decoded, heif_channel_interleaved),
                            heif.heif_image_handle_get_height(handle))))
        image.reset();
    if (image && alpha && heif.heif_image_handle_is_premultiplied_alpha(handle))
        undoWeights(heif, decoded);
    return image;
}

// Many phones and cameras give their colour space as code points (nclx) rather than as an ICC profile.
void addNamedProfile(const HeifFunctions& heif, const heif_image_handle* handle, _ld_fileio* context)
{
    heif_color_profile_nclx* names = nullptr;
    const heif_error error = heif.heif_image_handle_get_nclx_color_profile(handle, &names);
    const RuntimeOwned<heif_color_profile_nclx> owner(names, heif.heif_nclx_color_profile_free);
    if (failed(error) || !names)
        return;
    const std::string profile = profileOfCodePoints(names->color_primaries, names->transfer_characteristics);
    if (!profile.empty())
        AddMetadata(context, tvkMetaIcc, profile.data(), int(profile.size()));
}

void addProfile(const HeifFunctions& heif, const heif_image_handle* handle, _ld_fileio* context)
{
    const size_t size = heif.heif_image_handle_get_raw_color_profile_size(handle);
    if (size == 0 || size > size_t(tvkMaxMetadataSize))
        return addNamedProfile(heif, handle, context);
    std::vector<unsigned char> profile(size);
    if (!failed(heif.heif_image_handle_get_raw_color_profile(handle, profile.data())))
        AddMetadata(context, tvkMetaIcc, profile.data(), int(size));
}

// The block starts with a 32-bit count of the bytes to skip before the TIFF structure.
void addExif(const std::vector<unsigned char>& block, _ld_fileio* context)
{
    ByteReader in(block.data(), block.size());
    in.skip(in.be32());
    if (!in.cut())
        tvkAddTiffAsExif(context, in.data(), in.left());
}

void addBlock(const char* type, const std::vector<unsigned char>& block, _ld_fileio* context)
{
    const auto begins = [&](const char* text) {
        return block.size() > strlen(text) && !memcmp(block.data(), text, strlen(text));
    };
    if (!strcmp(type, "Exif"))
        addExif(block, context);
    else if (!strcmp(type, "mime") && (begins("<x:xmpmeta") || begins("<?xpacket")))
        // Drop the terminating zero, which must not be copied into other formats.
        AddMetadata(context, tvkMetaXmp, block.data(), int(block.size() - (block.back() == 0)));
}

void addMetadata(const HeifFunctions& heif, const heif_image_handle* handle, _ld_fileio* context)
{
    if (!(context->Params.Flags & tvkLoadMetadata))
        return;
    addProfile(heif, handle, context);
    heif_item_id ids[10];
    const int count =
        heif.heif_image_handle_get_list_of_metadata_block_IDs(handle, nullptr, ids, int(std::size(ids)));
    for (int i = 0; i < count; ++i) {
        const size_t size = heif.heif_image_handle_get_metadata_size(handle, ids[i]);
        if (size == 0 || !tvkHasRoomForMetadata(context, size))
            continue;
        std::vector<unsigned char> block(size);
        if (!failed(heif.heif_image_handle_get_metadata(handle, ids[i], block.data())))
            addBlock(heif.heif_image_handle_get_metadata_type(handle, ids[i]), block, context);
    }
}

bool wantsThumbnail(const TVK_LOAD_PARAMS& params)
{
    return params.Flags & tvkLoadReduced && params.UseEmbeddedThumbnail;
}

void describe(const HeifFunctions& heif, const heif_image_handle* handle, const char* name, _ld_info* info)
{
    LoadInfoInit(info);
    tvkSetText(info->Description, name);
    info->Width = heif.heif_image_handle_get_width(handle);
    info->Height = heif.heif_image_handle_get_height(handle);
    info->BitsPerPlane = heif.heif_image_handle_has_alpha_channel(handle) ? 32 : 24;
}

// True for samples of more than 8 bits, or an auxiliary picture such as a gain map or depth map.
bool isFiner(const HeifFunctions& heif, const heif_image_handle* handle)
{
    return heif.heif_image_handle_get_luma_bits_per_pixel(handle) > 8 ||
           heif.heif_image_handle_get_number_of_auxiliary_images(handle,
                                                                 LIBHEIF_AUX_IMAGE_FILTER_OMIT_ALPHA) > 0;
}

// Switches to the embedded thumbnail. The file information still describes the full picture.
bool replaceByThumbnail(const HeifFunctions& heif, const TVK_LOAD_PARAMS& params, Handle* handle,
                        heif_item_id* id, _ld_info* info)
{
    heif_item_id thumbnailId;
    Handle thumbnail = findThumbnail(heif, handle->get(), &thumbnailId);
    if (!thumbnail)
        return false;
    _ld_info small;
    describe(heif, thumbnail.get(), info->Description, &small);
    if (params.Flags & tvkLoadCoveringPreview && small.Width < params.WantedWidth &&
        small.Height < params.WantedHeight)
        return false;
    small.FileWidth = info->Width;
    small.FileHeight = info->Height;
    small.FileNumberOfPlanes = info->BitsPerPlane / 8;
    small.FileBytesPerPlane = tvkPaddedBytes(info->Width, info->BitsPerPlane, 1);
    *info = small;
    *handle = std::move(thumbnail);
    *id = thumbnailId;
    return true;
}

bool isFarLarger(const HeifFunctions& heif, const heif_image_handle* handle, const HeifCoding& coding)
{
    const int64_t width = heif.heif_image_handle_get_ispe_width(handle),
                  height = heif.heif_image_handle_get_ispe_height(handle), longest = std::max(width, height);
    // One of unknown size may be as large as limitSize lets it.
    return (coding.pixels ? coding.pixels : longest * longest) > 4 * width * height + harmlessPixels;
}

short deliver(const HeifFunctions& heif, const heif_image_handle* handle, const HeifCoding& coding,
              _ld_info* info, _ld_fileio* context)
{
    if (isFarLarger(heif, handle, coding))
        return tvkNotRecognised;
    if (const short refusal = heifRefuseBomb(context, *info))
        return refusal;
    if (const short stop = InitializeReadBlock(context, info))
        return stop;
    const int64_t bytesPerPixel = 12;  // that libheif takes
    const CodecRoom room(bytesPerPixel * info->Width * info->Height);
    if (!room.isThere())
        return tvkNoMemory;
    RowFeeder rows(context, *info);
    const Image image = decode(heif, handle, info->BitsPerPlane == 32);
    if (!image)
        return tvkNotRecognised;  // lets the fallback reader try AVIF files
    int step;
    const uint8_t* row = heif.heif_image_get_plane_readonly(image.get(), heif_channel_interleaved, &step);
    if (row && coding.isPaddedAbove)
        row += step * (heif.heif_image_get_height(image.get(), heif_channel_interleaved) - info->Height);
    if (row && coding.isPaddedLeft)
        row += info->BitsPerPlane / 8 *
               (heif.heif_image_get_width(image.get(), heif_channel_interleaved) - info->Width);
    for (; row && !rows.done(); row += step)
        rows.put(row, size_t(info->BytesPerPlane));
    return rows.result();
}

short LoadHeifWithLib(const HeifFunctions& heif, Source* source, const char* name, _ld_fileio* context)
{
    Context file(nullptr, heif.heif_context_free);
    if (const short failure = openAnyFile(heif, source, &file))
        return failure;
    heif_item_id id;
    Handle handle = findPrimary(heif, file, &id);
    if (!handle)
        return tvkNotRecognised;
    addMetadata(heif, handle.get(), context);
    _ld_info info;
    describe(heif, handle.get(), name, &info);
    limitSize(heif, file, handle.get());
    context->PictureFlags |= tvkPictureOrientationDone;
    if (isFiner(heif, handle.get()))
        context->PictureFlags |= tvkPictureFiner;
    if (wantsThumbnail(context->Params) && replaceByThumbnail(heif, context->Params, &handle, &id, &info))
        context->PictureFlags |= tvkPicturePreview;
    FileBytes bytes(source->stream);
    const HeifCoding coding = heifCodingOf(bytes, source->meta, id);
    if (coding.hasRandomColours)
        context->PictureFlags |= tvkPictureFalseColours;
    return deliver(heif, handle.get(), coding, &info, context);
}

// Some telephones append a film as it is, and libheif would take its boxes for those of the picture.
Source findPicture(_tvk_iostream_* stream)
{
    FileBytes file(stream);
    Source source = {stream, stream->File, file.size()};
    int files = 0;
    tvkEachBox(file, 0, file.size(), [&](const Box& box) {
        const int64_t head = 8;
        if (box.type == be32Of("ftyp") && ++files == 2)
            source.size = box.start - head;
        if (box.type == be32Of("meta") && !source.meta.type)
            source.meta = box;
    });
    return source;
}

int InitHeif()
{
    return tvkHasPlugin("heif");
}

void ExitHeif()
{
    heifLibrary.close();
}

}  // namespace

short heifRefuseBomb(_ld_fileio* context, const _ld_info& info)
{
    const int64_t largestBlank = 100'000'000;
    return int64_t(info.Width) * info.Height > largestBlank
               ? tvkCheckForBomb(context, info, context->Stream->Size)
               : short(tvkOk);
}

short LoadHeif(_tvk_iostream_* stream, _ld_fileio* context)
{
    const ByteReader head(stream, 12);
    if (head.left() < 12)
        return tvkReadError;
    const HeifFunctions* const heif = heifLibrary.get();
    if (!heif)
        return tvkNotRecognised;
    Source source = findPicture(stream);
    rewind(stream->File);
    const short result = LoadHeifWithLib(*heif, &source, formatName(head), context);
    return source.isCut && result <= tvkOk ? short(tvkReadError) : result;
}

extern const FormatRows heifFormats = {
    formatRow("heic", "HEIF", extensions)
        .reads(LoadHeif)
        .looksBeside(heifBeside)
        .writes(SaveHeif, HeifGetFormat)
        .writesIf(HeifHasEncoder)
        .holdsSidesUpTo(32768)  // libheif reads no larger ones
        .holds(tvkPartExif | tvkPartXmp | tvkPartIcc, HoldsAlpha)
        .onlyIf(InitHeif)
        .onExit(ExitHeif),
};
