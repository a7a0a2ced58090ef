// The writers of Degas, HRU and PABX files.
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/save.h"
#include "tests/special/cases.h"
#include "tests/special/loading.h"

namespace {

const struct {
    const char *format, *name;
    int type, width, height, colours;
    // Half a step of the coarse scale, rounded up: 255 / 7 / 2 gives 19 for 3 bits, 255 / 15 / 2
    // gives 9 for 4.
    int tolerance;  // the machines have 3 or 4 bits a channel
    const char* otherReader = nullptr;
} pictures[] = {
    {"degas", "a.pi1", tvkTypePalette, 320, 200, 11, 19, "pi1toppm"},
    {"degas", "a.pi2", tvkTypePalette, 640, 200, 4, 19},
    {"degas", "a.pi3", tvkTypeBit, 640, 400, 2, 0, "pi3topbm"},
    {"degas", "a.pi4", tvkTypeGrey, 320, 480, 256, 9},
    {"degas", "a.pi5", tvkTypePalette, 640, 480, 16, 9},
    {"degas", "a.pi6", tvkTypeBit, 1280, 960, 2, 0},
    {"hru", "a.hru", tvkTypeBit, 47, 33, 2, 0},
    {"hru", "a.hru", tvkTypeGrey, 47, 33, 256, 0},
    {"hru", "a.hru", tvkTypePalette, 47, 33, 2, 0},
    {"pabx", "a.pix", tvkTypePalette, 47, 33, 64, 0},
};

TEST(OldWriters, WriteWhatIsReadBack)
{
    for (const auto& row : pictures) {
        SCOPED_TRACE(row.name);
        Picture picture;
        paint(&picture, row.type, row.width, row.height, row.colours);
        // A new folder for each row, because a.hru occurs repeatedly and a link cannot be made
        // twice under one name.
        Folder folder;
        folder.add(row.name, written(row.format, picture));
        EXPECT_EQ(difference(picture, Loaded(folder.path(row.name)).picture, row.tolerance), "");

        TVK_SAVE_PARAMS params;
        tvkDefaultSaveParams(&params);
        params.Format = int16_t(tvkFormatGetIndex(row.format));
        // On Linux each write to this device fails for lack of space, so the writer has to notice
        // and report it.
        EXPECT_EQ(tvkSave("/dev/full", &picture, &params), tvkDiskFull);

        if (!row.otherReader)
            continue;
        const std::string converted = folder.path("converted.pnm");
        // A converter that is not installed fails here too, and ends the test for the remaining
        // rows.
        ASSERT_EQ(
            system((std::string(row.otherReader) + " <" + folder.path(row.name) + " >" + converted).c_str()),
            0);
        EXPECT_EQ(difference(picture, Loaded(converted).picture, row.tolerance), "");
    }
}

TEST(OldWriters, RefuseWhatTheFormatCannotHold)
{
    // Each row breaks one limit: 16 colours where 640 by 200 has 4, a width that is no screen's,
    // one colour more than the 64 written above, and a width beyond 16 bits.
    const struct {
        const char* format;
        int width, height, colours;
    } refused[] = {
        {"degas", 640, 200, 16}, {"degas", 321, 200, 16}, {"pabx", 3, 2, 65}, {"hru", 65536, 1, 2}};
    for (const auto& row : refused) {
        Picture picture;
        paint(&picture, tvkTypePalette, row.width, row.height, row.colours);
        // An empty string is how written reports the refusal.
        EXPECT_EQ(written(row.format, picture), "") << row.format;
    }
}

}  // namespace
