// A picture looks the same in every format, with or without its colour profile.
#include "app/core/bridge/loadpicture.h"
#include "app/core/bridge/savepicture.h"
#include "app/core/settings/tvksettings.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/exif/exif.h"
#include "tests/app/support/files.h"
#include "tests/support/picture.h"
#include "tests/support/profiles.h"

namespace {

// 128 in a profile that makes 188 of it.
Picture linearPicture(int type)
{
    // 16 rows of 48 numbers are 16 pixels across in RGB and 48 in grey. 128 / 255 = 0.502 of
    // linear light is about 0.735 in sRGB, and 0.735 * 255 gives the 188.
    Picture picture(type, Numbers(16, std::vector<int>(48, 128)));
    // A grey picture needs a profile of one channel; an RGB profile does not describe its numbers.
    setBlock(picture, tvkMetaIcc, type == tvkTypeGrey ? makeProfile(nullptr, 1) : linearProfile());
    return picture;
}

// paramsFor() sets m_file, which saving and loaded() then use, so it has to come first. Another
// format gives another suffix and so another file.
class SavedColours : public Files {
protected:
    TvkSaveParams paramsFor(const char* format, bool keepsProfile)
    {
        TVKSaveSettings settings;
        settings.keepICC = keepsProfile;
        TvkSaveParams params;
        settings.setDefaultParams(params, tvkFormatGetIndex(format), -1, 0);
        m_file = path(QString("picture.") + tvkFormatGetDefaultSuffix(params.Format));
        return params;
    }

    Picture loaded(int page = 0)
    {
        TvkLoadParams params(m_file, TVKLoadSettings(), false);
        // The profile travels with the metadata, and without it seen() would take the stored
        // numbers for sRGB.
        params.Flags |= tvkLoadMetadata;
        params.ImageWanted = page;
        Picture picture;
        EXPECT_EQ(TVK::load(m_file, picture, params, nullptr), tvkOk);
        return picture;
    }

    Picture throughFile(const Picture& picture, const char* format, bool keepsProfile)
    {
        const TvkSaveParams params = paramsFor(format, keepsProfile);
        EXPECT_EQ(TVK::save(m_file, picture, params), tvkOk);
        return loaded();
    }

    // Works on a copy, as the conversion changes the picture in place. A picture that is empty or
    // cannot be converted gives -1, which no test accepts.
    static int seen(Picture picture)
    {
        return picture.Data && !tvkConvertToSrgb(&picture, nullptr) ? colourAt(picture, 8, 8)[1] : -1;
    }

    QString m_file;
};

TEST_F(SavedColours, LookTheSameInEveryFormat)
{
    for (const char* const format :
         {"jpeg", "png", "tiff", "psd", "webp", "avif", "jp2", "bmp", "gif", "tga"})
        for (const int type : {tvkTypeRgb, tvkTypeGrey})
            for (const bool keepsProfile : {false, true}) {
                SCOPED_TRACE(testing::Message() << format << " " << type << " " << keepsProfile);
                const Picture back = throughFile(linearPicture(type), format, keepsProfile);
                // Either 128 is stored with its profile or 188 without one, and both must come out
                // as 188. The 2 leaves room for lossy coding and palettes.
                EXPECT_NEAR(seen(back), 188, 2);
                if (type == tvkTypeRgb) {
                    // A format without room for a profile gets converted numbers even when the
                    // profile was to be kept, so none may be found in it.
                    EXPECT_EQ(bool(tvkHasIccProfile(back.Metadata)),
                              keepsProfile && TVK::holdsMetadata(tvkFormatGetIndex(format), tvkMetaIcc));
                }
            }
}

TEST_F(SavedColours, LookTheSameOnEveryPage)
{
    // The middle page has no profile and already holds 188. A profile carried over from the page
    // before would make it look brighter.
    const Picture pages[] = {linearPicture(tvkTypeRgb),
                             Picture(tvkTypeRgb, Numbers(16, std::vector<int>(48, 188))),
                             linearPicture(tvkTypeRgb)};
    for (const char* const format : {"tiff", "psd"})
        for (const bool keepsProfile : {false, true}) {
            const TvkSaveParams params = paramsFor(format, keepsProfile);
            SafeWrite output;
            ASSERT_TRUE(output.begin(m_file));
            const auto file = TVK::create(output, 3, params);
            for (const Picture& page : pages)
                ASSERT_EQ(file->add(page, params), tvkOk);
            ASSERT_EQ(file->close(), tvkOk);
            ASSERT_EQ(output.commit(), tvkOk);
            for (int page = 0; page < 3; ++page)
                EXPECT_NEAR(seen(loaded(page)), 188, 1) << format << keepsProfile << page;
        }
}

TEST_F(SavedColours, KeepTheNumbersThatWereChosen)
{
    for (const bool keepsProfile : {false, true}) {
        TvkSaveParams params = paramsFor("png", keepsProfile);
        params.keepsNumbers = true;
        ASSERT_EQ(TVK::save(m_file, linearPicture(tvkTypeRgb), params), tvkOk);
        // The numbers stay at 128 in both files, so without the profile the picture looks darker.
        EXPECT_EQ(seen(loaded()), keepsProfile ? 188 : 128);
    }
}

TEST_F(SavedColours, AreCalledSrgbByTheMetadata)
{
    Picture picture = linearPicture(tvkTypeRgb);
    const unsigned char exif[] =
        "Exif\0\0II*\0\10\0\0\0"
        "\1\0\x69\x87\4\0\1\0\0\0\x1A\0\0\0\0\0\0\0"
        "\1\0\1\xA0\3\0\1\0\0\0\xFF\xFF\0\0\0\0\0\0";
    // The end is given because the block has zeros inside; the - 1 leaves out the zero that ends
    // the literal.
    setBlock(picture, tvkMetaExif, std::string(exif, exif + sizeof exif - 1));
    XmpMeta xmp;
    xmp.setTag("photoshop.ICCProfile", "Linear");
    ASSERT_TRUE(xmp.toData(picture.Metadata));
    for (const bool keepsProfile : {false, true}) {
        const Picture back = throughFile(picture, "jpeg", keepsProfile);
        const std::unique_ptr<char, void (*)(void*)> space(EXIFSearch(back.Metadata, tvkExifPhoto, 40961),
                                                           free);
        // In the colour space tag of EXIF, 1 means sRGB and 65535 uncalibrated. Once the numbers
        // are converted, EXIF and XMP must both stop pointing to the old profile.
        EXPECT_STREQ(space.get(), keepsProfile ? "65535" : "1");
        EXPECT_EQ(XmpMeta(back.Metadata).getTag("photoshop.ICCProfile"),
                  keepsProfile ? "Linear" : "sRGB IEC61966-2.1");
    }
}

}  // namespace
