// The simple formats, whose writers put out bytes without asking: what cannot be a whole file is no success.
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

// A largestSide of 0 leaves a format out of the test of sides, but not out of the one of the full
// disk.
const struct {
    const char* format;
    int type;
    int largestSide = 0;  // that its numbers hold
} writers[] = {
    {"gif", tvkTypeGrey, 65535},    {"bmp", tvkTypeGrey, 65535}, {"bmp565", tvkTypeRgb},
    {"tga", tvkTypeGrey, 65535},    {"iff", tvkTypeGrey, 65535}, {"pcx", tvkTypeGrey, 65534},
    {"dcx", tvkTypeGrey, 65534},    {"ico", tvkTypeGrey, 256},   {"xpm", tvkTypeGrey},
    {"pnm", tvkTypeGrey},           {"xbm", tvkTypeBit},         {"dds", tvkTypeRgb, 32768},
    {"biorad", tvkTypeGrey, 65535}, {"kro", tvkTypeGrey},
};

short save(const std::string& path, const char* format, int type, int width, int height)
{
    Picture picture;
    paint(&picture, type, width, height);
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex(format));
    // These switches are set for all formats alike, so a row of the table needs no options of its
    // own.
    params.Compression = params.PnmAscii = params.Os2Header = 1;
    return tvkSave(path.c_str(), &picture, &params);
}

TEST(SimpleWriters, TellOfAFullDisk)
{
    // /dev/full can be opened but fails when written to. With 3 x 2 pixels, a writer that buffers
    // meets the error only when it flushes, and that late failure has to be told too.
    for (const auto& row : writers)
        EXPECT_EQ(save("/dev/full", row.format, row.type, 3, 2), tvkDiskFull) << row.format;
}

TEST(SimpleWriters, RefuseSidesThatTheirNumbersDoNotHold)
{
    for (const auto& row : writers) {
        if (!row.largestSide)
            continue;
        SCOPED_TRACE(row.format);
        // The old content shows whether a refusal leaves the file untouched: for ico a side of 257
        // must not change it, and 256 must then be saved over it.
        const MemoryFile file("old");
        EXPECT_EQ(save(file.path(), row.format, row.type, row.largestSide + 1, 1), tvkWrongSize);
        EXPECT_EQ(file.read(), "old");
        EXPECT_EQ(save(file.path(), row.format, row.type, row.largestSide, 1), tvkOk);
    }
}

TEST(SimpleWriters, SayThatACommentIsTooLong)
{
    for (const char* const format : {"gif", "tga"})
        for (const size_t length : {254, 255}) {
            SCOPED_TRACE(format + std::to_string(length));
            std::string comment(length, 'x');
            Picture picture;
            paint(&picture, tvkTypeGrey, 3, 2);
            picture.Comment = comment.data();
            TVK_SAVE_PARAMS params;
            tvkDefaultSaveParams(&params);
            params.Format = int16_t(tvkFormatGetIndex(format));
            const MemoryFile file;
            // With 255 characters the comment is dropped although saving succeeds; the loss is
            // told through this value.
            uint32_t lost = 0;
            EXPECT_EQ(tvkSave(file.path().c_str(), &picture, &params, &lost), tvkOk);
            // The string owns the text, so the picture gives the pointer up before either goes out
            // of scope.
            picture.Comment = nullptr;
            const bool isKept = length < 255;
            EXPECT_EQ(lost, isKept ? 0u : uint32_t(tvkPartComment));
            EXPECT_EQ(file.read().find(comment) != std::string::npos, isKept);
        }
}

}  // namespace
