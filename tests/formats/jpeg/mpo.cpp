/*
 * Builds a file of two JPEG pictures, with an index among the markers of the first, and loads each
 * by its page number. The lengths and places in file() are sums over the parts of the index, so a
 * change to its layout must be carried into them.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/jpegfile.h"
#include "tests/support/memoryfile.h"

namespace {

std::string entry(int tag, uint32_t count, uint32_t value)
{
    // 12 bytes in all, which the 2 * 12 in file() counts on.
    return le16(tag) + le16(4) + le32(count) + le32(value);
}

// Two pictures. The index claims `claimed`, and places count from its own start.
std::string file(uint32_t claimed = 2)
{
    const std::string first = makeJpeg({1, 1, 50, 1}), second = makeJpeg({1, 1, 200, 1});
    const std::string exif = std::string("Exif\0\0II", 8);
    const std::string before = bytes({0xFF, 0xD8, 0xFF, 0xE1, 0, int(exif.size()) + 2}) + exif +
                               bytes({0xFF, 0xFE, 0, 5}) + "abc" + bytes({0xFF, 0xE2, 0, 6 + 8 + 30 + 32}) +
                               std::string("MPF\0", 4);
    const std::string rest = first.substr(2);  // behind its start marker
    // The list of pictures starts at 8 + 2 + 24 + 4 = 38. Its two items of 16 bytes end the index
    // at 70; with 2 bytes of length and 4 of MPF that makes the 76 of the segment.
    const uint32_t entries = 8 + 2 + 2 * 12 + 4;
    const std::string index = std::string("II*\0", 4) + le32(8) + le16(2) + entry(0xB001, 1, claimed) +
                              entry(0xB002, 32, entries) + le32(0) + std::string(16, '\0') + le32(0) +
                              le32(uint32_t(second.size())) + le32(uint32_t(entries + 32 + rest.size())) +
                              le32(0);
    return before + index + rest + second;
}

const CaseRows rows({}, {{"mpo", "two pictures", file(), tvkTypeGrey, 1, 1, {{50, 50, 50, 255}}}});

TEST(Mpo, ReadsEachPicture)
{
    // The larger claim doesn't fit a signed 32-bit number, while the list still has room for two,
    // so two must be counted.
    for (const uint32_t claimed : {2u, 4000000000u})
        for (const int page : {0, 1}) {
            SCOPED_TRACE(page);
            TVK_LOAD_PARAMS params;
            tvkDefaultLoadParams(&params);
            params.Format = int16_t(tvkFormatGetIndex("mpo"));
            params.ImageWanted = page;
            params.Flags = tvkLoadMetadata;
            Picture picture;
            TVK_FILEINFO facts;
            ASSERT_EQ(tvkLoad(MemoryFile(file(claimed)).path().c_str(), &picture, &params, &facts), tvkOk);
            EXPECT_EQ(facts.NumberOfImages, 2);
            EXPECT_EQ(colourAt(picture, 0, 0)[0], page ? 200 : 50);
            // The Exif block stands only in front, yet the second page has to come with it too.
            EXPECT_TRUE(tvkMetadataGetConst(picture.Metadata, tvkMetaExif));
            tvkFileInformationFree(&facts);
        }
}

}  // namespace
