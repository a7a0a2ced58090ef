#include "app/output/ftp/ftpuploader.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <QUuid>
#include <algorithm>
#include <mutex>

#include "app/core/bridge/savepicture.h"
#include "app/meta/path.h"
#include "app/output/ftp/ftpconnection.h"
#include "app/output/reducedcopy.h"
#include "libtvk/api/formats.h"

namespace {

const long cleanUpMilliseconds = 2000;  // the user may be waiting after "Abort"

// No leading dot: many servers refuse such names.
QString temporaryName()
{
    return "upload-" + QUuid::createUuid().toString(QUuid::Id128) + ".part";
}

// Sites where a file can neither be renamed nor deleted, though the server said so only in the end. There
// the first file leaves a second copy, and each batch of a hot folder would leave another one.
class DropBoxes {
public:
    void add(const FtpSite& site)
    {
        const std::lock_guard lock(m_lock);
        m_sites += site;
    }
    bool contain(const FtpSite& site)
    {
        const std::lock_guard lock(m_lock);
        return std::any_of(m_sites.begin(), m_sites.end(),
                           [&](const FtpSite& known) { return isSamePlace(known, site); });
    }

private:
    std::mutex m_lock;
    QVector<FtpSite> m_sites;
};
DropBoxes dropBoxes;

// The part that runs on the worker thread.
class Upload {
    Q_DECLARE_TR_FUNCTIONS(DlgFtpUpload)

public:
    Upload(const FtpSite& site, const TVKSettings& settings, FtpUploader* uploader, TaskContext& task)
        : m_site(site), m_settings(settings), m_uploader(uploader), m_task(task), m_connection(site, &task)
    {
    }

    Delivery run(const QStringList& files, const QString& base, const QSet<QString>& arrived);

private:
    struct Listing {
        bool isComplete = false;
        QSet<QString> names, foldedNames;
    };

    bool fail(const QString& problem);
    bool failToConnect(const QString& problem);
    bool logIn();
    bool enter(const QString& folder);
    std::optional<bool> exists(const QString& folder, const QString& name);
    QString resizedCopy(const QString& path, const QTemporaryDir& folder) const;
    bool uploadFile(const QString& path, const QString& remoteName);
    void noteSent(const QString& remoteName);
    bool put(QFile& file, const QString& folder, const QString& name, std::optional<bool> isThere);
    bool wouldReplaceOwnFile(const QString& folder, const QString& newFile, const QString& name);
    bool replace(const QString& folder, const QString& newFile, const QString& name);

    const FtpSite& m_site;
    const TVKSettings& m_settings;
    FtpUploader* const m_uploader;  // used only in calls posted to the GUI thread
    TaskContext& m_task;
    FtpConnection m_connection;
    QHash<QString, Listing> m_listings;
    QSet<QString> m_sent, m_foldedSent;  // remote names, with their folders
    std::optional<bool> m_canRename;
    QStringList m_problems;
};

bool Upload::fail(const QString& problem)
{
    m_problems += problem;
    return false;
}

bool Upload::failToConnect(const QString& problem)
{
    return fail((problem.arg(ftpHost(m_site)) + '\n' + m_connection.reason()).trimmed());
}

Delivery Upload::run(const QStringList& files, const QString& base, const QSet<QString>& arrived)
{
    bool goesOn = logIn() && enter({});
    for (int i = 0; goesOn && i < files.size(); ++i) {
        const QString& path = files[i];
        const bool isBelowBase = !base.isEmpty() && path.startsWith(base);
        const QString remoteName = isBelowBase ? path.mid(base.size()) : path.section('/', -1);
        if (arrived.contains(path)) {
            noteSent(remoteName);
            continue;
        }
        m_task.post([uploader = m_uploader, remoteName, i] { emit uploader->uploading(remoteName, i + 1); });
        m_task.setProgress(0, 1);
        goesOn = uploadFile(path, remoteName);
    }
    return m_problems.isEmpty() ? Delivery::delivered() : Delivery::failed(m_problems.join('\n'));
}

bool Upload::logIn()
{
    const FtpConnection::Result result = m_connection.logIn();
    if (result == FtpConnection::NoConnection)
        return failToConnect(
            tr("Unable to connect to the FTP server at %1. Please check that the host name is correct."));
    if (result != FtpConnection::Done)
        return failToConnect(
            tr("Unable to connect to the FTP server at %1. Please check if the username and "
               "password is correct."));
    m_task.post([uploader = m_uploader] { emit uploader->loggedOn(); });
    return true;
}

bool Upload::enter(const QString& folder)
{
    if (m_listings.contains(folder))
        return true;
    QStringList names;
    const FtpConnection::Result result = m_connection.list(folder, names);
    if (result == FtpConnection::FolderRefused)
        return fail(tr("Unable to go to folder %1").arg(QDir::cleanPath(QDir(m_site.path).filePath(folder))) +
                    '\n' +
                    m_connection.reason().section('\n', -1));  // the first ones are from attempts to make it
    Listing& listing = m_listings[folder];
    listing.isComplete = result == FtpConnection::Done;
    for (const QString& name : qAsConst(names)) {
        listing.names += name;
        listing.foldedNames += name.toCaseFolded();
    }
    return true;
}

// The listing is not enough: servers hide names that begin with a dot, and some are case-insensitive.
std::optional<bool> Upload::exists(const QString& folder, const QString& name)
{
    const Listing& listing = m_listings[folder];
    if (listing.names.contains(name))
        return true;
    const bool hasTwin = listing.foldedNames.contains(name.toCaseFolded());
    if (listing.isComplete && !hasTwin && !name.startsWith('.'))
        return false;
    const std::optional<bool> answer = m_connection.exists(folder, name);
    return answer || !listing.isComplete || hasTwin ? answer : false;
}

// Returns the original path if no copy can be made.
QString Upload::resizedCopy(const QString& path, const QTemporaryDir& folder) const
{
    Bitmap picture = loadUpright(path, m_settings.load);
    if (!folder.isValid() || picture.isNull() || !reduceToBox(picture, {m_site.width, m_site.height}, false))
        return path;
    const int format = tvkFormatIsWritable(picture.format()) ? picture.format() : tvkFormatGetIndex("png");
    const QString copy = folder.filePath(QString("resized.") + tvkFormatGetDefaultSuffix(format));
    return TVK::save(copy, *picture.bitmap(), format, m_settings.save) ? path : copy;
}

// Returns false if the whole upload must stop.
bool Upload::uploadFile(const QString& path, const QString& remoteName)
{
    if (hasControlCharacter(remoteName))
        return fail(tr("The name of the file %1 holds a control character.").arg(remoteName.simplified()));
    QString folder, name;
    splitPath(remoteName, &folder, &name);
    if (!enter(folder))
        return false;
    const std::optional<bool> isThere = exists(folder, name);
    if (!m_site.overwrite && !isThere)
        return fail(tr("The server does not tell whether the file called %1 exists.").arg(remoteName));
    if (!m_site.overwrite && *isThere)
        return fail(tr("The file called %1 already exists.").arg(remoteName));

    std::optional<QTemporaryDir> scratch;
    QFile file(m_site.resize ? resizedCopy(path, scratch.emplace()) : path);
    if (!file.open(QIODevice::ReadOnly)) {
        m_problems += file.exists()
                          ? tr("Unable to load the file %1: %2.").arg(remoteName, file.errorString())
                          : tr("The file called %1 doesn't exist.").arg(path);
        return true;
    }
    if (!put(file, folder, name, isThere))
        return false;
    m_listings[folder].names += name;
    m_listings[folder].foldedNames += name.toCaseFolded();
    noteSent(remoteName);
    m_task.post([uploader = m_uploader, path] { emit uploader->uploaded(path); });
    return true;
}

void Upload::noteSent(const QString& remoteName)
{
    m_sent += remoteName;
    m_foldedSent += remoteName.toCaseFolded();
}

// A name on the server stands for a whole file: what a broken connection leaves has another one. Only where
// nobody may rename files is a new one written under its own.
bool Upload::put(QFile& file, const QString& folder, const QString& name, std::optional<bool> isThere)
{
    if (!m_canRename)
        m_canRename = !dropBoxes.contain(m_site) && !m_connection.forbidsToRename(folder, temporaryName());
    const bool isNew = !isThere.value_or(false), isFinal = isNew && !*m_canRename;
    const QString firstName = isFinal ? name : temporaryName();
    bool isNameRefused = false;
    QString problem;
    if (m_connection.put(file, folder, firstName) != FtpConnection::Done) {
        problem = m_connection.reason();
        isNameRefused = m_connection.isRefused() && !m_connection.hasPutBegun();
    } else if (const qint64 size = m_connection.keptSize().value_or(file.size()); size != file.size()) {
        problem = tr("The server has kept %1 of %2 bytes.").arg(size).arg(file.size());
    } else if (isFinal) {
        return true;
    } else if (isThere.value_or(true) && wouldReplaceOwnFile(folder, firstName, name)) {
        problem = tr("It would replace another file of this upload.");
    } else if (m_connection.rename(folder, firstName, name)) {
        return true;
    } else {
        problem = m_connection.reason();
        isNameRefused = m_connection.isRefused() && m_listings[folder].isComplete;  // or it may be taken
        if (!isNew && replace(folder, firstName, name))
            return true;
    }

    bool isRemoved = true;
    if (!isFinal || m_connection.hasPutBegun()) {
        FtpConnection cleaner(m_site, nullptr);  // m_connection may be cancelled or broken
        cleaner.limitTime(cleanUpMilliseconds);
        isRemoved = cleaner.remove(folder, firstName);
    }
    if (isFinal || !isNew || !isNameRefused)
        return fail(tr("Unable to upload the file %1: %2").arg(folder + name, problem));
    m_canRename = false;
    if (!isRemoved)
        dropBoxes.add(m_site);
    return file.seek(0) && put(file, folder, name, isThere);
}

// "A.jpg" and "a.jpg" are the same file on a case-insensitive server. Such a server is detected by asking for
// the new file's name in upper case.
bool Upload::wouldReplaceOwnFile(const QString& folder, const QString& newFile, const QString& name)
{
    return m_sent.contains(folder + name) || (m_foldedSent.contains((folder + name).toCaseFolded()) &&
                                              m_connection.exists(folder, newFile.toUpper()).value_or(true));
}

// Some servers cannot rename onto an existing name: moves the old file aside first. These steps use a
// connection that "Abort" cannot interrupt.
bool Upload::replace(const QString& folder, const QString& newFile, const QString& name)
{
    if (!m_connection.exists(folder, name).value_or(false))
        return false;
    FtpConnection connection(m_site, nullptr);
    const QString oldFile = name + '.' + temporaryName();
    if (!connection.rename(folder, name, oldFile))
        return false;
    if (connection.rename(folder, newFile, name)) {
        connection.remove(folder, oldFile);
        return true;
    }
    connection.rename(folder, oldFile, name);
    return false;
}

}  // namespace

Delivery FtpUploader::upload(const FtpSite& site, const QStringList& files, const QString& base,
                             const QSet<QString>& arrived)
{
    const Delivery delivery =
        run([this, site, files, base, arrived, settings = MySingleton<TVKSettings>::instance()](
                TaskContext& task) { return Upload(site, settings, this, task).run(files, base, arrived); });
    return isCancelled() ? Delivery() : delivery;
}
