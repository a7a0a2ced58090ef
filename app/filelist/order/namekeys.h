// Natural ordering of file names: numbers compare by value and letters by locale, ignoring case and blanks. A
// sort key is built once per name, so that long lists sort quickly.
#pragma once

#include <QString>
#include <vector>

class NameKeys {
public:
    explicit NameKeys(const std::vector<QString>& names);

    // Takes indices into names. Negative if the first name sorts first.
    int compare(int first, int second) const;

private:
    struct Meaning;

    void add(const QString& name, const std::vector<Meaning>& meanings);
    void addNumber(const QChar*& digit, const QChar* end, const std::vector<Meaning>& meanings);
    void add(unsigned unit);

    const std::vector<QString>& m_names;
    std::vector<unsigned char> m_keys;  // all keys, concatenated; compared bytewise
    std::vector<size_t> m_ends;
};
