/*
 * Searches with a string matcher if escaping leaves the pattern unchanged, else with the regular
 * expression, which needs a QString copy.
 */
#include "app/filelist/order/textpattern.h"

TextPattern::TextPattern(const QString& pattern)
    : m_expression(pattern, Qt::CaseInsensitive),
      m_isPlain(QRegExp::escape(pattern) == pattern),
      m_plain(pattern, Qt::CaseInsensitive)
{
}

bool TextPattern::isFoundIn(QStringView text) const
{
    return (m_isPlain ? m_plain.indexIn(text) : m_expression.indexIn(text.toString())) >= 0;
}
