/*
 * Codes strips with TIFF's kind of LZW, if wanted after replacing each pixel by its difference
 * from the left neighbour. start writes a clear code, add feeds the rows to code, which carries
 * the longest known string from call to call in m_string, and finish writes that string and the
 * end code. m_next and m_width must keep step with the decoder's table, or it would read codes of
 * the wrong length.
 */
#include "libtvk/core/fast.h"
#include "libtvk/core/io/bitwriter.h"
#include "libtvk/formats/shared/lzwstrings.h"
#include "libtvk/formats/tiff/write/strips.h"
#include "libtvk/formats/tiff/write/writer.h"

namespace {

TVK_FAST
void subtractLeftPixel(const unsigned char* row, int size, int pixelBytes, unsigned char* differences)
{
    // The first pixel has no left neighbour and stays as it is. The other differences wrap modulo
    // 256: 3 after 5 becomes 254, and adding 5 again gives 3.
    memcpy(differences, row, size_t(pixelBytes));
    for (int i = pixelBytes; i < size; ++i)
        differences[i] = (unsigned char)(row[i] - row[i - pixelBytes]);
}

class LzwCoder : public TiffStripCoder {
public:
    LzwCoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : m_rowBytes(page.StripRowBytes),
          m_pixelBytes(page.PredictorFlag ? page.Bits / 8 : 0),
          m_differences(page.PredictorFlag ? size_t(m_rowBytes) : 0),
          m_stream(stream)
    {
    }

    short start(int) override
    {
        // clear writes its code in the current width, so this gives a strip's first code nine bits
        // whatever width the last strip ended with.
        m_width = 9;
        clear();
        return tvkOk;
    }

    short add(unsigned char* rows, int count) override
    {
        if (m_pixelBytes == 0) {
            code(rows, size_t(m_rowBytes) * size_t(count));
        } else {
            for (int i = 0; i < count; ++i, rows += m_rowBytes) {
                subtractLeftPixel(rows, m_rowBytes, m_pixelBytes, m_differences.data());
                code(m_differences.data(), m_differences.size());
            }
        }
        m_out.bytes().writeTo(m_stream);
        return tvkOk;
    }

    short finish() override
    {
        if (m_string != none) {
            m_out.put(m_string, m_width);
            countCode();  // the decoder adds a table entry here too
        }
        m_out.put(endCode, m_width);
        m_out.finish();
        m_out.bytes().writeTo(m_stream);
        return tvkOk;
    }

private:
    static constexpr uint32_t clearCode = 256, endCode = 257, firstCode = 258;
    static constexpr uint32_t lastCode = 4092;  // some readers have room for only a few more
    static constexpr uint32_t none = UINT32_MAX;

    void clear()
    {
        m_out.put(clearCode, m_width);
        m_strings.clear();
        m_width = 9;
        m_next = firstCode;
        m_string = none;
    }
    void countCode()
    {
        // The width grows right after entry 511 is named: m_next becomes 512, which is 1 << 9, and
        // the next code has ten bits.
        if (++m_next == 1u << m_width && m_width < lzwLongestCode)
            ++m_width;
    }

    void code(const unsigned char* bytes, size_t size)
    {
        uint32_t string = m_string;
        for (const unsigned char* const end = bytes + size; bytes < end; ++bytes) {
            const uint32_t byte = *bytes;
            if (string == none) {
                string = byte;
                continue;
            }
            uint32_t& slot = m_strings.find(string, byte);
            if (slot != LzwStrings::unnamed) {
                string = uint32_t(LzwStrings::codeIn(slot));
                continue;
            }
            m_out.put(string, m_width);
            // The string plus this byte gets the next free code, while the byte alone starts the
            // next string.
            slot = LzwStrings::name(string, byte, int(m_next));
            string = byte;
            countCode();
            // Entry 4092 was just named, so the table starts afresh. The pending byte goes out
            // first, as clear would forget it.
            if (m_next > lastCode) {
                m_out.put(string, m_width);
                clear();
                string = none;
            }
        }
        m_string = string;
    }

    const int m_rowBytes, m_pixelBytes;
    std::vector<unsigned char> m_differences;
    _tvk_iostream_* const m_stream;
    LzwStrings m_strings;
    BitWriter m_out;
    uint32_t m_string = none, m_next = firstCode;
    int m_width = 9;
};

}  // namespace

TiffStripCoderPointer tvkTiffLzwCoder(const _tiff_writer& page, _tvk_iostream_* stream)
{
    return std::make_unique<LzwCoder>(page, stream);
}
