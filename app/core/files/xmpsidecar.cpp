#include "app/core/files/xmpsidecar.h"

#include <QFileInfo>
#include <QRegularExpression>

#include "app/core/files/rawfiles.h"
#include "app/core/files/sidecarnames.h"
#include "app/core/settings/fileformat.h"
#include "app/core/singleton.h"
#include "app/meta/path.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/edit/wholefile.h"

namespace {

const qint64 largestSidecar = 64 << 20;
const unsigned movies = KindMpeg | KindQuickTime | KindAvi | KindVideo;

bool isWanted(const QString& path, const XmpSidecars& kinds)
{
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

// The extension of the file that a sidecar was made for, empty when it does not tell. The raw file may have
// been renamed since.
QString extensionIn(const QString& packet)
{
    static const QRegularExpression extension(
        R"(photoshop:SidecarForExtension(?:\s*=\s*["']|>)\s*([^"'<\s]+))");
    static const QRegularExpression rawFile(R"(crs:RawFileName(?:\s*=\s*["']|>)[^"'<]*\.([^"'<.\s]+))");
    const QRegularExpressionMatch found = extension.match(packet);
    return found.hasMatch() ? found.captured(1) : rawFile.match(packet).captured(1);
}

// Pictures of different formats can share a base name, and "a.xmp" may tell which of them it is for.
bool isFor(const QString& packet, const QString& sidecar, const PathParts& picture)
{
    const bool hasWholeName =
        !PathParts(sidecar).base.compare(picture.base + '.' + picture.extension, Qt::CaseInsensitive);
    const QString extension = hasWholeName ? QString() : extensionIn(packet);
    if (!extension.isEmpty() && extension.compare(picture.extension, Qt::CaseInsensitive))
        return false;

    const QString key = "xmpMM:PreservedFileName=\"";
    const int start = packet.indexOf(key);
    if (start < 0)
        return true;
    const int nameStart = start + key.size();
    const QString name = packet.mid(nameStart, packet.indexOf('"', nameStart) - nameStart);
    return !QString(name)
                .replace("&amp;", "&")
                .compare(picture.base + '.' + picture.extension, Qt::CaseInsensitive);
}

// A sidecar is written without the xpacket wrapper, which only serves to find packets inside other data.
QByteArray withoutWrapper(const QByteArray& packet)
{
    const QByteArray endTag = "</x:xmpmeta>";
    const int start = packet.indexOf("<x:xmpmeta"), end = packet.lastIndexOf(endTag);
    return start < 0 || end < start ? packet : packet.mid(start, end + endTag.size() + 1 - start);
}

}  // namespace

namespace TVK {

bool addXmpSidecar(const QString& path, const XmpSidecars& kinds, _tvk_metadatentry** list)
{
    const PathParts picture(path);
    if (!picture.extension.compare("xmp", Qt::CaseInsensitive) || !isWanted(path, kinds))
        return false;
    QFile file(findSidecar(picture, SidecarSearch::Quick));
    if (file.fileName().isEmpty() || file.size() > largestSidecar || !file.open(QIODevice::ReadOnly))
        return false;
    const QString packet = QString::fromUtf8(file.readAll());
    if (packet.isEmpty() || !isFor(packet, file.fileName(), picture))
        return false;

    const QByteArray data = packet.toUtf8();
    _tvk_metadatentry* entry = nullptr;
    if (!tvkMetadataGet(&entry, tvkMetaXmp, true))
        return false;
    if (!tvkMetadataSet(entry, data.constData(), data.size())) {
        tvkFreeMetadata(&entry);
        return false;
    }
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
    QString sidecar = findSidecar(picture, SidecarSearch::Thorough);
    std::string old;
    if (sidecar.isEmpty())
        sidecar = picture.folder + picture.base + (replacesExtension ? "" : '.' + picture.extension) + ".xmp";
    else if (QFileInfo(sidecar).size() > largestSidecar ||
             tvkReadWholeFile(QFile::encodeName(sidecar), &old) ||
             !isFor(QString::fromStdString(old), sidecar, picture))
        return false;

    const _tvk_metadatentry stored = {tvkMetaXmp, int(old.size()),
                                      reinterpret_cast<unsigned char*>(old.data()), nullptr};
    XmpMeta packet(old.empty() ? nullptr : &stored);
    change(packet, old.empty());
    _tvk_metadatentry* changed = nullptr;
    const auto text = [&] { return withoutWrapper({reinterpret_cast<char*>(changed->Data), changed->Size}); };
    // A former name of the picture counts only as an attribute, and would then hide the sidecar from it.
    const bool isDone = packet.toData(changed) &&
                        (isFor(text(), sidecar, picture) || packet.toData(changed, false)) &&
                        !tvkWriteWholeFile(QFile::encodeName(sidecar), text().toStdString());
    tvkFreeMetadata(&changed);
    return isDone;
}

}  // namespace TVK
