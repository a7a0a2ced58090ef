// Services of the desktop around files, and the list of translations.
#include <fcntl.h>
#include <sys/stat.h>

#include <QCoreApplication>
#include <QDir>

#include "app/panels/widgets/languagecombobox.h"
#include "app/platform/fileattribute.h"
#include "app/platform/trash.h"
#include "tests/app/support/files.h"

TEST_F(Files, FileTimesAndProtectionComeBack)
{
    write("a", "source");
    // The first entry is the access time, the second the modification time; full nanoseconds show
    // whether anything is rounded on the way.
    const timespec times[2] = {{1000000000, 123456789}, {1100000000, 987654321}};
    const QByteArray name = QFile::encodeName(path("a"));
    utimensat(AT_FDCWD, name, times, 0);
    chmod(name, 0440);
    // Has to take in times and mode now, as the file it describes is removed before they are
    // applied.
    const MyFileAttribute source(path("a"), true);

    QFile::remove(path("a"));
    write("a", "written anew");
    source.applyChanges(MyFileAttribute::Attributes | MyFileAttribute::Times);
    write("copy", "copy");
    source.copyTo(path("copy"), MyFileAttribute::AllTimes);
    for (const char* const file : {"a", "copy"}) {
        struct stat status;
        ASSERT_EQ(stat(QFile::encodeName(path(file)), &status), 0);
        EXPECT_EQ(status.st_mtim.tv_sec, times[1].tv_sec);
        EXPECT_EQ(status.st_mtim.tv_nsec, times[1].tv_nsec);
        // Both files get the times, but only "a" was given the attributes: 0440 must be there for
        // "a" and must not be for "copy".
        EXPECT_EQ((status.st_mode & 0777) == 0440, !strcmp(file, "a"));
    }

    const MyFileAttribute missing(path("missing"));
    EXPECT_FALSE(missing.isOk());
    missing.copyTo(path("copy"), 7);
}

// The first file goes to the trash of a user who has never had one.
TEST_F(Files, DeletedFilesCanBeTakenOutOfTheTrash)
{
    const QString folder = QDir::home().filePath("pictures"), current = QDir::currentPath();
    QDir().mkpath(folder);
    // The relative names below depend on the current folder, which is put back at the end for the
    // tests that follow.
    QDir::setCurrent(folder);
    for (const char* const name : {"a", "b"}) {
        QFile file(name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.close();
        EXPECT_TRUE(RemoveFileOrRecycle(QFileInfo(name).absoluteFilePath(), true));
        EXPECT_FALSE(QFile::exists(name));
        EXPECT_TRUE(QFile::exists(QDir::home().filePath(QString(".local/share/Trash/files/") + name)));
    }
    // The file is already in the trash, so both ways must report failure.
    EXPECT_FALSE(RemoveFileOrRecycle("a", true));
    EXPECT_FALSE(RemoveFileOrRecycle("a", false));
    EXPECT_TRUE(QDir(folder).isEmpty());
    QDir::setCurrent(current);
}

TEST(Languages, AreThoseOfTheTranslationsFound)
{
    const QString folder = QCoreApplication::applicationDirPath() + "/language";
    ASSERT_TRUE(QDir().mkpath(folder));
    // Empty files will do, since the list goes by their names.
    for (const char* const name : {"/pexolt_de.qm", "/pexolt_xx.qm"})
        QFile(folder + name).open(QIODevice::WriteOnly);

    LanguageComboBox box;
    box.init("de");
    EXPECT_EQ(box.currentLanguage(), "de");
    EXPECT_EQ(box.currentText(), "[de] German");
    // Filling the box again replaces its entries: four remain, with English there without a file
    // of its own and "xx" shown bare for want of a known name.
    box.init("");
    QStringList texts;
    for (int i = 0; i < box.count(); ++i)
        texts.append(box.itemText(i));
    EXPECT_EQ(texts.join('|'), "<Autodetect>|[en] English|[de] German|xx");
    EXPECT_EQ(box.currentLanguage(), "");
    QDir(folder).removeRecursively();
}
