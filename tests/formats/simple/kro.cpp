/*
 * Checks KRO pictures in two ways: as whole files through the shared cases, and through the
 * format's own begin, row and end functions, with contexts filled in by hand. The second way
 * writes a picture row by row and reads the result back from memory.
 */
#include <gtest/gtest.h>

#include "libtvk/formats/kro.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

// Width, height, bits and channels, then samples with the high byte first. 0x01FF must come out as
// 1, so the low byte is dropped and not rounded.
const std::string words =
    "KRO\1" + be32(1) + be32(1) + be32(16) + be32(4) + bytes({1, 255, 2, 0, 3, 0, 4, 0});

const CaseRows rows(
    {
        {"kro", tvkTypeGrey, 3, 2},
        {"kro", tvkTypeRgb},
        {"kro", tvkTypeBgra, 47, 33, 0, {}, 256, tvkTypeRgba},
    },
    {{"kro", "samples of 16 bits", words, tvkTypeRgba, 1, 1, {{1, 2, 3, 4}}}});

// A context as the library would make it.
TEST(Kro, WritesAndReadsRowByRow)
{
    Picture picture, found;
    paint(&picture, tvkTypeRgb, 5, 3);
    _sv_fileio saving = {};
    saving.Type = tvkTrueColourTypes;
    saving.BitsPerPixel = 24;
    saving.Width = picture.Width;
    saving.Height = picture.Height;
    saving.Bitmap = &picture;
    const MemoryFile file;
    KroSaveHandle* save;
    ASSERT_EQ(SaveKroBegin(file.path().c_str(), &saving, &save), tvkOk);
    for (int y = 0; y < picture.Height; ++y) {
        // Has to come before each SaveKroWrite, which is handed the context's buffer and not the
        // picture.
        ASSERT_EQ(WriteBlock(&saving, -1, 1), tvkOk);
        ASSERT_EQ(SaveKroWrite(save, save->Info.Buffer), tvkOk);
    }
    ASSERT_EQ(SaveKroEnd(save), tvkOk);

    const std::string content = file.read();
    const MemoryStream stream(content.data(), content.size());
    TVK_FILEINFO info = {};
    _ld_fileio loading = {};
    tvkDefaultLoadParams(&loading.Params);
    loading.Stream = stream;
    loading.Bitmap = &found;
    loading.Info = &info;
    KroLoadHandle* load;
    ASSERT_EQ(LoadKroBegin(stream, &loading, &load), tvkOk);
    // The reader decides how long a row is, so the buffer is made only after LoadKroBegin.
    std::vector<unsigned char> row(load->RowBytes);
    for (int y = 0; y < picture.Height; ++y) {
        ASSERT_EQ(LoadKroRead(load, row.data()), tvkOk);
        EXPECT_EQ(memcmp(row.data(), tvkRow(&picture, y), row.size()), 0) << "row " << y;
    }
    // A read past the last row must fail, and the handle must still close properly afterwards.
    EXPECT_EQ(LoadKroRead(load, row.data()), tvkReadError);
    EXPECT_EQ(LoadKroEnd(load), tvkOk);
}

}  // namespace
