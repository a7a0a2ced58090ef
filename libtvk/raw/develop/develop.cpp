// The stages from sensor data to a picture, in their order.
#include "libtvk/raw/raw.h"

namespace {

// The order of the tests matters: the last two branches are reached only by three-colour Bayer
// patterns, and AHD only by those that are not diagonal.
void demosaic(RAW& raw)
{
    if (raw.quick)
        raw.lin_interpolate();
    else if (raw.colors == 3 && raw.has_xtrans_pattern())
        raw.xtrans_interpolate(raw.fuji_diagonal ? 1 : 3);
    else if (raw.colors != 3 || !raw.has_bayer_pattern())
        raw.vng_interpolate();
    else if (raw.fuji_diagonal)
        raw.ppg_interpolate();
    else
        raw.ahd_interpolate();
}

void averageGreens(RAW& raw)
{
    // Later steps see three colours from here on, so develop() must call this before it decides on
    // the median filter.
    raw.colors = 3;
    raw.share_rows(0, raw.height, [&](int row) {
        RawPixel* const pixels = raw.image_row(row);
        for (int col = 0; col < raw.width; ++col)
            pixels[col][1] = uint16_t((pixels[col][1] + pixels[col][3]) >> 1);
    });
}

// The values of three-layer sensors are signed.
void clearNegativeValues(RAW& raw)
{
    raw.share_rows(0, raw.height, [&](int row) {
        // A stored 0xFFFE reads as -2 and becomes 0.
        for (int col = 0; col < raw.width; ++col)
            for (uint16_t& value : raw.image_row(row)[col])
                value = uint16_t(std::max<int>(int16_t(value), 0));
    });
}

}  // namespace

void RAW::develop()
{
    if (raw_image)
        crop_masked_pixels();
    if (!three_layer)  // their calibration is read later
        input.reset();
    // Zero marks a dead cell only in the original values, so the repair comes before black and
    // scaling are dealt with.
    if (zeros_are_defects && mosaic)
        remove_zeroes();
    merge_black();
    if (three_layer) {
        if (raw_decoder != &RAW::foveon_dp_load_raw)
            foveon_interpolate();
        clearNegativeValues(*this);
    } else {
        adjust_maximum();
        scale_colors();
    }
    pre_interpolate();
    if (cfa_pattern)
        demosaic(*this);
    // The pixels now hold all colours, so the cells are no longer needed.
    release_cells();
    if (average_greens)
        averageGreens(*this);
    // The median filter runs before the highlights are treated, and both work on camera colours,
    // before the conversion to RGB.
    if (!three_layer) {
        if (colors == 3)
            median_filter();
        if (highlight_mode == 2)
            blend_highlights();
        else if (highlight_mode > 2)
            recover_highlights();
    }
    fuji_rotate();
    convert_to_rgb();
    stretch();
    make_output_curve();
}
