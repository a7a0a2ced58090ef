// Numbers and bit streams of a camera raw file.
#include "libtvk/core/exif/walk.h"
#include "libtvk/core/fast.h"
#include "libtvk/core/io/stream.h"
#include "libtvk/raw/decoders/shared/bitstream.h"
#include "libtvk/raw/raw.h"

namespace {

template <size_t count>
std::array<uint8_t, count> readFilled(RAW& raw)
{
    std::array<uint8_t, count> bytes;
    bytes.fill(0xFF);
    raw.ran_out |= raw.input->left() < count;
    raw.input->copy(bytes.data(), std::min(count, raw.input->left()));
    return bytes;
}

TVK_FAST void swapBytes(uint16_t* values, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        values[i] = uint16_t(values[i] << 8 | values[i] >> 8);
}

}  // namespace

void RAW::open_input(_tvk_iostream_* stream)
{
    rewind(stream->File);
    input.emplace(stream);
    if (stream->Size > tvkMemoryLimit || (stream->Size > 0 && !input->data()))
        throw std::bad_alloc();
}

void RAW::seek(int64_t position)
{
    input->seek(position < 0 ? SIZE_MAX : size_t(position));
}

int RAW::get1()
{
    if (input->left() > 0)
        return input->u8();
    ran_out = true;
    return -1;
}

uint16_t RAW::get2()
{
    return sget2(readFilled<2>(*this).data());
}

uint32_t RAW::get4()
{
    return sget4(readFilled<4>(*this).data());
}

uint32_t RAW::getint(int tiffType)
{
    return tiffType == ExifShort ? get2() : get4();
}

float RAW::int_to_float(uint32_t bits)
{
    float value;
    memcpy(&value, &bits, sizeof value);
    return value;
}

double RAW::getreal(int tiffType)
{
    switch (tiffType) {
        case ExifShort:
        case ExifLong:
            return getint(tiffType);
        case ExifRational: {
            const double numerator = get4();
            return numerator / get4();
        }
        case ExifSignedShort:
            return int16_t(get2());
        case ExifSignedLong:
            return int32_t(get4());
        case ExifSignedRational: {
            const double numerator = int32_t(get4());
            return numerator / int32_t(get4());
        }
        case ExifFloat:
            return int_to_float(get4());
        case ExifDouble: {
            const uint64_t first = get4(), second = get4();
            const uint64_t bits = byte_order == littleEndian ? first | second << 32 : first << 32 | second;
            double value;
            memcpy(&value, &bits, sizeof value);
            return value;
        }
        default:
            return get1();
    }
}

void RAW::read_bytes(void* to, size_t count)
{
    ran_out |= count > input->left();
    input->copy(to, count);
}

void RAW::read_shorts(uint16_t* to, size_t count)
{
    read_bytes(to, 2 * count);
    if (byte_order != littleEndian)
        swapBytes(to, count);
}

// Removing the stuffed bytes up front is cheaper than checking for them at every code.
BitStream RAW::start_bits(size_t mostBytes)
{
    if (!ff_stuffed)
        return BitStream(*this, input->data(), input->left());
    const size_t room = std::min(mostBytes, input->left());
    if (room > m_unstuffedRoom || !m_unstuffed) {
        m_unstuffed.reset(tvkPixelsAllock(int64_t(room)));
        if (!m_unstuffed)
            throw std::bad_alloc();
        m_unstuffedRoom = room;
    }
    size_t size = 0;
    while (size < room && input->left() > 0) {
        const size_t reach = std::min(room - size, input->left());
        const uint8_t* const from = input->data();
        const auto* const mark = static_cast<const uint8_t*>(memchr(from, 0xFF, reach));
        const size_t plain = mark ? size_t(mark - from) : reach;
        input->copy(&m_unstuffed[size], plain);
        size += plain;
        if (!mark || input->left() < 2 || mark[1] != 0)
            break;
        m_unstuffed[size++] = 0xFF;
        input->skip(2);
    }
    return BitStream(*this, m_unstuffed.get(), size);
}
