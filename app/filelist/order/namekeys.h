// Compares file names as people expect: numbers by their value, letters by the rules of the locale and
// without regard to case, blanks do not count. Each name is looked at once, so that long lists are sorted
// quickly.
#pragma once

#include <QString>
#include <vector>

class NameKeys {
public:
    explicit NameKeys(const std::vector<QString>& names);

    // Below 0 when the name at the first place comes first.
    int compare(int first, int second) const;

private:
    struct Meaning;

    void add(const QString& name, const std::vector<Meaning>& meanings);
    void addNumber(const QChar*& digit, const QChar* end, const std::vector<Meaning>& meanings);
    void add(unsigned unit);

    const std::vector<QString>& m_names;
    std::vector<unsigned char> m_keys;  // one behind the other, each in the order of its bytes
    std::vector<size_t> m_ends;
};
