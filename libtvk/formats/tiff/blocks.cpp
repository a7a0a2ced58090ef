/*
 * Fetches one strip or tile after another and decodes it into room that the caller provides.
 * start() must succeed before the first read(), as it prepares the fax and JPEG decoders and the
 * sorted offsets that stand in for lacking byte counts. read() copies uncompressed blocks straight
 * from the stream; others go through load(), which keeps one reusable buffer, and then decode(),
 * which picks the decoder. A result of 0 bytes is explained by m_failure, which holds only for the
 * latest block.
 */
#include "libtvk/formats/tiff/blocks.h"

#include <algorithm>

#include "libtvk/formats/tiff/codecs/logluv.h"

namespace {

void reverseBits(unsigned char* data, size_t size)
{
    for (size_t i = 0; i < size; ++i)
        data[i] = BitRevTable[data[i]];
}

}  // namespace

// Only a reference to the page's state is kept, so that state must outlive this object.
TiffBlocks::TiffBlocks(_tvk_iostream_* stream, const _tiff_state& tiff) : m_stream(stream), m_tiff(tiff) {}

short TiffBlocks::start()
{
    // Without its byte count a block ends where the next one begins.
    const std::vector<uint32_t>& counts = m_tiff.StripByteCounts;
    // A single count of 0 is enough to need the sorted copy. StripOffsets itself must keep its
    // order, since blocks are found in it by index.
    if (counts.size() < m_tiff.StripOffsets.size() || std::count(counts.begin(), counts.end(), 0)) {
        m_sortedOffsets = m_tiff.StripOffsets;
        std::sort(m_sortedOffsets.begin(), m_sortedOffsets.end());
    }
    m_fax.Compression = int(m_tiff.Compression);
    m_fax.Options = m_tiff.T4Options;
    m_fax.Width = m_tiff.blockWidth();
    m_fax.RowBytes = (m_fax.Width + 7) / 8;
    if (m_tiff.Compression == TiffJpeg &&
        !m_jpeg.JpegInitialize({m_tiff.JPEGTables.data(), m_tiff.JPEGTables.size()}))
        return tvkReadError;
    return tvkOk;
}

size_t TiffBlocks::readAt(uint64_t place, void* to, size_t size)
{
    // Seeking discards the stream's buffer, and most blocks are contiguous.
    if (m_position != int64_t(place) && fseeko(m_stream->File, off_t(place), SEEK_SET))
        return 0;
    // m_position follows the bytes really read. It starts at -1, which forces the first seek;
    // anything else that moves the stream between two calls would make it wrong.
    const size_t read = fread(to, 1, size, m_stream->File);
    m_position = int64_t(place + read);
    return read;
}

uint64_t TiffBlocks::codedSize(size_t index) const
{
    const uint32_t place = m_tiff.StripOffsets[index];
    // An offset behind the end of the file gives 0 instead of a huge unsigned number.
    const uint64_t toEnd = uint64_t(std::max<int64_t>(m_stream->Size - place, 0));
    if (index < m_tiff.StripByteCounts.size() && m_tiff.StripByteCounts[index] > 0)
        return std::min<uint64_t>(m_tiff.StripByteCounts[index], toEnd);
    // Looks for a strictly larger offset, so blocks that share a place don't get size 0. With
    // offsets 100, 400, 400 and 900, a block at 400 has 500 bytes.
    const auto next = std::upper_bound(m_sortedOffsets.begin(), m_sortedOffsets.end(), place);
    return next == m_sortedOffsets.end() ? toEnd : std::min<uint64_t>(*next - place, toEnd);
}

TiffCoded TiffBlocks::load(size_t index, size_t decodedSize)
{
    // No coding expands rows beyond this. Without a limit, damaged byte counts could make us read the file a
    // thousand times over.
    const uint64_t most = (1 << 16) + 8 * uint64_t(decodedSize);
    // For 8192 decoded bytes the limit is 65536 + 65536 = 131072.
    const size_t size = size_t(std::min(codedSize(index), most));
    if (size > m_room || !m_coded) {
        // The old buffer is freed first, so that both need not fit into memory at once.
        m_coded.reset();
        m_coded.reset(tvkPixelsAllock(int64_t(size)));
        m_room = m_coded ? size : 0;
    }
    if (!m_coded) {
        m_failure = tvkNoMemory;
        return {nullptr, 0};
    }
    const size_t read = readAt(m_tiff.StripOffsets[index], m_coded.get(), size);
    if (m_tiff.FillOrder == TiffLowBitsFirst && m_tiff.Compression != TiffJpeg)
        reverseBits(m_coded.get(), read);
    // The bytes still belong to m_coded and last until the next load.
    return {m_coded.get(), read};
}

size_t TiffBlocks::read(size_t index, uint64_t skip, const TiffRoom& room)
{
    // Set anew for each block, or the reason of an earlier failure would be reported for this one.
    m_failure = tvkReadError;
    // An interrupted writer leaves offset 0 for the blocks that it has not written.
    if (index >= m_tiff.StripOffsets.size() || m_tiff.StripOffsets[index] == 0)
        return 0;
    if (m_tiff.Compression == TiffUncompressed)
        return readStored(index, skip, room);
    const TiffCoded coded = load(index, room.size);
    return coded.size ? decode(coded, room) : 0;
}

size_t TiffBlocks::readStored(size_t index, uint64_t skip, const TiffRoom& room)
{
    const size_t read = readAt(m_tiff.StripOffsets[index] + skip, room.data, room.size);
    if (m_tiff.FillOrder == TiffLowBitsFirst)
        reverseBits(room.data, read);
    return read;
}

size_t TiffBlocks::decodeLzw(const TiffCoded& coded, const TiffRoom& room)
{
    if (tvkIsOldTiffLzw(coded))
        return LzwDecodeCompat(coded, room);
    if (tvkIsTiffLzw(coded))
        return LzwDecode(coded, room);
    // Data in neither form of LZW are declined, not reported as a read error.
    m_failure = tvkDeclined;
    return 0;
}

size_t TiffBlocks::decodeFax(const TiffCoded& coded, const TiffRoom& room)
{
    const int rows = int(room.size / room.rowBytes);
    const size_t size = size_t(tvkDecodeFax(coded.data, coded.size, room.data, rows, &m_fax)) * room.rowBytes;
    const bool isPlainFax = m_tiff.Compression == TiffGroup3 && !(m_tiff.T4Options & FaxTwoDimensional);
    // No rows at all remain a failure. Two-dimensional and Group 4 data that end early return
    // their true size.
    if (size == 0 || !isPlainFax)
        return size;
    // Received fax pages may end before the announced height.
    memset(room.data + size, 0xFF, room.size - size);
    return room.size;
}

size_t TiffBlocks::decode(const TiffCoded& coded, const TiffRoom& room)
{
    switch (m_tiff.Compression) {
        case TiffCcittRle:
        case TiffGroup3:
        case TiffGroup4:
            return decodeFax(coded, room);
        case TiffLzw:
            return decodeLzw(coded, room);
        case TiffJpeg:
            return m_jpeg.JpegDecode(coded, room, m_tiff.RowsPerStrip, m_tiff.Photometric == TiffYCbCr);
        case TiffDeflate:
        case TiffOldDeflate:
            return m_inflater.DeflateDecode(coded, room);
        case TiffPackBits:
            return TiffUnpackBits(coded, room);
        case TiffThunderscan:
            return ThunderscanDecode(coded, room);
        case TiffSgiLog:
            // canReadPhotometric admits only LogL and LogLuv here, so the second decoder needs no
            // test.
            return m_tiff.Photometric == TiffLogL ? LogL16Decode(coded, room) : LogLuv32Decode(coded, room);
        case TiffSgiLog24:
            return LogLuv24Decode(coded, room);
        default:
            return 0;
    }
}
