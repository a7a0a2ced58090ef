/*
 * Tests JPEG XL in both directions: files of ours are read by the programs djxl and cjxl and
 * theirs by us, and further pictures go through our writer and reader alone. The pictures are
 * painted here, given metadata blocks where a test needs them, saved with the parameters of one
 * helper, and compared after loading. Quality 100 must give the same cells back, while lower
 * qualities are compared with a wide tolerance. The last tests cover efforts at which the library
 * could end the program, and saves that are stopped midway.
 */
#include <fstream>

#include "libtvk/api/library.h"
#include "libtvk/core/process/program.h"
#include "tests/outside/loaded.h"
#include "tests/support/profiles.h"

namespace {

// Asks for each kind of metadata to be kept, so that a test just has to set the blocks on its
// picture.
TVK_SAVE_PARAMS withQuality(int quality, int effort = 3)
{
    TVK_SAVE_PARAMS params = savingAs("jpegxl");
    params.Quality = int16_t(quality);
    params.JpegXlEffort = int16_t(effort);
    params.Flags |= tvkSaveKeepIcc;
    params.KeepExif = params.KeepXmp = 1;
    return params;
}

TEST(JpegXl, AgreesWithTheFormatsOwnPrograms)
{
    const ExchangeFolder folder;
    const auto run = [&](const char* program, const std::vector<std::string>& arguments) {
        EXPECT_EQ(Program(program).run(
                      arguments, folder, [] { return false; }, 0),
                  tvkOk)
            << program;
    };
    for (const int type : {tvkTypeGrey, tvkTypeRgb, tvkTypeRgba}) {
        SCOPED_TRACE(type);
        Picture picture;
        paint(&picture, type, 47, 33);
        // The temporary stream is closed at the end of this statement, so the file is complete
        // before djxl opens it.
        std::ofstream(folder.file("ours.jxl")) << saved(picture, withQuality(100, 0));
        run("djxl", {"ours.jxl", "picture.png"});
        EXPECT_EQ(difference(picture, Loaded(folder.file("picture.png"), "png"), 0), "");
        // Distance 0 asks for no loss. The input is the picture that djxl has just written, so the
        // order of the two runs matters.
        run("cjxl", {"-d", "0", "-e", "2", "picture.png", "theirs.jxl"});
        const Loaded theirs(folder.file("theirs.jxl"), nullptr);
        EXPECT_EQ(theirs.Type, type);
        EXPECT_EQ(difference(picture, theirs, 0), "");
        EXPECT_FALSE(theirs.keepsSource());
        EXPECT_EQ(difference(picture, Loaded(MemoryFile(saved(picture, withQuality(97))), "jpegxl"), 100),
                  "");
    }
}

TEST(JpegXl, KeepsMetadataAndTurnsAsExifAsks)
{
    // A little-endian TIFF directory with one entry: tag 274, the orientation, holds the short 6,
    // which asks for a quarter turn clockwise.
    const std::string turned =
        bytes("Exif\0\0II*\0") + le32(8) + le16(1) + le16(274) + le16(3) + le32(1) + le32(6) + le32(0);
    const std::string xmp = "<x:xmpmeta>" + std::string(100000, ' ') + "</x:xmpmeta>";
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 4);
    setBlock(picture, tvkMetaExif, turned);
    setBlock(picture, tvkMetaXmp, xmp);
    setBlock(picture, tvkMetaIcc, linearProfile());
    const std::string file = saved(picture, withQuality(100));
    const Loaded found(MemoryFile(file), "jpegxl");
    ASSERT_EQ(found.Width, 4);
    // The turn makes 9 by 4 into 4 by 9 and takes the top left cell to the top right, column 3 of
    // row 0. The blocks must still come back unchanged, and the flag tells that the turn is done.
    EXPECT_EQ(colourAt(found, 3, 0), colourAt(picture, 0, 0));
    EXPECT_TRUE(found.info.PictureFlags & tvkPictureOrientationDone);
    for (const int type : {tvkMetaExif, tvkMetaXmp, tvkMetaIcc})
        EXPECT_TRUE(blockOf(found, type) == blockOf(picture, type)) << type;

    setBlock(picture, tvkMetaXmp, "<x:xmpmeta/>");
    // Few trials: libjxl takes megabytes for each profile that it unpacks, which is slow under the
    // sanitizers.
    for (const int quality : {100, 50})
        damage(saved(picture, withQuality(quality)), tvkFormatGetIndex("jpegxl"), 40);
}

TEST(JpegXl, LeavesOutADamagedProfile)
{
    std::string profile = linearProfile();
    // The new name has four letters too, so the offsets in the profile stay right and just the
    // green curve is missing.
    profile.replace(profile.find("gTRC"), 4, "lost");
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 4);
    setBlock(picture, tvkMetaIcc, profile);
    for (const int quality : {100, 97}) {
        const Loaded found(MemoryFile(saved(picture, withQuality(quality))), "jpegxl");
        EXPECT_EQ(difference(picture, found, 100), "");
        EXPECT_EQ(blockOf(found, tvkMetaIcc), "");
    }
}

TEST(JpegXl, IsNotReadWithMoreChannelsThanFitIntoMemory)
{
    // The header of a picture of 1500 by 1500 pixels with 75 further channels.
    const std::string file =
        "\xff\x0a\xda\x2e\x01\x57\x82" + std::string(9, '\xff') + '\x4f' + std::string(64, '\0');
    // At one byte each, 1500 * 1500 * 75 is 168,750,000 bytes, more than the limit of 128 MiB that
    // main sets.
    EXPECT_EQ(Loaded(MemoryFile(file), "jpegxl").result, tvkNoMemory);
}

TEST(JpegXl, MendsARenderingIntentInTheWrongByteOrder)
{
    std::string profile = linearProfile(), swapped = profile;
    // The ICC header holds the intent as four bytes from byte 64 on, the highest first. Intent 1
    // written the other way round would read as 0x01000000.
    const size_t intent = 64;
    profile.replace(intent, 4, bytes({0, 0, 0, 1}));
    swapped.replace(intent, 4, bytes({1, 0, 0, 0}));
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 4);
    setBlock(picture, tvkMetaIcc, swapped);
    const Loaded found(MemoryFile(saved(picture, withQuality(100))), "jpegxl");
    EXPECT_TRUE(blockOf(found, tvkMetaIcc) == profile);
}

// libjxl aborts the program over them when it takes most pains.
TEST(JpegXl, WritesPlainPictures)
{
    for (const int effort : {8, 9}) {
        const Picture point(tvkTypeRgb, {{255, 0, 0}}),
            page(tvkTypeGrey, Numbers(40, std::vector<int>(30, 255)));
        for (const Picture* const picture : {&point, &page})
            EXPECT_EQ(difference(*picture,
                                 Loaded(MemoryFile(saved(*picture, withQuality(100, effort))), "jpegxl"), 0),
                      "");
    }
}

// libjxl aborts the program at some places when its runner gives up.
TEST(JpegXl, StopsAtAnyMoment)
{
    const int threads = tvkGetOmpMaxThread();
    // The callback lowers a plain int, which needs no lock while a single thread works.
    tvkSetOmpMaxThread(1);
    Picture picture;
    paint(&picture, tvkTypeRgba, 260, 6);
    for (const int effort : {1, 7}) {
        TVK_SAVE_PARAMS params = withQuality(100, effort);
        params.Progress = [](int, int, void* left) { return int(--*static_cast<int*>(left) < 0); };
        short result = tvkStopped;
        // Each round lets the given number of progress calls pass and stops at the next one, until
        // a save gets to its end. The steps grow with the count, by 1 from 6 up to 40 and then by
        // 2, so that long saves do not take too many rounds.
        for (int calls = picture.Height; result == tvkStopped; calls += 1 + calls / 40) {
            int left = calls;
            params.ProgressData = &left;
            result = tvkSave(MemoryFile().path().c_str(), &picture, &params);
        }
        EXPECT_EQ(result, tvkOk);
    }
    tvkSetOmpMaxThread(threads);
}

}  // namespace
