// More readers must not mean more harm: what is no picture of theirs is refused, or its source is kept.
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/special/cases.h"
#include "tests/special/loading.h"

namespace {

// Offers files that belong to no specialist under the extension of each readable format, and fails
// when one is loaded without error or flag. Noise from fixed seeds, plain text and a zip header
// serve as bait, while a tiff must give the same picture under whatever name. Further tests cover
// huge sizes claimed by tiny files and a picture found between other bytes.
std::string noise(size_t size, unsigned seed)
{
    std::mt19937 random(seed);
    std::string content = zeros(size);
    for (char& byte : content)
        byte = char(random());
    return content;
}

std::string text(const std::string& start)
{
    std::string content = start;
    for (int line = 0; line < 300; ++line)
        content += "Line " + std::to_string(line) + ": the quick brown fox jumps over the lazy dog.\n";
    return content;
}

std::set<std::string> allExtensions()
{
    // The set drops extensions shared by formats, and "unknown" stands for a name without a
    // reader. Each list ends with an empty string.
    std::set<std::string> extensions = {"unknown"};
    TVK_FORMATINFO format;
    for (int i = 0; tvkFormatGetInfo(i, &format) == 0; ++i)
        for (int n = 0; format.Readable && *format.Extensions[n]; ++n)
            extensions.insert(format.Extensions[n]);
    return extensions;
}

TEST(Specialists, LeaveForeignFilesAlone)
{
    const std::map<std::string, std::string> files = {
        {"short-noise", noise(3001, 1)},
        {"noise", noise(70001, 2)},
        {"text", text("")},
        {"text-b", text("Before all else\n")},
        {"text-g", text("Good morning\n")},
        {"text-vi", text("VIII. ANNEX\n")},
        {"notice", text("(c) ACME Ltd 2004\r\n").substr(0, 3000)},
        {"zip", bytes("PK\3\4\x14\0\0\0\x08\0") + noise(20001, 3)},
        {"tiff", commonFile("tiff") + noise(5001, 4)},
    };
    for (const std::string& extension : allExtensions()) {
        Folder folder;
        for (const auto& [kind, content] : files) {
            // The content stays the same and only the name changes, so a failure points to the
            // reader chosen by extension.
            const std::string name = kind + '.' + extension;
            folder.add(name, content);
            const Loaded found(folder.path(name));
            if (kind == "tiff")
                EXPECT_EQ(difference(loadedAs("a.tif", content).picture, found.picture, 0), "")
                    << name << ": " << found.format;
            else
                EXPECT_TRUE(found.result != tvkOk || found.flags) << name << " is read as " << found.format;
        }
    }
}

TEST(Specialists, RefuseBombs)
{
    EXPECT_EQ(loadedAs("a.b_w", "B&W256" + be16(15000) + be16(15000) + "rows").result, tvkNotRecognised);
    // The pixels start at 58, after 54 bytes of headers and one colour of 4. Four run-length
    // bytes, one pixel and the end mark, stand for 30000 x 30000 pixels.
    const std::string bitmap = "BM" + zeros(8) + le32(58) + le32(40) + le32(30000) + le32(30000) + le16(1) +
                               le16(8) + le32(1) + zeros(12) + le32(1) + zeros(8) + bytes({1, 0, 0, 1});
    EXPECT_EQ(loadedAs("a.bms", "BMSWinPlay" + zeros(6) + bitmap).result, tvkNotRecognised);
}

TEST(Specialists, KeepTheFileAroundAPictureFoundInside)
{
    const Loaded found = loadedAs("a.unknown", "header" + commonFile("jpeg") + zeros(512));
    // The format "*" tells that no named format claimed the file; both flags warn that the picture
    // is not the whole of it.
    EXPECT_EQ(found.format, "*");
    EXPECT_EQ(found.flags, tvkPicturePreview | tvkPictureHoldsMore);
}

}  // namespace
