// Deletes files, to the desktop's trash or permanently.
#pragma once

#include <QString>

class QWidget;

// Returns false if the file still exists. The window is unused: nothing is asked.
bool RemoveFileOrRecycle(const QString& path, bool toRecycleBin, QWidget* window = nullptr);
// The same for a path that led through no links when it was found: if it does by now, the file is another one
// and stays.
bool removeUnlinked(const QString& path, bool toRecycleBin);
