/*
 * Sorts a folder's files by a list of names stored in that folder. writeCustomOrder saves the
 * names in the order given, and applyCustomOrder sorts by name and then moves the saved names to
 * their places. The folder has to end with a separator, because the file name is appended
 * directly.
 */
#include "app/filelist/order/customorder.h"

#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QSaveFile>
#include <algorithm>
#include <climits>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/order/itemsort.h"

namespace {

const char fileName[] = ".PexoltSort";
const char firstLine[] = "Pexolt sort";
const qint64 largestFile = 64 << 20;

// Maps each name to its 1-based position.
QHash<QString, int> readOrder(const QString& folder)
{
    QFile file(folder + fileName);
    QHash<QString, int> places;
    if (!QFileInfo(file).isFile() || file.size() > largestFile || !file.open(QIODevice::ReadOnly))
        return places;
    const QStringList lines = QString::fromUtf8(file.readAll()).split('\n');
    if (lines.first() != firstLine)
        return places;
    for (int i = 1; i < lines.size(); ++i)
        if (!places.contains(lines[i]))
            places.insert(lines[i], i);
    return places;
}

}  // namespace

void applyCustomOrder(const QString& folder, const ItemViewSettings& settings, QVector<ItemData*>& items)
{
    ItemViewSettings byName = settings;
    byName.sort = ItemViewSettings::Name;
    byName.mixFileFolder = false;
    ItemSort::sort(items, byName);

    const QHash<QString, int> places = readOrder(folder);
    const auto placeOf = [&](const ItemData* item) {
        return item->isFolder() ? 0 : places.value(item->filename(), INT_MAX);
    };
    // Stability keeps the order by name among equal places, 0 for folders and INT_MAX for unlisted
    // files. If b and a are stored, the files a, b, c become b, a, c.
    std::stable_sort(items.begin(), items.end(),
                     [&](const ItemData* a, const ItemData* b) { return placeOf(a) < placeOf(b); });
}

void writeCustomOrder(const QString& folder, const QVector<ItemData*>& items)
{
    QByteArray text = firstLine;
    for (const ItemData* const item : items)
        if (!item->isFolder())
            text += '\n' + item->filename().toUtf8();
    // commit replaces the old file in one step; if opening or writing fails, the old one stays.
    QSaveFile file(folder + fileName);
    if (file.open(QIODevice::WriteOnly) && file.write(text + '\n') > 0)
        file.commit();
}
