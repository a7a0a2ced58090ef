/*
 * Merges a second XMP packet, split into parts, into the main one. tvkJoinExtendedXmp finds the
 * packet that names a GUID, cuts this note out, and lets joinParts collect the parts that carry
 * the same GUID. tvkMergeXmp then inserts the content of the second RDF element at the end of the
 * first and adds the namespaces it lacks. An empty string reports failure between these steps.
 */
#include "libtvk/core/metadata/extendedxmp.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <string_view>

#include "libtvk/core/exceptions.h"
#include "libtvk/core/module.h"

namespace {

const size_t guidSize = 32;

std::string_view textOf(const _tvk_metadatentry& entry)
{
    return {reinterpret_cast<const char*>(entry.Data), size_t(entry.Size)};
}

// A property, as an attribute or as an element, with the blank before it.
struct Note {
    size_t begin, end;
    std::string_view value;
};

bool findNote(std::string_view packet, Note* note)
{
    const std::string_view name = "HasExtendedXMP";
    const size_t place = packet.find(name), after = place + name.size();
    if (place == packet.npos || after >= packet.size())
        return false;
    // An attribute begins with the blank before it, an element with its opening bracket, so
    // erasing from here removes the whole property.
    note->begin = packet.find_last_of(" \t\r\n<", place);
    const bool isElement = packet[after] == '>';
    // Without a quote, npos + 1 wraps to 0, which the next check refuses.
    const size_t value = isElement ? after + 1 : packet.find_first_of("\"'", after) + 1;
    if (note->begin == packet.npos || value == 0 || value + guidSize >= packet.size())
        return false;
    note->value = packet.substr(value, guidSize);
    note->end = isElement ? packet.find('>', value) : value + guidSize;
    return note->end++ != packet.npos;
}

// The second packet; empty when a part is missing.
std::string joinParts(const _tvk_metadatentry* list, std::string_view guid)
{
    // A part holds the name with its closing zero (35 bytes), the GUID (32), the total size and
    // the part's offset (4 each), and text from byte 75 on.
    const size_t nameSize = sizeof "http://ns.adobe.com/xmp/extension/";
    std::map<uint32_t, std::string_view> parts;
    size_t total = 0;
    for (; (list = tvkMetadataGetConst(list, tvkMetaExtendedXmp)); list = list->Next) {
        ByteReader in(list->Data, size_t(list->Size));
        in.skip(nameSize);
        const uint8_t* const owner = in.take(guidSize);
        if (!owner || memcmp(owner, guid.data(), guidSize))
            continue;
        total = in.be32();
        const uint32_t place = in.be32();
        if (!in.cut())
            parts[place] = {reinterpret_cast<const char*>(in.data()), in.left()};
    }
    std::string packet;
    // The map sorts the parts by offset, whatever their order in the list. 100 bytes at 0 and 50
    // at 100 give 150; a second part at 120 would leave a gap and fail.
    for (const auto& [place, text] : parts) {
        if (place != packet.size())
            return {};
        packet += text;
    }
    return packet.size() == total ? packet : std::string();
}

// The places of a packet's RDF element.
struct Rdf {
    std::string_view name;  // with its prefix
    size_t begin, content, end;
};

bool findRdf(std::string_view packet, Rdf* rdf)
{
    const size_t close = packet.rfind(":RDF>"),
                 start = close == packet.npos ? close : packet.rfind("</", close);
    if (start == packet.npos)
        return false;
    rdf->end = start;
    // With the closing tag at 0 and the prefix rdf, the colon is at 5, and 5 + 4 - 2 = 7
    // characters give rdf:RDF.
    rdf->name = packet.substr(start + 2, close + 4 - (start + 2));
    rdf->begin = packet.find('<' + std::string(rdf->name));
    rdf->content = packet.find('>', rdf->begin) + 1;
    return rdf->begin < start && rdf->content <= start;
}

// Declares the second packet's outer namespaces in the first one. Usually both have the same two.
bool addNamespaces(std::string_view from, std::string* to, size_t place)
{
    const std::string_view declaration = "xmlns:";
    for (size_t at = 0; (at = from.find(declaration, at)) != from.npos;) {
        const size_t equals = from.find('=', at), quote = from.find_first_of("\"'", at);
        const size_t end = quote == from.npos ? quote : from.find(from[quote], quote + 1);
        if (equals > quote || end == from.npos)
            return false;
        const std::string_view uri = from.substr(quote + 1, end - quote - 1);
        const std::string name(from.substr(at, equals - at));
        const size_t present = to->find(name + '=');
        // A name found behind the start tag belongs to an inner element, and npos is also larger
        // than place; both need a declaration here.
        if (present >= place) {
            const std::string added = ' ' + name + "=\"" + std::string(uri) + '"';
            to->insert(place, added);
            place += added.size();
        } else if (to->compare(present + name.size() + 2, uri.size(), uri)) {
            // The prefix already stands for another URI, which would change the meaning of the
            // inserted properties.
            return false;
        }
        at = end;
    }
    return true;
}

}  // namespace

std::string tvkMergeXmp(std::string_view packet, std::string_view extension)
{
    std::string joined(packet);
    Rdf to, from;
    if (!findRdf(joined, &to) || !findRdf(extension, &from) || to.name != from.name)
        return {};
    // to.name points into joined, so the names must be compared before this insert. to.content
    // lies in front of it and stays right.
    joined.insert(to.end, extension.substr(from.content, from.end - from.content));
    const bool fits = addNamespaces(extension.substr(0, from.content), &joined, to.content - 1);
    return fits ? joined : std::string();
}

void tvkJoinExtendedXmp(_tvk_metadatentry** list)
{
    if (!tvkMetadataGetConst(*list, tvkMetaExtendedXmp))
        return;
    Note note;
    _tvk_metadatentry* entry = *list;
    while (entry && (entry->Type != tvkMetaXmp || !findNote(textOf(*entry), &note)))
        entry = entry->Next;
    if (!entry)  // the packet has been replaced, and the parts belong to the old one
        return tvkRemoveMetadata(list, tvkMetaExtendedXmp);
    tvkCatch([&] {
        std::string main(textOf(*entry));
        main.erase(note.begin, note.end - note.begin);
        const std::string joined = tvkMergeXmp(main, joinParts(*list, note.value));
        // tvkMetadataSet frees the text that note.value points to, so joinParts must be done by
        // now. The parts go only after the new packet is in place.
        if (!joined.empty() && joined.size() <= size_t(tvkMaxMetadataSize) &&
            tvkMetadataSet(entry, joined.data(), int(joined.size())))
            tvkRemoveMetadata(list, tvkMetaExtendedXmp);
        return short(tvkOk);
    });
}
