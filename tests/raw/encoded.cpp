// Sound data for the decoders of which there is no whole real file: small encoders pack a picture, and both
// we and LibRaw must give it back.
#include <libraw/libraw_version.h>

#include <cmath>
#include <utility>

#include "libtvk/core/io/bitwriter.h"
#include "libtvk/raw/decoders/shared/ljpeg.h"
#include "libtvk/raw/decoders/table.h"
#include "tests/raw/made.h"
#include "tests/raw/support.h"
#include "tests/support/bytes.h"
#include "tests/support/samples.h"

namespace {

// Codes for the lengths of differences: how many of each length from 1 bit on, and what they stand for.
class Encoder {
public:
    // Hands out codes in rising order and doubles the next one at each new length, as JPEG tables
    // do. The counts must add up to the number of symbols. For jpegEncoder, 5 and 6 get 00 and 01,
    // 4 and 7 get 100 and 101, and 3 gets 1100. The definition collects 16 counts and the symbols,
    // as a table segment holds them.
    Encoder(const std::vector<int>& counts, const std::vector<int>& symbols) : definition(16, '\0')
    {
        uint32_t code = 0;
        for (size_t length = 1, next = 0; length <= counts.size(); ++length, code *= 2) {
            definition[length - 1] = char(counts[length - 1]);
            for (int n = 0; n < counts[length - 1]; ++n)
                codes[symbols[next++]] = {code++, int(length)};
        }
        definition.append(symbols.begin(), symbols.end());
    }

    // Writes the code for the length, then that many bits of the difference. Negative ones are
    // lowered by 1 first: -5 has length 3 and the bits of -6, 010. A run of zeros goes into the
    // upper four bits of the symbol, as in DCT blocks. A symbol without a code throws.
    void put(int difference, int zerosBefore = 0)
    {
        const int length = difference ? 32 - __builtin_clz(uint32_t(abs(difference))) : 0;
        const auto [code, codeLength] = codes.at(zerosBefore << 4 | length);
        m_bits->put(code, codeLength);
        // Length 16 stands for a difference of 32768 alone, so no bits follow it.
        if (length < 16)
            m_bits->put(uint32_t(difference < 0 ? difference - 1 : difference) & ((1u << length) - 1),
                        length);
    }
    void putBits(int bits, int count) { m_bits->put(uint32_t(bits), count); }
    // Fills up the last byte and gives out what was written. A JPEG needs a zero after each 255,
    // which would otherwise look like a marker. A new bit writer is then set up, so the same codes
    // can serve for the next stretch of data.
    Bytes finish(bool stuffed)
    {
        m_bits->finish();
        Bytes bytes;
        for (size_t i = 0; i < m_bits->bytes().size(); ++i) {
            bytes += char(m_bits->bytes().data()[i]);
            bytes.append(stuffed && bytes.back() == '\xFF', '\0');
        }
        m_bits.emplace();
        return bytes;
    }

    Bytes definition;
    // From the symbol to its code and the length of that code in bits.
    std::map<int, std::pair<uint32_t, int>> codes;

private:
    std::optional<BitWriter> m_bits{std::in_place};
};

// With codes too long for the decoder's quick table.
Encoder jpegEncoder()
{
    return {{0, 2, 2, 2, 2, 1, 1, 1, 1, 1, 1, 1, 1, 1},
            {5, 6, 4, 7, 3, 8, 2, 1, 0, 10, 11, 12, 13, 14, 9, 15, 16}};
}

// The stored length counts its own two bytes but not the marker.
Bytes segment(int marker, const Bytes& content)
{
    return be16(0xFF00 | marker) + be16(int(content.size()) + 2) + content;
}

Bytes jpegHeader(const jhead& frame, const Bytes& tables)
{
    // In small raw files the components of the frame count each brightness sample of a group. The
    // header names just three and states the others as sampling factors: 0x21 for one extra
    // sample, 0x22 for three.
    const int components = frame.components - frame.sraw_extra;
    Bytes head = char(frame.bits) + be16(frame.rows) + be16(frame.columns) + char(components),
          scan(1, char(components));
    for (int c = 0; c < components; ++c) {
        head += {char(c), char(c == 0 && frame.sraw_extra ? 0x21 + frame.sraw_extra / 2 : 0x11), 0};
        scan += {char(c), 0};
    }
    return be16(0xFFD8) + tables + segment(frame.process, head) +
           (frame.restart ? segment(0xDD, be16(frame.restart)) : "") +
           segment(0xDA, scan + Bytes{char(frame.predictor), 0, 0});
}

jhead frameOf(int rows, int columns, int components, int predictor = 1, int bits = 16)
{
    jhead frame;
    frame.process = jhead::losslessProcess;
    frame.bits = bits;
    frame.rows = rows;
    frame.columns = columns;
    frame.components = components;
    frame.predictor = predictor;
    return frame;
}

// Packs a picture as a lossless JPEG whose samples the callback gives by row and by index within
// the row, with the components side by side. The callback is also asked for neighbours already
// coded, so it must give the same answer each time.
Bytes losslessJpeg(const jhead& frame, const std::function<int(int row, int index)>& sample)
{
    Encoder encoder = jpegEncoder();
    Bytes bytes = jpegHeader(frame, segment(0xC4, '\0' + encoder.definition));
    // A group of a small raw file spans two columns, and two rows as well if it has three extra
    // samples.
    const int step = frame.components, extra = frame.sraw_extra,
              samples = frame.lineSamples() / (extra ? 2 : 1);
    for (int row = 0; row < frame.rows / (extra == 3 ? 2 : 1); ++row) {
        // The restart interval counts columns, so it should be a multiple of the row length. With
        // 5 * columns each fifth row starts afresh.
        const bool restarts = row == 0 || (frame.restart && row * frame.columns % frame.restart == 0);
        if (restarts && row > 0)
            bytes += encoder.finish(true) + be16(0xFFD0);
        for (int i = 0; i < samples; ++i) {
            int expected;
            // Further brightness samples follow the one before them. The first of a group follows
            // the last of the group before, which lies three back because two colour samples stand
            // in between.
            if (extra && i > 0 && i % step <= extra) {
                expected = sample(row, i % step ? i - 1 : i - 3);
            } else if (i < step) {
                // The first sample of each component has no left neighbour. It takes the one
                // above, or half the range at a start.
                expected = restarts ? 1 << (frame.bits - 1) : sample(row - 1, i);
            } else {
                // Left, above, and above left. The list below is in the order of predictors 1 to
                // 7, and the first row can use just the left one. A row after a restart has to do
                // the same, so restarts go together with predictor 1 here.
                const int a = sample(row, i - step), b = row ? sample(row - 1, i) : 0,
                          c = row ? sample(row - 1, i - step) : 0;
                const int guesses[] = {a,           b, c, a + b - c, a + ((b - c) >> 1), b + ((a - c) >> 1),
                                       (a + b) >> 1};
                expected = guesses[row ? frame.predictor - 1 : 0];
            }
            // Differences wrap around at 16 bits: 40000 becomes -25536, and the decoder gets the
            // same sample by wrapping as well.
            encoder.put(int16_t(sample(row, i) - expected));
        }
    }
    return bytes + encoder.finish(true) + be16(0xFFD9);
}

// Predicts each cell from the one two columns to the left, which has the same filter colour. The
// first two cells of a row take the cell two rows up, and in the first two rows the four starting
// values, ordered by row and then column.
Bytes pairRows(Encoder& encoder, const Sensor& sensor, const std::array<int, 4>& starts)
{
    for (int row = 0; row < sensor.height; ++row)
        for (int col = 0; col < sensor.width; ++col)
            encoder.put(sensor.at(row, col) - (col > 1   ? sensor.at(row, col - 2)
                                               : row > 1 ? sensor.at(row - 2, col)
                                                         : starts[2 * row + col]));
    return encoder.finish(false);
}

// A part of a real picture, where there are samples.
Sensor mosaic(int width, int height, int bits)
{
    Sensor sensor = photograph(width, height);
    if (!getenv("RAVINEX_SAMPLES"))
        return sensor;
    // The source has 14 bits, so a 12-bit mosaic drops the lowest 2. Columns repeat after 1400,
    // for sensors wider than that.
    RawBench real(rawSample("canon-550d-packed.dng"));
    EXPECT_TRUE(real.identify() && !real.decode());
    for (size_t i = 0; i < sensor.values.size(); ++i)
        sensor.values[i] =
            real.raw->raw(unsigned(500 + i / width), unsigned(300 + i % width % 1400)) >> (14 - bits);
    return sensor;
}

// Checks that the file is given to the named decoder, that it decodes without errors to the
// expected cells, and that LibRaw gets the same. A null sensor leaves just the comparison with
// LibRaw. At last the file loses 8 bytes, and must then not pass as whole.
void expectBack(const Bytes& file, const char* decoder, const Sensor* sensor, bool asLibRaw = true,
                int columnsLeftOut = 0)
{
    RawBench bench(file);
    ASSERT_TRUE(bench.identify());
    ASSERT_TRUE(bench.raw->raw_decoder && bench.raw->raw_decoder == decoderNamed(decoder));
    std::fill_n(bench.raw->small_raw_mul, 4, 1024);
    ASSERT_STREQ(bench.decode(), nullptr);
    EXPECT_EQ(bench.raw->data_errors, 0u);
    const uint16_t* const cells = bench.raw->raw_image;
    EXPECT_TRUE(!sensor || std::equal(sensor->values.begin(), sensor->values.end(), cells));
    EXPECT_EQ(asLibRaw ? differenceFromLibRaw(bench, 0, columnsLeftOut) : "", "");
    EXPECT_FALSE(RawLoad(file.substr(0, file.size() - 8)).isWhole());
}

Bytes nikonFile(const Page& page, const Bytes& note, const Bytes& data)
{
    TiffFile tiff(true);
    // The place of the data is fixed beforehand, so that the directory can state it. Directory and
    // note must fit into 1000 bytes, as the resize below would cut them.
    const uint32_t photo = tiff.addDirectory({{37500, note, Undefined}}), dataPlace = 1000;
    Bytes file = tiff.with(fieldsOf(page, {{TiffMake, "NIKON CORPORATION"},
                                           {272, "NIKON D300"},
                                           {TiffStripOffsets, Long, {dataPlace}},
                                           {TiffStripByteCounts, Long, {uint32_t(data.size())}},
                                           {34665, Long, {photo}}}));
    file.resize(dataPlace);
    return file + data;
}

const uint32_t mosaicKind = 32803;

TEST(RawEncoded, Nikon)
{
    struct {
        int bits;
        Encoder encoder;
    } codings[] = {{12, {{0, 1, 4, 2, 3, 1, 2}, {5, 4, 6, 3, 7, 2, 8, 1, 9, 0, 10, 11, 12}}},
                   {14, {{0, 1, 4, 2, 2, 3, 1, 2}, {7, 6, 8, 5, 9, 4, 10, 3, 11, 12, 2, 0, 1, 13, 14}}}};
    for (auto& coding : codings) {
        const Sensor sensor = mosaic(320, 96, coding.bits);
        // The version, the four starting values that pairRows is given below, and a curve without
        // points.
        const Bytes table = "F0" + be16(500) + be16(510) + be16(520) + be16(530) + be16(0);
        const Bytes note = Bytes("Nikon\0\2\x10\0\0", 10) + TiffFile(true).with({{0x96, table, Undefined}});
        const Bytes data = pairRows(coding.encoder, sensor, {500, 510, 520, 530});
        expectBack(nikonFile({320, 96, uint32_t(coding.bits), 1, mosaicKind, 34713}, note, data),
                   "nikon_load_raw", &sensor);
    }
}

// Its curve is not that of the earlier lossy files, which we would read in its place.
TEST(RawEncoded, LaterLossyNikonIsLeftToLibRaw)
{
    for (const std::string version : {"D ", "D@"}) {
        const Bytes note = Bytes("Nikon\0\2\x10\0\0", 10) +
                           TiffFile(true).with({{0x96, version + Bytes(600, 1), Undefined}});
        RawBench bench(nikonFile({320, 96, 14, 1, mosaicKind, 34713}, note, randomBytes(20000)));
        ASSERT_TRUE(bench.identify());
        // No decoder of our own means that the file is left to LibRaw, which must happen for the
        // second version alone.
        EXPECT_EQ(bench.raw->raw_decoder == nullptr, version == "D@");
    }
}

// A real header with its codes, for fewer rows.
TEST(RawEncoded, Pentax)
{
    SKIP_WITHOUT_SAMPLES();
    Bytes header = rawSample("cut/pentax-k3ii.pef");
    // The eight bytes are the start of the little-endian entry for the height: tag 0x0101, type
    // long, one value. The value behind them becomes 64.
    header.replace(header.find(Bytes("\1\1\4\0\1\0\0\0", 8)) + 8, 2, Bytes{64, 0});
    RawBench described(header);
    ASSERT_TRUE(described.identify());
    // Cut where the header says that the data begin, so that the packed rows can be appended.
    header.resize(size_t(described.raw->data_offset));
    Encoder encoder({0, 2, 3, 1, 1, 1, 1, 1, 1, 1, 1, 2}, {8, 9, 7, 5, 6, 4, 3, 2, 1, 0, 10, 11, 12, 13, 14});
    const Sensor sensor = mosaic(described.raw->raw_width, 64, 14);
    expectBack(header + pairRows(encoder, sensor, {}), "pentax_load_raw", &sensor);
}

// The callers put their data right behind these 4096 bytes, so the data offset in the sample has
// to agree with that.
Bytes headerOf(const char* sample)
{
    return rawSample(sample).substr(0, 4096);
}

// Fields from the lowest bit up, as both Sony and Panasonic store 16 bytes.
struct Packet {
    // Bits are only added, so each place may be written once. Bit 0 is the lowest of the first
    // byte, and a value may run across bytes.
    void put(int value, int bits, int place)
    {
        for (int bit = 0; bit < bits; ++bit)
            bytes[(place + bit) / 8] |= char((value >> bit & 1) << (place + bit) % 8);
    }
    Bytes bytes = Bytes(16, '\0');
};

// The cells become the levels that the block holds.
Bytes sonyBlock(uint16_t* cells)
{
    // Every second cell, as neighbours have different filter colours.
    int levels[16];
    for (int i = 0; i < 16; ++i)
        levels[i] = cells[2 * i];
    // Gives the first of the least and the last of the largest. They are two different cells even
    // if all are equal, so 14 steps remain: 30 + 14 * 7 = 128 bits.
    const auto [least, most] = std::minmax_element(levels, levels + 16);
    int shift = 0, place = 30;
    // Widens the steps until the range fits into 7 bits. A range of 300 takes shift 2, and 300 >>
    // 2 is 75.
    while (*most - *least >= 128 << shift)
        ++shift;
    Packet block;
    block.put(*most | *least << 11 | int(most - levels) << 22 | int(least - levels) << 26, 30, 0);
    for (int i = 0; i < 16; ++i) {
        if (levels + i == least || levels + i == most)
            continue;
        const int step = (levels[i] - *least) >> shift;
        block.put(step, 7, std::exchange(place, place + 7));
        cells[2 * i] = uint16_t(*least + (step << shift));
    }
    return block.bytes;
}

TEST(RawEncoded, SonyBlocks)
{
    SKIP_WITHOUT_SAMPLES();
    Sensor sensor = mosaic(320, 96, 11);
    Bytes file = headerOf("made/sony-arw2.arw");
    // A row of 32 cells makes two blocks, one of the even cells and one of the odd.
    for (size_t i = 0; i < sensor.values.size(); i += 32)
        for (const size_t first : {i, i + 1})
            file += sonyBlock(&sensor.values[first]);
    RawBench described(file);
    ASSERT_TRUE(described.identify());
    // The decoder gives out cells after the curve, so the expected ones go through it too. This
    // must come after the packing, which needs the plain levels of 11 bits.
    for (uint16_t& value : sensor.values)
        value = described.raw->curve[2 * value];
    expectBack(file, "sony_arw2_load_raw", &sensor);
}

TEST(RawEncoded, Olympus)
{
    SKIP_WITHOUT_SAMPLES();
    Sensor sensor = mosaic(320, 96, 12);
    sensor.values[2000] = 4095;  // too far from its neighbours for a run of zeros
    // No codes are needed, as the bits are put directly.
    Encoder encoder({}, {});
    for (int row = 0; row < sensor.height; ++row) {
        // The state adapts to the cells already coded, separately for even and odd columns, and
        // starts anew in each row.
        struct {
            int magnitude, drift, calm;
        } before[2] = {};
        for (int col = 0; col < sensor.width; ++col) {
            // Neighbours of the same filter colour, to the left and above. Where one is missing it
            // counts as 0, so the sum is the other one.
            const int w = col > 1 ? sensor.at(row, col - 2) : 0, n = row > 1 ? sensor.at(row - 2, col) : 0;
            int expected = w + n;
            if (row > 1 && col > 1) {
                const int nw = sensor.at(row - 2, col - 2);
                // If the corner lies between the two, the slope is continued or, where it is
                // gentle, the mean is taken. Otherwise the neighbour that differs more from the
                // corner wins. With 100, 180 and a corner of 120 the guess is 160.
                if (nw > std::min(w, n) && nw < std::max(w, n))
                    expected = abs(w - nw) > 32 || abs(n - nw) > 32 ? w + n - nw : (w + n) / 2;
                else
                    expected = abs(w - nw) > abs(n - nw) ? w : n;
            }
            auto& [magnitude, drift, calm] = before[col & 1];
            const int extra = calm < 3 ? 2 : 0, rest = sensor.at(row, col) - expected,
                      coded = (rest >> 2) - drift;
            // The width of the low part follows from the magnitude coded before, which the decoder
            // knows as well.
            int width = 2 + extra;
            while (magnitude >> (width + extra))
                ++width;
            // Inverting instead of negating makes -1 into 0 and -5 into 4, so that no value has
            // two forms. The sign goes ahead with the two lowest bits of the difference.
            magnitude = coded < 0 ? ~coded : coded;
            encoder.putBits((coded < 0) << 2 | (rest & 3), 3);
            // The high part is a run of zeros closed by a one. From 12 on there are 12 zeros and
            // then the number itself, doubled because its lowest bit is not used. At width 2, a
            // magnitude of 60 has a high part of 15 and is written as 30 in 14 bits.
            if (const int high = magnitude >> width; high < 12)
                encoder.putBits(1, high + 1);
            else
                encoder.putBits(2 * high, 12 + 16 - width);
            encoder.putBits(magnitude & ((1 << width) - 1), width);
            drift = (3 * (rest >> 2) + drift) >> 5;
            calm = magnitude > 16 ? 0 : calm + 1;
        }
    }
    expectBack(headerOf("made/olympus.orf") + Bytes(7, '\0') + encoder.finish(false), "olympus_load_raw",
               &sensor);
}

// The cells become the levels that the packet holds.
Bytes panasonicPacket(uint16_t* cells)
{
    Packet packet;
    // Filled from the top bit down: two cells of 12 bits, then four groups of 2 + 3 * 8 bits,
    // which makes 24 + 104 = 128.
    int place = 128;
    const auto put = [&](int value, int bits) { packet.put(value, bits, place -= bits); };
    // At least 16, so the upper eight of the twelve bits are not all zero.
    for (const int i : {0, 1})
        put(cells[i] = std::max<uint16_t>(cells[i], 16), 12);
    for (int first = 2; first < 14; first += 3) {
        int largest = 0;
        for (int i = first; i < first + 3; ++i)
            largest = std::max(largest, abs(cells[i] - cells[i - 2]));
        // The largest step between cells of one colour picks the shift: 0, 1, 2 or 4. A difference
        // of 300 has code 2, so that group is stored in steps of 4.
        const int code = (largest > 120) + (largest > 240) + (largest > 480), shift = code == 3 ? 4 : code;
        put(code, 2);
        for (int i = first; i < first + 3; ++i) {
            // The range begins 128 steps below the cell two to the left, which by now holds its
            // stored level. If that is below zero, or the steps are 16 wide, just the low bits are
            // kept as the base and the step counts from there.
            int base = cells[i - 2] - (128 << shift);
            if (base < 0 || shift == 4)
                base &= (1 << shift) - 1;
            const int step = std::clamp((cells[i] - base) >> shift, 1, 255);
            put(step, 8);
            cells[i] = uint16_t(base + (step << shift));
        }
    }
    return packet.bytes;
}

TEST(RawEncoded, Panasonic)
{
    const uint32_t width = 392, height = 96, dataPlace = 1000, blockBytes = 0x4000, turn = 0x2008;
    Sensor sensor = mosaic(width, height, 12);
    Bytes data;
    for (size_t i = 0; i < sensor.values.size(); i += 14)
        data += panasonicPacket(&sensor.values[i]);
    // 96 rows of 28 packets take 43008 bytes. Filling up to three whole blocks lets each of them
    // be turned.
    data.resize(3 * blockBytes);
    // In the file each block begins with the bytes from 0x2008 on, followed by those before them.
    for (auto block = data.begin(); block != data.end(); block += blockBytes)
        std::rotate(block, block + turn, block + blockBytes);
    Bytes file = TiffFile(false).with({{1, "0310", Undefined},
                                       {2, Short, {width}},
                                       {3, Short, {height}},
                                       {6, Short, {height}},
                                       {7, Short, {width}},
                                       {9, Short, {1}},
                                       {10, Short, {12}},
                                       {45, Short, {4}},
                                       {TiffMake, "Panasonic"},
                                       {272, "DMC-GH4"},
                                       {280, Long, {dataPlace}}});
    // Makes the TIFF signature "II*" into "IIU".
    file[2] = 'U';
    file.resize(dataPlace);
    expectBack(file + data, "panasonic_load_raw", &sensor);
}

// One lossless JPEG. The maker note may tell the visible area.
Bytes canonFile(const jhead& frame, const Bytes& data, const std::vector<uint32_t>& stripes,
                const std::vector<uint32_t>& sensorFacts = {})
{
    const int stripeLayout = 50752, sensorInfo = 0xE0;
    const uint32_t oldJpeg = 6, noteEntries = 1, dataPlace = 1000;
    TiffFile tiff;
    Bytes facts;
    for (const uint32_t fact : sensorFacts)
        facts += tiff.number(fact, 2);
    tiff.add(Bytes(200, 0));
    // A directory with a single entry, written by hand: tag, type, count, place of the facts in
    // the file, and no further directory.
    const Bytes note = tiff.number(noteEntries, 2) + tiff.number(sensorInfo, 2) + tiff.number(Short, 2) +
                       tiff.number(uint32_t(sensorFacts.size()), 4) + tiff.number(tiff.add(facts), 4) +
                       Bytes(4, 0);
    std::vector<Field> fields = {{TiffMake, "Canon"},
                                 {272, "Canon EOS 40D"},
                                 {TiffStripOffsets, Long, {dataPlace}},
                                 {TiffStripByteCounts, Long, {uint32_t(data.size())}}};
    if (!sensorFacts.empty())
        fields.push_back({34665, Long, {tiff.addDirectory({{37500, note, Undefined}})}});
    if (!stripes.empty())
        fields.push_back({stripeLayout, Short, stripes});
    Bytes file = tiff.with(fieldsOf({uint32_t(frame.sraw_extra ? frame.columns : frame.lineSamples()),
                                     uint32_t(frame.rows), uint32_t(frame.bits), 1, mosaicKind, oldJpeg},
                                    fields));
    file.resize(dataPlace);
    return file + data;
}

// Chroma for every two pixels, and for every four.
TEST(RawEncoded, SmallCanon)
{
    const Sensor sensor = photograph(320, 96);
    // The visible area runs from column 8 and row 4 to column 311 and row 91, both included, which
    // gives the 88 rows checked below.
    const std::vector<uint32_t> withMargins = {34, 320, 96, 0, 0, 8, 4, 311, 91, 0, 0, 0, 0, 0, 0, 0, 0};
    for (const int lumas : {2, 4}) {
        const int group = lumas + 2;
        jhead frame = frameOf(96, 320, group, 1, 15);
        frame.sraw_extra = lumas - 1;
        // Colour samples stay near 16384, the middle of 15 bits, so the colours are mild.
        const Bytes data = losslessJpeg(frame, [&](int row, int i) {
            const int value = 3 * sensor.at(row, i / group * 2 + i % 2) + i % group;
            return i % group < lumas ? value : 16384 + (value - 3000) / 8;
        });
        // Two stripes of 60 groups and one of 40 make up the 160 groups of a line: for groups of
        // four samples 240 + 240 + 160 = 640.
        const uint32_t stripe = uint32_t(group) * 60;
        SCOPED_TRACE(lumas);
        expectBack(canonFile(frame, data, {}), "canon_sraw_load_raw", nullptr);
        expectBack(canonFile(frame, data, {2, stripe, stripe * 2 / 3}), "canon_sraw_load_raw", nullptr);
        const Bytes framed = canonFile(frame, data, {2, stripe, stripe * 2 / 3}, withMargins);
        expectBack(framed, "canon_sraw_load_raw", nullptr);
        EXPECT_EQ(RawLoad(framed).picture.Height, 88);
    }
}

// LibRaw never sets the last two cells.
TEST(RawEncoded, CanonStripesOfTheShiftedSensor)
{
    const Sensor sensor = photograph(3984, 32);
    const jhead frame = frameOf(32, 3984 / 2, 2, 1, 14);
    const Bytes data = losslessJpeg(frame, [&](int row, int i) { return sensor.at(row, i); });
    // Two stripes of 1320 and one of 1344 make 3984. They rearrange the cells, so the sensor is
    // not given and LibRaw alone decides.
    expectBack(canonFile(frame, data, {2, 1320, 1344}), "lossless_jpeg_load_raw", nullptr, true, 2);
}

// The odd lines fill the sensor from its end.
TEST(RawEncoded, InterlacedLosslessJpeg)
{
    const Sensor sensor = photograph(64, 31);
    RawBench bench(losslessJpeg(frameOf(31, 32, 2), [&](int line, int i) {
        return sensor.at(line & 1 ? 30 - line / 2 : line / 2, i);
    }));
    RAW& raw = *bench.raw;
    raw.raw_decoder = &RAW::lossless_jpeg_load_raw;
    raw.raw_width = raw.width = sensor.width;
    raw.raw_height = raw.height = sensor.height;
    raw.colors = raw.decoder_flags = 1;
    ASSERT_STREQ(bench.decode(), nullptr);
    EXPECT_TRUE(std::equal(sensor.values.begin(), sensor.values.end(), raw.raw_image));
}

TEST(RawEncoded, LosslessDngOfEveryPredictor)
{
    Dng dng = {mosaic(80, 64, 12)};
    // Cell 998 is the left neighbour of the same component in the first round, where a row has two
    // components.
    dng.sensor.values[1000] = dng.sensor.values[998] + 32768;  // the difference without bits
    dng.tileSide = 32;
    for (int predictor = 1; predictor <= 7; ++predictor) {
        SCOPED_TRACE(predictor);
        // Gives 2, 4 and 1 components in turn, each with rows of 32 cells.
        const int components = 1 << predictor % 3;
        jhead frame = frameOf(32, 32 / components, components, predictor);
        frame.restart = predictor == 1 ? 5 * frame.columns : 0;
        dng.jpegTiles.clear();
        for (int tile = 0; tile < 6; ++tile)
            dng.jpegTiles.push_back(losslessJpeg(frame, [&](int row, int col) {
                // Three tiles across and two down. The third reaches from column 64 to 95, and
                // past the edge it repeats column 79.
                return dng.sensor.at(tile / 3 * 32 + row, std::min(tile % 3 * 32 + col, 79));
            }));
        expectBack(dng.file(), "lossless_dng_load_raw", &dng.sensor);
    }
}

TEST(RawEncoded, DngOfOneTile)
{
    Dng dng = {mosaic(48, 40, 12)};
    // Side 0 makes a strip, 48 a tile as wide as the picture, and 64 one that reaches beyond it.
    // The last is not compared with LibRaw.
    for (const int side : {0, 48, 64}) {
        SCOPED_TRACE(side);
        dng.tileSide = side;
        dng.jpegTiles = {losslessJpeg(frameOf(40, std::max(side, 48) / 2, 2), [&](int row, int col) {
            return dng.sensor.at(row, std::min(col, 47));
        })};
        expectBack(dng.file(), "lossless_dng_load_raw", &dng.sensor, side < 64);
    }
}

// Each block is level 1000 and one wave from left to right.
TEST(RawEncoded, DngOfDctBlocks)
{
    Encoder encoder = jpegEncoder();
    // 16 rows of 64 cells are the 1024 cells of a tile of 32 by 32, in 16 blocks.
    jhead frame = frameOf(16, 64, 1, 0, 12);
    frame.process = jhead::dctProcess;
    // The first value is the level, stored as a difference, so just the first block has one.
    // Doubled by the quantiser, -4192 becomes -8384, an eighth of it is -1048, and adding half of
    // the 12-bit range, 2048, gives 1000. The last 0 ends the block.
    for (int block = 0; block < 16; ++block)
        for (const int coefficient : {block ? 0 : (8000 - 16384) / 2, 400, 0})
            encoder.put(coefficient);
    Bytes quantisers(1, 0x10);
    for (int i = 0; i < 64; ++i)
        quantisers += be16(2);
    Dng dng = {photograph(64, 32)};
    dng.tileSide = 32;
    dng.jpegTiles = {jpegHeader(frame, segment(0xDB, quantisers) + segment(0xC4, '\0' + encoder.definition)) +
                     encoder.finish(true) + be16(0xFFD9)};
    // The picture is two tiles wide, and both hold the same blocks.
    dng.jpegTiles.push_back(dng.jpegTiles[0]);
    // The wave has the height 2 * 400 / sqrt(32), about 141, so the first column is 1139.
    for (size_t i = 0; i < dng.sensor.values.size(); ++i)
        dng.sensor.values[i] = uint16_t(lround(1000 + 800 / sqrt(32) * cos((2 * (i % 8) + 1) * M_PI / 16)));
    expectBack(dng.file(), "lossless_dng_load_raw", &dng.sensor);
}

// The blocks lie in the file in reverse order. LibRaw reads none of these files right.
TEST(RawEncoded, DngBlocksThatAreNotRowsInSequence)
{
    const uint32_t width = 50, height = 48;
    const Sensor sensor = photograph(width, height);
    // A tile width of 0 makes strips as wide as the picture. For tiles of 32 by 16 there are two
    // across and three down.
    const auto fileOf = [&](uint32_t tileWidth, uint32_t rows, bool compressed) {
        TiffFile tiff(true);
        const int columns = int(tileWidth ? tileWidth : width), across = (width + columns - 1) / columns;
        std::vector<uint32_t> places(height / rows * across), sizes = places;
        // Blocks are added from the last to the first, while the lists of places and sizes stay in
        // picture order. A reader that takes the data as one run gets the rows wrong.
        for (int i = int(places.size()) - 1; i >= 0; --i) {
            const auto cell = [&](int row, int col) {
                return sensor.at(i / across * rows + row,
                                 std::min<int>(i % across * columns + col, width - 1));
            };
            Bytes block = compressed ? losslessJpeg(frameOf(rows, columns, 1), cell) : "";
            for (int n = 0; !compressed && n < int(rows) * columns; ++n)
                block += be16(cell(n / columns, n % columns));
            places[i] = tiff.add(block);
            sizes[i] = uint32_t(block.size());
        }
        std::vector<Field> fields = {{TiffMake, dngMake},
                                     {TiffDngVersion, Byte, {1, 4, 0, 0}},
                                     {33421, Short, {2, 2}},
                                     {33422, Byte, bayerPattern},
                                     {tileWidth ? TiffTileLength : TiffRowsPerStrip, Long, {rows}},
                                     {tileWidth ? TiffTileOffsets : TiffStripOffsets, Long, places},
                                     {tileWidth ? TiffTileByteCounts : TiffStripByteCounts, Long, sizes}};
        if (tileWidth)
            fields.push_back({TiffTileWidth, Long, {tileWidth}});
        return tiff.with(fieldsOf({width, height, 16, 1, mosaicKind, compressed ? 7u : 1u}, fields));
    };
    const RawLoad plain(fileOf(0, height, false));
    for (const Bytes& file :
         {fileOf(64, height, false), fileOf(32, 16, false), fileOf(0, 16, false), fileOf(0, 16, true)}) {
        // Asking for LibRaw must not change the result.
        for (const bool withLibRaw : {false, true}) {
            const RawLoad load(file,
                               [&](TVK_LOAD_PARAMS& params) { params.CameraRawUseLibRaw = withLibRaw; });
            EXPECT_TRUE(load.isWhole()) << load.info.ErrorText;
            EXPECT_EQ(meanDifference(load.picture, plain.picture), 0);
        }
    }

    for (const Field& otherKind :
         {Field{TiffPlanarConfiguration, Short, {TiffSeparatePlanes}},
          Field{TiffSampleFormat, Short, {TiffFloatSamples}}, Field{TiffRowsInterleaved, Long, {2}}}) {
        const RawLoad load(Dng{photograph(width, height, {}, 3), {otherKind}}.file());
        // Versions of LibRaw from 0.21 on read floating-point samples, so there the load has no
        // error. The other two kinds are refused with a text.
        const bool libRawReadsIt =
            otherKind.tag == TiffSampleFormat && LIBRAW_COMPILE_CHECK_VERSION_NOTLESS(0, 21);
        EXPECT_STREQ(load.info.ErrorText, libRawReadsIt ? "" : "This kind of sensor data is not supported");
    }
}

}  // namespace
