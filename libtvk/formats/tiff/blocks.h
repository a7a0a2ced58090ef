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

    // Fills the room with what stands skip decoded bytes behind the start, which is 0 except for uncompressed
    // blocks. Returns how many bytes there were.
    size_t read(size_t index, uint64_t skip, const TiffRoom& room);
    // Why a block had less than it should.
    short failure() const { return m_failure; }
    // Rows came out whose data are damaged.
    bool damaged() const { return m_fax.Damaged || m_jpeg.dataMissing(); }
    // The same, known for certain.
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
