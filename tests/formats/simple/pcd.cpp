/*
 * Builds the smallest Photo CD picture in memory, white with a single black corner, and checks its
 * pixels, the flag for larger resolutions and the turning. The corner shows which way a picture
 * was turned.
 */
#include <gtest/gtest.h>

#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

const int width = 192, height = 128;
const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255};

// The smallest resolution, all white but for the first pixel.
std::string file(int turns)
{
    // The picture starts at 0x2000. Two rows of brightness share one row each of the two colour
    // parts, which have half the width. 156 and 137 are their neutral values, so only the
    // brightness decides between white and black.
    std::string content(0x2000, '\0');
    content.replace(2048, 7, "PCD_IPI");
    content[0xE02] = char(turns);
    for (int y = 0; y < height; y += 2)
        content += std::string(2 * width, char(182)) + std::string(width / 2, char(156)) +
                   std::string(width / 2, char(137));
    content[0x2000] = 0;
    return content;
}

std::vector<Colour> pixels()
{
    std::vector<Colour> all(width * height, white);
    all[0] = black;
    return all;
}

const CaseRows rows({}, {{"pcd", "smallest", file(0), tvkTypeRgb, width, height, pixels(), false,
                          tvkPictureHoldsMore}});

TEST(PhotoCd, TellsOfTheResolutionsThatAreNotRead)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.PcdBase = 2;
    const std::pair<size_t, uint32_t> table[] = {{788480, 0}, {1500000, tvkPictureHoldsMore}};
    for (const auto& [size, flags] : table) {
        // The added bytes are zeros in both rows of the table, so only the length of the file can
        // tell whether a larger resolution is there.
        std::string content = file(0);
        content.resize(size);
        Picture found;
        TVK_FILEINFO info;
        // The temporary MemoryFile lives until the load has returned, so its path stays valid for
        // the call.
        ASSERT_EQ(tvkLoad(MemoryFile(content).path().c_str(), &found, &params, &info), tvkOk);
        EXPECT_EQ(info.PictureFlags, flags);
        tvkFileInformationFree(&info);
    }
}

TEST(PhotoCd, TurnsPicturesUpright)
{
    // One turn is a quarter to the left: the first pixel goes from the upper left to the lower
    // left corner, at 0, 191 in a picture of 128 by 192.
    const struct {
        int turns, width, height, x, y;  // where the first pixel comes to lie
    } cases[] = {
        {1, height, width, 0, width - 1},
        {2, width, height, width - 1, height - 1},
        {3, height, width, height - 1, 0},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.turns);
        // The variable hides the function of the same name even in its own initializer, hence the
        // `::`.
        const MemoryFile file(::file(row.turns));
        Picture found;
        ASSERT_EQ(tvkLoad(file.path().c_str(), &found, nullptr, nullptr), tvkOk);
        EXPECT_EQ(found.Width, row.width);
        EXPECT_EQ(found.Height, row.height);
        EXPECT_EQ(colourAt(found, row.x, row.y), black);
    }
}

}  // namespace
