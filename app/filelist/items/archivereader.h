// Lists the entries of archives, if the archive library is installed. Nothing is extracted.
#pragma once

#include <functional>

#include "app/filelist/loader/filelister.h"

// Calls take() for each entry of one folder inside the archive, in archive order. The folder is "/" for the
// top level, or empty for all entries. Lists nothing if the file is not a readable archive.
void ListArchiveItems(const QString& archivePath, const QString& folder,
                      const std::function<void(FoundFile)>& take, const std::function<bool()>& isStopped);
