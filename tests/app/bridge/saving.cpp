// Pictures go out in a form that the format's writer takes.
#include "app/core/bridge/savepicture.h"

#include <QImage>

#include "app/core/bridge/fileinfo.h"
#include "app/core/settings/tvksettings.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/formats/jpeg/memory.h"
#include "tests/app/support/files.h"
#include "tests/support/exifcamera.h"
#include "tests/support/jpegfile.h"
#include "tests/support/picture.h"

namespace {

class Saving : public Files {
protected:
    // What another decoder sees of it.
    QImage saved(const char* format, const TVK_BITMAP& picture)
    {
        TvkSaveParams params;
        MySingleton<TVKSettings>::instance().save.setDefaultParams(params, tvkFormatGetIndex(format),
                                                                   picture.Type, 0);
        const QString file = path(QString("picture.") + tvkFormatGetDefaultSuffix(params.Format));
        EXPECT_EQ(TVK::save(file, picture, params), tvkOk);
        return QImage(file);
    }
};

// Its pixels are all the same.
Picture plain(int type, const std::vector<int>& pixel)
{
    const int side = 16;
    std::vector<int> row;
    for (int x = 0; x < side; ++x)
        row.insert(row.end(), pixel.begin(), pixel.end());
    return Picture(type, Numbers(side, row));
}

TEST_F(Saving, FitsPicturesToTheFormat)
{
    const struct {
        const char* name;
        const char* format;
        Picture picture;
        QRgb seen;
    } cases[] = {
        {"alpha", "jpeg", plain(tvkTypeRgba, {0, 0, 0, 0}), qRgb(255, 255, 255)},
        {"half alpha", "jpeg", plain(tvkTypeRgba, {0, 0, 0, 128}), qRgb(127, 127, 127)},
        {"transparent index", "jpeg",
         plain(tvkTypePalette, {1}).colours({{9, 9, 9}, {0, 0, 0}}).transparent(1), qRgb(255, 255, 255)},
        {"other index", "jpeg", plain(tvkTypePalette, {0}).colours({{80, 80, 80}, {0, 0, 0}}).transparent(1),
         qRgb(80, 80, 80)},
        {"transparent level", "jpeg", plain(tvkTypeGrey, {7}).transparent(7), qRgb(255, 255, 255)},
        {"transparent bit", "jpeg", plain(tvkTypeBit, {0}).transparent(0), qRgb(255, 255, 255)},
        {"single bits", "jpeg", plain(tvkTypeBit, {1}), qRgb(255, 255, 255)},
        {"transparent bits", "jpeg", plain(tvkTypeBit, {0}).transparent(0), qRgb(255, 255, 255)},
        {"transparent bits", "bmp", plain(tvkTypeBit, {0}).transparent(0), qRgb(255, 255, 255)},
        {"other bits", "png", plain(tvkTypeBit, {1}).transparent(0), qRgb(255, 255, 255)},
        {"colours for a palette", "gif", plain(tvkTypeRgb, {80, 90, 100}), qRgb(80, 90, 100)},
        {"alpha for a palette", "gif", plain(tvkTypeBgra, {0, 0, 0, 0}), qRgb(255, 255, 255)},
    };
    for (const auto& example : cases) {
        const QImage image = saved(example.format, example.picture);
        ASSERT_FALSE(image.isNull()) << example.name;
        EXPECT_NEAR(qRed(image.pixel(8, 8)), qRed(example.seen), 1) << example.name;
    }
}

TEST_F(Saving, KeepsTransparencyWherePalettesHaveNone)
{
    for (const char* const format : {"tiff", "psd"}) {
        saved(format, plain(tvkTypePalette, {1}).colours({{9, 9, 9}, {0, 0, 0}}).transparent(1));
        const QString name = QString("picture.") + tvkFormatGetDefaultSuffix(tvkFormatGetIndex(format));
        Picture found;
        ASSERT_EQ(tvkLoad(QFile::encodeName(path(name)), &found, nullptr, nullptr), tvkOk) << format;
        EXPECT_EQ(colourAt(found, 8, 8)[3], 0) << format;
    }
}

TEST_F(Saving, KeepsTheTransparentColourOfOneBitPictures)
{
    for (const char* const format : {"png", "gif", "tiff", "psd", "webp"}) {
        saved(format, Picture(tvkTypeBit, {{0, 1}}).transparent(1));
        const QString name = QString("picture.") + tvkFormatGetDefaultSuffix(tvkFormatGetIndex(format));
        Picture found;
        ASSERT_EQ(tvkLoad(QFile::encodeName(path(name)), &found, nullptr, nullptr), tvkOk) << format;
        ASSERT_EQ(tvkMakeTrueColour(&found), tvkOk) << format;
        EXPECT_EQ(colourAt(found, 0, 0), (Colour{0, 0, 0, 255})) << format;
        EXPECT_EQ(colourAt(found, 1, 0)[3], 0) << format;
    }
}

// Hidden black, soft black, faint red and opaque blue. What a format cannot keep lies over white.
TEST_F(Saving, KeepsTheTransparencyThatTheFormatHolds)
{
    const Picture indexed = Picture(tvkTypePalette, {{0, 1, 2, 3}})
                                .colours({{0, 0, 0, 0}, {0, 0, 0, 200}, {255, 0, 0, 60}, {0, 0, 255, 255}});
    const Picture coloured(tvkTypeRgba, {{0, 0, 0, 0, 0, 0, 0, 200, 255, 0, 0, 60, 0, 0, 255, 255}});
    const std::vector<Colour> soft = {{0, 0, 0, 0}, {0, 0, 0, 200}, {255, 0, 0, 60}, {0, 0, 255, 255}},
                              index = {{0, 0, 0, 0}, {55, 55, 55, 255}, {0, 0, 0, 0}, {0, 0, 255, 255}},
                              white = {{255, 255, 255, 255},
                                       {55, 55, 55, 255},
                                       {255, 195, 195, 255},
                                       {0, 0, 255, 255}},
                              // The index is there, but our reader is one of those that ignore it.
        unheeded = {{255, 255, 255, 255}, {55, 55, 55, 255}, {255, 255, 255, 255}, {0, 0, 255, 255}};
    const struct {
        const char* format;
        const std::vector<Colour>&fromIndexes, &fromColours;
    } cases[] = {
        {"png", soft, soft},   {"tiff", soft, soft},     {"ico", soft, soft},  {"gif", index, index},
        {"xpm", index, index}, {"iff", unheeded, white}, {"bmp", white, soft}, {"tga", white, soft},
        {"pcx", white, white}, {"ppm", white, white},
    };
    for (const auto& row : cases)
        for (const Picture* const picture : {&indexed, &coloured}) {
            SCOPED_TRACE(std::string(row.format) + (picture == &indexed ? " from indexes" : " from colours"));
            const std::vector<Colour>& expected = picture == &indexed ? row.fromIndexes : row.fromColours;
            TvkSaveParams params;
            params.Format = int16_t(tvkFormatGetIndex(row.format));
            SafeWrite output;
            output.begin(path("a"));
            uint32_t lost = 0;
            ASSERT_EQ(TVK::save(output, *picture, params, &lost), tvkOk);
            EXPECT_EQ(lost, &expected == &soft ? 0u : uint32_t(tvkPartTransparency));
            ASSERT_EQ(output.commit(), tvkOk);
            Picture found;
            TVK_LOAD_PARAMS load;
            tvkDefaultLoadParams(&load);
            load.Format = params.Format;
            ASSERT_EQ(tvkLoad(QFile::encodeName(path("a")), &found, &load, nullptr), tvkOk);
            for (int x = 0; x < 4; ++x) {
                const Colour colour = colourAt(found, x, 0);
                EXPECT_NEAR(colour[3], expected[size_t(x)][3], 1) << x;
                for (int c = 0; c < 3 && colour[3]; ++c)
                    EXPECT_NEAR(colour[c], expected[size_t(x)][c], 1) << x;
            }
        }
}

TEST_F(Saving, CopiesNoPixelsThatFit)
{
    for (const auto& [format, type] :
         {std::pair("jpeg", tvkTypeRgb), {"jpeg", tvkTypeGrey}, {"png", tvkTypeRgba}}) {
        const Picture picture = plain(type, std::vector<int>(type == tvkTypeRgba  ? 4
                                                             : type == tvkTypeRgb ? 3
                                                                                  : 1,
                                                             9));
        Picture fitted;
        uint32_t lost = 0;
        EXPECT_EQ(tvkFitToFormat(&picture, &fitted, tvkFormatGetIndex(format), false, &lost), tvkOk);
        EXPECT_EQ(fitted.Data, nullptr) << format << type;
        EXPECT_EQ(lost, 0u);
    }
}

TEST_F(Saving, RebuildsTheThumbnail)
{
    for (const QSize& size : {QSize(640, 480), QSize(300, 600)}) {
        Picture picture;
        paint(&picture, tvkTypeRgb, size.width(), size.height());
        saved("jpeg", picture);
        EXPECT_EQ(picture.Metadata, nullptr);

        TVK_FILEINFO info;
        ASSERT_EQ(tvkFileInformation(QFile::encodeName(path("picture.jpg")), -1, tvkLoadMetadata, &info),
                  tvkOk);
        int width = 0, height = 0;
        EXPECT_TRUE(EXIFGetThumbSize(info.Metadata, &width, &height));
        const QSize expected = size.scaled(size.width() > size.height() ? QSize(160, 120) : QSize(120, 160),
                                           Qt::KeepAspectRatio);
        EXPECT_EQ(QSize(width, height), expected);
        tvkFileInformationFree(&info);
    }
}

// A camera's picture, with a text that leaves little room in its block.
Picture withThumbnail(int textLength)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, 640, 320);
    std::vector<unsigned char> text(size_t(textLength), 'x');
    _tvk_exifentry entry = {270, 2, tvkExifIfd0, textLength, {}, textLength, text.data()};
    const _tvk_exiftable table = {false, 1, &entry};
    picture.Metadata = ExifBuild(&table);
    const std::string old = makeJpeg({160, 120});
    EXIFRebuildThumbnail(&picture.Metadata, old.data(), int(old.size()));

    std::string resources("Photoshop 3.0\0", 14);
    resources += std::string("8BIM\4\4\0\0\0\0\0\4text", 16) + std::string("8BIM\4\14\0\0\0\0\0\4face", 16);
    tvkMetadataSet(tvkMetadataGet(&picture.Metadata, tvkMetaIptc, true), resources.data(),
                   int(resources.size()));
    return picture;
}

TEST_F(Saving, KeepsNoThumbnailOfWhatTheChangedPictureWas)
{
    const QSize none(0, 0), old(160, 120), fresh(160, 80);
    const struct {
        const char* name;
        bool isUnchanged, rebuilds;
        int textLength;
        QSize found;
    } cases[] = {
        {"unchanged", true, false, 10, old},
        {"renewed", false, true, 10, fresh},
        {"not to be renewed", false, false, 10, none},
        {"no room for a new one", false, true, 63500, none},
    };
    for (const auto& example : cases) {
        SCOPED_TRACE(example.name);
        TvkSaveParams params;
        params.Format = int16_t(tvkFormatGetIndex("jpeg"));
        params.isUnchanged = example.isUnchanged;
        params.rebuildThumbnail = example.rebuilds;
        ASSERT_EQ(TVK::save(path("a.jpg"), withThumbnail(example.textLength), params), tvkOk);

        TvkFileInfo info;
        ASSERT_EQ(tvkFileInformation(QFile::encodeName(path("a.jpg")), -1, tvkLoadMetadata, &info), tvkOk);
        int width = 0, height = 0;
        EXIFGetThumbSize(info.Metadata, &width, &height);
        EXPECT_EQ(QSize(width, height), example.found) << width << 'x' << height;
        EXPECT_NE(read("a.jpg").find(std::string(size_t(example.textLength), 'x')), std::string::npos);
        EXPECT_NE(read("a.jpg").find("text"), std::string::npos);
        EXPECT_EQ(read("a.jpg").find("face") == std::string::npos, !example.isUnchanged);
    }
}

TEST_F(Saving, KeepsNoPreviewOfWhatTheChangedPictureWas)
{
    const std::string face = makeJpeg({16, 16, 128, 3, {{0xFE, "face"}}});
    const std::string exif = Camera(false, face).block() + face;  // the second one is for the maker note
    const std::string xmp =
        "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' "
        "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:GImage='http://ns.google.com/photos/1.0/image/' "
        "xmlns:GCamera='http://ns.google.com/photos/1.0/camera/' xmp:Nickname='Words' "
        "GCamera:MotionPhoto='1' "
        "xmlns:xmpNote='http://ns.adobe.com/xmp/note/' "
        "xmpNote:HasExtendedXMP='00000000000000000000000000000000' "
        "GImage:Data='/9j/face'><xmp:Thumbnails><rdf:Alt><rdf:li>/9j/face</rdf:li></rdf:Alt>"
        "</xmp:Thumbnails></rdf:Description></rdf:RDF>";
    const std::string resources = std::string("Photoshop 3.0\08BIM\4\14\0\0\0\0\0\4face", 30);
    Picture picture;
    paint(&picture, tvkTypeRgb, 64, 32);
    for (const auto& [type, data] :
         {std::pair(tvkMetaExif, exif),
          {tvkMetaXmp, xmp},
          {tvkMetaIptc, resources},
          {tvkMetaExtendedXmp, std::string("http://ns.adobe.com/xmp/extension/\0", 35) +
                                   std::string(40, '0') + "<GImage:Data>/9j/face</GImage:Data>"}})
        tvkMetadataSet(tvkMetadataGet(&picture.Metadata, type, true), data.data(), int(data.size()));
    for (const char* const format : {"jpeg", "png", "tiff", "psd", "webp", "heic", "avif", "jpegxl"}) {
        for (const bool isUnchanged : {true, false}) {
            SCOPED_TRACE(testing::Message() << format << isUnchanged);
            TvkSaveParams params;
            params.Format = int16_t(tvkFormatGetIndex(format));
            params.isUnchanged = isUnchanged;
            params.rebuildThumbnail = false;
            ASSERT_EQ(TVK::save(path("a"), picture, params), tvkOk);
            const std::string file = read("a");
            EXPECT_EQ(file.find("face") == std::string::npos, !isUnchanged);
            EXPECT_NE(file.find("Words"), std::string::npos);
            EXPECT_NE(file.find("Firmware 1.00"), std::string::npos);
            EXPECT_EQ(file.find("MotionPhoto"), std::string::npos);
        }
    }
}

TEST_F(Saving, WritesAllPagesOrNone)
{
    Picture first, second;
    paint(&first, tvkTypeRgba, 20, 20);
    paint(&second, tvkTypePalette, 30, 10);
    for (int format = 0; format < tvkCount(); ++format) {
        if (!tvkSupportMultiPage(format))
            continue;
        SCOPED_TRACE(tvkFormatGetName(format));
        TvkSaveParams params;
        params.Format = int16_t(format);
        for (const int pages : {2, 1}) {
            write("pages", "old");
            SafeWrite output;
            ASSERT_TRUE(output.begin(path("pages")));
            const auto file = TVK::create(output, pages, params);
            ASSERT_TRUE(file);
            EXPECT_EQ(file->add(first, params), tvkOk);
            EXPECT_EQ(file->add(second, params) == tvkOk, pages == 2);
            EXPECT_EQ(file->close() == tvkOk, pages == 2);
            EXPECT_EQ(output.commit() == tvkOk, pages == 2);
            EXPECT_EQ(read("pages") == "old", pages == 1);
        }
    }
}

TEST_F(Saving, CodesJpegInMemory)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, 47, 33);
    std::vector<unsigned char> jpeg(size_t(picture.BytesPerLine) * 33 + 4096);
    int size = 0;
    ASSERT_EQ(CacheCompressJpeg(picture.Data, 47, 33, picture.BytesPerLine, 3, jpeg.data(), &size, 95), 1);
    Picture back(tvkTypeRgb, Numbers(33, std::vector<int>(47 * 3)));
    const auto decode = [&](int bytes, int height) {
        return CacheDecompressJpeg(jpeg.data(), bytes, back.Data, 47, height, back.BytesPerLine);
    };
    EXPECT_EQ(decode(size, 33), 1);
    EXPECT_EQ(difference(picture, back, 60), "");
    EXPECT_EQ(decode(size - size / 4, 33), 1) << size;  // the rest is made up
    EXPECT_EQ(decode(0, 33), 0);
    EXPECT_EQ(decode(size, 32), 0);  // does not fit
}

}  // namespace
