// Deletes files, into the desktop's trash or for good.
#pragma once

#include <QString>

class QWidget;

// False when the file is still there. The window may be null: nothing is asked.
bool RemoveFileOrRecycle(const QString& path, bool toRecycleBin, QWidget* window = nullptr);
