/*
 * Turns a text script into records that hold an operation's name and a queue of string parameters.
 * OpLoad rejects unsuitable files, decodes the rest and builds an OpRecord for each line with
 * content. The reading methods take parameters from the front of the queue, so a caller must call
 * them in the order of the script; peek() looks without taking.
 */
#include "app/scripts/legacyreader.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>
#include <climits>

namespace {

const qint64 largestScript = 1 << 20;

// Old scripts do not declare their encoding.
QString decode(QByteArray bytes)
{
    const QByteArray signature = "\xEF\xBB\xBF";
    if (bytes.startsWith(signature))
        bytes.remove(0, signature.size());
    // Invalid UTF-8 decodes to replacement characters, so converting back yields other bytes and
    // Latin-1 is used instead.
    const QString text = QString::fromUtf8(bytes);
    return text.toUtf8() == bytes ? text : QString::fromLatin1(bytes);
}

double numberAtStart(const QString& token, const QRegularExpression& form)
{
    return form.match(token).captured(1).toDouble();
}

}  // namespace

OpRecord::OpRecord(int lineNumber, const QString& line) : m_lineNumber(lineNumber)
{
    // Characters directly after a closing quote are dropped.
    static const QRegularExpression token(R"re("([^"]*)"?\S*|(\S+))re");
    QRegularExpressionMatchIterator tokens = token.globalMatch(line);
    const auto textOf = [](const QRegularExpressionMatch& match) {
        return match.captured(1) + match.captured(2);
    };
    if (tokens.hasNext())
        m_name = textOf(tokens.next()).section('(', 0, 0);
    // An unquoted token that starts with a closing bracket ends the list. A quoted one is a
    // parameter, since captured() includes its quote.
    while (tokens.hasNext() && !tokens.peekNext().captured().startsWith(')'))
        m_parameters += textOf(tokens.next());
}

QString OpRecord::text()
{
    return m_parameters.isEmpty() ? QString() : m_parameters.takeFirst();
}

int OpRecord::integerAtStart(const QString& token)
{
    static const QRegularExpression form(R"(^\s*([-+]?\d+))");
    // Clamping precedes the cast, which is undefined for values outside int: 3000000000 gives
    // 2147483647, and 12px gives 12.
    return int(std::clamp<double>(numberAtStart(token, form), -INT_MAX, INT_MAX));
}

int OpRecord::integer(int missing)
{
    return m_parameters.isEmpty() ? missing : integerAtStart(text());
}

double OpRecord::real()
{
    static const QRegularExpression form(R"(^\s*([-+]?(\d+\.?\d*|\.\d+)([eE][-+]?\d{1,2})?))");
    return numberAtStart(text(), form);
}

QColor OpRecord::colour()
{
    const int red = integer(), green = integer(), blue = integer();
    return {red & 255, green & 255, blue & 255};
}

QColor OpRecord::packedColour()
{
    const int packed = integer();
    // For example, 33023 is 0x80FF: red 255, green 128, blue 0.
    return {packed & 255, packed >> 8 & 255, packed >> 16 & 255};
}

OpList OpLoad(const QString& path)
{
    QFile file(path);
    if (!QFileInfo(path).isFile() || file.size() > largestScript || !file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray bytes = file.read(largestScript);
    if (file.error() != QFile::NoError || bytes.contains('\0'))
        return {};

    OpList list;
    int lineNumber = 0;
    // Pairs are replaced first, or each would count as two lines.
    for (const QString& whole : decode(bytes).replace("\r\n", "\n").replace('\r', '\n').split('\n')) {
        const QString line = whole.trimmed();
        ++lineNumber;
        if (!line.isEmpty() && !line.startsWith(';') && !line.startsWith('#'))
            list.emplace_back(lineNumber, line);
    }
    return list;
}
