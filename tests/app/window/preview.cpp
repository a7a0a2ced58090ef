/*
 * Drives the preview of the conversion window through its widgets and compares what the two views
 * show with expected text, pixels or grabbed images. A test puts pictures into a folder, lists
 * them, adds actions and waits with settled() until the preview is no longer busy, while shown()
 * reads the same text without waiting. Passes run beside the thread of the test, so SlowAction
 * stops them at a semaphore where their order matters. Actions are handed over as plain pointers
 * and therefore have to outlive the window.
 */
#include <QSemaphore>
#include <QSignalSpy>

#include "app/core/bridge/savepicture.h"
#include "app/view/image/mybitmapview.h"
#include "libtvk/core/exif/exif.h"
#include "tests/app/support/hold.h"
#include "tests/app/support/mouse.h"
#include "tests/app/window/window.h"
#include "tests/support/profiles.h"
#include "ui_preview.h"

namespace {

// Makes a picture of the width that is its turn, once it is let through.
class SlowAction : public ProcessBase {
public:
    SlowAction() : ProcessBase(Misc, "Slow") {}

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList&, const ProcessContext&) const override
    {
        // Counted before the wait, so that a test can see that a pass has got this far. The third
        // pass makes a picture 103 wide, which tells its result from those of the others.
        const int turn = ++started;
        gate.acquire();
        // The old pixels have to go first, because the next call fills the same structure anew.
        tvkFree(bitmap);
        return tvkAllock(bitmap, tvkTypeRgb, 1, 100 + turn, 1);
    }

    // Both members change inside the const process(), hence mutable. The counter is atomic because
    // a pass raises it while the test's thread polls it.
    mutable std::atomic<int> started{0};
    mutable QSemaphore gate;
};

// Stands in for an action that converts colours: it leaves known numbers, attaches the profile
// they are meant in, and reports through the outcome that this profile was chosen on purpose.
class ToLinear : public ProcessBase {
public:
    ToLinear() : ProcessBase(Misc, "Linear") {}

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList&,
                 const ProcessContext& context) const override
    {
        // Three bytes are the first pixel of an RGB picture, and the test looks at the first byte
        // alone.
        std::fill_n(bitmap->Data, 3, 128);
        setBlock(*bitmap, tvkMetaIcc, linearProfile());
        // The assignment yields true, so the same statement also reports success.
        return context.outcome.hasConvertedProfile = true;
    }
};

class PreviewPage : public Window {
protected:
    const Ui::PreviewForm& form() const { return ui->wPreview->form(); }
    MyBitmapView* before() const { return form().wSrcView->view(); }
    MyBitmapView* after() const { return form().wDstView->view(); }

    // Position, and the widths before and after.
    QString shown() const
    {
        return QString("%1: %2 %3")
            .arg(form().lInfo->text())
            .arg(before()->imageSize().width())
            .arg(after()->imageSize().width());
    }
    // Polls until the pass is over. A timeout marks the test as failed but still returns the text,
    // since a fatal assertion cannot be used in a function that returns a value.
    QString settled() const
    {
        EXPECT_TRUE(comesTrue([this] { return !ui->wPreview->isBusy(); }));
        return shown();
    }

    // Finds the action by its script name. A name that no action has adds nothing and raises no
    // error here, so a misspelt one shows only in the results.
    void add(const char* name, const QVariantMap& settings)
    {
        ParamList values;
        for (const QString& key : settings.keys())
            values[key] = settings[key];
        for (const auto& action : actions) {
            if (action->scriptName() == name)
                ui->apActionList->addActions({{action.get(), values}});
        }
    }

    // Has to be called before the click that opens the menu. The next popup must be a menu, since
    // the cast is not checked; entries count from 0.
    void chooseFromMenu(int entry)
    {
        answer([entry](QWidget* popup) {
            auto* const menu = static_cast<QMenu*>(popup);
            menu->setActiveAction(menu->actions().value(entry));
            // Later, for the dialog that follows cannot be answered from within this answer.
            QTimer::singleShot(0, menu, [menu] { QTest::keyClick(menu, Qt::Key_Return); });
        });
    }

    static inline const ActionRegistry actions = createActions();  // outlive the window
};

TEST_F(PreviewPage, ShowsWhatTheRunWrites)
{
    Picture photo;
    paint(&photo, tvkTypeRgb, 90, 60);
    // This entry makes the 90x60 picture count as turned by a quarter, so that it is 60 wide once
    // the turn is applied.
    _tvk_exifentry turn = {274, 3, tvkExifIfd0, 1, {6}, 0, nullptr};
    const _tvk_exiftable exif = {false, 1, &turn};
    photo.Metadata = ExifBuild(&exif);
    setBlock(photo, tvkMetaIcc, linearProfile());  // which the run does not write
    ASSERT_EQ(TVK::save(folder.path("turned.jpg"), photo, tvkFormatGetIndex("jpeg"), {}), tvkOk);
    window->argMessage({folder.path("turned.jpg")});
    add("Mirror", {{"method", 1}});
    add("Rotate", {{"angle", 20}, {"smooth", true}});
    add("Resize", {{"mode", 5}, {"width", 47}});
    ASSERT_TRUE(comesTrue([this] { return list()->count() == 1; }));
    ASSERT_EQ(settled(), "1/1 [100%]: 60 47");
    // Taken before the run, while the view still shows the result for these settings.
    const Bitmap promised = after()->bitmap();

    // PNG loses nothing, so the comparison below can do with a tolerance of 0.
    ui->cbFormat->selectFormatByName("png");
    convert();
    Bitmap written;
    ASSERT_EQ(written.load(folder.path("turned_result.png")), tvkOk);
    EXPECT_EQ(difference(*written.bitmap(), *promised.bitmap(), 0), "");

    // Without the turn the source is 90 wide again, while Resize still makes 47 of it.
    ui->cbExifRotate->setChecked(false);
    open(DlgConvert::ActionsPage);
    EXPECT_EQ(settled(), "1/1 [100%]: 90 47");
    ui->cbExifRotate->setChecked(true);
}

TEST_F(PreviewPage, NumbersThePicturesAsTheRunDoes)
{
    Picture photo;
    paint(&photo, tvkTypeRgb, 90, 60);
    // Both files hold the same pixels, so that a difference between the grabbed images can come
    // from the drawn text alone.
    for (const char* const name : {"a.png", "b.png"})
        ASSERT_EQ(TVK::save(folder.path(name), photo, tvkFormatGetIndex("png"), {}), tvkOk);
    window->argMessage({folder.path("a.png"), folder.path("b.png")});
    ASSERT_TRUE(comesTrue([this] { return list()->count() == 2; }));
    // On the second picture "##" has to become "02". The third text, "01", proves that the number
    // is visible in the grabbed image at all.
    click(form().tbNext);
    QList<QImage> pictures;
    for (const char* const text : {"##", "02", "01"}) {
        ui->apActionList->clearAll();
        add("Text", {{"text", text}});
        settled();
        pictures += after()->grab().toImage();
    }
    EXPECT_EQ(pictures[0], pictures[1]);
    EXPECT_NE(pictures[0], pictures[2]);
}

TEST_F(PreviewPage, StaysWhereItIsUntilItsFileChanges)
{
    drop("a.png=3");
    folder.add("b.png=3");
    open(DlgConvert::ActionsPage);
    ui->cbFilename->setTemplate("{Filename}");
    ui->cbOverwrite->setCurrentIndex(overwriteReplace);
    settled();
    // The zoom factor is part of the text and serves as a marker: had the conversion of another
    // file loaded the picture again, the factor would be back at 100%.
    click(form().tbZoomIn);
    const QString zoomed = shown();
    convertNew({folder.path("b.png")});
    finish();
    EXPECT_EQ(settled(), zoomed);
    // Now the listed file itself is replaced by one 7 wide. The source is read again, and Resize
    // leaves its width at 7.
    add("Resize", {{"mode", 5}, {"width", 7}});
    convertNew({folder.path("a.png")});
    finish();
    EXPECT_EQ(settled(), "1/1 [100%]: 7 7");
}

TEST_F(PreviewPage, ShowsChosenNumbersAsTheirFileWillLook)
{
    // Static, because the list keeps the bare pointer and the window lives on after the test body.
    static ToLinear toLinear;
    drop("a.png=3");
    ui->apActionList->addAction(&toLinear);
    settled();
    EXPECT_EQ(after()->bitmap().bits()[0], 128);
    ui->cbKeepIcc->setChecked(true);
    settled();
    // With the profile kept, 128 means 128/255 = 0.502 of linear light. The sRGB curve makes 0.737
    // of that, which is 188 of 255; the tolerance of 1 is for rounding.
    EXPECT_NEAR(after()->bitmap().bits()[0], 188, 1);
    ui->cbFormat->selectFormatByName("bmp");
    settled();
    // In this format the numbers stand without the profile again, so they are shown as they are.
    EXPECT_EQ(after()->bitmap().bits()[0], 128);
}

TEST_F(PreviewPage, AFailedActionDoesNotPassForTheResult)
{
    drop("a.png=3 b.png=4");
    open(DlgConvert::ActionsPage);
    add("Add_mask", {});
    // Comes after the action that fails, to show that the remaining actions are still applied: the
    // width goes from 3 to 9.
    add("Resize", {{"mode", 5}, {"width", 9}});
    EXPECT_EQ(settled(), "1/2 [100%]: 3 9");
    EXPECT_TRUE(form().lFailures->isVisible());
    EXPECT_EQ(form().lFailures->text(), "The action \"Add mask\" failed: No mask is chosen");

    click(form().tbNext);
    // Read before settled(): the message about the previous picture has to vanish with the step
    // and not just when the next pass is over.
    EXPECT_FALSE(form().lFailures->isVisible());
    settled();
    EXPECT_TRUE(form().lFailures->isVisible());
    ui->apActionList->clearAll();
    EXPECT_EQ(settled(), "2/2 [100%]: 4 4");
    EXPECT_FALSE(form().lFailures->isVisible());
}

TEST_F(PreviewPage, StepsThroughTheList)
{
    drop("a.png=3 b.png=4 c.png=5");
    // Cut to nine bytes, the file cannot be loaded. It keeps its place in the list, but both
    // widths are 0 and no zoom factor is shown.
    QFile(folder.path("b.png")).resize(9);
    open(DlgConvert::ActionsPage);
    EXPECT_EQ(settled(), "1/3 [100%]: 3 3");
    EXPECT_FALSE(form().tbPrevious->isEnabled());
    click(form().tbNext);
    EXPECT_EQ(settled(), "2/3: 0 0");
    // The delta is horizontal because Qt turns the wheel sideways while Alt is held.
    turnWheel(after(), {120, 0}, Qt::AltModifier);
    QApplication::processEvents();
    EXPECT_EQ(settled(), "3/3 [100%]: 5 5");
    EXPECT_FALSE(form().tbNext->isEnabled());

    // The picture on show is among those removed, so the preview has to move to the one that is
    // left.
    list()->removeIndexes({list()->index(1, 0), list()->index(2, 0)});
    EXPECT_EQ(settled(), "1/1 [100%]: 3 3");
    list()->clear();
    EXPECT_EQ(settled(), ": 0 0");
}

TEST_F(PreviewPage, KeepsAChosenPictureAndItsSettings)
{
    folder.add("other.png=7");
    open(DlgConvert::ActionsPage);
    // Both answers are prepared before the right click, as the menu and then the file dialog open
    // in the course of it.
    chooseFromMenu(0);
    answerWithFile(folder.path("other.png"));
    QTest::mouseClick(after(), Qt::RightButton);
    // A picture that is not from the list has no position, so the text begins with the colon.
    EXPECT_EQ(settled(), ": 7 7");
    // Switches off the automatic pass. After the restart the source is therefore loaded, but the
    // result stays empty until tbUpdate is clicked.
    click(form().tbPreview);
    ui->cpBackColor->setCurrentColor(Qt::green);

    restart();
    open(DlgConvert::ActionsPage);
    EXPECT_EQ(settled(), ": 7 0");
    // With no result in the view, even a pixel near the corner shows the background colour.
    EXPECT_EQ(after()->grab().toImage().pixelColor(1, 1), Qt::green);
    click(form().tbUpdate);
    EXPECT_EQ(settled(), ": 7 7");
    drop("a.png=3");
    // A listed file takes the place of the chosen picture, and the pass still waits for a click.
    EXPECT_EQ(settled(), "1/1: 3 0");
}

TEST_F(PreviewPage, BothViewsShowTheSamePlace)
{
    drop("a.png=3000");
    open(DlgConvert::ActionsPage);
    add("Resize", {{"mode", 5}, {"width", 1500}});
    settled();
    after()->setFocus();
    QTest::keyClick(after(), Qt::Key_Space);
    ASSERT_TRUE(before()->isVisible());
    EXPECT_EQ(before()->imageZoomedSize().width(), before()->width());

    click(form().tbZoom100);
    // Dragging from x = 100 to x = 60 moves the view by 40, so 200 becomes 240. The other view has
    // to take over this place although its picture is half as wide.
    before()->setXPosition(200);
    dragMouse(before(), {100, 50}, {60, 50});
    QTest::keyClick(before(), Qt::Key_Space);
    EXPECT_EQ(shown(), "1/1 [100%]: 3000 1500");
    EXPECT_EQ(after()->position().x(), 240);

    // A place that only the larger picture has.
    QTest::keyClick(after(), Qt::Key_Space);
    // The result ends at 1500, so it cannot show 2000. Going there and back must not cut the
    // position down.
    before()->setXPosition(2000);
    QTest::keyClick(before(), Qt::Key_Space);
    QTest::keyClick(after(), Qt::Key_Space);
    EXPECT_EQ(before()->position().x(), 2000);

    QCheckBox* const box = ui->apActionList->findChild<QCheckBox*>();
    // Focus that comes from the keyboard leaves Space to the box. It switches Resize off, and the
    // result is 3000 wide again.
    box->setFocus(Qt::TabFocusReason);
    QTest::keyClick(box, Qt::Key_Space);
    EXPECT_TRUE(before()->isVisible());
    EXPECT_EQ(settled(), "1/1 [100%]: 3000 3000");
}

TEST_F(PreviewPage, SpaceUndoesNoClick)
{
    const auto pressSpace = [] { QTest::keyClick(QApplication::focusWidget(), Qt::Key_Space); };
    open(DlgConvert::ActionsPage);
    pressSpace();  // on the first button of the page
    EXPECT_TRUE(before()->isVisible());
    add("Mirror", {});
    QCheckBox* const box = ui->apActionList->findChild<QCheckBox*>();
    // The click unticks the box and gives it the focus. Space then switches the views instead of
    // ticking the box again.
    click(box);
    ASSERT_TRUE(box->hasFocus());
    pressSpace();
    EXPECT_TRUE(after()->isVisible());
    EXPECT_FALSE(box->isChecked());

    // Leaving the box and coming back by key changes the meaning of its focus: from now on Space
    // belongs to the box.
    QTest::keyClick(box, Qt::Key_Tab);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backtab);
    ASSERT_TRUE(box->hasFocus());
    pressSpace();
    EXPECT_TRUE(box->isChecked());
    EXPECT_TRUE(after()->isVisible());

    open(DlgConvert::OutputPage);
    ui->cbKeepMeta->setFocus();
    QTest::keyClick(ui->cbKeepMeta, Qt::Key_Tab, Qt::ControlModifier | Qt::ShiftModifier);
    ASSERT_EQ(QApplication::focusWidget(), box);
    pressSpace();
    EXPECT_FALSE(box->isChecked());
}

TEST_F(PreviewPage, DoesNotWaitForADisk)
{
    drop("a.png=3");
    open(DlgConvert::ActionsPage);
    settled();
    folder.add("slow.png=4");
    // Has to be in place before the list names the file, or the preview could read it unhindered.
    Hold hold(folder.path("slow.png"));
    if (!hold.isHeld())
        GTEST_SKIP() << "no leases on this file system";
    list()->setFileList(QStringList{folder.path("a.png"), folder.path("slow.png")}, {});
    click(form().tbNext);
    // shown() and not settled(), because this pass cannot end while the file is held.
    EXPECT_EQ(shown(), "2/2: 0 0");
    EXPECT_TRUE(form().pbPreview->isVisible());
    click(form().tbPrevious);
    EXPECT_EQ(settled(), "1/2 [100%]: 3 3");

    hold.release();
    // Gives the late result time to arrive. It belongs to a picture that was left and must not
    // replace the one on show.
    QTest::qWait(200);
    EXPECT_EQ(shown(), "1/2 [100%]: 3 3");
}

TEST_F(PreviewPage, OnlyTheLatestPassCounts)
{
    static SlowAction slow;
    drop("a.png=3");
    open(DlgConvert::ActionsPage);
    settled();
    // Created after settled(), so that the picture from before is not counted.
    QSignalSpy shownPictures(after(), &MyBitmapView::channelChanged);
    ui->apActionList->addAction(&slow);
    ASSERT_TRUE(comesTrue([] { return slow.started == 1; }));
    slow.gate.release();
    // Sleeps without running the event loop, so that the finished result stays in the queue until
    // the next pass has been asked for.
    QThread::msleep(100);  // the result now waits for this thread
    form().tbUpdate->click();
    ASSERT_TRUE(comesTrue([] { return slow.started == 2; }));
    form().tbUpdate->click();
    // Lets the second and the third pass through. Only the third may be shown, hence the width of
    // 103 and a single signal.
    slow.gate.release(2);
    EXPECT_EQ(settled(), "1/1 [100%]: 3 103");
    EXPECT_EQ(shownPictures.count(), 1);

    // The window closes in the middle of a pass.
    add("Mirror", {});
    ASSERT_TRUE(comesTrue([] { return slow.started == 4; }));
    EXPECT_FALSE(window->endPreview());
    // Opens the gate from another thread, because this one is busy with the restart while the
    // fourth pass is still inside the action.
    std::thread late([] {
        QThread::msleep(200);
        slow.gate.release();
    });
    ui->cbSaveActions->setChecked(false);
    restart();
    // A std::thread that is destroyed without having been joined ends the program.
    late.join();
}

}  // namespace
