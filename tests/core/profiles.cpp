// Colour profiles of loaded pictures.
#include <gtest/gtest.h>
#include <lcms2.h>

#include "libtvk/api/library.h"
#include "libtvk/core/module.h"
#include "tests/support/jpegfile.h"
#include "tests/support/memoryfile.h"
#include "tests/support/picture.h"

namespace {

std::string saved(cmsHPROFILE profile)
{
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string data(size, '\0');
    cmsSaveProfileToMem(profile, &data[0], &size);
    cmsCloseProfile(profile);
    return data;
}

// The colours of sRGB with levels that count light evenly: its 128 is the 188 of sRGB.
std::string linearProfile()
{
    const cmsCIExyY white = {0.3127, 0.3290, 1};
    const cmsCIExyYTRIPLE primaries = {{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}};
    cmsToneCurve* const curve = cmsBuildGamma(nullptr, 1);
    cmsToneCurve* const curves[] = {curve, curve, curve};
    const std::string profile = saved(cmsCreateRGBProfile(&white, &primaries, curves));
    cmsFreeToneCurve(curve);
    return profile;
}

// Inks that nobody can see.
std::string whiteInks()
{
    cmsUInt16Number colours[16 * 3];
    for (int i = 0; i < 16 * 3; ++i)
        colours[i] = i % 3 ? 0x8080 : 0xFFFF;
    const cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
    cmsSetProfileVersion(profile, 4.3);
    cmsSetDeviceClass(profile, cmsSigOutputClass);
    cmsSetColorSpace(profile, cmsSigCmykData);
    cmsSetPCS(profile, cmsSigLabData);
    cmsPipeline* const table = cmsPipelineAlloc(nullptr, 4, 3);
    cmsPipelineInsertStage(table, cmsAT_END, cmsStageAllocToneCurves(nullptr, 4, nullptr));
    cmsPipelineInsertStage(table, cmsAT_END, cmsStageAllocCLut16bit(nullptr, 2, 4, 3, colours));
    cmsPipelineInsertStage(table, cmsAT_END, cmsStageAllocToneCurves(nullptr, 3, nullptr));
    cmsWriteTag(profile, cmsSigAToB0Tag, table);
    cmsPipelineFree(table);
    return saved(profile);
}

TEST(Profiles, AreAppliedToLoadedPicturesWhenAsked)
{
    tvkInitLibraryEx(false);
    const std::string none, linear = linearProfile(), inks = whiteInks();
    const MemoryFile linearFile(linear), inkFile(inks);
    std::string linearPath = linearFile.path(), inkPath = inkFile.path();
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
        {"inks, a profile assumed", 4, none, 1, 1, 255, 0},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        JpegFile file;
        file.channels = row.channels;
        if (!row.embedded.empty())
            file.markers = {{0xE2, std::string("ICC_PROFILE\0\1\1", 14) + row.embedded}};
        const MemoryFile jpeg(makeJpeg(file));
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Flags = tvkLoadMetadata;
        params.IccFlags = uint8_t(row.flags);
        params.IccDefault = params.IccDefaultCmyk = int16_t(row.useDefaults);
        params.IccDefaultProfile = &linearPath[0];
        params.IccDefaultCmykProfile = &inkPath[0];
        Picture picture;
        ASSERT_EQ(tvkLoad(jpeg.path().c_str(), &picture, &params, nullptr), tvkOk);
        EXPECT_NEAR(colourAt(picture, 3, 3)[0], row.level, 1);
        const _tvk_metadatentry* const icc = tvkHasIccProfile(picture.Metadata);
        if (row.profileSize >= 0)
            EXPECT_EQ(icc ? icc->Size : 0, row.profileSize);
        else
            EXPECT_TRUE(icc && std::string(reinterpret_cast<char*>(icc->Data), size_t(icc->Size)) != linear);
    }
    tvkExitLibrary();
}

}  // namespace
