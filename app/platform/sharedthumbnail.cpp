/*
 * Finds a picture's thumbnail by the MD5 hash of its file URL, trying the cache folders from small
 * to large. readFresh() rejects those made for another modification time.
 */
#include "app/platform/sharedthumbnail.h"

#include <QCryptographicHash>
#include <QImageReader>
#include <QStandardPaths>
#include <QUrl>

namespace {

// Must stay in ascending order: the last size is also the limit in readFresh().
const struct {
    const char* folder;
    int size;
} sizes[] = {{"normal", 128}, {"large", 256}, {"x-large", 512}, {"xx-large", 1024}};

QImage readFresh(const QString& file, qint64 modified)
{
    QImageReader reader(file, "png");
    const int largest = sizes[std::size(sizes) - 1].size;
    // Comes from the header, so an oversized image is rejected before it is decoded. A missing
    // file gives an empty size.
    const QSize size = reader.size();
    if (size.width() > largest || size.height() > largest || size.isEmpty())
        return {};
    const QImage image = reader.read();
    // The thumbnail records whole seconds, so 5999 ms match 5.
    return image.text("Thumb::MTime").toLongLong() == modified / 1000 ? image : QImage();
}

}  // namespace

QImage sharedThumbnail(const QString& path, qint64 modified, const QSize& wanted)
{
    const QByteArray url = QUrl::fromLocalFile(path).toEncoded(QUrl::FullyEncoded);
    const QByteArray name = QCryptographicHash::hash(url, QCryptographicHash::Md5).toHex() + ".png";
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    QImage largest;
    for (const auto& entry : sizes) {
        const QImage image = readFresh(cache + "/thumbnails/" + entry.folder + '/' + name, modified);
        if (!image.isNull())
            largest = image;
        // For 200 by 150, this stops at 256 if either of the first two was fresh, and otherwise
        // goes on.
        if (!largest.isNull() && entry.size >= qMax(wanted.width(), wanted.height()))
            break;
    }
    return largest;
}
