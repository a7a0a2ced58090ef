// Finds the pictures in a tree of folders.
#pragma once

#include <QStringList>

// The pictures in the folder and in all folders below it. Links are followed, but no folder is listed twice.
QStringList listFolderFiles(const QString& folder);
