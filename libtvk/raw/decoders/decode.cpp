// Validates what identification found, and runs the decoder. The values come from the file and are untrusted.
#include <cfloat>
#include <cmath>

#include "libtvk/raw/decoders/table.h"
#include "libtvk/raw/raw.h"

namespace {

// A NaN fails the comparison, so it is refused too; a limit of FLT_MAX lets through all finite
// values.
bool allWithin(const float (&values)[4], float limit)
{
    return std::all_of(values, values + 4, [&](float value) { return std::abs(value) <= limit; });
}

void checkColours(const RAW& raw)
{
    const char* const reason = "The colours of the sensor are damaged";
    RAW::require(raw.colors >= 1 && raw.colors <= 4, reason);
    if (raw.cfa_pattern == RAW::xtransPattern)
        for (const auto& row : raw.xtrans)
            RAW::require(*std::max_element(row, row + 6) <= 2, reason);
    // Multiplied in 64 bits, as two damaged counts could wrap to a small product in 32.
    const uint64_t patternRows = raw.channel_black[4], patternColumns = raw.channel_black[5];
    RAW::require(patternRows * patternColumns <= 4096, reason);
    RAW::require(allWithin(raw.camera_mul, FLT_MAX) && allWithin(raw.scale_mul, FLT_MAX), reason);
    for (const auto& row : raw.camera_to_rgb)
        RAW::require(allWithin(row, 1000), reason);  // its products fit an int
}

// Broken cards and copies leave zeros, which uncompressed data don't show. No sensor gives whole rows of
// them, but those of 8 bits may, in the dark.
void countLostRows(RAW& raw)
{
    if (!raw.raw_image || raw.fuji_diagonal || raw.maximum <= 0xFF)
        return;
    const int fewest = 4;
    int rows = 0;
    for (int row = 0; row < raw.height; ++row) {
        const uint16_t* const cells = raw.raw_row(raw.top_margin + row) + raw.left_margin;
        const bool isLost = std::all_of(cells, cells + raw.width, [](uint16_t cell) { return cell == 0; });
        rows = isLost ? rows + 1 : 0;
        // Nothing is counted until the fourth zero row in a run, which brings in all four; each
        // further row adds one. A run of 3 counts as 0 rows, a run of 6 as 4 + 1 + 1.
        raw.data_errors += uint64_t(raw.width) * (rows < fewest ? 0 : rows == fewest ? fewest : 1);
    }
}

}  // namespace

void RAW::check_geometry() const
{
    const char* const reason = "The size of the sensor is damaged";
    for (const int side : {raw_height, raw_width, height, width})
        require(side > 0 && side <= 0xFFFF, reason);
    if (fuji_diagonal) {
        const int storedWidth = fuji_layout ? fuji_diagonal : 2 * fuji_diagonal;
        require(cfa_pattern && left_margin + storedWidth <= raw_width, reason);
        require(fuji_diagonal > 2 && fuji_diagonal + 2 < height, reason);
    } else {
        require(top_margin + height <= raw_height, reason);
        require(left_margin + width <= raw_width, reason);
    }
    require(pixel_aspect >= 0.1 && pixel_aspect <= 10, reason);
}

void RAW::check_description(int64_t fileSize) const
{
    check_geometry();
    checkColours(*this);
    require(data_offset >= 0 && data_offset < fileSize, "The file ends before its sensor data");
    require(bits_per_sample <= 16 && samples_per_pixel <= 6);
}

// Returns null, or the reason for damage. Only RawDamage is caught: what was decoded before it
// stays in the buffers, while other exceptions go on to the caller.
const char* RAW::decode()
{
    const bool hasMosaic = cfa_pattern != 0 || colors == 1;
    // The decoder must fill the kind of buffer that is allocated below, or it would write to one
    // that wasn't set up for it.
    require(decoderFills(raw_decoder, hasMosaic ? FillsMosaic : FillsPixels));
    shrink = cfa_pattern != 0 && (half_resolution || noise_threshold != 0);
    if (hasMosaic) {
        allocate_raw_image();
    } else {
        // 4001 rows become 4002. This must come before the allocation, which takes its size from
        // here.
        if (decoderFills(raw_decoder, FillsEvenSides)) {
            height += height & 1;
            width += width & 1;
        }
        allocate_image(height, width);
        clear_image();
    }

    const char* damage = nullptr;
    try {
        seek(data_offset);
        (this->*raw_decoder)();
        poll();
    } catch (const RawDamage& thrown) {
        damage = thrown.reason;
    }
    // Cleared so that the decoder's shortage of data doesn't carry over to later reads.
    ran_out = false;
    m_unstuffed.reset();
    if (!damage)
        countLostRows(*this);
    // Up to 1% of faulty cells passes: 240,000 in a sensor of 6000 x 4000. The count includes what
    // countLostRows() has just added.
    if (!damage && data_errors > uint64_t(raw_height) * raw_width / 100)
        damage = "The sensor data are damaged";
    return damage;
}

// The first buffer that exists is searched, mosaic before raw_image before image, with the size
// that belongs to it. An image has four values for each pixel.
bool RAW::has_sensor_data() const
{
    const uint16_t* const values = mosaic ? mosaic : raw_image ? raw_image : image->data();
    const size_t count = mosaic      ? size_t(height) * width
                         : raw_image ? size_t(raw_height) * raw_width
                                     : size_t(height) * width * 4;
    return std::any_of(values, values + count, [](uint16_t value) { return value != 0; });
}
