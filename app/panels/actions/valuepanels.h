// Panels for actions that take nothing but one to three numbers. Each one is new, without a parent, and the
// caller's to delete.
#pragma once

#include <QString>
#include <array>

class QWidget;

// Labels come translated.
template <typename Number>
struct ValueRow {
    QString label;
    Number minimum, maximum;
};

// "value"; without a label it is "Intensity".
QWidget* createValuePanel(const ValueRow<int>& row);
QWidget* createValuePanel(const ValueRow<double>& row);
QWidget* createValuesPanel(const ValueRow<double> (&rows)[3],
                           const std::array<const char*, 3>& keys = {"value1", "value2", "value3"});
