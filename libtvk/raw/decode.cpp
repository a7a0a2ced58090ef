// From what identification has found to the sensor data. Its numbers come from the file and are unchecked.
#include <cmath>

#include "libtvk/raw/decoders/table.h"
#include "libtvk/raw/raw.h"

namespace {

bool allFinite(const float* values, int count)
{
    return std::all_of(values, values + count, [](float value) { return std::isfinite(value); });
}

void checkGeometry(const RAW& raw)
{
    const char* const reason = "The size of the sensor is damaged";
    for (const int side : {raw.raw_height, raw.raw_width, raw.height, raw.width})
        RAW::require(side > 0 && side <= 0xFFFF, reason);
    if (raw.fuji_diagonal) {
        // The second layout takes two stored columns per step of the diagonal: a diagonal of 1000
        // needs 2000 columns, or 1000 with fuji_layout.
        const int storedWidth = raw.fuji_layout ? raw.fuji_diagonal : 2 * raw.fuji_diagonal;
        RAW::require(raw.cfa_pattern && raw.left_margin + storedWidth <= raw.raw_width, reason);
        RAW::require(raw.fuji_diagonal > 2 && raw.fuji_diagonal + 2 < raw.height, reason);
    } else {
        RAW::require(raw.top_margin + raw.height <= raw.raw_height, reason);
        RAW::require(raw.left_margin + raw.width <= raw.raw_width, reason);
    }
    // Stated as what is allowed, so that NaN fails the test too.
    RAW::require(raw.pixel_aspect >= 0.1 && raw.pixel_aspect <= 10, reason);
}

void checkColours(const RAW& raw)
{
    const char* const reason = "The colours of the sensor are damaged";
    RAW::require(raw.colors >= 1 && raw.colors <= 4, reason);
    // X-Trans sensors have three colours, so a cell above 2 would name a channel that does not
    // exist.
    if (raw.cfa_pattern == RAW::xtransPattern)
        for (const auto& row : raw.xtrans)
            RAW::require(*std::max_element(row, row + 6) <= 2, reason);
    // Multiplied in 64 bits: 65536 by 65536 would wrap to 0 in 32 bits and pass.
    const uint64_t patternRows = raw.channel_black[4], patternColumns = raw.channel_black[5];
    RAW::require(patternRows * patternColumns <= 4096, reason);
    RAW::require(allFinite(raw.camera_mul, 4) && allFinite(raw.scale_mul, 4), reason);
    for (const auto& row : raw.camera_to_rgb)
        RAW::require(allFinite(row, 4), reason);
}

}  // namespace

void RAW::check_description(int64_t fileSize) const
{
    checkGeometry(*this);
    checkColours(*this);
    require(data_offset >= 0 && data_offset < fileSize, "The file ends before its sensor data");
    // The limit of 6 samples also protects hasselblad_load_raw, whose buffer holds two differences
    // for each of up to six shots.
    require(bits_per_sample <= 16 && samples_per_pixel <= 6);
}

const char* RAW::decode()
{
    const bool hasMosaic = cfa_pattern != 0 || colors == 1;
    // The decoder must fill the kind of buffer that is allocated below: one value per cell for a
    // mosaic, or whole pixels.
    require(decoderFills(raw_decoder, hasMosaic ? FillsMosaic : FillsPixels));
    shrink = cfa_pattern != 0 && half_resolution;
    if (hasMosaic) {
        allocate_raw_image();
    } else {
        // These decoders write whole pairs of rows and columns. Sides of 3 and 5 become 4 and 6
        // before the allocation, so that the last pair has room.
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
        // Returned instead of thrown on, so that the caller can still use what was decoded before
        // the damage.
        damage = thrown.reason;
    }
    ran_out = false;
    m_unstuffed.reset();
    // More than one bad value in a hundred counts as damage: for 4000 by 3000 cells, more than
    // 120000. The product is formed in 64 bits because the sides may reach 65535.
    if (!damage && data_errors > uint64_t(raw_height) * raw_width / 100)
        damage = "The sensor data are damaged";
    return damage;
}
