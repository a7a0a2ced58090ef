// Deletes files, to the desktop's trash or permanently.
#pragma once

#include <QString>
#include <functional>

class QWidget;

// Returns false if the file still exists. The path must be one without links to its folder: if it leads
// through one by now, the file there is another one and stays. The window is unused: nothing is asked.
// What is deleted for good is gone: `mayGo` is called in the last moment before.
bool RemoveFileOrRecycle(const QString& path, bool toRecycleBin, QWidget* window = nullptr,
                         const std::function<bool()>& mayGo = {});
