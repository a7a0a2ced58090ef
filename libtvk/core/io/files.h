#pragma once

// Called at shutdown. A folder that still holds files is left until the next shutdown.
void tvkRemoveTemporaryFolder();
