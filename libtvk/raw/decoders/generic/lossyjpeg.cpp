// Sensor data that are ordinary JPEG pictures: those of Kodak's DC120, and the tiles of lossy DNG files.
#include <utility>

#include "libtvk/formats/jpeg/codec.h"
#include "libtvk/raw/decoders/shared/dngtones.h"
#include "libtvk/raw/decoders/shared/ljpeg.h"
#include "libtvk/raw/decoders/shared/tiles.h"

namespace {

// A JPEG picture, row by row.
class JpegRows {
public:
    // The row buffer is sized last, because the output width is known only once decompression has
    // started.
    JpegRows(RAW& raw, const uint8_t* data, size_t size, int components) : m_raw(raw)
    {
        RAW::require(m_decoder.readHeader(data, size) && m_decoder.jpeg.num_components == components &&
                         m_decoder.run([this] { jpeg_start_decompress(&m_decoder.jpeg); }),
                     ljpegRefused);
        m_row.resize(size_t(components) * size_t(width()));
    }

    int width() const { return int(m_decoder.jpeg.output_width); }
    int height() const { return int(m_decoder.jpeg.output_height); }
    // Rows come strictly in order. The pointer leads to the one row buffer, which the next call
    // overwrites.
    const uint8_t* next()
    {
        m_raw.poll();
        RAW::require(m_decoder.readRows(m_row.data(), m_row.size(), 1) && !m_decoder.dataMissing(),
                     "The sensor data are damaged");
        return m_row.data();
    }

private:
    RAW& m_raw;
    JpegDecoder m_decoder;
    std::vector<uint8_t> m_row;
};

}  // namespace

// The bytes of the JPEG are swapped in pairs. Each of its rows makes two of the mosaic.
void RAW::kodak_jpeg_load_raw()
{
    // The largest sum of two bytes, 2 * 255.
    maximum = 510;
    // A copy, so that the swap doesn't touch the input. It is declared before jpeg, which reads
    // from it, and so outlives it.
    std::vector<uint8_t> bytes(input->data(), input->data() + input->left());
    for (size_t i = 0; i + 1 < bytes.size(); i += 2)
        std::swap(bytes[i], bytes[i + 1]);
    JpegRows jpeg(*this, bytes.data(), bytes.size(), 3);
    // An even width and two rows for each JPEG row keep col + 1 and row + 1 inside the picture.
    require(jpeg.width() == width && 2 * jpeg.height() == height && width % 2 == 0,
            "Incorrect JPEG dimensions");
    for (int row = 0; row < height; row += 2) {
        const uint8_t* pair = jpeg.next();
        uint16_t *const upper = raw_row(row), *const lower = raw_row(row + 1);
        // Two pixels of three bytes make a square of four cells. The bytes 10 20 30 and 12 22 32
        // give 40 and 22 above, 62 and 44 below. The middle bytes are doubled to match the scale
        // of the sums.
        for (int col = 0; col < width; col += 2, pair += 6) {
            upper[col] = uint16_t(2 * pair[1]);
            upper[col + 1] = uint16_t(pair[0] + pair[3]);
            lower[col] = uint16_t(pair[2] + pair[5]);
            lower[col + 1] = uint16_t(2 * pair[4]);
        }
    }
}

void RAW::lossy_dng_load_raw()
{
    const int samples = int(samples_per_pixel);
    require(samples == (raw_image ? 1 : 3), ljpegRefused);
    const DngTones tones(*this);
    const DngTones::Curve* const curves = tones.curves();
    // Sought after tones is built, so that forEachDngTile() finds the input at data_offset
    // whatever was read before.
    seek(data_offset);
    forEachDngTile(*this, [&](int top, int left) {
        JpegRows jpeg(*this, input->data(), input->left(), samples);
        // Limits the tile to the visible picture. The sums take 64 bits because the tile's sides
        // may be huge when the picture isn't tiled.
        const int bottom = int(std::min<int64_t>(int64_t(top) + tile_length, top_margin + height));
        const int right = int(std::min<int64_t>(int64_t(left) + tile_width, left_margin + width));
        require(top + jpeg.height() >= bottom && left + jpeg.width() >= right,
                "A tile of the sensor data is damaged");
        for (int row = top; row < bottom; ++row) {
            // Taken even for rows in the upper margin, since a row that isn't fetched would shift
            // all those below it.
            const uint8_t* const bytes = jpeg.next();
            if (row < top_margin)
                continue;
            const int first = std::max(left, left_margin);
            // A value of the mosaic, or the first of a pixel.
            uint16_t* value =
                raw_image ? raw_row(row) + first : image_row(row - top_margin)[first - left_margin].data();
            // An image pixel has four places, of which the three samples fill the first three.
            for (int col = first; col < right; ++col, value += raw_image ? 1 : 4)
                for (int c = 0; c < samples; ++c) {
                    const uint8_t byte = bytes[samples * (col - left) + c];
                    value[c] =
                        curves ? curves[c][byte] : tones.level(byte, row - top_margin, col - left_margin, c);
                }
        }
    });
}
