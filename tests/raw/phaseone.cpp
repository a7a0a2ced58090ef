// The calibration in Phase One files corrects the cells as LibRaw does.
#include <libraw/libraw.h>

#include "tests/raw/made.h"
#include "tests/raw/support.h"
#include "tests/support/bytes.h"

namespace {

// Builds small Phase One files in memory, corrects their cells with our code and compares them
// with LibRaw's, then damages such a file and checks that the loader notices. The small helpers
// turn numbers into the data of a Record, and backFile puts the records into a calibration block
// behind the header and the cells. As that block comes last, the second test can damage it from
// the end and leave the cells whole.
const int width = 96, height = 64;

struct Record {
    uint32_t tag;
    std::string data;
};

// The floats are copied as they lie in memory, so the host has to be little-endian like the le16
// and le32 fields around them.
std::string floats(const std::vector<float>& values)
{
    return std::string(reinterpret_cast<const char*>(values.data()), 4 * values.size());
}

template <class Value>
std::string series(int count, const Value& valueAt)
{
    std::string result;
    for (int i = 0; i < count; ++i)
        result += valueAt(i);
    return result;
}

// The block starts with 20 bytes, whose word at byte 8 gives 12, the place of the record count.
// Then come 12 bytes for each record, and the data. Places count from the start of the block: with
// two records the first data lies at 20 + 24 = 44.
std::string backFile(const std::vector<Record>& records)
{
    std::string block = bytes("II\0\0\0\0\0\0") + le32(12) + le32(uint32_t(records.size())) + le32(0), data;
    for (const Record& record : records) {
        block += le32(record.tag) + le32(uint32_t(record.data.size())) +
                 le32(uint32_t(20 + 12 * records.size() + data.size()));
        data += record.data;
    }
    block += data;
    const Sensor sensor = photograph(width, height);
    const std::string cells = series(width * height, [&](int i) { return le16(8 * sensor.values[i]); });

    // Header and table take 24 + 11 * 16 = 200 bytes. With more than 14 fields they would pass
    // 256, and the resize below would cut the table. 0x41A00000 holds the bits of the float 20.
    const uint32_t dataPlace = 256, twentyDegrees = 0x41A00000;
    const std::pair<uint32_t, uint32_t> fields[] = {{0x108, width},
                                                    {0x109, height},
                                                    {0x10C, width},
                                                    {0x10D, height},
                                                    {0x10E, 0},
                                                    {0x10F, dataPlace},
                                                    {0x110, dataPlace + cells.size()},
                                                    {0x210, twentyDegrees},
                                                    {0x21A, 500},
                                                    {0x222, 40},
                                                    {0x224, 30}};
    std::string file = "IIII\1waR" + le32(16) + le32(0) + le32(std::size(fields)) + le32(0);
    for (const auto& [tag, value] : fields)
        file += le32(tag) + le32(4) + le32(tag == 0x110 ? uint32_t(block.size()) : 4) + le32(value);
    file.resize(dataPlace);
    return file + cells + block;
}

std::string defect(int col, int row, int kind)
{
    return le16(col) + le16(row) + le16(kind) + le16(0);
}

// 7 x 6 nodes.
const std::string grid = le16(4) + le16(2) + le16(100) + le16(70) + le16(16) + le16(12) + le32(0);

// 100 / 16 and 70 / 12, rounded up, give the 7 x 6 nodes, so each plane needs 42 values.
std::string gridGains(int planes)
{
    return grid + series(42 * planes, [](int i) { return le16(28000 + i * 7919 % 9000); });
}

// Both of its tables have 2 bands of 3 levels, and all but the first band are the same.
std::string rowGains(int key, float gain)
{
    const std::string gains = floats({gain, 2 * gain, -gain, 1, 3, 2, 1, 3, 2, 1, 3, 2});
    return le32(0) + le32(3) + le32(3) + le32(2) + le32(2) + std::string(16, '\0') + le16(key) + gains +
           series(12, [](int i) { return le16(1000 + i % 3 * 3000); });
}

const Record factors = {0x41E, series(19, [](int i) { return floats({i * 0.01f - 0.08f}); })};
const Record levels = {
    0x41F, series(64, [](int i) { return le32(uint32_t((i % 16 + 1) * (2500 + i / 16 * 20) + i % 3 * 9)); })};
const Record gains = {
    0x431, series(35, [](int i) { return le32(uint32_t(i < 7 ? 4000 * (i + 1) : 9800 + 15 * i)); })};

TEST(RawPhaseOne, Corrections)
{
    // Column 96 and row 64 lie just outside the cells, so those defects must be passed over. In
    // the last block the keys 490 and 510 are equally far from the 500 in field 0x21A, and the
    // choice between their gains must fall as in LibRaw.
    const std::vector<Record> blocks[] = {
        {{0x400, defect(10, 10, 129) + defect(11, 10, 129) + defect(11, 11, 129) + defect(0, 0, 129) +
                     defect(20, 0, 131) + defect(31, 0, 137) + defect(width, 5, 129) +
                     defect(5, height, 129) + defect(7, 7, 1)}},
        {{0x401, grid + series(42, [](int i) { return floats({0.9f + i % 5 * 0.07f}); })}},
        {{0x410, gridGains(1)}, {0x416, gridGains(1)}, {0x999, "none"}},
        {{0x40B, gridGains(2)}},
        {{0x419, le32(0) + floats({0, 30, 0, 0.02f, 0, 1e-6f, 0.001f, 25})}},
        {{0x41A, floats({-20, 0.05f, 1e-6f, -1e-11f})}},
        {factors, factors, gains},
        {gains, levels, factors},
        {levels, levels, factors},
        {{0x412, rowGains(100, 9)}, {0x412, rowGains(490, 2)}, {0x412, rowGains(510, 5)}},
    };
    for (const std::vector<Record>& records : blocks) {
        SCOPED_TRACE(&records - blocks);
        RawBench bench(backFile(records));
        ASSERT_TRUE(bench.identify());
        ASSERT_STREQ(bench.decode(), nullptr);
        RAW& raw = *bench.raw;
        const std::vector<uint16_t> before(raw.raw_image, raw.raw_row(height));
        (raw.*raw.sensor_correction)();
        // Without this, a correction that neither side carried out would pass as equal.
        EXPECT_FALSE(std::equal(before.begin(), before.end(), raw.raw_image));

        const bool isOfDefects = &records == blocks;
        if (isOfDefects && LIBRAW_COMPILE_CHECK_VERSION_NOTLESS(0, 21))
            continue;  // it fills them otherwise since then
        const auto library = std::make_unique<LibRaw>();
        ASSERT_EQ(library->open_buffer(const_cast<char*>(bench.file.data()), bench.file.size()), 0);
        ASSERT_EQ(library->unpack(), 0);
        ASSERT_EQ(library->raw2image(), 0);
        int largest = 0;
        for (int i = 0; i < width * height; ++i) {
            // raw2image puts each cell into one of four channels and leaves the others 0, so the
            // largest is the cell.
            const uint16_t* const theirs = library->imgdata.image[i];
            largest = std::max(largest, abs(raw.raw_image[i] - *std::max_element(theirs, theirs + 4)));
        }
        EXPECT_LE(largest, 1);
    }
}

TEST(RawPhaseOne, ADamagedCalibrationIsTold)
{
    // These records make a block of 56 + 550 = 606 bytes, so cuts of up to 593 bytes and changes
    // up to 586 bytes from the end stay inside it.
    const std::string file = backFile({levels, {0x412, rowGains(500, 2)}, {0x40B, gridGains(2)}});
    EXPECT_TRUE(RawLoad(file).isWhole());
    for (size_t missing = 1; missing < 600; missing += 37)
        EXPECT_FALSE(RawLoad(file.substr(0, file.size() - missing)).isWhole()) << missing;
    for (size_t back = 1; back < 590; back += 9) {
        std::string changed = file;
        changed[file.size() - back] = back & 1 ? '\xFF' : '\0';
        // A changed byte may still make a valid number, so both results are right.
        const short result = RawLoad(changed).result;
        EXPECT_TRUE(result == tvkOk || result == tvkCorrupt) << back;
    }
}

}  // namespace
