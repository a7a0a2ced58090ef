// Panels for actions with only one to three numeric parameters. They have no parent; the caller owns them.
#pragma once

#include <QString>
#include <array>

class QWidget;

// The label must already be translated.
template <typename Number>
struct ValueRow {
    QString label;
    Number minimum, maximum;
};

// The key is "value". The label defaults to "Intensity".
QWidget* createValuePanel(const ValueRow<int>& row);
QWidget* createValuePanel(const ValueRow<double>& row);
QWidget* createValuesPanel(const ValueRow<double> (&rows)[3],
                           const std::array<const char*, 3>& keys = {"value1", "value2", "value3"});
