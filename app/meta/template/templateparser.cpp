/*
 * Splits a template from left to right into literal text, counters, tokens and group marks. At
 * each position run() tries the special forms in turn and copies one character as text if none
 * fits. The methods share the position m_at and append to m_pieces; one that returns true has
 * moved m_at on, which keeps the loop going. Token pointers refer to the static token table, so
 * the pieces can be kept and reused.
 */
#include "app/meta/template/templateparser.h"

#include "app/meta/template/templatetokens.h"

namespace {

// Parses "Name" or "Name [format]". The piece's token is null if the name is unknown.
TemplatePiece parseToken(const QString& inside)
{
    // The prefix test comes first so that a property ending in "]" is not split as a format.
    static const TemplateToken* const property = findTemplateToken("XMP:");
    const QString prefix = property->name;
    if (inside.startsWith(prefix, Qt::CaseInsensitive))
        return {TemplatePiece::Token, inside.mid(prefix.size()), property};
    // "Current Date [m_d_Y]" has its bracket at 13 and gives the name "Current Date" and the
    // format "m_d_Y".
    const int bracket = inside.endsWith(']') ? inside.indexOf('[') : -1;
    if (bracket < 0)
        return {TemplatePiece::Token, {}, findTemplateToken(inside)};
    const TemplateToken* const token = findTemplateToken(inside.left(bracket).trimmed());
    // A format on another kind of token makes it unknown, so "{Width [x]}" stays text.
    const bool takesFormat = token && token->kind == TokenKind::Date;
    return {TemplatePiece::Token, inside.mid(bracket + 1).chopped(1), takesFormat ? token : nullptr};
}

class Parser {
public:
    explicit Parser(const QString& text) : m_text(text) {}

    ParsedTemplate run()
    {
        for (m_at = 0; m_at < m_text.size();)
            if (!groupEnd() && !groupStart() && !token() && !counter())
                plain(1);
        return m_pieces;
    }

private:
    void plain(int length)
    {
        // Joins neighbouring text into one piece, which groupEnd() counts on.
        if (m_pieces.empty() || m_pieces.back().kind != TemplatePiece::Text)
            m_pieces.push_back({TemplatePiece::Text, {}, nullptr});
        m_pieces.back().text += m_text.midRef(m_at, length);
        m_at += length;
    }

    bool groupStart()
    {
        // Groups do not nest: no new one starts before the end of the current one is passed.
        if (m_at <= m_groupEnd || !m_mayHaveGroups || m_text.midRef(m_at, 2) != "((")
            return false;
        int end = m_text.indexOf("))", m_at + 2);
        // Without a "))" from here on there is none later either, so the search is not repeated.
        m_mayHaveGroups = end >= 0;
        if (!m_mayHaveGroups)
            return false;
        while (m_text.midRef(end + 1, 2) == "))")  // "(((a)))" is "(a)" in a group
            ++end;
        m_groupEnd = end;
        m_groupStart = m_pieces.size();
        m_pieces.push_back({TemplatePiece::GroupStart, "((", nullptr});
        m_at += 2;
        return true;
    }

    bool groupEnd()
    {
        if (m_at != m_groupEnd)
            return false;
        TemplatePiece end = {TemplatePiece::GroupEnd, "))", nullptr};
        // As text is merged, two or more pieces in a group include a token or counter. "((draft))"
        // has neither, so both its marks become text.
        if (m_pieces.size() <= m_groupStart + 2 && m_pieces.back().kind != TemplatePiece::Token &&
            m_pieces.back().kind != TemplatePiece::Counter)  // plain parentheses
            m_pieces[m_groupStart].kind = end.kind = TemplatePiece::Text;
        m_pieces.push_back(end);
        m_at += 2;
        return true;
    }

    bool token()
    {
        if (m_text[m_at] != '{')
            return false;
        int end = m_at + 1;
        while (end < m_text.size() && m_text[end] != '{' && m_text[end] != '}')
            ++end;
        // A second "{" ends the attempt: in "{a{Width}" only "{Width}" is a token.
        if (end == m_text.size() || m_text[end] == '{')
            return false;
        const TemplatePiece piece = parseToken(m_text.mid(m_at + 1, end - m_at - 1));
        // An unknown name keeps its braces: "{Foo}" is copied whole.
        if (!piece.token) {
            plain(end + 1 - m_at);
            return true;
        }
        m_pieces.push_back(piece);
        m_at = end + 1;
        return true;
    }

    bool counter()
    {
        int end = m_at;
        while (end < m_text.size() && m_text[end] == '#')
            ++end;
        if (end == m_at)
            return false;
        m_pieces.push_back({TemplatePiece::Counter, m_text.mid(m_at, end - m_at), nullptr});
        m_at = end;
        return true;
    }

    const QString& m_text;
    int m_at = 0;
    int m_groupEnd = -1;      // position in the text of the last group's "))"
    size_t m_groupStart = 0;  // index in m_pieces
    bool m_mayHaveGroups = true;
    ParsedTemplate m_pieces;
};

}  // namespace

ParsedTemplate parseTemplate(const QString& text)
{
    return Parser(text).run();
}
