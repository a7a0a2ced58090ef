#include "libtvk/raw/libraw/librawfile.h"

#include <omp.h>

#include <atomic>
#include <climits>
#include <thread>

#include "libtvk/api/library.h"
#include "libtvk/core/exif/walk.h"
#include "libtvk/core/plainlocale.h"
#include "libtvk/raw/decoders/table.h"
#include "libtvk/raw/libraw/abandon.h"
#include "libtvk/raw/libraw/librawsource.h"
#include "libtvk/raw/options.h"

// The layout of the sensor data is not part of LibRaw's stable interface. Run tests/raw before allowing more.
static_assert(LIBRAW_MAJOR_VERSION == 0 && (LIBRAW_MINOR_VERSION == 20 || LIBRAW_MINOR_VERSION == 21),
              "made for the structures of LibRaw 0.20 and 0.21");

namespace {

// ---- Identification ----

template <size_t size>
std::string textOf(const char (&text)[size])
{
    return std::string(text, strnlen(text, size));
}

template <class To, class From>
void copyArray(To& to, const From& from)
{
    static_assert(sizeof to == sizeof from, "the same table on both sides");
    memcpy(&to, &from, sizeof to);
}

void copyShot(const libraw_data_t& data, RAW& raw)
{
    raw.make = textOf(data.idata.make);
    raw.model = textOf(data.idata.model);
    raw.model2 = textOf(data.color.model2);
    raw.artist = textOf(data.other.artist);
    raw.description = textOf(data.other.desc);
    raw.flash_used = data.color.flash_used;
    raw.canon_ev = data.color.canon_ev;
    raw.iso_speed = data.other.iso_speed;
    raw.shutter = data.other.shutter;
    raw.aperture = data.other.aperture;
    raw.focal_length = data.other.focal_len;
    raw.timestamp = data.other.timestamp;
}

void copyLayout(const unpacker_data_t& layout, RAW& raw)
{
    raw.byte_order = uint16_t(layout.order);
    raw.data_offset = layout.data_offset;
    raw.strip_offset = layout.strip_offset;
    raw.maker_data_offset = layout.meta_offset;
    raw.maker_data_length = layout.meta_length;
    raw.preview_layout = layout.thumb_misc;
    raw.samples_per_pixel = layout.tiff_samples;
    raw.bits_per_sample = layout.tiff_bps;
    raw.compression = layout.tiff_compress;
    raw.kodak_bpp_code = layout.kodak_cbpp;
    raw.tile_width = layout.tile_width;
    raw.tile_length = layout.tile_length;
    raw.decoder_flags = layout.load_flags;
    raw.ff_stuffed = layout.zero_after_ff;
    raw.fuji_layout = layout.fuji_layout;
    copyArray(raw.stripe_layout, layout.cr2_slice);
    copyArray(raw.small_raw_mul, layout.sraw_mul);
}

void copySensor(const libraw_data_t& data, RAW& raw)
{
    raw.raw_height = data.sizes.raw_height;
    raw.raw_width = data.sizes.raw_width;
    raw.height = data.sizes.height;
    raw.width = data.sizes.width;
    raw.top_margin = data.sizes.top_margin;
    raw.left_margin = data.sizes.left_margin;
    raw.pixel_aspect = data.sizes.pixel_aspect;
    raw.orientation = data.sizes.flip & 7;
    copyArray(raw.mask, data.sizes.mask);
    raw.raw_count = data.idata.raw_count;
    raw.dng_version = data.idata.dng_version;
    raw.three_layer = data.idata.is_foveon;
    raw.colors = data.idata.colors;
    raw.cfa_pattern = data.idata.filters;
    copyArray(raw.xtrans, data.idata.xtrans);
}

void copyColours(const libraw_colordata_t& colour, RAW& raw)
{
    raw.black = colour.black;
    raw.maximum = colour.maximum;
    std::copy_n(colour.cblack, std::size(raw.channel_black), raw.channel_black);
    copyArray(raw.white_sample, colour.white);
    copyArray(raw.camera_mul, colour.cam_mul);
    copyArray(raw.scale_mul, colour.pre_mul);
    copyArray(raw.camera_to_rgb, colour.rgb_cam);
    copyArray(raw.curve, colour.curve);
    const ph1_t& back = colour.phase_one_data;
    raw.ph1 = {back.format,    back.key_off,   back.tag_21a,   back.t_black, back.split_col,
               back.black_col, back.split_row, back.black_row, back.tag_210};
}

// The lossy compression of Nikon's later cameras has another kind of curve.
bool hasLaterNikonCurve(LibRawSource& file, const RAW& raw)
{
    const uint32_t laterVersion = 0x4440;
    file.seek(raw.maker_data_offset, SEEK_SET);
    return file.peekNumbers(1, 2, true)[0] == laterVersion;
}

// LibRaw's names are ours, with a few exceptions.
void chooseDecoder(std::string name, const unpacker_data_t& layout, LibRawSource& file, RAW& raw)
{
    name = name.substr(0, name.find('('));
    if (name == "kodak_yrgb_load_raw") {
        const bool sharedChromaRows =
            file.size() - raw.data_offset < 2 * int64_t(raw.raw_width) * raw.raw_height;
        name = raw.model == "C603" || sharedChromaRows ? "kodak_c603_load_raw" : "kodak_c330_load_raw";
    } else if (name == "nikon_load_yuv_load_raw") {
        name = "nikon_yuv_load_raw";
    } else if (name == "packed_load_raw") {
        const uint32_t flags = raw.decoder_flags;
        raw.decoder_flags = (flags & 0x5F) | (flags & 0x20 ? 0x100 : 0) | (flags & 0x80 ? 0x200 : 0);
    } else if ((name == "panasonic_load_raw" && layout.pana_encoding > 4) ||
               (name == "nikon_load_raw" && hasLaterNikonCurve(file, raw))) {
        name.clear();
    }
    raw.raw_decoder = decoderNamed(name);
}

// LibRaw interprets text dates in this computer's time zone. This undoes that.
time_t clockOf(time_t localTime)
{
    tm parts;
    return localTime > 0 && localtime_r(&localTime, &parts) ? timegm(&parts) : 0;
}

// ---- Metadata ----

// The upper 16 bits of the tag identify the directory.
void takeField(RawMetadata& metadata, int tag, int type, int count, unsigned order,
               LibRaw_abstract_datastream& file)
{
    const int photoDirectory = 0, gpsDirectory = 5, firstDirectory = 0x10;
    const int directory = tag >> 16;
    const int group = directory == photoDirectory ? tvkExifPhoto
                      : directory == gpsDirectory ? tvkExifGps
                                                  : tvkExifIfd0;
    if (group == tvkExifIfd0 && directory != firstDirectory)
        return;
    const int64_t size = type <= ExifDouble ? int64_t(count) * exifTypeSize(type) : 0;
    if (size <= 0 || size > 0xFFFFF || !metadata.wants(group, tag & 0xFFFF))
        return;
    const INT64 place = file.tell();
    if (size > file.size() - place)
        return;
    std::string bytes(size_t(size), '\0');
    if (file.read(bytes.data(), 1, bytes.size()) == size)
        metadata.add(group, tag & 0xFFFF, type, std::move(bytes), order != RAW::littleEndian);
    file.seek(place, SEEK_SET);
}

struct FieldReader {
    LibRawSource& source;
    DngBlocks& blocks;
    RawMetadata* metadata;  // null when the load wants none
    int sixBySixIn = -1;    // the directory that has announced a filter pattern of that size

    // Some fields crash LibRaw. Long names are shortened, and files with a stray 6 x 6 pattern are rejected.
    void watch(int directory, int tag, int count, bool bigEndian)
    {
        enum { Model = 272, PatternSize = 33421, Pattern = 33422, UniqueModel = 50708, LocalModel };
        if (tag == Model || tag == UniqueModel || tag == LocalModel)
            source.expectName();
        else if (tag == PatternSize)
            sixBySixIn = source.peekNumbers(2, 2, bigEndian) == std::vector{6u, 6u} ? directory : -1;
        else if (tag == Pattern && count == 36 && sixBySixIn != directory)
            throw LIBRAW_EXCEPTION_IO_CORRUPT;
    }
};

// Called for every field that LibRaw parses, with the file positioned at its value.
void LibRawExifCallback(void* data, int tag, int type, int count, unsigned order, void* file, INT64)
{
    FieldReader& reader = *static_cast<FieldReader*>(data);
    if (reader.metadata)
        takeField(*reader.metadata, tag, type, count, order, *static_cast<LibRaw_abstract_datastream*>(file));
    reader.blocks.note(tag >> 16, tag & 0xFFFF, type, count, order != RAW::littleEndian, reader.source);
    reader.watch(tag >> 16, tag & 0xFFFF, count, order != RAW::littleEndian);
}

// For formats that store the GPS position outside the directories above.
void addPosition(const libraw_gps_info_t& gps, RawMetadata& metadata)
{
    enum { Version, LatitudeSide, Latitude, LongitudeSide, Longitude };
    if (!gps.gpsparsed || !gps.latref || !gps.longref)
        return;
    metadata.add(tvkExifGps, Version, ExifByte, {2, 2, 0, 0}, true);
    metadata.addText(tvkExifGps, LatitudeSide, {gps.latref});
    metadata.addFractions(tvkExifGps, Latitude, {gps.latitude[0], gps.latitude[1], gps.latitude[2]});
    metadata.addText(tvkExifGps, LongitudeSide, {gps.longref});
    metadata.addFractions(tvkExifGps, Longitude, {gps.longitude[0], gps.longitude[1], gps.longitude[2]});
}

// ---- Developing ----

#if LIBRAW_COMPILE_CHECK_VERSION_NOTLESS(0, 21)
const unsigned libraryFlags = LIBRAW_OPTIONS_NO_DATAERR_CALLBACK;
unsigned& memoryLimit(libraw_data_t& data)
{
    return data.rawparams.max_raw_memory_mb;
}
#else
const unsigned libraryFlags = LIBRAW_OPIONS_NO_MEMERR_CALLBACK | LIBRAW_OPIONS_NO_DATAERR_CALLBACK;
unsigned& memoryLimit(libraw_data_t& data)
{
    return data.params.max_raw_memory_mb;
}
#endif

void setOptions(libraw_data_t& data, const TVK_LOAD_PARAMS& params)
{
    libraw_output_params_t& library = data.params;
    const RawOptions options(params);
    library.half_size = options.halfSize;
    if (params.Flags & (tvkLoadReduced | tvkLoadFast))
        library.user_qual = 0;
    library.use_auto_wb = params.CameraRawAutomaticBalance;
    library.use_camera_wb = params.CameraRawCameraBalance;
    library.use_camera_matrix =
        params.CameraRawUseColorMatrix >= 0 ? params.CameraRawUseColorMatrix : params.CameraRawCameraBalance;
    library.highlight = options.highlightMode;
    library.no_auto_bright = !params.CameraRawAutoBright;
    library.bright = options.brightness;
    library.gamm[0] = options.gammaPower;
    library.gamm[1] = options.gammaSlope;
    memoryLimit(data) = unsigned(tvkMemoryLimit >> 20);
}

// LibRaw does not distinguish the two cases.
const char* const unreadable = "The sensor data are damaged, or of a kind that is not supported";

void check(int answer, const _ld_fileio& context)
{
    if (context.Stopped)
        throw RawStop();
    if (answer == LIBRAW_UNSUFFICIENT_MEMORY || answer == LIBRAW_TOO_BIG)
        throw std::bad_alloc();
    RAW::require(answer == LIBRAW_SUCCESS, unreadable);
}

bool hasSensorData(const libraw_rawdata_t& data)
{
    const void* const start = data.raw_image ? static_cast<void*>(data.raw_image) : data.color4_image;
    const auto* const bytes = static_cast<const unsigned char*>(start);
    const size_t size =
        size_t(data.sizes.raw_pitch) * (data.raw_image ? data.sizes.raw_height : data.sizes.height);
    return !bytes || std::any_of(bytes, bytes + size, [](unsigned char byte) { return byte != 0; });
}

void scaleChannel(libraw_processed_image_t& picture, int channel, float factor)
{
    unsigned char* const bytes = picture.data;
    for (size_t i = size_t(channel); factor != 1 && picture.colors == 3 && i < picture.data_size; i += 3)
        bytes[i] = (unsigned char)std::min(bytes[i] * factor + 0.5f, 255.f);
}

}  // namespace

struct LibRawFile::Parts {
    explicit Parts(_tvk_iostream_* stream) : source(stream) {}

    LibRawSource source;
    LibRaw library{libraryFlags};
    std::atomic<bool> cancelled{false};
    int answer = LIBRAW_SUCCESS;
    std::shared_ptr<libraw_processed_image_t> picture;

    // From the unpacked sensor data to `picture`.
    void process()
    {
        const PlainLocale plain;  // this may be a thread of its own
        omp_set_num_threads(tvkGetOmpMaxThread());
        library.set_progress_handler(
            [](void* self, LibRaw_progress, int, int) { return int(static_cast<Parts*>(self)->cancelled); },
            this);
        answer = library.dcraw_process();
        if (answer == LIBRAW_SUCCESS && !cancelled)
            picture.reset(library.dcraw_make_mem_image(), LibRaw::dcraw_clear_mem);
        library.recycle();
    }
};

LibRawFile::LibRawFile(_tvk_iostream_* stream, _ld_fileio* context)
    : m_parts(std::make_shared<Parts>(stream)), m_context(context)
{
}

LibRawFile::~LibRawFile() = default;

bool LibRawFile::open()
{
    LibRaw& library = m_parts->library;
    setOptions(library.imgdata, m_context->Params);  // they also decide which matrix identification takes
    library.imgdata.params.half_size = 0;            // would change the reported sizes
    FieldReader fields = {m_parts->source, m_blocks,
                          m_context->Params.Flags & tvkLoadMetadata ? &m_metadata : nullptr};
    library.set_exifparser_handler(LibRawExifCallback, &fields);
    m_parts->source.seek(0, SEEK_SET);
    const int answer = library.open_datastream(&m_parts->source);
    library.set_exifparser_handler(nullptr, nullptr);
    if (answer == LIBRAW_UNSUFFICIENT_MEMORY)
        throw std::bad_alloc();
    m_isOpen = answer == LIBRAW_SUCCESS;
    if (!m_isOpen) {
        m_metadata = {};
        return false;
    }
    const libraw_iparams_t& facts = library.imgdata.idata;
    if (facts.xmpdata && facts.xmplen > 0)
        m_metadata.setXmp({facts.xmpdata, facts.xmplen});
    addPosition(library.imgdata.other.parsed_gps, m_metadata);
    return true;
}

void LibRawFile::identify(RAW& raw)
{
    LibRaw& library = m_parts->library;
    const libraw_internal_data_t& inner = *library.get_internal_data_pointer();
    copyShot(library.imgdata, raw);
    copyLayout(inner.unpacker_data, raw);
    copySensor(library.imgdata, raw);
    copyColours(library.imgdata.color, raw);
    raw.model_id = uint32_t(inner.identify_data.unique_id);
    raw.fuji_diagonal = inner.internal_output_params.fuji_width;
    raw.raw_colors = inner.internal_output_params.raw_color;
    raw.zeros_are_defects = inner.internal_output_params.zero_is_bad;
    chooseDecoder(library.unpack_function_name(), inner.unpacker_data, m_parts->source, raw);
    m_canDevelop = m_blocks.describe(raw);
    const bool countsSeconds =
        raw.raw_decoder == &RAW::canon_load_raw || raw.raw_decoder == &RAW::canon_600_load_raw;
    raw.timestamp = countsSeconds ? raw.timestamp : clockOf(raw.timestamp);
}

// We read it ourselves: LibRaw's unpack_thumb overruns its buffer when the strips of a bitmap are damaged.
RawPreview LibRawFile::preview()
{
    LibRaw& library = m_parts->library;
    const libraw_thumbnail_t& found = library.imgdata.thumbnail;
    const libraw_internal_data_t& inner = *library.get_internal_data_pointer();
    const unsigned plainRgb = 3 << 5 | 8;  // as in RAW::preview_layout
    RawPreview preview;
    preview.isJpeg = library.is_jpeg_thumb();
    preview.picture = {found.twidth, found.theight, 3, nullptr, {}};
    const int64_t place = inner.internal_data.toffset;
    const int64_t size = preview.isJpeg ? found.tlength : int64_t(found.twidth) * found.theight * 3;
    if (place <= 0 || size < 3 || size > std::min(m_parts->source.size() - place, INT64(INT_MAX)) ||
        (!preview.isJpeg && (inner.unpacker_data.thumb_misc != plainRgb || m_blocks.hasPlanes())))
        return {};
    preview.data.resize(size_t(size));
    m_parts->source.seek(place, SEEK_SET);
    if (m_parts->source.read(preview.data.data(), 1, preview.data.size()) != size)
        return {};
    if (preview.isJpeg)
        preview.data[0] = 0xFF;  // some cameras write a wrong first byte
    return preview;
}

// False when the data are cut short.
bool LibRawFile::unpack(int64_t pixels)
{
    LibRaw& library = m_parts->library;
    setOptions(library.imgdata, m_context->Params);
    omp_set_num_threads(tvkGetOmpMaxThread());
    // LibRaw may read from any of its threads; only the thread that started the load may call the caller's
    // callback.
    m_parts->source.watch([this, thread = std::this_thread::get_id()] {
        if (std::this_thread::get_id() == thread && tvkCheck(m_context)) {
            m_parts->cancelled = true;
            m_parts->library.setCancelFlag();
        }
        return !m_parts->cancelled;
    });
    check(library.unpack(), *m_context);

    // A decoder that gives up at a header reports success too, and leaves whatever the memory held.
    const int mostPixelsInByte = 200;
    RAW::require(
        m_parts->source.bytesAsked() > pixels / mostPixelsInByte && hasSensorData(library.imgdata.rawdata),
        unreadable);
    if (library.error_count() > 0)
        m_context->PictureFlags |= tvkPictureIncomplete;
    return !m_parts->source.hasRunOut();
}

// LibRaw can run for seconds without checking for cancellation, so it runs on a thread that can be abandoned.
// The exception is Phase One: its corrections are read from the file only at this stage.
void LibRawFile::process()
{
    if (strstr(m_parts->library.unpack_function_name(), "phase_one")) {
        m_parts->process();
    } else {
        m_parts->library.recycle_datastream();
        if (!runUnlessStopped(m_context, [parts = m_parts] { parts->process(); })) {
            m_parts->cancelled = true;
            throw RawStop();
        }
    }
    check(m_parts->answer, *m_context);
    if (!m_parts->picture)
        throw std::bad_alloc();
}

short LibRawFile::LoadRawWithLibRaw(const RAW& identified)
{
    const int64_t pixels = int64_t(identified.width) * identified.height;
    if (pixels * int64_t(sizeof(RawPixel)) > tvkMemoryLimit)
        return tvkNoMemory;
    const char* const cut = "The sensor data are cut short";
    const bool isWhole = unpack(pixels);
    RAW::require(isWhole || m_context->Params.Flags & tvkLoadDamaged, cut);
    process();

    libraw_processed_image_t& picture = *m_parts->picture;
    RAW::require(picture.type == LIBRAW_IMAGE_BITMAP && (picture.colors == 1 || picture.colors == 3),
                 "Only monochrome and 3-color images supported");
    const RawOptions options(m_context->Params);
    scaleChannel(picture, 0, options.redScaling);
    scaleChannel(picture, 2, options.blueScaling);
    const BytePicture upright = {picture.width, picture.height, picture.colors, picture.data, {}};
    if (const short stop = deliverBytes(identified, identified.developed_size(), upright, 0))
        return stop;
    RAW::require(isWhole, cut);
    return tvkOk;
}
