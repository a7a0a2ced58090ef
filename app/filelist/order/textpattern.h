// What a user looks for in names and texts: a regular expression, without regard to case.
#pragma once

#include <QRegExp>
#include <QStringMatcher>

class TextPattern {
public:
    explicit TextPattern(const QString& pattern = {});

    bool isEmpty() const { return m_expression.isEmpty(); }
    bool isFoundIn(QStringView text) const;  // never, when the expression is no valid one

private:
    QRegExp m_expression;
    bool m_isPlain;  // as most are, and those are found many times faster
    QStringMatcher m_plain;
};
