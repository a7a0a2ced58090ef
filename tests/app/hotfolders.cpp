// Hot folders, with real folders and the system's notices.
#include "app/main/hotfolders/hotfolders.h"

#include <dirent.h>
#include <dlfcn.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QtTest>
#include <atomic>
#include <filesystem>

#include "tests/app/support/card.h"
#include "tests/app/support/files.h"
#include "tests/app/support/program.h"
#include "tests/app/support/secondroad.h"

namespace {

// Tests the watching of hot folders on a real folder tree, with two system calls replaced for the
// whole program to imitate difficult drives. Most tests put files into place, start the watcher
// through watch(), and read what it hands over with takeAll(), which uses a marker file instead of
// a fixed delay. Others drive a HotFolderSnapshot directly, scanning and then taking, so that they
// decide what happens between two looks. The variables here are atomic because watcher threads
// reach them through opendir() while the test's thread reads or sets them.
std::atomic<bool> driveFails;
// Tell a test that a watcher has really run into the trouble. They are never reset, so each serves
// a single test.
std::atomic<int> failedListings, hungListings;

}  // namespace

// A folder on a mounted disk tells another date at every look, as some do when they are back.
extern "C" int statx(int folder, const char* path, int flags, unsigned mask, struct statx* facts)
{
    // RTLD_NEXT finds the definition after this one, that of the C library. Calling statx() by
    // name would end up here again.
    static const auto system =
        reinterpret_cast<int (*)(int, const char*, int, unsigned, struct statx*)>(dlsym(RTLD_NEXT, "statx"));
    const int failure = system(folder, path, flags, mask, facts);
    // Steps in only where the caller asked for the creation date and the file system has none.
    // Real dates pass unchanged.
    if (!failure && (mask & STATX_BTIME) && !(facts->stx_mask & STATX_BTIME)) {
        static std::atomic<int> looks;
        facts->stx_mask |= STATX_BTIME;
        // One counter for all files: the first look gets second 1, the next one second 2, so two
        // looks never agree, even at the same file.
        facts->stx_btime = {++looks, 0, {}};
    }
    return failure;
}

// Folders of these names stand for network drives.
extern "C" DIR* opendir(const char* path)
{
    std::error_code failure;
    // A path that can't be resolved gives an empty name and so matches neither drive below. The
    // added slash lets the folder itself match too: ".../hung" becomes ".../hung/".
    const std::string place = std::filesystem::canonical(path, failure).native() + '/';
    // On Linux only the main thread has the process id as its thread id. The test itself can
    // therefore list the hung folder without stopping.
    const bool isWatcher = gettid() != getpid();
    if (isWatcher && place.find("/hung/") != std::string::npos) {
        // Counted before the thread stops, or the test could never learn of it.
        ++hungListings;
        // pause() returns after a handled signal, so it takes the loop to hang for good.
        while (true)
            pause();
    }
    if (driveFails && place.find("/flaky/") != std::string::npos) {
        ++failedListings;
        // EIO says that the folder couldn't be read, which the watcher must tell apart from a
        // folder that is empty or gone.
        errno = EIO;
        return nullptr;
    }
    static const auto system = reinterpret_cast<DIR* (*)(const char*)>(dlsym(RTLD_NEXT, "opendir"));
    return system(path);
}

namespace {

// Milliseconds, and an upper limit only: the waits end as soon as their signal or condition comes,
// so a passing test hardly feels it.
const int patience = 60000;

// Gives each test a folder of its own and a watcher with short waits. Names are relative to that
// folder, and path() makes them absolute.
class Watching : public Files {
protected:
    // Puts files into place, complete from the first moment, and makes the folders they need. A
    // name that ends in a slash makes just the folder.
    void put(const QStringList& files)
    {
        for (const QString& file : files) {
            QDir().mkpath(QFileInfo(path(file)).path());
            if (file.endsWith('/'))
                continue;
            const QString coming = QFileInfo(file).path() + "/.coming";
            write(coming, "picture");  // in one step, so that no file rests later than the next
            // The hidden file lies in the same folder, so the rename is a single step within one
            // file system. It also replaces an existing file, which tests use to write a known
            // name anew.
            rename(QFile::encodeName(path(coming)), QFile::encodeName(path(file)));
        }
    }

    // Saves the settings and starts the watcher with them; a second call in the same test switches
    // it to other folders. Files that are already there when this returns count as old. The last
    // parameter is the number of folders that will never report, because their listing hangs.
    void watch(QVector<HotFolder> folders, const QStringList& extensions = {}, int hung = 0)
    {
        for (HotFolder& folder : folders)
            folder.path = path(folder.path);
        HotFolderSettings{folders, extensions}.save();
        // The spy must exist before start(), or it could miss the first reports. Each folder
        // reports once, even a missing one or one listed twice.
        QSignalSpy watching(m_hot.get(), &HotFolders::watching);
        m_hot->start();
        ASSERT_TRUE(QTest::qWaitFor([&] { return watching.size() == folders.size() - hung; }, patience));
    }

    // All that is handed over up to a file that comes last, and so shows that no more will.
    QString takeAll(const QString& folder = "hot")
    {
        // A new name each time, "last1.jpg", then "last2.jpg", because a known name wouldn't be
        // handed over again.
        const QString last = folder + QString("/last%1.jpg").arg(++m_turn);
        put({last});
        QStringList files;
        // Goes on with signals that have already come, and waits only when there are none. If the
        // marker never comes, the wait runs out and the check below fails.
        while (!files.contains(last) && (!m_needed.isEmpty() || m_needed.wait(patience))) {
            // Cleared before taking, so that a signal for a later file isn't lost.
            m_needed.clear();
            for (const QString& file : m_hot->takeNewFiles())
                files += file.mid(m_folder.path().size() + 1);
        }
        EXPECT_TRUE(files.removeOne(last));
        // Files may come in several batches, so their order says nothing here.
        files.sort();
        return files.join(' ');
    }

    // Waits for a signal sent after this call; earlier ones don't count. That also works for files
    // noticed before, since the watcher asks again while any are held back.
    void awaitPending()
    {
        m_needed.clear();
        ASSERT_TRUE(m_needed.wait(patience));
    }

    std::unique_ptr<HotFolders> m_hot = std::make_unique<HotFolders>(nullptr, HotFolderWaits{10, 20, 10, 20});
    // Bound to the watcher that the fixture creates, so it must be declared after it. A test that
    // replaces or resets m_hot can't use takeAll() or awaitPending() afterwards.
    QSignalSpy m_needed{m_hot.get(), &HotFolders::processNeeded};
    int m_turn = 0;
};

// Newness goes by name: old.jpg is written again and stays old, while the renamed file is new
// under its other name. The hidden file is ignored, and one without extension is taken because no
// extensions are listed.
TEST_F(Watching, TellsNewFilesByTheirNames)
{
    put({"hot/old.jpg", "hot/renamed.jpg", "hot/deleted.jpg"});
    watch({{"hot", false}});
    put({"hot/new.jpg", "hot/old.jpg", "hot/.hidden.jpg", "hot/plain"});
    QFile::rename(path("hot/renamed.jpg"), path("hot/other.jpg"));
    QFile::remove(path("hot/deleted.jpg"));
    EXPECT_EQ(takeAll(), "hot/new.jpg hot/other.jpg hot/plain");
    // The deletion has been noticed by now, so the same name counts as new.
    put({"hot/deleted.jpg"});
    EXPECT_EQ(takeAll(), "hot/deleted.jpg");
}

TEST_F(Watching, HandsOverWhatComesTogetherInTheOrderOfNames)
{
    const QStringList names = {"a.jpg", "b.jpg", "c.jpg", "d.jpg", "e.jpg", "f.jpg"};
    put({"hot/"});
    watch({{"hot", true}});
    for (const QString& name : names)
        put({"card/" + name});
    // Moving the whole folder makes all six files appear in one step. They are taken directly, as
    // takeAll() would sort them and hide a wrong order.
    QFile::rename(path("card"), path("hot/card"));
    awaitPending();
    EXPECT_EQ(m_hot->takeNewFiles().join(' ').remove(path("hot/card/")), names.join(' '));
}

TEST_F(Watching, TakesOnlyTheListedExtensions)
{
    put({"hot/"});
    // Case is ignored in the file's name but not in the list: a.JPG fits "jpg", whereas the entry
    // "TIF" matches nothing, not even d.TIF. Only the last extension counts, and a file just
    // called "png" has none.
    watch({{"hot/", false}}, {"jpg", "png", "TIF"});
    put({"hot/a.JPG", "hot/b.jpeg", "hot/c.x.png", "hot/d.TIF", "hot/png"});
    EXPECT_EQ(takeAll(), "hot/a.JPG hot/c.x.png");
}

TEST_F(Watching, LooksIntoSubfoldersOnlyWhenRecursive)
{
    put({"hot/sub/old.jpg"});
    watch({{"hot", false}});
    put({"hot/sub/a.jpg", "hot/made/b.jpg"});
    EXPECT_EQ(takeAll(), "");

    watch({{"hot", true}});
    // Recursive means one level down: the new folder "later" is included, "sub/deep" isn't, nor is
    // the hidden folder.
    put({"hot/sub/c.jpg", "hot/sub/deep/d.jpg", "hot/later/e.jpg", "hot/.private/f.jpg"});
    EXPECT_EQ(takeAll(), "hot/later/e.jpg hot/sub/c.jpg");
    put({"hot/later/g.jpg", "private/h.jpg"});
    // Links to folders aren't followed, neither for what is already behind them nor for what comes
    // later.
    QFile::link(path("private"), path("hot/linked"));
    EXPECT_EQ(takeAll(), "hot/later/g.jpg");
    put({"private/i.jpg"});
    EXPECT_EQ(takeAll(), "");

    QDir(path("hot/later")).removeRecursively();
    put({"hot/later/"});
    EXPECT_EQ(takeAll(), "");
    // The marker goes into the folder that was made again, which shows that it is watched once
    // more.
    EXPECT_EQ(takeAll("hot/later"), "");
}

TEST_F(Watching, ReportsAFolderOnceUnderAllItsNames)
{
    put({"hot/sub/"});
    QFile::link(path("hot"), path("hot/loop"));
    // Four entries for two real folders, one missing folder, and a link that leads back into
    // itself.
    watch({{"hot", true}, {"hot/sub", false}, {"hot", false}, {"missing", true}});
    put({"hot/a.jpg", "hot/sub/b.jpg"});
    const QString first = takeAll();
    // Either folder may report first, so each gets its own marker. A file reported twice would
    // appear twice in the joined text.
    EXPECT_EQ((first + ' ' + takeAll("hot/sub")).simplified(), "hot/a.jpg hot/sub/b.jpg");
}

TEST_F(Watching, NeverHandsOverTheProgramsOutputs)
{
    put({"hot/", "elsewhere/"});
    QFile::link(path("hot"), path("link"));
    watch({{"hot", true}});
    // Some outputs are pending already when their run ends, others have not been noticed.
    put({"hot/early.jpg", "hot/input.jpg"});
    awaitPending();
    put({"hot/late.jpg", "hot/out/inner.jpg", "elsewhere/input.jpg"});
    // The outputs are named through a link, with a double slash and with "..", and must be
    // recognized all the same. The last one shares only its name with hot/input.jpg, which must
    // still come.
    m_hot->markKnown({path("link/early.jpg"), path("hot//late.jpg"), path("elsewhere/../link/out/inner.jpg"),
                      path("elsewhere/input.jpg")});
    const QString atOnce = m_hot->takeNewFiles().join(' ').remove(path("") + '/');
    // The input may come in either take. Joining both shows that it comes exactly once.
    EXPECT_EQ(atOnce + takeAll(), "hot/input.jpg");
}

// A disk that ignores case may list them otherwise than they were written.
TEST_F(Watching, KnowsOutputsInAnySpelling)
{
    const Card card;
    if (!card.isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    FolderNotices notices;
    FolderClaims claims;
    // Made before the files, so that both count as new.
    HotFolderSnapshot snapshot({card.path(), false}, {}, notices, claims);
    for (const char* const name : {"/OUTPUT.JPG", "/input.jpg"}) {
        QFile file(card.path() + name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("picture") > 0);
    }
    snapshot.scan({FolderNotices::allFolders});
    // Marked after the scan has found it, and in a spelling that is neither the written one nor
    // plain upper case.
    snapshot.markKnown({card.path() + "/Output.jpg"});
    EXPECT_EQ(snapshot.takeResting().join(' '), card.path() + "/input.jpg");
}

TEST_F(Watching, KnowsOutputsThatCameByAnotherRoad)
{
    const SecondRoad second(path("hot"), path("mount"));
    if (!second.isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    watch({{"hot", false}});
    // The same folder is reached by two paths: written below "mount", the file turns up in "hot",
    // and marking it under the first path must cover the second.
    write("mount/output.jpg", "picture");
    awaitPending();
    m_hot->markKnown({path("mount/output.jpg")});
    EXPECT_EQ(takeAll(), "");
}

TEST_F(Watching, ForgetsBrokenFilesWhoseFolderBecameALink)
{
    put({"hot/sub/"});
    FolderNotices notices;
    FolderClaims claims;
    HotFolderSnapshot snapshot({path("hot"), true}, {}, notices, claims);
    put({"hot/sub/x.jpg"});
    snapshot.scan({FolderNotices::allFolders});
    const QString file = path("hot/sub/x.jpg");
    ASSERT_EQ(snapshot.takeResting(), QStringList(file));
    // What a failed conversion gives back: the file with its stamp at that time. The stamp is used
    // unchecked, so the file must exist here.
    const HotFolderSnapshot::Seen broken = {file, *HotFolderSnapshot::stampOf(file)};

    // The old path still leads to the file, but now through a link.
    ASSERT_TRUE(QFile::rename(path("hot/sub"), path("moved")) && QFile::link(path("moved"), path("hot/sub")));
    snapshot.scan({FolderNotices::allFolders});
    // Other content and another length, so the file has changed and would come again if its folder
    // weren't a link now.
    write("moved/x.jpg", "more of the picture");
    snapshot.awaitChange({broken});
    EXPECT_EQ(snapshot.takeResting(), QStringList());
}

// In a shared folder, others may put a link in the hot folder's place.
TEST_F(Watching, TakesNothingThatSomebodyElsesLinkLeadsTo)
{
    put({"elsewhere/old.jpg", "elsewhere/sub/older.jpg"});
    const uid_t user = geteuid(), somebodyElse = 1;
    // The user's own link is followed, so both files below "elsewhere" come, and later the new
    // one. With another owner nothing comes. Only the second round needs root, since the first
    // keeps the owner.
    for (const uid_t owner : {user, somebodyElse}) {
        put({"hot/sub/"});
        FolderNotices notices;
        FolderClaims claims;
        HotFolderSnapshot snapshot({path("hot"), true}, {}, notices, claims);
        QDir(path("hot")).removeRecursively();
        QFile::link(path("elsewhere"), path("hot"));
        // lchown() changes the link and not the folder behind it; the group of -1 means that it
        // stays.
        if (lchown(QFile::encodeName(path("hot")), owner, gid_t(-1)))
            GTEST_SKIP() << "only root can make another user's link";
        snapshot.scan({FolderNotices::allFolders});
        EXPECT_EQ(snapshot.takeResting().size(), owner == user ? 2 : 0);
        write("elsewhere/new.jpg", "picture");
        snapshot.scan({FolderNotices::allFolders});
        EXPECT_EQ(snapshot.takeResting().size(), owner == user ? 1 : 0);
        EXPECT_TRUE(QFile::remove(path("hot")) && QFile::remove(path("elsewhere/new.jpg")));
    }
}

TEST_F(Watching, AsksAgainForFilesThatWereHeldBack)
{
    put({"hot/"});
    watch({{"hot", false}});
    EXPECT_FALSE(m_hot->haveNewFiles());
    put({"hot/input.jpg"});
    awaitPending();
    // An output elsewhere must not disturb the pending input.
    m_hot->markKnown({path("output.jpg")});
    EXPECT_TRUE(m_hot->haveNewFiles());
    // Nothing has been put since the last signal, so this one can only be a reminder.
    awaitPending();
    EXPECT_TRUE(m_hot->haveNewFiles());
    EXPECT_EQ(m_hot->takeNewFiles().join(' '), path("hot/input.jpg"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !m_hot->haveNewFiles(); }, patience));
}

TEST_F(Watching, FindsWhatCameAMomentAgoWhenAsked)
{
    put({"hot/"});
    // Waits so long that the watcher won't report by itself during the test. The file is found
    // only because look() asks for it.
    m_hot = std::make_unique<HotFolders>(nullptr, HotFolderWaits{600000, 600000, 600000, 600000});
    watch({{"hot", false}});
    put({"hot/input.jpg"});
    EXPECT_FALSE(m_hot->haveNewFiles());
    m_hot->look();
    EXPECT_TRUE(m_hot->haveNewFiles());
}

TEST_F(Watching, ForgetsPendingFilesThatWent)
{
    put({"hot/"});
    watch({{"hot", false}});
    put({"hot/gone.jpg"});
    awaitPending();
    // A pending file that vanishes is dropped, and its new name is handed over instead.
    QFile::rename(path("hot/gone.jpg"), path("hot/there.jpg"));
    awaitPending();
    EXPECT_EQ(takeAll(), "hot/there.jpg");
}

TEST_F(Watching, KeepsPendingFilesButNoOldFolderOverARestart)
{
    put({"dropped/", "hot/"});
    watch({{"dropped", false}});
    put({"dropped/pending.jpg"});
    awaitPending();
    // The restart replaces the folder but keeps what was pending. The file put into the old folder
    // afterwards must never show up.
    watch({{"hot", false}});
    put({"dropped/unwatched.jpg"});
    EXPECT_EQ(takeAll(), "dropped/pending.jpg");
    EXPECT_EQ(takeAll(), "");
}

TEST_F(Watching, TakesWhatTheLastSessionHasLeftOnce)
{
    put({"hot/old.jpg", "hot/left.jpg"});
    // Saved before the start, which reads it. The file that still exists is handed over although
    // it is old, the other is dropped, and the next start brings neither.
    HotFolderSettings::saveWaiting({path("hot/left.jpg"), path("hot/gone.jpg")});
    watch({{"hot", false}});
    EXPECT_EQ(takeAll(), "hot/left.jpg");
    watch({{"hot", false}});
    EXPECT_EQ(takeAll(), "");
}

TEST_F(Watching, StartsByItself)
{
    put({"hot/"});
    // Saved after the fixture has made the watcher, and start() is never called, so the report can
    // only come from the running event loop.
    HotFolderSettings{{{path("hot"), false}}, {}}.save();
    ASSERT_TRUE(QSignalSpy(m_hot.get(), &HotFolders::watching).wait(patience));
    EXPECT_EQ(takeAll(), "");
}

TEST_F(Watching, OneOfSeveralWindowsAtATime)
{
    put({"hot/"});
    watch({{"hot", false}});
    HotFolders second(nullptr, {10, 20});
    QSignalSpy watching(&second, &HotFolders::watching), needed(&second, &HotFolders::processNeeded);
    // Started while the first watcher is at work, so it has to stay silent until that one is
    // destroyed.
    second.start();
    put({"hot/a.jpg"});
    EXPECT_EQ(takeAll(), "hot/a.jpg");
    EXPECT_TRUE(watching.isEmpty() && needed.isEmpty());

    m_hot.reset();
    ASSERT_TRUE(watching.wait(patience));
    put({"hot/b.jpg"});
    ASSERT_TRUE(needed.wait(patience));
    // The fixture's watcher is gone, so the second one is asked directly, with its own spies.
    EXPECT_EQ(second.takeNewFiles().join(' '), path("hot/b.jpg"));
}

TEST_F(Watching, WaitsForAFileThatIsStillWritten)
{
    FolderNotices notices;
    FolderClaims claims;
    HotFolderSnapshot snapshot({m_folder.path(), false}, {}, notices, claims);
    put({"slow.jpg", "whole.jpg"});
    snapshot.scan(notices.wait(QDeadlineTimer(patience)).folders);
    // Changes the file between the scan and the take, so only whole.jpg is at rest. The next write
    // holds it back once more, and the take after that finds it unchanged and hands it over.
    write("slow.jpg", "picture and more");
    EXPECT_EQ(snapshot.takeResting().join(' '), path("whole.jpg"));
    write("slow.jpg", "picture and more and the rest");
    EXPECT_EQ(snapshot.takeResting().join(' '), "");
    EXPECT_EQ(snapshot.takeResting().join(' '), path("slow.jpg"));
}

TEST_F(Watching, AnArrivalWaitsForItselfOnly)
{
    put({"hot/"});
    watch({{"hot", false}});
    QStringList taken;
    // The arrivals go on for at least a second, some fifty times the rest of 20 ms. If every new
    // file restarted a common wait, nothing would be taken before they end.
    for (int i = 0; i < 200 && taken.isEmpty(); ++i) {  // one every 5 ms, while each rests for 20 ms
        put({QString("hot/%1.jpg").arg(i)});
        QTest::qWait(5);
        taken = m_hot->takeNewFiles();
    }
    EXPECT_FALSE(taken.isEmpty());
}

TEST_F(Watching, ABrokenFileComesAgainWhenItChanges)
{
    put({"hot/"});
    watch({{"hot", false}});
    put({"hot/half.jpg", "hot/bad.jpg"});
    awaitPending();
    QStringList taken = m_hot->takeNewFiles();
    // The two files may come to rest in different looks.
    if (taken.size() < 2)
        awaitPending();
    taken += m_hot->takeNewFiles();
    EXPECT_EQ(taken.size(), 2);
    // Changed after it was taken but before it is reported as broken. The comparison must
    // therefore use its state when it was handed over; bad.jpg is unchanged and stays away.
    write("hot/half.jpg", "the whole picture");  // while it was converted
    m_hot->awaitChange(taken);
    EXPECT_EQ(takeAll(), "hot/half.jpg");
}

TEST_F(Watching, WaitsForCopiesThatPauseAndForReservedNames)
{
    put({"hot/"});
    watch({{"hot", false}});
    write("hot/download.jpg", "");
    QFile copy(path("hot/paused.jpg"));
    // Unbuffered, so that the half is on the disk at once while the file stays open.
    ASSERT_TRUE(copy.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    copy.write("half");
    // Neither the empty file nor the one still open for writing may come.
    EXPECT_EQ(takeAll(), "");
    copy.close();
    put({"hot/download.jpg"});
    const QString first = takeAll();  // a file that has changed needs one more look
    const QString both = first + ' ' + takeAll();
    // Each must come once in the two takes together, neither lost nor repeated.
    EXPECT_EQ(both.count("hot/download.jpg"), 1);
    EXPECT_EQ(both.count("hot/paused.jpg"), 1);
}

TEST_F(Watching, TakesANameThatComesAgainBeforeTheNextScan)
{
    put({"hot/deleted.jpg", "hot/trashed.jpg", "hot/edited.jpg"});
    FolderNotices notices;
    FolderClaims claims;
    HotFolderSnapshot snapshot({path("hot"), false}, {"jpg"}, notices, claims);
    QFile::remove(path("hot/deleted.jpg"));
    QFile::rename(path("hot/trashed.jpg"), path("trashed.jpg"));
    // Renamed within the folder, as for a backup copy, and then written anew: that is an edit, so
    // the name stays old. The deleted file and the one moved out count as new when their names
    // return.
    QFile::rename(path("hot/edited.jpg"), path("hot/edited.jpg~"));
    put({"hot/deleted.jpg", "hot/trashed.jpg", "hot/edited.jpg"});
    const FolderNotices::Changes changes = notices.wait(QDeadlineTimer(patience));
    // Must come before the scan, which would otherwise still know the removed names and pass over
    // the new files.
    snapshot.forget(changes.removed);
    snapshot.scan(changes.folders);
    QStringList files = snapshot.takeResting();
    files.sort();
    EXPECT_EQ(files.join(' '), path("hot/deleted.jpg") + ' ' + path("hot/trashed.jpg"));
}

TEST_F(Watching, GoesOnInAFolderThatIsMadeAgain)
{
    put({"hot/"});
    watch({{"hot", false}});
    // The marker makes the folder anew. That it arrives shows that the watcher has moved on to the
    // new one.
    QDir().rename(path("hot"), path("done"));
    EXPECT_EQ(takeAll(), "");

    QDir(path("hot")).removeRecursively();
    QTest::qWait(100);  // lets the watcher find it missing
    put({"hot/output.jpg", "hot/a.jpg"});
    m_hot->markKnown({path("hot/output.jpg")});
    EXPECT_EQ(takeAll(), "hot/a.jpg");
}

// Who puts a full folder aside lets the scanner count from one again.
TEST_F(Watching, KnowsWhatIsOldInEachFolderOfThisName)
{
    put({"hot/scan1.jpg"});
    watch({{"hot", false}});
    QDir().rename(path("hot"), path("march"));
    put({"hot/scan1.jpg"});
    EXPECT_EQ(takeAll(), "hot/scan1.jpg");
    QDir().rename(path("hot"), path("april"));
    put({"march/late.jpg"});
    // The first folder is back under its old name. Its scan1.jpg is known from the start, so only
    // the file added meanwhile is new.
    QDir().rename(path("march"), path("hot"));
    EXPECT_EQ(takeAll(), "hot/late.jpg");
}

// Such as a drive that is plugged in later, with a whole archive on it.
TEST_F(Watching, TakesNothingThatComesWithTheFolder)
{
    FolderNotices notices;
    FolderClaims claims;
    HotFolderSnapshot snapshot({path("late"), true}, {}, notices, claims);
    put({"late/old.jpg", "late/sub/old.jpg"});
    // The first scan that finds the folder takes its contents as old; only what a later scan finds
    // is new.
    snapshot.scan({FolderNotices::allFolders});
    put({"late/new.jpg"});
    snapshot.scan({FolderNotices::allFolders});
    EXPECT_EQ(snapshot.takeResting().join(' '), path("late/new.jpg"));
}

// The folder below the disks is always there.
TEST_F(Watching, KnowsWhatIsOldOnEachDiskThatComes)
{
    put({"hot/", "one/old.jpg", "one/sub/old.jpg", "two/other.jpg", "two/sub/other.jpg"});
    watch({{"hot", true}});
    const auto insert = [this](const char* disk) {
        auto mount = std::make_unique<SecondRoad>(path(disk), path("hot"));
        // Looks at once, so that the watcher has seen this disk before the test changes anything
        // on it.
        m_hot->look();
        return mount;
    };
    auto disk = insert("one");
    if (!disk->isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    EXPECT_EQ(takeAll(), "");
    put({"hot/new.jpg", "hot/sub/new.jpg"});
    EXPECT_EQ(takeAll(), "hot/new.jpg hot/sub/new.jpg");

    disk.reset();
    m_hot->look();
    // Written while the disk is out. It must not come with the other disk, but it does when the
    // first one is back, without the files known before.
    put({"one/scanned.jpg", "one/sub/elsewhere.jpg"});
    disk = insert("two");
    EXPECT_EQ(takeAll(), "");
    disk.reset();
    disk = insert("one");
    EXPECT_EQ(takeAll(), "hot/scanned.jpg hot/sub/elsewhere.jpg");
}

// The desktop makes a folder for each stick, and removes it with the stick.
TEST_F(Watching, KnowsWhatIsOldOnSticksWhoseFoldersComeAndGo)
{
    put({"media/", "one/old.jpg", "two/other.jpg"});
    FolderNotices notices;
    FolderClaims claims;
    HotFolderSnapshot snapshot({path("media"), true}, {}, notices, claims);
    const auto scan = [&] {
        snapshot.scan({FolderNotices::allFolders});
        return snapshot.takeResting().join(' ').remove(path("media/stick/"));
    };
    // What is new when the stick comes, and what then comes to it.
    const auto use = [&](const QString& stick, const QString& scanned) {
        put({"media/stick/"});
        const SecondRoad mount(path(stick), path("media/stick"));
        QString taken = mount.isThere() ? scan() : "nothing can be mounted here";
        put({"media/stick/" + scanned});
        return taken + '|' + scan();
    };
    const auto pullOut = [&] {
        EXPECT_EQ(scan(), "");
        // Works only on an empty folder, so the stick must be unmounted by then. Neither the empty
        // folder nor its removal may bring any file.
        QDir().rmdir(path("media/stick"));
        EXPECT_EQ(scan(), "");
    };
    const QString first = use("one", "a.jpg");
    if (first.startsWith("nothing"))
        GTEST_SKIP() << first.toStdString();
    EXPECT_EQ(first, "|a.jpg");
    pullOut();
    put({"one/elsewhere.jpg"});
    EXPECT_EQ(use("two", "b.jpg"), "|b.jpg");
    pullOut();
    EXPECT_EQ(use("one", "c.jpg"), "elsewhere.jpg|c.jpg");
}

TEST_F(Watching, TakesNothingOldFromADiskThatIsBack)
{
    put({"disk/hot/old.jpg"});
    auto disk = std::make_unique<SecondRoad>(path("disk"), path("mount"));
    if (!disk->isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    // The watched folder lies below the mount point, so it vanishes and returns with the disk.
    watch({{"mount/hot", false}});
    disk.reset();
    m_hot->look();
    put({"disk/hot/new.jpg"});
    disk = std::make_unique<SecondRoad>(path("disk"), path("mount"));
    EXPECT_EQ(takeAll("mount/hot"), "mount/hot/new.jpg");
}

TEST_F(Watching, FilesThatWentWithTheirDiskComeAgainWithIt)
{
    put({"hot/", "disk/"});
    auto disk = std::make_unique<SecondRoad>(path("disk"), path("hot"));
    if (!disk->isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    watch({{"hot", false}});
    put({"hot/a.jpg"});
    awaitPending();
    const QStringList taken = m_hot->takeNewFiles();
    disk.reset();
    m_hot->look();
    // Given back as broken while its disk is out. The file is expected again with the disk,
    // although nobody has changed it.
    m_hot->awaitChange(taken);
    // Marked while no such file is there. The mark must last until the disk brings it.
    m_hot->markKnown({path("hot/output.jpg")});
    put({"disk/output.jpg"});
    m_hot->look();
    disk = std::make_unique<SecondRoad>(path("disk"), path("hot"));
    EXPECT_EQ(takeAll(), "hot/a.jpg");
}

TEST_F(Watching, DoesNotTakeOldFilesForNewAfterADriveError)
{
    put({"flaky/old.jpg"});
    watch({{"flaky", false}});
    // Set only after the first listing has succeeded, so that old.jpg is known.
    driveFails = true;
    put({"flaky/new.jpg"});
    // Without a failed listing the test would prove nothing. The failure must not pass for an
    // empty folder, or old.jpg would come as new afterwards.
    EXPECT_TRUE(QTest::qWaitFor([] { return failedListings > 0; }, patience));
    driveFails = false;
    EXPECT_EQ(takeAll("flaky"), "flaky/new.jpg");
}

// The thread still hangs when the watcher is destroyed, and when this program ends.
TEST_F(Watching, GoesOnBesideAFolderThatHangs)
{
    put({"hot/", "hung/"});
    watch({{"hung", true}, {"hot", false}}, {}, 1);
    // Makes sure that a thread really hangs before the other folder is tried.
    EXPECT_TRUE(QTest::qWaitFor([] { return hungListings > 0; }, patience));
    put({"hot/a.jpg", "hot/output.jpg"});
    m_hot->markKnown({path("hot/output.jpg")});
    EXPECT_EQ(takeAll(), "hot/a.jpg");
    // The restart must not wait for the thread that still hangs.
    watch({{"hot", false}});
    EXPECT_EQ(takeAll(), "");
}

}  // namespace
