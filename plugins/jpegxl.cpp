#include "plugins/jpegxl.h"

#include <jxl/decode_cxx.h>
#include <jxl/encode_cxx.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <thread>
#include <utility>

#include "plugins/wholefile.h"

namespace {

typedef std::vector<uint8_t> Bytes;

const int blockKinds = 3;

// No exception may leave the plug-in.
template <class Work>
auto orNothing(const Work& work) -> decltype(work())
{
    try {
        return work();
    } catch (const std::exception&) {
        return {};
    }
}

// Distributes libjxl's tasks over threads. The calling thread is thread 0.
struct Runner {
    int threads = 1;
    int (*mustStop)(void*) = nullptr;
    void* data = nullptr;

    static JxlParallelRetCode run(void* self, void* job, JxlParallelRunInit init, JxlParallelRunFunction task,
                                  uint32_t first, uint32_t end)
    {
        const Runner& runner = *static_cast<Runner*>(self);
        const size_t count = std::max<size_t>(std::min<size_t>(size_t(runner.threads), end - first), 1);
        if (const JxlParallelRetCode failure = init(job, count))
            return failure;
        std::atomic<uint32_t> next(first);
        std::atomic<bool> stopped(false);
        const auto work = [&](size_t thread) {
            for (uint32_t i; !stopped && (i = next++) < end;) {
                task(job, i, thread);
                if (thread == 0 && runner.mustStop && runner.mustStop(runner.data))
                    stopped = true;
            }
        };
        std::vector<std::thread> helpers;
        orNothing([&] {  // if a thread cannot be started, the others do its work
            for (size_t thread = 1; thread < count; ++thread)
                helpers.emplace_back(work, thread);
            return true;
        });
        work(0);
        for (std::thread& helper : helpers)
            helper.join();
        return stopped ? JXL_PARALLEL_RET_RUNNER_ERROR : 0;
    }
};

struct Picture {
    int components = 0;
    size_t rowBytes = 0, height = 0;
    std::unique_ptr<uint8_t[]> pixels;
    Runner runner;

    JxlPixelFormat format() const { return {uint32_t(components), JXL_TYPE_UINT8, JXL_NATIVE_ENDIAN, 0}; }
    size_t size() const { return rowBytes * height; }
    void allocate() { pixels.reset(new (std::nothrow) uint8_t[size()]); }
    uint8_t* row(int y) const
    {
        return pixels && size_t(y) < height ? &pixels[size_t(y) * rowBytes] : nullptr;
    }
};

// ---- Reading ----

struct Reader : Picture {
    Bytes file;
    JxlDecoderPtr decoder = JxlDecoderMake(nullptr);
    JxlBasicInfo info = {};
    int traits = 0;
    bool isDecoded = false, hasBoxes = false;
    size_t largestBlock = 1 << 24;
    Bytes blocks[blockKinds];
};

bool failed(JxlDecoderStatus status)
{
    return status != JXL_DEC_SUCCESS;
}

bool start(JxlDecoder* decoder, int events, const Bytes& file)
{
    if (!decoder || failed(JxlDecoderSubscribeEvents(decoder, events)) ||
        failed(JxlDecoderSetInput(decoder, file.data(), file.size())))
        return false;
    JxlDecoderCloseInput(decoder);
    return true;
}

bool isSrgb(const JxlColorEncoding& colours)
{
    return colours.white_point == JXL_WHITE_POINT_D65 &&
           colours.transfer_function == JXL_TRANSFER_FUNCTION_SRGB &&
           (colours.color_space == JXL_COLOR_SPACE_GRAY || colours.primaries == JXL_PRIMARIES_SRGB);
}

// Linear and HDR transfer functions need more than 8 bits.
bool suitsEightBits(const JxlColorEncoding& colours)
{
    return colours.transfer_function == JXL_TRANSFER_FUNCTION_SRGB ||
           colours.transfer_function == JXL_TRANSFER_FUNCTION_709 ||
           colours.transfer_function == JXL_TRANSFER_FUNCTION_GAMMA;
}

// Calls one of libjxl's functions for colour profiles. Up to version 0.7 they also take the pixels' format.
template <class... Results>
bool askProfile(const Reader& reader, JxlColorProfileTarget target,
                JxlDecoderStatus (*function)(const JxlDecoder*, JxlColorProfileTarget, Results...),
                Results... results)
{
    return !failed(function(reader.decoder.get(), target, results...));
}

template <class... Results>
bool askProfile(const Reader& reader, JxlColorProfileTarget target,
                JxlDecoderStatus (*function)(const JxlDecoder*, const JxlPixelFormat*, JxlColorProfileTarget,
                                             Results...),
                Results... results)
{
    const JxlPixelFormat format = reader.format();
    return !failed(function(reader.decoder.get(), &format, target, results...));
}

// libjxl cannot convert a lossy picture back to a profile, and would leave it linear.
bool chooseColours(Reader* reader)
{
    JxlDecoder* const decoder = reader->decoder.get();
    JxlColorEncoding colours;
    const bool isNamed =
        askProfile(*reader, JXL_COLOR_PROFILE_TARGET_ORIGINAL, JxlDecoderGetColorAsEncodedProfile, &colours);
    if (!reader->info.uses_original_profile && !(isNamed && suitsEightBits(colours))) {
        JxlColorEncodingSetToSRGB(&colours, reader->info.num_color_channels == 1);
        return !failed(JxlDecoderSetPreferredColorProfile(decoder, &colours));
    }
    if (isNamed && isSrgb(colours))
        return true;
    size_t size = 0;
    if (!askProfile(*reader, JXL_COLOR_PROFILE_TARGET_DATA, JxlDecoderGetICCProfileSize, &size))
        return false;
    Bytes& profile = reader->blocks[JPEGXLblockIcc];
    profile.resize(size);
    return askProfile(*reader, JXL_COLOR_PROFILE_TARGET_DATA, JxlDecoderGetColorAsICCProfile, profile.data(),
                      size);
}

void findTraits(Reader* reader)
{
    const JxlBasicInfo& info = reader->info;
    if (info.have_animation || info.num_extra_channels > (info.alpha_bits ? 1u : 0u))
        reader->traits |= JPEGXLholdsMore;
    // libjxl unpacks them all, to numbers of four bytes.
    const double others = info.num_extra_channels - (info.alpha_bits ? 1u : 0u), mostBytes = 512 << 20;
    if (4 * others * info.xsize * info.ysize > mostBytes)
        reader->traits |= JPEGXLtooLarge;
    JxlExtraChannelInfo channel;
    for (size_t i = 0; i < info.num_extra_channels; ++i)
        if (!failed(JxlDecoderGetExtraChannelInfo(reader->decoder.get(), i, &channel)) &&
            channel.type == JXL_CHANNEL_BLACK)
            reader->traits |= JPEGXLcmyk;
}

bool readHeader(Reader* reader)
{
    JxlDecoder* const decoder = reader->decoder.get();
    if (reader->file.empty() || !decoder ||
        failed(JxlDecoderSetParallelRunner(decoder, Runner::run, &reader->runner)) ||
        failed(JxlDecoderSetUnpremultiplyAlpha(decoder, JXL_TRUE)) ||
        !start(decoder, JXL_DEC_COLOR_ENCODING | JXL_DEC_FULL_IMAGE, reader->file) ||
        JxlDecoderProcessInput(decoder) != JXL_DEC_COLOR_ENCODING ||
        failed(JxlDecoderGetBasicInfo(decoder, &reader->info)))
        return false;
    reader->components = reader->info.alpha_bits ? 4 : int(reader->info.num_color_channels);
    reader->rowBytes = size_t(reader->info.xsize) * size_t(reader->components);
    reader->height = reader->info.ysize;
    findTraits(reader);
    return chooseColours(reader);
}

// Reads the decoder's current box, and returns the next event.
JxlDecoderStatus readBox(JxlDecoder* decoder, size_t largest, Bytes* box)
{
    const size_t firstSize = 1 << 16;
    JxlDecoderStatus status = JXL_DEC_BOX_NEED_MORE_OUTPUT;
    size_t used = 0;
    while (status == JXL_DEC_BOX_NEED_MORE_OUTPUT && box->size() < largest) {
        box->resize(std::min(std::max(firstSize, 2 * box->size()), largest));
        JxlDecoderSetBoxBuffer(decoder, box->data() + used, box->size() - used);
        status = JxlDecoderProcessInput(decoder);
        used = box->size() - JxlDecoderReleaseBoxBuffer(decoder);
    }
    box->resize(status == JXL_DEC_BOX || status == JXL_DEC_SUCCESS ? used : 0);
    return status;
}

// Metadata boxes may follow the picture, so they are read in a separate pass.
void readBoxes(Reader* reader)
{
    const JxlDecoderPtr decoder = JxlDecoderMake(nullptr);
    if (!reader->info.have_container || !start(decoder.get(), JXL_DEC_BOX, reader->file))
        return;
    JxlDecoderSetDecompressBoxes(decoder.get(), JXL_TRUE);
    Bytes &exif = reader->blocks[JPEGXLblockExif], &xmp = reader->blocks[JPEGXLblockXmp];
    for (JxlDecoderStatus status = JxlDecoderProcessInput(decoder.get()); status == JXL_DEC_BOX;) {
        JxlBoxType type = {};
        JxlDecoderGetBoxType(decoder.get(), type, JXL_TRUE);
        Bytes* const box = !memcmp(type, "Exif", 4) ? &exif : !memcmp(type, "xml ", 4) ? &xmp : nullptr;
        status = box && box->empty() ? readBox(decoder.get(), reader->largestBlock, box)
                                     : JxlDecoderProcessInput(decoder.get());
        if (status == JXL_DEC_BOX_NEED_MORE_OUTPUT)
            reader->traits |= JPEGXLholdsMore;
    }
    // The box starts with a 32-bit count of the bytes to skip before the TIFF structure.
    const uint64_t skipped =
        exif.size() < 4 ? exif.size()
                        : uint64_t(4) + (exif[0] * 0x1000000u | exif[1] << 16 | exif[2] << 8 | exif[3]);
    exif.erase(exif.begin(), exif.begin() + ptrdiff_t(std::min<uint64_t>(skipped, exif.size())));
}

// Layers are frames of a picture that is no animation. They are delivered as one.
bool hasLayers(const Bytes& file)
{
    const JxlDecoderPtr decoder = JxlDecoderMake(nullptr);
    JxlFrameHeader first;
    return decoder && !failed(JxlDecoderSetCoalescing(decoder.get(), JXL_FALSE)) &&
           start(decoder.get(), JXL_DEC_FRAME, file) &&
           JxlDecoderProcessInput(decoder.get()) == JXL_DEC_FRAME &&
           !failed(JxlDecoderGetFrameHeader(decoder.get(), &first)) && !first.is_last;
}

bool decode(Reader* reader)
{
    if (hasLayers(reader->file))
        reader->traits |= JPEGXLholdsMore;
    JxlDecoder* const decoder = reader->decoder.get();
    const JxlPixelFormat format = reader->format();
    reader->allocate();
    return reader->pixels && !(reader->traits & JPEGXLcmyk) &&
           JxlDecoderProcessInput(decoder) == JXL_DEC_NEED_IMAGE_OUT_BUFFER &&
           !failed(JxlDecoderSetImageOutBuffer(decoder, &format, reader->pixels.get(), reader->size())) &&
           JxlDecoderProcessInput(decoder) == JXL_DEC_FULL_IMAGE;
}

// ---- Writing ----

struct Writer : Picture {
    int orientation = JXL_ORIENT_IDENTITY;
    struct {
        const uint8_t* data = nullptr;
        size_t size = 0;
    } blocks[blockKinds];
};

bool failed(JxlEncoderStatus status)
{
    return status != JXL_ENC_SUCCESS;
}

float distanceOf(int quality)
{
    const float atThirty = 6.4f, farthest = 25;
    if (quality >= 30)
        return 0.1f + float(100 - quality) * 0.09f;
    return atThirty + (farthest - atThirty) * float(30 - std::max(quality, 0)) / 30;
}

// Some profiles have the bytes of their rendering intent in the wrong order, which libjxl refuses.
Bytes withSoundIntent(Bytes profile)
{
    const size_t place = 64, size = 4;
    const auto intent = profile.begin() + place;
    if (profile.size() >= place + size && *intent)
        std::reverse(intent, intent + size);
    return profile;
}

bool describe(JxlEncoder* encoder, const Writer& writer, bool isLossless)
{
    JxlBasicInfo info;
    JxlEncoderInitBasicInfo(&info);
    info.xsize = uint32_t(writer.rowBytes / size_t(writer.components));
    info.ysize = uint32_t(writer.height);
    info.num_color_channels = writer.components == 1 ? 1 : 3;
    info.num_extra_channels = writer.components == 4;
    info.alpha_bits = 8 * info.num_extra_channels;
    info.orientation = JxlOrientation(writer.orientation);
    info.uses_original_profile = isLossless;  // otherwise the file is always lossy
    if (failed(JxlEncoderSetBasicInfo(encoder, &info)))
        return false;
    if (const auto& profile = writer.blocks[JPEGXLblockIcc]; profile.size) {
        const Bytes sound = withSoundIntent({profile.data, profile.data + profile.size});
        return !failed(JxlEncoderSetICCProfile(encoder, sound.data(), sound.size()));
    }
    JxlColorEncoding colours;
    JxlColorEncodingSetToSRGB(&colours, writer.components == 1);
    return !failed(JxlEncoderSetColorEncoding(encoder, &colours));
}

bool addBoxes(JxlEncoder* encoder, const Writer& writer)
{
    const auto &exif = writer.blocks[JPEGXLblockExif], &xmp = writer.blocks[JPEGXLblockXmp];
    if (!exif.size && !xmp.size)
        return true;
    Bytes exifBox(4);  // the offset of the TIFF structure: 0
    exifBox.insert(exifBox.end(), exif.data, exif.data + exif.size);
    return !failed(JxlEncoderUseBoxes(encoder)) &&
           !(exif.size &&
             failed(JxlEncoderAddBox(encoder, "Exif", exifBox.data(), exifBox.size(), JXL_FALSE))) &&
           !(xmp.size && failed(JxlEncoderAddBox(encoder, "xml ", xmp.data, xmp.size, JXL_FALSE)));
}

// Whether the picture is all of one colour, or nearly.
bool isPlain(const Writer& writer)
{
    const size_t pixel = size_t(writer.components);
    const uint8_t* const pixels = writer.pixels.get();
    int changes = 64;
    for (size_t i = pixel; i < writer.size() && changes > 0; i += pixel)
        changes -= memcmp(pixels + i, pixels + i - pixel, pixel) != 0;
    return changes > 0;
}

bool addFrame(JxlEncoder* encoder, const Writer& writer, int quality, int effort)
{
    JxlEncoderFrameSettings* const settings = JxlEncoderFrameSettingsCreate(encoder, nullptr);
    const JxlPixelFormat format = writer.format();
    const bool isLossless = quality >= JPEGXLlossless;
    // With more effort libjxl aborts the program over a plain picture, for which it could gain nothing.
    const int mostEffort = isLossless && isPlain(writer) ? 7 : 9;
    return !failed(JxlEncoderFrameSettingsSetOption(settings, JXL_ENC_FRAME_SETTING_EFFORT,
                                                    std::clamp(effort, 1, mostEffort))) &&
           !failed(JxlEncoderFrameSettingsSetOption(settings, JXL_ENC_FRAME_SETTING_KEEP_INVISIBLE,
                                                    isLossless)) &&
           !failed(isLossless ? JxlEncoderSetFrameLossless(settings, JXL_TRUE)
                              : JxlEncoderSetFrameDistance(settings, distanceOf(quality))) &&
           !failed(JxlEncoderAddImageFrame(settings, &format, writer.pixels.get(), writer.size()));
}

bool save(Writer* writer, const char* path, int quality, int effort)
{
    const bool isLossless = quality >= JPEGXLlossless;
    // These encoders are quick. If the runner stopped, the first would abort the program, the second lose
    // memory.
    if (!isLossless || effort <= 1)
        writer->runner.mustStop = nullptr;
    const JxlEncoderPtr encoder = JxlEncoderMake(nullptr);
    if (!encoder || !writer->pixels ||
        failed(JxlEncoderSetParallelRunner(encoder.get(), Runner::run, &writer->runner)) ||
        !describe(encoder.get(), *writer, isLossless) || !addBoxes(encoder.get(), *writer) ||
        !addFrame(encoder.get(), *writer, quality, effort))
        return false;
    writer->pixels.reset();  // the encoder has a copy
    JxlEncoderCloseInput(encoder.get());
    Bytes file;
    size_t used = 0;
    JxlEncoderStatus status = JXL_ENC_NEED_MORE_OUTPUT;
    while (status == JXL_ENC_NEED_MORE_OUTPUT) {
        file.resize(2 * file.size() + (1 << 16));
        uint8_t* next = file.data() + used;
        size_t room = file.size() - used;
        status = JxlEncoderProcessOutput(encoder.get(), &next, &room);
        used = file.size() - room;
    }
    return !failed(status) && writeWholeFile(path, file.data(), used);
}

}  // namespace

void* JPEGXLloadInit(const char* path)
{
    return orNothing([&]() -> void* {
        auto reader = std::make_unique<Reader>();
        reader->file = readWholeFile(path);
        return readHeader(reader.get()) ? reader.release() : nullptr;
    });
}

int JPEGXLloadGetInfo(void* handle, int* width, int* height, int* components, int* bitsPerSample)
{
    const Reader& reader = *static_cast<Reader*>(handle);
    *width = int(reader.info.xsize);
    *height = int(reader.info.ysize);
    *components = reader.components;
    *bitsPerSample = int(reader.info.bits_per_sample);
    return 1;
}

int JPEGXLloadGetTraits(void* handle)
{
    return static_cast<Reader*>(handle)->traits;
}

void JPEGXLloadSetLargestBlock(void* handle, size_t size)
{
    static_cast<Reader*>(handle)->largestBlock = size;
}

size_t JPEGXLloadGetBlock(void* handle, int kind, const unsigned char** data)
{
    Reader* const reader = static_cast<Reader*>(handle);
    return orNothing([&] {
        if (!std::exchange(reader->hasBoxes, true))
            readBoxes(reader);
        *data = reader->blocks[kind].data();
        return reader->blocks[kind].size();
    });
}

void JPEGXLloadSetThreads(void* handle, int threads)
{
    static_cast<Reader*>(handle)->runner.threads = threads;
}

int JPEGXLloadGetLine(void* handle, unsigned char* buffer, int row)
{
    Reader* const reader = static_cast<Reader*>(handle);
    if (!std::exchange(reader->isDecoded, true) && !orNothing([&] { return decode(reader); }))
        reader->pixels.reset();
    const uint8_t* const pixels = reader->row(row);
    if (pixels)
        memcpy(buffer, pixels, reader->rowBytes);
    return pixels != nullptr;
}

void JPEGXLloadExit(void* handle)
{
    delete static_cast<Reader*>(handle);
}

void* JPEGXLsaveInit()
{
    return new (std::nothrow) Writer;
}

void JPEGXLsaveSetInfo(void* handle, int width, int height, int components, int)
{
    Writer* const writer = static_cast<Writer*>(handle);
    writer->components = components;
    writer->rowBytes = size_t(width) * size_t(components);
    writer->height = size_t(height);
    writer->allocate();
}

void JPEGXLsaveSetBlock(void* handle, int kind, const unsigned char* data, size_t size)
{
    static_cast<Writer*>(handle)->blocks[kind] = {data, size};
}

void JPEGXLsaveSetOrientation(void* handle, int exifOrientation)
{
    if (exifOrientation >= JXL_ORIENT_IDENTITY && exifOrientation <= JXL_ORIENT_ROTATE_90_CCW)
        static_cast<Writer*>(handle)->orientation = exifOrientation;
}

void JPEGXLsaveSetThreads(void* handle, int threads, int (*mustStop)(void*), void* data)
{
    static_cast<Writer*>(handle)->runner = {threads, mustStop, data};
}

void JPEGXLsaveSetLine(void* handle, const unsigned char* buffer, int row)
{
    const Writer& writer = *static_cast<Writer*>(handle);
    if (uint8_t* const pixels = writer.row(row))
        memcpy(pixels, buffer, writer.rowBytes);
}

int JPEGXLsave(void* handle, const char* path, int quality, int effort)
{
    return orNothing([&] { return save(static_cast<Writer*>(handle), path, quality, effort); });
}

void JPEGXLsaveExit(void* handle)
{
    delete static_cast<Writer*>(handle);
}
