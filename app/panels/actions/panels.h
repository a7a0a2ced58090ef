// The settings panels of the actions. Each one is new, without a parent, and the caller's to delete.
#pragma once

#include <QString>

class QWidget;

QWidget* createCanvasPanel();
QWidget* createCropPanel();
QWidget* createDpiPanel();
QWidget* createMirrorPanel();
QWidget* createResizePanel();
QWidget* createRotatePanel();

// For actions with one to three numbers. Labels come translated.
template <typename Number>
struct ValueRow {
    QString label;
    Number minimum, maximum;
};

// "value"; without a label it is "Intensity".
QWidget* createValuePanel(const ValueRow<int>& row);
QWidget* createValuePanel(const ValueRow<double>& row);
// "value1", "value2" and "value3".
QWidget* createValuesPanel(const ValueRow<double> (&rows)[3]);
