// Formats whose libraries come from the plug-in folder alone.
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/jpegfile.h"
#include "tests/support/memoryfile.h"

namespace {

// Starts the library anew for each test with the folder TestPlugins, and once more afterwards
// without it, so that later tests do not see its formats.
class Plugins : public testing::Test {
protected:
    void SetUp() override { lookIn((tvkPluginsGetPathname() + std::string("../TestPlugins")).c_str()); }
    void TearDown() override { lookIn(nullptr); }

    static void lookIn(const char* folder)
    {
        // The library is shut down before the folder changes and started after it, because
        // plug-ins are looked for at the start.
        tvkExitLibrary();
        tvkSetPluginsPathname(folder);
        tvkInitLibraryEx(true);
    }
};

TEST_F(Plugins, ReadAndWriteFlif)
{
    for (const int type : {tvkTypeRgb, tvkTypeBgra}) {
        Picture picture, found;
        paint(&picture, type, 47, 33);
        TVK_SAVE_PARAMS saving;
        tvkDefaultSaveParams(&saving);
        saving.Format = int16_t(tvkFormatGetIndex("flif"));
        MemoryFile file;
        ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &saving), tvkOk);
        TVK_LOAD_PARAMS loading;
        tvkDefaultLoadParams(&loading);
        loading.Format = saving.Format;
        ASSERT_EQ(tvkLoad(file.path().c_str(), &found, &loading, nullptr), tvkOk);
        // Both types come back as RGBA. The pixels must still agree exactly, hence the tolerance
        // of 0.
        EXPECT_EQ(found.Type, tvkTypeRgba);
        EXPECT_EQ(difference(picture, found, 0), "");

        saving.Quality = 90;  // the library refuses
        EXPECT_EQ(tvkSave(file.path().c_str(), &picture, &saving), tvkWriteError);
        // Nothing but a header, with no picture behind it. The answer must be tvkNoMemory, not
        // that of an unknown format.
        file.write(bytes("FLIF41\217\377\377\377\177\217\377\377\377\177"));
        Picture none;
        EXPECT_EQ(tvkLoad(file.path().c_str(), &none, &loading, nullptr), tvkNoMemory);
    }
}

TEST_F(Plugins, SayWhenAFlifFileHoldsMoreThanItsPicture)
{
    const std::pair<std::string, uint32_t> headers[] = {
        {"FLIF41", 0}, {"FLIF42", tvkPictureFiner}, {"FLIFT1", tvkPictureHoldsMore}};
    for (const auto& [header, flags] : headers) {
        // There is no picture data after these few bytes, so the flags have to come from the
        // header alone.
        const MemoryFile file(header + bytes("\0\0rgba"));
        TVK_FILEINFO info;
        ASSERT_EQ(tvkFileInformation(file.path().c_str(), tvkFormatGetIndex("flif"), 0, &info), tvkOk);
        // Other flags are masked out and do not matter here.
        EXPECT_EQ(info.PictureFlags & (tvkPictureFiner | tvkPictureHoldsMore), flags) << header;
        tvkFileInformationFree(&info);
    }
}

TEST_F(Plugins, UnpackJpegFiles)
{
    // The content is an ordinary JPEG file behind three letters, so the width of 5 shows that the
    // unpacked data reached the JPEG reader.
    MemoryFile file("PJG" + makeJpeg({5, 4, 128, 1}));
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("pjg"));
    Picture found;
    TVK_FILEINFO info;
    ASSERT_EQ(tvkLoad(file.path().c_str(), &found, &params, &info), tvkOk);
    EXPECT_EQ(found.Width, 5);
    EXPECT_STREQ(info.Description, "PackJpeg");
    tvkFileInformationFree(&info);
    // Without the letters at the start the same file must be refused.
    file.write("something else");
    Picture none;
    EXPECT_EQ(tvkLoad(file.path().c_str(), &none, &params, nullptr), tvkNotRecognised);
}

}  // namespace
