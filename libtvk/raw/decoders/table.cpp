/*
 * Connects the names of decoding methods with pointers to these methods and with the buffers that
 * they can fill. One constant table serves both lookups: decoderNamed goes from a name to a
 * pointer, and decoderFills from a pointer to its flags. The macro makes the name and the pointer
 * from the same identifier, so the two cannot differ.
 */
#include "libtvk/raw/decoders/table.h"

namespace {

struct Line {
    std::string_view name;
    RAW::Decoder decoder;
    // DecoderOutput flags, joined by |.
    int outputs;
};

// The names are those that LibRaw's identification gives. Files that need any other decoder are developed by
// LibRaw.
#define DECODER(name, outputs)     \
    Line                           \
    {                              \
#        name, &RAW::name, outputs \
    }

// A new decoder needs just a line here. Names and methods occur once each, so the order has no
// effect on the result.
const Line decoders[] = {
    DECODER(canon_600_load_raw, FillsMosaic),
    DECODER(canon_load_raw, FillsMosaic),
    DECODER(canon_rmf_load_raw, FillsMosaic),
    DECODER(canon_sraw_load_raw, FillsPixels),
    DECODER(eight_bit_load_raw, FillsMosaic),
    DECODER(foveon_dp_load_raw, FillsPixels),
    DECODER(foveon_sd_load_raw, FillsPixels),
    DECODER(fuji_load_raw, FillsMosaic),
    DECODER(hasselblad_load_raw, FillsMosaic | FillsPixels),
    DECODER(imacon_full_load_raw, FillsPixels),
    DECODER(kodak_262_load_raw, FillsMosaic),
    DECODER(kodak_65000_load_raw, FillsMosaic),
    DECODER(kodak_c330_load_raw, FillsPixels),
    DECODER(kodak_c603_load_raw, FillsPixels),
    DECODER(kodak_dc120_load_raw, FillsMosaic),
    DECODER(kodak_jpeg_load_raw, FillsMosaic),
    DECODER(kodak_radc_load_raw, FillsMosaic),
    DECODER(kodak_rgb_load_raw, FillsPixels),
    DECODER(kodak_thumb_load_raw, FillsPixels),
    DECODER(kodak_ycbcr_load_raw, FillsPixels | FillsEvenSides),
    DECODER(leaf_hdr_load_raw, FillsMosaic | FillsPixels),
    DECODER(lossless_dng_load_raw, FillsMosaic | FillsPixels),
    DECODER(lossless_jpeg_load_raw, FillsMosaic),
    DECODER(lossy_dng_load_raw, FillsMosaic | FillsPixels),
    DECODER(minolta_rd175_load_raw, FillsMosaic),
    DECODER(nikon_load_raw, FillsMosaic),
    DECODER(nikon_yuv_load_raw, FillsPixels),
    DECODER(nokia_load_raw, FillsMosaic),
    DECODER(olympus_load_raw, FillsMosaic),
    DECODER(packed_dng_load_raw, FillsMosaic | FillsPixels),
    DECODER(packed_load_raw, FillsMosaic),
    DECODER(panasonic_load_raw, FillsMosaic),
    DECODER(pentax_load_raw, FillsMosaic),
    DECODER(phase_one_load_raw, FillsMosaic),
    DECODER(phase_one_load_raw_c, FillsMosaic),
    DECODER(quicktake_100_load_raw, FillsMosaic),
    DECODER(rollei_load_raw, FillsMosaic),
    DECODER(samsung2_load_raw, FillsMosaic),
    DECODER(samsung3_load_raw, FillsMosaic),
    DECODER(samsung_load_raw, FillsMosaic),
    DECODER(sinar_4shot_load_raw, FillsMosaic | FillsPixels),
    DECODER(smal_v6_load_raw, FillsMosaic),
    DECODER(smal_v9_load_raw, FillsMosaic),
    DECODER(sony_arw2_load_raw, FillsMosaic),
    DECODER(sony_arw_load_raw, FillsMosaic),
    DECODER(sony_load_raw, FillsMosaic),
    DECODER(unpacked_load_raw, FillsMosaic),
};

}  // namespace

RAW::Decoder decoderNamed(std::string_view name)
{
    // Compares whole names, with upper and lower case distinct.
    for (const Line& line : decoders)
        if (line.name == name)
            return line.decoder;
    return nullptr;
}

// A null or unlisted pointer matches no line and gives false. For kodak_ycbcr_load_raw the flags
// are 2 | 4 = 6, so both FillsPixels and FillsEvenSides give true, while FillsMosaic gives false.
bool decoderFills(RAW::Decoder decoder, DecoderOutput output)
{
    for (const Line& line : decoders)
        if (line.decoder == decoder)
            return line.outputs & output;
    return false;
}
