// X3F files made in code: LibRaw cannot read them, and there is no whole real one.
#include <random>

#include "libtvk/core/io/bitwriter.h"
#include "libtvk/raw/develop/colourspace.h"
#include "libtvk/raw/foveon/x3f.h"
#include "tests/raw/made.h"
#include "tests/raw/support.h"
#include "tests/support/bytes.h"
#include "tests/support/samples.h"

namespace {

// The width is chosen so that a row of three 10-bit codes per pixel fills whole words: 30 * 176
// bits are 165 words of 32. Only then does indexedData reach the case where a padded row gets an
// extra word.
const int width = 176, height = 48, border = 4, black = 200;
const int colour[3] = {480, 320, 240};

// One colour in a dark frame, with a little noise and a hot pixel.
int level(int row, int col, int c)
{
    if (row < border || row >= height - border || col < border || col >= width - border)
        return black;
    if (row == 20 && col == 80)
        return black + 700;
    // The noise is -4 to 4, differs by colour and starts right of column 120, so the tests that
    // want exact levels use columns before that. No step between neighbours is larger than 484,
    // which keeps the differences within the 512 that indexedData can express.
    return black + colour[c] + (col > 120 ? (row * 7 + col * 13 + c * 5) % 9 - 4 : 0);
}

// Rounds the size up with zero bytes: 13 bytes with a multiple of 4 become 16. A multiple of 1
// adds nothing.
std::string finish(BitWriter& bits, size_t multiple)
{
    bits.finish();
    std::string result(reinterpret_cast<const char*>(bits.bytes().data()), bits.bytes().size());
    result.resize((result.size() + multiple - 1) / multiple * multiple);
    return result;
}

// Index i stands for the difference i - 512; in the tree its code is that number.
std::string indexedData(bool packed, bool alwaysPadded)
{
    std::string data;
    for (int i = 0; i < 1024; ++i)
        data += le16(i - 512);
    // Each tree entry has the code's length, 10, in the top 5 bits and the code below them. The
    // packed form goes without the tree, as its words hold the three indices directly.
    for (uint32_t i = 0; i < 1024 && !packed; ++i)
        data += le32(10 << 27 | i);
    for (int row = 0; row < height; ++row) {
        BitWriter bits;
        for (int col = 0; col < width; ++col) {
            // The prediction is the pixel to the left, and 0 at the start of each row, so rows can
            // be decoded on their own. The first pixel of a row is 200, so its index is 200 - 0 +
            // 512 = 712. The first colour lands in the highest bits.
            uint32_t word = 0;
            for (int c = 0; c < 3; ++c)
                word = word << 10 | uint32_t(level(row, col, c) - (col ? level(row, col - 1, c) : 0) + 512);
            if (packed)
                data += le32(word);
            else
                bits.put(word, 30);
        }
        // A row that ends exactly on a word still gets four more bytes if alwaysPadded is set. The
        // filler is not zero, so a decoder that fails to skip it reads wrong pixels in the next
        // row.
        data += finish(bits, 4) + std::string(!packed && alwaysPadded && 30 * width % 32 == 0 ? 4 : 0, 'x');
    }
    return data;
}

// The code of a length is that number in 4 bits.
std::string lengthCodes()
{
    // Each entry is two bytes, the size of the code and then the code in the top bits of its byte.
    // Length 12 is enough for the difference of any two 12-bit values. A pair of zeros ends the
    // table.
    std::string table;
    for (int length = 0; length <= 12; ++length)
        table += bytes({4, length << 4});
    return table + le16(0);
}

std::string plane(int rows, int columns, const std::function<int(int, int)>& at)
{
    BitWriter bits;
    for (int row = 0; row < rows; ++row) {
        for (int col = 0; col < columns; ++col) {
            // The prediction is the value two columns to the left. The first two columns take the
            // value two rows up, and the first two rows of those start from 512.
            const int difference = at(row, col) - (col > 1   ? at(row, col - 2)
                                                   : row > 1 ? at(row - 2, col)
                                                             : 512);
            // The length is the number of bits in the absolute difference; zero is handled apart
            // because __builtin_clz is undefined for it. Negative values are stored less one, so
            // their top bit is 0: 5 is sent as 0011 101 and -5 as 0011 010.
            const int length = difference ? 32 - __builtin_clz(uint32_t(abs(difference))) : 0;
            bits.put(uint32_t(length << length | ((difference - (difference < 0)) & ((1 << length) - 1))),
                     4 + length);
        }
    }
    return finish(bits, 1);
}

std::string planeData()
{
    std::string head = std::string(8, '\0') + lengthCodes(), planes;
    for (int c = 0; c < 3; ++c) {
        const std::string coded = plane(height, width, [c](int row, int col) { return level(row, col, c); });
        // The size written is the one before padding, while the next plane starts at a multiple of
        // 16 bytes: after 35 bytes come 13 zeros.
        head += le32(uint32_t(coded.size()));
        planes += coded + std::string(-coded.size() & 15, '\0');
    }
    return head + planes;
}

std::string block(char kind, const std::string& name, const std::string& data)
{
    // Places are counted from the start of the block. The five fields take 20 bytes, so the name
    // is at 20, and the zeros up to 64 end it. A name must therefore stay shorter than 44
    // characters.
    const uint32_t dataPlace = 64;
    std::string head = "CMb" + std::string(1, kind) + le32(0) + le32(uint32_t(dataPlace + data.size())) +
                       le32(20) + le32(dataPlace) + name;
    head.resize(dataPlace);
    return head + data;
}

// The numbers follow 12 bytes of fields and 12 for each dimension, hence 76 + 12 * n from the
// block's start, which is 100 for a 3 x 3 matrix. The type tells only the size of a number: int,
// uint32_t and float are all written as 3. The product of the sizes must equal the count of
// numbers, which is not checked here.
template <class Number>
std::string matrix(const std::string& name, const std::vector<Number>& numbers,
                   std::vector<uint32_t> sizes = {})
{
    if (sizes.empty())
        sizes = {uint32_t(numbers.size())};
    std::string data = le32(sizeof(Number) == 2 ? 6 : 3) + le32(uint32_t(sizes.size())) +
                       le32(uint32_t(76 + 12 * sizes.size()));
    for (const uint32_t size : sizes)
        data += le32(size) + std::string(8, '\0');
    return block('M', name,
                 data.append(reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(Number)));
}

std::string parameter(const std::string& blockName, const std::string& name, const std::string& value)
{
    // One pair in each block. The text starts at 80, after the block's 64 bytes and these four
    // fields, and the two places that follow count from there.
    return block('P', blockName,
                 le32(1) + le32(80) + le32(0) + le32(uint32_t(name.size() + 1)) + name + '\0' + value + '\0');
}

// Of a sensor that sees in sRGB.
std::string calibration()
{
    std::vector<float> toXyz;
    for (const auto& row : rgb_to_xyz)
        toXyz.insert(toXyz.end(), row, row + 3);
    // Sunlight, which the properties name as the white balance, is in the second block of that
    // name, so a search has to go on past the first. The three dark shields lie within the border,
    // where every level is 200. The bad pixel at row 22 and column 81 is the hot one of level() at
    // 20 and 80, moved by the 2 and 1 of KeepImageArea.
    return parameter("WhiteBalanceIlluminants", "Shade", "None") +
           parameter("WhiteBalanceIlluminants", "Sunlight", "Sun") + matrix("Sun", toXyz, {3, 3}) +
           matrix<int>("DarkShieldColRange", {1, 3, width - 3, width - 1}) +
           matrix<int>("DarkShieldTop", {0, 0, width - 1, 3}) +
           matrix<int>("DarkShieldBottom", {0, height - 4, width - 1, height - 1}) +
           matrix("PostPolyMatrix", std::vector<float>(27), {3, 3, 3}) +
           matrix<uint16_t>("SaturationLevel", {30000, 30000, 30000}) +
           matrix<int>("KeepImageArea", {1, 2, 0, 0}) +
           matrix<int>("ActiveImageArea", {8, 10, width - 8, height - 6}) +
           matrix<float>("ChromaDQ", {30, 30, 30}) + matrix<float>("ColorDQCamRGB", {2, 2, 2}) +
           matrix("SpatialGain", std::vector<float>(18, 10), {2, 3, 3}) +
           matrix<uint32_t>("BadPixels", {22 << 20 | 81 << 8 | 0x5A});
}

std::string scrambled(std::string store)
{
    // The seed is stored in the head, and as the bytes are combined by exclusive or, the same
    // steps scramble and restore. The shifts work out state * 256 / 244944 without a division: the
    // first state is 171194, which gives 178. The products need 64 bits.
    uint32_t state = 12345;
    const std::string head = le32(2) + std::string(12, '\0') + le32(state);
    for (char& byte : store) {
        state = (state * 1597 + 51749) % 244944;
        const int64_t part = int64_t(state) * 301593171 >> 24;
        byte ^= char((((int64_t(state) * 256 - part) >> 1) + part) >> 17);
    }
    return head + store;
}

std::string compressed(std::string store)
{
    // The store is cut into rows of 12 bytes, each read as eight 12-bit numbers, and is filled up
    // first so that the last read stays inside it. There is always some filling, even if the size
    // is a multiple of 12.
    const int rows = int(store.size() / 12 + 1);
    store.resize(size_t(rows) * 12);
    return le32(4) + std::string(8, '\0') + le32(8) + le32(uint32_t(rows)) + lengthCodes() + le32(0) +
           plane(rows, 8, [&](int row, int col) {
               // Two numbers share three bytes: AB CD EF gives ABC for the even column, from the
               // first two bytes, and DEF for the odd one, from the last two.
               const int place = (8 * row + col) * 3 / 2;
               return (uint8_t(store[place]) << 8 | uint8_t(store[place + 1])) >> (col & 1 ? 0 : 4) & 0xFFF;
           });
}

std::string properties(const std::vector<std::string>& namesAndValues)
{
    std::string head = le32(uint32_t(namesAndValues.size() / 2)) + std::string(12, '\0'), text;
    for (const std::string& word : namesAndValues) {
        // Places count characters of two bytes, not bytes, and have to be taken before the word is
        // added. Names and values alternate, so the list must have an even length.
        head += le32(uint32_t(text.size() / 2));
        for (const char letter : word + '\0')
            text += le16(letter);
    }
    return head + text;
}

std::string x3f(uint32_t format, const std::string& camf, const std::string& model = "SD10",
                const std::string& preview = {})
{
    const std::string data = format == 30 ? planeData() : indexedData(format == 5, model == "SD10");
    std::vector<std::pair<const char*, std::string>> sections = {
        {"CAMF", camf},
        {"PROP", properties({"CAMMANUF", "SIGMA", "CAMMODEL", "SIGMA " + model, "WB_DESC", "Sunlight"})},
        {"IMAG", le32(3) + le32(format) + le32(width) + le32(height) + le32(0) + data}};
    if (!preview.empty())
        sections.emplace_back("IMA2", le32(2) + preview);
    std::string file = "FOVb" + std::string(32, '\0') + le32(90),
                directory = "SECd" + le32(0) + le32(uint32_t(sections.size()));
    // The entry for a section must be made before the section is appended, while the file's size
    // is still its place. The directory comes after all sections, and the last four bytes of the
    // file tell where it starts.
    for (const auto& [type, content] : sections) {
        directory += le32(uint32_t(file.size())) + le32(uint32_t(8 + content.size())) + type;
        file += "SECx" + le32(0) + content;
    }
    return file + directory + le32(uint32_t(file.size()));
}

// A failed assertion leaves only this function, so a test that must stop as well wraps the call in
// ASSERT_NO_FATAL_FAILURE.
void decode(RawBench& bench)
{
    ASSERT_TRUE(identifyX3f(bench.stream, *bench.raw));
    ASSERT_STREQ(bench.decode(), nullptr);
}

TEST(RawFoveon, EveryCodingGivesThePixelsBack)
{
    for (const std::string& file : {x3f(5, ""), x3f(6, ""), x3f(6, "", "SD14"), x3f(30, "")}) {
        RawBench bench(file);
        ASSERT_NO_FATAL_FAILURE(decode(bench));
        for (int i = 0; i < 3 * width * height; ++i)
            ASSERT_EQ(bench.raw->image[i / 3][i % 3], level(i / 3 / width, i / 3 % width, i % 3)) << i;
    }
}

TEST(RawFoveon, TheCalibrationIsApplied)
{
    for (const std::string& camf : {scrambled(calibration()), compressed(calibration())}) {
        RawBench bench(x3f(6, camf));
        ASSERT_NO_FATAL_FAILURE(decode(bench));
        RAW& raw = *bench.raw;
        raw.foveon_interpolate();
        ASSERT_EQ(raw.data_errors, 0u);
        ASSERT_EQ(raw.width, width - 16);
        ASSERT_EQ(raw.height, height - 16);

        // Less the stray light, times the gain, and a little more saturated.
        const double lit = (width - 2.0 * border) * (height - 2 * border) / (width * height);
        double levels[3];
        for (int c = 0; c < 3; ++c)
            levels[c] = 10 * (colour[c] - (black + lit * colour[c]) / 100);
        for (int c = 0; c < 3; ++c)
            for (const int col : {60, 72})  // the second is the hot pixel
                EXPECT_NEAR(raw.image_row(12)[col][c],
                            (33 * levels[c] - levels[0] - levels[1] - levels[2]) / 30, 12);
        double colourNoise = 0;  // 50 and more before
        for (int col = 120; col < 140; ++col) {
            const RawPixel &noisy = raw.image_row(12)[col], &clean = raw.image_row(12)[60];
            colourNoise += abs(noisy[1] - noisy[2] - clean[1] + clean[2]) / 20.0;
        }
        EXPECT_LT(colourNoise, 15);
    }
}

// The levels of a pixel before the added saturation. Of two blocks with a name the first counts.
std::array<double, 3> levelsWith(const std::string& blocks, int col = 60)
{
    RawBench bench(x3f(5, scrambled(blocks + calibration())));
    decode(bench);
    bench.raw->foveon_interpolate();
    const RawPixel pixel = bench.raw->image_row(12)[col];
    const double sum = pixel[0] + pixel[1] + pixel[2];
    // Adding saturation leaves the sum of the three colours as it was, so the sum of the result is
    // enough to undo it.
    return {(30 * pixel[0] + sum) / 33, (30 * pixel[1] + sum) / 33, (30 * pixel[2] + sum) / 33};
}

TEST(RawFoveon, EachPartOfTheCalibrationHasItsEffect)
{
    const auto included = [](const std::string& name, const std::vector<float>& numbers) {
        return parameter("IncludeBlocks", name, "") + matrix(name, numbers);
    };
    const std::array<double, 3> plain = levelsWith("");
    std::vector<float> polynomial(27), gradients(12, black);
    // The index is that of [1][1][2] in the 3 x 3 x 3 matrix. The gain of 10 comes later, so 5 * 4
    // becomes the 200 expected below.
    polynomial[9 + 3 + 2] = 5;  // green gains 5 times green x blue >> 14, which is 4
    EXPECT_NEAR(levelsWith(matrix("PostPolyMatrix", polynomial))[1], plain[1] + 200, 8);
    EXPECT_NEAR(levelsWith(included("SunlightRGBNeutral", {2, 2, 1.6f}))[2] / plain[2], 0.97 / 0.8, 0.01);

    for (size_t i = 0; i < gradients.size(); i += 2)
        gradients[i] = 88;  // half a level for each column
    const std::string drift = included("DarkDrift", gradients);
    // The columns are 40 apart, which makes 20 levels of drift, and 200 after the gain.
    EXPECT_NEAR(levelsWith(drift, 40)[1] - levelsWith(drift, 80)[1], 200, 25);

    // All three colours are above 1500 here, so the pixel counts as saturated and loses its
    // colour: blue rises to the level of red.
    const std::array<double, 3> faded = levelsWith(matrix<int>("SaturationLevel", {1500, 1500, 1500}));
    EXPECT_NEAR(faded[2], plain[0], 8);
}

TEST(RawFoveon, Loads)
{
    const RawLoad whole(x3f(6, scrambled(calibration())));
    ASSERT_TRUE(whole.isWhole()) << whole.info.ErrorText;
    // The file's head asks for a turn of 90 degrees, so width and height change places.
    EXPECT_EQ(whole.picture.Width, height - 16);
    EXPECT_EQ(whole.info.Height, width - 16);
    const Colour seen = colourAt(whole.picture, 16, 60);
    EXPECT_TRUE(seen[0] > seen[1] && seen[1] > seen[2] && seen[2] > 100);
    EXPECT_TRUE(RawLoad(x3f(30, "")).isWhole());

    // The size after development has to be known from the calibration alone, before any sensor
    // data is decoded.
    RawBench undecoded(x3f(6, compressed(calibration())));
    ASSERT_TRUE(identifyX3f(undecoded.stream, *undecoded.raw));
    EXPECT_EQ(undecoded.raw->developed_size().width, width - 16);

    // The first 1000 bytes end inside the head of the KeepImageArea block, so that block and all
    // after it are lost. The picture must still load, but be reported as damaged.
    const RawLoad uncalibrated(x3f(6, scrambled(calibration().substr(0, 1000))));
    EXPECT_EQ(uncalibrated.result, tvkOk);
    EXPECT_FALSE(uncalibrated.isWhole());
    EXPECT_STREQ(RawLoad(x3f(35, "")).info.ErrorText, "This kind of sensor data is not supported");
}

TEST(RawFoveon, PreviewsThatAreNoJpeg)
{
    // Two rows of four pixels. Each coded row fills three words, so a fourth follows.
    const std::string rows[] = {bytes({200, 10, 20, 190, 30, 20, 0, 255, 1, 1, 2, 3}), std::string(12, 99)};
    const std::string size = le32(4) + le32(2);
    // A stored row takes 14 bytes, 12 of pixels and 2 to be skipped.
    const std::string stored = le32(3) + size + le32(14) + rows[0] + "xx" + rows[1] + "xx";
    std::string coded = le32(11) + size + le32(0);
    for (uint32_t symbol = 0; symbol < 256; ++symbol)
        coded += le32(8 << 27 | symbol);
    for (const std::string& row : rows) {
        // Each byte is the difference from the same colour of the pixel before, modulo 256, and
        // its code is the byte itself: 190 after 200 is sent as 246. Every row starts again from
        // 0.
        for (size_t i = 0; i < row.size(); ++i)
            coded += char(row[i] - (i < 3 ? 0 : row[i - 3]));
        coded += "xxxx";
    }
    const auto thumbnailOf = [](const std::string& preview) {
        return std::make_unique<RawLoad>(x3f(6, scrambled(calibration()), "SD10", preview),
                                         [](TVK_LOAD_PARAMS& params) {
                                             params.Flags |= tvkLoadReduced;
                                             params.UseEmbeddedThumbnail = 1;
                                         });
    };
    for (const std::string& preview : {stored, coded}) {
        const auto whole = thumbnailOf(preview);
        ASSERT_TRUE(whole->info.PictureFlags & tvkPicturePreview);
        // The camera was turned clockwise.
        EXPECT_EQ(colourAt(whole->picture, 1, 1), (Colour{190, 30, 20, 255}));
        EXPECT_EQ(colourAt(whole->picture, 1, 3), (Colour{1, 2, 3, 255}));
        EXPECT_EQ(colourAt(whole->picture, 0, 3), (Colour{99, 99, 99, 255}));
        // A preview that is cut short, or that claims 60000 x 60000 pixels, must not make the load
        // itself fail or count as damaged.
        EXPECT_TRUE(thumbnailOf(preview.substr(0, preview.size() - 8))->isWhole());
    }
    EXPECT_TRUE(thumbnailOf(le32(11) + le32(60000) + le32(60000) + coded.substr(12))->isWhole());
    EXPECT_TRUE(RawLoad(x3f(6, scrambled(calibration()), "SD10", coded)).isWhole());
}

TEST(RawFoveon, ChangedFiles)
{
    const std::string files[] = {x3f(5, scrambled(calibration())), x3f(6, compressed(calibration())),
                                 x3f(30, "")};
    // The generator keeps its default seed, so each run makes the same changes and a failing n can
    // be repeated.
    std::mt19937 random;
    for (int n = 0; n < 80; ++n) {
        std::string changed = files[n % 4 % 3];
        // The changes start after the four letters of the signature, or the file would not be
        // recognised. The third file has no calibration, so 300 bytes already cover everything up
        // to its coded planes.
        for (int i = 0; i < 3; ++i)
            changed[4 + random() % (n % 4 == 2 ? 300 : 2200)] = char(random());
        // The last 52 bytes are the directory, 12 bytes and 12 for each of three sections, and the
        // four that tell its place.
        if (n % 10 == 0)
            changed[changed.size() - 1 - random() % 52] = char(random());
        const RawLoad load(changed, [](TVK_LOAD_PARAMS& params) { params.Flags &= ~tvkLoadDamaged; });
        EXPECT_TRUE(load.result == tvkOk || load.result == tvkCorrupt || load.result == tvkNoMemory) << n;
    }
}

TEST(RawFoveon, RealHeaders)
{
    SKIP_WITHOUT_SAMPLES();
    RawBench older(rawSample("cut/sigma-sd10.x3f")), newer(rawSample("cut/sigma-dp2.x3f"));
    ASSERT_TRUE(identifyX3f(older.stream, *older.raw) && identifyX3f(newer.stream, *newer.raw));
    const RAW& raw = *older.raw;
    EXPECT_EQ(raw.make + "/" + raw.model + "/" + raw.model2, "SIGMA/SD10/Sunlight");
    EXPECT_EQ(
        std::tuple(raw.width, raw.height, raw.orientation, raw.timestamp, raw.iso_speed, raw.focal_length),
        std::tuple(2304, 1531, 6, 978309395, 100, 30));
    EXPECT_TRUE(raw.raw_decoder == &RAW::foveon_sd_load_raw);
    EXPECT_EQ(std::pair(raw.preview_width, raw.preview_height), std::pair(567, 378));
    EXPECT_TRUE(newer.raw->raw_decoder == &RAW::foveon_dp_load_raw);
    // FF D8 is how a JPEG starts, which shows that the offset found for the preview is right.
    EXPECT_EQ(newer.file.substr(size_t(newer.raw->preview_offset), 2), "\xFF\xD8");
}

}  // namespace
