// No output ever harms what was there before.
#include "app/core/files/safewrite.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <functional>

#include "app/core/bridge/savepicture.h"
#include "libtvk/api/formats.h"
#include "tests/app/support/card.h"
#include "tests/app/support/files.h"
#include "tests/support/picture.h"

namespace {

// Needs no other user when the tests do not run as root.
void becomeNobody()
{
    const uid_t nobody = 65534;
    if (!getuid() && setuid(nobody))
        _exit(99);
}

int refusedFolders;

}  // namespace

// A folder of this name stands for a full disk of a server, whose driver says of every failure that the name
// is taken.
extern "C" int mkdir(const char* path, mode_t mode)
{
    if (strstr(path, "/full/")) {
        ++refusedFolders;
        errno = EEXIST;
        return -1;
    }
    static const auto system = reinterpret_cast<int (*)(const char*, mode_t)>(dlsym(RTLD_NEXT, "mkdir"));
    return system(path, mode);
}

namespace {

class SafeWriting : public Files {};

TEST_F(SafeWriting, GivesUpSoonOnAFullServer)
{
    QDir(path("")).mkdir("full");
    EXPECT_FALSE(SafeWrite().begin(path("full/a")));
    EXPECT_LE(refusedFolders, 10);
}

TEST_F(SafeWriting, PutsOnlyCompleteOutputsIntoPlace)
{
    write("a", "old");
    {
        SafeWrite output;
        ASSERT_TRUE(output.begin(path("a")));
        write(output.path(), "half");
        ASSERT_TRUE(output.begin(path("a")));  // as after a failure
        EXPECT_EQ(read(output.path()), "(no file)");
        write(output.path(), "new");
        EXPECT_EQ(read("a"), "old");
        EXPECT_EQ(output.commit(), tvkOk);
        EXPECT_EQ(read("a"), "new");

        ASSERT_TRUE(output.begin(path("b")));
        write(output.path(), "half");
    }
    EXPECT_EQ(names(), "a");
}

TEST_F(SafeWriting, KeepsLinksAndPermissions)
{
    QDir(path("")).mkdir("photos");
    write("photos/a", "old");
    chmod(QFile::encodeName(path("photos/a")), 0640);
    ASSERT_TRUE(QFile::link("photos/a", path("link")));
    SafeWrite output;
    ASSERT_TRUE(output.begin(path("link")));
    write(output.path(), "new");
    EXPECT_EQ(output.commit(), tvkOk);
    EXPECT_EQ(read("photos/a"), "new");
    EXPECT_EQ(QFile::symLinkTarget(path("link")), path("photos/a"));
    struct stat facts;
    ASSERT_EQ(stat(QFile::encodeName(path("photos/a")), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0640u);
}

// Who may not keep a file's group gives its rights to nobody else.
TEST_F(SafeWriting, GivesTheRightsOfAGroupToNoOther)
{
    write("a", "old");
    const QByteArray file = QFile::encodeName(path("a"));
    const uid_t nobody = 65534, otherGroup = 1;
    if (chown(file, nobody, otherGroup))
        GTEST_SKIP() << "only root can give files away";
    chmod(file, 0660);
    chmod(QFile::encodeName(path("")), 0777);
    const pid_t child = fork();
    if (!child) {
        becomeNobody();
        SafeWrite output;
        output.begin(path("a"));
        write(output.path(), "new");
        _exit(output.commit());
    }
    int status;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_EQ(read("a"), "new");
    struct stat facts;
    ASSERT_EQ(stat(file, &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0600u);
}

TEST_F(SafeWriting, LeavesNamesThatOthersHaveTaken)
{
    SafeWrite output;
    ASSERT_TRUE(output.begin(path("a")));
    write(output.path(), "new");
    write("a", "theirs");
    EXPECT_EQ(output.commit(SafeWrite::Keep), outputExists);
    EXPECT_EQ(read("a"), "theirs");

    ASSERT_TRUE(output.begin(path("b")));
    write(output.path(), "new");
    write(QFileInfo(output.path()).path() + "/b.side", "with it");
    EXPECT_EQ(output.commit(SafeWrite::Keep, true), tvkOk);
    EXPECT_EQ(read("b") + read("b.side"), "newwith it");
}

TEST_F(SafeWriting, LeavesNamesThatOthersHaveTakenOnACard)
{
    const Card card;
    if (!card.isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    const QString name = card.path() + "/a.jpg";
    SafeWrite output;
    ASSERT_TRUE(output.begin(name));
    write(output.path(), "new");
    write(card.path() + "/A.JPG", "theirs");
    EXPECT_EQ(output.commit(SafeWrite::Keep), outputExists);
    EXPECT_EQ(read(name), "theirs");
    ASSERT_TRUE(output.rename(card.path() + "/b.jpg"));
    EXPECT_EQ(output.commit(SafeWrite::Keep, true), tvkOk);
    EXPECT_EQ(read(card.path() + "/b.jpg"), "new");
}

TEST_F(SafeWriting, ClearsUpAfterKilledPrograms)
{
    QDir(path("")).mkdir(".ravinex-old");
    write(".ravinex-old/a", "half");
    QDir(path("")).mkdir(".ravinex-new");
    const timespec longAgo[2] = {{1000000000, 0}, {1000000000, 0}};
    utimensat(AT_FDCWD, QFile::encodeName(path(".ravinex-old")), longAgo, 0);
    SafeWrite output;
    ASSERT_TRUE(output.begin(path("a")));
    output.discard();
    EXPECT_EQ(names(), ".ravinex-new");
}

int stopHalfWay(int done, int total, void*)
{
    return done > total / 2;
}
int dieHalfWay(int done, int total, void*)
{
    return done > total / 2 ? raise(SIGKILL) : 0;
}

struct Mishap {
    const char* name;
    std::function<void(const QByteArray& folder, TvkSaveParams& params)> arrange;
    int result;  // of the save, or -1 for a process that is gone
};

const Mishap mishaps[] = {
    {"full disk",
     [](const QByteArray&, TvkSaveParams&) {
         signal(SIGXFSZ, SIG_IGN);
         const rlimit few = {5000, 5000};
         setrlimit(RLIMIT_FSIZE, &few);
     },
     tvkWriteError},
    {"stopped", [](const QByteArray&, TvkSaveParams& params) { params.Progress = stopHalfWay; }, tvkStopped},
    {"killed", [](const QByteArray&, TvkSaveParams& params) { params.Progress = dieHalfWay; }, -1},
    {"protected file",
     [](const QByteArray& folder, TvkSaveParams&) {
         chmod(folder, 0777);
         chmod(folder + "/picture.jpg", 0444);
         becomeNobody();
     },
     tvkCannotCreate},
    {"protected folder",
     [](const QByteArray& folder, TvkSaveParams&) {
         chmod(folder + "/picture.jpg", 0666);
         chmod(folder, 0555);
         becomeNobody();
     },
     tvkCannotCreate},
};

TEST_F(SafeWriting, LeavesTheOldPictureWholeWhenTheSaveFails)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, 400, 300);
    for (const Mishap& mishap : mishaps) {
        SCOPED_TRACE(mishap.name);
        write("picture.jpg", "old");
        const pid_t child = fork();
        if (!child) {
            TvkSaveParams params;
            params.Format = int16_t(tvkFormatGetIndex("jpeg"));
            mishap.arrange(QFile::encodeName(m_folder.path()), params);
            _exit(TVK::save(path("picture.jpg"), picture, params));
        }
        int status;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        EXPECT_EQ(WIFEXITED(status) ? WEXITSTATUS(status) : -1, mishap.result);
        EXPECT_EQ(read("picture.jpg"), "old");
        EXPECT_TRUE(mishap.result < 0 || names() == "picture.jpg") << names();
        chmod(QFile::encodeName(m_folder.path()), 0700);
        m_folder.remove();
        QDir().mkpath(m_folder.path());
    }
}

}  // namespace
