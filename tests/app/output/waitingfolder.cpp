// What becomes of outputs that were never delivered.
#include "app/output/waitingfolder.h"

#include <sys/wait.h>
#include <unistd.h>
#include <utime.h>

#include "tests/app/support/picturefolder.h"

namespace {

// TMPDIR points at a folder of the test's own, so the sweep meets only the three folders made
// here. The first sweep finds them too fresh to touch; once their times lie two hours back, only
// the one whose process is gone may vanish.
TEST(WaitingFolder, IsRemovedOnlyWhenItsProgramWasKilled)
{
    const PictureFolder place;
    const QByteArray usual = qgetenv("TMPDIR");
    qputenv("TMPDIR", QFile::encodeName(place.path()));
    const WaitingFolder used("Pexolt_used_");
    WaitingFolder("Pexolt_kept_").keep();
    const pid_t killed = fork();
    if (!killed) {
        // Never deleted, and _exit() skips destructors, so the folder stays behind as after a
        // kill.
        new WaitingFolder("Pexolt_killed_");
        _exit(0);
    }
    waitpid(killed, nullptr, 0);

    const auto left = [&place] {
        // Cuts the underscore and the six random characters, so that Pexolt_kept_a1B2c3 reads
        // Pexolt_kept.
        return QDir(place.path())
            .entryList(QDir::Dirs | QDir::NoDotAndDotDot)
            .replaceInStrings(QRegExp("_.{6}$"), {});
    };
    WaitingFolder::removeAbandoned();  // others may use it, where locks are not shared
    EXPECT_EQ(left(), QStringList({"Pexolt_kept", "Pexolt_killed", "Pexolt_used"}));
    QDirIterator folder(place.path(), QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot,
                        QDirIterator::Subdirectories);
    const time_t old = time(nullptr) - 2 * 3600;
    const utimbuf times = {old, old};
    while (folder.hasNext())
        utime(QFile::encodeName(folder.next()), &times);
    WaitingFolder::removeAbandoned();
    EXPECT_EQ(left(), QStringList({"Pexolt_kept", "Pexolt_used"}));
    // Null means the variable was not set at all.
    usual.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
}

}  // namespace
