/*
 * Opens a camera raw file through LibRaw and translates what its headers say into our RAW struct.
 * open() must succeed first: it passes the load's colour options to LibRaw and lets it read the
 * headers through StreamSource, which wraps the caller's FILE. identify() then copies the results
 * group by group and finally picks one of our decoders by the name of LibRaw's. LibRawFile::Parts
 * keeps the source and the library alive between the two calls.
 */
#include "libtvk/raw/librawfile.h"

#include <libraw/libraw.h>

#include "libtvk/raw/decoders/table.h"
#include "libtvk/raw/raw.h"

// The layout of the sensor data is not part of LibRaw's stable interface. Run tests/raw before allowing more.
static_assert(LIBRAW_MAJOR_VERSION == 0 && LIBRAW_MINOR_VERSION == 20,
              "made for the structures of LibRaw 0.20");

namespace {

// LibRaw reads from our open file, so that facts and previews do not cost the reading of all of it.
class StreamSource : public LibRaw_abstract_datastream {
public:
    explicit StreamSource(_tvk_iostream_* stream) : m_file(stream->File), m_size(stream->Size) {}

    int valid() override { return 1; }
    int read(void* to, size_t size, size_t count) override { return int(fread(to, size, count, m_file)); }
    // Keeps the target between 0 and the file size, so that a damaged offset cannot move past the
    // end. With 1000 bytes and the position at 900, a relative seek by 200 is clamped to 100 and
    // lands on 1000, where eof() is true.
    int seek(INT64 offset, int whence) override
    {
        const INT64 base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? tell() : m_size;
        return fseeko(m_file, std::clamp<INT64>(offset, -base, m_size - base) + base, SEEK_SET);
    }
    INT64 tell() override { return ftello(m_file); }
    INT64 size() override { return m_size; }
    int get_char() override { return getc_unlocked(m_file); }
    char* gets(char* text, int room) override { return fgets(text, room, m_file); }
    int scanf_one(const char* format, void* value) override { return fscanf(m_file, format, value); }
    int eof() override { return tell() >= m_size; }
    void* make_jas_stream() override { return nullptr; }

private:
    FILE* const m_file;
    const INT64 m_size;
};

template <size_t size>
std::string textOf(const char (&text)[size])
{
    // A text that fills its array has no terminating zero, so the search for one stops at the
    // array's end.
    return std::string(text, strnlen(text, size));
}

template <class To, class From>
void copyArray(To& to, const From& from)
{
    // Equal size is all that is checked. The element types must agree too, because the bytes are
    // copied without conversion.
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
    // copyArray would demand equal sizes. This takes the 4102 entries that channel_black holds, so
    // LibRaw's table must have at least as many.
    std::copy_n(colour.cblack, std::size(raw.channel_black), raw.channel_black);
    copyArray(raw.white_sample, colour.white);
    copyArray(raw.camera_mul, colour.cam_mul);
    copyArray(raw.scale_mul, colour.pre_mul);
    copyArray(raw.camera_to_rgb, colour.rgb_cam);
    copyArray(raw.curve, colour.curve);
    const ph1_t& back = colour.phase_one_data;
    // The values must stand in the order in which RAW::ph1 declares its fields.
    raw.ph1 = {back.format,    back.key_off,   back.tag_21a,   back.t_black, back.split_col,
               back.black_col, back.split_row, back.black_row, back.tag_210};
}

// LibRaw's names are ours, with a few exceptions.
void chooseDecoder(std::string name, const unpacker_data_t& layout, int64_t fileSize, RAW& raw)
{
    name = name.substr(0, name.find('('));
    if (name == "kodak_yrgb_load_raw") {
        // Two bytes per pixel are the dividing line: at 2000 x 1000 pixels, fewer than 4,000,000
        // bytes after data_offset select the C603 decoder. The product is taken in 64 bits because
        // large dimensions would overflow an int.
        const bool sharedChromaRows =
            fileSize - raw.data_offset < 2 * int64_t(raw.raw_width) * raw.raw_height;
        name = raw.model == "C603" || sharedChromaRows ? "kodak_c603_load_raw" : "kodak_c330_load_raw";
    } else if (name == "nikon_load_yuv_load_raw") {
        name = "nikon_yuv_load_raw";
    } else if (name == "packed_load_raw") {
        const uint32_t flags = raw.decoder_flags;
        // Moves two bits out of the low byte: 0x20 becomes 0x100 and 0x80 becomes 0x200, while the
        // other low bits stay. 0xA1 thus turns into 0x301. Bits above the low byte are dropped.
        raw.decoder_flags = (flags & 0x5F) | (flags & 0x20 ? 0x100 : 0) | (flags & 0x80 ? 0x200 : 0);
    } else if (name == "panasonic_load_raw" && layout.pana_encoding > 4) {
        // The lookup below gets nothing but the name, so clearing it keeps these encodings from
        // being looked up as panasonic_load_raw.
        name.clear();
    }
    raw.raw_decoder = decoderNamed(name);
}

}  // namespace

struct LibRawFile::Parts {
    explicit Parts(_tvk_iostream_* stream) : source(stream) {}

    // Declared before the library so that it is destroyed after it, as LibRaw holds a pointer to
    // the source once open() has run.
    StreamSource source;
    LibRaw library{LIBRAW_OPIONS_NO_MEMERR_CALLBACK | LIBRAW_OPIONS_NO_DATAERR_CALLBACK};
};

LibRawFile::LibRawFile(_tvk_iostream_* stream, _ld_fileio* context)
    : m_parts(std::make_unique<Parts>(stream)), m_context(context)
{
}

// Defined here because deleting Parts needs its full definition, which the header does not have.
LibRawFile::~LibRawFile() = default;

short LibRawFile::open()
{
    // These two decide which matrix identification takes.
    const TVK_LOAD_PARAMS& params = m_context->Params;
    libraw_output_params_t& options = m_parts->library.imgdata.params;
    options.use_camera_wb = params.CameraRawCameraBalance;
    // A negative setting follows the white balance option: -1 with CameraRawCameraBalance at 1
    // gives 1.
    options.use_camera_matrix =
        params.CameraRawUseColorMatrix >= 0 ? params.CameraRawUseColorMatrix : params.CameraRawCameraBalance;

    m_parts->source.seek(0, SEEK_SET);
    // Every error code from LibRaw, not only that of an unknown format, becomes tvkNotRecognised.
    return m_parts->library.open_datastream(&m_parts->source) == LIBRAW_SUCCESS ? tvkOk : tvkNotRecognised;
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
    // Comes last because it reads the model, data offset, dimensions and decoder flags that the
    // copies above have put into raw.
    chooseDecoder(library.unpack_function_name(), inner.unpacker_data, m_parts->source.size(), raw);
}
