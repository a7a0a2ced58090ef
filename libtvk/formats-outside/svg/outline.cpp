/*
 * Scans the text of an SVG drawing, without building a tree, for its size in pixels, the files it
 * shows, and features that set showsMore. tvkOutlineSvg() drives the scan: StartTags moves from
 * one start tag to the next, readSize() evaluates the root element, and small tests judge the
 * elements after it. Tags, names and values are views into the caller's text, so that text must
 * outlive the scan. What cannot be read for certain leaves the size unset instead of giving a
 * guess.
 */
#include "libtvk/formats-outside/svg/outline.h"

#include <strings.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "libtvk/core/asciitext.h"

namespace {

const char* const blanks = " \t\r\n";

std::string_view trimmed(std::string_view text)
{
    const size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? std::string_view()
                              : text.substr(first, text.find_last_not_of(blanks) + 1 - first);
}

std::string_view withoutPrefix(std::string_view name)
{
    // Without a colon find() returns npos, and npos + 1 is 0, so the whole name stays.
    // "xlink:href" becomes "href".
    return name.substr(name.find(':') + 1);
}

// Walks through the start tags of an XML text.
class StartTags {
public:
    explicit StartTags(std::string_view text) : m_text(text) {}

    // Afterwards m_at stands on the ">" of the tag, which isEmpty() and takeContent() rely on.
    // False at the end of the text or if a tag is not closed.
    bool next()
    {
        while ((m_at = m_text.find('<', m_at)) != m_text.npos) {
            // Must come before the end tags are skipped below, or the end of a symbol would go
            // unnoticed.
            m_isInSymbol &= m_text.compare(m_at, 8, "</symbol") != 0;
            // skip() leaves m_at at the closing sign, or at npos if there is none; then the next
            // search for "<" fails and ends the loop.
            if (skip("<!--", "-->") || skip("<![CDATA[", "]]>") || skip("<?", "?>") || skip("</", ">"))
                continue;
            const size_t begin = m_at + 1;
            m_at = endOfTag(begin);
            if (m_at == m_text.npos)
                return false;
            m_tag = m_text.substr(begin, m_at - begin);
            // A document type is passed over, including the declarations inside it.
            if (!beginsWith(m_tag, "!")) {
                // An empty symbol is left out because no end tag may follow that would clear the
                // flag. The flag is already set when the symbol's own tag is returned.
                m_isInSymbol |= name() == "symbol" && !isEmpty() && m_tag.find("viewBox") == m_tag.npos;
                return true;
            }
        }
        return false;
    }
    std::string_view tag() const { return m_tag; }
    std::string_view name() const { return withoutPrefix(m_tag.substr(0, m_tag.find_first_of(" \t\r\n/"))); }
    bool isInSymbol() const { return m_isInSymbol; }  // without a coordinate system of its own
    // Counts both "<g/>" and "<g></g>" as empty.
    bool isEmpty() const { return m_tag.back() == '/' || m_text.compare(m_at, 3, "></") == 0; }
    // Up to the next end tag; tags in it are passed over.
    std::string_view takeContent()
    {
        if (isEmpty())
            return {};
        const size_t begin = m_at;
        // m_at stays on the end tag, so that next() goes on from there. Without an end tag the
        // content is the rest of the text.
        m_at = m_text.find("</", begin);
        return m_text.substr(begin, m_at - begin);
    }

    template <class Function>
    void eachAttribute(Function use) const
    {
        // Attributes begin after the first blank. A tag without one has none, and the search then
        // starts at its end.
        size_t at = std::min(m_tag.find_first_of(blanks), m_tag.size());
        for (size_t equals; (equals = m_tag.find('=', at)) != m_tag.npos; ++at) {
            const size_t open = m_tag.find_first_of("\"'", equals);
            // The closing quote must be of the same kind as the opening one, so a value in double
            // quotes may hold single ones.
            const size_t close = open == m_tag.npos ? open : m_tag.find(m_tag[open], open + 1);
            if (close == m_tag.npos)
                return;
            // The value is passed on as it stands, with its entities; pathOf() replaces them where
            // that matters.
            use(withoutPrefix(trimmed(m_tag.substr(at, equals - at))),
                m_tag.substr(open + 1, close - open - 1));
            at = close;
        }
    }

private:
    bool skip(std::string_view opening, std::string_view closing)
    {
        if (m_text.compare(m_at, opening.size(), opening) != 0)
            return false;
        m_at = m_text.find(closing, m_at + opening.size());
        return true;
    }
    // Quoted values, and the declarations and comments inside a document type, may hold a ">".
    size_t endOfTag(size_t at) const
    {
        // Counts the open "<": in a document type with an entity declaration inside, the count
        // goes to 2 and back to 1 at the inner ">", and the outer ">" ends the tag.
        for (int open = 1; (at = m_text.find_first_of("\"'<>", at)) != m_text.npos; ++at) {
            const bool isComment = m_text.compare(at, 4, "<!--") == 0;
            if (m_text[at] == '>' && --open == 0)
                return at;
            if (isComment)
                at = m_text.find("-->", at);
            else if (m_text[at] == '<')
                ++open;
            else if (m_text[at] != '>')
                at = m_text.find(m_text[at], at + 1);
            // Tested before the step below, since adding to npos would wrap around to the start of
            // the text.
            if (at == m_text.npos)
                break;
            // Moves from the start of "-->" to its ">", which the loop then steps over without
            // counting it.
            at += isComment ? 2 : 0;
        }
        return m_text.npos;
    }

    std::string_view m_text, m_tag;
    size_t m_at = 0;
    bool m_isInSymbol = false;
};

// Takes a number from the beginning of the text. False for what not every program takes for one.
bool takeNumber(std::string_view* text, double* number)
{
    const char* const end = text->data() + text->size();
    const auto [rest, failure] = std::from_chars(text->data(), end, *number);
    // from_chars() also takes "inf", "nan" and "5.", which are refused here. A leading plus sign
    // or blank fails in from_chars() itself. rest[-1] exists, because success means that at least
    // one character was read.
    if (failure != std::errc() || !std::isfinite(*number) || rest[-1] == '.')
        return false;
    *text = {rest, size_t(end - rest)};
    return true;
}

struct Length {
    enum { Open, Fixed, Unclear } kind = Open;  // an open one follows from the others
    double pixels = 0;
};

// Converts to pixels at 96 per inch, so "12pt" gives 16. "auto" and percentages stay open; zero,
// negative numbers and other units such as "em" are unclear.
Length lengthOf(std::string_view text)
{
    const struct {
        std::string_view name;
        double pixels;
    } units[] = {{"", 1},           {"px", 1},        {"in", 96},     {"cm", 96 / 2.54},
                 {"mm", 96 / 25.4}, {"pt", 96 / 72.}, {"pc", 96 / 6.}};
    text = trimmed(text);
    double number;
    if (text == "auto")
        return {};
    if (!takeNumber(&text, &number) || number <= 0)
        return {Length::Unclear};
    if (text == "%")
        return {};
    for (const auto& unit : units)
        if (text == unit.name)
            return {Length::Fixed, number * unit.pixels};
    return {Length::Unclear};
}

// The last two numbers of a view box.
bool readViewBox(std::string_view text, double* width, double* height)
{
    // The first two numbers, the origin, are overwritten by the last two: "0 0 200 100" gives 200
    // and 100.
    for (double* const number : {width, height, width, height}) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n,"), text.size()));
        if (!takeNumber(&text, number))
            return false;
    }
    // readSize() divides by these numbers, so both must be above 0.
    return trimmed(text).empty() && *width > 0 && *height > 0;
}

// Whether a style may set the drawing's size, as "height: 3cm" does, but not "line-height: 3".
bool setsSize(std::string_view style)
{
    for (const std::string_view property : {"width", "height"})
        for (size_t at = 0; (at = style.find(property, at)) != style.npos; ++at)
            if (at == 0 || !(isalpha((unsigned char)style[at - 1]) || style[at - 1] == '-'))
                return true;
    return false;
}

// Collects the attributes first, since they may come in any order, and then works out the size. If
// it is unclear, the outline keeps the size it had.
void readSize(const StartTags& root, SvgOutline* outline)
{
    Length width, height;
    double boxWidth = 0, boxHeight = 0;
    bool hasBox = false, isStyled = false;
    root.eachAttribute([&](std::string_view name, std::string_view value) {
        if (name == "width")
            width = lengthOf(value);
        else if (name == "height")
            height = lengthOf(value);
        else if (name == "viewBox")
            hasBox = readViewBox(value, &boxWidth, &boxHeight);
        else if (name == "style")
            isStyled = setsSize(value);
    });
    const bool isFixed = width.kind == Length::Fixed && height.kind == Length::Fixed;
    // Two fixed lengths are enough on their own; an open one needs the view box for its
    // proportions.
    if (isStyled || width.kind == Length::Unclear || height.kind == Length::Unclear || !(isFixed || hasBox))
        return;
    // With a view box of 200 by 100 and a fixed height of 50, the width is 50 * 200 / 100 = 100.
    // If both are open, the width is that of the box, and the height computed from it below is
    // too.
    if (width.kind == Length::Open)
        width.pixels = height.kind == Length::Open ? boxWidth : height.pixels * boxWidth / boxHeight;
    if (height.kind == Length::Open)
        height.pixels = width.pixels * boxHeight / boxWidth;
    const double largest = 1e9;
    // The limit keeps the value within the range of int. The step through float drops tiny
    // rounding errors, so that 100.0000000001 gives 100 and not 101.
    outline->width = int(std::ceil(float(std::min(width.pixels, largest))));
    outline->height = int(std::ceil(float(std::min(height.pixels, largest))));
}

void addUtf8(unsigned code, std::string* text)
{
    if (code < 0x80) {
        *text += char(code);
        return;
    }
    // The first byte shows how many follow: 0xE4 has one, and becomes 0xC3 and 0xA4. The code must
    // be below 0x110000, which characterOf() ensures.
    const unsigned marks[] = {0, 0xC0, 0xE0, 0xF0};
    const int following = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
    *text += char(marks[following] | code >> 6 * following);
    for (int i = following - 1; i >= 0; --i)
        *text += char(0x80 | (code >> 6 * i & 0x3F));
}

// The character of "&amp;" or "&#xE4;", without the signs around it; 0 for an entity of the document's own.
unsigned characterOf(std::string_view entity)
{
    const std::pair<std::string_view, char> named[] = {
        {"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}};
    for (const auto& [name, character] : named)
        if (entity == name)
            return (unsigned char)character;
    if (!beginsWith(entity, "#"))
        return 0;
    const bool isHexadecimal = beginsWith(entity, "#x");
    entity.remove_prefix(isHexadecimal ? 2 : 1);
    unsigned code = 0;
    // The code stays 0 if there are no digits or the number is too large for it, and 0 counts as
    // no character.
    std::from_chars(entity.data(), entity.data() + entity.size(), code, isHexadecimal ? 16 : 10);
    return code < 0x110000 ? code : 0;
}

std::string withoutEntities(std::string_view text)
{
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        const size_t longest = 10;  // "&#x10FFFF;"
        // Looking at ten characters is enough for the longest entity, and keeps a lone "&" from
        // searching the whole text for a semicolon.
        const std::string_view entity = text[i] == '&' ? text.substr(i, longest) : std::string_view();
        const size_t end = entity.find(';');
        const unsigned character = end == entity.npos ? 0 : characterOf(entity.substr(1, end - 1));
        if (character) {
            addUtf8(character, &plain);
            // Moves to the semicolon; the loop steps over it. An entity that is not known is
            // copied character by character.
            i += end;
        } else {
            plain += text[i];
        }
    }
    return plain;
}

// The path in a link such as "my%20photo.png" or "file:///home/me/photo.png". A link to elsewhere gives the
// path of no file.
std::string pathOf(std::string_view link)
{
    // Entities go first, because the "#" in one such as "&#xE4;" would otherwise be taken for the
    // start of a fragment. The fragment is cut before the percent signs are decoded, so that "%23"
    // stays a part of the file name.
    std::string url = withoutEntities(trimmed(link));
    url.erase(std::min(url.find('#'), url.size()));
    std::replace(url.begin(), url.end(), '\\', '/');
    const std::string_view local = "file:";
    if (!strncasecmp(url.c_str(), local.data(), local.size()))
        url.erase(0, local.size());
    if (beginsWith(url, "//"))
        url.erase(0, url.find('/', 2));  // the name of this machine

    std::string path;
    for (size_t i = 0; i < url.size(); ++i) {
        // A percent sign without two hexadecimal digits after it is kept. Each place is decoded
        // once, so "%2520" gives "%20".
        const bool isEscaped =
            url[i] == '%' && i + 2 < url.size() && hexValue(url[i + 1]) >= 0 && hexValue(url[i + 2]) >= 0;
        path += isEscaped ? char(hexValue(url[i + 1]) << 4 | hexValue(url[i + 2])) : url[i];
        i += isEscaped ? 2 : 0;
    }
    return path;
}

bool showsOtherFiles(std::string_view element)
{
    return element == "image" || element == "feImage" || element == "use";
}

// Such as "var(--line, #333)", which comes out black. The word "var" alone may also be somebody's label.
bool hasNewColour(std::string_view style)
{
    for (const char* const begin : {"light-dark(", "color-mix(", "oklch(", "oklab("})
        if (style.find(begin) != style.npos)
            return true;
    const std::string_view begin = "var(";
    for (size_t at = 0; (at = style.find(begin, at)) != style.npos;) {
        // Blanks may stand between the bracket and the name. Moving past "var(" also makes the
        // loop go on to the next one.
        at = std::min(style.find_first_not_of(blanks, at + begin.size()), style.size());
        if (beginsWith(style.substr(at), "--"))
            return true;
    }
    return false;
}

// Whether it is a part of a symbol that has, say, half its width. rsvg-convert gives it half that of the
// whole drawing.
bool isSizedBySymbol(const StartTags& element)
{
    bool is = false;
    // The symbol itself is excluded, as StartTags already counts its own tag as inside.
    if (element.isInSymbol() && element.name() != "symbol")
        element.eachAttribute([&](std::string_view name, std::string_view value) {
            const bool isSize = name == "width" || name == "height" || (name == "style" && setsSize(value));
            is |= isSize && value.find('%') != value.npos;
        });
    return is;
}

// Whether the element is a text along a path or in a frame, a script, which may show other parts, or a piece
// of a web page, as many diagrams have for their words. A piece that needs the extension of a drawing program
// is its private data, which nobody sees.
bool isLeftOut(const StartTags& element)
{
    const std::string_view name = element.name();
    // A script counts if it has content or links to a file; an empty one without a link does
    // nothing.
    if (name == "script")
        return !element.isEmpty() || element.tag().find("href") != name.npos;
    if (name != "foreignObject" || element.isEmpty())
        return name == "textPath" || name == "flowRoot";
    bool isPrivate = false;
    element.eachAttribute([&](std::string_view attribute, std::string_view value) {
        // An extension named by an address of the W3C is not private, so such a piece still counts
        // as left out.
        isPrivate |= attribute == "requiredExtensions" && value.find("www.w3.org") == value.npos;
    });
    return !isPrivate;
}

}  // namespace

SvgOutline tvkOutlineSvg(std::string_view text)
{
    SvgOutline outline;
    StartTags tags(text);
    // The first start tag must be the root element; a prefix, as in "svg:svg", is allowed.
    if (!tags.next() || tags.name() != "svg")
        return outline;
    outline.isSvg = true;
    readSize(tags, &outline);
    outline.showsMore = hasNewColour(tags.tag());
    while (tags.next()) {
        // Must come before takeContent(), which moves the position that isEmpty() looks at.
        outline.showsMore |= hasNewColour(tags.tag()) || isLeftOut(tags) || isSizedBySymbol(tags);
        if (tags.name() == "style") {
            const std::string_view style = tags.takeContent();
            outline.showsMore |= hasNewColour(style);
            // A rule in a style sheet may override the size from the attributes. Which element it
            // is for is not examined, so the size is given up.
            if (setsSize(style))
                outline.width = outline.height = 0;
        }
        // The limit is tested before each element, which bounds the work for drawings with very
        // many links.
        if (showsOtherFiles(tags.name()) && outline.pictures.size() < SvgOutline::mostPictures)
            tags.eachAttribute([&](std::string_view name, std::string_view value) {
                // Links to a part of this drawing and embedded data name no other file.
                if (name == "href" && !beginsWith(value, "#") && !beginsWith(value, "data:"))
                    outline.pictures.insert(pathOf(value));
            });
    }
    return outline;
}
