#include "libtvk/raw/decoders/table.h"

namespace {

struct Line {
    std::string_view name;
    RAW::Decoder decoder;
    int outputs;
};

// The names are those that LibRaw's identification gives. It develops the files of all others itself.
#define DECODER(name, outputs)     \
    Line                           \
    {                              \
#        name, &RAW::name, outputs \
    }

const Line decoders[] = {
    DECODER(canon_600_load_raw, FillsMosaic),
    DECODER(canon_load_raw, FillsMosaic),
    DECODER(canon_rmf_load_raw, FillsMosaic),
    DECODER(canon_sraw_load_raw, FillsPixels),
    DECODER(eight_bit_load_raw, FillsMosaic),
    DECODER(fuji_load_raw, FillsMosaic),
    DECODER(lossless_dng_load_raw, FillsMosaic | FillsPixels),
    DECODER(lossless_jpeg_load_raw, FillsMosaic),
    DECODER(nikon_load_raw, FillsMosaic),
    DECODER(nikon_yuv_load_raw, FillsPixels),
    DECODER(nokia_load_raw, FillsMosaic),
    DECODER(olympus_load_raw, FillsMosaic),
    DECODER(packed_dng_load_raw, FillsMosaic | FillsPixels),
    DECODER(packed_load_raw, FillsMosaic),
    DECODER(panasonic_load_raw, FillsMosaic),
    DECODER(pentax_load_raw, FillsMosaic),
    DECODER(rollei_load_raw, FillsMosaic),
    DECODER(sony_arw2_load_raw, FillsMosaic),
    DECODER(sony_arw_load_raw, FillsMosaic),
    DECODER(sony_load_raw, FillsMosaic),
    DECODER(unpacked_load_raw, FillsMosaic),
};

}  // namespace

RAW::Decoder decoderNamed(std::string_view name)
{
    for (const Line& line : decoders)
        if (line.name == name)
            return line.decoder;
    return nullptr;
}

bool decoderFills(RAW::Decoder decoder, DecoderOutput output)
{
    for (const Line& line : decoders)
        if (line.decoder == decoder)
            return line.outputs & output;
    return false;
}
