/*
 * Condenses a TVK_FILEINFO into PictureFacts and later presents those facts as a TVK_FILEINFO
 * again. On the way in, EXIF is stripped, IPTC is reduced to one resource plus its decoded texts,
 * and XMP is compressed. On the way out, PictureRecord unpacks the XMP and links the non-empty
 * blocks into a metadata list that points into the facts and into its own XMP buffer.
 */
#include "app/filelist/items/picturefacts.h"

#include "app/meta/iptc/imageresources.h"
#include "app/meta/iptc/iptchelper.h"
#include "libtvk/core/exif/exif.h"

namespace {

const int fastPacking = 1;
const int mostKept = 1 << 20;  // bytes per kind of metadata

QByteArray dataOf(const _tvk_metadatentry& entry)
{
    return QByteArray(reinterpret_cast<const char*>(entry.Data), entry.Size);
}

QByteArray dataOf(const _tvk_metadatentry* list, int type)
{
    // A missing entry and one larger than mostKept (1,048,576 bytes) both give an empty array, so
    // callers treat them alike.
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(list, type);
    return entry && entry->Size <= mostKept ? dataOf(*entry) : QByteArray();
}

QByteArray smallExif(const _tvk_metadatentry* list)
{
    // This is a private copy, so stripping leaves the loader's own metadata untouched. The result
    // is copied from entry rather than returned as data, because its Size reflects what was
    // removed.
    QByteArray data = dataOf(list, tvkMetaExif);
    if (data.isEmpty())
        return data;
    auto* const bytes = reinterpret_cast<unsigned char*>(data.data());
    _tvk_metadatentry entry = {tvkMetaExif, data.size(), bytes, nullptr};
    EXIFRemove(&entry, ExifPartThumbnail | ExifPartInterop | ExifPartMakerNote);
    return dataOf(entry);
}

// Keeps only the IPTC resource; the other image resources are previews, paths and the like.
QByteArray smallIptc(const _tvk_metadatentry* list)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(list, tvkMetaIptc);
    const QByteArray block = entry ? dataOf(*entry) : QByteArray();
    ResourcePlace place;
    // The limit applies to the IPTC resource alone, so a large block full of previews can still
    // yield its texts.
    if (!isResourceBlock(block) || !findResource(block, iptcResource, &place) || place.size > mostKept)
        return {};
    QByteArray texts = emptyResourceBlock();
    setResource(&texts, iptcResource, block.mid(place.data, place.size));
    return texts;
}

QString decodedIptc(const _tvk_metadatentry* list)
{
    // Dataset and length each take one QChar, hence the 65535 limit on a text. Dataset 25 with
    // "sea" is stored as 25, 3, s, e, a, and anyIptcText() then moves on by 2 + 3.
    const int datasets = 256, toUtf8 = 1, longest = 0xffff;
    IPTC_DATA record = {};
    IptcHelper::get(list, &record, toUtf8);
    QString texts;
    for (int dataset = 0; dataset < datasets; ++dataset)
        for (const QString& text : IptcHelper::getValues(record, dataset))
            texts.append(QChar(dataset)).append(QChar(qMin(text.size(), longest))).append(text.left(longest));
    IPTCFree(&record);
    texts.squeeze();
    return texts;
}

}  // namespace

PictureFacts::PictureFacts(const TVK_FILEINFO& info)
    : width(info.Width),
      height(info.Height),
      format(info.Format),
      xdpi(info.Xdpi),
      ydpi(info.Ydpi),
      bitsPerComponent(info.BitsPerComponent),
      componentsPerPixel(info.ComponentsPerPixel),
      flags(info.PictureFlags),
      description(info.Description),
      comment(info.Comment, int(qstrnlen(info.Comment, mostKept))),
      exif(smallExif(info.Metadata)),
      iptc(smallIptc(info.Metadata))
{
    const QByteArray packet = dataOf(info.Metadata, tvkMetaXmp);
    if (!packet.isEmpty())
        m_packedXmp = qCompress(packet, fastPacking);
    m_packedXmp.squeeze();  // qCompress() reserves room for the uncompressed size
    iptc.squeeze();
    if (!iptc.isEmpty())
        m_iptcTexts = decodedIptc(info.Metadata);
}

// The unpacked XMP is a member because the metadata entry points into it for as long as this
// object lives.
PictureRecord::PictureRecord(const PictureFacts& facts) : m_xmp(facts.hasXmp() ? facts.xmp() : QByteArray())
{
    add(tvkMetaExif, facts.exif);
    add(tvkMetaIptc, facts.iptc);
    add(tvkMetaXmp, m_xmp);

    const int64_t filled = 1;
    m_info.FileSize = filled;
    m_info.Format = facts.format;
    m_info.Width = facts.width;
    m_info.Height = facts.height;
    m_info.Xdpi = facts.xdpi;
    m_info.Ydpi = facts.ydpi;
    m_info.BitsPerComponent = facts.bitsPerComponent;
    m_info.ComponentsPerPixel = facts.componentsPerPixel;
    m_info.PictureFlags = facts.flags;
    // Cuts a description that is too long and still ends it with a null.
    qstrncpy(m_info.Description, facts.description, sizeof m_info.Description);
    m_info.Comment = facts.comment.isEmpty() ? nullptr : const_cast<char*>(facts.comment.constData());
    m_info.Metadata = m_count ? m_entries : nullptr;
}

void PictureRecord::add(int type, const QByteArray& data)
{
    // Empty blocks get no entry, so the list has no gaps. The constructor calls this three times,
    // which m_entries has just enough room for.
    if (data.isEmpty())
        return;
    auto* const bytes = reinterpret_cast<unsigned char*>(const_cast<char*>(data.constData()));
    m_entries[m_count] = {type, data.size(), bytes, nullptr};
    if (m_count)
        m_entries[m_count - 1].Next = &m_entries[m_count];
    ++m_count;
}
