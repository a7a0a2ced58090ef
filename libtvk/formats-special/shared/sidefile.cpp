/*
 * Builds the path of a companion file from the open stream's own path by swapping the extension,
 * and tries the spelling as given before the upper-case one.
 */
#include "libtvk/formats-special/shared/sidefile.h"

#include <string>

#include "libtvk/core/formattable.h"

namespace {

OwnedStream openForReading(const std::string& path)
{
    tvkStreamName name;
    tvkStreamNameSet(&name, path.c_str());
    return OwnedStream(tvkStreamOpen(&name, tvkStreamRead));
}

}  // namespace

OwnedStream openSideFile(const _tvk_iostream_* stream, const char* extension)
{
    std::string base = stream->Path;
    if (base.empty())
        return nullptr;
    base.resize(base.size() - strlen(tvkExtensionOf(stream->Path)));
    // A path without an extension gets its dot here, so "scan" and "hdr" give "scan.hdr".
    if (base.back() != '.')
        base += '.';
    if (OwnedStream file = openForReading(base + extension))
        return file;
    // base still ends in the dot, because the first attempt joined its name in a temporary.
    for (; *extension; ++extension)
        base += *extension >= 'a' && *extension <= 'z' ? char(*extension - 'a' + 'A') : *extension;
    return openForReading(base);
}
