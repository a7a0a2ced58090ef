/*
 * Grabs the view as an image and compares single pixels with colours worked out by hand or read
 * from the source picture. The View fixture shows a picture in a view of known size, the test then
 * sets zoom, scroll position or an overlay, and screen() renders the result together with the
 * child widgets. Expected positions therefore follow from the sizes given to show(), and changing
 * one of these means working out the coordinates again. PicturePainter is also tested by itself,
 * drawing onto a QImage.
 */
#include <QPainter>
#include <QScreen>

#include "app/panels/widgets/tones/myhistogram.h"
#include "app/view/overlays/infolabel.h"
#include "app/view/overlays/mytooltip.h"
#include "tests/app/view/view.h"

namespace {

// Drops the fourth value of the colour, so the result is opaque and can be compared with a grabbed
// pixel.
QColor colourOf(const Bitmap& picture, int x, int y)
{
    const Colour colour = colourAt(*picture.bitmap(), x, y);
    return {colour[0], colour[1], colour[2]};
}

TEST_F(View, PaintsEveryTypeOfPixelWhereItBelongs)
{
    for (const int type : {tvkTypeBit, tvkTypeGrey, tvkTypePalette, tvkTypeRgb, tvkTypeBgr}) {
        // The odd width matters for the packed type: 301 pixels at one bit each are 37 bytes and 5
        // bits, so the rows end within a byte.
        const Bitmap picture = painted(301, 203, type);
        show(picture, {90, 150});
        for (const int zoom : {1, 3}) {
            view.setZoomPerc(100 * zoom);
            // Scrolled to 131,47, the view of 90 x 150 covers columns 131 to 220 and rows 47 to
            // 196 at zoom 1, so no background gets into the comparison. At zoom 3 the last screen
            // pixel, 89,149, belongs to picture pixel 220 / 3 = 73, 196 / 3 = 65.
            view.setXPosition(131);
            view.setYPosition(47);
            const QImage image = screen();
            for (int y = 0; y < image.height(); ++y) {
                for (int x = 0; x < image.width(); ++x)
                    ASSERT_EQ(image.pixelColor(x, y), colourOf(picture, (131 + x) / zoom, (47 + y) / zoom))
                        << "type " << type << ", zoom " << zoom << " at " << x << ',' << y;
            }
        }
    }
}

TEST(PicturePainter, KeepsEveryPixelOnADenseScreen)
{
    const Bitmap picture = painted(31, 17);
    PicturePainter pictures;
    pictures.setPicture(BitmapLevels(picture));
    QImage screen(40, 20, QImage::Format_RGB32);
    // With a ratio of 2 the painter sees only 20 x 10 logical units. Had the picture been drawn in
    // those units, its 31 x 17 pixels would be doubled and cut off; here each must land on one
    // device pixel, starting at 3,1.
    screen.setDevicePixelRatio(2);
    QPainter painter(&screen);
    pictures.draw(painter, {3, 1}, {0, 0, 31, 17}, picture.size(), true);
    QImage shown = screen.copy(3, 1, 31, 17);
    shown.setDevicePixelRatio(1);
    EXPECT_EQ(shown, picture.toQImage());
}

// Black and white lines become an even grey, not whichever line is nearest.
TEST_F(View, ALargePictureIsAveraged)
{
    for (const int type : {tvkTypeBit, tvkTypeGrey}) {
        const Bitmap lines(2400, 1000, type);
        // Fills every second row with 255, which is one white pixel a byte for grey and eight for
        // the bit type. Best fit shrinks 2400 x 1000 to 240 x 100, so a screen pixel stands for
        // ten rows, five of them white, and their mean is 127.5.
        for (unsigned y = 0; y < 1000; y += 2)
            std::fill_n(lines.scanline(y), lines.bytesPerLine(), 255);
        view.setHighZoomQuality(true, false);
        show(lines, {240, 100}, MyBitmapView::BestFit);
        // Polls for up to a minute, as the averaged picture need not be there at the first paint.
        // A difference below 2 accepts 127, 128 and 129.
        EXPECT_TRUE(
            QTest::qWaitFor([this] { return std::abs(screen().pixelColor(99, 70).red() - 128) < 2; }, 60000));
    }
}

TEST_F(View, TransparencyShowsTheCheckerBoardAtEveryZoom)
{
    view.setCheckerBoard(Qt::green, Qt::blue, 10);
    view.setHighZoomQuality(true, false);
    for (const int type : {tvkTypeRgba, tvkTypePalette, tvkTypeGrey}) {
        const Bitmap clear(400, 400, type);
        // RGBA brings its own alpha, so it gets no transparent index. The other two types have
        // none, and index 0, the value of their blank pixels, is declared transparent instead.
        clear.bitmap()->TransparentIndex = type == tvkTypeRgba ? -1 : 0;
        show(clear, {50, 50});
        for (const int zoom : {50, 100, 200}) {
            SCOPED_TRACE(testing::Message() << "type " << type << ", zoom " << zoom);
            view.setZoomPerc(zoom);
            // The board moves with the picture: after scrolling by 25, screen column 4 lies at 29,
            // the end of the third square of 10, and column 5 at 30, the start of the fourth. The
            // same columns are expected at each zoom, so the squares must not grow with it.
            host.setPos(25, 0);
            EXPECT_EQ(screen().pixelColor(4, 0), Qt::blue);
            EXPECT_EQ(screen().pixelColor(5, 0), Qt::green);
            // Ignoring transparency takes both calls: the channel matters for RGBA, the index for
            // palette and grey. Both are set back below, because the next zoom uses the same view.
            view.setChannel(BitmapDisplay::TypeRGB);
            view.setUseTransparentIndex(false);
            EXPECT_EQ(screen().pixelColor(5, 0), Qt::black);
            view.setChannel(BitmapDisplay::TypeRGBA);
            view.setUseTransparentIndex(true);
        }
    }
}

TEST_F(View, TilesAndBackground)
{
    const Bitmap picture = painted(7, 5);
    view.setBackgroundColor(Qt::red);
    // The picture is centred, which leaves (27 - 7) / 2 = 10 columns and (25 - 5) / 2 = 10 rows
    // before it. It covers 10 to 16 across and 10 to 14 down, so 9,9 and 17,15 are the border
    // pixels just off two opposite corners.
    show(picture, {27, 25});
    EXPECT_EQ(screen().pixelColor(9, 10), Qt::red);
    EXPECT_EQ(screen().pixelColor(10, 10), colourOf(picture, 0, 0));
    view.setBorderLine(Qt::green);
    for (const QPoint& outside : {QPoint(9, 9), QPoint(17, 15)})
        EXPECT_EQ(screen().pixelColor(outside), Qt::green);
    EXPECT_EQ(screen().pixelColor(16, 14), colourOf(picture, 6, 4));
    view.setTiled(true);
    // Tiles are counted from the corner of the view and not from the centred picture: 23 % 7 = 2
    // and 21 % 5 = 1. Counted from 10,10 it would be pixel 6,1.
    EXPECT_EQ(screen().pixelColor(23, 21), colourOf(picture, 2, 1));
}

TEST_F(View, DrawsTheGrid)
{
    // Collects the columns where row 15 is pure red. The weaker lines of a subdivision have
    // another colour and are left out, which is why they get a check of their own below.
    const auto columns = [this](const GridSettings& grid) {
        view.setGrid(grid);
        const QImage image = screen();
        std::vector<int> found;
        for (int x = 0; x < image.width(); ++x) {
            if (image.pixelColor(x, 15) == Qt::red)
                found.push_back(x);
        }
        return found;
    };
    show(QSize(400, 20), {400, 20});
    view.setShowGrid(true);
    GridSettings grid;
    // Four parts of 400 pixels give a line every 100. The closing line would fall on 400, just
    // outside, and is drawn on 399 instead.
    grid.x = {GridSettings::ByCount, 0, 4, 0};
    grid.subdivide = true;
    EXPECT_EQ(columns(grid), std::vector({0, 100, 200, 300, 399}));
    // Column 20 lies within the first part, so on this black picture only a subdividing line can
    // colour it.
    EXPECT_NE(screen().pixelColor(20, 15), Qt::black);

    grid.x = {GridSettings::BySpacing, 2, 0, 394};  // less than a pixel for each part
    EXPECT_EQ(columns(grid), std::vector({394, 396, 398}));
    grid.x = {GridSettings::BySpacing, 75, 0, 0};
    // At 200 percent the spacing of 75 becomes 150 on the screen. Lines fall on multiples of 150,
    // and with the view scrolled by 200 those at 300 and 450 appear at 100 and 250; the next, at
    // 600, is already outside.
    grid.zoomWithImage = true;
    view.setZoomPerc(200);
    host.setPos(200, 0);
    EXPECT_EQ(columns(grid), std::vector({100, 250}));
}

TEST_F(View, TheTextFollowsTheZoomAndKeepsItsCorner)
{
    show(QSize(50, 50), {300, 200});
    InfoLabel* const label = view.findChild<InfoLabel*>();
    view.showText(true);
    // Without a text to show the label stays hidden, even though it has been switched on.
    EXPECT_FALSE(label->isVisible());
    view.setFilename("/none/<b>.png");
    view.setTemplateText("{Filename}\n{Zoom}", Qt::black, Qt::white, 70, {}, 8, true, nullptr);
    view.zoomIn();
    // The label's text is rich text, so the angle brackets of the file name must be escaped while
    // the line break becomes a tag. Folder and extension are gone, and one step up from 100
    // percent gives 142.
    EXPECT_TRUE(label->text().startsWith("&lt;b&gt;<br>142")) << label->text().toStdString();
    EXPECT_TRUE(label->isVisible());
    EXPECT_EQ(label->geometry().bottomRight(), view.rect().bottomRight());
    // Forty words are far wider than the view of 300 pixels, so the label has to wrap them: no
    // wider than the view and more than two lines high.
    view.setTemplateText(QString("word ").repeated(40));
    EXPECT_LE(label->width(), view.width());
    EXPECT_GT(label->height(), 2 * label->fontMetrics().height());
}

TEST_F(View, TheHistogramFollowsThePictureAndKeepsItsCorner)
{
    show(QSize(600, 400), {600, 400});
    view.setUseHisto(true);
    const QImage ofBlack = screen().copy(0, 0, 264, 136);
    show(painted(2, 2), {600, 400});
    EXPECT_NE(screen().copy(0, 0, 264, 136), ofBlack);
    // The drag aims far beyond the view, so the histogram must stop in the bottom right corner. It
    // stays there when the host grows: 700 - 264 = 436 and 500 - 136 = 364. Restoring the state
    // just saved must not move it either.
    dragMouse(view.findChild<MyHistogram*>(), {5, 5}, {900, 900});
    host.resize(700, 500);
    view.restoreHistogramState(view.saveHistogramState());
    EXPECT_TRUE(view.useHisto());
    EXPECT_EQ(view.findChild<MyHistogram*>()->geometry(), QRect(436, 364, 264, 136));

    // Hidden, it has not counted yet, and must not count a picture that has gone.
    view.setUseHisto(false);
    show(painted(9, 9), {600, 400});
    view.clear(true);
    view.setUseHisto(true);
    // With the view back at 600 x 400 this point lies inside the histogram, which covers 336 to
    // 599 across and 264 to 399 down. Black means that no bars of the cleared picture were drawn.
    EXPECT_EQ(screen().pixelColor(590, 390), Qt::black);
}

TEST_F(View, TellsOfThePixelUnderTheMouse)
{
    // The values are given in the order in which the type stores them, so 0, 128, 255 in BGR reads
    // as RGB 255,128,0. Grey shows its index in plain hexadecimal, where 11 is b.
    const struct {
        Picture picture;
        const char* text;
    } cases[] = {
        {Picture(tvkTypeBgr, {{0, 128, 255}}), "\n  RGB (255,128,0)\n  HTML (#ff8000)"},
        {Picture(tvkTypeRgba, {{1, 2, 3, 4}}), "\n  RGB (1,2,3,4)\n  HTML (#01020304)"},
        {Picture(tvkTypeGrey, {{11}}), "\n  INDEX (11)\n  HTML (#b)"},
        {Picture(tvkTypePalette, {{1}}).colours({{0, 0, 0}, {5, 255, 0}}),
         "\n  INDEX (1)\n  RGB (5,255,0)\n  HTML (#05ff00)"},
    };
    host.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&host));  // which would hide the tip
    view.setShowColourInfo(true);
    for (const auto& [picture, text] : cases) {
        TVK_BITMAP copy = {};
        tvkCopy(&picture, &copy, nullptr);
        // One pixel centred in 21 x 21 lies exactly at 10,10, so a mouse at 9,10 is already off
        // the picture and the tip must go.
        show(Bitmap(&copy), {21, 21});
        moveMouse(&view, {10, 10});
        ASSERT_TRUE(MyTooltip::instance);
        EXPECT_EQ(MyTooltip::instance->text().toStdString(), std::string("X: 0, Y: 0") + text);
        moveMouse(&view, {9, 10});
        EXPECT_FALSE(MyTooltip::instance);
    }

    const QPoint corner = view.screen()->availableGeometry().bottomRight() - QPoint(10, 10);
    MyTooltip::showText(corner, "Some text", &view);
    // This close to the corner of the screen the tip must lie to the upper left of the point. Its
    // last pixel ends 3 columns and 4 rows before it.
    EXPECT_EQ(MyTooltip::instance->pos() + MyTooltip::instance->rect().bottomRight(), corner - QPoint(3, 4));
    QTest::keyClick(&view, Qt::Key_A);
    EXPECT_TRUE(MyTooltip::instance);
    QTest::mouseClick(&view, Qt::LeftButton);
    EXPECT_FALSE(MyTooltip::instance);
}

TEST_F(View, AProcessLeavesOtherOwnersAlone)
{
    struct Whiten : BitmapProcessBase2 {
        void process(TVK_BITMAP* bitmap) const override
        {
            // Writes into the bitmap it is given, unlike Crop, which returns a new one. The view
            // shares its picture with the caller's Bitmap, so it must take its own copy before
            // this runs, or the first byte checked below would be 255 as well.
            std::fill_n(bitmap->Data, bitmap->BytesPerLine, 255);
        }
    };
    struct Crop : BitmapProcessBase {
        Bitmap apply(const Bitmap& source, const QRect& selection) const override
        {
            return source.copy(selection);
        }
    };
    const Bitmap picture(20, 10, tvkTypeGrey);
    show(picture, {20, 10});
    // Paints once beforehand, so that anything the view keeps for painting comes from the old
    // picture and has to be renewed by the process.
    screen();
    view.applyProcess(Whiten());
    EXPECT_EQ(screen().pixelColor(0, 0), Qt::white);
    EXPECT_EQ(picture.bits()[0], 0);

    view.setSelection({1, 1, 5, 4});
    EXPECT_TRUE(view.applyProcess(Crop()));
    EXPECT_EQ(view.bitmapInfo().Width, 5);
    // The selection was given in coordinates of the old picture, which mean nothing in the cropped
    // one, so it has to go.
    EXPECT_TRUE(view.selection().isNull());
}

}  // namespace
