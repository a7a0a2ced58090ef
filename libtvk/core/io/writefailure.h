#pragma once

#include <cerrno>

#include "libtvk/api/result.h"

// The result code after a failed call of the system, which has left the reason in errno.
inline short tvkWriteFailure(short otherwise)
{
    return errno == ENOSPC || errno == EDQUOT ? short(tvkDiskFull) : otherwise;
}
