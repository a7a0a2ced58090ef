/*
 * Reads and changes XMP packets stored beside a picture. Both public functions take their
 * candidates from findSidecars(), and firstFor() picks the first readable one that does not point
 * to another picture. addXmpSidecar() turns its text into a metadata entry, while
 * writeXmpSidecar() lets a callback edit the packet and stores the result.
 */
#include "app/core/files/xmpsidecar.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

#include "app/core/files/rawfiles.h"
#include "app/core/files/sidecarnames.h"
#include "app/core/settings/fileformat.h"
#include "app/core/singleton.h"
#include "app/meta/path.h"
#include "app/meta/xmp/xmpmeta.h"
#include "app/meta/xmp/xmppacket.h"
#include "libtvk/core/module.h"
#include "libtvk/edit/wholefile.h"

namespace {

const unsigned movies = KindMpeg | KindQuickTime | KindAvi | KindVideo;

bool isWanted(const QString& path, const XmpSidecars& kinds)
{
    // The first match decides, so a raw file follows its own switch even if the last test would
    // count it among the movies.
    const FileFormat& formats = MySingleton<FileFormat>::instance();
    const QString extension = formats.extension(path);
    if (extension == "jpeg" || extension == "jpg" || extension == "jif")
        return kinds.jpeg;
    if (extension == "png")
        return kinds.png;
    if (TVK::isRawFile(path))
        return kinds.cameraRaw;
    return formats.isFormat(path, movies) ? kinds.movies : kinds.others;
}

// The extension of the file that a sidecar was made for, empty when it does not tell. The file may have been
// renamed since.
QString extensionIn(const QString& packet)
{
    // Each clue matches an attribute as well as an element. The last two capture what follows the
    // last dot: "trip.01.NEF" gives "NEF".
    static const QRegularExpression clues[] = {
        QRegularExpression(R"(photoshop:SidecarForExtension(?:\s*=\s*["']|>)\s*([^"'<\s]+))"),
        QRegularExpression(R"(crs:RawFileName(?:\s*=\s*["']|>)[^"'<]*\.([^"'<.\s]+))"),
        QRegularExpression(R"(xmpMM:PreservedFileName(?:\s*=\s*["']|>)[^"'<]*\.([^"'<.\s]+))")};
    for (const QRegularExpression& clue : clues)
        if (const QRegularExpressionMatch found = clue.match(packet); found.hasMatch())
            return found.captured(1);
    return {};
}

// Pictures of different formats can share a base name, and "a.xmp" may tell which of them it is for.
bool isFor(const QString& packet, const QString& sidecar, const PathParts& picture)
{
    // For a.nef, the name "a.nef.xmp" is enough. With "a.xmp" the packet decides: the clue "NEF"
    // fits a.nef but not a.jpg, and no clue fits both.
    if (!PathParts(sidecar).base.compare(picture.base + '.' + picture.extension, Qt::CaseInsensitive))
        return true;
    const QString extension = extensionIn(packet);
    return extension.isEmpty() || !extension.compare(picture.extension, Qt::CaseInsensitive);
}

// The path of the first sidecar that is for the picture, and its text. Empty if there is none.
std::pair<QString, QString> firstFor(const PathParts& picture, const QStringList& sidecars)
{
    for (const QString& path : sidecars) {
        std::string content;
        // Oversized files are passed over before they are loaded, and unreadable ones after the
        // attempt; the next candidate then gets its turn.
        if (QFileInfo(path).size() > tvkMaxMetadataSize ||
            tvkReadWholeFile(QFile::encodeName(path), &content))
            continue;
        const QString packet = QString::fromStdString(content);
        if (isFor(packet, path, picture))
            return {path, packet};
    }
    return {};
}

}  // namespace

namespace TVK {

bool addXmpSidecar(const QString& path, const XmpSidecars& kinds, _tvk_metadatentry** list)
{
    const PathParts picture(path);
    if (!picture.extension.compare("xmp", Qt::CaseInsensitive) || !isWanted(path, kinds))
        return false;
    const QByteArray data = firstFor(picture, findSidecars(picture, SidecarSearch::Quick)).second.toUtf8();
    if (data.isEmpty())
        return false;
    _tvk_metadatentry* entry = nullptr;
    if (!tvkMetadataGet(&entry, tvkMetaXmp, true))
        return false;
    if (!tvkMetadataSet(entry, data.constData(), data.size())) {
        tvkFreeMetadata(&entry);
        return false;
    }
    // Linked only when complete, so that a failure above leaves the caller's list as it was.
    entry->Next = *list;
    *list = entry;
    return true;
}

bool writeXmpSidecar(const QString& path, bool replacesExtension,
                     const std::function<void(XmpMeta&, bool)>& change)
{
    const PathParts picture(path);
    if (!picture.extension.compare("xmp", Qt::CaseInsensitive))
        return false;
    // If a sidecar were overlooked because of its case, a second one would be created beside it.
    const QStringList sidecars = findSidecars(picture, SidecarSearch::Thorough);
    QString sidecar = firstFor(picture, sidecars).first;
    std::string old;
    // A name is made up only if there are no candidates: a.jpg gives "a.xmp" or "a.jpg.xmp". If
    // there are some but none is usable, the call ends without overwriting them.
    if (sidecars.isEmpty())
        sidecar = picture.folder + picture.base + (replacesExtension ? "" : '.' + picture.extension) + ".xmp";
    else if (sidecar.isEmpty() || tvkReadWholeFile(QFile::encodeName(sidecar), &old))
        return false;

    // The entry borrows the buffer of old, which must stay unchanged while it is in use. An empty
    // file counts as new.
    const _tvk_metadatentry stored = {tvkMetaXmp, int(old.size()),
                                      reinterpret_cast<unsigned char*>(old.data()), nullptr};
    XmpMeta packet(old.empty() ? nullptr : &stored);
    change(packet, old.empty());
    _tvk_metadatentry* changed = nullptr;
    // toData() must come first because it sets the entry that is written.
    const bool isDone =
        packet.toData(changed) &&
        !tvkWriteWholeFile(
            QFile::encodeName(sidecar),
            withoutWrapper({reinterpret_cast<char*>(changed->Data), changed->Size}).toStdString());
    tvkFreeMetadata(&changed);
    return isDone;
}

}  // namespace TVK
