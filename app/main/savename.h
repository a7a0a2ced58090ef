// Adds the suffix to names from save dialogs, which do not do that on Linux.
#pragma once

#include <QString>

class QWidget;

// Returns the path with the suffix appended. The dialog's overwrite question was about the name without it,
// so the user is asked again if the file exists. Empty if the user declines or the path was empty.
QString withSuffix(QWidget* parent, const QString& path, const QString& suffix);
