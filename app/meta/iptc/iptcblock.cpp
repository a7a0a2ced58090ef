// Reads and writes IPTC records inside a block of image resources. A dataset consists of a marker byte, the
// record number, the dataset number, a length and the value.
#include <QByteArrayList>
#include <QCryptographicHash>
#include <QHash>
#include <QVector>
#include <QtEndian>

#include "app/meta/codepages.h"
#include "app/meta/iptc/imageresources.h"
#include "app/meta/iptc/iptc.h"
#include "app/meta/iptc/iptccoding.h"
#include "app/meta/options.h"
#include "libtvk/api/result.h"
#include "libtvk/core/metadata/measure.h"

namespace {

const char marker = 0x1c;
// With this bit set, the two length bytes do not hold the length itself, but the number of bytes
// after them that do.
const int longValue = 0x8000;

struct Dataset {
    int record, number;
    // Joining the bytes of all datasets and the unparsed rest gives the original data again, so
    // unchanged datasets can be written back exactly.
    QByteArray value, bytes;  // bytes includes the header
    bool isCut;               // truncated: it would swallow anything appended after it

    bool isCharset() const { return record == 1 && number == 90; }
    bool isVersion() const { return number == 0; }
    // Record 2's non-text datasets are the version, the rasterised caption and the preview.
    bool isText() const
    {
        return record == 2 && number != 0 && number != 125 && (number < 200 || number > 202);
    }
    // Ends at the first zero byte, as some values are padded with zeros.
    QByteArray text() const { return QByteArray(value.constData()); }
};

struct Datasets {
    QByteArray data;
    QVector<Dataset> all;
    QByteArray rest;  // unparsed bytes after the last dataset
    bool utf8 = false;
};

// Returns false if the dataset's header is corrupt.
bool readDataset(const QByteArray& data, int at, Dataset* set)
{
    // The shortest header has 5 bytes: marker, record, number and two for the length.
    if (data.size() - at < 5 || data[at] != marker)
        return false;
    int head = 5;
    quint32 length = qFromBigEndian<quint16>(data.constData() + at + 3);
    if (length >= longValue) {
        // After 0x8004, for example, four bytes hold the length: 00 01 00 00 means 65536, and the
        // header has 9 bytes. More than four would not fit into `length`.
        const int lengthBytes = int(length) - longValue;
        head += lengthBytes;
        if (lengthBytes > 4 || data.size() - at < head)
            return false;
        length = 0;
        for (int i = at + 5; i < at + head; ++i)
            length = length << 8 | uchar(data[i]);
    }
    const int left = data.size() - at - head;
    // A value that is too long for the data is shortened to what is left, so the dataset is then
    // the last one.
    set->isCut = length > quint32(left);
    const int size = set->isCut ? left : int(length);
    set->record = uchar(data[at + 1]);
    set->number = uchar(data[at + 2]);
    set->value = data.mid(at + head, size);
    set->bytes = data.mid(at, head + size);
    return true;
}

Datasets split(const QByteArray& data)
{
    Datasets sets;
    sets.data = data;
    int at = 0;
    Dataset set;
    // Whatever follows a corrupt header or exceeds the limit on datasets ends up in `rest`, so
    // that it is preserved.
    while (sets.all.size() < tvkMostIptcDatasets && readDataset(data, at, &set)) {
        // These escape sequences of ISO 2022 announce UTF-8. If there are several such datasets,
        // the last one decides.
        if (set.isCharset())
            sets.utf8 = set.value.startsWith("\x1b%G") || set.value.startsWith("\x1b%/");
        sets.all.append(set);
        at += set.bytes.size();
    }
    sets.rest = data.mid(at);
    return sets;
}

QByteArray compose(int record, int number, const QByteArray& value)
{
    QByteArray head(5, marker);
    head[1] = char(record);
    head[2] = char(number);
    // Up to 32767 bytes fit the short form. From 32768 on, the length field holds 0x8004 and the
    // real length follows in four bytes.
    if (value.size() < longValue) {
        qToBigEndian<quint16>(quint16(value.size()), head.data() + 3);
    } else {
        head.resize(9);
        qToBigEndian<quint16>(longValue + 4, head.data() + 3);
        qToBigEndian<quint32>(quint32(value.size()), head.data() + 5);
    }
    return head + value;
}

QByteArray blockOf(const _tvk_metadatentry* entry)
{
    // Does not copy, so the result is valid only as long as the entry keeps its data. Editing it
    // makes a copy first.
    return QByteArray::fromRawData(reinterpret_cast<const char*>(entry->Data), entry->Size);
}

// The first block with IPTC; a file may hold several blocks.
const _tvk_metadatentry* findIptc(const _tvk_metadatentry* list, ResourcePlace* place)
{
    // On success, the offsets in `place` refer to the block of the returned entry.
    for (; list; list = list->Next)
        if (list->Type == tvkMetaIptc && isResourceBlock(blockOf(list)) &&
            findResource(blockOf(list), iptcResource, place))
            return list;
    return nullptr;
}

const _tvk_metadatentry* findBlock(const _tvk_metadatentry* list)
{
    // Takes a block without IPTC as well, so that new records can join the resources already
    // there.
    while (list && (list->Type != tvkMetaIptc || !isResourceBlock(blockOf(list))))
        list = list->Next;
    return list;
}

QByteArrayList valuesOf(const IPTC_DATA& record, int number)
{
    // An absent text gives an empty list, which makes the Rewriter drop the dataset.
    QByteArrayList texts;
    if (const IPTC_LIST* list = IPTCGetList(&record, number))
        for (int i = 0; i < list->Count; ++i)
            texts.append(list->Texts[i]);
    else if (record.Texts[number])
        texts.append(record.Texts[number]);
    return texts;
}

// Builds the new IPTC data from the old ones and a record.
class Rewriter {
public:
    // The coding is that of the old data.
    Rewriter(const Datasets& old, IptcCoding coding, const IPTC_DATA& record)
        : m_old(old),
          m_page(coding.page),
          m_toUtf8(record.Utf8 && !old.utf8),
          m_fromUtf8(old.utf8 && !record.Utf8)
    {
        // The old texts, converted to the encoding of the record, since the two could not be
        // compared otherwise.
        QByteArrayList before[256];
        for (const Dataset& set : old.all)
            if (set.isText() && !set.text().isEmpty())
                before[set.number].append(recoded(set.text()));
        // Lists are compared item by item. Of the other datasets, IPTCRead() joins repeated ones
        // with semicolons, so "a" and "b" must equal the record's "a;b" here. A record that was
        // read and not changed thus leaves them as two datasets.
        for (int number = 0; number < 256; ++number) {
            m_values[number] = valuesOf(record, number);
            m_same[number] = IPTCGetList(&record, number)
                                 ? m_values[number] == before[number]
                                 : m_values[number].join() == before[number].join(';');
        }
        if (m_toUtf8 && coding.decoding == Decoding::Guessed)
            keepCoding();
    }

    // Returns empty data if only version and character set datasets would remain.
    QByteArray run()
    {
        // The old datasets are taken in their order, and take() marks the texts it has dealt with.
        // What composed() still returns afterwards are datasets that the old data did not have.
        for (const Dataset& set : m_old.all)
            take(set);
        QByteArray added;
        for (int number = 1; number < 256; ++number)
            added += composed(number);
        // Equal ends mean that the output has nothing from record 2 yet, so its version dataset
        // goes first.
        if (!added.isEmpty() && m_textEnd == m_frontEnd)
            added.prepend(compose(2, 0, QByteArray("\0\4", 2)));
        // The texts are inserted before the character set below. m_frontEnd is never behind
        // m_textEnd, so it stays valid, whereas the reverse order would shift m_textEnd.
        m_out.insert(m_textEnd, added);
        // A rest of nothing but zeros is padding and does not count as content.
        if (!m_hasContent && added.isEmpty() && m_old.rest.count('\0') == m_old.rest.size())
            return {};
        if (m_toUtf8)
            m_out.insert(m_frontEnd, compose(1, 90, "\x1b%G"));
        return m_out + m_old.rest;
    }

private:
    // Texts in an unknown code page stay as they are if the new ones fit beside them.
    void keepCoding()
    {
        // Leads from each old text in UTF-8 back to its original bytes. recoded() converts only
        // while m_toUtf8 is set, so that flag is cleared last.
        QHash<QByteArray, QByteArray> stored;
        for (const Dataset& set : m_old.all)
            if (set.isText())
                stored[recoded(set.text())] = set.text();
        QByteArrayList values[256];
        for (int number = 0; number < 256; ++number)
            for (const QByteArray& value : m_values[number]) {
                values[number] += stored.value(value, value);
                // A changed dataset with a new text that is not ASCII needs UTF-8. Returning here
                // leaves m_values and m_toUtf8 as they were, and everything is converted. If only
                // "Rome" is added to old texts in an unknown code page, both can stay together,
                // and the old bytes are kept.
                if (!m_same[number] && !isAscii(value) && !stored.contains(value))
                    return;
            }
        std::swap(m_values, values);
        m_toUtf8 = false;
    }

    void take(const Dataset& set)
    {
        // The old declaration would be wrong after a change of encoding. run() adds a new one if
        // the result is UTF-8.
        if (set.isCharset() && (m_toUtf8 || m_fromUtf8))
            return;
        const int before = m_out.size();
        // Datasets that are not text are copied as they are. A changed text is written with all
        // its new values where its first dataset was, and later datasets of that number add
        // nothing. An unchanged text keeps its bytes unless the encoding changes.
        if (!set.isText())
            m_out += set.bytes;
        else if (!m_same[set.number])
            m_out += composed(set.number);
        else
            m_out += m_toUtf8 || m_fromUtf8 ? compose(2, set.number, recoded(set.value)) : set.bytes;
        // Set after composed(), which returns nothing once it is set. Only texts count, as the
        // same number in another record is a different dataset.
        m_done[set.number] |= set.isText();
        m_hasContent |= m_out.size() > before && !set.isCharset() && !set.isVersion();
        // A cut dataset does not move the ends, so new datasets are inserted in front of it.
        if (set.record < 2 && !set.isCut)
            m_frontEnd = m_out.size();
        if (set.record <= 2 && !set.isCut)
            m_textEnd = m_out.size();
    }

    QByteArray recoded(const QByteArray& text) const
    {
        // At most one of the two flags is set. Old text is decoded with the page found for it,
        // while text that leaves UTF-8 gets the code page from the options.
        if (m_toUtf8)
            return fromCodePage(text, m_page).toUtf8();
        return m_fromUtf8 ? toCodePage(QString::fromUtf8(text), metaOptions.iptcCodePage) : text;
    }

    // Encodes all values of a dataset. They are written once, at the position of the first old one.
    QByteArray composed(int number)
    {
        QByteArray sets;
        if (!m_done[number])
            for (const QByteArray& value : m_values[number])
                sets += compose(2, number, value);
        return sets;
    }

    // A reference, so the old data must outlive the Rewriter.
    const Datasets& m_old;
    const int m_page;
    // Not constant like its counterpart, because keepCoding() may decide against the conversion.
    bool m_toUtf8;
    const bool m_fromUtf8;
    QByteArrayList m_values[256];
    // Whether the record has the same texts as the old data.
    bool m_same[256];
    bool m_done[256] = {};
    bool m_hasContent = false;
    QByteArray m_out;
    int m_frontEnd = 0, m_textEnd = 0;  // where new datasets of the records 1 and 2 belong
};

void removeEntry(_tvk_metadatentry** list, const _tvk_metadatentry* entry)
{
    // Moves along the links themselves, so the first entry needs no special case. The entry must
    // be in the list.
    while (*list != entry)
        list = &(*list)->Next;
    _tvk_metadatentry* alone = *list;
    *list = alone->Next;
    // Unlinked first, so that the entries after it are not handed over to be freed.
    alone->Next = nullptr;
    tvkFreeMetadata(&alone);
}

// Appends at the end: an existing entry of the same type might not be a block of image resources.
_tvk_metadatentry* addEntry(_tvk_metadatentry** list)
{
    while (*list)
        list = &(*list)->Next;
    return tvkMetadataGet(list, tvkMetaIptc, true);
}

// Returns the stored digest of the IPTC data, or null. Sets *due to the digest of the current data.
unsigned char* findDigest(const _tvk_metadatentry* list, QByteArray* due)
{
    ResourcePlace iptc, digest;
    const _tvk_metadatentry* const entry = findIptc(list, &iptc);
    // The digest is looked for only in the block that holds the IPTC data.
    if (!entry || !findResource(blockOf(entry), iptcDigestResource, &digest))
        return nullptr;
    *due = QCryptographicHash::hash(blockOf(entry).mid(iptc.data, iptc.size), QCryptographicHash::Md5);
    // An MD5 digest has 16 bytes, and a resource of another size is not accepted. The pointer
    // leads into the entry itself, so the digest can be overwritten in place.
    return digest.size == due->size() ? entry->Data + digest.data : nullptr;
}

}  // namespace

bool IPTCExist(const _tvk_metadatentry* list)
{
    ResourcePlace place;
    // True as soon as the resource exists, even if it holds no texts.
    return findIptc(list, &place);
}

void IPTCRead(const _tvk_metadatentry* list, IPTC_DATA* record)
{
    ResourcePlace place;
    const _tvk_metadatentry* const entry = findIptc(list, &place);
    const Datasets sets = split(entry ? blockOf(entry).mid(place.data, place.size) : QByteArray());
    QByteArrayList texts[256];
    for (const Dataset& set : sets.all) {
        if (!set.isText() || set.text().isEmpty())
            continue;
        // List datasets are added one by one, while repeated single ones are collected and joined
        // with semicolons below.
        if (IPTC_LIST* values = IPTCGetList(record, set.number))
            IPTCAddList(&values->Texts, &values->Count, set.text());
        else
            texts[set.number].append(set.text());
    }
    for (int number = 0; number < 256; ++number)
        IPTCSetText(record, number, texts[number].join(';'));
    // The bytes are not converted, so whoever uses the texts needs this flag to decode them.
    record->Utf8 = sets.utf8;
}

short IPTCCreate(_tvk_metadatentry** list, const IPTC_DATA* record)
{
    ResourcePlace place;
    const _tvk_metadatentry* old = findIptc(*list, &place);
    const Datasets before = split(old ? blockOf(old).mid(place.data, place.size) : QByteArray());
    IPTC_DATA stored = {};
    // The texts are read as they are stored, because the coding has to be found from the old ones
    // and not from the new record.
    IPTCRead(*list, &stored);
    const IptcCoding coding = iptcCoding(*list, stored);
    IPTCFree(&stored);
    const QByteArray after = Rewriter(before, coding, *record).run();
    // Leaves the list untouched if nothing changed, which includes an empty record where there was
    // no IPTC. After a change the digest is still the old one, until IPTCMarkSynchronized() is
    // called.
    if (after == before.data)
        return tvkOk;
    if (!old)
        old = findBlock(*list);
    QByteArray block = old ? blockOf(old) : emptyResourceBlock();
    setResource(&block, iptcResource, after);
    // Nothing but the header is left, so the whole entry goes. Other resources in the block would
    // keep it.
    if (block == emptyResourceBlock()) {
        if (old)
            removeEntry(list, old);
        return tvkOk;
    }
    _tvk_metadatentry* const entry = old ? const_cast<_tvk_metadatentry*>(old) : addEntry(list);
    // A failed allocation of either the entry or its data is reported as lack of memory.
    return entry && tvkMetadataSet(entry, block.constData(), block.size()) ? tvkOk : tvkNoMemory;
}

void IPTCMarkSynchronized(_tvk_metadatentry* list)
{
    QByteArray due;
    // Same length as the stored digest, as findDigest() has checked, so the block keeps its size.
    if (unsigned char* const digest = findDigest(list, &due))
        memcpy(digest, due.constData(), size_t(due.size()));
}

bool IPTCIsSynchronized(const _tvk_metadatentry* list)
{
    QByteArray due;
    const unsigned char* const digest = findDigest(list, &due);
    // Without a digest the answer is false, so a caller cannot tell a missing one from one that
    // does not match.
    return digest && !memcmp(digest, due.constData(), size_t(due.size()));
}
