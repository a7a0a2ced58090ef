// The files that a run has left in its temporary folder.
#pragma once

#include <QStringList>

// Hidden files too, sorted, those of a folder before those of its subfolders. Links are not followed. The
// folder ends with "/".
void listFilesRecursive(QStringList* files, const QString& folder, bool recursive);

bool removeDirectory(const QString& folder);  // with all that it holds
