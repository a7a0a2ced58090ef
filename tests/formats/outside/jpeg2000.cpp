/*
 * Checks that JPEG 2000 pictures survive saving and loading, and that files from elsewhere show
 * the right pixels. The rows hand CaseRows first the pictures to save, then finished files with
 * their expected pixels. The tests after them mostly save a picture, append to its bytes or change
 * them, and load the result through a MemoryFile. Such changes find their place by a box name or
 * marker, so they rely on the layout that the encoder writes.
 */
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"
#include "tests/support/memoryfile.h"

namespace {

void lossy(TVK_SAVE_PARAMS& params)
{
    params.Quality = 50;
}
void ratio(TVK_SAVE_PARAMS& params)
{
    params.Quality = 0;
    params.Jp2kRatio = 2;
}

// Made with opj_compress.
const std::string twoComponents = bytes(
    "\377O\377Q\0\54\0\0\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0\0\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0\0\0\2\7\1\1\7\1"
    "\1\377R\0\14\0\0\0\1\0\0\4\4\0\1\377\134\0\4\100\100\377d\0\5\0\1x\377\220\0\12\0\0\0\0\0\23\0\1"
    "\377\223\307\324\2\10\200\377\331");
// Levels of 4 bits end at 15, and 255 / 15 = 17, so the 85 expected below is level 5.
const std::string fourBits = bytes(
    "\377O\377Q\0)\0\0\0\0\0\3\0\0\0\1\0\0\0\0\0\0\0\0\0\0\0\3\0\0\0\1\0\0\0\0\0\0\0\0\0\1\3\1\1"
    "\377R\0\14\0\0\0\1\0\0\4\4\0\1\377\134\0\4@ \377\220\0\12\0\0\0\0\0\24\0\1\377\223\337 0\5\353"
    "?\377\331");

const CaseRows rows(
    {
        {"jp2", tvkTypeRgb},
        {"jp2", tvkTypeAbgr, 3, 2, 0, {}, 256, tvkTypeRgba},
        {"jp2", tvkTypeGrey, 1, 1},
        {"jp2", tvkTypeGrey, 47, 33, 6, lossy},
        {"jp2", tvkTypeBgr, 47, 33, 30, ratio, 256, tvkTypeRgb},
    },
    {{"jp2", "grey with alpha", twoComponents, tvkTypeRgba, 1, 1, {{80, 80, 80, 128}}},
     {"jp2",
      "four bits",
      fourBits,
      tvkTypeGrey,
      3,
      1,
      {{0, 0, 0, 255}, {255, 255, 255, 255}, {85, 85, 85, 255}}}});

TEST(Jpeg2000, LowestQualityStillShowsThePicture)
{
    const MemoryFile file(saved({"jp2", tvkTypeRgb, 47, 33, 0, [](auto& params) { params.Quality = 1; }}));
    Picture found;
    load(file.path(), "jp2", &found);
    // Compares two columns near the edges, not exact pixels, which quality 1 would not keep. An
    // evenly coloured picture gives 0 and fails.
    EXPECT_GT(colourAt(found, 44, 16)[0] - colourAt(found, 2, 16)[0], 150);  // red rises to the right
}

TEST(Jpeg2000, BoxesHoldMetadata)
{
    const auto box = [](const std::string& id, const std::string& content) {
        // The length counts itself and the type, 4 bytes each: with an id of 16 bytes and the 14
        // bytes of tiff it is 38.
        return be32(uint32_t(8 + id.size() + content.size())) + "uuid" + id + content;
    };
    const std::string tiff = bytes("II*\0\10\0\0\0\0\0\0\0\0\0"), xmp = "<x:xmpmeta/>";
    const MemoryFile file(saved({"jp2", tvkTypeRgb}) + box("JpgTiffExif->JP2", tiff) +
                          box("\xBE\x7A\xCF\xCB\x97\xA9\x42\xE8\x9C\x71\x99\x94\x91\xE3\xAF\xAC", xmp));
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Flags = tvkLoadMetadata;
    Picture found;
    ASSERT_EQ(tvkLoad(file.path().c_str(), &found, &params, nullptr), tvkOk);
    const auto blockOf = [&](tvkMetadataType type) {
        const _tvk_metadatentry* const entry = tvkMetadataGetConst(found.Metadata, type);
        // A missing block becomes an empty string, so the comparisons below fail without touching
        // a null entry.
        return entry ? std::string(reinterpret_cast<const char*>(entry->Data), size_t(entry->Size)) : "";
    };
    // The box holds the bare TIFF block; the loader has to put the Exif signature before it.
    EXPECT_EQ(blockOf(tvkMetaExif), bytes("Exif\0\0") + tiff);
    EXPECT_EQ(blockOf(tvkMetaXmp), xmp);
}

TEST(Jpeg2000, ConvertsOtherColourSpaces)
{
    // The stored numbers are saved as if they were red, green and blue, then the file is
    // relabelled. In the second row, 138 is L* 54 (138 * 100 / 255), 249 is a* 81 ((249 - 128) *
    // 170 / 255) and 185 is b* 70 ((185 - 96) * 200 / 255), which is red.
    const struct {
        uint32_t space;
        std::vector<int> stored;
        Colour shown;  // nothing for those that are refused
    } rows[] = {
        {14, {255, 128, 96}, {255, 255, 255, 255}},  // CIE L*a*b*
        {14, {138, 249, 185}, {255, 0, 0, 255}},
        {18, {76, 85, 255}, {255, 0, 0, 255}},  // YCbCr by its usual number, and by two others
        {24, {76, 85, 255}, {255, 0, 0, 255}},
        {3, {76, 85, 255}, {255, 0, 0, 255}},
        {13, {1, 2, 3}, {}},
    };
    TVK_SAVE_PARAMS saving;
    tvkDefaultSaveParams(&saving);
    saving.Format = int16_t(tvkFormatGetIndex("jp2"));
    saving.Quality = 100;
    for (const auto& row : rows) {
        const Picture stored(tvkTypeRgb, {row.stored});
        const MemoryFile sRgb;
        ASSERT_EQ(tvkSave(sRgb.path().c_str(), &stored, &saving), tvkOk);
        std::string content = sRgb.read();
        // After the four letters come three single bytes (method, precedence, approximation), then
        // the number of the colour space, hence 7.
        content.replace(content.find("colr") + 7, 4, be32(row.space));
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        Picture found;
        const short result = tvkLoad(MemoryFile(content).path().c_str(), &found, &params, nullptr);
        // An empty colour marks a refused space, so success and a non-empty colour must go
        // together.
        ASSERT_EQ(result == tvkOk, row.shown != Colour{}) << row.space;
        for (size_t c = 0; c < 4 && result == tvkOk; ++c)
            EXPECT_NEAR(colourAt(found, 0, 0)[c], row.shown[c], 3) << row.space;
    }
}

TEST(Jpeg2000, AFileOfOneResolutionIsNotReduced)
{
    std::string content = saved({"jp2", tvkTypeGrey});
    // Marker and length take 2 bytes each, the style 1, progression 1, layers 2 and the component
    // transform 1, which makes 9.
    const size_t halvings = content.find("\xFF\x52") + 9;  // in the marker of the coding style
    content[halvings] = 0;
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Flags = tvkLoadReduced;
    params.WantedWidth = params.WantedHeight = 8;
    Picture found;
    ASSERT_EQ(tvkLoad(MemoryFile(content).path().c_str(), &found, &params, nullptr), tvkOk);
    // Although 8 by 8 would do, there is no smaller resolution to deliver, so the full width comes
    // back. The pixels are not compared, since the changed byte no longer fits the coded data.
    EXPECT_EQ(found.Width, 47);
}

}  // namespace
