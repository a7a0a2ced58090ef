/*
 * Builds one texture file by hand and checks which of its pictures is loaded and what a missing
 * byte does.
 */
#include "tests/outside/loaded.h"

namespace {

// Version 7.4, two frames of 2 x 1 pixels as B,G,R, with a mipmap before them.
TEST(Vtf, FindsTheFirstFrameBehindTheMipmaps)
{
    // The header takes 88 bytes. The smaller picture of 1 x 1 has 3 bytes for each of two frames,
    // the six letters of "mipmap", so the first full frame begins at 94.
    const std::string file = bytes("VTF\0") + le32(7) + le32(4) + le32(88) + le16(2) + le16(1) + le32(0) +
                             le16(2) + std::string(26, 0) + le32(3) + bytes({2}) + le32(~0u) + le16(0) +
                             le16(1) + std::string(3, 0) + le32(1) + std::string(8, 0) + le32(0x30) +
                             le32(88) + "mipmap" + bytes({1, 2, 3, 4, 5, 6});
    const Loaded found(MemoryFile(file + "second"), "vtf");
    EXPECT_EQ(difference(Picture(tvkTypeRgb, {{3, 2, 1, 6, 5, 4}}), found, 0), "");
    EXPECT_TRUE(found.keepsSource());
    // Here the second frame is absent and the first lacks its last byte.
    EXPECT_EQ(Loaded(MemoryFile(file.substr(0, file.size() - 1)), "vtf").result, tvkReadError);
    damage(file, tvkFormatGetIndex("vtf"), 100);
}

}  // namespace
