/*
 * Compares only the end of the path with a table that a null pointer has to close; the file is not
 * opened and need not exist.
 */
#include "app/core/files/rawfiles.h"

namespace TVK {

const char* const s_rawExtList[] = {".crw", ".nef", ".mos", ".raf", ".mrw", ".orf", ".ori", ".pef",
                                    ".srf", ".x3f", ".cr2", ".cr3", ".dcr", ".dng", ".arw", ".srw",
                                    ".3fr", ".rw2", ".rwz", ".fff", ".nrw", nullptr};

bool isRawFile(const QString& path)
{
    for (const char* const* end = s_rawExtList; *end; ++end) {
        if (path.endsWith(QLatin1String(*end), Qt::CaseInsensitive))
            return true;
    }
    return false;
}

}  // namespace TVK
