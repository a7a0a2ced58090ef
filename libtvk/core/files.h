#pragma once

// At the library's end; a folder that still holds files stays.
void tvkRemoveTemporaryFolder();
