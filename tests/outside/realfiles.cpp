/*
 * Loads sample files made by other programs and checks what can be told without a decoder to
 * compare with. Some rows give size, brightness and whether the source holds more than the
 * picture; others name a twin, the same picture in another format, that must look alike. The
 * remaining tests cover pages, cut files and damage. The loads mostly leave the format open, so
 * detection is tested along with the readers. All tests are skipped where there are no samples.
 */
#include "tests/outside/loaded.h"
#include "tests/support/files.h"
#include "tests/support/samples.h"

namespace {

std::string pathOf(const std::string& name)
{
    return samplePath("outside/" + name);
}

std::string contentOf(const std::string& name)
{
    return readFile(pathOf(name));
}

// The mean of red, green and blue over all cells, without the alpha. A picture without cells gives
// 0 / 0, which is not a number and so fails the comparison.
double meanOf(const TVK_BITMAP& picture)
{
    double sum = 0;
    for (int y = 0; y < picture.Height; ++y)
        for (int x = 0; x < picture.Width; ++x) {
            const Colour colour = colourAt(picture, x, y);
            sum += colour[0] + colour[1] + colour[2];
        }
    return sum / 3 / picture.Width / picture.Height;
}

TEST(RealFiles, HaveTheirSizeAndBrightness)
{
    SKIP_WITHOUT_SAMPLES();
    // The rows leave out what has a default: no further content, and a mean of -1, which means
    // that the brightness is not compared.
    const struct {
        const char* name;
        int width, height;
        bool holdsMore = false;
        double mean = -1;
    } cases[] = {
        {"jpegxl/grayscale.jxl", 200, 200, false, 155.5},
        {"jpegxl/patches.jxl", 1600, 1096, false, 33.1},
        {"jpegxl/alpha_premultiplied.jxl", 1024, 1024, false, 148.7},
        {"jpegxl/animation_spline.jxl", 320, 320, true, 0.8},
        {"jpegxl/bench_oriented_brg.jxl", 606, 500, false, 116.5},
        {"jpegxl/orientation6.jxl", 480, 160},
        {"clip/test.clip", 400, 566, true},
        {"icl/ne16_1bpp.icl", 64, 64},
        {"icl/pe32_32bpp.icl", 64, 64},
        {"jb2/005.jb2", 2544, 3330},
        {"emf/test-008.emf", 55, 54, true},
        {"hpgl/pages.hp", 1188, 1188, true},
        {"wmf/p0000001.wmf", 264, 82, true},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        const Loaded found(pathOf(row.name), nullptr);
        EXPECT_EQ(std::pair(found.Width, found.Height), std::pair(row.width, row.height));
        EXPECT_EQ(found.keepsSource(), row.holdsMore);
        if (row.mean >= 0) {
            EXPECT_NEAR(meanOf(found), row.mean, 0.3);
        }
    }
    // These must be refused, whatever the reason for it.
    for (const char* const name :
         {"jpegxl/cmyk_layers.jxl", "emf/test-038.emf", "emf/damaged.emf", "ico/decompression_bomb.ico"})
        EXPECT_NE(Loaded(pathOf(name), nullptr).result, tvkOk) << name;
}

TEST(RealFiles, ShowTheSameAsTheirTwins)
{
    SKIP_WITHOUT_SAMPLES();
    // Tolerances follow from the bits of a channel. Four bits give 16 levels that lie 255 / 15 =
    // 17 apart, and five bits give levels about 8.2 apart, hence 9.
    const struct {
        const char *name, *twin;
        int tolerance;
    } cases[] = {
        {"qoi/testcard.qoi", "qoi/testcard.png", 0},
        {"qoi/testcard_rgba.qoi", "qoi/testcard_rgba.png", 0},
        {"emf/rows-to-device.emf", "emf/rows-to-device.png", 0},
        {"vtf/sample_argb8888.vtf", "vtf/sample_rgba8888.vtf", 0},
        {"vtf/sample_bgra4444.vtf", "vtf/sample_rgba8888.vtf", 17},
        {"vtf/sample_bgr565.vtf", "vtf/sample_bgr888.vtf", 9},
    };
    for (const auto& row : cases) {
        const Loaded found(pathOf(row.name), nullptr);
        EXPECT_EQ(found.result, tvkOk) << row.name;
        EXPECT_EQ(difference(Loaded(pathOf(row.twin), nullptr), found, row.tolerance), "") << row.name;
    }
}

TEST(RealFiles, GiveEachPageOfJbig2AndAdmitACut)
{
    SKIP_WITHOUT_SAMPLES();
    // Pages count from 0, so 2 is the last of three.
    const Loaded last(pathOf("jb2/annex-h.jb2"), nullptr, page(2));
    EXPECT_EQ(last.info.NumberOfImages, 3);
    EXPECT_EQ(std::pair(last.Width, last.Height), std::pair(37, 8));
    EXPECT_NE(Loaded(MemoryFile(contentOf("jb2/005.jb2").substr(0, 9000)), "jb2").result, tvkOk);
}

TEST(RealFiles, SurviveDamage)
{
    SKIP_WITHOUT_SAMPLES();
    damage(contentOf("jb2/annex-h.jb2"), tvkFormatGetIndex("jb2"), 12);
    damage(contentOf("vtf/sample_dxt5.vtf"), tvkFormatGetIndex("vtf"), 80);
    damage(contentOf("clip/test.clip"), tvkFormatGetIndex("clip"), 24);
    damage(contentOf("wmf/ant.wmz"), tvkFormatGetIndex("wmz"), 4);
    damage(contentOf("emf/test-104.emz"), tvkFormatGetIndex("emz"), 4);
}

}  // namespace
