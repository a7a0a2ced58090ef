// The way from a control in the format options to the file.
#include "app/core/bridge/savepicture.h"
#include "app/formatdlg/write/writesettings.h"
#include "libtvk/api/formats.h"
#include "tests/app/support/files.h"
#include "tests/support/picture.h"

namespace {

typedef Files FormatOptions;

// Controls are set as "name=value". Each change is made by itself, after those that make it count.
const struct {
    const char* format;
    int pixelType;
    const char *before, *changes;
} cases[] = {
    {"jpeg", tvkTypeRgb, "",
     "sbJpegQuality=30 cbJpegProgressive=1 cbJpegOptimize=1 cbJpegMethod=1 sbJpegFactor=10 cbJpegSampling=1 "
     "cbJpegSampling=2 cbRebuild=0"},
    {"png", tvkTypeRgb, "", "cbPngInter=1 sbPngComp=0 cbPngFilter=1 cbPngFilter=2 cbPngFilter=3"},
    {"tiff", tvkTypeBit, "",
     "cbTiffComp1=1 cbTiffComp1=2 cbTiffComp1=3 cbTiffComp1=4 cbTiffComp1=5 cbTiffComp1=6"},
    {"tiff", tvkTypeRgb, "", "cbTiffComp2=1 cbTiffComp2=2 cbTiffComp2=3 cbTiffComp2=4 cbOneStrip=1"},
    {"tiff", tvkTypeRgb, "cbTiffComp2=5", "sbQuality=30"},
    {"bmp", tvkTypePalette, "", "cbBmpRle=1 cbBmpOs2=1"},
    {"gif", tvkTypePalette, "", "cbGifInter=1 cbGif87=1"},
    {"pcx", tvkTypePalette, "", "cbPcxRle=1"},
    {"tga", tvkTypeRgb, "", "cbTgaRle=1 cbTgaBottom=1"},
    {"pdf", tvkTypeBit, "", "cbCompBW=1 cbCompBW=2 cbCompBW=3 cbCompBW=4"},
    {"pdf", tvkTypeGrey, "", "cbCompGrey=1 cbCompGrey=2 cbCompGrey=3 cbCompGrey=4"},
    {"pdf", tvkTypeRgb, "cbCompColor=4", "cbCompColor=0 cbCompColor=3 sbQuality=30"},
    {"webp", tvkTypeRgb, "",
     "cbPreset=4 sbQuality=30 rbLossless=1 sbCompress=0 sbStrength=0 sbSharpness=7 cbUseSharpYuv=1"},
    {"webp", tvkTypeRgb, "rbSize=1", "sbSize=1"},
    {"jxr", tvkTypeRgb, "", "sbQuality=100 cbColor=1 cbColor=2 cbFilter=1 cbFilter=2"},
    {"jp2", tvkTypeRgb, "rbJp2Quality=1 sbJp2Quality=40", "rbJp2Lossless=1 sbJp2Quality=25"},
    {"jp2", tvkTypeRgb, "rbJp2Rate=1", "sbJp2Rate=20"},
    {"jp2", tvkTypeRgb, "rbJp2Size=1", "sbJp2Size=2"},
    {"heic", tvkTypeRgb, "", "sbQuality=30"},
    {"jpegxl", tvkTypeRgb, "rbQuality=1", "rbLossless=1 sbQuality=30 sbCompression=1"},
    {"avif", tvkTypeRgba, "sbSpeed=10 cbColorLossless=0 cbAlphaLossless=0 sbColorMax=20 sbAlphaMax=20",
     "cbFormat=2 sbSpeed=6 cbColorLossless=1 cbAlphaLossless=1 sbColorMax=5 sbAlphaMax=5 "
     "sbColorMin=60 sbAlphaMin=60"},  // above the maximum
};

TEST_F(FormatOptions, EachMakesAnotherFile)
{
    for (const auto& row : cases) {
        const int format = tvkFormatGetIndex(row.format);
        Picture picture;
        paint(&picture, row.pixelType, 195, 131);
        std::map<std::string, QString> files;
        for (const QString& change : (' ' + QString(row.changes)).split(' ')) {
            SCOPED_TRACE(row.format + (' ' + change.toStdString()));
            WriteSettingsWidget options;
            options.build(format);
            TVKSaveSettings settings;
            options.set(settings);
            for (const QString& step : (row.before + (' ' + change)).split(' ', Qt::SkipEmptyParts)) {
                auto* const control = options.findChild<QWidget*>(step.section('=', 0, 0));
                ASSERT_TRUE(control && control->isEnabled());
                setMainValue(control, step.section('=', 1));
            }
            options.get(settings);
            EXPECT_EQ(TVK::save(path("picture"), picture, format, settings), tvkOk);
            const auto [other, isNew] = files.emplace(read("picture"), change);
            EXPECT_TRUE(isNew) << "the same file as with \"" << other->second.toStdString() << '"';
        }
    }
}

}  // namespace
