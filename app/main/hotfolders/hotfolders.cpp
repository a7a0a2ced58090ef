#include "app/main/hotfolders/hotfolders.h"

#include <QDir>
#include <QTimer>
#include <algorithm>

HotFolders::HotFolders(QObject* parent, HotFolderWaits waits) : QObject(parent), m_waits(waits)
{
    QTimer::singleShot(0, this, [this] {
        if (!m_hasStarted)
            start();
    });
}

HotFolders::~HotFolders()
{
    for (const auto& watch : m_watches)
        watch->end();
}

void HotFolders::start()
{
    m_hasStarted = true;
    for (const auto& watch : m_watches)
        watch->retire();

    const HotFolderSettings settings = HotFolderSettings::load();
    const auto claims = std::make_shared<FolderClaims>();
    for (const HotFolder& folder : settings.folders) {
        const auto tell = [this, path = folder.path](HotFolderWatch::News news) {
            const auto emitIt = [this, path, news] {
                if (news == HotFolderWatch::Watching)
                    emit watching(path);
                else
                    emit processNeeded();
            };
            QMetaObject::invokeMethod(this, emitIt, Qt::QueuedConnection);
        };
        const HotFolder absolute = {QDir::current().absoluteFilePath(folder.path), folder.isRecursive};
        m_watches.push_back(HotFolderWatch::start(absolute, settings.extensions, m_waits, claims, tell));
    }
}

QStringList HotFolders::takeNewFiles()
{
    QStringList files;
    for (const auto& watch : m_watches)
        files += watch->takeNewFiles();
    const auto hasEnded = [](const auto& watch) { return watch->hasEnded(); };
    m_watches.erase(std::remove_if(m_watches.begin(), m_watches.end(), hasEnded), m_watches.end());
    return files;
}

void HotFolders::markKnown(const QStringList& outputs)
{
    for (const auto& watch : m_watches)
        watch->markKnown(outputs);
}

void HotFolders::awaitChange(const QStringList& files)
{
    for (const auto& watch : m_watches)
        watch->awaitChange(files);
}
