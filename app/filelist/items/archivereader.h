// Lists the entries of archive files, when the system has the archive library. Nothing is unpacked.
#pragma once

#include <functional>

#include "app/filelist/loader/filelister.h"

// The entries of one folder inside the archive, "/" for the top and an empty text for all, in the archive's
// order. None when the file is no archive that can be read.
void ListArchiveItems(const QString& archivePath, const QString& folder,
                      const std::function<void(FoundFile)>& take, const std::function<bool()>& isStopped);
