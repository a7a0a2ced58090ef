// Sensor data that are ordinary JPEG pictures: those of Kodak's DC120, and the tiles of lossy DNG files.
#include <utility>

#include "libtvk/core/exif/walk.h"
#include "libtvk/formats/jpeg/codec.h"
#include "libtvk/raw/decoders/shared/ljpeg.h"
#include "libtvk/raw/decoders/shared/tiles.h"

namespace {

// A JPEG picture of three components, row by row.
class JpegRows {
public:
    JpegRows(RAW& raw, const uint8_t* data, size_t size) : m_raw(raw)
    {
        RAW::require(m_decoder.readHeader(data, size) && m_decoder.jpeg.num_components == 3 &&
                         m_decoder.run([this] { jpeg_start_decompress(&m_decoder.jpeg); }),
                     ljpegRefused);
        m_row.resize(3 * size_t(width()));
    }

    int width() const { return int(m_decoder.jpeg.output_width); }
    int height() const { return int(m_decoder.jpeg.output_height); }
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

typedef std::array<std::array<uint16_t, 256>, 3> ToneCurves;

// A DNG opcode list. Its polynomials map the bytes of each plane to linear levels.
void readPolynomials(RAW& raw, ToneCurves& curves)
{
    const uint32_t mapPolynomial = 8, highestDegree = 8;
    for (uint32_t left = raw.get4(); left > 0 && !raw.ran_out; --left) {
        const uint32_t opcode = raw.get4();
        raw.skip(8);
        const uint32_t length = raw.get4();
        if (opcode != mapPolynomial) {
            raw.skip(length);
            continue;
        }
        raw.skip(16);
        const uint32_t plane = raw.get4();
        raw.skip(12);
        const uint32_t degree = raw.get4();
        if (plane >= curves.size() || degree > highestDegree)
            return;
        std::vector<double> factors(degree + 1);
        for (double& factor : factors)
            factor = raw.getreal(ExifDouble);
        for (int byte = 0; byte < 256; ++byte) {
            double level = 0, power = 1;
            for (const double factor : factors) {
                level += factor * power;
                power *= byte / 255.0;
            }
            curves[plane][byte] = level > 0 ? uint16_t(std::min(level, 1.0) * 0xFFFF) : 0;
        }
    }
}

ToneCurves readToneCurves(RAW& raw)
{
    ToneCurves curves;
    raw.gamma_curve(1 / 2.4, 12.92, RAW::Gamma::ToLinear, 255);
    for (auto& curve : curves)
        std::copy_n(raw.curve, curve.size(), curve.begin());
    if (raw.maker_data_offset != 0) {
        const uint16_t fileOrder = std::exchange(raw.byte_order, RAW::bigEndian);
        raw.seek(raw.maker_data_offset);
        readPolynomials(raw, curves);
        raw.byte_order = fileOrder;
    }
    return curves;
}

}  // namespace

// The bytes of the JPEG are swapped in pairs. Each of its rows makes two of the mosaic.
void RAW::kodak_jpeg_load_raw()
{
    maximum = 510;
    std::vector<uint8_t> bytes(input->data(), input->data() + input->left());
    for (size_t i = 0; i + 1 < bytes.size(); i += 2)
        std::swap(bytes[i], bytes[i + 1]);
    JpegRows jpeg(*this, bytes.data(), bytes.size());
    require(jpeg.width() == width && 2 * jpeg.height() == height && width % 2 == 0,
            "Incorrect JPEG dimensions");
    for (int row = 0; row < height; row += 2) {
        const uint8_t* pair = jpeg.next();
        uint16_t *const upper = raw_row(row), *const lower = raw_row(row + 1);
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
    maximum = 0xFFFF;
    const ToneCurves curves = readToneCurves(*this);
    seek(data_offset);
    forEachDngTile(*this, [&](int top, int left) {
        JpegRows jpeg(*this, input->data(), input->left());
        const int bottom = int(std::min<int64_t>(int64_t(top) + tile_length, top_margin + height));
        const int right = int(std::min<int64_t>(int64_t(left) + tile_width, left_margin + width));
        require(top + jpeg.height() >= bottom && left + jpeg.width() >= right,
                "A tile of the sensor data is damaged");
        for (int row = top; row < bottom; ++row) {
            const uint8_t* const bytes = jpeg.next();
            if (row < top_margin)
                continue;
            RawPixel* const pixels = image_row(row - top_margin);
            for (int col = std::max(left, left_margin); col < right; ++col)
                for (int c = 0; c < 3; ++c)
                    pixels[col - left_margin][c] = curves[c][bytes[3 * (col - left) + c]];
        }
    });
}
