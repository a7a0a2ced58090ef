// The files that a run has left in its temporary folder.
#pragma once

#include <QStringList>

// Appends the files sorted by name, hidden ones included, a folder's own before those of its subfolders.
// Symbolic links are skipped. "folder" must end with "/".
void listFilesRecursive(QStringList* files, const QString& folder, bool recursive);

bool removeDirectory(const QString& folder);  // recursively
