#pragma once

// At the library's end. A folder that still holds files stays, until the next end.
void tvkRemoveTemporaryFolder();
