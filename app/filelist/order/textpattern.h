// A search pattern for names and texts: a case-insensitive regular expression.
#pragma once

#include <QRegExp>
#include <QStringMatcher>

class TextPattern {
public:
    explicit TextPattern(const QString& pattern = {});

    bool isEmpty() const { return m_expression.isEmpty(); }
    bool isFoundIn(QStringView text) const;  // always false for an invalid expression

private:
    QRegExp m_expression;
    bool m_isPlain;  // no special characters, so the much faster m_plain is used
    QStringMatcher m_plain;
};
