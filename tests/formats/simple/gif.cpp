/*
 * Joins GIF files from strings of bytes and compares what the library loads from them with known
 * colours, page counts and flags. A file is the screen with its two shared colours, then
 * extensions and images in order, then a closing ';' that the callers add themselves. The order
 * matters, as clear() acts on the image that follows it. The tests write the result to a
 * MemoryFile and pick pages by ImageWanted, and one also sends a picture through save and load.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

typedef std::string Bytes;

void interlaced(TVK_SAVE_PARAMS& params)
{
    params.Interlaced = 1;
}

// One pixel: the start code, colour 1 and the end code.
const Bytes pixel = bytes({2, 2, 0x4C, 1, 0});
// The screen is 1 by 1, and 0x80 announces two shared colours, black and blue. The colour 1 in
// `pixel` is therefore blue in an image that brings no colours.
const Bytes screen = "GIF89a" + bytes({1, 0, 1, 0, 0x80, 0, 0, /* colours */ 0, 0, 0, 0, 0, 255});
const Bytes ownColours = bytes({0, 0, 0, 255, 0, 0});

// With `packed` 0 the image uses the screen's colours. 0x80 says that two colours of its own
// follow, so they must be passed too, or the pixel data would be taken for them.
Bytes image(int packed, const Bytes& colours)
{
    return ',' + bytes({0, 0, 0, 0, 1, 0, 1, 0, packed}) + colours + pixel;
}

// The colour is transparent in the next image.
Bytes clear(int colour)
{
    return bytes({0x21, 0xF9, 4, 1, 0, 0, colour, 0});
}

// The text carries the marks ',', ';' and '!' as data, so a reader must skip it by its length of 3
// and not look for the next mark. The comment comes in two blocks of one byte each, which belong
// together as "ab".
const Bytes text = bytes({0x21, 1, 3, ',', ';', '!', 0}), comment = bytes({0x21, 0xFE, 1, 'a', 1, 'b', 0});
const Colour blue = {0, 0, 255, 255};

// In the case with long codes they have 12 bits, lowest bits first: 00 18 00 01 08 is 0x800, 1 and
// 0x801, which are the start code, colour 1 and the end code.
const CaseRows rows(
    {
        {"gif", tvkTypeBit, 3, 2},
        {"gif", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"gif", tvkTypePalette, 1, 1},
        {"gif", tvkTypePalette, 301, 211},
        {"gif", tvkTypePalette, 47, 33, 0, interlaced, 5},
    },
    {
        {"gif",
         "two pages between extensions",
         screen + comment + text + image(0, {}) + clear(1) + image(0x80, ownColours) + ';',
         tvkTypePalette,
         1,
         1,
         {blue}},
        {"gif",
         "codes that are long from the start",
         screen + ',' + bytes({0, 0, 0, 0, 1, 0, 1, 0, 0, 11, 5, 0, 0x18, 0, 1, 8, 0}) + ';',
         tvkTypePalette,
         1,
         1,
         {blue}},
    });

// The page with its own red, transparent colour 1 stands before and after a plain page. If its
// palette or transparency were kept, the plain page would not come out as opaque blue.
TEST(Gif, PagesKeepNothingOfThePageBefore)
{
    const Bytes ownPage = clear(1) + image(0x80, ownColours), plainPage = image(0, {});
    const Colour own = {255, 0, 0, 0};
    const struct {
        Bytes pages;
        std::vector<Colour> expected;
    } versions[] = {
        {ownPage + text + plainPage + ownPage, {own, blue, own}},
        {plainPage + ownPage, {blue, own}},
    };
    MemoryFile file;  // the same one, so that nothing may be kept of its first version either
    for (const auto& version : versions) {
        // The comment stands behind the last page but is expected with each page, so reading must
        // go on past the wanted one.
        file.write(screen + version.pages + comment + ';');
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Flags = tvkLoadComments;
        const int pages = int(version.expected.size());
        for (params.ImageWanted = 0; params.ImageWanted < pages; ++params.ImageWanted) {
            Picture picture;
            TVK_FILEINFO info;
            ASSERT_EQ(tvkLoad(file.path().c_str(), &picture, &params, &info), tvkOk);
            EXPECT_EQ(info.NumberOfImages, pages);
            EXPECT_STREQ(info.Comment, "ab");
            EXPECT_EQ(colourAt(picture, 0, 0), version.expected[size_t(params.ImageWanted)]);
            tvkFileInformationFree(&info);
        }
        TVK_FILEINFO info;
        ASSERT_EQ(tvkFileInformation(file.path().c_str(), -1, 0, &info), tvkOk);
        EXPECT_EQ(info.NumberOfImages, pages);
        tvkFileInformationFree(&info);
    }
}

// Frames are not put together, so a source with such frames must be kept.
TEST(Gif, TellsWhichPagesAreOnlyAPartOfWhatIsSeen)
{
    // The disposal lies above the two lowest bits: control(2, 0) gives 8 and control(0, 1) gives
    // 1. The colour it names is 1, that of the only pixel, so the flag makes the whole page
    // see-through.
    const auto control = [](int disposal, int flags) {
        return bytes({0x21, 0xF9, 4, disposal << 2 | flags, 0, 0, 1, 0});
    };
    const int toBackground = 2, transparent = 1;
    const Bytes plain = image(0, {});
    Bytes wide = screen;
    // Byte 6, behind "GIF89a", is the low byte of the screen's width. The images stay one pixel
    // wide and no longer fill it.
    wide[6] = 2;
    // A see-through page needs the page before only if that one is still there. In "nothing below"
    // the first page is cleared to the background, so neither page is marked.
    const struct {
        const char* what;
        Bytes file;
        uint32_t first, second;
    } table[] = {
        {"whole pages", screen + plain + plain, 0, 0},
        {"narrower than the screen", wide + plain + plain, tvkPictureHoldsMore, tvkPictureHoldsMore},
        {"seen through", screen + plain + control(0, transparent) + plain, 0, tvkPictureHoldsMore},
        {"nothing below", screen + control(toBackground, 0) + plain + control(0, transparent) + plain, 0, 0},
        {"one page", wide + plain, 0, 0},
    };
    for (const auto& row : table) {
        // Set up anew for each row, because the inner loop moves ImageWanted on.
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        const MemoryFile file(row.file + ';');
        for (const uint32_t expected : {row.first, row.second}) {
            Picture picture;
            TVK_FILEINFO info;
            // The row with one page has no second page to load, so flags are compared only after a
            // load that worked.
            if (tvkLoad(file.path().c_str(), &picture, &params, &info) == tvkOk) {
                EXPECT_EQ(info.PictureFlags, expected) << row.what << params.ImageWanted;
            }
            tvkFileInformationFree(&info);
            ++params.ImageWanted;
        }
    }
}

TEST(Gif, ATransparentColourThatNoPixelHasHidesNothing)
{
    MemoryFile file(screen + clear(255) + image(0, {}) + ';');
    Picture picture, found;
    ASSERT_EQ(tvkLoad(file.path().c_str(), &picture, nullptr, nullptr), tvkOk);
    EXPECT_EQ(picture.TransparentIndex, -1);

    // The same when writing: 255 lies outside the two colours, and both pixels must come back
    // visible.
    Picture odd(tvkTypePalette, {{0, 1}});
    odd.colours({{255, 0, 0}, {0, 0, 255}}).transparent(255);
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("gif"));
    ASSERT_EQ(tvkSave(file.path().c_str(), &odd, &params), tvkOk);
    ASSERT_EQ(tvkLoad(file.path().c_str(), &found, nullptr, nullptr), tvkOk);
    EXPECT_EQ(difference(odd, found, 0), "");
}

TEST(Gif, XmpPacketsEndWhereTheySay)
{
    const Bytes packet = "<?xpacket begin=''?><x:xmpmeta xmlns:x='a'/><?xpacket end='r'?>";
    // The packet is not cut into blocks, so a reader that skips blocks takes its letters for
    // lengths and may land anywhere in this trailer. From there each length leads to the final
    // zero: 3, for example, skips 2, 1 and 0.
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
    // The size must match as well, so none of the trailer may be left on the packet.
    EXPECT_EQ(Bytes(reinterpret_cast<const char*>(xmp->Data), size_t(xmp->Size)), packet);
}

}  // namespace
