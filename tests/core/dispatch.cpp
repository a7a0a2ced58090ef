// Which reader gets a file, and what callers may ask about formats.
#include <gtest/gtest.h>

#include <strings.h>

#include <clocale>
#include <filesystem>
#include <fstream>

#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/core/formattable.h"
#include "libtvk/core/module.h"
#include "libtvk/core/plainlocale.h"
#include "tests/support/files.h"
#include "tests/support/jpegfile.h"
#include "tests/support/picture.h"

namespace {

// Each test gets its own folder and a library initialised for it. temporary has to stay above
// folder, which is built from its path.
struct Library : testing::Test {
    const TemporaryFolder temporary;
    const std::string folder = temporary.path() + '/';

    Library() { tvkInitLibraryEx(true); }
    ~Library() override { tvkExitLibrary(); }

    // Returns the path even if nothing could be written: "a.b/c" has no parent folder, and tvkLoad
    // has to report that itself.
    std::string file(const char* name, const std::string& content) const
    {
        std::ofstream(folder + name, std::ios::binary) << content;  // some names are meant to fail
        return folder + name;
    }
};

TEST_F(Library, FindsTheReaderOfAFile)
{
    const std::string jpeg = makeJpeg({});
    // The same JPEG data under several names shows what decides. As "wrong.png" it loads with
    // flags 0, by its content, but is refused with tvkLoadByExtension. A forced format that
    // doesn't fit is refused too, although name and content agree.
    const struct {
        const char *name, *forced;
        std::string content;
        uint32_t flags;
        int answer;
    } rows[] = {
        {"a.jpg", nullptr, jpeg, tvkLoadByExtension, tvkOk},
        {"a.JPG", nullptr, jpeg, tvkLoadByExtension, tvkOk},
        {"a.b/c", nullptr, jpeg, 0, tvkCannotOpen},
        {"wrong.png", nullptr, jpeg, 0, tvkOk},
        {"wrong.png", nullptr, jpeg, tvkLoadByExtension, tvkNotRecognised},
        {"without", nullptr, jpeg, 0, tvkOk},
        {"a.jpg", "png", jpeg, 0, tvkNotRecognised},
        {"text.jpg", nullptr, "no picture at all", 0, tvkNotRecognised},
        {"empty.jpg", nullptr, "", 0, tvkCorrupt},
        {"", nullptr, "", 0, tvkCannotOpen},  // the folder itself
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(std::string(row.name) + ", flags " + std::to_string(row.flags));
        const std::string path = file(row.name, row.content);
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Flags = row.flags;
        if (row.forced)
            params.Format = int16_t(tvkFormatGetIndex(row.forced));
        Picture picture;
        // Nothing is filled in here: tvkLoad has to set the record even when it fails, to format
        // -1 and size 0, and it is freed in both cases.
        TVK_FILEINFO info;
        EXPECT_EQ(tvkLoad(path.c_str(), &picture, &params, &info), row.answer);
        EXPECT_EQ(picture.Data != nullptr, row.answer == tvkOk);
        EXPECT_EQ(info.Format, row.answer == tvkOk ? tvkFormatGetIndex("jpeg") : -1);
        EXPECT_EQ(info.FileSize, row.answer == tvkOk ? int64_t(row.content.size()) : 0);
        tvkFileInformationFree(&info);
    }
}

// In Turkish the capital of "i" is another letter than "I", and numbers have a comma.
TEST_F(Library, FollowsNoLanguagesRules)
{
    // Builds the locale in the test's folder, so the machine needn't have it installed. LOCPATH
    // makes the C library look there.
    ASSERT_EQ(system(("localedef -i tr_TR -f UTF-8 " + folder + "tr_TR.UTF-8").c_str()), 0);
    {
        const PlainLocale first;
    }  // the C library would leak a path if the variable were set before
    setenv("LOCPATH", folder.c_str(), 1);
    ASSERT_TRUE(setlocale(LC_ALL, "tr_TR.UTF-8"));
    // Both halves fail under Turkish rules: "I" and "i" no longer match, and strtod() stops at the
    // point and returns 0.
    const auto isPlain = [] { return !strcasecmp("NIKON", "Nikon") && strtod("0.5", nullptr) == 0.5; };
    // Static, because a lambda used as a plain function pointer can't capture. They keep their
    // values between runs of the test and are therefore reset.
    static int plain, questions;
    plain = questions = 0;
    // Called by the library in the middle of its work, which is where the rules in force can be
    // seen. Returning 0 lets the work go on. The check itself arrives through ProgressData.
    const auto ask = [](int, int, void* rule) {
        ++questions;
        plain += (*static_cast<decltype(isPlain)*>(rule))();
        return 0;
    };
    // Makes sure that the Turkish rules really are in force, or the counts below would prove
    // nothing.
    ASSERT_FALSE(isPlain());

    TVK_LOAD_PARAMS loading;
    tvkDefaultLoadParams(&loading);
    TVK_SAVE_PARAMS saving;
    tvkDefaultSaveParams(&saving);
    loading.Progress = saving.Progress = ask;
    loading.ProgressData = saving.ProgressData = const_cast<void*>(static_cast<const void*>(&isPlain));
    saving.Format = int16_t(tvkFormatGetIndex("png"));
    Picture picture;
    EXPECT_EQ(tvkLoad(file("a.jpg", makeJpeg({})).c_str(), &picture, &loading, nullptr), tvkOk);
    // Splits the calls between loading and saving, so that each is known to have asked at least
    // once.
    const int whileLoading = questions;
    EXPECT_EQ(tvkSave((folder + "a.png").c_str(), &picture, &saving), tvkOk);
    EXPECT_GT(whileLoading, 0);
    EXPECT_GT(questions, whileLoading);
    EXPECT_EQ(plain, questions);

    // The library must have put the caller's locale back.
    EXPECT_FALSE(isPlain());
    // The locale belongs to the whole process, so later tests would inherit it.
    setlocale(LC_ALL, "C");
    unsetenv("LOCPATH");
}

// Folders and file dialogs show only the files whose extensions the record lists.
TEST_F(Library, TellsAllExtensionsOfEveryFormat)
{
    for (int index = 0; index < tvkCount(); ++index) {
        TVK_FORMATINFO info;
        ASSERT_EQ(tvkFormatGetInfo(index, &info), 0);
        std::string told;
        // An empty string ends the list. Joined with commas, "jpg" and "jpeg" become "jpg,jpeg",
        // the form in which the format table holds them.
        for (int i = 0; *info.Extensions[i]; ++i)
            told += (i ? "," : "") + std::string(info.Extensions[i]);
        EXPECT_EQ(told, tvkFormatAt(index)->Extensions);
    }
}

TEST_F(Library, DescribesItsFormats)
{
    const int jpeg = tvkFormatGetIndex("jpeg"), png = tvkFormatGetIndex("png");
    TVK_FORMATINFO info;
    ASSERT_EQ(tvkFormatGetInfo(jpeg, &info), 0);
    EXPECT_STREQ(info.Name, "jpeg");
    EXPECT_STREQ(info.Extensions[1], "jpeg");
    EXPECT_STREQ(tvkFormatGetDefaultSuffix(jpeg), "jpg");
    // CMYK has four bytes too, but no alpha: such a picture must be put on a background first.
    EXPECT_EQ(tvkFormatSupportAlpha(jpeg), 0);
    EXPECT_EQ(tvkFormatSupportAlpha(png), 1);
    EXPECT_EQ(tvkFormatGetIndex("ncy"), tvkFormatGetIndex("frm") + 1);  // the first of two
    // Names are compared with their case, unlike the extensions of files.
    EXPECT_EQ(tvkFormatGetIndex("JPEG"), -1);
    // The two nearest indexes outside the valid range, 0 to tvkCount() - 1.
    for (const int outside : {-1, tvkCount()}) {
        EXPECT_EQ(tvkFormatGetInfo(outside, &info), -1);
        EXPECT_EQ(tvkFormatGetName(outside), nullptr);
        EXPECT_FALSE(tvkFormatIsWritable(outside));
        EXPECT_EQ(tvkSupportMultiPage(outside), 0);
    }
}

TEST(Plugins, AreAllInstalled)
{
    // Compared as a list and not just by its size, so that a failure prints the names that are
    // missing.
    EXPECT_EQ(tvkMissingLibraries(), std::vector<std::string>());
}

// A hostile archive may hold a folder "Plugins" of its own.
TEST(Plugins, NeverComeFromTheCurrentFolder)
{
    // A bare name, a relative path and an absolute one: each has to give an absolute folder. The
    // order matters, as the check behind the loop uses the last one.
    for (const char* started : {"ravinex", "./ravinex", "/opt/ravinex/ravinex"}) {
        tvkSetExeArg(started);
        EXPECT_EQ(*tvkPluginsGetPathname(), '/') << started;
    }
    EXPECT_STREQ(tvkPluginsGetPathname(), "/opt/ravinex/Plugins/");
    // The setting outlasts the test, so the made-up path is taken out again.
    tvkSetExeArg("");
}

}  // namespace
