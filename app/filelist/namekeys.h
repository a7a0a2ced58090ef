// Keys that put file names into the order that people expect by plain comparison: numbers by their value,
// letters by the rules of the locale and without regard to case, blanks do not count.
#pragma once

#include <QString>
#include <QVector>
#include <string>
#include <vector>

class NameKeys {
public:
    // For these names and no others.
    explicit NameKeys(const std::vector<QString>& names);

    std::u16string key(const QString& name) const;

private:
    QVector<ushort> m_ranks;  // of each character, 0 for those that the names do not have
};
