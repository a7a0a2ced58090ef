/*
 * Feeds raw sensor decoding with sample files or made-up bytes and checks the result against
 * LibRaw. A RawBench holds the bytes, and its stream and decoder both point into them. A test
 * fills in the description through identify() or by hand, then calls decode(), and compares only
 * after that, since the comparison reads the image that decoding left in raw.
 */
#include "tests/raw/support.h"

#include <libraw/libraw.h>

#include <random>

#include "libtvk/raw/libraw/librawfile.h"
#include "tests/support/files.h"
#include "tests/support/samples.h"

std::string rawSample(const std::string& name)
{
    return readFile(samplePath("raw/" + name));
}

std::string randomBytes(size_t count, bool withoutMarkers)
{
    std::mt19937_64 random;
    // The 8 spare bytes take the end of the last word: for a count of 10 the loop writes up to
    // byte 16. The generator has its default seed, so equal counts give equal bytes.
    std::string bytes(count + 8, '\0');
    for (size_t i = 0; i < count; i += 8) {
        const uint64_t word = random();
        memcpy(&bytes[i], &word, 8);
    }
    bytes.resize(count);
    if (withoutMarkers)
        std::replace(bytes.begin(), bytes.end(), '\xFF', '\x7F');
    return bytes;
}

RawBench::RawBench(std::string content)
    : file(std::move(content)), stream(file.data(), file.size()), raw(std::make_unique<RAW>(&context))
{
    tvkDefaultLoadParams(&context.Params);
    raw->input.emplace(file.data(), file.size());
}

bool RawBench::identify()
{
    LibRawFile library(stream, &context);
    if (!library.open())
        return false;
    library.identify(*raw);
    return true;
}

const char* RawBench::decode()
{
    try {
        raw->check_description(int64_t(file.size()));
        return raw->decode();
    } catch (const RawDamage& damage) {
        return damage.reason;
    }
}

std::string differenceFromLibRaw(const RawBench& decoded, int blackLeftByLibRaw, int columnsLeftOut)
{
    RAW& raw = *decoded.raw;
    const auto library = std::make_unique<LibRaw>(LIBRAW_OPIONS_NO_DATAERR_CALLBACK);
    if (library->open_buffer(const_cast<char*>(decoded.file.data()), decoded.file.size()))
        return "LibRaw does not open it";
    // LibRaw must use our multipliers, or its samples would differ from ours. They go in after
    // open_buffer() has read the file and before unpack() uses them.
    std::copy_n(raw.small_raw_mul, 4, library->get_internal_data_pointer()->unpacker_data.sraw_mul);
    if (const int error = library->unpack())
        return std::string("LibRaw: ") + LibRaw::strerror(error);

    const libraw_rawdata_t& theirs = library->imgdata.rawdata;
    const uint16_t* const their =
        raw.raw_image ? theirs.raw_image : reinterpret_cast<uint16_t*>(theirs.color4_image);
    if (!their || !(raw.raw_image || raw.image))
        return "not the same kind of sensor data";
    const int rows = raw.raw_image ? raw.raw_height : raw.height;
    // Counted in 16-bit samples, four to a pixel of a colour image.
    const int columns = raw.raw_image ? raw.raw_width : 4 * raw.width;
    // Their pixels still have the margins.
    const int top = raw.raw_image ? 0 : raw.top_margin, left = raw.raw_image ? 0 : raw.left_margin;
    for (int row = 0; row < rows; ++row) {
        const uint16_t* const ours = raw.raw_image ? raw.raw_row(row) : raw.image_row(row)->data();
        const uint16_t* const wanted = their + size_t(top + row) * (theirs.sizes.raw_pitch / 2) + 4 * left;
        if (memcmp(ours, wanted, 2 * size_t(columns)) == 0)
            continue;
        // With a black level of 128, their 130 must be 2 here and their 100 must be 0.
        for (int col = 0; col < columns - columnsLeftOut; ++col)
            if (ours[col] != std::max(wanted[col] - blackLeftByLibRaw, 0))
                return "row " + std::to_string(row) + ", sample " + std::to_string(col) + ": " +
                       std::to_string(ours[col]) + " for " + std::to_string(wanted[col]);
    }
    return "";
}
