// A stored option is one row of a table: key, member, default and range. Everything that resets, reads,
// writes or exports options goes by these rows.
//
// Settings files and scripts come from anywhere: a value of another kind or out of its range gives the
// default.
#pragma once

#include <QByteArray>
#include <QFont>
#include <QRect>
#include <QSettings>
#include <QSize>
#include <QString>
#include <QVariant>
#include <limits>
#include <variant>

// Of a number, of both sides of a size, or of a text's length.
struct OptionRange {
    double least = std::numeric_limits<double>::lowest();
    double most = std::numeric_limits<double>::max();
};

const OptionRange pathRange = {0, 4096};

template <class Record>
struct StoredOption {
    const char* key;
    std::variant<bool Record::*, int Record::*, unsigned Record::*, float Record::*, double Record::*,
                 QString Record::*, QByteArray Record::*, QFont Record::*, QSize Record::*, QRect Record::*,
                 QVariantMap Record::*>
        member;
    QVariant fallback;
    OptionRange range = {};
};

// False, and the target stays as it is, when the value does not fit.
bool takeValue(const QVariant& value, const OptionRange& range, bool& target);
bool takeValue(const QVariant& value, const OptionRange& range, int& target);
bool takeValue(const QVariant& value, const OptionRange& range, unsigned& target);
bool takeValue(const QVariant& value, const OptionRange& range, float& target);
bool takeValue(const QVariant& value, const OptionRange& range, double& target);
bool takeValue(const QVariant& value, const OptionRange& range, QString& target);
bool takeValue(const QVariant& value, const OptionRange& range, QByteArray& target);
bool takeValue(const QVariant& value, const OptionRange& range, QFont& target);
bool takeValue(const QVariant& value, const OptionRange& range, QSize& target);
bool takeValue(const QVariant& value, const OptionRange& range, QRect& target);
bool takeValue(const QVariant& value, const OptionRange& range, QVariantMap& target);

template <class Record>
void setOption(Record& record, const StoredOption<Record>& option, const QVariant& value)
{
    const auto set = [&](auto member) {
        if (takeValue(value, option.range, record.*member))
            return;
        const bool isSound = takeValue(option.fallback, option.range, record.*member);
        Q_ASSERT_X(isSound, option.key, "the default does not fit its own row");
        Q_UNUSED(isSound);
    };
    std::visit(set, option.member);
}

template <class Record>
QVariant optionValue(const Record& record, const StoredOption<Record>& option)
{
    return std::visit([&](auto member) { return QVariant::fromValue(record.*member); }, option.member);
}

template <class Record, class Table>
void resetOptions(Record& record, const Table& table)
{
    for (const StoredOption<Record>& option : table)
        setOption(record, option, option.fallback);
}

// These two work in the group that the store has open.
template <class Record, class Table>
void readOptions(Record& record, const Table& table, const QSettings& store)
{
    for (const StoredOption<Record>& option : table)
        setOption(record, option, store.value(option.key, option.fallback));
}

template <class Record, class Table>
void writeOptions(const Record& record, const Table& table, QSettings& store)
{
    for (const StoredOption<Record>& option : table)
        store.setValue(option.key, optionValue(record, option));
}
