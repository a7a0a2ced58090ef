#include "libtvk/formats-outside/heif/items.h"

#include <algorithm>
#include <set>

#include "libtvk/core/io/bytewriter.h"

namespace {

uint32_t idAt(FileBytes& file, int64_t at, int size)
{
    return size == 2 ? file.u16(at) : file.u32(at);
}

void putId(ByteWriter& out, uint32_t id, int size)
{
    size == 2 ? out.be16(int(id)) : out.be32(id);
}

std::string copy(FileBytes& file, int64_t from, int64_t end)
{
    std::string bytes;
    while (from < end && from < file.size()) {
        bytes += file.piece(from, end - from);
        from += FileBytes::largestPiece;
    }
    return bytes;
}

struct Owners {
    uint32_t primary = 0;
    std::set<uint32_t> unknown;  // to older versions of libheif
};

Owners ownersIn(FileBytes& file, const Box& meta)
{
    Owners owners;
    tvkEachBox(file, meta.start + 4, meta.end, [&](const Box& box) {
        if (box.type == be32Of("pitm"))
            owners.primary = heifPrimary(file, box);
        else if (box.type == be32Of("iinf"))
            heifEachItem(file, box, [&](const HeifItem& item) {
                if (item.type == be32Of("tmap"))
                    owners.unknown.insert(item.id);
            });
    });
    return owners;
}

uint32_t mainOne(const std::vector<uint32_t>& pictures, const Owners& owners)
{
    uint32_t first = owners.primary;
    for (size_t i = pictures.size(); i-- > 0;) {
        if (pictures[i] == owners.primary)
            return owners.primary;
        if (!owners.unknown.count(pictures[i]))
            first = pictures[i];
    }
    return first;
}

std::string withOneEach(FileBytes& file, const Box& references, const Owners& owners)
{
    const int idSize = file.u8(references.start) == 0 ? 2 : 4;
    ByteWriter entries;
    heifEachReference(file, references, [&](const HeifReference& reference) {
        std::vector<uint32_t> to = reference.to;
        if (!to.empty() && tvkIsListed(reference.type, "auxl thmb cdsc"))
            to = {mainOne(to, owners)};
        entries.be32(uint32_t(8 + idSize + 2 + idSize * int(to.size())));
        entries.be32(reference.type);
        putId(entries, reference.from, idSize);
        entries.be16(int(to.size()));
        for (const uint32_t id : to)
            putId(entries, id, idSize);
    });
    ByteWriter box;
    box.be32(uint32_t(12 + entries.size()));
    box.be32(references.type);
    box.be32(file.u32(references.start));
    box.put(entries.data(), entries.size());
    return std::string(reinterpret_cast<const char*>(box.data()), box.size());
}

}  // namespace

void heifEachItem(FileBytes& file, const Box& list, const std::function<void(const HeifItem&)>& visit)
{
    const bool isShort = file.u8(list.start) == 0;
    tvkEachBox(file, list.start + (isShort ? 6 : 8), list.end, [&](const Box& entry) {
        const int version = file.u8(entry.start), idSize = version == 2 ? 2 : 4;
        const bool isHidden = file.u8(entry.start + 3) & 1;
        const int64_t id = entry.start + 4;
        visit({idAt(file, id, idSize), file.u32(id + idSize + 2), version, isHidden});
    });
}

void heifEachPlace(FileBytes& file, const Box& box,
                   const std::function<void(uint32_t, int64_t, int64_t)>& visit)
{
    const int version = file.u8(box.start), sizes = file.u16(box.start + 4), idSize = version < 2 ? 2 : 4,
              offsetSize = sizes >> 12, baseSize = sizes >> 4 & 15, indexSize = version ? sizes & 15 : 0,
              lengthSize = sizes >> 8 & 15, extentSize = indexSize + offsetSize + lengthSize;
    const auto number = [&](int64_t at, int size) {
        return size == 8 ? int64_t(file.u64(at) & INT64_MAX) : size == 4 ? int64_t(file.u32(at)) : 0;
    };
    for (int64_t at = box.start + 6 + idSize; at < box.end && at < file.size();) {
        const uint32_t id = idSize == 2 ? file.u16(at) : file.u32(at);
        at += idSize;
        const bool isInFile = !version || (file.u16(at) & 15) == 0;
        at += version ? 4 : 2;
        const int64_t base = number(at, baseSize), extents = file.u16(at + baseSize);
        at += baseSize + 2;
        const int64_t offset = number(at + indexSize, offsetSize);
        at += extents * extentSize;
        const int64_t lastOffset = std::min(number(at - lengthSize - offsetSize, offsetSize), file.size()),
                      lastLength = std::min(number(at - lengthSize, lengthSize), file.size());
        if (isInFile && extents > 0 && base < file.size() && offset < file.size())
            visit(id, base + offset, base + lastOffset + lastLength);
    }
}

void heifEachReference(FileBytes& file, const Box& references,
                       const std::function<void(const HeifReference&)>& visit)
{
    const int idSize = file.u8(references.start) == 0 ? 2 : 4;
    tvkEachBox(file, references.start + 4, references.end, [&](const Box& box) {
        HeifReference reference = {box.type, idAt(file, box.start, idSize), {}};
        const int64_t first = box.start + idSize + 2,
                      end = std::min(box.end, first + idSize * int64_t(file.u16(first - 2)));
        for (int64_t at = first; at + idSize <= end && at < file.size(); at += idSize)
            reference.to.push_back(idAt(file, at, idSize));
        visit(reference);
    });
}

uint32_t heifPrimary(FileBytes& file, const Box& box)
{
    return idAt(file, box.start + 4, file.u8(box.start) == 0 ? 2 : 4);
}

std::string heifWithOneReferenceEach(FileBytes& file, const Box& meta)
{
    const int64_t largest = 16 << 20;
    if (meta.end - meta.start > largest)
        return {};
    const Owners owners = ownersIn(file, meta);
    int64_t at = meta.start + 4;
    std::string content = copy(file, meta.start, at);
    size_t handler = 0, handlerEnd = 0;
    tvkEachBox(file, at, meta.end, [&](const Box& box) {
        const size_t start = content.size();
        content += box.type == be32Of("iref") ? withOneEach(file, box, owners) : copy(file, at, box.end);
        at = box.end;
        if (box.type == be32Of("hdlr")) {
            handler = start;
            handlerEnd = content.size();
        }
    });
    content += copy(file, at, meta.end);
    const size_t size = size_t(meta.end - meta.start);
    if (!handlerEnd || content.size() > size || content == copy(file, meta.start, meta.end))
        return {};
    // The handler's name ends with a zero, and more of them do no harm.
    const size_t freed = size - content.size();
    content.insert(handlerEnd, freed, 0);
    ByteWriter handlerSize;
    handlerSize.be32(uint32_t(handlerEnd - handler + freed));
    content.replace(handler, 4, reinterpret_cast<const char*>(handlerSize.data()), 4);
    return content;
}
