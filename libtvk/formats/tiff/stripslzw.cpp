/*
 * Packs strips with TIFF's variant of LZW, whose codes grow from 9 bits as strings are named. add
 * passes the rows, or their differences when the predictor is on, to code, which extends the
 * pending string until it meets one without a name. That string stays in string_ between calls, so
 * matches run on across rows and blocks until finish writes the last one. The code width must
 * change exactly where the reader changes it, or the rest of the strip is misread.
 */
#include "libtvk/core/fast.h"
#include "libtvk/core/io/bitwriter.h"
#include "libtvk/formats/shared/lzwstrings.h"
#include "libtvk/formats/tiff/strips.h"
#include "libtvk/formats/tiff/writer.h"

namespace {

// Differences wrap around at 256: 10 after 250 gives 16, and the reader's 250 + 16 gives 10 again.
// The row must hold at least one pixel, which is copied as it is.
TVK_FAST
void subtractLeftPixel(const unsigned char* row, int size, int pixelBytes, unsigned char* differences)
{
    memcpy(differences, row, size_t(pixelBytes));
    for (int i = pixelBytes; i < size; ++i)
        differences[i] = (unsigned char)(row[i] - row[i - pixelBytes]);
}

class LzwCoder : public TiffStripCoder {
public:
    LzwCoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : rowBytes_(page.StripRowBytes),
          pixelBytes_(page.PredictorFlag ? page.Bits / 8 : 0),
          differences_(page.PredictorFlag ? size_t(rowBytes_) : 0),
          stream_(stream)
    {
    }

    short start(int) override
    {
        // clear writes its code in the current width, which the strip before may have left larger.
        width_ = 9;
        clear();
        return tvkOk;
    }

    short add(unsigned char* rows, int count) override
    {
        if (pixelBytes_ == 0) {
            code(rows, size_t(rowBytes_) * size_t(count));
        } else {
            for (int i = 0; i < count; ++i, rows += rowBytes_) {
                subtractLeftPixel(rows, rowBytes_, pixelBytes_, differences_.data());
                code(differences_.data(), differences_.size());
            }
        }
        out_.bytes().writeTo(stream_);
        return tvkOk;
    }

    short finish() override
    {
        if (string_ != none) {
            out_.put(string_, width_);
            countCode();  // the reader names a string here too
        }
        // If the last string brought next_ from 511 to 512, this code already takes 10 bits.
        out_.put(endCode, width_);
        out_.finish();
        out_.bytes().writeTo(stream_);
        return tvkOk;
    }

private:
    static constexpr uint32_t clearCode = 256, endCode = 257, firstCode = 258;
    static constexpr uint32_t lastCode = 4092;  // readers may have room for few more
    static constexpr uint32_t none = UINT32_MAX;

    void clear()
    {
        out_.put(clearCode, width_);
        strings_.clear();
        width_ = 9;
        next_ = firstCode;
        string_ = none;
    }
    void countCode()
    {
        // The first code after a clear names 258, so the 254th names 511; next_ is then 512, and
        // the 255th code is written with 10 bits.
        if (++next_ == 1u << width_ && width_ < lzwLongestCode)
            ++width_;
    }

    void code(const unsigned char* bytes, size_t size)
    {
        uint32_t string = string_;
        for (const unsigned char* const end = bytes + size; bytes < end; ++bytes) {
            const uint32_t byte = *bytes;
            if (string == none) {
                string = byte;
                continue;
            }
            uint32_t& slot = strings_.find(string, byte);
            if (slot != LzwStrings::unnamed) {
                string = uint32_t(LzwStrings::codeIn(slot));
                continue;
            }
            out_.put(string, width_);
            slot = LzwStrings::name(string, byte, int(next_));
            string = byte;
            countCode();
            // Once 4092 is named, the pending byte is written by itself and the table starts
            // afresh. The local string must be reset too, because it overwrites string_ at the
            // end.
            if (next_ > lastCode) {
                out_.put(string, width_);
                clear();
                string = none;
            }
        }
        string_ = string;
    }

    const int rowBytes_, pixelBytes_;
    std::vector<unsigned char> differences_;
    _tvk_iostream_* const stream_;
    LzwStrings strings_;
    BitWriter out_;
    uint32_t string_ = none, next_ = firstCode;
    int width_ = 9;
};

}  // namespace

TiffStripCoderPointer tvkTiffLzwCoder(const _tiff_writer& page, _tvk_iostream_* stream)
{
    return std::make_unique<LzwCoder>(page, stream);
}
