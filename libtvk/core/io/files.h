#pragma once

#include <string>

// Makes a folder for this user alone and returns its path, which begins with `start`; empty on failure. Some
// network drivers say of every failure that the name is taken, so only a few names are tried.
std::string tvkMakeNewFolder(const std::string& start);

// Called at shutdown. A folder that still holds files is left until the next shutdown.
void tvkRemoveTemporaryFolder();
