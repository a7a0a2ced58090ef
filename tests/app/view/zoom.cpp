/*
 * Checks how large the view shows a picture and which part of it can be seen. Sizes come from the
 * fit mode, the resolutions and the file's stated dimensions; positions change through wheel,
 * keys, bars, drags and the navigator. Expected values follow from the sizes passed to show(),
 * which also hides the scroll bars. Where the mouse is involved, the picture point under it is
 * compared before and after.
 */
#include "app/view/overlays/panwidget.h"
#include "tests/app/view/view.h"

namespace {

TEST_F(View, FitsAsAsked)
{
    // BestFit and FitLarger leave a picture alone that is smaller than the room; FitWindow
    // enlarges it. FitOneSide takes the larger of the two factors: for 100 x 200 in 500 x 400 that
    // is 5 and not 2, hence 500 x 1000. Shrinking 60000 x 1 by 120 would leave no height, so a
    // side is at least 1.
    const struct {
        QSize picture, room;
        MyBitmapView::FitFlag fit;
        QSize shown;
    } cases[] = {
        {{400, 300}, {800, 600}, MyBitmapView::BestFit, {400, 300}},
        {{400, 300}, {800, 600}, MyBitmapView::FitLarger, {400, 300}},
        {{400, 300}, {800, 600}, MyBitmapView::FitWindow, {800, 600}},
        {{1000, 500}, {500, 500}, MyBitmapView::BestFit, {500, 250}},
        {{1000, 500}, {500, 500}, MyBitmapView::FitWidth, {500, 250}},
        {{1000, 500}, {500, 500}, MyBitmapView::FitHeight, {1000, 500}},
        {{1000, 500}, {500, 500}, MyBitmapView::FitOneSide, {1000, 500}},
        {{100, 200}, {500, 400}, MyBitmapView::FitOneSide, {500, 1000}},
        {{60000, 1}, {500, 400}, MyBitmapView::BestFit, {500, 1}},
    };
    for (const auto& [picture, room, fit, shown] : cases) {
        show(picture, room, fit);
        EXPECT_EQ(view.imageZoomedSize(), shown) << "fit " << fit << " of " << picture.width();
    }
}

TEST_F(View, StretchesByResolutionsWhateverTheyClaim)
{
    const struct {
        int across, down;
        QSize shown;
    } cases[] = {{72, 144, {600, 200}}, {0, 72, {300, 200}}, {1, INT_MAX, {1 << 28, 200}}};
    // A picture with fewer dots to the inch across than down is widened: 300 * 144 / 72 = 600. A
    // resolution of 0 counts as unknown and stretches nothing, and an absurd ratio stops at a
    // width of 1 << 28.
    for (const auto& [across, down, shown] : cases) {
        const Bitmap picture = painted(300, 200);
        picture.bitmap()->Xdpi = across;
        picture.bitmap()->Ydpi = down;
        show(picture, {100, 100});
        view.zoom100();
        EXPECT_EQ(view.imageZoomedSize(), shown);
        // Zoom and position at their limits only have to be painted once without harm; after that
        // zoom100() must work as before.
        view.setZoom(INT_MAX);
        view.setXPosition(INT_MAX);
        screen();
        view.zoom100();
    }
}

TEST_F(View, AReducedPictureStandsForItsFile)
{
    TvkFileInfo info;
    info.FileSize = 1;
    info.Width = 2000;
    info.Height = 1500;
    show(QSize(1, 1), {100, 100});
    // The file is said to be 2000 x 1500. A picture of 500 x 375 has the same proportions and
    // counts as a quarter of it, so it is shown four times as large. One of 1500 x 2000 is the
    // full size turned, and 500 x 300 has other proportions, so both keep their own size.
    for (const auto& [size, scale] : {std::pair(QSize(500, 375), 4), {{1500, 2000}, 1}, {{500, 300}, 1}}) {
        view.set(QString(), Bitmap(size.width(), size.height(), tvkTypeGrey), info);
        EXPECT_EQ(view.imageZoomedSize(), size * scale);
    }
}

TEST_F(View, TheWheelZoomsInStepsAroundTheMouse)
{
    show(QSize(2000, 2000), {200, 200});
    view.setPos(1000, 700);
    const QPoint mouse(30, 150), under = view.getBitmapPt(mouse);
    // A turn of 120 is one step, sideways too. Half turns add up: the first 60 changes nothing,
    // the second goes from 142 to 200. Two steps double the zoom, so one is a factor of about
    // 1.41, with 142 and 71 rounded up.
    for (const auto& [turn, zoom] : {std::pair(QPoint(0, 120), 142),
                                     {{120, 0}, 142},
                                     {{0, 60}, 142},
                                     {{0, 60}, 200},
                                     {{0, -120}, 142},
                                     {{0, -120}, 100},
                                     {{0, -120}, 71}}) {
        turnWheel(&view, turn, {}, mouse);
        EXPECT_EQ(view.zoom(), zoom);
        // Zoom and position are whole numbers, so the point under the mouse may drift a little,
        // but by no more than 2 pixels in sum.
        EXPECT_LE((view.getBitmapPt(mouse) - under).manhattanLength(), 2);
    }

    view.setZoomStep(0);
    view.setZoomPerc(15);
    // The second step starts at 10 already and must stay there, as it is the lowest zoom.
    for (int i = 0; i < 2; ++i) {
        view.zoomOut();
        EXPECT_EQ(view.zoom(), 10);
    }
    view.setZoomStep(2000);  // leaves no step
    view.zoomIn();
    EXPECT_EQ(view.zoom(), 10);
}

TEST_F(View, ScrollsWithBarsKeysWheelAndDrags)
{
    show(QSize(1000, 100), {300, 200});
    host.setHideScrollbar(false);
    QScrollBar* const bar = host.scrollBar(Qt::Horizontal);
    EXPECT_EQ(view.size(), QSize(300, 200 - bar->height()));
    EXPECT_TRUE(bar->isVisible() && !host.scrollBar(Qt::Vertical)->isVisible());

    QTest::keyClick(&view, Qt::Key_Right);
    QTest::keyClick(&view, Qt::Key_Right, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(view.position().x(), 84);
    QSignalSpy menus(&view, &MyBitmapView::contextMenuRequested);
    // Dragging 16 pixels to the left moves the position from 84 to 100, and the bar follows. The
    // 40 pixels down have no effect, since the picture is only 100 high. A drag must not end in a
    // context menu, which a plain click does open.
    dragMouse(&view, {100, 50}, {84, 90}, Qt::RightButton);
    EXPECT_EQ(bar->value(), 100);
    EXPECT_EQ(menus.count(), 0);
    QTest::mouseClick(&view, Qt::RightButton);
    EXPECT_EQ(menus.count(), 1);
    view.setWheelFeature(MyBitmapView::WheelScrolls, false);
    turnWheel(&view, {-120, 0});
    EXPECT_GT(view.position().x(), 100);

    // In this mode a key is reported only where there is nothing to scroll. The picture fits in
    // height, so Down gives a signal, but it is wider than the view and not at its left end, so
    // Left scrolls.
    host.setKeyModes(MyBitmapWidget::KeysScrollOrSignal, MyBitmapWidget::KeysScrollOrSignal);
    QSignalSpy downs(&host, &MyBitmapWidget::downKeyPressed), lefts(&host, &MyBitmapWidget::leftKeyPressed);
    QTest::keyClick(&view, Qt::Key_Down);
    QTest::keyClick(&view, Qt::Key_Left);
    EXPECT_EQ(downs.count(), 1);
    EXPECT_EQ(lefts.count(), 0);

    // With its bar this picture needs none.
    view.set(QString(), Bitmap(300, 202, tvkTypeGrey), {});
    // At the full width of 300 the picture is 202 high, 2 more than the room, which calls for a
    // vertical bar. bestFit() must work out its size as if that bar were gone, or it would stay.
    view.setFit(MyBitmapView::FitWidth);
    view.bestFit();
    EXPECT_EQ(view.size(), host.size());
}

TEST_F(View, APressShowsTheFullSize)
{
    show(QSize(1000, 1000), {100, 100}, MyBitmapView::BestFit);
    view.setFlags(MyBitmapView::PressForFullSize);
    view.setFeature(MyBitmapView::LeftButton, MyBitmapView::ButtonPans);
    QTest::mousePress(&view, Qt::LeftButton, {}, {70, 20});
    EXPECT_EQ(view.zoom(), 100);
    // At 10 percent the mouse at 70,20 is over picture point 700,200, and this point must remain
    // under it at full size.
    EXPECT_EQ(view.getBitmapPt({70, 20}), QPoint(700, 200));
    QTest::mouseRelease(&view, Qt::LeftButton);
    EXPECT_EQ(view.zoom(), 10);
    EXPECT_EQ(view.fit(), MyBitmapView::BestFit);
}

TEST_F(View, TheNavigatorScrollsAndResizes)
{
    view.setUsePan(true);
    show(QSize(1640, 820), {500, 400});
    PanWidget* const pan = view.findChild<PanWidget*>();
    EXPECT_EQ(pan->geometry(), QRect(324, 306, 172, 90));
    // The navigator is 172 x 90 with a frame of 4 around its map of 164 x 82, a tenth of the
    // picture. Moving 20 and 5 pixels on it therefore scrolls by 200 and 50.
    dragMouse(pan, {10, 10}, {30, 15});
    EXPECT_EQ(view.position(), QPoint(200, 50));
    dragMouse(pan, {30, 15}, {900, 15});
    // The furthest position is the picture's width less that of the view, 1640 - 500.
    EXPECT_EQ(view.position().x(), 1140);

    // A drag that starts on the frame's corner changes the size instead of scrolling, and the
    // growth stops at 250 x 125.
    dragMouse(pan, {1, 1}, {-300, -300});
    EXPECT_EQ(pan->size(), QSize(250, 125));
    view.bestFit();
    EXPECT_FALSE(pan->isVisible());
}

}  // namespace
