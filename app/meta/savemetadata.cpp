#include "app/meta/savemetadata.h"

#include <QFile>
#include <QFileInfo>

#include "libtvk/api/result.h"
#include "libtvk/edit/edit.h"

namespace {

// By the file's content: the extension may be wrong.
template <class ForJpeg, class ForPng>
short byFormat(const char* path, const ForJpeg& forJpeg, const ForPng& forPng)
{
    QFile file(QFile::decodeName(path));
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly))
        return tvkCannotOpen;
    const QByteArray head = file.read(4);
    file.close();
    if (head.startsWith("\xFF\xD8"))
        return forJpeg();
    return head == "\x89PNG" ? forPng() : short(tvkNoFormat);
}

}  // namespace

bool isFirstPacket(const _tvk_metadatentry* list, const void* xmp, int size)
{
    const _tvk_metadatentry* const first = tvkMetadataGetConst(list, tvkMetaXmp);
    return first && first->Size == size && !memcmp(first->Data, xmp, size_t(size));
}

short LoadIPTC_XMP(const char* path, _tvk_metadatentry** list)
{
    return byFormat(
        path, [&] { return tvkJPEGGetIPTC(path, list); }, [&] { return tvkPNGGetIPTC(path, list); });
}

short SaveIPTC_XMP(const char* path, const unsigned char* block, int length, const void* xmp, int size)
{
    if (size <= 0)
        xmp = nullptr;
    const auto intoJpeg = [&] {
        static const char signature[] = "http://ns.adobe.com/xap/1.0/";
        const QByteArray packet =
            QByteArray(signature, sizeof signature) + QByteArray(static_cast<const char*>(xmp), size);
        return tvkJPEGSetIPTC(path, block, length, xmp ? packet.constData() : nullptr, packet.size(), nullptr,
                              0);
    };
    return byFormat(path, intoJpeg, [&] { return tvkPNGSetIPTC(path, block, length, xmp, size); });
}

short SaveXmp(const char* path, const void* xmp, int size)
{
    return SaveIPTC_XMP(path, nullptr, 0, xmp, size);
}

short SaveIPTC(const char* path, const IPTC_DATA* record, const void* xmp, int size)
{
    _tvk_metadatentry* list = nullptr;
    short failure = LoadIPTC_XMP(path, &list);
    const bool staysInStep = IPTCIsSynchronized(list) && size > 0 && xmp && !isFirstPacket(list, xmp, size);
    if (!failure)
        failure = IPTCCreate(&list, record);
    if (staysInStep)
        IPTCMarkSynchronized(list);
    if (!failure) {
        const unsigned char nothing[1] = {};
        const _tvk_metadatentry* const block = tvkMetadataGetConst(list, tvkMetaIptc);
        failure = SaveIPTC_XMP(path, block ? block->Data : nothing, block ? block->Size : 0, xmp, size);
    }
    tvkFreeMetadata(&list);
    return failure;
}
