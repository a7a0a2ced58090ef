// The state of one camera raw load: what identification found, the sensor data, and the developed picture. A
// "cell" is one photosite of the sensor, with a single colour; the "mosaic" is the grid of cells under the
// colour filter array (CFA).
//
// Identification fills in the RAW struct and chooses a decoder. The decoder fills raw_image, or image if
// every pixel has all its colours. The stages in develop/ then make the picture. Errors and cancellation
// throw RawDamage, RawStop or std::bad_alloc.
#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <ctime>
#include <functional>
#include <optional>
#include <string>
#include <thread>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/io/bytereader.h"

class BitStream;
struct jhead;
struct _ld_fileio;

struct RawDamage {
    const char* reason;  // for the user, at most 63 characters
};
struct RawStop {};

typedef std::array<uint16_t, 4> RawPixel;

inline uint16_t clip16(int value)
{
    return uint16_t(std::min(std::max(value, 0), 0xFFFF));
}

const char* my_strcasestr(const char* text, const char* pattern);
const char* my_memmem(const char* data, size_t size, const char* pattern, size_t patternSize);

// Too large to allocate on the stack.
struct RAW {
    explicit RAW(_ld_fileio* context);

    struct Size {
        int width, height;
    };

    static constexpr uint16_t littleEndian = 0x4949, bigEndian = 0x4D4D;
    static constexpr uint32_t tablePattern = 1, xtransPattern = 9;  // values of cfa_pattern
    static constexpr uint32_t notTiled = 0x7FFFFFFF;
    static constexpr int spareRows = 7;  // after raw_image, for decoders that work in bands of 8

    // ---- The camera and the shot ----

    std::string make, model, model2, artist, description;
    uint32_t model_id = 0;
    float flash_used = 0, canon_ev = 0, iso_speed = 0, shutter = 0, aperture = 0, focal_length = 0;
    time_t timestamp = 0;  // what the camera's clock showed, counted as if it were UTC

    // ---- The file ----

    uint16_t byte_order = littleEndian;  // any other value means big-endian
    int64_t data_offset = 0, strip_offset = 0, maker_data_offset = 0;
    uint32_t maker_data_length = 0;
    enum class PreviewKind { Jpeg, Foveon } preview_kind = PreviewKind::Jpeg;
    int64_t preview_offset = 0;
    uint32_t preview_length = 0;
    uint32_t preview_layout = 0;  // bits of a sample in bits 0 to 4, colours in bits 5 to 7
    int preview_width = 0, preview_height = 0;
    uint32_t samples_per_pixel = 0, bits_per_sample = 0, compression = 0, kodak_bpp_code = 0;
    uint32_t tile_width = notTiled, tile_length = notTiled;
    uint32_t raw_count = 0, shot_index = 0;
    uint32_t dng_version = 0;  // 1.1.0.0 is 0x01010000
    struct StoredNumbers {
        int64_t place = 0;
        int type = 0, count = 0;
    };
    // Other decoders than that of lossy DNG files take the rest from `black` and `maximum`.
    struct DngLevels {
        StoredNumbers black_pattern, black, black_of_row, black_of_column, white;
    } dng_levels;
    bool lacks_corrections = false;  // that the file asks for, as of the lens
    uint32_t decoder_flags = 0;      // the meaning depends on the decoder
    bool ff_stuffed = false;         // a 0 follows every byte 0xFF of the bit stream, as in JPEG
    uint16_t stripe_layout[3] = {};  // number of full stripes, their width, width of the last one
    uint16_t small_raw_mul[4] = {};  // in 1/1024
    struct {
        int format, key_offset, value_21a, black_level;
        int split_column, column_black_offset, split_row, row_black_offset;
        float value_210;
    } ph1 = {};

    // ---- The sensor ----

    int raw_height = 0, raw_width = 0;
    int height = 0, width = 0, top_margin = 0, left_margin = 0;  // the visible area, later the picture
    int fuji_diagonal = 0;                                       // nonzero for a sensor rotated 45 degrees
    bool fuji_layout = false;
    bool three_layer = false;
    std::optional<Size> trimmed_size;  // visible area of a three-layer sensor, from its calibration
    double pixel_aspect = 1;
    int orientation = 0;  // 4 swaps rows and columns, then 2 mirrors the row and 1 the column
    int colors = 0;
    // 0 without a mosaic, tablePattern, xtransPattern, or the colours of 8 rows of 2 cells in 2 bits each.
    uint32_t cfa_pattern = 0;
    uint8_t xtrans[6][6] = {};

    // ---- Levels and colours ----

    uint32_t black = 0, maximum = 0;
    // [0..3]: added to `black` for each colour. [4], [5]: rows and columns of a black-level pattern that is
    // added as well; its values start at [6].
    uint32_t channel_black[4102] = {};
    int mask[8][4] = {};  // top, left, bottom and right of areas that no light reaches
    // Where the masked areas are if the file does not say. Set by the decoder.
    enum class MaskedArea { None, Sides, InnerSides, Top } masked_area = MaskedArea::None;
    bool zeros_are_defects = false, average_greens = false;
    bool raw_colors = false;  // camera_to_rgb is not applied
    uint16_t white_sample[8][8] = {};
    float camera_mul[4] = {}, scale_mul[4] = {};
    float camera_to_rgb[3][4] = {};
    uint16_t curve[0x10000];  // the identity at first
    struct {
        double power = 0.45, slope = 4.5, normalisation = 0;
    } gamma_params;

    // ---- Options ----

    bool half_resolution = false;
    bool quick = false;  // the simplest demosaicing will do
    bool auto_balance = false, camera_balance = false;
    float user_balance[4] = {};
    float red_scaling = 1, blue_scaling = 1;      // multiply the chosen white balance
    int balance_box[4] = {0, 0, 0xFFFF, 0xFFFF};  // left, top, width and height for the automatic balance
    int highlight_mode = 0;  // 0 clips them, 1 leaves them, 2 blends them, 3 to 9 rebuild them
    float brightness = 1;
    bool fixed_brightness = false;
    bool four_color_mode = false;
    float noise_threshold = 0;
    int median_passes = 0;

    // ---- Buffers ----

    uint16_t* raw_image = nullptr;  // raw_height + spareRows rows of raw_width cells; null without a mosaic
    RawPixel* image = nullptr;  // for a decoder: height rows of width pixels; null when there is raw_image
    int shrink = 0;             // 1 when 2 x 2 cells become one pixel
    int image_height = 0, image_width = 0;

    // The visible cells (height rows of width), valid from crop_masked_pixels until demosaicing. The stages
    // in between work here, on a quarter of the memory that image needs. Null if the pixels are already in
    // image.
    uint16_t* mosaic = nullptr;
    ptrdiff_t mosaic_step = 0;

    uint16_t* mosaic_row(int row) { return mosaic + row * mosaic_step; }
    uint16_t* raw_row(int row) { return raw_image + ptrdiff_t(row) * raw_width; }
    RawPixel* image_row(int row) { return image + ptrdiff_t(row) * image_width; }
    // 0 outside the sensor.
    uint16_t raw(unsigned row, unsigned col) const
    {
        return row < unsigned(raw_height) && col < unsigned(raw_width)
                   ? raw_image[size_t(row) * raw_width + col]
                   : 0;
    }
    // The colour of a cell of the visible area. Row and column may be as low as -6.
    int fcol(int row, int col) const;
    // The same, when cfa_pattern itself holds the colours.
    int pattern_color(int row, int col) const { return cfa_pattern >> (4 * (row & 7) + 2 * (col & 1)) & 3; }
    Size pattern_size() const;  // the period of the colour pattern

    void allocate_raw_image();  // zero-filled, as is allocate_mosaic
    void allocate_mosaic();
    PixelBlock allocate_image(int rows, int columns);  // uninitialised; returns the previous image
    void clear_image();
    void release_cells();  // raw_image and mosaic

    // ---- Errors and cancellation ----

    _ld_fileio* load_context;
    std::atomic<bool> stopped{false};
    uint64_t data_errors = 0;
    bool ran_out = false;  // a read went past the end of the data

    void derror() { ++data_errors; }
    void count_errors(const uint16_t* cells, int count, uint16_t largest);  // counts cells above `largest`
    // Validates values that come from the file.
    static void require(bool condition, const char* reason = "The description of the sensor data is damaged")
    {
        if (!condition)
            throw RawDamage{reason};
    }
    // Call after each row or tile: throws if the data have run out or the caller has cancelled. A decoder
    // must therefore set its levels and flags before the first row.
    void poll();
    void poll(const BitStream& bits);
    // Run independent pieces of a stage on several threads, polling between pieces.
    void share_work(int pieces, const std::function<void(int piece)>& work);
    void share_rows(int first, int end, const std::function<void(int row)>& work);

    // ---- Reading the file (input.cpp). Reading past its end sets ran_out. ----

    std::optional<ByteReader> input;

    void open_input(_tvk_iostream_* stream);  // loads the whole file into memory
    void seek(int64_t position);
    void skip(int64_t bytes) { seek(tell() + bytes); }
    int64_t tell() const { return int64_t(input->position()); }
    int get1();       // -1 at the end
    uint16_t get2();  // missing bytes are 0xFF
    uint32_t get4();
    uint32_t getint(int tiffType);
    double getreal(int tiffType);
    void read_bytes(void* to, size_t count);  // missing bytes are 0
    void read_shorts(uint16_t* to, size_t count);
    uint16_t sget2(const uint8_t* bytes) const
    {
        return uint16_t(byte_order == littleEndian ? bytes[0] | bytes[1] << 8 : bytes[0] << 8 | bytes[1]);
    }
    uint32_t sget4(const uint8_t* bytes) const
    {
        const uint32_t first = sget2(bytes), second = sget2(bytes + 2);
        return byte_order == littleEndian ? first | second << 16 : first << 16 | second;
    }
    static float int_to_float(uint32_t bits);
    // A bit stream from the input's position. With ff_stuffed it ends at the next marker or after mostBytes,
    // the input advances to that point, and only the most recent such stream is valid. Otherwise the input
    // does not move.
    BitStream start_bits(size_t mostBytes = SIZE_MAX);

    // ---- Curves (curves.cpp) ----

    enum class Gamma { Parameters, ToLinear, FromLinear };
    // Sets gamma_params, or fills curve; range is the index that stands for 1.
    void gamma_curve(double power, double slope, Gamma mode, int range);
    void cubic_spline(const int* x, const int* y, int count);  // fills curve; x must rise

    // ---- Decoding (decode.cpp, decoders/) ----

    typedef void (RAW::*Decoder)();
    Decoder raw_decoder = nullptr;        // null: we have none for this file
    Decoder sensor_correction = nullptr;  // set by a decoder; runs before the visible area is cut out

    void check_geometry() const;
    void check_description(int64_t fileSize) const;
    // Allocates the buffers and runs raw_decoder on the open input. Returns a message if the sensor data are
    // damaged, otherwise null.
    const char* decode();
    bool has_sensor_data() const;  // true if any value is nonzero

    bool ljpeg_start(jhead& frame, bool informationOnly = false);
    const uint16_t* ljpeg_row(int line, jhead& frame);
    void ljpeg_idct(jhead& frame);
    void lossless_jpeg_load_raw();

    void adobe_copy_pixel(int row, int col, const uint16_t* samples, int count = 1);
    void lossless_dng_load_raw();
    void packed_dng_load_raw();
    void lossy_dng_load_raw();

    void packed_load_raw();
    void unpacked_load_raw();
    void eight_bit_load_raw();
    void nokia_load_raw();
    void canon_rmf_load_raw();

    void sony_load_raw();
    void sony_arw_load_raw();
    void sony_arw2_load_raw();
    void olympus_load_raw();
    void panasonic_load_raw();
    void samsung_load_raw();
    void samsung2_load_raw();
    void samsung3_load_raw();

    void phase_one_load_raw();
    void phase_one_load_raw_c();
    void phase_one_correct();
    void hasselblad_load_raw();
    void leaf_hdr_load_raw();
    void sinar_4shot_load_raw();
    void imacon_full_load_raw();
    void read_pixels(int channels);  // fills image from 16-bit words

    void kodak_radc_load_raw();
    void kodak_jpeg_load_raw();
    void kodak_dc120_load_raw();
    void kodak_c330_load_raw();
    void kodak_c603_load_raw();
    void kodak_262_load_raw();
    void kodak_65000_load_raw();
    void kodak_ycbcr_load_raw();
    void kodak_rgb_load_raw();
    void kodak_thumb_load_raw();

    void minolta_rd175_load_raw();
    void quicktake_100_load_raw();
    void smal_v6_load_raw();
    void smal_v9_load_raw();

    // Three-layer sensors (foveon/).
    void foveon_sd_load_raw();
    void foveon_dp_load_raw();
    std::vector<unsigned char> foveon_thumb();  // the preview at the input's position, as RGB rows
    void foveon_interpolate();

    void canon_sraw_load_raw();
    void canon_load_raw();
    bool canon_has_lowbits();

    void canon_600_load_raw();
    void canon_600_correct();
    void canon_600_fixed_wb(int temperature);
    enum Whiteness { White, NearWhite, NotWhite };
    Whiteness canon_600_color(int ratio[2], int margin) const;
    void canon_600_auto_wb();
    void canon_600_coeff();

    void nikon_load_raw();
    void nikon_yuv_load_raw();
    void pentax_load_raw();
    void rollei_load_raw();
    void fuji_load_raw();

    // Tests that tell cameras apart whose files have no header and the same size (lookalikes.cpp).
    bool canon_s2is();
    bool nikon_e995();
    bool nikon_e2100();
    void nikon_3700();
    bool minolta_z2();

    // ---- Developing (develop/) ----

    // Turns the sensor data into linear RGB or grey in `image`, and puts the 16-bit output tone curve in
    // `curve`.
    void develop();

    void crop_masked_pixels();
    void unfold_diagonal_row(int row, const uint16_t* cells);
    void remove_zeroes();
    void bad_pixels(const char*) {}
    bool subtract(const char* darkFramePath);  // false, with no change, unless it is a matching PGM file
    void green_matching();
    static void hat_transform(float* result, const float* line, ptrdiff_t step, int size, int scale);
    void wavelet_denoise();

    static void pseudoinverse(const double (*in)[3], double (*out)[3], int size);
    void cam_xyz_coeff(float (*cameraToRgb)[4], const double (*xyzToCamera)[3]);
    void merge_black();
    void adjust_maximum();
    void scale_colors();
    void pre_interpolate();

    void border_interpolate(int border);
    void lin_interpolate();
    void vng_interpolate();
    bool has_bayer_pattern() const;  // required by the next two
    void ppg_interpolate();
    void ahd_interpolate();
    bool has_xtrans_pattern() const;
    void xtrans_interpolate(int passes);

    void median_filter();
    void blend_highlights();
    void recover_highlights();

    int histogram[3][0x2000] = {};  // of the levels >> 3; counted only for the automatic brightness
    bool brightens() const { return !fixed_brightness && (highlight_mode == 0 || highlight_mode == 2); }
    void fuji_rotate();
    void convert_to_rgb();
    void stretch();
    void make_output_curve();
    // The size of the picture when developed at full resolution, before orientation is applied.
    Size developed_size() const;

private:
    const std::thread::id m_thread = std::this_thread::get_id();
    PixelBlock m_rawImage, m_mosaic, m_image, m_unstuffed;
    size_t m_unstuffedRoom = 0;
};
