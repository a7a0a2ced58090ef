/*
 * Reads and replaces the IPTC block and XMP packet of a picture file. byFormat() looks at the
 * first bytes and runs the routine for JPEG, PNG or TIFF. SaveIPTC() goes through both directions:
 * it loads the present metadata into a list, puts the new record into it and writes the resulting
 * block back. A TIFF file keeps IPTC records in a tag of their own beside the image resources, so
 * they are merged into one block on loading and separated again on saving.
 */
#include "app/meta/savemetadata.h"

#include <QFile>
#include <QFileInfo>

#include "app/meta/iptc/imageresources.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "libtvk/api/result.h"
#include "libtvk/edit/edit.h"

namespace {

// Many instrument formats use the TIFF structure, but their readers depend on a specific layout.
bool isPlainTiff(const char* path)
{
    TVK_FILEINFO info = {};
    if (tvkFileInformation(path, -1, 0, &info))
        return false;
    const bool isPlain = info.Format == tvkFormatGetIndex("tiff");
    tvkFileInformationFree(&info);
    return isPlain;
}

QByteArray iptcRecordsOf(const QByteArray& block)
{
    // Gives the bare records without the resource's header. A missing resource and an empty one
    // look the same to the callers.
    ResourcePlace place;
    return findResource(block, iptcResource, &place) ? block.mid(place.data, place.size) : QByteArray();
}

bool addEntry(_tvk_metadatentry** list, int type, const QByteArray& data)
{
    _tvk_metadatentry* const entry = tvkMetadataGet(list, type, true);
    return entry && tvkMetadataSet(entry, data.constData(), data.size());
}

// The IPTC tag takes precedence over the copy in the resources, as it does when loading.
short loadFromTiff(const char* path, _tvk_metadatentry** list)
{
    tvkTiffBlocks blocks;
    if (const short failure = tvkTIFFGetBlocks(path, &blocks))
        return failure;
    // The TIFF tag holds the resources without the block's header, which findResource() and
    // setResource() work with here. setIptcBlock() strips it again.
    QByteArray block = emptyResourceBlock() + QByteArray::fromStdString(blocks.resources);
    const QByteArray records = QByteArray::fromStdString(blocks.iptc);
    // The tag is often padded to whole words, which the digest in the resources does not cover.
    const bool isSame = records == iptcRecordsOf(block).leftJustified(records.size(), '\0');
    // A copy of 21 bytes equals a tag of 24 that ends in three zeros, and the resources stay
    // untouched. With an empty tag the copy is the only source and is kept.
    if (!records.isEmpty() && !isSame)
        setResource(&block, iptcResource, records);
    const bool isDone =
        (block == emptyResourceBlock() || addEntry(list, tvkMetaIptc, block)) &&
        (blocks.xmp.empty() || addEntry(list, tvkMetaXmp, QByteArray::fromStdString(blocks.xmp)));
    return isDone ? tvkOk : tvkNoMemory;
}

// Updates the copy of the IPTC records in the resources only if there was one.
void setIptcBlock(tvkTiffBlocks& blocks, QByteArray block)
{
    const QByteArray header = emptyResourceBlock();
    // This must be known before blocks.resources is overwritten below, and the records must be
    // taken out before their resource is cleared.
    const bool hadCopy = !iptcRecordsOf(header + QByteArray::fromStdString(blocks.resources)).isEmpty();
    blocks.iptc = iptcRecordsOf(block).toStdString();
    if (!hadCopy)
        setResource(&block, iptcResource, {});
    blocks.resources = block.mid(header.size()).toStdString();
    // Pad the tag: if there are resources too, a shorter one is ignored as a leftover.
    const size_t shortest = 20;
    // A tag of 12 bytes gets 8 zeros appended; one of 20 or more keeps its length.
    if (!blocks.iptc.empty() && !blocks.resources.empty() && !hadCopy)
        blocks.iptc.resize(std::max(blocks.iptc.size(), shortest));
}

// Dispatches on the file's content, since the extension may be wrong.
template <class ForJpeg, class ForPng, class ForTiff>
short byFormat(const char* path, const ForJpeg& forJpeg, const ForPng& forPng, const ForTiff& forTiff)
{
    QFile file(QFile::decodeName(path));
    // Folders and pipes are refused before open(), which could block on a pipe.
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly))
        return tvkCannotOpen;
    const QByteArray head = file.read(4);
    file.close();
    if (head.startsWith("\xFF\xD8"))
        return forJpeg();
    if (head == "\x89PNG")
        return forPng();
    return isPlainTiff(path) ? forTiff() : short(tvkNoFormat);
}

}  // namespace

bool isFirstPacket(const _tvk_metadatentry* list, const void* xmp, int size)
{
    const _tvk_metadatentry* const first = tvkMetadataGetConst(list, tvkMetaXmp);
    // The sizes are compared first, so that memcmp() stays within the stored packet. Equal
    // properties in another notation count as a different packet.
    return first && first->Size == size && !memcmp(first->Data, xmp, size_t(size));
}

short LoadIPTC_XMP(const char* path, _tvk_metadatentry** list)
{
    return byFormat(
        path, [&] { return tvkJPEGGetIPTC(path, list); }, [&] { return tvkPNGGetIPTC(path, list); },
        [&] { return loadFromTiff(path, list); });
}

short SaveIPTC_XMP(const char* path, const unsigned char* block, int length, const void* xmp, int size)
{
    // An empty packet therefore means "leave unchanged", not "remove", because the handlers below
    // test only the pointer.
    if (size <= 0)
        xmp = nullptr;
    const auto intoJpeg = [&] {
        static const char signature[] = "http://ns.adobe.com/xap/1.0/";
        // sizeof counts the terminating zero, which belongs to the signature in a JPEG segment: 28
        // characters make 29 bytes.
        const QByteArray packet =
            QByteArray(signature, sizeof signature) + QByteArray(static_cast<const char*>(xmp), size);
        return tvkJPEGSetIPTC(path, block, length, xmp ? packet.constData() : nullptr, packet.size(), nullptr,
                              0);
    };
    const auto intoPng = [&] { return tvkPNGSetIPTC(path, block, length, xmp, size); };
    const auto intoTiff = [&] {
        return tvkTIFFEditBlocks(path, [&](tvkTiffBlocks& blocks) {
            if (block)
                setIptcBlock(blocks, QByteArray(reinterpret_cast<const char*>(block), length));
            if (xmp)
                blocks.xmp.assign(static_cast<const char*>(xmp), size_t(size));
        });
    };
    return byFormat(path, intoJpeg, intoPng, intoTiff);
}

short SaveXmp(const char* path, const void* xmp, int size)
{
    return SaveIPTC_XMP(path, nullptr, 0, xmp, size);
}

short SaveIPTC(const char* path, const IPTC_DATA* record, const void* xmp, int size)
{
    _tvk_metadatentry* list = nullptr;
    short failure = LoadIPTC_XMP(path, &list);
    // Evaluated before IPTCCreate() changes the list. If the packet is the one already in the
    // file, only the IPTC changes, and the two no longer count as in sync.
    const bool staysInStep = IPTCIsSynchronized(list) && size > 0 && xmp && !isFirstPacket(list, xmp, size);
    if (!failure)
        failure = IPTCCreate(&list, record);
    if (staysInStep)
        IPTCMarkSynchronized(list);
    if (!failure) {
        // A null block would leave the old IPTC in the file. Removing it takes a valid pointer
        // with length 0.
        const unsigned char nothing[1] = {};
        const _tvk_metadatentry* const block = tvkMetadataGetConst(list, tvkMetaIptc);
        failure = SaveIPTC_XMP(path, block ? block->Data : nothing, block ? block->Size : 0, xmp, size);
    }
    tvkFreeMetadata(&list);
    return failure;
}
