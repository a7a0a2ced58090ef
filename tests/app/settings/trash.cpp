// Deleted files, which the desktop's file managers must be able to put back.
#include "app/platform/trash.h"

#include <unistd.h>

#include <QDateTime>
#include <QMap>
#include <QStorageInfo>
#include <QUrl>

#include "tests/app/support/files.h"
#include "tests/app/support/fulldisk.h"
#include "tests/app/support/secondroad.h"

namespace {

class Trash : public Files {
protected:
    void SetUp() override
    {
        qputenv("XDG_DATA_HOME", QFile::encodeName(path("data")));
        QDir().mkpath(path("pictures"));
    }
    void TearDown() override { qputenv("XDG_DATA_HOME", m_usualData); }

    // What the records of a trash would put back: each path with the file's content.
    static QMap<QString, std::string> restorable(const QString& trash)
    {
        QMap<QString, std::string> found;
        for (const QString& name : QDir(trash + "/info").entryList(QDir::Files | QDir::Hidden)) {
            const QStringList lines = QString::fromStdString(readFile(trash + "/info/" + name)).split('\n');
            EXPECT_EQ(lines.size(), 4);
            EXPECT_EQ(lines[0], "[Trash Info]");
            EXPECT_TRUE(QDateTime::fromString(lines.value(2).mid(13), "yyyy-MM-ddThh:mm:ss").isValid());
            const QString origin = QUrl::fromPercentEncoding(lines.value(1).mid(5).toLatin1());
            found[origin] += readFile(trash + "/files/" + QString(name).remove(".trashinfo"));
        }
        return found;
    }

    const QByteArray m_usualData = qgetenv("XDG_DATA_HOME");
};

TEST_F(Trash, RemembersWhereEachFileWas)
{
    const QString longName = QString(84, QChar(0x56fe));  // of 252 bytes
    QMap<QString, std::string> files;
    for (const QString& name : {QString("a b.jpg"), QString("50%25 ü;#.jpg"), QString("two\nlines"),
                                QString(".x"), longName, longName.left(82) + ".png", QString(255, 'x')}) {
        const QString file = path("pictures/" + name);
        files[file] = name.toStdString();
        writeFile(file, files[file]);
        EXPECT_TRUE(RemoveFileOrRecycle(file, true));
        EXPECT_FALSE(QFile::exists(file));
    }
    EXPECT_TRUE(restorable(path("data/Trash")) == files);
}

// Whoever may write to a folder could lead there to files that are not theirs.
TEST_F(Trash, TakesNothingThroughALinkThatCameLater)
{
    write("pictures/a", "picture");
    QFile::link(path("pictures"), path("link"));
    const QString folder = QFileInfo(path("pictures")).canonicalFilePath();
    for (const bool toTrash : {true, false}) {
        EXPECT_FALSE(RemoveFileOrRecycle(path("link/a"), toTrash));
        EXPECT_EQ(read("pictures/a"), "picture");
        EXPECT_TRUE(RemoveFileOrRecycle(folder + "/a", toTrash));
        EXPECT_EQ(read("pictures/a"), "(no file)");
        write("pictures/a", "picture");
    }
}

TEST_F(Trash, KeepsFilesOfTheSameName)
{
    QDir().mkpath(path("data/Trash/files"));
    write("data/Trash/files/a.jpg", "without a record");
    for (const char* const content : {"1", "2", "3"}) {
        write("pictures/a.jpg", content);
        EXPECT_TRUE(RemoveFileOrRecycle(path("pictures/a.jpg"), true));
    }
    EXPECT_EQ(read("data/Trash/files/a.jpg"), "without a record");
    std::string contents = restorable(path("data/Trash"))[path("pictures/a.jpg")];
    std::sort(contents.begin(), contents.end());
    EXPECT_EQ(contents, "123");
}

TEST_F(Trash, TakesALinkAndNotItsTarget)
{
    write("pictures/a.jpg", "a");
    ASSERT_TRUE(QFile::link(path("pictures/a.jpg"), path("pictures/link.jpg")));
    EXPECT_TRUE(RemoveFileOrRecycle(path("pictures/link.jpg"), true));
    EXPECT_EQ(read("pictures/a.jpg"), "a");
    EXPECT_EQ(restorable(path("data/Trash")).firstKey(), path("pictures/link.jpg"));
}

TEST_F(Trash, KeepsTheFileWhenItCannotBeRecordedOrMoved)
{
    const struct {
        const char* obstacle;  // a file where the trash needs a folder
        bool isFull;
    } cases[] = {{"data", false}, {"data/Trash/info", false}, {"data/Trash/files", false}, {"x", true}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.obstacle);
        write("pictures/a.jpg", "a");
        QDir(path("data")).removeRecursively();
        QDir().mkpath(QFileInfo(path(row.obstacle)).path());
        write(row.obstacle, "");
        {
            const std::optional<FullDisk> full = row.isFull ? std::make_optional<FullDisk>(5) : std::nullopt;
            EXPECT_FALSE(RemoveFileOrRecycle(path("pictures/a.jpg"), true));
        }
        EXPECT_EQ(read("pictures/a.jpg"), "a");
        EXPECT_TRUE(QDir(path("data/Trash/info")).isEmpty());
        QFile::remove(path(row.obstacle));
    }
}

TEST_F(Trash, KeepsTheFileWhenTheTrashIsALinkToAMissingDisk)
{
    write("pictures/a.jpg", "a");
    QDir().mkpath(path("data"));
    ASSERT_TRUE(QFile::link(path("missing/Trash"), path("data/Trash")));
    EXPECT_FALSE(RemoveFileOrRecycle(path("pictures/a.jpg"), true));
    EXPECT_EQ(read("pictures/a.jpg"), "a");
}

TEST_F(Trash, OfAnotherDiskIsOnThatDisk)
{
    const QString disk = "/dev/shm";
    if (QStorageInfo(disk).rootPath() != disk || !QFileInfo(disk).isWritable())
        GTEST_SKIP() << "needs a second disk";
    const QTemporaryDir folder(disk + "/a b-XXXXXX");
    const QString file = folder.filePath("c%.jpg");
    writeFile(file, "c");
    EXPECT_TRUE(RemoveFileOrRecycle(file, true));

    const QString trash = disk + "/.Trash-" + QString::number(getuid());
    EXPECT_EQ(restorable(trash)[file.mid(disk.size() + 1)], "c");
    for (const QString& name : QDir(trash + "/files").entryList({"c%*"}, QDir::Files)) {
        QFile::remove(trash + "/files/" + name);
        QFile::remove(trash + "/info/" + name + ".trashinfo");
    }
    for (const char* const emptied : {"/files", "/info", ""})
        QDir().rmdir(trash + emptied);
}

TEST_F(Trash, OfAnotherUserGetsNothing)
{
    const SecondRoad disk(path("disk"), path("mount"));
    if (!disk.isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    const QString trash = path("disk/.Trash-") + QString::number(getuid());
    const uid_t somebodyElse = 1;
    QDir().mkpath(trash);
    if (chown(QFile::encodeName(trash), somebodyElse, somebodyElse))
        GTEST_SKIP() << "only root can give folders away";
    write("mount/a.jpg", "a");
    EXPECT_FALSE(RemoveFileOrRecycle(path("mount/a.jpg"), true));
    EXPECT_EQ(read("disk/a.jpg"), "a");
    EXPECT_TRUE(QDir(trash).isEmpty());
}

}  // namespace
