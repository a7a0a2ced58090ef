/*
 * Checks how a JPEG that lies inside another file is found, loaded and described. The case rows
 * and the first test go through the library's ordinary loading, where the picture must be found
 * behind foreign bytes or left alone. The other tests play the part of a format module: they fill
 * a Context, hand it with a stream to LoadJpegDataEx and read the picture, facts, flags and
 * metadata left in it. GetJpegInfo needs only a stream.
 */
#include <gtest/gtest.h>

#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/jpeg/jpeg.h"
#include "tests/formats/cases.h"
#include "tests/support/jpegfile.h"
#include "tests/support/memoryfile.h"

namespace {

const std::string one = makeJpeg({1, 1, 90, 1});

// The picture starts at byte 4 + 58 + 8 + beforePicture, which is 830 for the 760 used below.
std::string macintosh(int beforePicture)
{
    return be32(0x00051607) + std::string(58, '\0') + "JPEG8BIM" + std::string(size_t(beforePicture), ' ') +
           one;
}

const CaseRows rows({}, {
                            {"mjpg", "with a header", macintosh(760), tvkTypeGrey, 1, 1, {{90, 90, 90, 255}}},
                            {"*",
                             "behind text",
                             std::string(300, ' ') + one + std::string(512, '\0'),
                             tvkTypeGrey,
                             1,
                             1,
                             {{90, 90, 90, 255}},
                             false,
                             tvkPictureHoldsMore},
                            {"*",
                             "named too early",
                             "JFIF" + one + std::string(512, '\0'),
                             tvkTypeGrey,
                             1,
                             1,
                             {{90, 90, 90, 255}},
                             false,
                             tvkPictureHoldsMore},
                        });

TEST(JpegData, TakesNoPartOfARefusedDocumentForThePicture)
{
    // bytes keeps the zeros within these signatures, at which a plain C string would end. A whole
    // picture follows each, so the start alone must rule it out.
    for (const std::string& start : {bytes("8BPS\0\1"), bytes("II+\0"), bytes("MM\0*")}) {
        const MemoryFile file(start + std::string(100, '\0') + one + std::string(512, '\0'));
        Picture picture;
        EXPECT_EQ(tvkLoad(file.path().c_str(), &picture, nullptr, nullptr), tvkNotRecognised) << start;
    }
}

// What a module does that has found a picture inside its file.
struct Context : _ld_fileio {
    Picture picture;
    TVK_FILEINFO facts = {};

    explicit Context(uint32_t flags = 0) : _ld_fileio()
    {
        // The defaults go in first, or they would overwrite the flags.
        tvkDefaultLoadParams(&Params);
        Params.Flags = flags;
        // These point into the object itself, so a copy would still refer to the original's
        // members.
        Bitmap = &picture;
        Info = &facts;
    }
    ~Context()
    {
        tvkFreeMetadata(&Metadata);
        tvkFileInformationFree(&facts);
    }
};

TEST(JpegData, DescribesTheFileAroundAPreview)
{
    const std::string file = makeJpeg({1616, 1080, 90});
    const MemoryStream stream(file.data(), file.size());
    Context context(tvkLoadReduced);
    context.Params.WantedWidth = 400;
    context.Params.WantedHeight = 300;
    ASSERT_EQ(LoadJpegDataEx(stream, &context, "Camera", 0, 6000, 4000, 16, true, false, false), tvkOk);
    // 3/8 of 1616 is 606; 2/8 would give 404 x 270, too low for the wanted 300.
    EXPECT_EQ(context.picture.Width, 606);  // libjpeg has eighths
    EXPECT_EQ(context.facts.Width, 6000);
    EXPECT_EQ(context.facts.Height, 4000);
    EXPECT_EQ(context.facts.BitsPerComponent, 16);
    EXPECT_STREQ(context.facts.Description, "Camera");
    EXPECT_EQ(context.PictureFlags, tvkPicturePreview);
}

TEST(JpegData, TakesFourChannelsForInksOrColours)
{
    const std::string file = makeJpeg({1, 1, 255, 4});
    for (const bool bgra : {false, true}) {
        const MemoryStream stream(file.data(), file.size());
        Context context;
        ASSERT_EQ(LoadJpegDataEx(stream, &context, "Texture", 0, -1, -1, 8, false, bgra, false), tvkOk);
        // The bytes are the same in both rounds, so only the argument tells inks from colours with
        // alpha.
        EXPECT_EQ(context.picture.Type, bgra ? tvkTypeRgba : tvkTypeRgb);
    }
}

TEST(JpegData, CollectsMetadataWhenAsked)
{
    const std::string file = makeJpeg(
        {1, 1, 90, 3, {{MarkerExif, std::string("Exif\0\0II", 8)}, {JPEG_COM, "one"}, {JPEG_COM, "two"}}});
    for (const bool metadata : {false, true}) {
        const MemoryStream stream(file.data(), file.size());
        Context context(tvkLoadMetadata | tvkLoadComments);
        ASSERT_EQ(LoadJpegDataEx(stream, &context, "", 0, -1, -1, 8, false, false, metadata), tvkOk);
        // tvkLoadMetadata is set in both rounds, so the last argument alone decides about Exif.
        // The first of the two comments is kept either way.
        EXPECT_EQ(tvkMetadataGetConst(context.Metadata, tvkMetaExif) != nullptr, metadata);
        EXPECT_STREQ(context.facts.Comment, "one");
    }
}

TEST(JpegData, TellsTheSize)
{
    const struct {
        std::string file;
        int colour, width, height;
    } table[] = {{makeJpeg({30, 20, 90, 3}), 1, 30, 20},
                 {makeJpeg({30, 20, 90, 4}), 0, 30, 20},
                 {"no picture", 0, 0, 0}};
    for (const auto& row : table) {
        const MemoryStream stream(row.file.data(), row.file.size());
        // Starting at -1 shows that both are set to 0 when there is no picture. The result can't
        // tell that case from four channels, as both give 0.
        int width = -1, height = -1;
        EXPECT_EQ(GetJpegInfo(stream, &width, &height), row.colour);
        EXPECT_EQ(width, row.width);
        EXPECT_EQ(height, row.height);
    }
}

}  // namespace
