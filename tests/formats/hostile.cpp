// Small files that are made to take all memory or time.
#include <gtest/gtest.h>

#include "libtvk/formats/png/chunks.h"
#include "tests/formats/tifffile.h"
#include "tests/support/bytes.h"

namespace {

Bytes png(uint32_t width, uint32_t height, int interlace)
{
    const Bytes header = be32(width) + be32(height) + bytes({8, 2, 0, 0, interlace});
    const Bytes rows = deflated(Bytes(3 * 26000 + 1, 0));
    PngBytes file = pngNewFile();
    pngAddChunk(&file, be32Of("IHDR"), header.data(), header.size());
    pngAddChunk(&file, be32Of("IDAT"), rows.data(), rows.size());
    return {file.begin(), file.end()};
}

Bytes jpeg(bool progressive)
{
    JpegFile shape;
    shape.progressive = progressive;
    Bytes file = makeJpeg(shape);
    return file.replace(file.find(progressive ? "\xFF\xC2" : "\xFF\xC0") + 5, 4, be32(26000 << 16 | 26000));
}

TEST(Hostile, AFewBytesDoNotMakeGigabytes)
{
    const Bytes size = le16(26000) + le16(26000);
    const std::pair<const char*, Bytes> files[] = {
        {"PNG", png(26000, 26000, 0)},
        {"interlaced PNG", png(26000, 26000, 1)},
        {"JPEG", jpeg(false)},
        {"progressive JPEG", jpeg(true)},
        {"JPEG behind a header", "header" + jpeg(false) + Bytes(512, 0)},
        {"TIFF", file({26000, 26000, 8, 3, TiffRgb, TiffDeflate}, deflated(Bytes(3 * 26000, 0)))},
        {"BMP", "BM" + Bytes(8, 0) + le32(58) + le32(40) + le32(26000) + le32(26000) + le16(1) + le16(8) +
                    le32(1) + Bytes(12, 0) + le32(1) + Bytes(8, 0) + bytes({1, 0, 0, 1})},
        {"GIF", "GIF89a" + size +
                    bytes("\x80\0\0"
                          "abcdef"
                          ",\0\0\0\0") +
                    size + bytes("\0\2\2\x44\1\0;")},
        {"PPM", "P6 1800 390000 255\n" + Bytes(6000, 0)},
    };
    for (const auto& [what, content] : files)
        for (const uint32_t flags : {tvkLoadDamaged, tvkLoadReduced}) {
            const Loaded found(content, 0, flags);
            EXPECT_EQ(found.result, tvkNotRecognised) << what;
            EXPECT_STREQ(found.info.ErrorText, "The file is too small for its picture") << what;
        }
}

TEST(Hostile, AnEmptyDrawingInFaxCodesIsNone)
{
    const Loaded found(file({32000, 17000, 1, 1, TiffWhiteIsZero, TiffGroup4}, Bytes(17000 / 8, '\xFF')));
    EXPECT_EQ(found.result, tvkOk);
}

}  // namespace
