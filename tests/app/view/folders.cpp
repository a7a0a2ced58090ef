/*
 * Checks the folder tree, its model and the tree-shaped combo box against real folders and
 * simulated input. The Folders fixture creates a small directory tree and shows a view on it; its
 * tests change folders on disk or send events to the viewport, then compare the model's rows and
 * the view's signals. Changes on disk arrive through the event loop, so such results are awaited
 * rather than read at once. The last two tests need no fixture and build their own items.
 */
#include <QLineEdit>
#include <QMimeData>
#include <QStandardItemModel>
#include <QTemporaryDir>

#include "app/view/folders/mydirmodel.h"
#include "app/view/folders/myfolderview.h"
#include "app/view/folders/myfolderviewitem.h"
#include "app/view/folders/treecombobox.h"
#include "tests/app/support/widgets.h"
#include "tests/app/view/view.h"

namespace {

class Folders : public testing::Test {
protected:
    // The folders exist before the view is pointed at them. The names cover numeric order, with a2
    // before a10, and a hidden folder that must not be listed. The view is shown at a fixed size
    // so that place can return real positions for the mouse.
    Folders()
    {
        for (const char* const name : {"a10", "a2/inner", "a", ".hidden"})
            QDir(folder.path()).mkpath(name);
        tree.resize(400, 400);
        tree.show();
        tree.setPathname(path("a"));
    }

    // Ends in a slash, the form in which the view and the model report paths, so results can be
    // compared directly.
    QString path(const QString& name = {}) const { return QDir::cleanPath(folder.filePath(name)) + '/'; }
    QModelIndex at(const QString& name = {}) const { return model.index(path(name)); }
    QPoint place(const QString& name) const { return tree.visualRect(at(name)).center(); }

    std::string children(const QModelIndex& parent) const
    {
        QStringList names;
        for (int row = 0; row < model.rowCount(parent); ++row)
            names += model.index(row, 0, parent).data().toString();
        return names.join(' ').toStdString();
    }
    // Runs the event loop until the rows match, for at most a minute, since the time a change
    // takes to be noticed varies.
    bool comeToBe(const QModelIndex& parent, const std::string& names) const
    {
        return QTest::qWaitFor([&] { return children(parent) == names; }, 60000);
    }

    // Lies in the home folder, so that the same folders can be reached through both "Home" and
    // "Computer".
    QTemporaryDir folder{QDir::home().filePath("folders")};
    MyFolderView tree;
    MyDirModel& model = *tree.model();
};

TEST_F(Folders, AreListedAndWatched)
{
    EXPECT_EQ(children({}), "Computer Home Volumes");
    EXPECT_EQ(children(at()), "a a2 a10");
    EXPECT_TRUE(QTest::qWaitFor([this] { return !model.hasChildren(at("a10")); }, 60000));
    EXPECT_TRUE(model.hasChildren(at("a2")));

    // The additional slash selects the branch below "Computer", while the plain path leads to the
    // one below "Home".
    const QModelIndex underComputer = model.index('/' + path());
    ASSERT_NE(underComputer, at());
    // Lists this branch before the change, so that the check below concerns rows already read, not
    // a first reading.
    children(underComputer);
    QDir(path()).mkdir("0");
    QDir(path("a2")).removeRecursively();
    // A new folder is appended rather than sorted in, hence "0" comes last.
    EXPECT_TRUE(comeToBe(at(), "a a10 0"));
    EXPECT_EQ(children(underComputer), "a a10 0");

    QDir(path()).mkdir("New Folder 1");
    EXPECT_EQ(model.filePath(model.newFolder(at())), path("New Folder 2"));
}

TEST_F(Folders, AreRenamedInPlaceOnly)
{
    for (const char* const name : {"", "..", "a10", "a10/below", "../out"})
        EXPECT_FALSE(model.rename(at("a2"), name)) << name;
    EXPECT_FALSE(model.rename(model.index(QDir::homePath()), "other"));

    // Reads the children before the rename, so that the end of the test can show that the renamed
    // folder keeps "inner" and still notices new folders.
    EXPECT_EQ(children(at("a2")), "inner");
    tree.setPathname(path("a2"));
    // Queued first because renameCurrent doesn't return until the editor is finished. The slash
    // typed is dropped, so "b/c" becomes "bc".
    QTimer::singleShot(0, [this] {
        QLineEdit* const editor = tree.findChild<QLineEdit*>();
        QTest::keyClicks(editor, "b/c");
        QTest::keyClick(editor, Qt::Key_Return);
    });
    tree.renameCurrent();
    EXPECT_EQ(tree.pathname(), path("bc"));
    QDir(path("bc")).mkdir("later");
    EXPECT_TRUE(comeToBe(at("bc"), "inner later"));
}

TEST_F(Folders, OnlyTheLeftButtonChooses)
{
    QSignalSpy chosen(&tree, &MyFolderView::changeFolder), menus(&tree, &MyFolderView::contextMenu);
    QTest::mouseClick(tree.viewport(), Qt::RightButton, {}, place("a10"));
    QContextMenuEvent menu(QContextMenuEvent::Mouse, place("a10"));
    QApplication::sendEvent(tree.viewport(), &menu);
    EXPECT_EQ(menus.value(0).value(1).toModelIndex(), at("a10"));
    EXPECT_EQ(tree.pathname(), path("a"));
    QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, place("a2"));
    EXPECT_EQ(chosen, (QList<QVariantList>{{path("a2")}}));

    QSignalSpy removals(&model, &MyDirModel::removalRequested);
    // The signal count is compared with a bool: 0 after "No", 1 after "Yes". The view only
    // requests the removal, so the folder still exists at the end.
    for (const auto button : {QDialogButtonBox::No, QDialogButtonBox::Yes}) {
        onDialog([button](QWidget* question) { press(question, button); });
        tree.deleteCurrent();
        EXPECT_EQ(removals.count(), button == QDialogButtonBox::Yes);
    }
    EXPECT_TRUE(QDir(path("a2")).exists());
}

// Nothing happens when a folder is dropped on its present parent, on itself or on a folder inside
// it. Otherwise the default is to move; Alt, or a source on another file system such as /proc,
// makes it a copy.
TEST_F(Folders, ProposeWhatADropMayDo)
{
    const struct {
        QString dragged, target;
        Qt::KeyboardModifiers keys;
        Qt::DropAction action;
    } cases[] = {
        {path("a"), "", {}, Qt::IgnoreAction},        {path("a"), "a", {}, Qt::IgnoreAction},
        {path(), "a", {}, Qt::IgnoreAction},          {path("a"), "a10", Qt::AltModifier, Qt::CopyAction},
        {"/proc/version", "a10", {}, Qt::CopyAction}, {path("a"), "a2", {}, Qt::MoveAction},
    };
    QMimeData data;
    const Qt::DropActions offered = Qt::CopyAction | Qt::MoveAction;
    for (const auto& [dragged, target, keys, action] : cases) {
        data.setUrls({QUrl::fromLocalFile(dragged)});
        QDragEnterEvent enter(place(target), offered, &data, Qt::LeftButton, keys);
        QDragMoveEvent move(place(target), offered, &data, Qt::LeftButton, keys);
        // Starts from "copy", so that a result of "move" must have been set by the view.
        move.setDropAction(Qt::CopyAction);
        QApplication::sendEvent(tree.viewport(), &enter);
        QApplication::sendEvent(tree.viewport(), &move);
        EXPECT_EQ(move.isAccepted() ? move.dropAction() : Qt::IgnoreAction, action) << target.toStdString();
    }
    // The last case left the pointer over a2, which opens after a while.
    EXPECT_TRUE(QTest::qWaitFor([this] { return tree.isExpanded(at("a2")); }, 60000));

    // Nothing was moved, so the source must not be told so.
    QDropEvent drop(place("a2"), Qt::MoveAction, &data, Qt::LeftButton, {});
    QApplication::sendEvent(tree.viewport(), &drop);
    EXPECT_FALSE(drop.isAccepted());
}

TEST(FolderItem, KnowsItsPath)
{
    QTreeWidget tree;
    auto* const usr = new MyFolderViewItem(new MyFolderViewItem(&tree, "/"), "usr");
    EXPECT_EQ((new MyFolderViewItem(usr, "lib"))->getFullPathname(), "/usr/lib");
    // An item of the Home kind starts the path anew at the home folder, whatever its parents are.
    auto* const home = new MyFolderViewItem(usr, "Home", MyFolderViewItem::Home);
    EXPECT_EQ((new MyFolderViewItem(home, "Photos"))->getFullPathname(), QDir::homePath() + "/Photos");
}

TEST(TreeComboBox, StaysOpenUntilAnItemIsChosen)
{
    QStandardItemModel model;
    auto *const branch = new QStandardItem("branch"), *const leaf = new QStandardItem("leaf");
    auto* const option = new QStandardItem("option");
    option->setCheckable(true);
    branch->appendRow(leaf);
    for (QStandardItem* const item : {branch, option, new QStandardItem("more")})
        model.appendRow(item);
    MyTreeViewComboBox box;
    box.setModel(&model);
    box.installView();
    box.show();
    const QImage first = box.grab().toImage();
    box.showPopup();
    QTreeView* const popup = box.view();
    // x counts from the left edge of the item: 8 hits its check box or text, -8 the arrow in front
    // of it that expands the branch.
    const auto click = [popup](const QStandardItem* item, int x) {
        const QRect rect = popup->visualRect(item->index());
        const QPoint point(rect.x() + x, rect.center().y());
        moveMouse(popup->viewport(), point);
        QTest::mouseClick(popup->viewport(), Qt::LeftButton, {}, point);
    };

    click(option, 8);
    EXPECT_EQ(option->checkState(), Qt::Checked);
    // The branch was already current as the first row, so this click only expands it. Choosing the
    // leaf is what closes the popup and changes the picture of the box.
    click(branch, -8);
    EXPECT_TRUE(popup->isVisible() && popup->isExpanded(branch->index()));
    EXPECT_EQ(box.currentIndex(), branch->index());
    click(leaf, 8);
    EXPECT_FALSE(popup->isVisible());
    EXPECT_EQ(box.currentIndex(), leaf->index());
    EXPECT_NE(box.grab().toImage(), first);
}

}  // namespace
