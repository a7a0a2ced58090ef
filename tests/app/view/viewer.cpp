/*
 * Loads files through the MyView panel and checks what it ends up showing, then tests the icon
 * sheet and the video helper by themselves. The Viewer fixture writes its files into a folder of
 * its own and notes the picture width at each loaded signal. Widths serve as names: each test
 * gives its pictures different ones, so the list tells what was shown and in which order. Loading
 * in the background answers through the event loop, so those tests wait before they look.
 */
#include <QScopedValueRollback>
#include <QTextEdit>

#include "app/core/bridge/savepicture.h"
#include "app/core/settings/viewsettings.h"
#include "app/view/viewer/ffmpeghelper.h"
#include "app/view/viewer/iconsheet.h"
#include "app/view/viewer/myview.h"
#include "libtvk/core/exif/exif.h"
#include "tests/app/support/contents.h"
#include "tests/app/support/picturefolder.h"
#include "tests/app/view/view.h"
#include "tests/support/bytes.h"

namespace {

class Viewer : public testing::Test {
protected:
    Viewer()
    {
        panel.resize(200, 200);
        panel.show();
        QObject::connect(&panel, &MyView::loaded,
                         [this] { widths.push_back(panel.view()->imageSize().width()); });
    }

    QString write(const QString& name, const QByteArray& content) const
    {
        writeFile(folder.path(name), content.toStdString());
        return folder.path(name);
    }

    QString photo(const QString& name, int width, int height, uint8_t orientation = 1) const
    {
        const Bitmap picture = painted(width, height);
        // Orientation is Exif tag 274, a single value of type 3, a 16-bit integer. The table is
        // built into the picture's metadata before save(), so that it goes into the JPEG file.
        _tvk_exifentry turn = {274, 3, tvkExifIfd0, 1, {orientation}, 0, nullptr};
        const _tvk_exiftable exif = {false, 1, &turn};
        picture.bitmap()->Metadata = ExifBuild(&exif);
        picture.save(folder.path(name), tvkFormatGetIndex("jpeg"));
        return folder.path(name);
    }

    bool comesTo(int width) const
    {
        // Looks at the latest width only, so a smaller picture may come first. Waiting runs the
        // event loop, without which a background answer would not be delivered.
        return QTest::qWaitFor([&] { return !widths.empty() && widths.back() == width; }, 60000);
    }

    // Members are destroyed in reverse order. The panel goes first, while the list its signal
    // handler writes to and the folder with its files still exist.
    PictureFolder folder;
    std::vector<int> widths;  // of what was shown
    MyView panel;
};

TEST_F(Viewer, ShowsPicturesAndTexts)
{
    folder.add("a.png=3");
    EXPECT_TRUE(panel.set(folder.path("a.png"), false, false, false));
    // The same path again is not loaded, even though the call is otherwise equal. The third
    // argument forces it, which is how the changed file gets noticed below.
    EXPECT_FALSE(panel.set(folder.path("a.png"), false, false, false));
    folder.add("a.png=4");
    EXPECT_TRUE(panel.set(folder.path("a.png"), false, true, false));
    EXPECT_EQ(widths, std::vector({3, 4}));
    QSignalSpy keys(&panel, &MyView::rightKeyPressed);
    QTest::keyClick(panel.view(), Qt::Key_Right);
    EXPECT_EQ(keys.count(), 1);

    EXPECT_TRUE(panel.set(QFileInfo(write("a.txt", "<img src='a.png'>"))));
    // The markup must appear as it was written; taken as HTML it would leave no such text behind.
    EXPECT_EQ(panel.findChild<QTextEdit*>()->toPlainText().toStdString(), "<img src='a.png'>");
    EXPECT_TRUE(panel.isOk() && !panel.isBitmap());
    EXPECT_FALSE(panel.set(QFileInfo(write("a.bin", "nothing"))));
    EXPECT_FALSE(panel.isOk());
}

TEST_F(Viewer, AQuickPictureComesFirstAndKeepsTheSelection)
{
    panel.set(QFileInfo(photo("first.jpg", 1000, 900)));
    // Set in a picture of 1000 x 900. The quick picture is smaller than the full one and may not
    // even reach 600,500, yet the selection must be back unchanged once all 1280 columns are
    // there.
    panel.view()->setSelection({600, 500, 100, 100});
    panel.setUsePreview(true);
    panel.set(photo("second.jpg", 1280, 960), true, false, true);
    EXPECT_LT(widths.back(), 1280);
    ASSERT_TRUE(comesTo(1280));
    EXPECT_EQ(panel.view()->selection(), QRect(600, 500, 100, 100));
}

TEST_F(Viewer, DropsWhatIsNoLongerWanted)
{
    folder.add("a.png=3");
    folder.add("b.png=4");
    for (const bool inBackground : {true, false}) {
        widths.clear();
        panel.set(folder.path("a.png"), true, true, false);
        // Waits for the worker without running the event loop, so the result for a.png is finished
        // but not delivered. The next set() has to make it void, whether that one loads in the
        // background or not.
        panel.wait();  // its answer is in the queue
        panel.set(folder.path("b.png"), inBackground, true, false);
        ASSERT_TRUE(comesTo(4));
        // Delivers whatever is still queued; a late answer for a.png would add its 3 to the list.
        QApplication::processEvents();
        EXPECT_EQ(widths, std::vector({4}));
    }
}

TEST_F(Viewer, TurnsPagesAndKeepsOneWhenTheNextIsDamaged)
{
    folder.add("a.png=3(!)");
    panel.set(QFileInfo(folder.path("a.png")));
    MyBitmapView& view = *panel.view();
    // Going back from the first page has no effect, the next step reaches page 1, and the one
    // after it meets the damaged page. Index and pixels must both stay with page 1, whose red
    // value is 50.
    view.previousPage();
    view.nextPage();
    view.nextPage();
    EXPECT_EQ(view.imageIndex(), 1);
    EXPECT_EQ(colourAt(*view.tvkBitmap(), 0, 0)[0], 50);
    view.firstPage();
    EXPECT_EQ(view.imageIndex(), 0);
}

TEST_F(Viewer, ASelectionIsFoundAgainInTheStoredPicture)
{
    const std::pair<int, QRect> cases[] = {
        {1, {1, 2, 3, 4}}, {3, {36, 14, 3, 4}}, {6, {2, 16, 4, 3}}, {8, {34, 1, 4, 3}}};
    // The stored picture is 40 x 20 throughout. Orientation 3 counts from the opposite corner: 40
    // - 1 - 3 = 36 and 20 - 2 - 4 = 14. For 6 and 8 the axes change places: with 6, x is the old
    // y, 2, and y is 20 - 1 - 3 = 16; with 8, x is 40 - 2 - 4 = 34 and y is 1.
    for (const auto& [orientation, stored] : cases) {
        panel.set(photo("a.jpg", 40, 20, uint8_t(orientation)), false, true, false);
        panel.view()->setSelection({1, 2, 3, 4});
        EXPECT_EQ(panel.view()->selectionEXIF(), stored) << orientation;
    }
}

TEST_F(Viewer, ASheetHasACellForEachPicture)
{
    folder.add("a.png=60(3)");
    const Bitmap sheet = makeIconSheet(folder.path("a.png"), -1);
    // A cell is 4 pixels wider than its picture of 60, 2 on each side, so column 64 * cell + 2 is
    // the first of the picture. Its red value, 50 times the page number, shows that the pages are
    // in order.
    ASSERT_EQ(sheet.width(), 3 * 64);
    for (int cell = 0; cell < 3; ++cell)
        EXPECT_EQ(colourAt(*sheet.bitmap(), 64 * cell + 2, 4)[0], 50 * cell);
    EXPECT_TRUE(makeIconSheet(write("a.ico", "nothing"), -1).isNull());
}

TEST_F(Viewer, ShowsTheBestIconOrAllOfThem)
{
    const int directoryEnd = 6 + 3 * 16;
    std::string directory = le16(0) + le16(1) + le16(3), images;
    // The best icon is in the middle, so taking the first or the last one would be noticed.
    for (const int side : {16, 60, 32}) {
        painted(side, side).save(folder.path("image.png"), tvkFormatGetIndex("png"));
        QFile image(folder.path("image.png"));
        image.open(QIODevice::ReadOnly);
        // The first eight bytes of each entry, which would hold the sides, stay zero, so the sizes
        // can be learned only from the images themselves. The offset counts from the start of the
        // file: past the header of 6 bytes, the three entries of 16 and the images added so far.
        directory +=
            std::string(8, 0) + le32(uint32_t(image.size())) + le32(uint32_t(directoryEnd + images.size()));
        images += image.readAll().toStdString();
    }
    const QString path = write("a.ICO", QByteArray::fromStdString(directory + images));
    // The icon of 60 gets a cell of 64, while those of 16 and 32 both get 52, the narrowest a cell
    // becomes here.
    const int first = 16, best = 60, sheet = 64 + 52 + 52;

    bool& showsSheets = MySingleton<ViewSettings>::instance().iconSnapshot;
    // The setting belongs to a singleton that outlives the test. The guard puts the old value back
    // even when an ASSERT leaves the function early.
    const QScopedValueRollback restore(showsSheets);
    for (const bool inBackground : {false, true}) {
        for (const bool asSheet : {false, true}) {
            SCOPED_TRACE(testing::Message() << inBackground << asSheet);
            showsSheets = asSheet;
            widths.clear();
            panel.set(path, inBackground, true, false);
            ASSERT_TRUE(QTest::qWaitFor([this] { return !widths.empty(); }, 60000));
            // In the background the first icon found is shown at once, so the first width to
            // arrive is 16 and not that of the best one.
            EXPECT_EQ(widths.back(), asSheet ? sheet : inBackground ? first : best);
            // Switching between sheet and single icon leads to the best icon, even where the
            // background load had shown the first one.
            panel.snapshotOnOff();
            EXPECT_EQ(panel.view()->imageSize().width(), asSheet ? best : sheet);
            panel.snapshotOnOff();
            EXPECT_EQ(panel.view()->imageSize().width(), asSheet ? sheet : best);
        }
    }
}

TEST_F(Viewer, AProgramGivesTheFrameOfAVideo)
{
    // Stands in for the real program: it copies the input, its third argument without the file:
    // prefix, to the output, its last argument.
    const QString program =
        write("ffmpeg", "#!/bin/sh\nfor last; do :; done\ncat \"${3#file:}\" > \"$last\"\n");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::ExeOwner);
    // The name begins like an option and holds spaces and a semicolon. It reaches the program
    // whole only if it is passed as one argument and not through a shell.
    folder.add("-a film; exit.png=5");
    Picture frame, none;
    ASSERT_TRUE(FFmpegHelper::load(folder.path("-a film; exit.png"), frame, program));
    EXPECT_EQ(frame.Width, 5);
    EXPECT_FALSE(FFmpegHelper::load(folder.path("missing.mp4"), none, program));
    EXPECT_FALSE(FFmpegHelper::load(folder.path("-a film; exit.png"), none));  // no such add-on
}

}  // namespace
