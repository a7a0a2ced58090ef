/*
 * Loads an ordinary file into a string, passes it to a callback and stores the result through a
 * SafeFile. Failures travel up as result codes, and each one returns before the commit, which is
 * the last step of writing. An edit in place that changes nothing doesn't write at all.
 */
#include "libtvk/edit/wholefile.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstring>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/exceptions.h"
#include "libtvk/core/io/safefile.h"
#include "libtvk/core/io/stream.h"

namespace {

// True as well if the source can't be examined, for then there is no owner to keep. The group
// stays as it is, since gid_t(-1) tells chown to leave it alone.
bool takesOwner(const char* from, const char* to)
{
    struct stat old, fresh;
    return stat(from, &old) ||
           (!stat(to, &fresh) && (fresh.st_uid == old.st_uid || !chown(to, old.st_uid, gid_t(-1))));
}

}  // namespace

short tvkReadWholeFile(const char* path, std::string* content)
{
    const tvkStreamName name = {path, nullptr};
    const OwnedStream stream(tvkStreamOpen(&name, tvkStreamRead));
    if (!stream)
        return tvkCannotOpen;
    if (stream->Size > tvkMemoryLimit)
        return tvkNoMemory;
    // The size was compared with the limit first, because this line allocates all of it at once.
    content->resize(size_t(stream->Size));
    // Refuse a file that is still growing: writing it back would lose its end.
    const bool isWhole = fread(content->data(), 1, content->size(), stream->File) == content->size() &&
                         getc(stream->File) == EOF;
    return isWhole ? tvkOk : tvkReadError;
}

short tvkWriteWholeFile(const char* path, const std::string& content)
{
    SafeFile output;
    OwnedStream stream = output.begin(path) ? tvkCreateFile(output.path().c_str()) : nullptr;
    if (!stream || !takesOwner(path, output.path().c_str()))
        return tvkCannotCreate;
    const bool isWritten = fwrite(content.data(), 1, content.size(), stream->File) == content.size();
    // Closing comes first in the condition, so that it also happens after a short write. Buffered
    // data may fail only here.
    if (tvkStreamClose(stream.release()) || !isWritten)
        return tvkWriteError;
    return output.commit();
}

short tvkEditFile(const char* source, const char* destination,
                  const std::function<short(const std::string&, std::string*)>& change)
{
    return tvkCatch([&]() -> short {
        std::string content, changed;
        if (const short failure = tvkReadWholeFile(source, &content))
            return failure;
        if (const short failure = change(content, &changed))
            return failure;
        if (changed == content && !strcmp(source, destination))
            return tvkOk;
        return tvkWriteWholeFile(destination, changed);
    });
}
