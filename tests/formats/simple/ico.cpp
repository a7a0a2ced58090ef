/*
 * Saves a small palette picture as an icon through the page interface and checks the written bytes
 * themselves.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

TEST(Ico, MasksTransparentPixelsAndCountsThePagesThatCame)
{
    Picture picture;
    paint(&picture, tvkTypePalette, 3, 2, 5);
    for (int x = 0; x < 3; ++x)
        tvkRow(&picture, 1)[x] = (unsigned char)(x + 1);
    picture.TransparentIndex = 2;
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("ico"));
    const MemoryFile file;
    tvkPageFile* pages;
    ASSERT_EQ(tvkFileCreate(&pages, file.path().c_str(), 2, &params), tvkOk);
    EXPECT_EQ(tvkFileAddPicture(pages, &picture, nullptr), tvkOk);
    ASSERT_EQ(tvkFileClose(pages), tvkOk);
    const std::string written = file.read();
    // Two pages were announced, so the single one that came lies behind room for two entries, at 6
    // + 32 = 38. Its 120 bytes are the header, 16 colours, and two rows each of pixels and mask.
    const size_t begin = 6 + 2 * 16, dataSize = 40 + 4 * 16 + 2 * (4 + 4);
    EXPECT_EQ(written.substr(0, 22),
              bytes({0, 0, 1, 0, 1, 0, 3, 2, 16, 0, 1, 0, 4, 0}) + le32(dataSize) + le32(begin));
    ASSERT_EQ(written.size(), begin + dataSize);
    // The lower row comes first. Its pixels 1, 2, 3 are written as 1, 0, 3, since the transparent
    // one becomes 0 and is marked by the mask bit 0x40.
    EXPECT_EQ(written.substr(written.size() - 16),
              bytes({0x10, 0x30, 0, 0, 0, 0, 0, 0, /* the mask */ 0x40, 0, 0, 0, 0, 0, 0, 0}));
}

}  // namespace
