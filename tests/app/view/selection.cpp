/*
 * Checks how the selection rectangle is limited, shaped, drawn with the mouse and turned. The
 * first test sets it through calls, the others drag over the view with synthetic mouse events.
 * Results are in picture pixels while the mouse works in view pixels, so zoom and scroll position
 * link the two. One view serves all rows of a table, which is why each row first sets the
 * constraint and the selection it starts from.
 */
#include "app/view/overlays/infolabel.h"
#include "tests/app/view/view.h"

namespace {

const auto wideScreen = MyBitmapView::SelectionType(11), postcard = MyBitmapView::SelectionType(21);

TEST_F(View, ASelectionThatIsSetKeepsToPictureAndConstraint)
{
    // A selection too large is shrunk in proportion and then moved inside: 800 x 400 in a picture
    // 100 high becomes 200 x 100. A fixed ratio keeps the longer side and follows its direction,
    // so 800 x 400 turns into 800 x 450 but 400 x 800 into 450 x 800. In the same way the ratio
    // rectangle 10 x 30 makes 90 x 30 from a selection 90 wide. Moving keeps the size: 95 is cut
    // to 100 - 20 = 80.
    const struct {
        QSize picture;
        QRect selection;
        std::function<void()> change;
        QRect result;
    } cases[] = {
        {{400, 1000}, {0, 0, 500, 300}, [] {}, {0, 0, 400, 240}},
        {{400, 100}, {-9, 90, 800, 400}, [] {}, {0, 0, 200, 100}},
        {{1600, 900}, {0, 0, 800, 400}, [this] { view.setSelectionType(wideScreen); }, {0, 0, 800, 450}},
        {{900, 1600}, {0, 0, 400, 800}, [this] { view.setSelectionType(wideScreen); }, {0, 0, 450, 800}},
        {{900, 2000}, {0, 0, 9, 9}, [this] { view.setSelectionSize(10, 20, false); }, {0, 0, 119, 238}},
        {{2000, 1800}, {0, 0, 9, 9}, [this] { view.setSelectionType(postcard); }, {0, 0, 1772, 1181}},
        {{2000, 1800},
         {0, 0, 9, 9},
         [this] {
             view.setSelectionType(postcard);
             view.setSelectionOrient(SelectionConstraint::Portrait);
         },
         {0, 0, 1181, 1772}},
        {{900, 900}, {5, 6, 9, 9}, [this] { view.setSelection(200, 300, true); }, {5, 6, 200, 300}},
        {{900, 900},
         {5, 6, 90, 9},
         [this] {
             view.setRatioRect({0, 0, 10, 30});
             view.setSelectionType(SelectionConstraint::PresetModel);
         },
         {5, 6, 90, 30}},
        {{900, 900}, {5, 6, 20, 10}, [this] { view.swapSelection(); }, {5, 6, 10, 20}},
        {{100, 100}, {5, 6, 20, 10}, [this] { view.setSelectionPosition(95, -3); }, {80, 0, 20, 10}},
    };
    for (const auto& [picture, selection, change, result] : cases) {
        show(Bitmap::create(picture.width(), picture.height(), tvkTypeGrey, 300, Qt::black), {50, 50});
        // Undoes the constraint of the row before, which would otherwise already reshape the
        // selection set here.
        view.setSelectionType(SelectionConstraint::PresetFree);
        view.setSelectionOrient(SelectionConstraint::Automatic);
        view.setSelection(selection);
        change();
        EXPECT_EQ(view.selection(), result);
    }
}

TEST_F(View, TheMouseMakesAndChangesTheSelection)
{
    const QRect start(20, 20, 32, 18);  // from 40, 40 to 104, 76 on the screen
    // The view shows the picture at twice its size. Both ends of a drag count: 150 to 121 is
    // columns 75 to 60, 16 of them. The left edge pulled past the right one leaves column 51 in
    // place, giving 51 to 60. With the ratio kept, dragging the top edge up 18 screen pixels makes
    // the height 27 and the width 48, while the right and bottom edges stay. In the last row only
    // 50 - 20 = 30 rows are left, so the width ends at 30 * 16 / 9 = 53.
    const struct {
        QPoint from, to;
        Qt::KeyboardModifiers keys;
        bool keepsRatio;
        QRect result;
    } cases[] = {
        {{150, 90}, {121, 10}, {}, false, {60, 5, 16, 41}},
        {{150, 90}, {121, 10}, Qt::ShiftModifier, false, {60, 30, 16, 16}},
        {{150, 90}, {150, 90}, {}, false, {}},
        {{37, 43}, {20, 10}, {}, false, {10, 5, 42, 33}},
        {{104, 60}, {500, 10}, {}, false, {20, 20, 80, 18}},
        {{40, 60}, {120, 60}, {}, false, {51, 20, 10, 18}},
        {{70, 60}, {80, -200}, {}, false, {25, 0, 32, 18}},
        {{104, 76}, {135, 80}, {}, true, {20, 20, 48, 27}},
        {{70, 40}, {70, 22}, {}, true, {4, 11, 48, 27}},
        {{104, 76}, {199, 80}, {}, true, {20, 20, 53, 30}},
    };
    show(QSize(100, 50), {200, 100}, MyBitmapView::FitWindow);
    view.setFlags(MyBitmapView::AllowSelection);
    for (const auto& [from, to, keys, keepsRatio, result] : cases) {
        view.setSelectionType(keepsRatio ? wideScreen : SelectionConstraint::PresetFree);
        view.setSelection(start);
        dragMouse(&view, from, to, Qt::LeftButton, keys);
        EXPECT_EQ(view.selection(), result);
    }
}

TEST_F(View, ADragScrollsAlongAndTellsItsSize)
{
    show(QSize(1000, 1000), {200, 200});
    view.setFlags(MyBitmapView::AllowSelection | MyBitmapView::DarkenOutside);
    QTest::mousePress(&view, Qt::LeftButton, {}, {10, 10});
    // The mouse goes 29 pixels beyond the width of 200, and the view scrolls by as much. The
    // selection then covers columns 10 to 229 and rows 10 to 199, which the label gives as 220 x
    // 190.
    moveMouse(&view, {229, 199}, Qt::LeftButton);
    EXPECT_EQ(view.position(), QPoint(29, 0));
    // The view has more than one InfoLabel; the last one found belongs to the selection.
    const InfoLabel* const label = view.findChildren<InfoLabel*>().last();
    EXPECT_EQ(label->text().toStdString(), "220 x 190");
    EXPECT_TRUE(label->isVisible() && view.rect().contains(label->geometry()));
    // After scrolling, the selection runs from -19 to 200 on the screen, so the handle in the
    // middle of its top edge sits around column 90, reaching above row 10.
    EXPECT_EQ(screen().pixelColor(90, 9), Qt::white);  // a handle
    QTest::mouseRelease(&view, Qt::LeftButton);
    EXPECT_FALSE(label->isVisible());

    // With Ctrl the drag zooms to the rectangle and selects nothing. It starts at picture pixel 71
    // + 29 = 100 and is 50 x 25, so the width allows 200 / 50 = 4 times. The height then takes 100
    // of 200 rows, which leaves 50 above it.
    dragMouse(&view, {71, 100}, {120, 124}, Qt::LeftButton, Qt::ControlModifier);
    EXPECT_EQ(view.zoom(), 400);
    EXPECT_EQ(view.getBitmapPt({0, 50}), QPoint(100, 100));
    EXPECT_TRUE(view.selection().isNull());
}

TEST_F(View, TheSelectionTurnsAndMovesTurned)
{
    show(QSize(200, 200), {200, 200});
    view.setFlags(MyBitmapView::AllowSelection | MyBitmapView::AllowRotation);
    view.setSelection({60, 80, 81, 41});
    // The selection covers 60 to 140 across and 80 to 120 down, with its centre at 100,100. The
    // handle for turning lies outside the right edge, and going from straight right to straight
    // below the centre is a quarter turn.
    dragMouse(&view, {155, 100}, {100, 155});
    EXPECT_DOUBLE_EQ(view.selectionAngle(), 90);
    dragMouse(&view, {100, 130}, {110, 130});  // inside only as it is turned
    // Turning does not change the stored rectangle; it stays upright and only the angle is kept
    // beside it. The move therefore just adds 10 to its x.
    EXPECT_EQ(view.selection(), QRect(70, 80, 81, 41));
    view.setFlags(0);
    EXPECT_TRUE(view.selection().isNull());
}

}  // namespace
