/*
 * Estimates in one pass, without building a tree, what an XML text costs to parse. run() jumps
 * from one "<" to the next, steps over comments, CDATA sections and processing instructions, and
 * leaves opening tags to element(). Tags are not matched with each other, so malformed text gets
 * numbers too.
 */
#include "app/meta/xmlextent.h"

#include <algorithm>

namespace {

class Scanner {
public:
    explicit Scanner(const QByteArray& text) : m_text(text) {}

    XmlExtent run()
    {
        while ((m_at = m_text.indexOf('<', m_at)) >= 0) {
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
            m_extent.depth = std::max(m_extent.depth, m_depth);
        }
        return m_extent;
    }

private:
    bool isAt(const char* text) const { return !qstrncmp(m_text.constData() + m_at, text, qstrlen(text)); }

    void skip(const char* end)
    {
        // Starts behind "<!" or "<?", so "<!-->" ends at once. Without an end mark the rest of the
        // text is skipped, which also ends run().
        const int found = m_text.indexOf(end, m_at + 2);
        m_at = found < 0 ? m_text.size() : found;
    }

    // Scans to the closing ">", skipping any inside attribute values.
    void element()
    {
        m_extent.names += !isAt("<rdf:li");
        char quote = 0;
        int attributes = 0;
        for (++m_at; m_at < m_text.size() && (quote || m_text[m_at] != '>'); ++m_at) {
            const char c = m_text[m_at];
            if (quote) {
                quote = c == quote ? 0 : quote;
            } else if (c == '"' || c == '\'') {
                quote = c;
                // An attribute is counted by the opening quote of its value.
                ++attributes;
            } else if (c == 'x') {
                m_extent.namespaces += isAt("xmlns");
            }
        }
        m_extent.names += attributes;
        m_extent.attributes = std::max(m_extent.attributes, attributes);
        // An element that closes itself opens no level: "<a><b/></a>" has depth 1.
        m_depth += m_text[m_at - 1] != '/';
    }

    const QByteArray& m_text;
    int m_at = 0, m_depth = 0;
    XmlExtent m_extent;
};

}  // namespace

XmlExtent extentOfXml(const QByteArray& text)
{
    return Scanner(text).run();
}
