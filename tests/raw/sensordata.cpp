// Every decoder gives the very samples that LibRaw gives.
#include "libtvk/raw/decoders/table.h"
#include "tests/raw/support.h"
#include "tests/support/samples.h"

namespace {

// Decodes one file per row of a table and compares the samples with those that LibRaw decodes. A
// row names a sample file, random bytes to put behind it, or both, together with the decoder that
// identification must choose. The test builds the file, identifies it, adjusts a few values,
// decodes, and leaves the comparison to differenceFromLibRaw. Rows marked Sound must also decode
// without a complaint, while Random rows need only give the same samples.
enum Content { Sound, Random };  // a decoder may count errors in random bytes

// The rows fill these fields by position, so a new field belongs at the end, with a default that
// suits the existing rows.
struct Sample {
    const char* name;  // null: the file is known by its size alone
    const char* decoder;
    Content content = Sound;
    // With a name, these bytes follow the sample and can stand in for cells that were cut off;
    // without one they are the whole file, and their number decides which camera is recognized.
    size_t appended = 0;  // random bytes
    int blackLeftByLibRaw = 0;
};

const size_t MB = 1 << 20;

const Sample samples[] = {
    {"canon-30d.cr2", "lossless_jpeg_load_raw"},
    {"canon-d30.crw", "canon_load_raw"},
    {"canon-g1.crw", "canon_load_raw"},
    {"canon-g2.crw", "canon_load_raw"},
    {"made/canon-sraw.cr2", "canon_sraw_load_raw", Random},

    {"nikon-d1.nef", "packed_load_raw"},
    {"cut/minolta-a2.mrw", "packed_load_raw", Sound, 13 * MB},
    {"made/nikon-packed.nef", "packed_load_raw"},
    {"made/olympus-12.orf", "packed_load_raw"},
    {"made/olympus-packed.orf", "packed_load_raw", Random},
    {nullptr, "packed_load_raw", Random, 2937856},
    {nullptr, "packed_load_raw", Random, 2940928},
    {nullptr, "packed_load_raw", Random, 4771840},
    {nullptr, "packed_load_raw", Random, 5298000},
    {"made/nikon-16.nef", "unpacked_load_raw"},
    {"cut/fuji-s5pro.raf", "unpacked_load_raw", Random, 26 * MB},
    {nullptr, "unpacked_load_raw", Random, 2868726},
    {nullptr, "eight_bit_load_raw", Sound, 786432},
    {"made/nokia.raw", "nokia_load_raw"},

    {"cut/sony-a330.arw", "sony_arw_load_raw", Random, 25 * MB},
    {"made/sony-arw.arw", "sony_arw_load_raw", Random},
    {"made/sony-arw2.arw", "sony_arw2_load_raw"},
    {"made/olympus.orf", "olympus_load_raw", Random},
    {"cut/panasonic-lx3.rw2", "panasonic_load_raw", Random, 15 * MB},

    {"made/samsung.srw", "samsung_load_raw"},
    {"made/samsung2.srw", "samsung2_load_raw", Random},
    {"made/samsung3.srw", "samsung3_load_raw"},

    {"made/phaseone1.iiq", "phase_one_load_raw"},
    {"made/phaseone2.iiq", "phase_one_load_raw"},
    {"made/phaseone3.iiq", "phase_one_load_raw_c", Random},
    {"made/phaseone5.iiq", "phase_one_load_raw_c", Random, 0, 1024},
    {"made/hasselblad.3fr", "hasselblad_load_raw"},

    {"kodak-dc50-large.kdc", "kodak_radc_load_raw"},
    {"kodak-dc50-small.kdc", "kodak_radc_load_raw"},
    {"kodak-dc120.kdc", "kodak_dc120_load_raw"},
    {"kodak-dc120-jpeg.kdc", "kodak_jpeg_load_raw"},
    {"kodak-c330.raw", "kodak_c330_load_raw"},
    {nullptr, "kodak_c603_load_raw", Sound, 460800},
    {"made/kodak-262.tif", "kodak_262_load_raw", Random},
    {"made/kodak-65000.dcr", "kodak_65000_load_raw", Random},
    {"made/kodak-rgb.dcr", "kodak_rgb_load_raw", Random},
    {"made/kodak-ycbcr.dcr", "kodak_ycbcr_load_raw", Random},
    {nullptr, "minolta_rd175_load_raw", Sound, 1138688},
    {"made/quicktake100.qtk", "quicktake_100_load_raw"},

    {"nikon-d500-lossy.dng", "lossy_dng_load_raw"},
    {"canon-6d-lossy.dng", "lossy_dng_load_raw"},
    {"nikon-d5000.dng", "lossless_dng_load_raw"},
    {"canon-550d-packed.dng", "packed_dng_load_raw"},
    {"cut/canon-sd450.dng", "packed_dng_load_raw", Sound, 7 * MB},
    {"made/linear.dng", "packed_dng_load_raw"},
    {"made/mono.dng", "packed_dng_load_raw"},
    {"made/xtrans.dng", "packed_dng_load_raw"},

    {"cut/nikon-d70.nef", "nikon_load_raw", Random, 14 * MB},
    {"made/nikon-lossless12.nef", "nikon_load_raw", Random},
    {"made/nikon-lossless14.nef", "nikon_load_raw", Random},
    {"made/nikon-split12.nef", "nikon_load_raw", Random},
    {"made/nikon-split14.nef", "nikon_load_raw", Random},
    {"cut/pentax-k3ii.pef", "pentax_load_raw", Random, 60 * MB},
    {"made/rollei.rdc", "rollei_load_raw"},
};

class SensorData : public testing::TestWithParam<Sample> {};

TEST_P(SensorData, AreThoseOfLibRaw)
{
    const Sample& sample = GetParam();
    if (sample.name) {
        // Rows without a name need nothing from the disk and run even where the samples are
        // absent.
        SKIP_WITHOUT_SAMPLES();
    }
    RawBench bench((sample.name ? rawSample(sample.name) : "") + randomBytes(sample.appended));
    ASSERT_TRUE(bench.identify());
    // The null check comes first, so that two null pointers cannot pass as the expected decoder.
    ASSERT_TRUE(bench.raw->raw_decoder && bench.raw->raw_decoder == decoderNamed(sample.decoder));
    // This has to stand between identify, which may read the multipliers from the file, and
    // decode. The first one speaks for the rest: if it is 0, all four become 1100.
    if (bench.raw->small_raw_mul[0] == 0)
        std::fill_n(bench.raw->small_raw_mul, 4, 1100);
    bench.raw->dng_levels = {};  // LibRaw takes the black level of lossy files off too late

    const char* const damage = bench.decode();
    // For Random rows neither the message nor the error count is checked, since the bytes are not
    // a proper stream; the message is just added to a failed comparison.
    if (sample.content == Sound) {
        EXPECT_STREQ(damage, nullptr);
        EXPECT_EQ(bench.raw->data_errors, 0u);
    }
    EXPECT_EQ(differenceFromLibRaw(bench, sample.blackLeftByLibRaw), "") << (damage ? damage : "");
}

// GoogleTest wants unique names of letters, digits and underscores. "made/nikon-16.nef" becomes
// made_nikon_16_nef, and a file without a name and of 786432 bytes becomes size786432. The decoder
// is not part of the name, so two rows with the same file, or two nameless ones of the same size,
// would clash.
std::string nameOf(const testing::TestParamInfo<Sample>& info)
{
    std::string name = info.param.name ? info.param.name : "size" + std::to_string(info.param.appended);
    std::replace_if(
        name.begin(), name.end(), [](char c) { return !isalnum(c); }, '_');
    return name;
}

INSTANTIATE_TEST_SUITE_P(Raw, SensorData, testing::ValuesIn(samples), nameOf);

}  // namespace
