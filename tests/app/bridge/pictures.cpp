// Pictures in the application: shared, as Qt images, and on the screen.
#include <QEventLoop>
#include "app/core/bridge/bitmap.h"
#include "app/core/bridge/bitmapdisplay.h"
#include "app/core/bridge/bitmaploadthread.h"
#include "app/core/bridge/fileinfo.h"
#include "app/core/bridge/qtimage.h"

#include "libtvk/api/geometry.h"
#include "tests/app/support/files.h"
#include "tests/support/jpegfile.h"
#include "tests/support/picture.h"

namespace {

Bitmap painted(int type, int width, int height)
{
    TVK_BITMAP record = {};
    paint(&record, type, width, height);
    return Bitmap(&record);
}

Bitmap bitmapOf(const Picture& picture)
{
    TVK_BITMAP record = {};
    tvkCopy(&picture, &record, nullptr);
    return Bitmap(&record);
}

const int types[] = {tvkTypeBit, tvkTypeGrey, tvkTypePalette, tvkTypeRgb, tvkTypeRgba, tvkTypeBgr};

void expectSame(const QImage& image, const TVK_BITMAP& bitmap, int left, int top)
{
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const QRgb pixel = image.pixel(x, y);
            const Colour seen = {qRed(pixel), qGreen(pixel), qBlue(pixel), qAlpha(pixel)};
            ASSERT_EQ(seen, colourAt(bitmap, left + x, top + y)) << x << ", " << y;
        }
}

TEST(Bitmaps, LookTheSameAsQtImages)
{
    for (const int type : types) {
        SCOPED_TRACE(type);
        const Bitmap bitmap = painted(type, 47, 33);
        const QImage whole = bitmap.toQImage({100, 100, 5, 5});
        ASSERT_EQ(whole.size(), bitmap.size());
        expectSame(whole, *bitmap.bitmap(), 0, 0);
        const QImage part = bitmap.toQImage({43, 3, 50, 10});
        ASSERT_EQ(part.size(), QSize(4, 10));
        expectSame(part, *bitmap.bitmap(), 43, 3);

        Picture back;
        ASSERT_TRUE(
            TVK::fromQImage(whole.depth() == 8 ? whole.convertToFormat(QImage::Format_RGB32) : whole, back));
        expectSame(whole, back, 0, 0);
    }
    Picture none;
    EXPECT_FALSE(TVK::fromQImage(QImage(3, 3, QImage::Format_RGB16), none));
}

TEST(Bitmaps, ChangeOnlyTheirOwnPixels)
{
    const Bitmap original = painted(tvkTypeRgb, 10, 10);
    const unsigned before = original.crc();
    Bitmap copy = original;
    EXPECT_TRUE(copy == original);
    copy.gamma(2);
    EXPECT_FALSE(copy == original);
    EXPECT_NE(copy.crc(), before);
    EXPECT_EQ(original.crc(), before);

    EXPECT_TRUE(original.resize(10, 12, tvkFilterAverage) == original);
    EXPECT_EQ(original.resize(10, 5, tvkFilterAverage).size(), QSize(10, 5));
    EXPECT_EQ(original.scaled(10, 5, tvkFilterAverage).size(), QSize(5, 5));
}

TEST(Bitmaps, ReachBeyondTheirEdges)
{
    const Bitmap original = painted(tvkTypeRgb, 10, 10);
    const Bitmap part = original.copy(QRect(-3, -2, 20, 15));
    ASSERT_EQ(part.size(), QSize(20, 15));
    EXPECT_EQ(colourAt(*part.bitmap(), 3, 2), colourAt(*original.bitmap(), 0, 0));
    EXPECT_EQ(colourAt(*part.bitmap(), 12, 11), colourAt(*original.bitmap(), 9, 9));
    EXPECT_EQ(colourAt(*part.bitmap(), 2, 2), (Colour{0, 0, 0, 255}));
    EXPECT_TRUE(original.copy(QRect(10, 10, 5, 5)).isNull());
}

// Pixels of the first row.
std::vector<int> firstRow(const Bitmap& bitmap)
{
    std::vector<int> row;
    for (int x = 0; !bitmap.isNull() && x < bitmap.width(); ++x)
        row.push_back(colourAt(*bitmap.bitmap(), x, 0)[0]);
    return row;
}

TEST(Display, AveragesAndMixesPixels)
{
    const Bitmap grey = bitmapOf(Picture(tvkTypeGrey, {{0, 100, 200, 40}, {0, 100, 200, 40}}));
    EXPECT_EQ(firstRow(BitmapDisplay::smoothScale(grey, 0, 0, 2, 1, 2, 1)), (std::vector<int>{50, 120}));
    EXPECT_EQ(firstRow(BitmapDisplay::smoothScale(grey, 1, 0, 9, 1, 8, 4)),
              (std::vector<int>{50, 100, 150, 200, 120, 40, 40}));
    EXPECT_EQ(firstRow(BitmapDisplay::smoothScale2(grey, 1, 0, 2, 1, 4, 2)),
              (std::vector<int>{100, 150, 200, 120}));
    EXPECT_EQ(firstRow(BitmapDisplay::copyScale(grey, 1, 0, 3, 1, 8, 4)), (std::vector<int>{0, 100, 100}));
    EXPECT_TRUE(BitmapDisplay::smoothScale(grey, 9, 0, 3, 1, 8, 4).isNull());
}

TEST(Display, ShowsEveryPartAsInTheWhole)
{
    const BitmapDisplay display;
    for (const int type : types)
        for (const QSize& size : {QSize(15, 11), QSize(160, 90)}) {
            SCOPED_TRACE(type);
            const Bitmap bitmap = painted(type, 47, 33);
            const QRect part(5, 4, 7, 6);
            const QImage whole = display.qScale(bitmap, 0, 0, 999, 999, size.width(), size.height());
            ASSERT_EQ(whole.size(), size);
            EXPECT_EQ(display.qScale(bitmap, 5, 4, 7, 6, size.width(), size.height()), whole.copy(part));
        }
}

TEST(Display, ScalesVeryWidePictures)
{
    Bitmap wide(70000, 1, tvkTypeGrey);
    for (int x = 0; x < wide.width(); ++x)
        wide.bits()[x] = uint8_t(x / 700);
    const std::vector<int> row = firstRow(BitmapDisplay::smoothScale(wide, 0, 0, 100, 1, 100, 1));
    ASSERT_EQ(row.size(), 100u);
    for (int x = 0; x < 100; ++x)
        EXPECT_NEAR(row[size_t(x)], x, 1);
}

TEST(Display, ShowsChannelsGammaAndTransparency)
{
    BitmapDisplay display;
    const Bitmap colour = bitmapOf(Picture(tvkTypeRgba, {{128, 20, 30, 40}}));
    const auto seen = [&](const Bitmap& bitmap) { return display.qCopy(bitmap, 0, 0, 1, 1).pixel(0, 0); };
    EXPECT_EQ(seen(colour), qRgba(128, 20, 30, 40));
    display.setType(BitmapDisplay::TypeGreen);
    EXPECT_EQ(seen(colour), qRgb(20, 20, 20));
    display.setType(BitmapDisplay::TypeAlpha);
    EXPECT_EQ(seen(colour), qRgb(40, 40, 40));
    display.setType(BitmapDisplay::TypeRGB);
    display.setGamma(2.2);
    EXPECT_EQ(qRed(seen(colour)), 186);
    EXPECT_EQ(qAlpha(seen(colour)), 255);

    const Bitmap palette =
        bitmapOf(Picture(tvkTypePalette, {{1}}).colours({{0, 0, 0}, {128, 0, 255}}).transparent(1));
    EXPECT_EQ(seen(palette), qRgba(186, 0, 255, 0));
    display.setUseTransparentIndex(false);
    EXPECT_EQ(seen(palette), qRgb(186, 0, 255));
}

class Loader : public Files {
protected:
    // What the loader tells until the full picture is there: a text of p(review), f(ull) and - for a failure.
    std::string reports(const QString& name, int previewSize)
    {
        BitmapLoadThread loader;
        std::string told;
        QEventLoop loop;
        QObject::connect(&loader, &BitmapLoadThread::loaded, &loop,
                         [&](const QString&, bool success, bool isFull) {
                             told += !success ? '-' : isFull ? 'f' : 'p';
                             if (!success || isFull)
                                 loop.quit();
                         });
        loader.setFilename(path(name), previewSize, previewSize);
        if (told.empty())
            loop.exec();
        Bitmap bitmap;
        TvkFileInfo info;
        loader.get(bitmap, info);
        EXPECT_EQ(bitmap.isNull(), told == "-");
        return told;
    }
};

TEST_F(Loader, ShowsAPreviewOfLargePicturesFirst)
{
    JpegFile large;
    large.width = 600;
    large.height = 400;
    write("large.jpg", makeJpeg(large));
    write("damaged.jpg", "nothing");
    EXPECT_EQ(reports("large.jpg", 100), "pf");
    EXPECT_EQ(reports("large.jpg", 600), "f");
    EXPECT_EQ(reports("large.jpg", 0), "f");
    EXPECT_EQ(reports("damaged.jpg", 100), "-");
    EXPECT_EQ(reports("film.mp4", 100), "-");
}

TEST_F(Loader, TurnsToTheNextPictureAtOnce)
{
    JpegFile large;
    large.width = large.height = 3000;
    write("large.jpg", makeJpeg(large));
    write("small.jpg", makeJpeg({}));
    BitmapLoadThread loader;
    for (int i = 0; i < 5; ++i) {
        loader.setFilename(path("large.jpg"), 0, 0);
        loader.setFilename(path("small.jpg"), 0, 0);
    }
    loader.waitAndStop();
    EXPECT_EQ(loader.filename(), path("small.jpg"));
    Bitmap bitmap;
    TvkFileInfo info;
    loader.get(bitmap, info);
    EXPECT_EQ(bitmap.size(), QSize(8, 8));
}

}  // namespace
