// Conversions between colour profiles.
#include <gtest/gtest.h>
#include <lcms2.h>

#include "libtvk/api/library.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/module.h"
#include "tests/support/jpegfile.h"
#include "tests/support/memoryfile.h"
#include "tests/support/picture.h"
#include "tests/support/profiles.h"

namespace {

// All colours look the same: the inks can't be seen, or there is no light.
std::string plainProfile(cmsColorSpaceSignature space, cmsUInt16Number brightness)
{
    const cmsUInt32Number channels = cmsChannelsOf(space);
    // The table below has two grid points per channel, each with three Lab values: 16 * 3 numbers
    // for four inks. RGB uses only the first 8 * 3.
    cmsUInt16Number colours[16 * 3];
    // Every grid point gets the same colour: the lightness asked for, 0xFFFF for white or 0 for
    // black, and 0x8080 for a and b, which is neutral.
    for (int i = 0; i < 16 * 3; ++i)
        colours[i] = i % 3 ? 0x8080 : brightness;
    const cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
    // Set before the tag is written, because Little CMS chooses the tag's storage type by the
    // version.
    cmsSetProfileVersion(profile, 4.3);
    cmsSetDeviceClass(profile, cmsSigOutputClass);
    cmsSetColorSpace(profile, space);
    cmsSetPCS(profile, cmsSigLabData);
    cmsPipeline* const table = cmsPipelineAlloc(nullptr, channels, 3);
    // Curves given as null are identities. They change no value, but this type of tag stores a
    // colour table only between two sets of curves.
    cmsPipelineInsertStage(table, cmsAT_END, cmsStageAllocToneCurves(nullptr, channels, nullptr));
    cmsPipelineInsertStage(table, cmsAT_END, cmsStageAllocCLut16bit(nullptr, 2, channels, 3, colours));
    cmsPipelineInsertStage(table, cmsAT_END, cmsStageAllocToneCurves(nullptr, 3, nullptr));
    cmsWriteTag(profile, cmsSigAToB0Tag, table);
    // The profile holds its own copy of the table since cmsWriteTag().
    cmsPipelineFree(table);
    return profileBytes(profile);
}

TEST(Profiles, AreAppliedToLoadedPicturesWhenAsked)
{
    tvkInitLibraryEx(false);
    const std::string none, linear = linearProfile(), inks = plainProfile(cmsSigCmykData, 0xFFFF),
                            dark = plainProfile(cmsSigRgbData, 0), black = plainProfile(cmsSigCmykData, 0);
    // These files have to live as long as the loop, which passes only their paths.
    const MemoryFile linearFile(linear), inkFile(inks);
    std::string linearPath = linearFile.path(), inkPath = inkFile.path();
    // A linear 128 is 188 in sRGB, so the level tells whether a profile was applied. For inks, 64
    // matches the simple product 128 * 128 / 255, and 255 is the white that the profile "inks"
    // makes of everything. A profileSize of -1 means that there must be a profile, but not the
    // linear one.
    const struct {
        const char* what;
        int channels;
        const std::string& embedded;
        int flags, useDefaults;
        int level, profileSize;
    } rows[] = {
        {"kept as it is", 3, linear, 1, 0, 128, int(linear.size())},
        {"shown as sRGB", 3, linear, 2, 0, 188, -1},
        {"no profile", 3, none, 2, 0, 128, 0},
        {"no profile, another one assumed", 3, none, 2, 1, 188, -1},
        {"grey has none of these", 1, linear, 2, 1, 128, int(linear.size())},
        // The pixels are sRGB afterwards: the profile of the inks must not stay with them.
        {"inks without colour management", 4, inks, 0, 1, 64, 0},
        {"inks with a profile", 4, inks, 1, 0, 255, 0},
        {"inks with a wrong profile", 4, linear, 1, 0, 64, 0},
        {"a profile without light", 3, dark, 2, 0, 128, 0},
        {"inks and a profile without light", 4, black, 1, 0, 64, 0},
        {"inks, a profile assumed", 4, none, 1, 1, 255, 0},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        JpegFile file;
        file.channels = row.channels;
        // The profile travels in an APP2 marker, behind its name, a zero byte and "part 1 of 1".
        // The length 14 is given because the text would otherwise end at the zero.
        if (!row.embedded.empty())
            file.markers = {{0xE2, std::string("ICC_PROFILE\0\1\1", 14) + row.embedded}};
        const MemoryFile jpeg(makeJpeg(file));
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Flags = tvkLoadMetadata;
        params.IccFlags = uint8_t(row.flags);
        // One switch for both defaults, so each row also shows that the default for RGB isn't used
        // for inks or the other way round.
        params.IccDefault = params.IccDefaultCmyk = int16_t(row.useDefaults);
        params.IccDefaultProfile = &linearPath[0];
        params.IccDefaultCmykProfile = &inkPath[0];
        Picture picture;
        ASSERT_EQ(tvkLoad(jpeg.path().c_str(), &picture, &params, nullptr), tvkOk);
        EXPECT_NEAR(colourAt(picture, 3, 3)[0], row.level, 1);
        // Points into the metadata of the picture, so it is valid only as long as that is.
        const _tvk_metadatentry* const icc = tvkHasIccProfile(picture.Metadata);
        if (row.profileSize >= 0)
            EXPECT_EQ(icc ? icc->Size : 0, row.profileSize);
        else
            EXPECT_TRUE(icc && std::string(reinterpret_cast<char*>(icc->Data), size_t(icc->Size)) != linear);
    }
    tvkExitLibrary();
}

// What the colour engine makes of a colour, the slow and exact way.
Colour exactly(const Colour& colour, const std::string& profile)
{
    const cmsHPROFILE from = cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size()));
    const cmsHPROFILE to = cmsCreate_sRGBProfile();
    // A grey profile takes one channel, so the transform then reads only the first of the three
    // bytes.
    const bool isGrey = cmsGetColorSpace(from) == cmsSigGrayData;
    // Without NOOPTIMIZE the engine may replace the steps by a precomputed table, which is faster
    // but less exact.
    const cmsHTRANSFORM transform =
        cmsCreateTransform(from, isGrey ? TYPE_GRAY_8 : TYPE_RGB_8, to, TYPE_RGB_8,
                           INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE);
    unsigned char rgb[3] = {uint8_t(colour[0]), uint8_t(colour[1]), uint8_t(colour[2])};
    // Input and output may share the buffer, as there is only one pixel. Alpha takes no part and
    // is passed on from colour[3].
    cmsDoTransform(transform, rgb, rgb, 1);
    cmsDeleteTransform(transform);
    cmsCloseProfile(from);
    cmsCloseProfile(to);
    return {rgb[0], rgb[1], rgb[2], colour[3]};
}

TEST(Profiles, GiveWayToSrgbOnEveryTypeOfPixel)
{
    const std::string wide = makeProfile(&widePrimaries, 1.8), grey = makeProfile(nullptr, 1);
    for (const int type : {tvkTypeGrey, tvkTypePalette, tvkTypeRgb, tvkTypeRgba, tvkTypeBgr, tvkTypeAbgr,
                           tvkTypeBgra, tvkTypeArgb}) {
        Picture from, to;
        paint(&from, type, 9, 7, type == tvkTypeGrey ? 16 : 256);
        // The profile has to suit the colour model. A palette counts as RGB here, since its
        // entries are RGB colours.
        const std::string& profile = type == tvkTypeGrey ? grey : wide;
        setBlock(from, tvkMetaIcc, profile);
        EXPECT_FALSE(tvkIsSrgb(&from));
        ASSERT_EQ(tvkConvertToSrgb(&from, &to), tvkOk);
        // The order of the channels has to survive, but not the profile: it would be applied a
        // second time to pixels that are sRGB already.
        EXPECT_EQ(to.Type, type);
        EXPECT_FALSE(tvkHasIccProfile(to.Metadata));
        // Compares all 63 pixels, i % 9 being the column and i / 9 the row, and with the fourth
        // channel also alpha.
        for (int i = 0; i < 9 * 7; ++i) {
            const Colour expected = exactly(colourAt(from, i % 9, i / 9), profile);
            for (int c = 0; c < 4; ++c)
                ASSERT_NEAR(colourAt(to, i % 9, i / 9)[c], expected[c], 1) << type << " " << i;
        }
    }
}

TEST(Profiles, ThatActAsSrgbOrNotAtAllChangeNoPixel)
{
    // sRGB itself, then profiles that don't fit an RGB picture, one for grey and one for inks,
    // then one cut off after 200 bytes and one that is mere text. Each has to count as sRGB: the
    // conversion succeeds and copies the pixels as they are.
    for (const std::string& profile :
         {makeProfile(&srgbPrimaries, 0), makeProfile(nullptr, 1), plainProfile(cmsSigCmykData, 0xFFFF),
          linearProfile().substr(0, 200), std::string("Paper")}) {
        Picture from, to;
        paint(&from, tvkTypeRgb, 47, 33);
        setBlock(from, tvkMetaIcc, profile);
        EXPECT_TRUE(tvkIsSrgb(&from));
        ASSERT_EQ(tvkConvertToSrgb(&from, &to), tvkOk);
        EXPECT_EQ(difference(from, to, 0), "");
    }
}

TEST(Profiles, LeaveTheLookWhenTheColourModelChanges)
{
    // Both profiles are linear, so 128 looks like 188 in sRGB. A conversion that only moved the
    // numbers to the new model would leave 128.
    Picture colour(tvkTypeRgb, {{128, 128, 128}}), grey(tvkTypeGrey, {{128}});
    setBlock(colour, tvkMetaIcc, linearProfile());
    setBlock(grey, tvkMetaIcc, makeProfile(nullptr, 1));
    ASSERT_EQ(tvkConvert(&colour, nullptr, tvkToGrey, tvkDitherNone), tvkOk);
    ASSERT_EQ(tvkConvert(&grey, nullptr, tvkToRgb, tvkDitherNone), tvkOk);
    EXPECT_NEAR(colourAt(colour, 0, 0)[1], 188, 1);
    EXPECT_NEAR(colourAt(grey, 0, 0)[1], 188, 1);
}

TEST(Profiles, KeepTheTransparentLevelApart)
{
    // With this profile 253 and 254 both become 255 in sRGB: the root of 253 / 255 is 0.996, which
    // sRGB encodes as 254.6. That is the transparent level, so without special care the two opaque
    // pixels would vanish.
    Picture picture(tvkTypeGrey, {{253, 254, 255}});
    setBlock(picture.transparent(255), tvkMetaIcc, makeProfile(nullptr, 0.5));
    ASSERT_EQ(tvkConvertToSrgb(&picture, nullptr), tvkOk);
    // Only the last pixel was transparent, and it has to stay the only one.
    for (int x = 0; x < 3; ++x)
        EXPECT_EQ(colourAt(picture, x, 0)[3], x == 2 ? 0 : 255);
}

TEST(Profiles, AreConvertedByNameOrRefused)
{
    const std::string none, linear = linearProfile(), grey = makeProfile(nullptr, 1);
    const MemoryFile linearFile(linear), inkFile(plainProfile(cmsSigCmykData, 0xFFFF)),
        textFile(std::string(500, 'x'));
    // The levels follow from the curves: linear 128 becomes 188 in sRGB, sRGB 128 becomes 55 in
    // the linear profile, and linear grey becomes 186 with gamma 2.2, as 255 * (128 / 255)^(1 /
    // 2.2) = 186. Rows with an error have to leave type and level alone.
    const struct {
        const char* what;
        int type;
        const std::string& embedded;
        std::string in, out;
        bool ignoreEmbedded;
        short result;
        int newType, level;
    } rows[] = {
        {"embedded", tvkTypeRgb, linear, "", "", false, tvkOk, tvkTypeRgb, 188},
        {"ignored", tvkTypeRgb, linear, "", "", true, tvkOk, tvkTypeRgb, 128},
        {"assumed", tvkTypePalette, none, linearFile.path(), "*srgb", false, tvkOk, tvkTypePalette, 188},
        {"to a file", tvkTypeRgb, none, "", linearFile.path(), false, tvkOk, tvkTypeRgb, 55},
        {"grey to RGB", tvkTypeGrey, grey, "", "", false, tvkOk, tvkTypeRgb, 188},
        {"grey to grey", tvkTypeGrey, grey, "", "*Gray22", false, tvkOk, tvkTypeGrey, 186},
        {"grey without any", tvkTypeGrey, none, "", linearFile.path(), false, tvkOk, tvkTypeGrey, 128},
        {"missing", tvkTypeRgb, linear, "", "/no/such.icc", false, tvkCannotOpen, tvkTypeRgb, 128},
        {"no profile", tvkTypeRgb, none, textFile.path(), "", false, tvkCannotOpen, tvkTypeRgb, 128},
        {"to inks", tvkTypeRgb, linear, "", inkFile.path(), false, tvkUnsuitable, tvkTypeRgb, 128},
        {"from inks", tvkTypeRgb, none, inkFile.path(), "", false, tvkUnsuitable, tvkTypeRgb, 128},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        // Three numbers make one RGB pixel, or three pixels of grey or palette indexes. Index 0
        // gets its colour just below, so all types start at 128.
        Picture picture(row.type, {std::vector<int>(3, row.type == tvkTypePalette ? 0 : 128)});
        if (row.type == tvkTypePalette)
            picture.colours({{128, 128, 128}});
        setBlock(picture, tvkMetaIcc, row.embedded);
        EXPECT_EQ(
            tvkConvertIccProfile(&picture, row.in.c_str(), row.out.c_str(), row.ignoreEmbedded, false, 0),
            row.result);
        EXPECT_EQ(picture.Type, row.newType);
        EXPECT_NEAR(colourAt(picture, 0, 0)[1], row.level, 1);
        // A call that leaves the pixels alone has to leave the profile too, so a refused picture
        // keeps its look. Where pixels were converted, the old profile must be gone. The row
        // "ignored" is the exception: its level stays at 128, yet the profile doesn't survive.
        EXPECT_EQ(blockOf(picture, tvkMetaIcc) == row.embedded, row.level == 128 && !row.ignoreEmbedded);
    }
}

TEST(Profiles, CompensateTheBlackPointWhenAsked)
{
    // A device whose black is a dark grey.
    const float light[] = {0.05f, 1};
    // Two points make a straight line from 0.05 to 1, so the value 0 still gives 5 % of the light.
    cmsToneCurve* const curve = cmsBuildTabulatedToneCurveFloat(nullptr, 2, light);
    cmsToneCurve* const curves[] = {curve, curve, curve};
    const std::string faded = profileBytes(cmsCreateRGBProfile(cmsD50_xyY(), &srgbPrimaries, curves));
    // One curve serves all three channels, so it is freed once, and only after the bytes of the
    // profile are made.
    cmsFreeToneCurve(curve);
    for (const bool compensates : {false, true}) {
        Picture picture(tvkTypeRgb, {{0, 0, 0}});
        setBlock(picture, tvkMetaIcc, faded);
        ASSERT_EQ(tvkConvertIccProfile(&picture, "", "", false, compensates, 1), tvkOk);
        // 5 % of the light is 63 in sRGB: 255 * (1.055 * 0.05^(1 / 2.4) - 0.055). Compensation
        // maps the darkest colour of the device to the black of sRGB, hence 0.
        EXPECT_NEAR(colourAt(picture, 0, 0)[1], compensates ? 0 : 63, 2);
    }
}

}  // namespace
