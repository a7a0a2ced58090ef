// Converting pictures through the window.
#include <QPointer>
#include <QScrollBar>
#include <QSignalSpy>

#include "app/main/hotfolders/hotfolders.h"
#include "app/main/hotfolders/hotfoldersettings.h"
#include "app/platform/endsignals.h"
#include "tests/app/support/hold.h"
#include "tests/app/window/window.h"

namespace {

TEST_F(Window, ConvertsWhatIsDroppedOnIt)
{
    EXPECT_FALSE(ui->pbConvert->isEnabled());
    drop("a.png=40 b.png=80");
    EXPECT_EQ(ui->tabWidget->tabText(DlgConvert::InputPage), "Input: 2 file(s)");

    addAction("Resize");
    EXPECT_EQ(ui->tabWidget->tabText(DlgConvert::ActionsPage), "Actions [1/1]");
    // The tab leaves the field, which completes the typed number.
    type(ui->apActionList->findChild<QSpinBox*>("sbWInt"), "20\t");

    open(DlgConvert::OutputPage);
    QTest::keyClicks(ui->cbFormat, "JPG");
    click(ui->rbDstFolder);
    // The folder is typed as a variable, so the outputs land in the right place only if the window
    // expands it.
    qputenv("WINDOW_TEST", QFile::encodeName(folder.path()));
    type(ui->wDstFolder, "%WINDOW_TEST%/out");
    convert();

    // The number after each name is the width of the picture: the sources keep 40 and 80, and both
    // outputs have the 20 from Resize.
    EXPECT_EQ(folder.pictures(), "a.png=40 b.png=80 out/a_result.jpg=20 out/b_result.jpg=20");
    EXPECT_TRUE(logs("a.png 40x2x24 : loaded\nout/a_result.jpg : saved\n\t\t"));
    EXPECT_TRUE(logs("Input files: 2\nExtracted pages: 2\nNew files: 2\n\nTotal input file size:"));
    EXPECT_EQ(ui->lFiles->text(), "2 of 2 files");
    EXPECT_FALSE(ui->lError->isVisible());
    EXPECT_EQ(window->window()->windowTitle(), "Ravinex - [Finished]");
    // The state in the title lasts until the user turns to another page.
    open(DlgConvert::InputPage);
    EXPECT_EQ(window->window()->windowTitle(), "Ravinex");
}

TEST_F(Window, ConvertsOnSeveralCoresUnlessItHasToAsk)
{
    drop("a.png=3 b.png=5");
    // Removed after it was listed, so that the run meets a file it cannot open.
    QFile::remove(folder.path("b.png"));
    ui->cbCore->setChecked(true);
    EXPECT_EQ(ui->hsCore->value(), ui->hsCore->maximum());
    ui->hsCore->setValue(2);
    // Asking before overwriting does not go together with several cores. After this message the
    // run takes place without them, as the missing "loading" lines show; it still writes
    // a_result.png.
    answerWith("OK");
    convert();
    EXPECT_FALSE(logs("loading"));

    // Renaming needs no question, so this run may use the cores and logs "loading". It finds the
    // output of the first run and writes a_result_1.png next to it.
    ui->cbOverwrite->setCurrentIndex(overwriteRename);
    convert();
    EXPECT_TRUE(logs("a.png : loading"));
    EXPECT_TRUE(logs("b.png 0x0x0 : open error"));
    // The missing b.png counts once, as the number starts afresh with the run.
    EXPECT_EQ(ui->lError->text(), "1");
    EXPECT_EQ(folder.pictures(), "a.png=3 a_result.png=3 a_result_1.png=3");
}

TEST_F(Window, AsksBeforeItOverwrites)
{
    // The answers are given in the order of the questions. A 9 in the outputs is an old file that
    // was left alone, while 3 and 5 come from the sources. The row with "Rename" has to be the
    // last, because its b_1.png stays in the folder and would turn up in the rows after it.
    const struct {
        QStringList answers;
        const char* outputs;
    } cases[] = {
        {{"Yes", "No"}, "out/a.png=3 out/b.png=9"},
        {{"Yes to all"}, "out/a.png=3 out/b.png=5"},
        {{"Cancel"}, "out/a.png=9 out/b.png=9"},
        {{"No", "Rename"}, "out/a.png=9 out/b.png=9 out/b_1.png=5"},
    };
    drop("a.png=3 b.png=5");
    ui->cbFilename->setTemplate("out/{Filename}");
    for (const auto& row : cases) {
        // Both outputs are put back in each round, otherwise the widths would not tell whether
        // this round has written them.
        folder.add("out/a.png=9");
        folder.add("out/b.png=9");
        for (const QString& caption : row.answers)
            answerWith(caption);
        convert();
        EXPECT_EQ(folder.pictures(), std::string("a.png=3 b.png=5 ") + row.outputs);
        // Declining to overwrite, or cancelling, is a decision of the user and does not count as
        // an error.
        EXPECT_FALSE(ui->lError->isVisible());
    }
}

// The box must not complete what is typed to a longer template that it already knows.
TEST_F(Window, KeepsATypedNameThatBeginsAnEarlierOne)
{
    drop("a.png=3");
    open(DlgConvert::OutputPage);
    type(ui->cbFilename, "{Filename}");
    EXPECT_EQ(ui->cbFilename->currentTemplate(), "{Filename}");
}

TEST_F(Window, CountsADamagedFileAsAnError)
{
    folder.add("a.jpg=400");
    // Cuts off the last 40 bytes. The header remains, so the log still knows the size of 400x2,
    // but the end of the picture data is missing.
    QFile::resize(folder.path("a.jpg"), folder.contents()["a.jpg"].size() - 40);
    convertNew({folder.path("a.jpg")});
    finish();
    open(DlgConvert::StatusPage);
    // What could be read is saved all the same, yet the file counts as an error.
    EXPECT_TRUE(logs("a.jpg 400x2x24 : damaged") && logs("saved"));
    EXPECT_EQ(ui->lError->text(), "1");
}

TEST_F(Window, StartsNothingRiskyWithoutTheUser)
{
    drop("a.png=3");
    ui->cbOverwrite->setCurrentIndex(overwriteReplace);
    ui->cbFilename->setTemplate("photo");
    ui->rbDstFolder->setChecked(true);
    // A destination folder is demanded but none is named. After the message the window turns to
    // the page where that can be mended, and no run begins.
    answerWith("OK");  // there is no folder
    convert();
    EXPECT_EQ(ui->tabWidget->currentIndex(), DlgConvert::OutputPage);

    ui->rbSrcFolder->setChecked(true);
    ui->cbDelOrg->setChecked(true);
    // Two questions come in a fixed order: first whether the originals may be deleted, then
    // whether all outputs may share one name. Cancelling either of them must leave the folder as
    // it was.
    answerWith("Cancel");
    convert();
    answerWith("OK");
    answerWith("Cancel");  // one name for all
    convert();
    EXPECT_EQ(folder.pictures(), "a.png=3");

    answerWith("OK");
    answerWith("Yes");
    convert();
    // With both questions agreed to, the output exists and the original is gone.
    EXPECT_EQ(folder.pictures(), "photo.png=3");
}

TEST_F(Window, WaitsForFilesThatAreStillBeingAdded)
{
    drop("a.png=3");
    folder.add("more/b.png=5");
    // The folder is still being searched when the run is asked for. The run has to wait for the
    // search, or it would convert a.png alone.
    list()->addFileList({folder.path("more")});
    ui->cbClear->setChecked(true);
    convert();
    EXPECT_EQ(folder.pictures(), "a.png=3 a_result.png=3 more/b.png=5 more/b_result.png=5");
    // The files that came late leave the list as well.
    EXPECT_EQ(listed(), "");
}

TEST_F(Window, RunsOfHotFoldersLeaveTheListAndTheLog)
{
    ui->cbClear->setChecked(true);
    // Two rounds, because the log has to hold the first batch even after the second one.
    for (const QString name : {"a.png", "b.png"}) {
        folder.add(name + "=5");
        convertNew({folder.path(name)});
        // Dropped right after the batch was handed over. These files are neither converted nor
        // cleared from the list, although clearing is switched on.
        drop("listed_" + name + "=3");
        finish();
    }
    open(DlgConvert::StatusPage);
    EXPECT_TRUE(logs("a_result.png : saved") && logs("b_result.png : saved") && !logs("listed"));
    EXPECT_EQ(listed(), "listed_a.png listed_b.png");
}

TEST_F(Window, OnlyWhatWasConvertedLeavesTheList)
{
    drop("a.png=3 b.png=5 c.jpg=7 hidden.png=9");
    QFile::remove(folder.path("b.png"));
    ui->cbClear->setChecked(true);
    ui->cbClose->setChecked(true);
    // The run takes what the filter shows. The other files must be neither converted nor removed.
    ui->filter->setText(".");
    ui->filter->setText("b.png");
    convert();
    // The file could not be read, so it stays listed, and the error keeps the window open although
    // it is set to close.
    EXPECT_EQ(listed(), "b.png");
    EXPECT_TRUE(window->isVisible());

    // This run has no error, so the window closes and the converted file leaves the list.
    ui->filter->setText("a.png");
    convert();
    EXPECT_FALSE(window->isVisible());
    // Without the filter the files that were never shown to a run appear again.
    ui->filter->clear();
    EXPECT_EQ(listed(), "b.png c.jpg hidden.png");
}

TEST_F(Window, AStoppedRunSaysSoAndStaysOpen)
{
    drop("a.png=3");
    ui->cbClear->setChecked(true);
    ui->cbClose->setChecked(true);
    // An output that is in the way brings up the question during which the run is stopped. Neither
    // round overwrites it, so once is enough for both.
    folder.add("a_result.png=9");
    for (const bool isCancelled : {false, true}) {
        // The first round clicks Stop behind the open question, the second just closes the
        // question. Both have to end as a stopped run.
        answer([=](QWidget* box) {
            EXPECT_EQ(window->window()->windowTitle(), "Ravinex");
            if (!isCancelled)
                ui->pbStop->click();
            box->close();
        });
        convert();
        EXPECT_EQ(window->window()->windowTitle(), "Ravinex - [Stopped]");
        EXPECT_TRUE(logs("Stopped at: ") && !logs("Finished at: "));
        EXPECT_TRUE(window->isVisible());
        EXPECT_EQ(listed(), "a.png");
    }
}

TEST_F(Window, ABatchClosesTheWindowOnlyWhenNobodyNeedsIt)
{
    ui->cbClose->setChecked(true);
    folder.add("a.png=3");
    // Converts one file the way new files arrive and tells whether the window has closed
    // afterwards.
    const auto closesAfter = [this](const QString& file) {
        convertNew({folder.path(file)});
        finish();
        return !window->isVisible();
    };
    // Someone has put a file into the list, so the window is still needed.
    drop("listed.png=3");
    EXPECT_FALSE(closesAfter("a.png"));
    list()->setFileList(QStringList(), {});
    EXPECT_FALSE(closesAfter("missing.png"));
    EXPECT_FALSE(closesAfter("a.png"));  // the log still tells of the missing one
    restart();
    // The restart begins with an empty log, and nothing is left that the user would have to see.
    EXPECT_TRUE(closesAfter("a.png"));
}

// What comes during a batch would be an old file for the next start. But whoever has begun something new is
// not thrown out by a later batch.
TEST_F(Window, ExitsWhenTheHotFoldersAreDoneAndNobodyHasBegunAnew)
{
    enum Course { LeftAlone, LooksAround, SetsUp, AddsFiles };
    // Static and thus shared with the other tests, which is why it is reset at the end.
    HotFolders::usualWaits = {100, 500};
    for (const Course course : {LeftAlone, LooksAround, SetsUp, AddsFiles}) {
        SCOPED_TRACE(course);
        // Only where the user looks around may mere use keep the window open. With 0 in the other
        // rounds, changed settings or added files have to do it.
        SetupWatch::waits.use = course == LooksAround ? 600000 : 0;
        const PictureFolder hot;
        ui->rbDstFolder->setChecked(true);
        ui->wDstFolder->setFolder(hot.path("out"));
        ui->cbFilename->setTemplate("{Filename}");
        ui->cbClose->setChecked(true);
        restartWithHotFolder(hot.path());
        // Looked up after the restart, for that makes a new window with a new queue.
        auto* const queue = window->findChild<RunQueue*>();
        QSignalSpy ends(queue, &RunQueue::ended);
        hot.add("a.png=3");
        ASSERT_TRUE(QSignalSpy(queue, &RunQueue::began).wait(60000));
        // Comes too late for the batch that has begun and has to make a second one.
        hot.add("b.png=5");
        // The first batch may already be over by now. Waiting without looking at the count would
        // then wait for the wrong signal.
        ASSERT_TRUE(ends.size() || ends.wait(60000));
        EXPECT_TRUE(window->isVisible());
        if (course == LooksAround)
            open(DlgConvert::ActionsPage);
        else if (course == SetsUp)
            ui->cbFilename->setTemplate("{Filename}_");
        else if (course == AddsFiles)
            drop("c.png=7");
        ASSERT_TRUE(comesTrue([&] { return ends.size() == 2; }));
        // Settings changed between the batches apply to the second one: b.png becomes b_.png
        // there, while a.png keeps its name.
        EXPECT_EQ(hot.pictures(), std::string("a.png=3 b.png=5 out/a.png=3 out/b") +
                                      (course == SetsUp ? "_" : "") + ".png=5");
        // The window may close in the first course alone. In the others the two seconds have to
        // pass in full to show that it stays.
        EXPECT_EQ(QTest::qWaitFor([this] { return !window->isVisible(); }, 2000), course == LeftAlone);
        // Keeps the file dropped in this round out of the next one.
        list()->setFileList(QStringList(), {});
    }
    HotFolders::usualWaits = {};
}

TEST_F(Window, ARunIsThereUntilAllHaveHeardOfItsEnd)
{
    auto* const queue = window->findChild<RunQueue*>();
    // Connected before the function below. Qt calls receivers in the order of their connection, so
    // this end is already counted when the function looks at the size.
    QSignalSpy ends(queue, &RunQueue::ended);
    QObject::connect(queue, &RunQueue::ended, window, [&](const BatchRun* run) {
        // The run started below ends too and calls this function again, where it must not start a
        // third one.
        if (ends.size() > 1)
            return;
        queue->convertList(
            {}, [] { return std::nullopt; }, nullptr);  // waits for its files
        queue->stop(BatchRun::Nothing);
        // The new run has begun and been stopped while the end of the old one is still being
        // announced. Receivers that come later must find the old run in the queue.
        EXPECT_EQ(queue->run(), run);
    });
    convertNew({folder.path("missing.png")});
    EXPECT_TRUE(comesTrue([&] { return ends.size() == 2; }));
}

TEST_F(Window, ABatchOfAHotFolderDisturbsNobody)
{
    const PictureFolder hot;
    ui->rbDstFolder->setChecked(true);
    ui->wDstFolder->setFolder(folder.path("out"));
    ui->cbCore->setChecked(true);  // "Ask" needs one core, but nobody is asked
    restartWithHotFolder(hot.path());

    open(DlgConvert::OutputPage);
    // The user is at work on this page when the batch comes. The new template already applies to
    // it.
    type(ui->cbFilename, "{Filename}_done\t");
    // An output that is in the way would bring up a question in a run of the list. Here the new
    // file gets another name instead.
    folder.add("out/a_done.png=9");
    hot.add("a.png=3");
    // The tab of the log becomes available with the batch, which shows that it has begun.
    ASSERT_TRUE(comesTrue([this] { return ui->tabWidget->isTabEnabled(DlgConvert::StatusPage); }));
    finish();
    EXPECT_EQ(folder.pictures(), "out/a_done.png=9 out/a_done_1.png=3");
    // The batch must not take the user away from the page.
    EXPECT_EQ(ui->tabWidget->currentIndex(), DlgConvert::OutputPage);
    open(DlgConvert::StatusPage);
    EXPECT_TRUE(logs("saved"));
}

// New files wait for whoever sets up what happens to them, but not for ever.
TEST_F(Window, AHotFolderConvertsWithCompleteSettings)
{
    // Far longer than the test takes, so a wait of this length does not run out.
    const int never = 600000;
    folder.add("a.png=3");
    ui->cbFilename->setTemplate("{Filename}");
    ui->rbDstFolder->setChecked(true);
    open(DlgConvert::OutputPage);
    QStringList files = {folder.path("a.png")};
    // Hands over the files once and tells whether a run has begun at once. exchange() empties the
    // list, so further calls bring nothing new and merely ask again about the files that are
    // waiting.
    const auto converts = [&] {
        convertNew(std::exchange(files, {}));
        const bool hasBegun = window->isRunning();
        finish();
        return hasBegun;
    };

    SetupWatch::waits = {0, never};
    // Typed without leaving the field: the name is incomplete, and the files must not go to
    // "holi".
    type(ui->wDstFolder, folder.path("out/holi"));
    EXPECT_FALSE(converts());
    // Turning to another window, or to no window of this program, does not complete the name
    // either.
    QWidget otherWindow;
    otherWindow.show();
    otherWindow.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&otherWindow));
    QApplication::setActiveWindow(nullptr);
    EXPECT_FALSE(converts());
    window->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(window->window()));
    EXPECT_FALSE(converts());
    // The rest goes into the field that still has the focus. Return completes the name to
    // "holiday", and the waiting file is converted.
    QTest::keyClicks(QApplication::focusWidget(), "day\r");
    EXPECT_TRUE(converts());
    EXPECT_EQ(folder.pictures(), "a.png=3 out/holiday/a.png=3");

    SetupWatch::waits = {never, never};
    // The first file has been handed over and converted, so another round needs it again.
    files += folder.path("a.png");
    // A chosen format is complete in itself, but the user may be about to change more, so the
    // files wait here too.
    ui->cbFormat->selectFormatByName("bmp");
    EXPECT_FALSE(converts());
    SetupWatch::waits = {never, 0};  // the author has left in the middle of a word
    type(ui->wDstFolder, folder.path("more"));
    EXPECT_TRUE(converts());
    EXPECT_TRUE(QFile::exists(folder.path("more/a.bmp")));
}

TEST_F(Window, BatchesOfAHotFolderLeaveTheirOutputsAlone)
{
    const PictureFolder hot;
    // The outputs land in the hot folder itself. If they were taken for new files, a_.png would
    // become a__.png, and so on without end.
    ui->cbFilename->setTemplate("{Filename}_");
    restartWithHotFolder(hot.path());
    hot.add("a.png=3");
    ASSERT_TRUE(comesTrue([&] { return QFile::exists(hot.path("a_.png")) && !window->isRunning(); }));
    // The second file makes the folder being looked at once more, now with an output of the first
    // batch in it.
    hot.add("b.png=5");
    ASSERT_TRUE(comesTrue([&] { return QFile::exists(hot.path("b_.png")) && !window->isRunning(); }));
    EXPECT_EQ(hot.pictures(), "a.png=3 a_.png=3 b.png=5 b_.png=5");
}

TEST_F(Window, TheListShowsWhatTheRunHasChanged)
{
    drop("a.png=3");
    addAction("Resize");
    type(ui->apActionList->findChild<QSpinBox*>("sbWInt"), "200\t");
    ui->cbFilename->setTemplate("{Filename}");
    ui->cbOverwrite->setCurrentIndex(overwriteReplace);
    // The size as the list knows it, which is not necessarily that on the disk.
    const auto size = [this] { return list()->itemAt(0)->file().size(); };
    const qint64 before = size();
    // The output replaces its own source with a picture 200 wide, so the entry in the list is out
    // of date.
    convert();
    open(DlgConvert::InputPage);
    // The list catches up some time after the run. Comparing with the disk as well makes sure that
    // it has the final size and not one from the middle of writing.
    EXPECT_TRUE(
        comesTrue([&] { return size() != before && size() == QFileInfo(folder.path("a.png")).size(); }));
}

TEST_F(Window, TheLogFollowsItsEndFromRunToRun)
{
    ui->cbOverwrite->setCurrentIndex(overwriteRename);
    folder.add("a.png=3");
    const QScrollBar* const bar = ui->teLog->verticalScrollBar();
    // The second round starts with a log that is already full. In the third the log grows while
    // another page covers it.
    for (const auto page : {DlgConvert::StatusPage, DlgConvert::StatusPage, DlgConvert::SettingsPage}) {
        // Thirty files make more lines than the view can hold, so that there is something to
        // scroll.
        convertNew(QVector<QString>(30, folder.path("a.png")).toList());
        open(page);
        finish();
        open(DlgConvert::StatusPage);
        ASSERT_TRUE(comesTrue([bar] { return bar->maximum() > 0 && bar->value() == bar->maximum(); }));
        const int lastLine = ui->teLog->cursorRect().bottom(), line = ui->teLog->fontMetrics().lineSpacing();
        // The scroll bar counts in lines here, so its value has to be the number of the topmost
        // visible line.
        EXPECT_EQ(ui->teLog->cursorForPosition({0, 0}).blockNumber(), bar->value());
        // The last line must be near the lower edge. Scrolled too far, the bar would be at its end
        // as well, but the page would be almost empty.
        EXPECT_GT(lastLine, ui->teLog->viewport()->height() - 3 * line) << "an empty page";
    }
}

TEST_F(Window, ClosingDuringARunStopsItFirst)
{
    closeWindowsOnSessionEnd();
    for (const bool isConcurrent : {false, true}) {
        restart();
        ui->cbCore->setChecked(isConcurrent);
        ui->cbOverwrite->setCurrentIndex(overwriteRename);
        folder.add("a.png=3");
        // One file, listed 5000 times and renamed each time, gives a run that is long enough to be
        // interrupted.
        convertNew(QVector<QString>(5000, folder.path("a.png")).toList());
        if (isConcurrent) {
            closeWindowsForGood();
        } else {
            // The other way in which an end may be announced: a Quit event sent to the
            // application.
            QEvent endOfSession(QEvent::Quit);
            QApplication::sendEvent(qApp, &endOfSession);
        }
        // The run has to stop first, so the window is still there right after the request.
        EXPECT_TRUE(window->isVisible());
        finish();
        EXPECT_FALSE(window->isVisible());
        // A full run would leave at least 5000 outputs. Fewer files prove that it was cut short.
        EXPECT_LT(folder.contents().size(), 5000);
    }
}

TEST_F(Window, AClickOnCloseStopsNoRunUnasked)
{
    enum Course { GoOn, Stop, RunEnds, SessionEnds };
    for (const Course course : {GoOn, Stop, RunEnds, SessionEnds}) {
        for (const bool isBatch : {false, true}) {
            SCOPED_TRACE(QString("%1 %2").arg(course).arg(isBatch).toStdString());
            restart();
            // The restart may bring back the list of the round before.
            list()->setFileList(QStringList(), {});
            drop("a.png=3 b.png=5");
            ui->cbOverwrite->setCurrentIndex(overwriteReplace);
            // Keeps the run waiting at its first file, so that the click on Close surely meets a
            // run that is going on.
            Hold hold(folder.path("a.png"));
            if (!hold.isHeld())
                GTEST_SKIP() << "no leases on this file system";
            if (isBatch)
                convertNew(list()->shownFiles());
            else
                click(ui->pbConvert);
            ASSERT_TRUE(comesTrue([&] { return hold.isAwaited(); }));

            if (course == GoOn || course == Stop) {
                answerWith(course == Stop ? "Stop and close" : "Keep running");
            } else {
                // Nobody answers the question here. The run, or the whole session, ends while it
                // is open, and the question has to go away by itself.
                answer([&](QWidget*) {
                    if (course == SessionEnds)
                        closeWindowsForGood();
                    hold.release();
                    finish();
                });
            }
            window->window()->close();
            // The click alone stops nothing: window and run are still there, whatever the answer
            // will be.
            EXPECT_TRUE(window->isVisible() && window->isRunning());
            ASSERT_TRUE(comesTrue([] { return !QApplication::activeModalWidget(); }));
            hold.release();
            finish();
            const bool isStopped = course == Stop || course == SessionEnds;
            // The second file tells whether the run went on after the first. Removing it checks
            // this and also clears the way for the next round.
            EXPECT_EQ(QFile::remove(folder.path("b_result.png")), !isStopped);
            // When the run ends by itself, a run of the list leaves the window open, for its user
            // is there to see the result. A batch lets the window close as the click demanded.
            const bool staysOpen = course == GoOn || (course == RunEnds && !isBatch);
            EXPECT_TRUE(comesTrue([&] { return window->isVisible() == staysOpen; }));
        }
    }
}

// Nobody looks into a hot folder to see which scans have no output.
TEST_F(Window, TellsOfNewFilesThatCouldNotBeWritten)
{
    const auto convertInto = [this](const QString& output, const QStringList& names) {
        QStringList files;
        for (const QString& name : names)
            files += folder.path(name);
        ui->cbFormat->selectFormatByName("png");  // else each file is looked at before its output is named
        ui->rbDstFolder->setChecked(true);
        // Where the path leads through a picture, as in "a.png/out", no folder can be made and
        // each output fails.
        ui->wDstFolder->setFolder(folder.path(output));
        convertNew(files);
        finish();
    };
    for (const char* const picture : {"a.png=3", "b.png=3", "deleted.png=3", "later.png=3"})
        folder.add(picture);
    // Can be found but not read as a picture. Such a file fails before any output is written and
    // does not belong in the list of those told of.
    writeFile(folder.path("text.png"), "no picture");
    convertInto("a.png/out", {"a.png", "later.png", "text.png", "missing.png", "deleted.png"});
    // a.png fails for the second time and must still be named only once, now after b.png.
    convertInto("b.png/out", {"b.png", "a.png"});
    // This time the output can be written, so later.png is off the list.
    convertInto("out", {"later.png"});
    // There is nothing left to convert again, so this file is not told of either. Of all the files
    // b.png and a.png remain, hence the 2.
    QFile::remove(folder.path("deleted.png"));

    restart();
    const QString told = "These files were not converted, because their outputs could not be written:\n";
    EXPECT_EQ(ui->lError->text(), "2");
    open(DlgConvert::StatusPage);
    EXPECT_TRUE(comesTrue([&] { return logs(told + "b.png\na.png\n"); }));
    answer([&](QWidget* box) {
        // The message names full paths. Without the folder they can be compared with a fixed text.
        const QString text = static_cast<QMessageBox*>(box)->text().remove(folder.path() + '/');
        EXPECT_EQ(text, told + "b.png\na.png");
        box->close();
    });
    window->window()->close();
    EXPECT_TRUE(comesTrue([this] { return !window->isVisible(); }));
    restart();
    // Once told, the files are forgotten, and the next start has nothing to show.
    EXPECT_FALSE(ui->tabWidget->isTabEnabled(DlgConvert::StatusPage));
}

// The next start would take them for old ones.
TEST_F(Window, AClickOnCloseLeavesNoNewFilesUnasked)
{
    HotFolders::usualWaits = {100, 1000};
    // The empty caption stands for a question that nobody answers.
    for (const QString caption : {"Keep running", "Stop and close", ""}) {
        SCOPED_TRACE(caption.toStdString());
        const PictureFolder hot;
        restartWithHotFolder(hot.path());
        auto* const hotFolders = window->findChild<HotFolders*>();
        hot.add("a.png=3");
        // The file has been noticed, but its batch is still waiting to begin. That is the moment
        // in which closing has to ask.
        ASSERT_TRUE(comesTrue([&] { return hotFolders->haveNewFiles(); }));
        const auto isConverted = [&] { return QFile::exists(hot.path("a_result.png")); };
        if (caption.isEmpty())
            answer([](QWidget* box) {
                EXPECT_TRUE(comesTrue([question = QPointer<QWidget>(box)] { return !question; }));
            });
        else
            answerWith(caption);
        window->window()->close();
        EXPECT_TRUE(window->isVisible());
        const bool isStopped = caption == "Stop and close", staysOpen = caption == "Keep running";
        // Keep running leaves the window open and converts, Stop and close does neither. Without
        // an answer the file is converted and the window closes after it.
        EXPECT_TRUE(
            comesTrue([&] { return window->isVisible() == staysOpen && isConverted() != isStopped; }));
    }
    HotFolders::usualWaits = {};
}

TEST_F(Window, TheNextStartConvertsWhatHasJustCome)
{
    // So long that the first window does not get to convert the file itself.
    HotFolders::usualWaits = {600000, 600000};
    const PictureFolder hot;
    restartWithHotFolder(hot.path());
    auto* const hotFolders = window->findChild<HotFolders*>();
    hot.add("a.png=3");
    // Looks again and again, as one look need not be enough for a file to count as new.
    ASSERT_TRUE(comesTrue([&] {
        hotFolders->look();
        return hotFolders->haveNewFiles();
    }));
    // Has to come before the restart, or the next window would wait just as long.
    HotFolders::usualWaits = {};
    restart();
    EXPECT_TRUE(comesTrue([&] { return QFile::exists(hot.path("a_result.png")); }));
}

TEST_F(Window, ConvertsWhatAnotherProgramHasLeft)
{
    QSettings& store = MySingleton<GeneralSettings>::instance().store();
    // Writes out what is still pending, so that a later write does not replace the lines appended
    // here.
    store.sync();
    QFile file(store.fileName());
    ASSERT_TRUE(file.open(QIODevice::Append));
    // The line break at the front keeps the section apart from a last line that may have none. The
    // file named need not exist, for it is not opened here.
    file.write("\n[HotFolder]\nwaiting=/scans/late.png\n");
    file.close();
    EXPECT_EQ(HotFolderSettings::takeWaiting(), QStringList("/scans/late.png"));
}

TEST_F(Window, ClosesWithoutARunThatHangsOnlyWhenAskedTwice)
{
    for (const bool endsMeanwhile : {false, true}) {
        restart();
        folder.add("a.png=3");
        // The run hangs in opening this file and cannot follow the request to stop.
        Hold hold(folder.path("a.png"));
        if (!hold.isHeld())
            GTEST_SKIP() << "no leases on this file system";
        convertNew({folder.path("a.png")});
        ASSERT_TRUE(comesTrue([&] { return hold.isAwaited(); }));
        // The first question stops the run, but the window goes on waiting for its end. Closing
        // once more brings up a second question.
        answerWith("Stop and close");
        window->window()->close();

        ASSERT_TRUE(comesTrue([] { return !QApplication::activeModalWidget(); }));

        answerWith("Wait");
        window->window()->close();
        EXPECT_TRUE(comesTrue([] { return !QApplication::activeModalWidget(); }));
        EXPECT_TRUE(window->isVisible());

        if (endsMeanwhile) {
            // The run ends while the second question is open, which makes an answer needless: the
            // window closes by itself.
            answer([&](QWidget*) {
                hold.release();
                finish();
            });
        } else {
            answerWith("Close now");
        }
        window->window()->close();
        EXPECT_TRUE(comesTrue([this] { return !window->isVisible(); }));
        // "Close now" leaves the hanging run behind, so it is still running although the window is
        // gone.
        EXPECT_EQ(window->isRunning(), !endsMeanwhile);
        EXPECT_FALSE(QApplication::activeModalWidget());
    }
}

TEST_F(Window, StaysOpenAfterAClickWhereStopHasJustBeen)
{
    const int interval = QApplication::doubleClickInterval();
    drop("a.png=3");
    // Is in force while the run ends, so that the click below counts as the second half of a
    // double click. It is put back before that click: what matters is the interval at the moment
    // when Close takes the place of Stop.
    QApplication::setDoubleClickInterval(60000);
    convert();
    QApplication::setDoubleClickInterval(interval);
    QTest::mouseClick(ui->pbClose, Qt::LeftButton);
    EXPECT_TRUE(window->isVisible());
}

TEST_F(Window, StaysOpenAfterADoubleClickOnStop)
{
    const int interval = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(60000);
    convertNew({folder.path("a.png")});
    // Here the user ends the run with a click on Stop, and the next click falls on Close.
    click(ui->pbStop);
    QApplication::setDoubleClickInterval(interval);
    finish();
    QTest::mouseClick(ui->pbClose, Qt::LeftButton);
    EXPECT_TRUE(window->isVisible());

    convertNew({folder.path("a.png")});
    click(ui->pbStop);
    // With the usual interval the button has to become usable again by itself.
    EXPECT_TRUE(comesTrue([this] { return ui->pbClose->isEnabled(); }));
}

TEST_F(Window, AsksNothingAfterStop)
{
    drop("a.png=3");
    folder.add("a_result.png=9");
    click(ui->pbConvert);
    // Sleeps without running the event loop, so the question about a_result.png cannot appear
    // before Stop is clicked.
    QThread::msleep(200);  // the question is on its way
    click(ui->pbStop);
    finish();
    // No answer was prepared, and the old output is untouched.
    EXPECT_EQ(folder.pictures(), "a.png=3 a_result.png=9");
    EXPECT_TRUE(ui->pbConvert->isVisible());
}

TEST_F(Window, ExportsTheLogWithTheActions)
{
    // The name goes beyond ASCII, so the comparison below also checks that the log is written as
    // UTF-8.
    drop("Ünï.png=3");
    addAction("Mirror");
    convert();
    // Down and Return choose the first entry of the menu. Both answers have to be ready before the
    // event is sent, because menu and dialog open while it is handled.
    answer([](QWidget* menu) {
        QTest::keyClick(menu, Qt::Key_Down);
        QTest::keyClick(menu, Qt::Key_Return);
    });
    // Chosen without an extension; the file read below shows that .txt is added.
    answerWithFile(folder.path("log"));
    QContextMenuEvent request(QContextMenuEvent::Mouse, {5, 5});
    QApplication::sendEvent(ui->teLog->viewport(), &request);
    const QByteArray text = folder.contents()["log.txt"];
    EXPECT_TRUE(text.contains("Ünï_result.png : saved") && text.contains("-----\nMirror\n\t")) << text.data();
}

}  // namespace
