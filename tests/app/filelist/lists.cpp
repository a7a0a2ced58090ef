// Files come into a list, move in it and go from it.
#include <QAbstractItemModelTester>

#include "app/filelist/model/itemselectionmodel.h"
#include "tests/app/filelist/files.h"

namespace {

class Lists : public Files {
protected:
    // Unsorted rows stay in the order of adding, which makes every move and removal visible.
    Lists() { m_settings.sort = ItemViewSettings::Unsorted; }

    QList<QModelIndex> rows(const ItemModel& model, std::initializer_list<int> rows) const
    {
        QList<QModelIndex> indexes;
        for (const int row : rows)
            indexes.append(model.index(row, 0));
        return indexes;
    }
};

TEST_F(Lists, AddFilesAndFolderTrees)
{
    writeAll("one.png tree/b.jpg tree/A.jpg tree/a/z.jpg tree/.hidden.jpg tree/.git/c.jpg");
    // The link leads back to its own parent, so a walk that followed it would not end.
    ASSERT_TRUE(QFile::link(path("tree"), path("tree/a/loop")));
    ItemModel model(nullptr, &m_settings);
    add(model, "one.png missing.png tree one.png");
    // A path that is named twice gives two rows, while missing and hidden files give none. In a
    // tree, subfolders come before files, and names are ordered without regard to case.
    EXPECT_EQ(names(model), "one.png tree/a/z.jpg tree/A.jpg tree/b.jpg one.png");
}

TEST_F(Lists, AddThePicturesBelowAFolder)
{
    writeAll("tree/b.jpg tree/A.png tree/c.txt tree/a/z.jpg");
    ItemModel model(nullptr, &m_settings);
    model.addPictures({path("tree")});
    model.finishAdding();
    // The text is left out although the filter lets every file pass. Here a folder's own pictures
    // come before those of its subfolders.
    EXPECT_EQ(names(model), "tree/A.png tree/b.jpg tree/a/z.jpg");
}

TEST_F(Lists, TakeEveryPathOfARestoredList)
{
    writeAll("b.jpg a/c.jpg");
    m_settings.sort = ItemViewSettings::Name;
    ItemModel model(nullptr, &m_settings);
    // Unlike addFileList(), this keeps paths that don't exist, and needs no finishAdding().
    model.setFileList({path("missing.jpg"), path("b.jpg"), path("c"), path("a")}, {});
    EXPECT_EQ(names(model), "a b.jpg c missing.jpg");
    // Row 2 is c. Its tag must still be there after the loader has moved it among the folders, so
    // the entry itself has to survive.
    model.itemAt(2)->setTagged(true);
    QDir(path()).mkdir("c");
    load(model);  // finds out which of them are folders
    EXPECT_EQ(names(model), "a c b.jpg missing.jpg");
    EXPECT_TRUE(model.itemAt(1)->isTagged());
    EXPECT_FALSE(model.itemAt(3)->fileDate().isValid());
}

// Views rely on them: one that can't tell rows from their children never finishes to expand them.
TEST_F(Lists, KeepTheRulesOfModels)
{
    writeAll("a b c d");
    ItemModel model(nullptr, &m_settings);
    const QAbstractItemModelTester tester(&model);  // ends the program at the first fault
    add(model, "a b c d");
    EXPECT_EQ(model.rowCount(model.index(0, 0)), 0);
    model.sort(ItemViewSettings::Name, Qt::DescendingOrder);
    // Descending order gives d c b a. Moving d and b to the end, which the invalid index stands
    // for, gives c a d b. The filter then hides c, so rows 0 and 2 are a and b, and d and c
    // remain.
    model.move(rows(model, {0, 2}), {});
    model.setFilter(QString("[^c]$"));
    model.removeIndexes(rows(model, {0, 2}));
    model.setFilter(QString());
    EXPECT_EQ(model.rowCount(), 2);
    model.clear();
}

TEST_F(Lists, KeepTheOrderThatTheUserMade)
{
    writeAll("a b c d e f");
    ItemModel model(nullptr, &m_settings);
    add(model, "a b c d e f");
    ItemSelectionModel selection(&model);
    selection.setCurrentIndex(1);
    // The rows go before the target, f, and keep their order in the list, not that of the call: b,
    // then d.
    model.move(rows(model, {3, 1}), model.index(5, 0));
    EXPECT_EQ(names(model), "a c e b d f");
    // The current row follows its file, which is b, and not the number 1.
    EXPECT_EQ(selection.currentFilename(), path("b"));
    model.move(rows(model, {4, 5}), model.index(0, 0));
    EXPECT_EQ(names(model), "d f a c e b");
    // The target is itself among the moved rows, so nothing changes.
    model.move(rows(model, {1, 2}), model.index(2, 0));
    EXPECT_EQ(names(model), "d f a c e b");
    model.move(rows(model, {0}), {});
    model.setFilter(QString("[^c]$"));
    write("0");
    add(model, "0");
    // c comes back between a and e, and the file that was added under the filter is at the end.
    model.setFilter(QString());
    EXPECT_EQ(names(model), "f a c e b d 0");

    // What the filter hides keeps the place that it had.
    model.sort(ItemViewSettings::Name);
    model.setFilter(QString("[ace]"));
    // Visible are a, c and e. Moving e before a puts it between 0 and a in the full list.
    model.move(rows(model, {2}), model.index(0, 0));
    model.setFilter(QString());
    EXPECT_EQ(names(model), "0 e a b c d f");
}

TEST_F(Lists, AreInOrderAsSoonAsTheFilesAreThere)
{
    write("tree/a", "long");
    write("tree/b", "");
    ItemModel model(nullptr, &m_settings);
    model.sort(ItemViewSettings::Size);
    add(model, "tree");
    EXPECT_EQ(names(model), "tree/b tree/a");
    // The order of adding is kept through a sort and comes back.
    model.sort(ItemViewSettings::Unsorted);
    EXPECT_EQ(names(model), "tree/a tree/b");
    model.sort(ItemViewSettings::Number, Qt::DescendingOrder);
    EXPECT_EQ(names(model), "tree/b tree/a");
}

TEST_F(Lists, KeepTheirFilesWhenTheCurrentFolderChanges)
{
    writeAll("a b");
    const QString before = QDir::currentPath();
    QDir::setCurrent(path());
    ItemModel model(nullptr, &m_settings);
    model.addFileList({"a", ""});
    // Set back before the adding is finished: the relative name must have been resolved at the
    // call. The empty name must add nothing, rather than the folder itself.
    QDir::setCurrent(before);
    model.finishAdding();
    // The canonical path is compared, since the temporary folder may be reached through a link.
    EXPECT_EQ(model.shownFiles(), QStringList(QFileInfo(path("a")).canonicalFilePath()));
}

TEST_F(Lists, RemoveRowsAndNeverFiles)
{
    QString all;
    for (int i = 0; i < 300; ++i)
        all += QString(i ? " %1" : "%1").arg(i);
    writeAll(all);
    ItemModel model(nullptr, &m_settings);
    add(model, all);
    QStringList removed;
    QObject::connect(&model, &ItemModel::itemRemoved, [&](const QString& path) { removed += path; });
    EXPECT_TRUE(model.removeIndexes(rows(model, {2, 5, 1})));
    // Rows are removed from the last to the first, so that the numbers still to come stay valid.
    EXPECT_EQ(removed, QStringList({path("5"), path("2"), path("1")}));
    EXPECT_FALSE(model.removeIndexes({}));

    QList<QModelIndex> everySecond;
    // The rows now start with 0 3 4 6 7 8 9 10. Of 297 rows, the 149 even ones go, which leaves
    // 148, starting with 3 6 8 10.
    for (int row = 0; row < model.count(); row += 2)
        everySecond.append(model.index(row, 0));
    model.removeIndexes(everySecond);
    EXPECT_EQ(names(model).substr(0, 9), "3 6 8 10 ");
    EXPECT_EQ(model.allFiles().size(), 148);
    EXPECT_EQ(model.index(model.itemAt(2)).row(), 2);
    EXPECT_TRUE(QFile::exists(path("5")));
}

TEST_F(Lists, RenameFilesOnTheDisk)
{
    const struct {
        QList<QPair<int, QString>> names;
        bool isDone;
        std::string files;
    } cases[] = {
        {{{0, "b"}, {1, "a"}}, true, "b a c"},      // they swap
        {{{0, "c"}, {1, "a"}}, false, "a b c"},     // taken by another file
        {{{0, "x"}, {1, "y/z"}}, false, "a b c"},   // no name
        {{{2, ".."}}, false, "a b c"},              // nor is this
        {{{2, "x?"}}, false, "a b c"},              // nor this
        {{{0, " x \n"}, {7, "y"}}, true, "x b c"},  // without its blanks; there is no such row
    };
    for (const auto& example : cases) {
        // Each file holds its own first name, so its content tells later which file a row really
        // leads to.
        for (const char* const name : {"a", "b", "c"})
            write(name, name);
        ItemModel model(nullptr, &m_settings);
        add(model, "a b c");
        // The names are taken together or not at all: in the third case, a keeps its name although
        // x is free.
        EXPECT_EQ(model.rename(example.names), example.isDone);
        EXPECT_EQ(names(model), example.files);
        for (int row = 0; row < 3; ++row) {
            QFile file(model.itemAt(row)->fullFilename());
            ASSERT_TRUE(file.open(QIODevice::ReadOnly)) << example.files;
            // Row 0 must still lead to the content a, whatever the file is called now.
            EXPECT_EQ(file.readAll(), QByteArray(1, char('a' + row)));
        }
        // No file may be lost, and no intermediate name of the swap may be left over.
        EXPECT_EQ(QDir(path()).entryList(QDir::Files).size(), 3);
        for (const QString& name : QDir(path()).entryList(QDir::Files))
            QFile::remove(path(name));
    }
}

TEST_F(Lists, FollowAFileThatAnotherListRenames)
{
    writeAll("a b");
    ItemModel model(nullptr, &m_settings), other(nullptr, &m_settings);
    add(model, "a b");
    add(other, "b a");
    // b exists, and a rename must not overwrite it.
    EXPECT_FALSE(model.rename(0, "b"));
    EXPECT_FALSE(model.setData(model.index(0, ItemViewSettings::Rating), "3"));
    EXPECT_TRUE(model.setData(model.index(0, ItemViewSettings::Name), "z"));
    EXPECT_EQ(names(model), "z b");
    // The other list follows at once, and its row stays where it was.
    EXPECT_EQ(names(other), "b z");
}

}  // namespace
