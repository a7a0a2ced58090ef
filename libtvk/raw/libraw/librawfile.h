// A camera raw file as LibRaw sees it. Nothing else in this library knows LibRaw's structures.
#pragma once

#include <memory>

#include "libtvk/raw/deliver/metadata.h"
#include "libtvk/raw/deliver/preview.h"
#include "libtvk/raw/libraw/dngblocks.h"

class LibRawFile {
public:
    // The stream must outlive it.
    LibRawFile(_tvk_iostream_* stream, _ld_fileio* context);
    ~LibRawFile();

    // Reads the file's headers. False if it is not a camera raw file that LibRaw knows.
    bool open();
    bool isOpen() const { return m_isOpen; }
    // What the headers held, when the load asks for metadata.
    RawMetadata& metadata() { return m_metadata; }

    // These need an open file.

    // Fills `raw` with everything the decoders and stages need. RAW::raw_decoder stays null when we have no
    // decoder for the file.
    void identify(RAW& raw);
    RawPreview preview();
    // After identify. False where LibRaw would give a scrambled picture and call it a success.
    bool canDevelop() const { return m_canDevelop; }
    // LibRaw develops the file, and the rows are delivered. Throws as RAW does.
    short LoadRawWithLibRaw(const RAW& identified);

private:
    struct Parts;

    bool unpack(int64_t pixels);
    void process();

    const std::shared_ptr<Parts> m_parts;
    _ld_fileio* const m_context;
    RawMetadata m_metadata;
    DngBlocks m_blocks;
    bool m_isOpen = false, m_canDevelop = false;
};
