/*
 * Sends synthetic mouse, key and touch events to the image view and checks the cursor's shape or
 * the number of signals that come out. Each test starts with a new host and view from the View
 * fixture. What depends on time is polled with qWaitFor, because the view changes its cursor only
 * while the event loop runs.
 */
#include "tests/app/view/view.h"

namespace {

TEST_F(View, TheCursorHidesWhileTheMouseRests)
{
    const auto isHidden = [this] { return view.cursor().shape() == Qt::BlankCursor; };
    show(QSize(400, 400), {200, 200});
    view.setAutoHideCursor(true, 1);
    ASSERT_TRUE(QTest::qWaitFor(isHidden));
    moveMouse(&view, {50, 50});
    EXPECT_FALSE(isHidden());

    // The hand stays while it holds the picture, and goes again afterwards.
    QTest::mousePress(&view, Qt::RightButton, {}, {50, 50});
    // Leaves the delay of 1 set above ample time to pass while the button is down; without this
    // wait the hand would be checked before hiding had a chance to replace it.
    QTest::qWait(20);
    EXPECT_EQ(view.cursor().shape(), Qt::ClosedHandCursor);
    QTest::mouseRelease(&view, Qt::RightButton, {}, {50, 50});
    ASSERT_TRUE(QTest::qWaitFor(isHidden));
    view.setAutoHideCursor(false, 0);
    EXPECT_FALSE(isHidden());
}

TEST_F(View, ReportsAPlainEnterUnlessToldNotTo)
{
    // Of the three key presses only the first may count: Enter on the keypad is still plain,
    // Return with Ctrl is not, and the last comes after reporting was switched off.
    QSignalSpy reports(&view, &MyBitmapView::enterKeyPressed);
    QTest::keyClick(&view, Qt::Key_Enter, Qt::KeypadModifier);
    QTest::keyClick(&view, Qt::Key_Return, Qt::ControlModifier);
    view.setHandleEnterKey(false);
    QTest::keyClick(&view, Qt::Key_Return);
    EXPECT_EQ(reports.count(), 1);
}

TEST_F(View, ThreeFingersSwipe)
{
    const std::pair<QPoint, void (MyBitmapView::*)()> cases[] = {
        {{-30, 0}, &MyBitmapView::leftSwipeTriggered},
        {{30, 0}, &MyBitmapView::rightSwipeTriggered},
        {{0, -30}, &MyBitmapView::upSwipeTriggered},
        {{0, 30}, &MyBitmapView::downSwipeTriggered},
    };
    // Static, so that the touch device is registered once for the whole process and not again by
    // each run of the test.
    static QTouchDevice* const screen = QTest::createTouchDevice();
    view.grabGesture(Qt::SwipeGesture);
    show(QSize(10, 10), {400, 400});
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&host));
    for (const auto& [step, signal] : cases) {
        QSignalSpy swipes(&view, signal);
        const int lastStep = 5;
        for (int i = 0; i <= lastStep; ++i) {
            // The sequence is sent when touch goes out of scope at the end of each round, so the
            // three fingers arrive together as one event.
            auto touch = QTest::touchEvent(&view, screen);
            for (int finger = 0; finger < 3; ++finger) {
                // The fingers start at 190,190, 200,200 and 210,210 and keep their distances. With
                // a step of -30,0 the first one is released at 190 - 5 * 30 = 40, still inside the
                // view of 400 x 400.
                const QPoint point = QPoint(190, 190) + QPoint(10, 10) * finger + step * i;
                if (i == 0)
                    touch.press(finger, point, &view);
                else if (i < lastStep)
                    touch.move(finger, point, &view);
                else
                    touch.release(finger, point, &view);
            }
        }
        EXPECT_EQ(swipes.count(), 1) << step.x() << ',' << step.y();
    }
}

}  // namespace
