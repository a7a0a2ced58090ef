#include "app/meta/xmp/xmppacket.h"

namespace {

const int deepestElement = 100;
const int mostNames = 20000;  // list items do not count
const int mostNamespaces = 1000;

const QByteArray guardStart = "<rdf:li xml:lang=\"x-guard\"";

class Scanner {
public:
    explicit Scanner(const QByteArray& packet) : m_packet(packet) {}

    bool run()
    {
        while ((m_at = m_packet.indexOf('<', m_at)) >= 0) {
            if (isAt("<!--"))
                skip("-->");
            else if (isAt("<![CDATA["))
                skip("]]>");
            else if (isAt("<?"))
                skip("?>");
            else if (isAt("</"))
                --m_depth, ++m_at;
            else
                element();
            if (m_depth > deepestElement || m_names > mostNames || m_namespaces > mostNamespaces)
                return false;
        }
        return true;
    }

private:
    bool isAt(const char* text) const { return !qstrncmp(m_packet.constData() + m_at, text, qstrlen(text)); }

    void skip(const char* end)
    {
        const int found = m_packet.indexOf(end, m_at + 2);
        m_at = found < 0 ? m_packet.size() : found;
    }

    // Scans to the closing ">", skipping any inside attribute values.
    void element()
    {
        m_names += !isAt("<rdf:li");
        char quote = 0;
        for (++m_at; m_at < m_packet.size() && (quote || m_packet[m_at] != '>'); ++m_at) {
            const char c = m_packet[m_at];
            if (quote) {
                quote = c == quote ? 0 : quote;
            } else if (c == '"' || c == '\'') {
                quote = c;
                ++m_names;
            } else if (c == 'x') {
                m_namespaces += isAt("xmlns");
            }
        }
        m_depth += m_packet[m_at - 1] != '/';
    }

    const QByteArray& m_packet;
    int m_at = 0;
    int m_depth = 0, m_names = 0, m_namespaces = 0;
};

}  // namespace

bool isPacketFitForToolkit(const QByteArray& packet)
{
    // A zero byte means an encoding other than UTF-8, which the scanner cannot check.
    return !packet.contains('\0') && Scanner(packet).run();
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
    return start < 0 || end < start ? packet : packet.mid(start, end + endTag.size() + 1 - start);
}
