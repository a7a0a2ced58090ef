// Every format: what is written is read back as it was, and files made by hand show the expected pixels.
#include <gtest/gtest.h>

#include <algorithm>

#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/files.h"
#include "tests/support/memoryfile.h"

// Made at the first call, so static objects of other files can add rows before main, in whatever
// order they are built.
std::vector<WriterCase>& writerCases()
{
    static std::vector<WriterCase> cases;
    return cases;
}

std::vector<ReaderCase>& readerCases()
{
    static std::vector<ReaderCase> cases;
    return cases;
}

// Paints the row's picture, saves it to a file in memory and returns the bytes. A failed save is
// noted but does not stop the caller, which then gets whatever the file holds.
std::string saved(const WriterCase& row)
{
    Picture picture;
    paint(&picture, row.type, row.width, row.height, row.colours);
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    if (row.options)
        row.options(params);
    // Set after the options, so that none of them can change the format.
    params.Format = int16_t(tvkFormatGetIndex(row.format));
    const MemoryFile file;
    EXPECT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    return file.read();
}

namespace {

TVK_LOAD_PARAMS readingAs(const char* format)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    // The format is named instead of being left at its default, so a row tests the reader it
    // means.
    params.Format = int16_t(tvkFormatGetIndex(format));
    return params;
}

TEST(Formats, ReadBackWhatWasWritten)
{
    for (const WriterCase& row : writerCases()) {
        if (row.isDrawn)
            continue;
        SCOPED_TRACE(std::string(row.format) + ", type " + std::to_string(row.type) + ", " +
                     std::to_string(row.width) + " x " + std::to_string(row.height));
        const MemoryFile file(saved(row));
        // The picture is painted a second time, not kept from the writing, so paint must give the
        // same pixels for the same arguments.
        Picture expected, found;
        paint(&expected, row.type, row.width, row.height, row.colours);
        const TVK_LOAD_PARAMS params = readingAs(row.format);
        ASSERT_EQ(tvkLoad(file.path().c_str(), &found, &params, nullptr), tvkOk);
        // A loadedType of 0 stands for the type that was written.
        EXPECT_EQ(found.Type, row.loadedType ? row.loadedType : row.type);
        EXPECT_EQ(difference(expected, found, row.tolerance), "");
    }
}

TEST(Formats, ReadFilesMadeByHand)
{
    for (const ReaderCase& row : readerCases()) {
        SCOPED_TRACE(std::string(row.format) + ": " + row.what);
        const MemoryFile file(row.file);
        Picture found;
        const TVK_LOAD_PARAMS params = readingAs(row.format);
        TVK_FILEINFO info;
        ASSERT_EQ(tvkLoad(file.path().c_str(), &found, &params, &info), tvkOk);
        // Flags other than these three may be set without failing the row.
        EXPECT_EQ(info.PictureFlags & (tvkPictureIncomplete | tvkPictureHoldsMore | tvkPictureFiner),
                  row.flags);
        tvkFileInformationFree(&info);
        EXPECT_EQ(found.Type, row.type);
        // A wrong size ends the test here, since the loop below reads pixels up to the size that
        // the row names.
        ASSERT_EQ(found.Width, row.width);
        ASSERT_EQ(found.Height, row.height);
        for (int i = 0; i < row.width * row.height; ++i)
            EXPECT_EQ(colourAt(found, i % row.width, i / row.width), row.pixels[size_t(i)]) << "pixel " << i;
    }
}

// Outputs are sent to others.
TEST(Formats, TellNoFolderOfTheUser)
{
    for (int format = 0; format < tvkCount(); ++format) {
        if (!tvkFormatIsWritable(format))
            continue;
        SCOPED_TRACE(tvkFormatGetName(format));
        const TemporaryFolder folder;
        // A format may refuse some of these types, so they are tried in turn and the first that is
        // saved is enough.
        for (const int type : {tvkTypeRgb, tvkTypeGrey, tvkTypePalette, tvkTypeBit}) {
            Picture picture;
            paint(&picture, type, 16, 16);
            TVK_SAVE_PARAMS params;
            tvkDefaultSaveParams(&params);
            params.Format = int16_t(format);
            if (tvkSave(folder.file("picture").c_str(), &picture, &params) == tvkOk)
                break;
        }
        // The whole folder is searched, not just "picture", which also covers a format that puts
        // out further files.
        for (const auto& file : std::filesystem::directory_iterator(folder.path()))
            EXPECT_EQ(readFile(file.path()).find(folder.path()), std::string::npos) << file.path();
    }
}

// Formats whose outside library this machine lacks are not in the table.
template <class Row>
void dropAbsentFormats(std::vector<Row>* rows)
{
    const auto isAbsent = [](const Row& row) { return !tvkFormatIsSupported(row.format); };
    rows->erase(std::remove_if(rows->begin(), rows->end(), isAbsent), rows->end());
}

}  // namespace

int main(int count, char** arguments)
{
    tvkSetExeArg(arguments[0]);
    tvkInitLibraryEx(true);
    // The static rows are complete before main. They are thinned out after the library has
    // started, as it is asked what it supports, and before the tests walk through them.
    dropAbsentFormats(&writerCases());
    dropAbsentFormats(&readerCases());
    testing::InitGoogleTest(&count, arguments);
    // Kept so that the library can be shut down before the result is returned.
    const int result = RUN_ALL_TESTS();
    tvkExitLibrary();
    return result;
}
