/*
 * Checks WebP through the shared case rows, through tvkLoad on files built chunk by chunk, and
 * through the two functions that code pixels in memory. The helpers wrap the chunks of a saved
 * picture in new RIFF headers, so that a test can choose canvas, frames and flags itself. The
 * tests of the fixture are skipped where the format is not supported.
 */
#include "libtvk/formats-outside/webp/webp.h"

#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

void lossless(TVK_SAVE_PARAMS& params)
{
    params.Quality = -1;
}
void lossy(TVK_SAVE_PARAMS& params)
{
    params.Quality = 100;
}

// The size leaves out the padding byte that follows an odd length: 5 bytes of data are stored with
// size 5 and take 14 bytes in all.
std::string chunk(const char* name, const std::string& data)
{
    return name + le32(uint32_t(data.size())) + data + std::string(data.size() & 1, '\0');
}

std::string le24(int value)
{
    return le32(uint32_t(value)).substr(0, 3);
}

// Frames of 47 x 33 and 3 x 2 pixels.
std::string animation()
{
    const int animated = 2;
    // The format stores width and height less one, so 46 and 32 stand for 47 x 33. WEBP is the
    // start of the outer chunk's data.
    std::string file =
        "WEBP" + chunk("VP8X", le32(animated) + le24(46) + le24(32)) + chunk("ANIM", std::string(6, '\0'));
    for (const auto& [width, height] : {std::pair(47, 33), std::pair(3, 2)}) {
        const std::string still = saved({"webp", tvkTypeRgb, width, height, 0, lossless});
        // Place, size less one, duration and a byte of flags come before the frame's own chunks.
        // The twelve bytes dropped from the still file are RIFF, its size and WEBP.
        file += chunk("ANMF", le24(0) + le24(0) + le24(width - 1) + le24(height - 1) + le24(100) +
                                  bytes({0}) + still.substr(12));
    }
    return chunk("RIFF", file);
}

// Made with img2webp.
const std::string redThenBlue = bytes(
    "RIFF\204\0\0\0WEBPVP8X\12\0\0\0\2\0\0\0\1\0\0\1\0\0ANIM\6\0\0\0\377\377\377\377\0\0ANMF\50\0\0\0\0"
    "\0\0\0\0\0\1\0\0\1\0\0d\0\0\2VP8L\17\0\0\0\57\1\100\0\0\7\20\375\217\376\7\42\242\377\1\0ANMF\50\0"
    "\0\0\0\0\0\0\0\0\1\0\0\1\0\0d\0\0\0VP8L\17\0\0\0\57\1\100\0\0\7\20\321\377\376\7\42\242\377\1\0");

const CaseRows rows(
    {
        {"webp", tvkTypeRgb, 47, 33, 0, lossless},
        {"webp", tvkTypeBgra, 3, 2, 0, lossless, 256, tvkTypeRgba},
        {"webp", tvkTypeBgr, 47, 33, 60, lossy, 256, tvkTypeRgb},
        {"webp", tvkTypeRgba, 47, 33, 70, lossy},
    },
    {{"webp", "animation", redThenBlue, tvkTypeRgb, 2, 2, std::vector<Colour>(4, {255, 0, 0, 255})}});

class WebP : public testing::Test {
protected:
    void SetUp() override
    {
        if (!tvkFormatIsSupported("webp"))
            GTEST_SKIP();
    }
};

TEST_F(WebP, DeliversFramesAsPages)
{
    const MemoryFile file(animation());
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    // Pages count from 0, so 2 lies behind the last frame and must fail.
    for (const int page : {0, 1, 2}) {
        params.ImageWanted = page;
        Picture found, expected;
        TVK_FILEINFO info;
        const short result = tvkLoad(file.path().c_str(), &found, &params, &info);
        ASSERT_EQ(result, page < 2 ? tvkOk : tvkNotRecognised);
        if (result == tvkOk) {
            paint(&expected, tvkTypeRgb, page ? 3 : 47, page ? 2 : 33);
            EXPECT_EQ(difference(expected, found, 0), "");
            EXPECT_EQ(info.NumberOfImages, 2);
            EXPECT_EQ(info.PictureFlags, page ? uint32_t(tvkPictureHoldsMore) : 0u) << "a part of the canvas";
        }
        tvkFileInformationFree(&info);
    }
}

TEST_F(WebP, ShowsTheWholeCanvasFirst)
{
    std::string file = redThenBlue;
    // Behind name and size, VP8X has 4 bytes of flags before the canvas size, while ANMF starts
    // with the frame's place. The canvas becomes 6 x 4, and the frame covers columns and rows 2
    // and 3.
    file.replace(file.find("VP8X") + 12, 6, le24(5) + le24(3));
    file.replace(file.find("ANMF") + 8, 6, le24(1) + le24(1));  // in steps of two pixels
    Picture found;
    ASSERT_EQ(tvkLoad(MemoryFile(file).path().c_str(), &found, nullptr, nullptr), tvkOk);
    ASSERT_EQ(std::pair(found.Width, found.Height), std::pair(6, 4));
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 6; ++x) {
            const bool isFrame = y >= 2 && x >= 2 && x < 4;
            EXPECT_EQ(colourAt(found, x, y), isFrame ? Colour({255, 0, 0, 255}) : Colour({0, 0, 0, 0}));
        }
}

TEST_F(WebP, TellsThatMetadataAreCutOff)
{
    const int hasExif = 8;
    const std::string pixels = saved({"webp", tvkTypeRgb, 3, 2, 0, lossless}).substr(12);
    const std::string begin = "WEBP" + chunk("VP8X", le32(hasExif) + le24(2) + le24(1)) + pixels;
    const std::string whole = chunk("RIFF", begin + chunk("EXIF", std::string(50, 'x')));
    std::string wrongSize = whole;
    // The right size is 8 less, without RIFF and the number itself, so this one points 8 bytes
    // beyond the end of the file.
    wrongSize.replace(4, 4, le32(uint32_t(whole.size())));
    // The last file ends exactly where the EXIF chunk would begin, while its header still
    // announces one.
    const std::pair<std::string, uint32_t> files[] = {
        {whole, 0},
        {wrongSize, 0},
        {whole + "LISTmore", 0},
        {whole.substr(0, whole.size() - 20), tvkPictureIncomplete},
        {whole.substr(0, 8 + begin.size()), tvkPictureIncomplete},
    };
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Flags = tvkLoadMetadata;
    for (const auto& [content, flags] : files) {
        Picture found;
        TVK_FILEINFO info;
        ASSERT_EQ(tvkLoad(MemoryFile(content).path().c_str(), &found, &params, &info), tvkOk);
        EXPECT_EQ(info.PictureFlags, flags) << content.size();
        tvkFileInformationFree(&info);
    }
}

TEST_F(WebP, CodesInMemory)
{
    Picture picture, found;
    paint(&picture, tvkTypeRgb, 47, 33);
    paint(&found, tvkTypeRgb, 47, 33);
    // Clears the painted pixels, so that a match later can come from the decoder alone.
    memset(found.Data, 0, size_t(found.BytesPerLine) * 33);
    std::string buffer(5000, '\0');
    // size is the room on entry and the bytes used on return, so the second call has exactly as
    // much room as the first one used.
    size_t size = buffer.size();
    const auto compress = [&] {
        return WebPCompressData(picture.Data, 47, 33, picture.BytesPerLine, 3, &buffer[0], &size, 0);
    };
    ASSERT_EQ(compress(), tvkOk);
    const size_t needed = size;
    EXPECT_EQ(compress(), tvkWriteError) << "room for all but one byte more";
    EXPECT_EQ(WebPDecompressData(buffer.data(), needed, found.Data, 47, 33, size_t(found.BytesPerLine), 3),
              tvkOk);
    EXPECT_EQ(difference(picture, found, 0), "");
    EXPECT_EQ(WebPDecompressData(buffer.data(), needed, found.Data, 46, 33, size_t(found.BytesPerLine), 3),
              tvkNotRecognised);
}

}  // namespace
