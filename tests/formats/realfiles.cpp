// Files that other programs wrote, with the pictures that other programs make of them.
#include <gtest/gtest.h>

#include "libtvk/api/load.h"
#include "tests/support/picture.h"
#include "tests/support/samples.h"

namespace {

// Loads one sample and keeps the picture, the facts and the result code together. The destructor
// gives the facts back even when an ASSERT leaves the test early. Do not copy an object, since
// each copy would free the same facts again.
struct Loaded {
    explicit Loaded(const std::string& name)
    {
        result = tvkLoad(samplePath(name).c_str(), &picture, nullptr, &facts);
    }
    ~Loaded() { tvkFileInformationFree(&facts); }

    Picture picture;
    TVK_FILEINFO facts;
    short result;
};

TEST(RealFormats, ShowWhatOtherProgramsShow)
{
    SKIP_WITHOUT_SAMPLES();
    const struct {
        const char *name, *expected;
        // JPEG loses detail, so the row with a .jpg may differ by up to 16, while the .png rows
        // must match exactly.
        int tolerance;
    } table[] = {
        {"real/pict/J19.pict", "real/pict/J19.pict.jpg", 16},
        {"real/iff/Somnambulist-2.SHAM", "real/iff/Somnambulist-2.SHAM.png", 0},
        {"second/special/blp/jpeg-map.blp", "second/special/blp/jpeg-map.blp.png", 0},
    };
    for (const auto& row : table) {
        const Loaded found(row.name), expected(row.expected);
        // The result is checked before the pictures are compared. A failure here ends the whole
        // table, not just this row.
        ASSERT_EQ(found.result, tvkOk) << row.name;
        EXPECT_EQ(difference(expected.picture, found.picture, row.tolerance), "") << row.name;
        EXPECT_EQ(found.facts.PictureFlags, 0u) << row.name;
    }
}

TEST(RealFormats, TellWhatTheyCannotShow)
{
    SKIP_WITHOUT_SAMPLES();
    const struct {
        const char* name;
        int width, height;
        uint32_t flags;
    } table[] = {
        {"real/pict/1.pict", 622, 437, 0},
        {"real/psd/type-layer.psd", 32, 32, tvkPictureFiner},
        {"real/psd/blend-and-clipping.psd", 160, 160,
         tvkPictureFiner | tvkPictureHoldsMore | tvkPicturePreview},
        {"real/psd/solid-color-fill.psd", 32, 32, tvkPictureHoldsMore | tvkPicturePreview},
        {"real/psd/black.psd", 60, 60, tvkPictureFiner | tvkPictureHoldsMore},
        {"real/tiff/ReaganLargeTiff.tiff", 200, 130, 0},
        {"real/tiff/USGS_13_n38w077_dir5.tiff", 338, 338, tvkPictureHoldsMore},
    };
    for (const auto& row : table) {
        const Loaded found(row.name);
        ASSERT_EQ(found.result, tvkOk) << row.name;
        EXPECT_EQ(std::pair(found.picture.Width, found.picture.Height), std::pair(row.width, row.height))
            << row.name;
        // Compared as a whole, so a flag too many fails as well as one too few. A row with 0 must
        // raise none.
        EXPECT_EQ(found.facts.PictureFlags, row.flags) << row.name;
    }
}

}  // namespace
