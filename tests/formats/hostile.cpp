// Small files that are made to take all memory or time.
#include <gtest/gtest.h>

#include "libtvk/core/metadata/previews.h"
#include "libtvk/formats/png/chunks.h"
#include "tests/formats/tifffile.h"
#include "tests/support/bytes.h"

namespace {

// Claims the given size in 8-bit RGB but packs a single row of 26000 pixels, 78001 bytes with its
// filter byte. At 26000 x 26000 the whole picture would take about 2 GB.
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
    // Behind the marker, the length and the precision, 2 + 2 + 1 bytes, lie height and width.
    // Overwriting them in place leaves the coded data as small as before.
    return file.replace(file.find(progressive ? "\xFF\xC2" : "\xFF\xC0") + 5, 4, be32(26000 << 16 | 26000));
}

TEST(Hostile, AFewBytesDoNotMakeGigabytes)
{
    const Bytes size = le16(26000) + le16(26000);
    // The BMP codes a run of one pixel and then the end of the bitmap. The PPM claims 1800 x
    // 390000 x 3 bytes, about 2.1 GB, and brings 6000.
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
    // In Group 4 coding a single set bit repeats the row above, so 17000 / 8 = 2125 bytes are
    // enough for 17000 rows, which unpack to 4000 x 17000 = 68 million bytes. A check for files
    // that are too small has to let this one pass.
    const Loaded found(file({32000, 17000, 1, 1, TiffWhiteIsZero, TiffGroup4}, Bytes(17000 / 8, '\xFF')));
    EXPECT_EQ(found.result, tvkOk);
}

// Puts count copies of a chunk into a complete grey picture of one pixel. The array reference
// holds the type to four letters and their closing zero.
Bytes pngWith(const char (&type)[5], const Bytes& data, int count = 1)
{
    const Bytes header = be32(1) + be32(1) + bytes({8, 0, 0, 0, 0}), row = deflated(Bytes(2, 0));
    PngBytes file = pngNewFile();
    pngAddChunk(&file, be32Of("IHDR"), header.data(), header.size());
    while (count-- > 0)
        pngAddChunk(&file, be32Of(type), data.data(), data.size());
    pngAddChunk(&file, be32Of("IDAT"), row.data(), row.size());
    pngAddChunk(&file, be32Of("IEND"), nullptr, 0);
    return {file.begin(), file.end()};
}

Bytes repeated(int count, const Bytes& text)
{
    Bytes all;
    while (count-- > 0)
        all += text;
    return all;
}

// What is left in a file must keep it from being deleted.
TEST(Hostile, MetadataIsReadWithMeasure)
{
    const Bytes xmp = "<x:xmpmeta xmlns:x='adobe:ns:meta/'>";
    const auto packed = [&](const Bytes& packet) {
        return pngWith("iTXt", bytes("XML:com.adobe.xmp\0\1\0\0\0") + deflated(xmp + packet));
    };
    const auto keywords = [](int count) {
        JpegFile file;
        // A keyword of one letter takes 6 bytes, so 6000 of them come to 36000 and still fit into
        // one marker.
        const Bytes sets = repeated(count, bytes("\x1C\2\x19\0\1a"));
        file.markers = {{0xED, bytes("Photoshop 3.0\0008BIM\4\4\0\0") + be32(uint32_t(sets.size())) + sets}};
        return makeJpeg(file);
    };
    // Some rows come in pairs around a limit: 5000 list items pass and 60000 do not, 1000 keywords
    // pass and 6000 do not.
    const struct {
        const char* what;
        Bytes file;
        bool isWhole;
    } rows[] = {
        {"a long text", pngWith("zTXt", bytes("Title\0\0") + deflated(Bytes(3 << 20, 'a'))), true},
        {"a text without end", pngWith("zTXt", bytes("Title\0\0") + deflated(Bytes(40 << 20, 'a'))), false},
        {"texts of zeros", pngWith("zTXt", bytes("Title\0\0") + deflated(Bytes(5 << 20, 0)), 4), false},
        {"profiles without content",
         pngWith("zTXt", bytes("Raw profile type iptc\0\0") + deflated(Bytes(5 << 20, 'a')), 4), false},
        {"a panorama", packed("<a>" + Bytes(5 << 20, 'a') + "</a>"), true},
        {"a packet without end", packed(Bytes(40 << 20, 'a')), false},
        {"a long history", packed(repeated(5000, "<rdf:li a='1' b='2' c='3'/>")), true},
        {"too many items", packed(repeated(60000, "<rdf:li/>")), false},
        {"too many names", packed("<a>" + repeated(6000, "<b/>") + "</a>"), false},
        {"too deep", packed(repeated(101, "<a>")), false},
        {"references to characters", packed(repeated(300000, "&amp;")), false},
        {"many keywords", keywords(1000), true},
        {"too many keywords", keywords(6000), false},
    };
    for (const auto& row : rows) {
        const Loaded found(row.file);
        EXPECT_EQ(found.result, tvkOk) << row.what;
        // Passing a limit is no error: the picture still loads, and the flag admits that something
        // was left out.
        EXPECT_EQ(!(found.info.PictureFlags & tvkPictureHoldsMore), row.isWhole) << row.what;
        for (const _tvk_metadatentry* block = found.info.Metadata; block; block = block->Next)
            EXPECT_LE(block->Size, 16 << 20) << row.what;
    }
}

// Each of these bytes looks like the start of a picture or of a list of them.
TEST(Hostile, SmallerCopiesAreFoundInOnePass)
{
    // The result is not checked here. A search that started anew at each of the million candidates
    // would cross the 5 MB again and again, some 2.7 million million steps, and would show in the
    // time taken.
    Bytes segments = repeated(1 << 20, bytes("\xD8\xFF\xC0\0\0"));
    tvkBlankPictures(reinterpret_cast<unsigned char*>(segments.data()), segments.size());
    for (const char* const part : {" /9j/", "<a:Thumbnails>", "'iVBORw0KGgo'"}) {
        Bytes packet = repeated(1 << 20, part);
        tvkCutPictures(&packet);
    }
    Bytes packet =
        "<a><b:Thumbnails><c>/9j/</c></b:Thumbnails>word</a><d e='/9j/face' f='x/9j/'>iVBORw0KGgo</d>";
    // A list of thumbnails goes with its contents, and so does text that begins like a picture. An
    // attribute is emptied but keeps its name, and a match in the middle of a value, as in f,
    // stays.
    EXPECT_TRUE(tvkCutPictures(&packet));
    EXPECT_EQ(packet, "<a>word</a><d e='' f='x/9j/'></d>");
}

}  // namespace
