// A stored option is one row of a table: key, member, default and range. Resetting, reading, writing and
// exporting options are all driven by these rows.
//
// Settings files and scripts are untrusted: a value of the wrong type or out of range gives the default.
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

// The allowed range of a number, of both sides of a size, or of a string's length.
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

// Returns false, and leaves the target unchanged, if the value is invalid.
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

// These two work in the store's current group.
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
