/*
 * Splits a packet that is too long for one JPEG marker, and merges one packet into another. For a
 * split, the largest properties are taken out of one copy until it fits, while a second copy keeps
 * just those and is cut into parts. An MD5 digest, noted in the main packet and repeated in each
 * part, ties them together. Both operations build their result aside, and touch the packet's entry
 * only once that has succeeded.
 */
#include "app/meta/xmp/xmpparts.h"

#include <QCryptographicHash>
#include <QRegularExpression>
#include <QtEndian>
#include <algorithm>
#include <numeric>

#include "app/meta/xmp/xmpmeta.h"
#include "app/meta/xmp/xmppacket.h"
#include "libtvk/core/metadata/extendedxmp.h"

namespace {

const char noteName[] = "xmpNote.HasExtendedXMP";

QByteArray bigEndian(int value)
{
    QByteArray bytes(4, 0);
    qToBigEndian<quint32>(quint32(value), bytes.data());
    return bytes;
}

// Null when out of memory.
_tvk_metadatentry* partsOf(const QByteArray& extension, const QByteArray& digest, int largestMarker)
{
    // The length of 35 includes the terminating zero, which is part of the marker's name.
    const QByteArray name("http://ns.adobe.com/xmp/extension/", 35);
    // The 8 bytes are the total size and the offset. With a marker of 1000 bytes and a digest of
    // 32, 925 are left for text, so 2000 bytes of text become parts at 0, 925 and 1850.
    const int room = largestMarker - name.size() - digest.size() - 8;
    _tvk_metadatentry* parts = nullptr;
    _tvk_metadatentry** end = &parts;
    for (int at = 0; at < extension.size(); at += room) {
        const QByteArray part =
            name + digest + bigEndian(extension.size()) + bigEndian(at) + extension.mid(at, room);
        if (!tvkMetadataGet(end, tvkMetaExtendedXmp, true) ||
            !tvkMetadataSet(*end, part.constData(), part.size())) {
            tvkFreeMetadata(&parts);
            return nullptr;
        }
        end = &(*end)->Next;
    }
    return parts;
}

// Removes the first properties until the packet has the size. Returns how many, or -1 if it can't be done.
int shorten(XmpMeta& packet, const std::vector<XmpProperty>& properties, int size)
{
    // The first "removed" properties are gone from the packet, and "left" is the estimated size of
    // the others.
    size_t removed = 0, left = 0;
    for (const XmpProperty& property : properties)
        left += property.size;
    // What the markup takes is not known before.
    for (size_t wanted = size_t(size);; wanted = wanted / 4 * 3) {
        // Sizes are estimates, so the real text is measured after each round and the target
        // lowered by a quarter if it is still too long: 60000, 45000, 33750 and so on.
        for (; left > wanted && removed < properties.size(); ++removed) {
            packet.remove(properties[removed]);
            left -= properties[removed].size;
        }
        const QByteArray text = packet.text();
        // The result is 0 if the packet already fits as the toolkit writes it.
        if (!text.isNull() && text.size() <= size)
            return int(removed);
        if (text.isNull() || removed == properties.size())
            return -1;
    }
}

}  // namespace

void splitXmp(_tvk_metadatentry*& list, int largestMarker)
{
    // sizeof counts the terminating zero as well. The 200 bytes are held back for the note, which
    // is added only after shortening.
    const int nameSize = sizeof "http://ns.adobe.com/xap/1.0/", noteSize = 200;
    const int room = largestMarker - nameSize;
    _tvk_metadatentry* const packet = tvkMetadataGet(&list, tvkMetaXmp, false);
    if (!packet || packet->Size <= room)
        return;
    tvkJoinExtendedXmp(&list);
    // Two equal copies: the main one loses the first "moved" properties and the extension loses
    // all others, so each property ends up in exactly one of them.
    XmpMeta main(packet), extension(packet);
    std::vector<XmpProperty> properties = main.properties();
    std::stable_sort(properties.begin(), properties.end(),
                     [](const XmpProperty& a, const XmpProperty& b) { return a.size > b.size; });
    const int moved = shorten(main, properties, room - noteSize);
    if (moved < 0)
        return;
    _tvk_metadatentry* parts = nullptr;
    if (moved > 0) {
        for (size_t i = size_t(moved); i < properties.size(); ++i)
            extension.remove(properties[i]);
        // The wrapper must go before hashing, because the digest has to match the very bytes that
        // are stored in the parts.
        const QByteArray text = withoutWrapper(extension.text());
        const QByteArray digest = QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex().toUpper();
        main.setTag(noteName, digest);
        parts = text.isEmpty() ? nullptr : partsOf(text, digest, largestMarker);
        if (!parts)
            return;
    }
    // A copy of the pointer, as toData() takes a reference. The parts are linked to the list only
    // after this write, so a failure just frees them.
    _tvk_metadatentry* rest = packet;
    if (!main.toData(rest))
        return tvkFreeMetadata(&parts);
    _tvk_metadatentry** end = &packet->Next;
    while (*end)
        end = &(*end)->Next;
    *end = parts;
}

bool addMissingXmp(_tvk_metadatentry* packet, _tvk_metadatentry*& other)
{
    const std::string developSettings = "http://ns.adobe.com/camera-raw-settings/1.0/";
    tvkJoinExtendedXmp(&other);
    XmpMeta to(packet), from(other);
    if (!to.isReadable() || !from.isReadable())
        return false;
    // The note refers to the other list's own parts. Left in, it would count as a missing property
    // and be copied.
    from.setTag(noteName, "");
    const std::vector<XmpProperty> present = to.properties();
    bool hasMore = false;
    for (const XmpProperty& property : from.properties()) {
        // Values are not compared: where both have a property, the packet keeps its own. One
        // develop setting in it is enough to drop all those of the other.
        const bool isPresent = std::any_of(present.begin(), present.end(), [&](const XmpProperty& there) {
            // Half of one set of develop settings would spoil the other.
            return there == property ||
                   (there.schema == developSettings && property.schema == developSettings);
        });
        if (isPresent)
            from.remove(property);
        hasMore |= !isPresent;
    }
    // An extended entry that is still there after joining holds properties that could not be read,
    // so the result is false even if the rest gets merged.
    const bool isWhole = !tvkMetadataGetConst(other, tvkMetaExtendedXmp);
    if (!hasMore)
        return isWhole;
    // Packets about differently named things could not be one.
    static const QRegularExpression subject(R"(rdf:about="[^"]*")");
    const QString added = QString::fromUtf8(from.text()).replace(subject, R"(rdf:about="")");
    const std::string merged = tvkMergeXmp(to.text().toStdString(), added.toStdString());
    _tvk_metadatentry* joined = nullptr;
    // The merged text is parsed again from a temporary entry, and the packet is written only if
    // every step before that worked.
    const bool isDone = !merged.empty() && tvkMetadataGet(&joined, tvkMetaXmp, true) &&
                        tvkMetadataSet(joined, merged.data(), int(merged.size())) &&
                        XmpMeta(joined).toData(packet);
    tvkFreeMetadata(&joined);
    return isDone && isWhole;
}
