/*
 * Edits XMP packets as plain text, without parsing them. The outer element and the language guards
 * go in before the toolkit handles a packet. The guards have to be cut out of the text that comes
 * back, and both steps share one start string so that they agree on what a guard is.
 */
#include "app/meta/xmp/xmppacket.h"

#include <algorithm>

#include "libtvk/api/metadata.h"

namespace {

// Left without its closing bracket, so that it matches an empty guard as well as a filled one.
const QByteArray guardStart = "<rdf:li xml:lang=\"x-guard\"";

}  // namespace

bool mentions(const _tvk_metadatentry* block, std::initializer_list<const char*> words)
{
    const auto text = block ? QByteArray::fromRawData(reinterpret_cast<const char*>(block->Data), block->Size)
                            : QByteArray();
    return std::any_of(words.begin(), words.end(), [&](const char* word) { return text.contains(word); });
}

bool addOuterElement(QByteArray* packet)
{
    if (packet->contains(":xmpmeta") || packet->contains(":xapmeta"))
        return true;
    const int start = packet->indexOf("<rdf:RDF");
    if (start >= 0)
        packet->insert(start, "<x:xmpmeta xmlns:x='adobe:ns:meta/'>").append("</x:xmpmeta>");
    return start >= 0;
}

QByteArray withLanguageGuards(QByteArray packet)
{
    return packet.replace("</rdf:Alt>", guardStart + "/></rdf:Alt>");
}

QByteArray withoutLanguageGuards(const QByteArray& packet)
{
    QByteArray clean;
    int kept = 0;
    for (int at = 0; (at = packet.indexOf(guardStart, at)) >= 0;) {
        // The cut starts at the line break before the guard, which takes the indentation along.
        // This relies on each guard starting its own line.
        const int lineStart = packet.lastIndexOf('\n', at);
        clean += packet.mid(kept, lineStart - kept);
        at += guardStart.size();
        // The toolkit may have filled the guard with the default text.
        const QByteArray end = packet[at] == '/' ? "/>" : "</rdf:li>";
        kept = at = packet.indexOf(end, at) + end.size();
    }
    return clean + packet.mid(kept);
}

QByteArray withoutWrapper(const QByteArray& packet)
{
    const QByteArray endTag = "</x:xmpmeta>";
    const int start = packet.indexOf("<x:xmpmeta"), end = packet.lastIndexOf(endTag);
    // One character after the end tag is kept too, such as its line break.
    return start < 0 || end < start ? packet : packet.mid(start, end + endTag.size() + 1 - start);
}
