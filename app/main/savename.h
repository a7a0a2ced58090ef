// Names from save dialogs, which add no suffix on this system.
#pragma once

#include <QString>

class QWidget;

// The path with the suffix at its end. The dialog has asked about another file then, so the user is asked
// again when this one exists. Empty when the answer is no, or the path was empty.
QString withSuffix(QWidget* parent, const QString& path, const QString& suffix);
