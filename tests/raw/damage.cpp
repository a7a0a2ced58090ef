// Cut and changed camera raw files: the load ends, and what lacks sensor data does not pass as whole.
#include <filesystem>
#include <random>
#include <sstream>

#include "libtvk/raw/decoders/table.h"
#include "tests/raw/made.h"
#include "tests/raw/support.h"
#include "tests/support/samples.h"

namespace {

// Large files take seconds to develop under the sanitizers; their decoders still run to the end of the data.
void withoutRows(TVK_LOAD_PARAMS& params)
{
    // Without this flag a load whose sensor data are cut ends as corrupt instead of giving the
    // rows that are there.
    params.Flags &= ~tvkLoadDamaged;
    params.CRAWHighResolution = 0;
}

// Loads the file many times, each time with up to two bytes of its first headerSize bytes changed.
// The size must be above 0 and not beyond the file. The generator starts from its fixed default
// seed, so a failing change number can be repeated.
void changeHeader(const Bytes& file, size_t headerSize, int times)
{
    std::mt19937 random;
    const int64_t limit = std::exchange(tvkMemoryLimit, 8 << 20);  // a changed size must not take minutes
    for (int n = 0; n < times; ++n) {
        Bytes changed = file;
        // Two times in three the new byte is arbitrary, otherwise it is 255, 0 or 1, the values at
        // the edges of counts and offsets.
        for (int bytes = 0; bytes < 2; ++bytes)
            changed[random() % headerSize] = char(random() % 3 ? random() : random() % 3 - 1);
        // The trial number also varies the options, so that many paths behind the header are run:
        // trial 10, for example, takes highlight mode 4 and the embedded preview.
        const RawLoad load(changed, [&](TVK_LOAD_PARAMS& params) {
            params.CRAWHighResolution = n & 1;
            params.CameraRawHighlight = n % 6;
            params.UseEmbeddedThumbnail = n % 5 == 0;
            params.Flags |= n % 5 == 0 ? tvkLoadReduced : 0u;
        });
        // A load may fail, but a corrupt file must come with a text that says why. A failed check
        // does not leave the function, so the limit is put back below.
        EXPECT_TRUE(load.result == tvkOk || load.result == tvkNoMemory || load.result == tvkNotRecognised ||
                    (load.result == tvkCorrupt && *load.info.ErrorText))
            << "change " << n << ": " << load.result;
    }
    tvkMemoryLimit = limit;
}

TEST(RawDamage, ACutFileGivesWhatItHas)
{
    // Cells take two bytes and the data end the file, so this takes away the last 20 of 60 rows.
    // Row 20, looked at below, is still there.
    const Bytes file = Dng{photograph(90, 60)}.file(), cut = file.substr(0, file.size() - 90 * 2 * 20);
    for (const bool withLibRaw : {false, true}) {
        const RawLoad kept(cut, [&](TVK_LOAD_PARAMS& params) { params.CameraRawUseLibRaw = withLibRaw; });
        EXPECT_FALSE(kept.isWhole());
    }
    const RawLoad kept(cut), refused(cut, withoutRows);
    ASSERT_EQ(kept.result, tvkOk);
    EXPECT_GT(colourAt(kept.picture, 45, 20)[1], 50);
    EXPECT_EQ(refused.result, tvkCorrupt);
    EXPECT_STREQ(refused.info.ErrorText, "The sensor data are cut short");
    EXPECT_FALSE(RawLoad(file.substr(0, file.size() - 1)).isWhole());
    // With all 60 rows gone there is nothing to keep, so the load fails even though damaged files
    // are allowed.
    EXPECT_EQ(RawLoad(file.substr(0, file.size() - 90 * 2 * 60)).result, tvkCorrupt);
}

// Uncompressed data have no other sign of it.
TEST(RawDamage, RowsOfZerosAreMissing)
{
    const Bytes whole = Dng{photograph(90, 60)}.file();
    // 90 cells of two bytes. One dark row may be real, so it still passes as whole, while 4 and 30
    // do not.
    const size_t rowBytes = 180;
    for (const int rows : {1, 4, 30}) {
        Bytes file = whole;
        file.replace(file.size() - rows * rowBytes, rows * rowBytes, rows * rowBytes, '\0');
        EXPECT_EQ(RawLoad(file).isWhole(), rows == 1) << rows;
    }
}

TEST(RawDamage, ChangedHeadersOfMadeFiles)
{
    for (const Sensor& sensor : {photograph(48, 36), photograph(48, 36, xtransPattern),
                                 photograph(48, 36, fourColourPattern), photograph(48, 36, {}, 3)}) {
        const Bytes file =
            Dng{sensor, {{50714, Short, {100}}, {50718, Rational, {1, 1, 1, 1}}}, 6, Bytes(48, 'x'), 4, 4}
                .file();
        // The sensor data lie at the end with two bytes a cell, so what is in front of them is the
        // header.
        changeHeader(file, file.size() - 2 * sensor.values.size(), 120);
    }
}

TEST(RawDamage, HeadersThatLibRawCannotBear)
{
    const Page sensor = {320, 96, 16, 1, 32803};
    const Bytes cells(320 * 96 * 2, 1);
    EXPECT_NE(RawLoad(file(sensor, cells, {{TiffMake, "Hasselblad"}, {272, Bytes(63, 'x')}})).result,
              tvkNotRecognised);
    // Tag 33422 gives the colour of each filter, but tag 33421, which would give the size of the
    // pattern, is left out.
    const Field patternWithoutSize = {33422, Byte, xtransPattern};
    EXPECT_NE(RawLoad(file(sensor, cells, {patternWithoutSize, {TiffDngVersion, Byte, {1, 4, 0, 0}}})).result,
              tvkOk);

    SKIP_WITHOUT_SAMPLES();
    Bytes endless = rawSample("cut/leaf-credo40.iiq");
    endless[16] = char(224);
    EXPECT_NE(RawLoad(endless).result, tvkOk);
}

// Identification passes on whatever sizes and flags the file gives.
TEST(RawDamage, DecodersWithOddDescriptions)
{
    std::mt19937 random;
    const std::string noise = randomBytes(40000);
    std::istringstream names(
        "packed unpacked eight_bit nokia canon_rmf sony_arw sony_arw2 olympus panasonic samsung samsung2 "
        "samsung3 phase_one leaf_hdr sinar_4shot imacon_full kodak_radc kodak_dc120 kodak_c330 kodak_c603 "
        "kodak_262 kodak_65000 kodak_ycbcr kodak_rgb kodak_thumb quicktake_100 smal_v6 smal_v9 foveon_sd "
        "foveon_dp");
    for (std::string name; names >> name;) {
        for (int n = 0; n < 64; ++n) {
            // Both ends are included: upTo(1) gives 0 or 1.
            const auto upTo = [&](uint32_t most) { return int(random() % (most + 1)); };
            std::string data = noise.substr(size_t(upTo(20000)), size_t(1 + upTo(20000)));
            // In odd rounds the first 200 bytes become little-endian numbers of four bytes from 0
            // to 63. Pure noise would nearly always point far outside the data.
            for (size_t i = 0; n & 1 && i < std::min<size_t>(data.size(), 200); ++i)
                data[i] &= i % 4 ? 0 : 63;  // offsets that lie inside the file
            RawBench bench(data);
            RAW& raw = *bench.raw;
            raw.raw_decoder =
                name == "phase_one" && n & 2 ? &RAW::phase_one_load_raw_c : decoderNamed(name + "_load_raw");
            // Catches a name in the list above that the table of decoders does not know.
            ASSERT_TRUE(raw.raw_decoder) << name;
            // Some rounds keep to a width of at most 5 or a height of at most 5, where decoders
            // that work in groups of cells meet their edges.
            raw.width = 1 + upTo(n & 4 ? 4 : 70);
            raw.height = 1 + upTo(n & 8 ? 4 : 40);
            // The sensor is at least as wide as the visible part and its margin together, and the
            // same holds for the height below. The margin is 0 more often than not.
            raw.raw_width = raw.width + (raw.left_margin = upTo(1) * upTo(3)) + upTo(1);
            raw.raw_height = raw.height + (raw.top_margin = upTo(1) * upTo(3)) + upTo(1);
            raw.cfa_pattern = upTo(1) ? 0x94949494 : 0;
            raw.colors = 1 + upTo(3);
            raw.bits_per_sample = upTo(16);
            raw.samples_per_pixel = upTo(6);
            raw.tile_length = upTo(9);
            // The first shift spreads the flags over all magnitudes, and the second leaves just
            // the low 16 bits or fewer in half of the rounds.
            raw.decoder_flags = random() >> upTo(31) >> 16 * upTo(1);
            raw.preview_layout = upTo(255);
            raw.ph1.format = upTo(8);
            bench.decode();
        }
    }
}

// Gives names with their folder in front, ready for rawSample. They are sorted because a directory
// is listed in no fixed order, and subfolders are not entered.
std::vector<std::string> samplesIn(const std::string& folder)
{
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(samplePath("raw/" + folder)))
        if (entry.is_regular_file() && entry.path().extension() != ".md")
            names.push_back(folder + entry.path().filename().string());
    std::sort(names.begin(), names.end());
    return names;
}

TEST(RawDamage, RealHeadersWithoutTheirData)
{
    SKIP_WITHOUT_SAMPLES();
    for (const std::string& name : samplesIn("cut/")) {
        const Bytes file = rawSample(name);
        EXPECT_FALSE(RawLoad(file, withoutRows).isWhole()) << name;
        changeHeader(file, std::min<size_t>(file.size(), 2000), 10);
    }
    for (const char* const name :
         {"gopro-vc5.gpr", "made/deflate.dng", "made/jxl.dng", "made/sony-lossless.arw"})
        EXPECT_NE(RawLoad(rawSample(name), [](TVK_LOAD_PARAMS& params) { params.Format = -1; }).result, tvkOk)
            << name;
}

TEST(RawDamage, CutRealFiles)
{
    SKIP_WITHOUT_SAMPLES();
    for (const std::string& name : samplesIn("")) {
        const Bytes file = rawSample(name);
        // Files without a decoder of our own are passed over, as are those that cannot be
        // identified.
        RawBench whole(file);
        if (!whole.identify() || !whole.raw->raw_decoder)
            continue;
        // Previews may follow the sensor data.
        for (const size_t percent : {1, 2, 5, 10, 50})
            EXPECT_FALSE(RawLoad(file.substr(0, file.size() * percent / 100), withoutRows).isWhole())
                << name << percent;
    }
}

TEST(RawDamage, CutAndChangedSmallFiles)
{
    SKIP_WITHOUT_SAMPLES();
    for (const std::string& name : samplesIn("made/")) {
        SCOPED_TRACE(name);
        const Bytes file = rawSample(name);
        if (file.size() > 200000)
            continue;
        // Most have more random bytes than their decoder needs.
        const RawLoad whole(file, withoutRows);
        // A cut file may pass as whole only if the picture is the same as that of the full file,
        // so that the cut took nothing the decoder uses.
        for (size_t tenths = 1; tenths < 10; ++tenths) {
            const RawLoad cut(file.substr(0, file.size() * tenths / 10), withoutRows);
            EXPECT_TRUE(!cut.isWhole() || meanDifference(cut.picture, whole.picture) == 0) << tenths;
        }
        changeHeader(file, 300, 10);
    }
}

}  // namespace
