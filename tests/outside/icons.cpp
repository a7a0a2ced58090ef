/*
 * Checks icon reading and writing by saving small pictures to bytes and loading them again. Where
 * a saved icon is not enough, its image is cut out from behind the directory and set into a new
 * directory or an icon library, whose offsets are worked out here by hand. Each load is compared
 * cell by cell with the picture it came from, and two of the tests pass their bytes on to the
 * damage trials.
 */
#include "tests/outside/loaded.h"

namespace {

std::string icon(const Picture& picture)
{
    return saved(picture, savingAs("ico"));
}

// Six bytes of header and one entry of 16. What follows them in a saved icon of one image is the
// image itself.
const size_t directorySize = 22;

TEST(Icons, ReadBackWhatWasWritten)
{
    for (const int type : {tvkTypeBit, tvkTypeGrey, tvkTypePalette, tvkTypeRgb, tvkTypeRgba}) {
        SCOPED_TRACE(type);
        Picture picture;
        paint(&picture, type, 13, 7, 11);
        if (type == tvkTypePalette)
            picture.transparent(0).ColorMap[0] = 0;
        const MemoryFile file(icon(picture));
        const Loaded own(file, "ico"), deep(file, "ico", [](auto&params) { params.IcoIn32bits = 1; });
        EXPECT_EQ(deep.Type, tvkTypeRgba);
        // Cells are counted row by row, so 20 is column 7 of row 1. Where the alpha is 0 the
        // colour may differ, and just the alpha must come back.
        for (int i = 0; i < 13 * 7; ++i) {
            const Colour expected = colourAt(picture, i % 13, i / 13);
            for (const Colour& found : {colourAt(own, i % 13, i / 13), colourAt(deep, i % 13, i / 13)})
                ASSERT_TRUE(expected[3] ? found == expected : found[3] == 0) << i;
        }
        damage(file.read(), tvkFormatGetIndex("ico"), 120);
    }
}

TEST(Icons, NameTheLargestAndThenDeepestAsBest)
{
    const Picture small(tvkTypeRgba, {{1, 2, 3, 4}}), flat(tvkTypeGrey, {{1, 2}}),
        deep(tvkTypeRgb, {{1, 2, 3, 4, 5, 6}});
    const std::string images[] = {icon(small).substr(directorySize), icon(flat).substr(directorySize),
                                  saved(deep, savingAs("png")), icon(flat).substr(directorySize)};
    std::string directory = le16(0) + le16(1) + le16(4), rest;
    for (const std::string& image : images) {
        // The eight zeros leave size and depth blank, so the entry gives no help in choosing the
        // best. The offset must be taken before the image joins the rest: the first is 6 + 4 * 16
        // = 70.
        directory +=
            std::string(8, 0) + le32(uint32_t(image.size())) + le32(uint32_t(6 + 4 * 16 + rest.size()));
        rest += image;
    }
    const Loaded found(MemoryFile(directory + rest), "ico", page(2));
    EXPECT_EQ(found.info.NumberOfImages, 4);
    EXPECT_EQ(found.info.BestIcon, 2);
    EXPECT_EQ(difference(deep, found, 0), "");
}

TEST(IconLibraries, AreDrawnOnWhite)
{
    const std::string file = icon(Picture(tvkTypeRgba, {{255, 0, 0, 255, 9, 9, 9, 0}})),
                      image = file.substr(directorySize);
    const std::string group = le16(0) + le16(1) + le16(1) + std::string(12, 0) + le16(7);
    const auto padded = [](std::string text, size_t size) { return text.resize(size), text; };
    const std::string stub = padded("MZ", 60) + le32(64), resources = padded(group, 32) + image;
    const auto type = [](int number, int place, int name) {
        return le16(0x8000 | number) + le16(1) + le32(0) + le16(place) + le16(99) + le16(0) +
               le16(0x8000 | name) + le32(0);
    };
    // Places count in units of 1 << 4 = 16 bytes: the group at 16 * 16 = 256, where the padding
    // ends, and the icon at 18 * 16 = 288.
    const std::string ne =
        padded(stub + padded("NE", 36) + le16(38) + le16(4) + type(14, 16, 1) + type(3, 18, 7), 256) +
        resources;
    const auto folder = [](int count) { return std::string(14, 0) + le16(count); };
    const auto entry = [](int name, int place) { return le32(name) + le32(0x80000000 | place); };
    // Places of folders count from the start of the tree, which takes 144 bytes. The group follows
    // at 144 and the image 32 bytes later at 176. The section header maps address 0x1000 to byte
    // 320 of the file, so the image lies at 496.
    const std::string tree = folder(2) + entry(3, 32) + entry(14, 56) + folder(1) + entry(7, 80) + folder(1) +
                             entry(1, 104) + folder(1) + le32(0) + le32(128) + folder(1) + le32(0) +
                             le32(136) + le32(0x1000 + 176) + le32(uint32_t(image.size())) +
                             le32(0x1000 + 144) + le32(20);
    const std::string pe =
        padded(stub + padded(bytes("PE\0\0\0\0\1"), 20) + le32(136) + padded(le16(0x20B), 128) +
                   le32(0x1000) + le32(0) + std::string(12, 0) + le32(0x1000) + le32(512) + le32(320),
               320) +
        tree + resources;
    for (const std::string& library : {ne, pe, file}) {
        const Loaded found(MemoryFile(library), "icl", page(5));
        EXPECT_EQ(difference(Picture(tvkTypeRgb, {{255, 0, 0, 255, 255, 255}}), found, 0), "");
        damage(library, tvkFormatGetIndex("icl"), 500);
    }
}

}  // namespace
