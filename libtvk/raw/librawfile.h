// A camera raw file as LibRaw sees it. Nothing else in this library knows LibRaw's structures.
#pragma once

#include <memory>

#include "libtvk/core/module.h"

struct RAW;

class LibRawFile {
public:
    // The stream must outlive it.
    LibRawFile(_tvk_iostream_* stream, _ld_fileio* context);
    ~LibRawFile();

    // Reads the file's headers. tvkNotRecognised when it is no camera raw file that LibRaw knows.
    short open();
    // Tells all that decoders and stages need. RAW::raw_decoder stays null when we have no decoder for the
    // file.
    void identify(RAW& raw);

private:
    struct Parts;
    const std::unique_ptr<Parts> m_parts;
    _ld_fileio* const m_context;
};
