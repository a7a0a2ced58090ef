#pragma once

#include <string>

// Makes a folder for this user alone and returns its path, which begins with `start`; empty on failure. Some
// network drivers say of every failure that the name is taken, so only a few names are tried.
std::string tvkMakeNewFolder(const std::string& start);

// Folders whose names begin so are worthless without the process that made them.
const char tvkPrivatePrefix[] = ".ravinex-";
int tvkLockFolder(const std::string& folder);  // while it is in use; returns a descriptor to close
// Whether a killed process left it, an hour ago at the earliest: some file systems do not share locks.
bool tvkIsAbandoned(const std::string& folder);
void tvkRemoveAbandoned(const std::string& parent);  // the private folders there, once in a process

// The place for temporary files that may be large: /tmp is memory on many systems.
std::string tvkTemporaryPlace();

// Called at shutdown. A folder that still holds files is left until the next shutdown.
void tvkRemoveTemporaryFolder();
