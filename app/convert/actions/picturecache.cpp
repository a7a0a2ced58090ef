/*
 * Keeps recently used pictures in one list for the whole process, guarded by a single mutex. The
 * first cachedPicture holds the lock even while it loads, so threads that want the same file wait
 * for one load. The second gets the original that way, then releases the lock while `make` works
 * and stores the result under its name. Keys contain the file's size and time, so a changed file
 * is not found and its old entry drops out as others are added.
 */
#include "app/convert/actions/picturecache.h"

#include <QDateTime>
#include <QFileInfo>
#include <QMutex>
#include <list>
#include <mutex>
#include <tuple>

#include "app/convert/cancelonstop.h"
#include "app/core/bridge/fileinfo.h"
#include "app/core/bridge/loadpicture.h"
#include "libtvk/core/bitmap/ownedbitmap.h"

namespace {

const size_t mostEntries = 8, fewestEntries = 2;  // a file and its scaled copy are always kept
const qint64 mostBytes = 256 << 20;

typedef std::tuple<QString, qint64, QDateTime, QString> Key;  // path, size, modification time, name

Key keyOf(const QString& path, const QString& name)
{
    const QFileInfo file(path);
    return {path, file.size(), file.lastModified(), name};
}

struct Cache {
    QMutex lock;
    std::list<std::pair<Key, Bitmap>> entries;  // most recently used first

    Bitmap find(const Key& key)
    {
        for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
            if (entry->first == key) {
                // splice moves the node without copying it and keeps `entry` valid, so the next
                // line may still read it.
                entries.splice(entries.begin(), entries, entry);
                return entry->second;
            }
        }
        return {};
    }

    Bitmap add(const Key& key, const Bitmap& picture)
    {
        // Failures are not stored, so the next request tries the file again.
        if (picture.isNull())
            return picture;
        entries.emplace_front(key, picture);
        // Three pictures of 100 MiB exceed the 256 MiB, so the oldest goes; two of 200 MiB both
        // stay. The new entry is at the front and is never the one removed.
        while (entries.size() > mostEntries || (entries.size() > fewestEntries && bytes() > mostBytes))
            entries.pop_back();
        return picture;
    }

    qint64 bytes() const
    {
        qint64 sum = 0;
        for (const auto& entry : entries)
            sum += entry.second.bytesUsed();
        return sum;
    }
};

// Never destroyed: at exit the thread-local pools of pixel memory would be destroyed before it.
Cache& cache()
{
    static Cache* const one = new Cache;
    return *one;
}

// Uses the default options, because worker threads must not read the user's settings.
Bitmap load(const QString& path, const std::atomic<bool>* stop)
{
    const TVKLoadSettings settings;
    TvkLoadParams params(path, settings, false);
    params.Flags |= tvkLoadMetadata;
    params.IccFlags |= tvkIccCmykToRgb;
    params.resetOrientation = true;
    if (stop)
        cancelOnStop(*stop, params);
    OwnedBitmap picture;
    TvkFileInfo info;
    // A picture that loads only in part or with false colours counts as a failure, as it would
    // spoil every picture it is applied to.
    if (TVK::loadUpright(path, picture, params, settings, &info) ||
        info.PictureFlags & (tvkPictureIncomplete | tvkPictureFalseColours))
        return {};
    // release gives up the pixels, so that the Bitmap becomes their only owner.
    const TVK_BITMAP record = picture.release();
    return Bitmap(&record);
}

}  // namespace

Bitmap cachedPicture(const QString& path, const std::atomic<bool>* stop)
{
    const Key key = keyOf(path, {});
    const int patience = 50;
    // Wakes every 50 ms to look at `stop`. Without a `stop` it waits for as long as the lock is
    // held.
    while (!cache().lock.tryLock(patience)) {  // the preview may be loading a slow picture
        if (stop && *stop)
            return {};
    }
    // The loop has already taken the lock; adopting it only ensures the release on return.
    const std::unique_lock lock(cache().lock, std::adopt_lock);
    const Bitmap found = cache().find(key);
    return found.isNull() ? cache().add(key, load(path, stop)) : found;
}

Bitmap cachedPicture(const QString& path, const QString& name,
                     const std::function<Bitmap(const Bitmap&)>& make)
{
    const Key key = keyOf(path, name);
    // Must run before the lock is taken below: it takes the same mutex, which is not recursive,
    // and would wait forever.
    const Bitmap original = cachedPicture(path);
    if (original.isNull())
        return {};
    QMutexLocker lock(&cache().lock);
    if (const Bitmap found = cache().find(key); !found.isNull())
        return found;
    lock.unlock();  // other threads may need other sizes meanwhile
    const Bitmap made = make(original);
    // add changes the list, so the lock is needed again.
    lock.relock();
    return cache().add(key, made);
}
