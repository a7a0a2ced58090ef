/*
 * Checks JPEG XR with rows for the shared case tables and with tests of its own. Files come from
 * saved(), which writes a painted picture, or are spelled out as bytes. They are loaded with the
 * format fixed to jxr, and the type, the colours or the flag for finer samples are compared. One
 * test changes the name of the pixel format within a saved file, so that equal samples are read
 * with two meanings.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"
#include "tests/support/memoryfile.h"

namespace {

void lossy(TVK_SAVE_PARAMS& params)
{
    params.Quality = 90;
    params.JxrColorFormat = 1;
    params.JxrFilter = 2;  // more than jxrlib can do with narrow pictures of fewer colours
}

// The file was made with jxrlib's own encoder.
const CaseRows rows(
    {
        {"jxr", tvkTypeArgb, 3, 2, 90, lossy, 256, tvkTypeRgba},
    },
    {
        {"jxr",
         "blue, green, red",
         bytes("\111\111\274\1\40\0\0\0\44\303\335\157\3\116\376\113\261\205\75\167\166\215\311\14\0\0\0"
               "\0\0\0\0\0\10\0\1\274\1\0\20\0\0\0\10\0\0\0\2\274\4\0\1\0\0\0\0\0\0\0\200\274\4\0\1\0\0"
               "\0\1\0\0\0\201\274\4\0\1\0\0\0\1\0\0\0\202\274\13\0\1\0\0\0\0\0\300\102\203\274\13\0\1\0"
               "\0\0\0\0\300\102\300\274\4\0\1\0\0\0\206\0\0\0\301\274\4\0\1\0\0\0\122\0\0\0\0\0\0\0\127"
               "\115\120\110\117\124\117\0\21\104\300\161\0\0\0\0\140\0\300\0\0\14\0\0\0\300\0\0\0\0\1\0"
               "\0\0\12\0\45\377\377\0\0\1\1\174\202\105\10\334\0\0\0\1\2\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
               "\0\0\0\0\0\0\0\0\0\0\1\3\107\40"),
         tvkTypeRgb,
         1,
         1,
         {{10, 20, 200, 255}}},
    });

// Not in the tables: the damage test starts a program for each damaged file.
TEST(JpegXr, KnowsOtherKindsOfPixels)
{
    Picture grey, colours;
    // saved() below gets no size, so these two must have the size that it takes by default; with
    // another one the comparison would fail.
    paint(&grey, tvkTypeGrey, 47, 33);
    paint(&colours, tvkTypeRgb, 47, 33);
    const struct {
        std::string file;
        Picture expected;
    } table[] = {
        {saved({"jxr", tvkTypeGrey}), grey},
        {saved({"jxr", tvkTypeRgb}), colours},
        {bytes("\111\111\274\1\40\0\0\0\44\303\335\157\3\116\376\113\261\205\75\167\166\215\311\5\0\0\0"
               "\0\0\0\0\0\10\0\1\274\1\0\20\0\0\0\10\0\0\0\2\274\4\0\1\0\0\0\0\0\0\0\200\274\4\0\1\0\0"
               "\0\2\0\0\0\201\274\4\0\1\0\0\0\2\0\0\0\202\274\13\0\1\0\0\0\0\0\300\102\203\274\13\0\1\0"
               "\0\0\0\0\300\102\300\274\4\0\1\0\0\0\206\0\0\0\301\274\4\0\1\0\0\0\73\0\0\0\0\0\0\0\127"
               "\115\120\110\117\124\117\0\21\104\300\0\0\1\0\1\0\200\40\10\0\0\1\0\0\0\6\0\22\377\377\0"
               "\0\1\1\0\200\0\0\1\2\10\102\0\0\0\0\0\0\0\0\1\3\43\207\163\147\332\304"),
         {tvkTypeBit, {{0, 1}, {0, 0}}}},
    };
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("jxr"));
    for (const auto& row : table) {
        Picture found;
        ASSERT_EQ(tvkLoad(MemoryFile(row.file).path().c_str(), &found, &params, nullptr), tvkOk);
        // Compared apart from the colours, so that a grey or one-bit picture widened to RGB
        // doesn't pass.
        EXPECT_EQ(found.Type, row.expected.Type);
        // No difference is allowed, so saving with default options must lose nothing.
        EXPECT_EQ(difference(row.expected, found, 0), "");
    }
}

TEST(JpegXr, AdmitsDeepSamples)
{
    const std::string deep = bytes(
        "II\274\1\40\0\0\0\44\303\335o\3N\376K\261\205\75wv\215\311\25\0\0\0\0\0\0\0\0\10\0\1\274\1\0\20\0"
        "\0\0\10\0\0\0\2\274\4\0\1\0\0\0\0\0\0\0\200\274\4\0\1\0\0\0\1\0\0\0\201\274\4\0\1\0\0\0\1\0\0\0"
        "\202\274\13\0\1\0\0\0\0\0\300B\203\274\13\0\1\0\0\0\0\0\300B\300\274\4\0\1\0\0\0\206\0\0\0\301\274"
        "\4\0\1\0\0\0\5\1\0\0\0\0\0\0WMPHOTO\0\21E\300r\0\0\0\0\140\0\0\300\0\0\14\0\0\0\300\0\0\0\0\1\0\0"
        "\0\17\0\57\377\377\0\0\1\1aVJ\304\53\245\40\205\301\71\100\0\0\1\2\4\20\20\246\30\214\41\0\304\4"
        "\20\20f\30\214\41\0\304\2\20\10b\30\204\41\0\304\0\0\0\1\3\217\72L\224\235\272y\347\70L\317\24\303"
        "C\221\210\373\334\340\174\64p\233\50\251\30tb\207\216\344h\137\271\314\16\341\214v\72\233\202vq\23"
        "\336P\324\55\302\332\36\73\246\241b\173\312\32\205Knt\354kl\334\223\32\246o\34\251M\74\312\224h"
        "\334\356\325\61\270\366\245\32\72\351\72\224h\335\334\324\76\215\312SKsR\215\33\273\232\207c\257"
        "\211\330\307g\234IF\215\335\315C\350\334Hvy\304\222\335\243qrs\25R\14\325\40\332\244\363T\226\52"
        "\224m\266\51\54U\6\315Ib\252K\25G\215\223\375\16\252K\65\6\315\16\250\373\274\220");
    // The flag tells that the file holds finer samples than the loaded picture. The RGBA file in
    // the next line shows that it isn't set for just any jxr.
    EXPECT_TRUE(loadsWith(tvkPictureFiner, MemoryFile(deep).path(), "jxr"));
    EXPECT_FALSE(loadsWith(tvkPictureFiner, MemoryFile(saved({"jxr", tvkTypeRgba})).path(), "jxr"));
}

TEST(JpegXr, UndoesPremultipliedAlpha)
{
    const auto colourAs = [](const std::string& pixelFormat) {
        std::string file = saved({"jxr", tvkTypeRgba});
        // The 16 bytes at 8 name the pixel format. 15 fixed bytes and one from the caller take
        // their place, so the length stays and offsets in the file still hold; the coded samples
        // aren't touched.
        file.replace(8, 16, bytes("\44\303\335\157\3\116\376\113\261\205\75\167\166\215\311") + pixelFormat);
        Picture found;
        load(MemoryFile(file).path(), "jxr", &found);
        return colourAt(found, 10, 10);
    };
    const Colour stored = colourAs("\17"), straight = colourAs("\20");  // BGRA, and the same premultiplied
    // Alpha is the divisor below, so it can't be 0. Close to 255 the division would change too
    // little to show whether it was done: at 240 a 100 becomes only 106.
    ASSERT_TRUE(stored[3] > 0 && stored[3] < 240);
    EXPECT_EQ(straight[3], stored[3]);
    // With alpha 100 a stored 20 becomes 20 * 255 / 100 = 51, while 200 would become 510 and is
    // held at 255. One step is left for rounding.
    for (size_t c = 0; c < 3; ++c)
        EXPECT_NEAR(straight[c], std::min(stored[c] * 255 / stored[3], 255), 1);
}

}  // namespace
