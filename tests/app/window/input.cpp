// The window's input page, its file arguments and its keyboard.
#include "app/main/filearguments.h"
#include "tests/app/support/widgets.h"
#include "tests/app/window/window.h"

namespace {

TEST_F(Window, OpensItsArguments)
{
    // The rows share one window, so their order counts: "bare" from the second row stays until a
    // usable -output replaces it, and "a=b" is not one. Options of the program's start vanish
    // together with their values, so list.txt after -ini is not opened, and empty or missing names
    // are skipped. In the fourth row the files come in the order a, b, c, although the folders
    // were given the other way round.
    const struct {
        QStringList arguments;
        const char* files;
        const char* output;
    } cases[] = {
        {{"-ini", "list.txt", "a.png", "", "missing.png", "-EN", "sub/b.png"}, "a.png sub/b.png", ""},
        {{"sub", "-output=bare"}, "sub/b.png", "bare"},
        {{"sub", "more"}, "sub/b.png more/c.png", "bare"},
        {{"a.png", "more", "sub"}, "a.png sub/b.png more/c.png", "bare"},
        {{"@list.txt", "-output=a=b"}, "a.png sub/b.png", "bare"},
        {{"-output=new/out\"", "a.png"}, "a.png", "<folder>/new/out"},
        {{"-output=.", "sub/b.png"}, "sub/b.png", "<folder>"},
    };
    folder.add("a.png=3");
    folder.add("sub/b.png=5");
    folder.add("more/c.png=7");
    QFile listFile(folder.path("list.txt"));
    ASSERT_TRUE(listFile.open(QIODevice::WriteOnly));
    // Mixes what a list may contain: a quoted relative name, a Windows line end, an empty line and
    // a full path without a line end.
    listFile.write("\"a.png\"\r\n\n" + QFile::encodeName(folder.path("sub/b.png")));
    listFile.close();
    // Puts a file that is no picture into the folder; the rows that open sub must not list it.
    listFile.copy(folder.path("sub/notes.txt"));

    const QString current = QDir::currentPath();
    // The arguments are relative names and are looked up from the current folder. It belongs to
    // the whole process, so it is set back at the end.
    QDir::setCurrent(folder.path());
    for (const auto& row : cases) {
        ui->wFilelist->clear();
        window->argMessage(withoutStartOptions(row.arguments));
        // Files are added over time, so a list that is no longer empty may still be growing.
        EXPECT_TRUE(comesTrue([this] { return list()->count() && !list()->isAdding(); }));
        EXPECT_EQ(listed(), row.files);
        EXPECT_EQ(ui->wDstFolder->folder().replace(folder.path(), "<folder>").toStdString(), row.output);
    }
    QDir::setCurrent(current);
}

TEST_F(Window, RemovesFilesByFilterAndKey)
{
    drop("cat1.png=3 cat2.png=3 dog1.png=3 dog2.png=3");
    type(ui->filter, "1");
    // This button removes what matches the filter, here both names with a 1. The other one,
    // pbUnfilter, removes what does not match, so "dog" leaves only dog2.png.
    click(ui->pbFilter);
    EXPECT_EQ(listed(), "cat2.png dog2.png");
    type(ui->filter, "dog");
    click(ui->pbUnfilter);
    EXPECT_EQ(listed(), "dog2.png");

    ui->wFilelist->selectAll();
    // The focus is on a button outside the list, so the Delete key must work without the list
    // having it. Only the entries go; the four files remain on disk.
    ui->pbHotFolders->setFocus();
    QTest::keyClick(ui->pbHotFolders, Qt::Key_Delete);
    EXPECT_EQ(listed(), "");
    EXPECT_EQ(folder.contents().size(), 4);
}

TEST_F(Window, IsWorkedByKeyboardAndScreenReader)
{
    drop("a.png=3");
    convert();
    ui->rbDstFolder->setChecked(true);
    for (int page = 0; page < ui->tabWidget->count(); ++page) {
        ui->tabWidget->setCurrentIndex(page);
        QSet<QWidget*> reached;
        // Walks round the page with Tab and gathers where the focus stops. A hundred steps must be
        // enough to reach every stop; a page with more would report buttons as unreachable.
        for (int i = 0; i < 100; ++i) {
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            reached += QApplication::focusWidget();
        }
        // Whatever takes the focus needs a name that a screen reader can speak. The tab bar is
        // excepted.
        for (QWidget* const widget : reached)
            EXPECT_TRUE(qobject_cast<QTabBar*>(widget) || !nameOf(widget).isEmpty())
                << widget->metaObject()->className() << ' ' << widget->objectName().toStdString();
        for (QAbstractButton* const button : window->findChildren<QAbstractButton*>()) {
            // Of a group of exclusive buttons Tab reaches just one, and the arrow keys lead to the
            // others, so these are not asked for.
            if (button->isVisible() && button->isEnabled() && !button->autoExclusive()) {
                EXPECT_TRUE(reached.contains(button)) << button->objectName().toStdString();
            }
        }
    }

    open(DlgConvert::InputPage);
    // Return and Escape in the filter field must stay there: the first must not start a run, nor
    // the second close the window.
    QTest::keyClick(ui->filter, Qt::Key_Return);
    QTest::keyClick(ui->filter, Qt::Key_Escape);
    EXPECT_TRUE(window->isVisible() && !window->isRunning());
    ASSERT_TRUE(comesTrue([this] { return ui->pbClose->isEnabled(); }));  // a moment after the run
    click(ui->pbClose);
    EXPECT_FALSE(window->isVisible());
}

}  // namespace
