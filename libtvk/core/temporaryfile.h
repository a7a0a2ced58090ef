#pragma once

#include "module.h"

// A file that an outside library or this one writes for the other to read. It goes with the object.
class TemporaryFile {
public:
    TemporaryFile() { tvkGetTemporaryFilenameA(path_, sizeof path_); }
    ~TemporaryFile() { tvkFileDeleteA(path_); }
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    const char* path() const { return path_; }

    // The picture in it, read in place of the one that the load is for.
    short load(tvkLoadFunction reader, _ld_fileio* context) const
    {
        tvkStreamName name;
        tvkStreamNameSet(&name, path_);
        const OwnedStream stream(tvkStreamOpen(&name, tvkStreamRead));
        return stream ? reader(stream.get(), context) : short(tvkNotRecognised);
    }

private:
    char path_[1024];
};
