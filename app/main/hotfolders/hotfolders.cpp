/*
 * Keeps a HotFolderWatch for each configured folder and gathers the results for the window.
 * start() retires the old watches, loads the settings and competes for a lock file; with the lock
 * it creates new watches, without it a timer tries again. News from the watches comes back as
 * signals through queued calls. takeNewFiles() then hands out the files and drops the watches that
 * have ended.
 */
#include "app/main/hotfolders/hotfolders.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <QCryptographicHash>
#include <QDir>
#include <QGuiApplication>
#include <QSettings>
#include <QStandardPaths>
#include <QTimer>
#include <algorithm>
#include <cerrno>

#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"

HotFolderWaits HotFolders::usualWaits;

HotFolders::HotFolders(QObject* parent, HotFolderWaits waits) : QObject(parent), m_waits(waits)
{
    // An explicit start() may come before the event loop runs; a second one would retire its
    // watches at once.
    QTimer::singleShot(0, this, [this] {
        if (!m_hasStarted)
            start();
    });
    m_nextTry.setSingleShot(true);
    m_nextTry.setInterval(1000);
    connect(&m_nextTry, &QTimer::timeout, this, [this] { start(true); });
    // Whoever comes to this window may have set them up in another one.
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this] {
        if (m_hasStarted && m_watches.empty())
            start(true);
    });
}

HotFolders::~HotFolders()
{
    for (const auto& watch : m_watches)
        watch->end();
    // Closing the file frees the lock, so the next try of another window can succeed.
    if (m_lock >= 0)
        close(m_lock);
}

// The system frees the lock when the process ends, however that happens.
bool HotFolders::isTheOne()
{
    if (m_lock >= 0)
        return true;
    const QString settings = MySingleton<GeneralSettings>::instance().store().fileName();
    // Windows that share a settings file compete for one lock; those with different files do not.
    // The hash turns the path into a valid file name.
    const QByteArray name = QCryptographicHash::hash(settings.toUtf8(), QCryptographicHash::Md5).toHex();
    const QString path =
        QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/ravinex-hotfolders-" + name;
    // Without O_CLOEXEC a child process could inherit the file and hold the lock after this window
    // has closed it.
    const int file = open(QFile::encodeName(path), O_CREAT | O_RDWR | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK) {
        close(file);
        return false;
    }
    // If the file cannot be opened, m_lock stays -1 and the folders are watched without a lock.
    // Only a lock held elsewhere makes this return false.
    m_lock = file;
    return true;
}

void HotFolders::start(bool isAfterOthers)
{
    m_hasStarted = true;
    m_nextTry.stop();  // it would undo what the user has just chosen here
    for (const auto& watch : m_watches)
        watch->retire();

    const HotFolderSettings settings = HotFolderSettings::load();
    const bool mustWait = !settings.folders.isEmpty() && !isTheOne();
    // With folders configured, a start by the user that gets the lock gives false; a start by the
    // timer gives true even when it gets the lock. Without folders it is false, and no lock is
    // requested.
    m_areSetUpElsewhere = mustWait || (isAfterOthers && !settings.folders.isEmpty());
    if (mustWait)
        return m_nextTry.start();
    // Taking removes the list from the store, so it must come after the return above: a window
    // that cannot watch would lose the files.
    const QStringList waiting = HotFolderSettings::takeWaiting();
    // Shared by the watches of this start, so that a folder reached twice is claimed once. A new
    // object keeps claims of retired watches from blocking the new ones.
    const auto claims = std::make_shared<FolderClaims>();
    for (const HotFolder& folder : settings.folders) {
        const auto tell = [this, path = folder.path](HotFolderWatch::News news) {
            const auto emitIt = [this, path, news] {
                if (news == HotFolderWatch::Watching)
                    emit watching(path);
                else
                    emit processNeeded();
            };
            // Queued, so that the signals are emitted from this object's own event loop, whichever
            // thread brings the news.
            QMetaObject::invokeMethod(this, emitIt, Qt::QueuedConnection);
        };
        const HotFolder absolute = {QDir::current().absoluteFilePath(folder.path), folder.isRecursive,
                                    waiting};
        m_watches.push_back(HotFolderWatch::start(absolute, settings.extensions, m_waits, claims, tell));
    }
}

QStringList HotFolders::takeNewFiles()
{
    QStringList files;
    for (const auto& watch : m_watches)
        files += watch->takeNewFiles(m_places);
    const auto hasEnded = [](const auto& watch) { return watch->hasEnded(); };
    // Only after the files were collected, as retired watches may still have some.
    m_watches.erase(std::remove_if(m_watches.begin(), m_watches.end(), hasEnded), m_watches.end());
    return files;
}

QStringList HotFolders::newFiles() const
{
    QStringList files;
    for (const auto& watch : m_watches)
        files += watch->newFiles();
    return files;
}

bool HotFolders::haveNewFiles() const
{
    return std::any_of(m_watches.begin(), m_watches.end(),
                       [](const auto& watch) { return watch->hasNewFiles(); });
}

void HotFolders::look()
{
    for (const auto& watch : m_watches)
        watch->look();
    // One deadline for all: ten slow folders take half a second together, not five.
    const QDeadlineTimer deadline(500);
    for (const auto& watch : m_watches)
        watch->awaitLook(deadline);
}

void HotFolders::markKnown(const QStringList& outputs)
{
    for (const auto& watch : m_watches)
        watch->markKnown(outputs);
}

void HotFolders::awaitChange(const QStringList& files, const QStringList& others)
{
    for (const auto& watch : m_watches)
        watch->awaitChange(files, others);
}
