/*
 * Walks through blocks of image resources and edits them in place. measure() works out the extent
 * of one resource from its header, and the searches step from the end of one to the start of the
 * next. The position found is then used to cut out, replace or insert bytes. The functions that
 * take a metadata list apply this to each of its resource blocks.
 */
#include "app/meta/iptc/imageresources.h"

#include <QtEndian>
#include <numeric>

namespace {

// The length of 14 includes the zero byte that ends the literal.
const QByteArray header("Photoshop 3.0", 14);

bool hasSignature(const QByteArray& block, int at)
{
    for (const char* signature : {"8BIM", "PHUT", "AgHg", "DCSR", "MeSa"})
        if (!qstrncmp(block.constData() + at, signature, 4))
            return true;
    return false;
}

// Fills in place for the resource at place->start. Returns false if there is no complete resource header.
bool measure(const QByteArray& block, ResourcePlace* place)
{
    const int left = block.size() - place->start;
    if (left < 12 || !hasSignature(block, place->start))
        return false;
    const int nameLength = uchar(block[place->start + 6]);
    // Signature and number take 6 bytes and the size 4. Between them is the name with its length
    // byte, padded to an even length: no name takes 2 bytes, 3 characters take 4, and 4 characters
    // take 6. The shortest header thus has 12 bytes.
    const int head = 6 + ((nameLength + 2) & ~1) + 4;
    if (head > left)
        return false;
    place->data = place->start + head;
    const quint32 size = qFromBigEndian<quint32>(block.constData() + place->data - 4);
    const int available = block.size() - place->data;
    // Compared as unsigned, so that a huge size counts as cut instead of becoming a negative int.
    place->cut = size > quint32(available);
    place->size = place->cut ? available : int(size);
    place->end = place->data + place->size;
    // Data are padded to an even length, which some programs forget.
    if (place->size % 2 && place->end < block.size() && !hasSignature(block, place->end))
        ++place->end;
    return true;
}

}  // namespace

bool isResourceBlock(const QByteArray& block)
{
    return block.startsWith(header);
}

QByteArray emptyResourceBlock()
{
    return header;
}

bool findResource(const QByteArray& block, int number, ResourcePlace* place)
{
    const int first = header.size();
    // Some PNG files hold the bare IPTC records.
    if (number == iptcResource && block.mid(first, 1) == "\x1c") {
        *place = {first, block.size(), first, block.size() - first, false};
        return true;
    }
    *place = {first, first, first, 0, false};
    while (measure(block, place)) {
        if (qFromBigEndian<quint16>(block.constData() + place->start + 4) == number)
            return true;
        if (place->cut)  // a resource appended after it would be read as its data
            break;
        place->start = place->end;
    }
    // The insertion point is behind the last complete resource, in front of a cut one or of
    // corrupt data.
    place->end = place->start;
    return false;
}

void setResource(QByteArray* block, int number, const QByteArray& data)
{
    ResourcePlace place;
    const bool found = findResource(*block, number, &place);
    if (data.isEmpty()) {
        // If the resource was not found, both ends are equal and nothing is removed.
        block->remove(place.start, place.end - place.start);
        return;
    }
    // Signature, two bytes for the number and an empty name.
    QByteArray resource("8BIM\0\0\0\0", 8);
    qToBigEndian<quint16>(quint16(number), resource.data() + 4);
    // Keeps the old signature, number and name, but not the size. Bare IPTC records have no header
    // (data equals start), so they get the new one and become a proper resource.
    if (found && place.data - place.start >= 12)  // the old one may have a name
        resource = block->mid(place.start, place.data - 4 - place.start);
    // The size does not count the padding byte added below.
    QByteArray size(4, 0);
    qToBigEndian<quint32>(quint32(data.size()), size.data());
    resource += size + data;
    if (data.size() % 2)
        resource += '\0';
    block->replace(place.start, place.end - place.start, resource);
}

bool hasClippingPath(const _tvk_metadatentry* list)
{
    for (; (list = tvkMetadataGetConst(list, tvkMetaIptc)); list = list->Next) {
        // Refers to the entry's bytes without copying them, which suffices for reading.
        const QByteArray block = QByteArray::fromRawData(reinterpret_cast<char*>(list->Data), list->Size);
        ResourcePlace place = {header.size(), 0, 0, 0, false};
        // A cut resource reaches to the end of the block, so the next measure() fails and ends the
        // loop.
        for (; isResourceBlock(block) && measure(block, &place); place.start = place.end) {
            const int number = qFromBigEndian<quint16>(block.constData() + place.start + 4);
            if (number >= firstPathResource && number <= lastPathResource)
                return true;
        }
    }
    return false;
}

bool removeResources(_tvk_metadatentry* list, const std::vector<int>& numbers)
{
    for (; (list = tvkMetadataGet(&list, tvkMetaIptc, false)); list = list->Next) {
        QByteArray block(reinterpret_cast<const char*>(list->Data), list->Size);
        if (!isResourceBlock(block))
            continue;
        // Searches again after each removal, because the offsets have moved and a number may occur
        // more than once.
        for (const int number : numbers)
            for (ResourcePlace place; findResource(block, number, &place);)
                block.remove(place.start, place.end - place.start);
        // Only blocks that became shorter are stored. On failure, the blocks before this one have
        // already been changed.
        if (block.size() < list->Size && !tvkMetadataSet(list, block.constData(), block.size()))
            return false;
    }
    return true;
}

bool removeClippingPaths(_tvk_metadatentry* list)
{
    // The 998 numbers from 2000 to 2997, to which the name of the clipping path is added.
    std::vector<int> numbers(lastPathResource + 1 - firstPathResource);
    std::iota(numbers.begin(), numbers.end(), int(firstPathResource));
    numbers.push_back(pathNameResource);
    return removeResources(list, numbers);
}
