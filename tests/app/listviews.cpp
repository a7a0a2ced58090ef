// The input page, driven through the window's own events.
#include <QAbstractButton>
#include <QDrag>
#include <QFileDialog>
#include <QLineEdit>
#include <QMimeData>
#include <QScrollBar>
#include <QStandardItemModel>
#include <QtTest>

#include "app/core/settings/generalsettings.h"
#include "app/filelist/delegates/mydetailitemdelegate.h"
#include "app/filelist/filelistdropwidget.h"
#include "app/filelist/filelistwidget.h"
#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/filelist/views/detailfilelist.h"
#include "app/filelist/views/filelistviewex.h"
#include "app/filelist/views/thumbfilelist.h"
#include "libtvk/api/formats.h"
#include "tests/app/filelist/files.h"
#include "tests/app/support/program.h"
#include "tests/app/support/widgets.h"

namespace {

// The offscreen platform knows no drags.
const bool hasDrags = qputenv("QT_QPA_PLATFORM", "minimal");

// Another program's window, with a file to drag out of it.
class Source : public QWidget {
public:
    explicit Source(const QString& path) : m_path(path) {}

    // What a test lets the source offer, set before the drag. The result beside it holds what the
    // last drag brought back.
    Qt::DropActions offered = Qt::CopyAction | Qt::MoveAction;
    Qt::DropAction result = Qt::IgnoreAction;

private:
    void mouseMoveEvent(QMouseEvent* event) override
    {
        // This measures from the widget's left edge and not from the press. With a distance of 10,
        // a press at x 5 followed by a move to 6 does nothing, and the next move to 15 starts the
        // drag.
        if (event->x() < QApplication::startDragDistance())
            return;
        auto* const drag = new QDrag(this);
        auto* const data = new QMimeData;
        data->setUrls({QUrl::fromLocalFile(m_path)});
        drag->setMimeData(data);
        // Blocks in an event loop of its own until the drop, so the result is set only once the
        // button is released. Moving is proposed, so a target that takes the proposal as it is
        // would answer with a move.
        result = drag->exec(offered, Qt::MoveAction);
    }

    QString m_path;
};

// One page in a window of its own, with helpers that act on whichever view is current. Rows are
// found by their place on the screen, so the page must be shown and laid out before they are used.
class ListViews : public Files {
protected:
    void SetUp() override
    {
        m_page.resize(640, 480);
        m_page.restoreSettings(store());
        show(m_page);
    }

    // The program's own settings, shared by all tests here. SetUp restores the page from them, so
    // a test that saves into them has to remove its keys at the end.
    static QSettings& store() { return MySingleton<GeneralSettings>::instance().store(); }

    static void show(QWidget& window)
    {
        window.show();
        // A failed assertion leaves only this function; the calling test goes on.
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
        QApplication::setActiveWindow(&window);
    }

    // Takes names separated by spaces. The events are processed so that the cells have their
    // places before a test asks for them.
    void addFiles(const QString& names)
    {
        writeAll(names);
        add(model(), names);
        QCoreApplication::processEvents();
    }

    void addNumberedFiles(int count)
    {
        QStringList numbers;
        for (int i = 0; i < count; ++i)
            numbers += QString::number(i);
        addFiles(numbers.join(' '));
    }

    // The mode is the index into the texts, so their order must match the values of the modes in
    // FileListViewEx.
    void chooseMode(int mode)
    {
        const QString texts[] = {"Thumbnails", "Details", "Small thumbnails", "Large thumbnails"};
        click(texts[mode]);
        QCoreApplication::processEvents();
    }

    // Clicks each button that has exactly this text. Without one nothing happens, and only the
    // expectations after it will fail.
    void click(const QString& text)
    {
        for (QAbstractButton* const button : m_page.findChildren<QAbstractButton*>())
            if (button->text() == text)
                QTest::mouseClick(button, Qt::LeftButton);
    }

    // In the viewport's coordinates as it is scrolled now, so the place must be asked for anew
    // after scrolling, sorting or another mode.
    QPoint placeOf(int row) const { return view()->visualRect(model().index(row, 0)).center(); }

    // The centre decides: a cell cut off at the edge counts as shown while its middle is visible.
    bool shows(int row) const { return view()->viewport()->rect().contains(placeOf(row)); }

    void clickRow(int row, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::mouseClick(view()->viewport(), Qt::LeftButton, modifiers, placeOf(row));
    }

    // From a place in the window to another, past several in between.
    static void drag(QWidget* from, const QPoint& start, QWidget* to, const QPoint& end)
    {
        // The events go to the window and not to the widget, and all places are in the coordinates
        // of the window where the drag began, even if it ends in another one.
        QWindow* const window = from->window()->windowHandle();
        const QPoint first = from->mapTo(from->window(), start);
        const QPoint last = window->mapFromGlobal(to->mapToGlobal(end));
        QTest::mousePress(window, Qt::LeftButton, {}, first);
        QTest::mouseMove(window, first + QPoint(1, 1));
        // The next move starts the drag, which handles the events that follow.
        QTimer::singleShot(0, window, [=] {
            // Queued before the move that starts the drag, because that move returns only after
            // the release. Without these events the drag would never end.
            QTest::mouseMove(window, (first + last) / 2);
            QTest::mouseMove(window, last);
            QTest::mouseRelease(window, Qt::LeftButton, {}, last);
        });
        QTest::mouseMove(window, first + QPoint(QApplication::startDragDistance(), 4));
        // If no drag was started, the queued moves and the release come here, so that the button
        // does not stay pressed for the next step.
        QCoreApplication::processEvents();
    }

    // The names in the order in which the selection gives them, separated by spaces. No selection
    // gives an empty string.
    std::string selected() const
    {
        QStringList names;
        for (const QModelIndex& index : m_page.view()->itemSelection()->selectedIndexes())
            names += index.data().toString();
        return names.join(' ').toStdString();
    }

    ItemModel& model() const { return *m_page.view()->itemModel(); }
    // The current widget changes with the mode, so a view obtained before chooseMode is not the
    // one shown after it.
    QAbstractItemView* view() const
    {
        return static_cast<QAbstractItemView*>(m_page.view()->currentWidget());
    }

    FileListWidget m_page;
};

// Runs a test once for each mode in the list below. The mode is chosen through its button, which
// needs the page that the base class has shown.
class EachView : public ListViews, public testing::WithParamInterface<int> {
protected:
    void SetUp() override
    {
        ListViews::SetUp();
        chooseMode(GetParam());
    }
};

// With the empty prefix the tests are named like EachView.MiddleButton/0 for the thumbnails and /1
// for the table.
INSTANTIATE_TEST_SUITE_P(, EachView, testing::Values(FileListViewEx::Thumbnails, FileListViewEx::List));

TEST_P(EachView, SelectWithTheMouseAndRemove)
{
    addFiles("a b c d e f");
    EXPECT_EQ(selected(), "");
    clickRow(1);
    clickRow(3, Qt::ShiftModifier);
    EXPECT_EQ(selected(), "b c d");
    // Control turns single rows over: c leaves the range b to d, and f joins it.
    clickRow(2, Qt::ControlModifier);
    clickRow(5, Qt::ControlModifier);
    EXPECT_EQ(selected(), "b d f");

    click("Remove");
    EXPECT_EQ(names(model()), "a c e");
    // Rows 1, 3 and 5 are gone. The selection passes to c, which now stands in row 1, where the
    // first removed file was.
    EXPECT_EQ(selected(), "c");
    click("Remove all");
    EXPECT_EQ(names(model()), "");
    EXPECT_FALSE(m_page.findChild<QAbstractButton*>("pbRemove")->isEnabled());
}

TEST_P(EachView, SelectWithKeys)
{
    addFiles("anna bert carl dora emil");
    // The signal is named by text because the common base class of the views does not have it.
    const QSignalSpy opened(view(), SIGNAL(enterKeyPressed(QModelIndex)));
    view()->setFocus();
    clickRow(0);
    // The next file is below in the table, and to the right among the thumbnails.
    const Qt::Key forward = GetParam() == FileListViewEx::List ? Qt::Key_Down : Qt::Key_Right;
    QTest::keyClick(view(), forward);
    QTest::keyClick(view(), forward, Qt::ShiftModifier);
    EXPECT_EQ(selected(), "bert carl");
    QTest::keyClick(view(), Qt::Key_End);
    EXPECT_EQ(selected(), "emil");
    // A typed letter goes to the file whose name begins with it.
    QTest::keyClicks(view(), "d");
    EXPECT_EQ(selected(), "dora");
    // Return with Shift must not open anything: of these two keys only the second one is counted.
    QTest::keyClick(view(), Qt::Key_Return, Qt::ShiftModifier);
    QTest::keyClick(view(), Qt::Key_Return);
    EXPECT_EQ(opened.size(), 1);
    QTest::keyClick(view(), Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(selected(), "anna bert carl dora emil");
    QTest::keyClick(view(), '*');  // expands all that is below a row: nothing
    EXPECT_EQ(selected(), "anna bert carl dora emil");
}

TEST_P(EachView, ReorderByDragging)
{
    addFiles("a b c d e");
    QWidget* const cells = view()->viewport();
    // Beside itself nothing changes.
    drag(cells, placeOf(1), cells, placeOf(1) + QPoint(10, 5));
    // A drop next to the row's own place must not turn the sorted list into one with its own
    // order.
    EXPECT_EQ(model().sortColumn(), ItemViewSettings::Name);

    // A little beyond the middle of d means behind it, so b lands between d and e.
    drag(cells, placeOf(1), cells, placeOf(3) + QPoint(10, 5));
    EXPECT_EQ(names(model()), "a c d b e");
    EXPECT_EQ(selected(), "b");
    // An order made by hand belongs to no column, so no header section may show a sort arrow.
    EXPECT_EQ(m_page.view()->thumbView()->header()->sortIndicatorSection(), -1);

    // Rows from different places come together. Below the last one is the end.
    clickRow(0);
    clickRow(2, Qt::ControlModifier);
    // Rows 0 and 2 are now a and d. Taken out of a c d b e they leave c b e, and are put behind it
    // together.
    drag(cells, placeOf(2), cells, QPoint(cells->width() / 2, cells->height() - 30));
    EXPECT_EQ(names(model()), "c b e a d");
    // Moving rows neither loses files nor doubles them.
    EXPECT_EQ(m_page.getFileList().size(), 5);

    // Sorted by name, aa would stand right after a. In an order made by hand new files go to the
    // end.
    addFiles("aa");
    EXPECT_EQ(names(model()), "c b e a d aa");

    // That order is this list's alone: it survives in a restored list, and not in a new one.
    m_page.saveSettings(store());
    FileListWidget later;
    later.restoreSettings(store());
    ItemModel& list = *later.view()->itemModel();
    // Sorted by name this would be b c, so the restored list does not sort.
    add(list, "c b");
    EXPECT_EQ(names(list), "c b");
    for (ItemModel* const each : {&list, &model()}) {
        // The wildcard with -1 hits finds all rows. Once a list has been emptied its own order
        // ends, and the files added next are sorted by name again.
        each->removeIndexes(each->match(each->index(0, 0), Qt::DisplayRole, "*", -1, Qt::MatchWildcard));
        add(*each, "e c d");
        EXPECT_EQ(names(*each), "c d e");
    }
    // The next test's page would otherwise start with this order and mode.
    store().remove("list_header");
    store().remove("list_mode");
    store().remove("list_own_order");
}

// A file manager moves what it may move, and the list's files would be gone from their folder.
TEST_P(EachView, DragToAnotherProgramAsACopy)
{
    struct Target : QWidget {
        void dragEnterEvent(QDragEnterEvent* event) override
        {
            offered = event->possibleActions();
            event->accept();
        }

        Qt::DropActions offered;
    };
    addFiles("a");
    Target target;
    target.setAcceptDrops(true);
    target.setGeometry(700, 0, 50, 50);
    show(target);
    drag(view()->viewport(), placeOf(0), &target, {5, 5});
    // Copying must be the only action offered, so that the target cannot choose to move.
    EXPECT_EQ(target.offered, Qt::CopyAction);
}

// Whatever the source proposes, it must not delete files that the list only names.
TEST_P(EachView, DropFromAnotherProgram)
{
    addFiles("a");
    writeAll("b folder/c");
    Source source(path("folder"));
    source.setGeometry(700, 0, 50, 50);
    show(source);
    drag(&source, {5, 5}, view()->viewport(), {100, 100});
    // The files in a dropped folder may come later than the drop itself, so adding is finished
    // before the names are compared.
    model().finishAdding();
    // The folder is replaced by the file in it, and b, which was not dropped, stays out.
    EXPECT_EQ(names(model()), "a folder/c");
    EXPECT_EQ(source.result, Qt::CopyAction);

    // If the source allows nothing but moving, the drop is refused, and the source has no reason
    // to delete anything.
    source.offered = Qt::MoveAction;
    drag(&source, {5, 5}, view()->viewport(), {100, 100});
    EXPECT_EQ(source.result, Qt::IgnoreAction);
}

// Folders are in a list only when they are named one by one.
TEST_P(EachView, MiddleButton)
{
    writeAll("folder/a b");
    m_page.setFileList({path("folder"), path("b")});
    // That the first entry is a folder is not known at once, and the clicks below depend on it.
    wait([&] { return model().itemAt(0)->isFolder(); });
    const QSignalSpy clicked(view(), SIGNAL(middleClicked(QModelIndex)));
    const bool isTable = GetParam() == FileListViewEx::List;
    QTest::mouseClick(view()->viewport(), Qt::MiddleButton, {}, placeOf(0));
    // On a folder the table only selects the row, while the thumbnails only send the signal. On
    // the file both views do both, so the counts end at 1 and 2.
    EXPECT_EQ(clicked.size(), isTable ? 0 : 1);
    EXPECT_EQ(selected(), isTable ? "folder" : "");
    QTest::mouseClick(view()->viewport(), Qt::MiddleButton, {}, placeOf(1));
    EXPECT_EQ(clicked.size(), isTable ? 1 : 2);
    EXPECT_EQ(selected(), "b");
}

TEST_P(EachView, SelectionFollowsSorting)
{
    addFiles("a b c d e");
    clickRow(0);
    clickRow(1, Qt::ShiftModifier);
    clickRow(3, Qt::ControlModifier);
    // The rows become e d c b a. The selection stays with the files a, b and d and not with their
    // old row numbers, so a is found selected in row 4.
    model().sort(ItemViewSettings::Name, Qt::DescendingOrder);
    EXPECT_EQ(selected(), "d b a");
    EXPECT_TRUE(view()->selectionModel()->isRowSelected(4));
}

TEST_P(EachView, RenameInPlace)
{
    addFiles("one.two.jpg other.jpg");
    view()->edit(model().index(0, 0));
    auto* const editor = view()->viewport()->findChild<QLineEdit*>();
    ASSERT_TRUE(editor);
    // Only the part before the last dot is selected, so typing replaces the name and keeps the
    // .jpg.
    EXPECT_EQ(editor->selectedText(), "one.two");
    // The slash is dropped from the name, so the file stays in its folder and no path arises.
    QTest::keyClicks(editor, "sub/new");
    QTest::keyClick(editor, Qt::Key_Return);
    wait([&] { return QFileInfo::exists(path("subnew.jpg")); });
    // The renamed file keeps its row, although other.jpg would come first by name.
    EXPECT_EQ(names(model()), "subnew.jpg other.jpg");
    EXPECT_TRUE(QFileInfo::exists(path("subnew.jpg")));
}

// What is on the screen is loaded first, and after scrolling what has come.
TEST_P(EachView, LoadWhatIsShown)
{
    ItemViewSettings& settings = MySingleton<MyThumbSettings>::instance().viewSettings;
    // This setting is shared by the whole program and is put back at the end of the test.
    settings.onTheFly = true;
    // Far more than fit on the screen, so that row 200 is shown neither at the top nor after the
    // jump to the end.
    const int count = 400;
    QStringList paths;
    for (int i = 0; i < count; ++i) {
        paths += path(QString("%1.jpg").arg(i));
        write(paths.last(), makeJpeg({16, 16}));
    }
    m_page.addFileList(paths);
    model().finishAdding();
    wait([&] { return model().itemAt(0)->isOk(); });
    view()->scrollToBottom();
    wait([&] { return model().itemAt(count - 1)->isOk(); });
    EXPECT_FALSE(model().itemAt(count / 2)->isOk());
    settings.onTheFly = false;
}

TEST_F(ListViews, KeysGoOnInTheNextLine)
{
    addFiles("a b c d e f g h i j k l");
    int perLine = 1;
    // Ends at the first row that lies lower than row 0. Its number is also the count of cells in a
    // line.
    while (placeOf(perLine).y() == placeOf(0).y())
        ++perLine;
    // With at most six in a line, the twelve files fill two whole lines or more.
    ASSERT_LT(perLine, 7);
    view()->setFocus();
    clickRow(perLine - 1);
    QTest::keyClick(view(), Qt::Key_Right);
    EXPECT_EQ(view()->currentIndex().row(), perLine);
    QTest::keyClick(view(), Qt::Key_Left, Qt::ShiftModifier);
    EXPECT_EQ(m_page.view()->itemSelection()->selectedIndexes().size(), 2);
    QTest::keyClick(view(), Qt::Key_End);
    // The last file is row 11. There is no next line, so the key changes nothing.
    QTest::keyClick(view(), Qt::Key_Right);
    EXPECT_EQ(view()->currentIndex().row(), 11);
}

TEST_F(ListViews, CellsFillTheWidth)
{
    addNumberedFiles(60);
    const int least = m_page.minimumSizeHint().width();
    // Twelve widths in a row give different remainders when the width is divided among the cells.
    for (int width = least; width < least + 12; ++width) {
        m_page.resize(width, 480);
        QCoreApplication::processEvents();
        int perLine = 1;
        while (placeOf(perLine).y() == placeOf(0).y())
            ++perLine;
        const int right = view()->visualRect(model().index(perLine - 1, 0)).right();
        // At most one pixel for each cell may be left over. With four cells in a viewport of 300,
        // the last one must reach at least pixel 295 of 0 to 299.
        EXPECT_GT(right, view()->viewport()->width() - perLine - 2) << width;
    }
}

TEST_F(ListViews, RubberBand)
{
    addFiles("a b c d e f");
    QWidget* const cells = view()->viewport();
    QWindow* const window = m_page.windowHandle();
    const auto inWindow = [&](const QPoint& place) { return cells->mapTo(&m_page, place); };
    // The corner lies behind the last cell. A press on a cell would drag the file and draw no
    // band.
    const QPoint start(cells->width() - 2, cells->height() - 2);
    QTest::mousePress(window, Qt::LeftButton, {}, inWindow(start));
    QTest::mouseMove(window, inWindow(start / 2));
    QTest::mouseMove(window, inWindow(placeOf(1)));
    QTest::mouseRelease(window, Qt::LeftButton, {}, inWindow(placeOf(1)));
    // The band from the corner to the middle of b covers the rest of the first line and may take
    // files below it too, so only a part of the text is compared.
    EXPECT_NE(selected().find("b c"), std::string::npos) << selected();
    EXPECT_EQ(selected().find('a'), std::string::npos) << selected();
}

TEST_F(ListViews, WheelScrollsByLines)
{
    addNumberedFiles(60);
    QScrollBar* const bar = view()->verticalScrollBar();
    const int height = view()->visualRect(model().index(0, 0)).height();
    // A turn of 120 is one notch and moves by one line of cells; negative values go down.
    const auto turn = [&](int delta) {
        const QPoint place(50, 50);
        QWheelEvent event(place, view()->viewport()->mapToGlobal(place), {}, {0, delta}, Qt::NoButton,
                          Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(view()->viewport(), &event);
    };
    turn(-240);
    EXPECT_EQ(bar->value(), 2 * height);
    turn(120);
    EXPECT_EQ(bar->value(), height);
    // Touchpads turn by less.
    turn(-15);
    // 15 is an eighth of a notch. With lines of 160 the bar would go from 160 to 180, give or take
    // one for rounding.
    EXPECT_NEAR(bar->value(), height + height / 8.0, 1);
    QTest::mouseClick(bar, Qt::LeftButton, Qt::ShiftModifier, {5, bar->height() - 5});
    EXPECT_GT(bar->value(), bar->pageStep());
}

TEST_F(ListViews, StayAtTheSameFiles)
{
    addNumberedFiles(300);
    view()->scrollTo(model().index(150, 0), QAbstractItemView::PositionAtTop);
    // More cells fit in a line now, so row 150 lies at another height and the old scroll position
    // would show other files.
    m_page.resize(1100, 480);
    QCoreApplication::processEvents();
    EXPECT_TRUE(shows(150));
    // Makes this the current file, which each of the following modes has to keep in sight.
    clickRow(152);
    for (const int mode :
         {FileListViewEx::BigThumbnails, FileListViewEx::List, FileListViewEx::SmallThumbnails}) {
        chooseMode(mode);
        EXPECT_TRUE(shows(152)) << mode;
    }
}

TEST_F(ListViews, ShiftGoesOnFromTheOtherView)
{
    addFiles("a b c d e f");
    clickRow(0);
    chooseMode(FileListViewEx::List);
    const QPoint size = view()->visualRect(model().index(2, ItemViewSettings::Size)).center();
    QTest::mouseClick(view()->viewport(), Qt::LeftButton, {}, size);
    chooseMode(FileListViewEx::Thumbnails);
    clickRow(4, Qt::ShiftModifier);
    // The range begins at c, clicked in the table and in another column than the name. Had the
    // thumbnails kept their own start, it would begin at a.
    EXPECT_EQ(selected(), "c d e");
}

TEST_F(ListViews, SwitchViewsAndKeepThem)
{
    addFiles("b.jpg a.png c.gif");
    clickRow(1);
    const int normal = view()->visualRect(model().index(0, 0)).height();
    chooseMode(FileListViewEx::BigThumbnails);
    EXPECT_GT(view()->visualRect(model().index(0, 0)).height(), normal + 90);
    chooseMode(FileListViewEx::List);
    EXPECT_EQ(view(), m_page.view()->detailView());
    EXPECT_EQ(selected(), "b.jpg");

    // Both headers sort and show it.
    QHeaderView* const header = m_page.view()->detailView()->header();
    // The list is already sorted by name, so a click on that section reverses it.
    QTest::mouseClick(header->viewport(), Qt::LeftButton, {}, {10, 5});
    EXPECT_EQ(names(model()), "c.gif b.jpg a.png");
    EXPECT_EQ(m_page.view()->thumbView()->header()->sortIndicatorOrder(), Qt::DescendingOrder);

    m_page.view()->onHeaderNone();
    m_page.saveSettings(store());
    FileListWidget other;
    other.restoreSettings(store());
    EXPECT_EQ(other.view()->currentWidget(), other.view()->detailView());
    // The name is still there when all optional columns are hidden, so one section stays visible.
    EXPECT_EQ(other.view()->thumbView()->headerSectionVisibility().count(true), 1);
    EXPECT_EQ(other.view()->itemModel()->sortOrder(), Qt::DescendingOrder);
    store().remove("list_header");
    store().remove("list_mode");
}

TEST_F(ListViews, FileDialogsBeginAtHomeWhenTheirFolderIsMissing)
{
    m_page.setPathname(path("missing"));
    for (const char* const name : {"pbAddFiles", "pbAddFolder"}) {
        QString begin;
        // Set before the click, because the dialog opens and closes within it: the folder is
        // compared right afterwards.
        onDialog([&](QWidget* dialog) {
            begin = static_cast<QFileDialog*>(dialog)->directory().path();
            dialog->close();
        });
        m_page.findChild<QAbstractButton*>(name)->click();
        EXPECT_EQ(begin, QDir::homePath()) << name;
    }
}

TEST_F(ListViews, HeaderStateOfThumbnails)
{
    ThumbFileList& thumbnails = *m_page.view()->thumbView();
    const QVector<bool> atFirst = thumbnails.headerSectionVisibility();
    QByteArray state = thumbnails.saveHeaderState();
    thumbnails.onHeaderAll();
    EXPECT_TRUE(thumbnails.restoreHeaderState(state));
    EXPECT_EQ(thumbnails.headerSectionVisibility(), atFirst);
    // Changing one byte in the copy must be noticed: a damaged state is refused.
    EXPECT_FALSE(thumbnails.restoreHeaderState(state.replace(3, 1, "\2")));

    EXPECT_TRUE(thumbnails.restoreHeaderState(m_page.view()->detailView()->header()));
    EXPECT_EQ(thumbnails.headerSectionVisibility().count(false), 5);
    // This header belongs to a list without a model and has no sections to take over.
    EXPECT_FALSE(thumbnails.restoreHeaderState(ThumbFileList(nullptr).header()));

    // A header given from outside has to be connected to the model and shown by the list itself.
    thumbnails.setHeader(new QHeaderView(Qt::Horizontal));
    EXPECT_TRUE(thumbnails.header()->isVisible());
    EXPECT_EQ(thumbnails.header()->count(), model().columnCount());
}

// From another version, or damaged.
TEST_F(ListViews, ForeignHeaderState)
{
    // A state that is sound in itself but was made for three columns.
    QHeaderView small(Qt::Horizontal);
    QStandardItemModel threeColumns(1, 3);
    small.setModel(&threeColumns);
    const QByteArray sound = m_page.view()->thumbView()->header()->saveState();
    QList<QByteArray> states = {"x", small.saveState()};
    // Every 41st place gives two states: one cut off there, beginning with an empty one, and one
    // of full length with a wrong byte.
    for (int i = 0; i < sound.size(); i += 41) {
        states += sound.left(i);
        states += QByteArray(sound).replace(i, 1, "\x7f");
    }
    addFiles("a b");
    for (const QByteArray& state : qAsConst(states)) {
        store().setValue("list_header", state);
        m_page.restoreSettings(store());
        QCoreApplication::processEvents();
        // Whatever was restored, the header must keep as many sections as the model has columns.
        EXPECT_EQ(m_page.view()->thumbView()->header()->count(), model().columnCount());
    }
    store().remove("list_header");
}

TEST_F(ListViews, EmptyListAsAPlaceToDropOn)
{
    writeAll("b a");
    m_page.setExtended(true);
    auto* const dropPage = m_page.findChild<FileListDropWidget*>();
    EXPECT_TRUE(dropPage->isVisible());
    Source source(path("b"));
    source.setGeometry(700, 0, 50, 50);
    show(source);
    drag(&source, {5, 5}, dropPage, {50, 50});
    EXPECT_EQ(names(model()), "b");
    // The place to drop on gives way to the list with the first file, and returns when the list is
    // empty.
    EXPECT_FALSE(dropPage->isVisible());
    click("Remove all");
    EXPECT_TRUE(dropPage->isVisible());
}

// Pictures as they are, on the desktop's colours.
TEST_F(ListViews, PaintPicturesAndPalette)
{
    QImage red(400, 300, QImage::Format_ARGB32);
    red.fill(Qt::red);
    // Clears 100 of the 400 pixels in each line, at four bytes each, so the left quarter of the
    // picture is transparent.
    for (int y = 0; y < red.height(); ++y)
        memset(red.scanLine(y), 0, 4 * 100);
    ASSERT_TRUE(red.save(path("red.png")));
    add(model(), "red.png");
    QPalette dark = m_page.palette();
    dark.setColor(QPalette::Base, QColor(30, 30, 30));
    dark.setColor(QPalette::Text, Qt::white);
    m_page.setPalette(dark);
    // The picture is loaded in its own time; a grab before that would not show it.
    wait([&] { return model().itemAt(0)->getImage(); });
    const QImage shown = view()->viewport()->grab().toImage();
    const QRect cell = view()->visualRect(model().index(0, 0));
    EXPECT_EQ(shown.pixelColor(cell.center().x(), cell.top() + 60), QColor(Qt::red));
    // Black drawings on nothing would vanish on the desktop's ground.
    EXPECT_GT(shown.pixelColor(cell.center().x() - 40, cell.top() + 60).lightness(), 160);
    // The corner of the cell lies outside the picture and must show the dark base colour, whose
    // lightness is 30.
    EXPECT_LT(shown.pixelColor(cell.topLeft() + QPoint(8, 8)).lightness(), 60);
}

TEST_F(ListViews, NarrowPicturesHaveTheirSigns)
{
    QImage upright(90, 160, QImage::Format_RGB32);
    upright.fill(Qt::white);
    ASSERT_TRUE(upright.save(path("a.png")));
    // The link leads to the same picture, so the two cells can differ only in their names and
    // signs.
    ASSERT_TRUE(QFile::link(path("a.png"), path("link.png")));
    add(model(), "a.png link.png");
    wait([&] { return model().itemAt(0)->getImage() && model().itemAt(1)->getImage(); });
    // Leaves out the lowest fifth of the cell, where the names would make the pictures differ
    // anyway.
    const auto aboveName = [&](int row) {
        const QRect cell = view()->visualRect(model().index(row, 0));
        return view()->viewport()->grab(cell.adjusted(0, 0, 0, -cell.height() / 5)).toImage();
    };
    EXPECT_NE(aboveName(0), aboveName(1));
}

TEST_F(ListViews, RowsWithPictures)
{
    addFiles("a.jpg b.jpg");
    const ItemAppearance appearance;
    DetailFileList table(nullptr);
    auto* const delegate = new MyDetailItemDelegate(appearance, &table);
    delegate->thumbnailCells = true;
    table.setItemDelegate(delegate);
    table.setModel(&model());
    // The table shares the page's model and selection, so selected() also tells what was clicked
    // in the table.
    table.setSelectionModel(m_page.view()->itemSelection());
    table.resize(500, 300);
    show(table);
    const QRect row = table.visualRect(model().index(1, 0));
    EXPECT_GT(row.height(), appearance.thumbHeight);

    // A click into the box sets the tag and must leave the selection alone.
    QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, delegate->tagBoxRect(row).center());
    EXPECT_TRUE(model().itemAt(1)->isTagged());
    EXPECT_EQ(selected(), "");
    QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, row.center());
    EXPECT_EQ(selected(), "b.jpg");
}

TEST_F(Files, ColoursOfFormats)
{
    QSettings store(path("colours.ini"), QSettings::IniFormat);
    // An entry names an extension, with or without a dot, or a format in brackets. The colours
    // after it may be missing.
    const char* const entries[] = {"jpg,1 1 1", ".jpg,2 2 2,0 0 0", "[jpeg],3 3 3", "[nothing],4 4 4", "tif"};
    for (int i = 0; i < 5; ++i)
        store.setValue(QString("Appearance/formatColor-%1").arg(i), entries[i]);
    ItemAppearance appearance;
    appearance.load(store);
    const int jpeg = tvkFormatGetIndex("jpeg");
    // Both jpg entries mean the same extension, and the later one wins. Upper and lower case are
    // alike.
    EXPECT_EQ(appearance.getFileFormatColor("JPG", jpeg).backColor, QColor(2, 2, 2));
    // No entry names jpe, so the colour of its format is used.
    EXPECT_EQ(appearance.getFileFormatColor("jpe", jpeg).backColor, QColor(3, 3, 3));
    EXPECT_EQ(appearance.getFileFormatColor("tif", -1).extension, "tif");
    // Neither the extension nor a format matches, which gives an entry with an empty extension.
    EXPECT_EQ(appearance.getFileFormatColor("png", -1).extension, "");
}

}  // namespace
