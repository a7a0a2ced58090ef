// TIFF files made by hand, and the codings of their strips.
#pragma once

#include <libdeflate.h>

#include <algorithm>
#include <map>

#include "libtvk/api/load.h"
#include "libtvk/formats/tiff/tags.h"
#include "tests/support/exifcamera.h"
#include "tests/support/memoryfile.h"
#include "tests/support/picture.h"

// Raw bytes, zeros included. A literal that contains zeros needs its length, or it ends at the
// first one.
typedef std::string Bytes;

// ---- Files made by hand ----

class TiffFile {
public:
    explicit TiffFile(bool bigEndian = false) : m_bigEndian(bigEndian), m_bytes(bigEndian ? "MM" : "II")
    {
        // Completes the header of eight bytes. The offset of the first directory stays 0 here, and
        // startingAt fills it in. number() reads m_bigEndian, which is set by then.
        m_bytes += number(42, 2) + number(0, 4);
    }

    // Gives the lowest width bytes of value in the file's order and drops higher ones: 42 in two
    // bytes is 2A 00, or 00 2A if big-endian. The width may be 4 at most, as wider shifts exceed
    // the type.
    Bytes number(uint32_t value, int width) const
    {
        Bytes bytes;
        for (int i = 0; i < width; ++i)
            bytes += char(value >> 8 * (m_bigEndian ? width - 1 - i : i));
        return bytes;
    }

    // Returns the offset at which data starts, 8 for the first one. A zero is appended after an
    // odd length, so that the next offset is even, as TIFF wants it.
    uint32_t add(const Bytes& data)
    {
        const size_t place = m_bytes.size();
        m_bytes += data;
        m_bytes.resize((m_bytes.size() + 1) & ~size_t(1));
        return uint32_t(place);
    }

    uint32_t addDirectory(std::vector<Field> fields, uint32_t next = 0)
    {
        // TIFF demands ascending tags. The list is a copy, so the caller's order stays.
        std::sort(fields.begin(), fields.end(), [](const Field& a, const Field& b) { return a.tag < b.tag; });
        Bytes entries = number(uint32_t(fields.size()), 2);
        for (const Field& field : fields) {
            // Types other than Byte and Short write each number in four bytes.
            const int width = field.type == Byte ? 1 : field.type == Short ? 2 : 4;
            Bytes value = field.text;
            for (const uint32_t n : field.numbers)
                value += number(n, width);
            const bool inPairs = field.type == Rational || field.type == SignedRational;
            // Counts values and not bytes: two numbers make one rational, while text counts by the
            // byte.
            const size_t count = field.text.size() + field.numbers.size() / (inPairs ? 2 : 1);
            entries += number(uint32_t(field.tag), 2) + number(field.type, 2) + number(uint32_t(count), 4);
            // Longer values go into the file at once and leave their offset in the entry. They end
            // up before the directory, which is itself added last.
            if (value.size() > 4)
                value = number(add(value), 4);
            value.resize(4);
            entries += value;
        }
        return add(entries + number(next, 4));
    }

    // Changes a copy, so the same object can give files that start at different directories.
    Bytes startingAt(uint32_t directory) const { return Bytes(m_bytes).replace(4, 4, number(directory, 4)); }
    Bytes with(const std::vector<Field>& fields) { return startingAt(addDirectory(fields)); }

private:
    bool m_bigEndian;
    Bytes m_bytes;
};

struct Page {
    uint32_t width, height;
    uint32_t bits = 8, samples = 1;
    uint32_t photometric = TiffBlackIsZero, compression = TiffUncompressed;
};

inline std::vector<Field> fieldsOf(const Page& page, const std::vector<Field>& more = {})
{
    // Bits are repeated for each sample: three samples of 8 give 6 bytes, too many for the entry
    // itself. A tag in more that is also here appears twice and replaces nothing.
    std::vector<Field> fields = {{TiffImageWidth, Short, {page.width}},
                                 {TiffImageLength, Short, {page.height}},
                                 {TiffBitsPerSample, Short, std::vector<uint32_t>(page.samples, page.bits)},
                                 {TiffCompressionTag, Short, {page.compression}},
                                 {TiffPhotometricTag, Short, {page.photometric}},
                                 {TiffSamplesPerPixel, Short, {page.samples}}};
    fields.insert(fields.end(), more.begin(), more.end());
    return fields;
}

// A little-endian file with one strip.
inline Bytes file(const Page& page, const Bytes& strip, std::vector<Field> more = {})
{
    TiffFile tiff;
    // The strip comes first and so starts at offset 8. The byte count is that of the strip without
    // padding.
    more.push_back({TiffStripOffsets, Long, {tiff.add(strip)}});
    more.push_back({TiffStripByteCounts, Long, {uint32_t(strip.size())}});
    return tiff.with(fieldsOf(page, more));
}

// ---- Reading them ----

// A file loaded with its comment and metadata.
struct Loaded {
    Picture picture;
    TVK_FILEINFO info;
    short result;

    explicit Loaded(const Bytes& file, int page = 0, uint32_t flags = 0)
    {
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Flags = tvkLoadComments | tvkLoadTexts | tvkLoadMetadata | flags;
        params.ImageWanted = page;
        // The temporary file lasts until the end of this statement, so it exists while tvkLoad
        // reads. A failure is left in result for the test to check.
        result = tvkLoad(MemoryFile(file).path().c_str(), &picture, &params, &info);
    }
    ~Loaded() { tvkFileInformationFree(&info); }

    Bytes block(int type) const { return block(info.Metadata, type); }
    static Bytes block(const _tvk_metadatentry* list, int type)
    {
        const _tvk_metadatentry* const entry = tvkMetadataGetConst(list, type);
        // "none" tells a missing block from an empty one.
        return entry ? Bytes(reinterpret_cast<const char*>(entry->Data), size_t(entry->Size)) : Bytes("none");
    }
};

// ---- Codings ----

inline Bytes deflated(const Bytes& data)
{
    libdeflate_compressor* const packer = libdeflate_alloc_compressor(6);
    Bytes packed(libdeflate_zlib_compress_bound(packer, data.size()), '\0');
    // The bound gives enough room for any input of this size; the call returns the length in fact
    // used.
    packed.resize(libdeflate_zlib_compress(packer, data.data(), data.size(), &packed[0], packed.size()));
    libdeflate_free_compressor(packer);
    return packed;
}

// Needs whole rows and a rowBytes above 0. Runs stop at the end of a row and at 128 bytes. "AAAB"
// as one row becomes FE 41 80 00 42: 257 - 3 = FE for the run, then the no-op and a single literal
// byte.
inline Bytes packedBits(const Bytes& data, size_t rowBytes)
{
    Bytes packed;
    for (size_t at = 0; at < data.size();) {
        const size_t left = rowBytes - at % rowBytes;
        size_t run = 1;
        while (run < std::min<size_t>(left, 128) && data[at + run] == data[at])
            ++run;
        packed +=
            run > 1 ? Bytes{char(257 - run), data[at]} : Bytes{char(128), 0, data[at]};  // 128 is a no-op
        at += run;
    }
    return packed;
}

// Needs at least one byte of data. No end code is written, so a decoder must stop when it has the
// expected amount.
inline Bytes lzw(const Bytes& data, bool lowBitsFirst = false)
{
    Bytes packed;
    size_t bit = 0;
    int width = 9;
    const auto put = [&](int code) {
        for (int i = 0; i < width; ++i, ++bit) {
            if (bit % 8 == 0)
                packed += '\0';
            const int value = code >> (lowBitsFirst ? i : width - 1 - i) & 1;
            packed.back() = char(packed.back() | value << (lowBitsFirst ? bit % 8 : 7 - bit % 8));
        }
    };
    std::map<Bytes, int> codes;
    const auto clear = [&] {
        // Written in the width still in use, and only then does the width return to 9.
        put(256);
        codes.clear();
        for (int i = 0; i < 256; ++i)
            codes[Bytes(1, char(i))] = i;
        width = 9;
    };
    clear();
    int next = 258;
    Bytes text;
    for (const char c : data) {
        if (codes.count(text + c)) {
            text += c;
            continue;
        }
        put(codes[text]);
        codes[text + c] = next++;
        // Starting anew at 4094 keeps codes within 12 bits. Before that, width 10 begins once code
        // 511 is assigned, or 512 with low bits first.
        if (next > 4093) {
            clear();
            next = 258;
        } else if (next > (1 << width) - (lowBitsFirst ? 0 : 1)) {
            ++width;
        }
        text = c;
    }
    put(codes[text]);
    return packed;
}

// Any character but '1' and the space counts as 0, and the last byte is filled with zeros: "1010
// 1" gives A8.
inline Bytes bits(const char* digits)
{
    Bytes bytes;
    size_t count = 0;
    for (; *digits; ++digits) {
        if (*digits == ' ')
            continue;
        if (count++ % 8 == 0)
            bytes += '\0';
        bytes.back() = char(bytes.back() | (*digits == '1') << (7 - (count - 1) % 8));
    }
    return bytes;
}
