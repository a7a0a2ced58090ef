// The strips or tiles of a page, read and decoded one by one.
#pragma once

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats/fax/fax.h"
#include "libtvk/formats/tiff/codecs.h"
#include "libtvk/formats/tiff/state.h"

class TiffBlocks {
public:
    TiffBlocks(_tvk_iostream_* stream, const _tiff_state& tiff);
    ~TiffBlocks() { Fax3Free(&m_fax); }
    TiffBlocks(const TiffBlocks&) = delete;
    TiffBlocks& operator=(const TiffBlocks&) = delete;

    short start();

    // Decodes block `index` into `room` and returns the number of bytes produced. `skip` is an offset into
    // the block, and must be 0 unless the block is uncompressed.
    size_t read(size_t index, uint64_t skip, const TiffRoom& room);
    // The result code for a block that gave too few bytes.
    short failure() const { return m_failure; }
    // Whether some rows were decoded from damaged data.
    bool damaged() const { return m_fax.Damaged || m_jpeg.dataMissing(); }
    // Whether a Deflate checksum or stream error has proved damage.
    bool checksumFailed() const { return m_inflater.damaged(); }

private:
    TiffCoded load(size_t index, size_t decodedSize);
    uint64_t codedSize(size_t index) const;
    size_t readStored(size_t index, uint64_t skip, const TiffRoom& room);
    size_t decodeLzw(const TiffCoded& coded, const TiffRoom& room);
    size_t decodeFax(const TiffCoded& coded, const TiffRoom& room);
    size_t decode(const TiffCoded& coded, const TiffRoom& room);
    size_t readAt(uint64_t place, void* to, size_t size);

    _tvk_iostream_* m_stream;
    const _tiff_state& m_tiff;
    int64_t m_position = -1;  // of the stream, when it is known
    std::vector<uint32_t> m_sortedOffsets;
    PixelBlock m_coded;
    size_t m_room = 0;
    short m_failure = tvkReadError;
    FAX3_STATE m_fax = {};
    TiffInflater m_inflater;
    _tiff_jpeg_state m_jpeg;
};
