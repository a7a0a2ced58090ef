// What a load of a camera raw file tells and delivers beside the developed picture.
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/core/exif/walk.h"
#include "tests/raw/made.h"
#include "tests/raw/support.h"
#include "tests/support/samples.h"

namespace {

// Tests that compare PictureFlags with this by equality also fail on a flag too many, such as
// tvkPicturePreview.
const uint32_t developed = tvkPictureFiner | tvkPictureOrientationDone;

// The closure copies both arguments, so it can be kept and run after this call has returned. It
// adds to Flags by OR because RawLoad has already set the metadata and damage flags there.
RawLoad::Options thumbnail(int side, uint32_t flags = 0)
{
    return [=](TVK_LOAD_PARAMS& params) {
        params.Flags |= tvkLoadReduced | flags;
        params.UseEmbeddedThumbnail = tvkThumbnailUse;
        params.WantedWidth = params.WantedHeight = side;
    };
}

// This undoes the "dng" index that RawLoad sets first, so the format has to be found from the
// bytes.
void byContent(TVK_LOAD_PARAMS& params)
{
    params.Format = -1;
}

// Its preview is black but for the first pixel.
Dng withPreview(int orientation, int width = 48, int height = 32)
{
    Bytes pixels(size_t(3) * width * height, '\0');
    // A first byte other than 0xFF also matters to header(), which would otherwise take the pixels
    // for a JPEG file.
    pixels[0] = 100;
    return {photograph(180, 120), {}, orientation, pixels, width, height};
}

std::pair<int, int> sizeOf(const TVK_BITMAP& picture)
{
    return {picture.Width, picture.Height};
}

// Fields that aren't ASCII go through std::to_string, which prints six decimals: 1/250 becomes
// "0.004000". A missing field gives "none", so tests can check absence by the same comparison.
std::string exifText(const RawLoad& load, int group, int tag)
{
    const ExifBlock block(firstExif(load.info.Metadata));
    const ExifField* const field = block.find(group, tag);
    return !field                     ? "none"
           : field->type == ExifAscii ? block.text(*field)
                                      : std::to_string(block.number(*field));
}

// Orientation 6 swaps the sides, so 180 x 120 sensor cells make a picture of 120 x 180, or 60 x 90
// at half resolution. The Width in the file information stays 120 in both cases.
TEST(RawLoading, TellsTheFullUprightSize)
{
    const Bytes file = withPreview(6).file();
    const RawLoad whole(file), half(file, [](TVK_LOAD_PARAMS&params) { params.CRAWHighResolution = 0; });
    EXPECT_EQ(sizeOf(whole.picture), std::pair(120, 180));
    EXPECT_EQ(sizeOf(half.picture), std::pair(60, 90));
    EXPECT_EQ(whole.info.PictureFlags, developed);
    EXPECT_EQ(half.info.Width, 120);
    for (const bool withLibRaw : {false, true}) {
        const RawLoad reduced(file, [&](TVK_LOAD_PARAMS& params) {
            params.CRAWHighResolution = 0;
            params.CameraRawUseLibRaw = withLibRaw;
        });
        EXPECT_EQ(reduced.info.PictureFlags, developed | tvkPictureHoldsMore) << "its source must stay";
    }

    // Each RawLoad has left the library again at the end of its constructor, so a direct call
    // needs its own start and exit.
    tvkInitLibraryEx(false);
    // Without flags the information gives the developed size, 120 x 180. With
    // tvkLoadRawPreviewFacts it gives the 48 x 32 preview after its turn, 32 x 48. Both have the
    // ratio 2 to 3, hence the height computed from the width.
    for (const auto& [flags, width] : {std::pair<uint32_t, int>(0, 120), {tvkLoadRawPreviewFacts, 32}}) {
        TVK_FILEINFO info;
        ASSERT_EQ(tvkFileInformation(MemoryFile(file).path().c_str(), tvkFormatGetIndex("dng"), flags, &info),
                  tvkOk);
        EXPECT_EQ(std::pair(info.Width, info.Height), std::pair(width, width * 3 / 2));
        tvkFileInformationFree(&info);
    }
    tvkExitLibrary();
}

// A gain map, which lightens the corners.
TEST(RawLoading, KeepsTheSourceOfAPictureWithoutItsCorrections)
{
    // Opcode lists in DNG are big-endian even in a little-endian file, such as the ones built
    // here.
    const TiffFile order(true);
    // The count of opcodes and the opcode's id, then zeros for its version, flags and parameter
    // size. The list thus names a correction without carrying parameters for it.
    const Bytes opcodes = order.number(1, 4) + order.number(9, 4) + Bytes(12, '\0');
    for (const int list : {TiffOpcodesOfStoredCells, TiffOpcodesOfLevels, TiffOpcodesOfPicture})
        EXPECT_EQ(RawLoad(Dng{photograph(90, 60), {{list, opcodes, Undefined}}}.file()).info.PictureFlags,
                  developed | tvkPictureHoldsMore);
}

TEST(RawLoading, TurnsPreviewsUpright)
{
    // The first stored pixel shows which way the preview was turned. Orientation 6 turns it
    // clockwise, so in a picture 32 wide it lands at the top right, (31, 0). The last preview is
    // stored as 32 x 48, already upright beside a sensor of 180 x 120, so it must not be turned
    // again and its pixel stays at (0, 0).
    const struct {
        Dng dng;
        int x, y;  // of the first stored pixel
    } cases[] = {{withPreview(1), 0, 0},
                 {withPreview(3), 47, 31},
                 {withPreview(6), 31, 0},
                 {withPreview(8), 0, 47},
                 {withPreview(6, 32, 48), 0, 0}};
    for (const auto& example : cases) {
        const RawLoad load(example.dng.file(), thumbnail(40));
        ASSERT_EQ(load.info.PictureFlags, developed | tvkPicturePreview) << example.dng.orientation;
        EXPECT_EQ(load.picture.Width, example.dng.orientation < 5 ? 48 : 32);
        EXPECT_EQ(colourAt(load.picture, example.x, example.y)[0], 100) << example.dng.orientation;
    }
}

TEST(RawLoading, DevelopsWhenThePreviewWillNotDo)
{
    // The preview's ratio of 5 to 3 differs from the sensor's 3 to 2. A reduced size of 40 x 24
    // can therefore only come from the preview.
    Dng dng = {photograph(360, 240), {}, 1, makeJpeg({160, 96, 77}), 160, 96};
    const RawLoad small(dng.file(), thumbnail(40, tvkLoadCoveringPreview));
    ASSERT_TRUE(small.info.PictureFlags & tvkPicturePreview);
    EXPECT_EQ(sizeOf(small.picture), std::pair(40, 24));
    EXPECT_NEAR(colourAt(small.picture, 9, 9)[1], 77, 2);
    EXPECT_EQ(small.info.Width, 360);

    // 170 is more than the preview's 160 pixels, so with tvkLoadCoveringPreview the sensor data
    // are developed instead, at half their size.
    const RawLoad large(dng.file(), thumbnail(170, tvkLoadCoveringPreview));
    // header() stores the shortened length, so the directory stays consistent and only the JPEG
    // data lack their end. At 150 the preview would be large enough, so the damage alone must lead
    // to development.
    dng.preview.resize(dng.preview.size() - 100);
    const RawLoad damaged(dng.file(), thumbnail(150));
    for (const RawLoad* load : {&large, &damaged}) {
        EXPECT_TRUE(load->isWhole());
        EXPECT_EQ(sizeOf(load->picture), std::pair(180, 120));
    }
}

TEST(RawLoading, CarriesTheFactsOfTheShot)
{
    for (const bool other : {false, true}) {
        Dng dng = withPreview(6);
        dng.bigEndian = other;
        const RawLoad load(dng.file(), [&](TVK_LOAD_PARAMS& params) { params.CameraRawUseLibRaw = other; });
        EXPECT_EQ(exifText(load, tvkExifIfd0, ExifMake), dngMake);
        EXPECT_EQ(exifText(load, tvkExifIfd0, 33432), "All mine");
        // The pixels are already turned, so the delivered field must say 1 and not the file's 6,
        // or a viewer would turn the picture twice.
        EXPECT_EQ(exifText(load, tvkExifIfd0, ExifOrientation), "1.000000");
        EXPECT_EQ(exifText(load, tvkExifPhoto, ExifDateTaken), dngDate);
        EXPECT_EQ(exifText(load, tvkExifPhoto, ExifExposureTime), "0.004000");
        // These describe the file rather than the shot. Tag 700 holds the XMP packet, which is
        // delivered as a block of its own below.
        for (const int tag : {int(ExifMakerNote), int(TiffDngVersion), int(ExifImageWidth), 700})
            EXPECT_EQ(exifText(load, tvkExifIfd0 | tvkExifPhoto, tag), "none") << tag;
        double latitude = 0, longitude = 0;
        EXIFGetGPS(load.info.Metadata, &latitude, &longitude);
        // 33 degrees 30 minutes south is -33.5, and 151 degrees 15 minutes east is 151.25.
        EXPECT_EQ(std::pair(latitude, longitude), std::pair(-33.5, 151.25));
        EXPECT_EQ(Loaded::block(load.info.Metadata, tvkMetaXmp), "<x:xmpmeta/>");
        // The file holds only the last 8 bytes; the load wraps them in a resource header that
        // includes their length. The size 34 is passed because the text contains zero bytes.
        EXPECT_EQ(Loaded::block(load.info.Metadata, tvkMetaIptc),
                  Bytes("Photoshop 3.0\0008BIM\4\4\0\0\0\0\0\x08\x1C\2\5\0\3Sun", 34));
    }
}

TEST(RawLoading, FillsInWhatHasNoExifFields)
{
    SKIP_WITHOUT_SAMPLES();
    setenv("TZ", "EST5", 1);  // the camera's clock knows no zone
    // The C library takes up the changed TZ here. Were the zone applied to the shot's time, the
    // expected hour below would be off.
    tzset();
    const RawLoad load(rawSample("canon-g2.crw"), thumbnail(100));
    unsetenv("TZ");
    EXPECT_EQ(exifText(load, tvkExifIfd0, 272), "PowerShot G2");
    EXPECT_EQ(exifText(load, tvkExifPhoto, ExifDateTaken), "2022:01:20 08:13:24");
    EXPECT_EQ(exifText(load, tvkExifPhoto, ExifExposureTime), "0.020000");
}

TEST(RawLoading, ScalesRedAndBlue)
{
    const Bytes file = Dng{photograph(90, 60)}.file();
    for (const bool withLibRaw : {false, true}) {
        const auto colourWith = [&](float red, float blue) {
            const RawLoad load(file, [&](TVK_LOAD_PARAMS& params) {
                params.CameraRawUseLibRaw = withLibRaw;
                // Automatic brightness depends on the picture's content, so it could hide or
                // exaggerate the effect of the scaling.
                params.CameraRawAutoBright = 0;
                params.CameraRawRedScaling = red;
                params.CameraRawBlueScaling = blue;
            });
            return colourAt(load.picture, 60, 40);
        };
        const Colour plain = colourWith(1, 1), warm = colourWith(1.3f, 0.7f);
        EXPECT_GT(warm[0] - warm[1], plain[0] - plain[1] + 10);
        EXPECT_LT(warm[2] - warm[1], plain[2] - plain[1] - 10);
        // A scaling of 0 counts as not set and must give the same colour as 1.
        EXPECT_EQ(colourWith(0, 0), plain);
    }
}

TEST(RawLoading, IsFoundBehindTheTiffReader)
{
    // The first file opens with a directory for a 48 x 32 RGB preview, the second with the
    // sensor's own. Both must end in the developed 180 x 120 picture.
    for (const Dng& dng : {withPreview(1), Dng{photograph(180, 120)}}) {
        const RawLoad load(dng.file(), byContent);
        EXPECT_TRUE(load.isWhole());
        EXPECT_EQ(sizeOf(load.picture), std::pair(180, 120));
        EXPECT_STREQ(load.info.ErrorText, "");
    }
}

TEST(RawLoading, NeverPassesAThumbnailForThePicture)
{
    Bytes unknown = withPreview(1).file();
    // A little-endian directory entry: tag 259 (compression), type 3, count 1, value 1. Its value
    // starts at byte 8, and replacing two bytes by two moves no offset in the file.
    const Bytes uncompressed("\3\1\3\0\1\0\0\0\1\0", 10);
    unknown.replace(unknown.find(uncompressed) + 8, 2, "\x42\xCD");  // the sensor's directory comes first
    const RawLoad refused(unknown, byContent);
    EXPECT_NE(refused.result, tvkOk);
    EXPECT_STRNE(refused.info.ErrorText, "");
    const RawLoad shown(unknown, [](TVK_LOAD_PARAMS& params) {
        byContent(params);
        thumbnail(40)(params);
    });
    EXPECT_TRUE(shown.result == tvkOk && shown.info.PictureFlags & tvkPicturePreview);

    for (const char* const signature : {"FUJIFILMCCD-RAW ", "FOVb"})
        EXPECT_NE(RawLoad(signature + Bytes(100, '\0') + makeJpeg({160, 120}), byContent).result, tvkOk)
            << signature;
}

TEST(RawLoading, IsHandedRawzorsFiles)
{
    const std::string folder = tvkPluginsGetPathname() + std::string("../TestPlugins");
    tvkSetPluginsPathname(folder.c_str());
    const Bytes file = withPreview(1).file();
    // The preview is 48 x 32, so it covers 40 but not 80.
    for (const int side : {0, 40, 80}) {  // the whole picture, its preview, more than that
        const RawLoad::Options options =
            side ? thumbnail(side, tvkLoadCoveringPreview) : [](TVK_LOAD_PARAMS&) {};
        const RawLoad packed("RWZ" + file, [&](TVK_LOAD_PARAMS& params) {
            options(params);
            params.Format = int16_t(tvkFormatGetIndex("rwz"));
        });
        // meanDifference() gives 1000 when there is no picture, so 0 also shows that both loads
        // delivered one.
        EXPECT_EQ(meanDifference(packed.picture, RawLoad(file, options).picture), 0) << side;
    }
    tvkSetPluginsPathname(nullptr);
}

TEST(RawLoading, StopsAtEveryQuestion)
{
    const Bytes file = Dng{photograph(300, 60)}.file();
    for (const bool withLibRaw : {false, true}) {
        // The steps grow with the count, 1, 2, 3, 4, 6, 8, 11 and so on, to keep the number of
        // loads low. The loop ends at the first load that finishes before its questions run out.
        for (int questions = 1;; questions += 1 + questions / 4) {
            int left = questions;
            const RawLoad load(file, [&](TVK_LOAD_PARAMS& params) {
                params.CameraRawUseLibRaw = withLibRaw;
                // A callback without captures has to get its counter through ProgressData. It
                // answers 1 from the chosen question onwards, so left stays above 0 only if that
                // question never came.
                params.Progress = [](int, int, void* count) { return int(--*static_cast<int*>(count) <= 0); };
                params.ProgressData = &left;
            });
            ASSERT_EQ(load.result, left > 0 ? tvkOk : tvkStopped) << questions;
            if (left > 0)
                break;
        }
    }
}

TEST(RawLoading, KeepsToTheMemoryLimit)
{
    const Bytes file = Dng{photograph(300, 200)}.file();
    // The limit is global to the process, so the old value is kept and put back at the end. The
    // cells alone take 300 x 200 x 2 = 120000 bytes, which makes the limit slightly more than
    // 240000.
    const int64_t limit = std::exchange(tvkMemoryLimit, int64_t(file.size()) * 2);
    EXPECT_EQ(RawLoad(file).result, tvkNoMemory);
    EXPECT_EQ(RawLoad(file, [](TVK_LOAD_PARAMS& params) { params.CameraRawUseLibRaw = 1; }).result,
              tvkNoMemory);
    tvkMemoryLimit = limit;
}

}  // namespace
