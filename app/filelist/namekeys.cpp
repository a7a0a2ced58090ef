/*
 * Turns a name into a string whose plain comparison gives the sort order. The constructor ranks
 * the characters that occur in its names, and key writes these ranks in place of the characters. A
 * character from outside those names has rank 0, the same as endOfName, so key is meant for names
 * that the constructor has seen.
 */
#include "namekeys.h"

#include <QCollator>
#include <algorithm>

namespace {

const char16_t endOfName = 0;  // before everything else

// Numbers stand where the locale has the digits.
QChar sortedAs(QChar c)
{
    return c.isDigit() ? QChar('0') : c.toLower();
}

}  // namespace

NameKeys::NameKeys(const std::vector<QString>& names) : m_ranks(0x10000)
{
    std::vector<QChar> characters;
    for (const QString& name : names) {
        for (const QChar c : name) {
            // The ranks serve as flags at first, so that a character is collected once.
            ushort& isKnown = m_ranks[sortedAs(c).unicode()];
            if (!isKnown)
                characters.push_back(sortedAs(c));
            isKnown = 1;
        }
    }
    const QCollator collator;
    std::sort(characters.begin(), characters.end(), [&](QChar a, QChar b) {
        const int order = collator.compare(QString(a), QString(b));
        return order ? order < 0 : a < b;
    });
    ushort rank = endOfName + 1;
    for (size_t i = 0; i < characters.size(); ++i) {
        // Characters that the collator finds equal share a rank.
        rank += i > 0 && collator.compare(QString(characters[i - 1]), QString(characters[i])) != 0;
        m_ranks[characters[i].unicode()] = rank;
    }
}

std::u16string NameKeys::key(const QString& name) const
{
    std::u16string key;
    key.reserve(size_t(3 * name.size() + 1));
    const int end = name.size();
    for (int i = 0; i < end; ++i) {
        const QChar c = name[i];
        if (c.isSpace())
            continue;
        key += char16_t(m_ranks[sortedAs(c).unicode()]);
        if (!c.isDigit())
            continue;
        while (i < end && name[i].isDigit() && name[i].digitValue() == 0)
            ++i;
        const size_t length = key.size();
        // Counts the digits from 1 upwards: the number 9 is stored as 2, 10 and the number 10 as
        // 3, 2, 1, so 9 comes first.
        key += u'\1';  // longer numbers are greater
        for (; i < end && name[i].isDigit(); ++i) {
            key += char16_t(name[i].digitValue() + 1);
            ++key[length];
        }
        // Goes back one step, because the outer loop advances again.
        --i;
    }
    // Names that differ only in what was left out have an order too.
    key += endOfName;
    const QString folded = name.toCaseFolded();
    key.append(reinterpret_cast<const char16_t*>(folded.utf16()), size_t(folded.size()));
    return key;
}
