// The Quite OK Image format: each pixel is a literal, a difference from the previous pixel, a run of it, or
// one of 64 recently seen pixels.
#include <array>

#include "libtvk/formats-special/shared/raster.h"

namespace {

const int headerSize = 14, endMarkSize = 8;

class QoiDecoder {
public:
    // Decodes one chunk, and returns how many times the pixel occurs.
    int next(ByteReader& in)
    {
        // The first four are values of the top two bits, the last two are whole bytes. 0xFE and
        // 0xFF also have 3 in their top bits, so they must be tested before a run is assumed.
        enum { Index, SmallStep, LumaStep, Run, Rgb = 0xFE, Rgba = 0xFF };
        const int tag = in.u8(), value = tag & 63;
        int count = 1;
        if (tag == Rgb || tag == Rgba) {
            // With three bytes the alpha of the previous pixel stays.
            in.copy(m_pixel.data(), tag == Rgb ? 3 : 4);
        } else if (tag >> 6 == Index) {
            m_pixel = m_seen[value];
        } else if (tag >> 6 == SmallStep) {
            // Two bits for each colour stand for -2 to 1: tag 0x79 has the value 57, binary 11 10
            // 01, and adds 1, 0 and -1.
            add((value >> 4) - 2, (value >> 2 & 3) - 2, (value & 3) - 2);
        } else if (tag >> 6 == LumaStep) {
            // Red and blue are coded relative to the step of green: the bytes 0xA5 and 0x97 give
            // green 5, red 5 + 9 - 8 = 6 and blue 5 + 7 - 8 = 4.
            const int green = value - 32, others = in.u8();
            add(green + (others >> 4) - 8, green, green + (others & 15) - 8);
        } else {
            // The stored length is one less than the real one: 0xC0 is one pixel, 0xFD is 62.
            count += value;
        }
        // Done after each kind of chunk. Opaque black, for example, goes to place 255 * 11 % 64 =
        // 53.
        m_seen[(m_pixel[0] * 3 + m_pixel[1] * 5 + m_pixel[2] * 7 + m_pixel[3] * 11) % 64] = m_pixel;
        return count;
    }
    const uint8_t* pixel() const { return m_pixel.data(); }

private:
    void add(int red, int green, int blue)
    {
        // The casts wrap around, so 255 + 1 gives 0 and 0 - 1 gives 255.
        m_pixel = {uint8_t(m_pixel[0] + red), uint8_t(m_pixel[1] + green), uint8_t(m_pixel[2] + blue),
                   m_pixel[3]};
    }

    std::array<uint8_t, 4> m_pixel = {0, 0, 0, 255}, m_seen[64] = {};
};

short LoadQoi(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t mostPixels = 400000000;
    ByteReader head(stream, headerSize);
    const uint32_t width = head.at(4).be32(), height = head.be32();
    const int channels = head.u8(), colourSpace = head.u8();
    // The division avoids an overflow of width * height: a width of 20000 allows heights below
    // 20000.
    if (stream->Size < headerSize + endMarkSize || width == 0 || height == 0 ||
        height >= mostPixels / width || (channels != 3 && channels != 4) || colourSpace > 1)
        return tvkNotRecognised;
    Raster raster("QOI", width, height, 8 * channels);
    if (const short stop = raster.begin(stream, context))
        return stop;

    RowFeeder rows(context, raster);
    fseeko(stream->File, headerSize, SEEK_SET);
    // The end mark is kept out of the reader, so that it is not decoded as chunks.
    ByteReader in(stream, size_t(stream->Size - headerSize - endMarkSize));
    QoiDecoder decoder;
    while (!rows.done()) {
        const int count = decoder.next(in);
        if (in.cut())
            break;
        if (count == 1)
            rows.put(decoder.pixel(), size_t(channels));
        else
            rows.repeat(decoder.pixel(), size_t(channels), size_t(count));
    }
    return rows.result();
}

}  // namespace

extern const FormatRows qoiFormats = {
    formatRow("qoi", "Quite OK Image Format", "qoi").signature("qoif").reads(LoadQoi),
};
