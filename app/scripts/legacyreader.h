// The syntax of old text scripts: an operation a line, with its parameters in a fixed order.
//
//     # a comment
//     watermark( "my logo.png" 50 8 0 10 10 )
#pragma once

#include <QColor>
#include <QStringList>
#include <vector>

// A line that is neither empty nor a comment. Its parameters are read in order; missing ones and invalid
// numbers give 0 or an empty string.
class OpRecord {
public:
    OpRecord(int lineNumber, const QString& line);

    int lineNumber() const { return m_lineNumber; }
    const QString& name() const { return m_name; }

    QString peek() const { return m_parameters.value(0); }
    QString text();
    int integer(int missing = 0);
    double real();
    QColor colour();        // three numbers
    QColor packedColour();  // one: 0xBBGGRR

    static int integerAtStart(const QString& token);

private:
    int m_lineNumber;
    QString m_name;
    QStringList m_parameters;
};

typedef std::vector<OpRecord> OpList;

// Empty when the file cannot be read, or is no text.
OpList OpLoad(const QString& path);
