/*
 * Turns each name into a byte string once, so that a comparison is mostly a single memcmp. The
 * constructor ranks the characters that occur in the names by the locale, then appends the key of
 * each name to one shared buffer, where compare() finds it by the end offsets. The names are held
 * by reference for the final tie-break, so the list must outlive the object and stay unchanged.
 */
#include "app/filelist/order/namekeys.h"

#include <QCollator>
#include <algorithm>
#include <cstring>

struct NameKeys::Meaning {
    ushort rank = 0;  // 1-based collation rank among the characters used; 0 for blanks
    signed char digit = -1;
};

namespace {

const size_t characterCount = 0x10000;

std::vector<QChar> charactersOf(const std::vector<QString>& names)
{
    std::vector<bool> isUsed(characterCount);
    for (const QString& name : names)
        for (const QChar c : name)
            isUsed[c.unicode()] = true;
    std::vector<QChar> characters;
    for (size_t c = 0; c < characterCount; ++c)
        if (isUsed[c] && !QChar(ushort(c)).isSpace())
            characters.push_back(QChar(ushort(c)));
    return characters;
}

// All digits collate as '0', so numbers sort where the locale puts digits.
QString sortedAs(QChar c)
{
    return c.isDigit() ? QChar('0') : c.toLower();
}

}  // namespace

NameKeys::NameKeys(const std::vector<QString>& names) : m_names(names)
{
    const QCollator collator;
    std::vector<QChar> characters = charactersOf(names);
    std::sort(characters.begin(), characters.end(),
              [&](QChar a, QChar b) { return collator.compare(sortedAs(a), sortedAs(b)) < 0; });
    std::vector<Meaning> meanings(characterCount);
    ushort rank = 1;
    for (size_t i = 0; i < characters.size(); ++i) {
        // The rank rises only where the collator sees a difference, so equal characters share one:
        // '7', 'a', 'A', 'b' get 1, 2, 2, 3.
        rank += i > 0 && collator.compare(sortedAs(characters[i - 1]), sortedAs(characters[i])) != 0;
        const QChar c = characters[i];
        meanings[c.unicode()] = {rank, (signed char)(c.isDigit() ? c.digitValue() : -1)};
    }

    m_keys.reserve(1);  // so that data() is not null even if all keys are empty
    m_ends.reserve(names.size());
    for (const QString& name : names)
        add(name, meanings);
}

void NameKeys::add(const QString& name, const std::vector<Meaning>& meanings)
{
    for (const QChar *c = name.begin(), *end = name.end(); c < end; ++c) {
        const Meaning& meaning = meanings[c->unicode()];
        if (!meaning.rank)
            continue;
        // With rank 1 for digits and 2 for 'a', "a9" becomes 0 2, 0 1, 0 1, 9 and "a10" becomes 0
        // 2, 0 1, 0 2, 1 0. The digit count decides.
        add(meaning.rank);
        if (meaning.digit >= 0)
            addNumber(c, end, meanings);
    }
    m_ends.push_back(m_keys.size());
}

// Stores the digit count first, without leading zeros, so that longer numbers sort later.
void NameKeys::addNumber(const QChar*& digit, const QChar* end, const std::vector<Meaning>& meanings)
{
    while (digit < end && meanings[digit->unicode()].digit == 0)
        ++digit;
    const QChar* last = digit;
    while (last < end && meanings[last->unicode()].digit >= 0)
        ++last;
    add(unsigned(last - digit));
    for (; digit < last; ++digit)
        m_keys.push_back((unsigned char)meanings[digit->unicode()].digit);
    // Stays on the last character used, because the loop in add() steps on by itself.
    --digit;
}

void NameKeys::add(unsigned unit)
{
    // The high byte goes first, so that memcmp orders units by value.
    m_keys.push_back((unsigned char)(unit >> 8));
    m_keys.push_back((unsigned char)unit);
}

int NameKeys::compare(int first, int second) const
{
    const auto startOf = [this](int i) { return i ? m_ends[size_t(i) - 1] : 0; };
    const size_t a = startOf(first), b = startOf(second);
    const size_t sizeOfA = m_ends[size_t(first)] - a, sizeOfB = m_ends[size_t(second)] - b;
    if (const int order = memcmp(m_keys.data() + a, m_keys.data() + b, std::min(sizeOfA, sizeOfB)))
        return order;
    // A key that is the beginning of another sorts first.
    if (sizeOfA != sizeOfB)
        return sizeOfA < sizeOfB ? -1 : 1;
    // The names differ only in blanks, leading zeros or case.
    return m_names[size_t(first)].compare(m_names[size_t(second)], Qt::CaseInsensitive);
}
