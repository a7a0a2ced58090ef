/*
 * Gives the shared tests their GIF pictures, then checks two files built byte by byte: one whose
 * second page must not inherit the first page's colours or transparency, and one that carries an
 * XMP packet. Both files join the same screen header and one-pixel image, with different
 * extensions in between.
 */
#include <gtest/gtest.h>

#include "cases.h"
#include "tests/support/memoryfile.h"

namespace {

typedef std::string Bytes;

void interlaced(TVK_SAVE_PARAMS& params)
{
    params.Interlaced = 1;
}

const CaseRows rows(
    {
        {"gif", tvkTypeBit, 3, 2},
        {"gif", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"gif", tvkTypePalette, 1, 1},
        {"gif", tvkTypePalette, 301, 211},
        {"gif", tvkTypePalette, 47, 33, 0, interlaced, 5},
    },
    {});

// One pixel: the start code, colour 1 and the end code.
const Bytes pixel = bytes({2, 2, 0x4C, 1, 0});
const Bytes screen = "GIF89a" + bytes({1, 0, 1, 0, 0x80, 0, 0, /* colours */ 0, 0, 0, 0, 0, 255});
const Bytes ownColours = bytes({0, 0, 0, 255, 0, 0});

Bytes image(int packed, const Bytes& colours)
{
    return ',' + bytes({0, 0, 0, 0, 1, 0, 1, 0, packed}) + colours + pixel;
}

// Page 0 draws colour 1 of its own table, red, which the extension before it makes transparent.
// Page 1 has to fall back to the screen's blue, opaque.
TEST(Gif, PagesKeepNothingOfThePageBefore)
{
    const Bytes clear = bytes({0x21, 0xF9, 4, 1, 0, 0, 1, 0});
    const Bytes text = bytes({0x21, 1, 3, ',', ';', '!', 0});
    const MemoryFile file(screen + clear + image(0x80, ownColours) + text + image(0, {}) + ';');
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    const Colour expected[] = {{255, 0, 0, 0}, {0, 0, 255, 255}};
    for (const int page : {0, 1}) {
        Picture picture;
        TVK_FILEINFO info;
        params.ImageWanted = page;
        ASSERT_EQ(tvkLoad(file.path().c_str(), &picture, &params, &info), tvkOk);
        EXPECT_EQ(info.NumberOfImages, 2);
        EXPECT_EQ(colourAt(picture, 0, 0), expected[page]);
        tvkFileInformationFree(&info);
    }
    TVK_FILEINFO info;
    ASSERT_EQ(tvkFileInformation(file.path().c_str(), -1, 0, &info), tvkOk);
    EXPECT_EQ(info.NumberOfImages, 2);
    tvkFileInformationFree(&info);
}

TEST(Gif, XmpPacketsEndWhereTheySay)
{
    const Bytes packet = "<?xpacket begin=''?><x:xmpmeta xmlns:x='a'/><?xpacket end='r'?>";
    // The packet has no block lengths, so a reader that skips by blocks needs this ramp: from a
    // byte of value v in it, a jump of v + 1 ends on the closing zero. At offset 2 stands 254, and
    // 2 + 255 = 257.
    Bytes trailer = "\1";
    for (int i = 255; i >= 0; --i)
        trailer += char(i);
    const MemoryFile file(screen + bytes({0x21, 0xFF, 11}) + "XMP DataXMP" + packet + trailer + '\0' +
                          image(0, {}) + ';');
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Flags = tvkLoadMetadata;
    Picture picture;
    ASSERT_EQ(tvkLoad(file.path().c_str(), &picture, &params, nullptr), tvkOk);
    const _tvk_metadatentry* const xmp = tvkMetadataGetConst(picture.Metadata, tvkMetaXmp);
    ASSERT_TRUE(xmp);
    EXPECT_EQ(Bytes(reinterpret_cast<const char*>(xmp->Data), size_t(xmp->Size)), packet);
}

}  // namespace
