/*
 * Measures in one pass how demanding an XML text is, without building a tree or checking that it
 * is well formed. run() goes from one "<" to the next and lets skip() or element() move m_at past
 * the markup there. element() passes its attribute count to countSiblings(), which must run before
 * m_depth changes, because it takes m_depth as the parent's depth.
 */
#include "libtvk/core/metadata/xmlextent.h"

#include <algorithm>
#include <vector>

namespace {

class Scanner {
public:
    explicit Scanner(std::string_view text) : m_text(text) {}

    XmlExtent run()
    {
        while ((m_at = m_text.find('<', m_at)) != m_text.npos) {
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
        m_extent.references = int(std::count(m_text.begin(), m_text.end(), '&'));
        return m_extent;
    }

private:
    bool isAt(std::string_view text) const { return !m_text.compare(m_at, text.size(), text); }

    void skip(std::string_view end)
    {
        const size_t found = m_text.find(end, m_at + 2);
        // The end mark holds no "<", so run() can search on from it. Without one, npos becomes the
        // text's size and the scan ends.
        m_at = std::min(found, m_text.size());
    }

    // Scans to the closing ">", skipping any inside attribute values.
    void element()
    {
        const size_t start = m_at;
        const bool isItem = isAt("<rdf:li");
        char quote = 0;
        int attributes = 0;
        for (++m_at; m_at < m_text.size() && (quote || m_text[m_at] != '>'); ++m_at) {
            const char c = m_text[m_at];
            if (quote) {
                quote = c == quote ? 0 : quote;
            } else if (c == '"' || c == '\'') {
                // Attributes are counted by their opening quotes.
                quote = c;
                ++attributes;
            } else if (c == 'x') {
                m_extent.namespaces += isAt("xmlns");
            }
        }
        m_extent.names += attributes + !isItem;
        m_extent.parts += attributes + 1;
        m_extent.attributes = std::max(m_extent.attributes, attributes);
        countSiblings(m_text.substr(start, m_at - start), attributes, isItem);
        // A tag that ends in "/>" opens no level.
        m_depth += m_text[m_at - 1] != '/';
    }

    void countSiblings(std::string_view element, int attributes, bool isItem)
    {
        // Surplus closing tags can make m_depth negative, which would give a huge index.
        const size_t parent = size_t(std::max(m_depth, 0)), own = parent + 1;
        m_names.resize(std::max(m_names.size(), own + 1));
        const std::string_view name = element.substr(0, element.find_first_of(" \t\r\n/>", 1));
        const size_t colon = name.find(':');
        const bool isDescription = colon != name.npos && name.substr(colon) == ":Description";
        if (isDescription && !m_descriptions)
            m_descriptions = own;
        // Descriptions at the level of the first one share a count: if two have 2 and 1
        // attributes, the second brings it to 3. Other elements start from 0, since the slot may
        // hold the count of an earlier element at this depth.
        if (!isDescription || m_descriptions != own)
            m_names[own] = 0;
        m_names[own] += attributes;
        m_names[parent] += !isItem;
        m_extent.siblings = std::max({m_extent.siblings, m_names[own], m_names[parent]});
    }

    const std::string_view m_text;
    size_t m_at = 0;
    int m_depth = 0;
    std::vector<int> m_names;   // inside the element that is open at each depth
    size_t m_descriptions = 0;  // the depth of the outermost ones
    XmlExtent m_extent;
};

}  // namespace

XmlExtent extentOfXml(std::string_view text)
{
    return Scanner(text).run();
}
