#include "libtvk/formats/tiff/blocks.h"

#include <algorithm>

#include "libtvk/formats/tiff/logluv.h"

namespace {

void reverseBits(unsigned char* data, size_t size)
{
    for (size_t i = 0; i < size; ++i)
        data[i] = BitRevTable[data[i]];
}

}  // namespace

TiffBlocks::TiffBlocks(_tvk_iostream_* stream, const _tiff_state& tiff) : stream_(stream), tiff_(tiff) {}

short TiffBlocks::start()
{
    // Without its byte count a block ends where the next one begins.
    const std::vector<uint32_t>& counts = tiff_.StripByteCounts;
    if (counts.size() < tiff_.StripOffsets.size() || std::count(counts.begin(), counts.end(), 0)) {
        sortedOffsets_ = tiff_.StripOffsets;
        std::sort(sortedOffsets_.begin(), sortedOffsets_.end());
    }
    fax_.Compression = int(tiff_.Compression);
    fax_.Options = tiff_.T4Options;
    fax_.Width = tiff_.blockWidth();
    fax_.RowBytes = (fax_.Width + 7) / 8;
    if (tiff_.Compression == TiffJpeg && !jpeg_.start({tiff_.JPEGTables.data(), tiff_.JPEGTables.size()}))
        return tvkReadError;
    return tvkOk;
}

size_t TiffBlocks::readAt(uint64_t place, void* to, size_t size)
{
    // Moving a stream throws its buffer away, and most blocks follow each other.
    if (position_ != int64_t(place) && fseeko(stream_->File, off_t(place), SEEK_SET))
        return 0;
    const size_t read = fread(to, 1, size, stream_->File);
    position_ = int64_t(place + read);
    return read;
}

uint64_t TiffBlocks::codedSize(size_t index) const
{
    const uint32_t place = tiff_.StripOffsets[index];
    const uint64_t toEnd = uint64_t(std::max<int64_t>(stream_->Size - place, 0));
    if (index < tiff_.StripByteCounts.size() && tiff_.StripByteCounts[index] > 0)
        return std::min<uint64_t>(tiff_.StripByteCounts[index], toEnd);
    const auto next = std::upper_bound(sortedOffsets_.begin(), sortedOffsets_.end(), place);
    return next == sortedOffsets_.end() ? toEnd : std::min<uint64_t>(*next - place, toEnd);
}

TiffCoded TiffBlocks::load(size_t index, size_t decodedSize)
{
    // No coding makes rows so much larger: damaged byte counts would have a file read a thousand times over.
    const uint64_t most = (1 << 16) + 8 * uint64_t(decodedSize);
    const size_t size = size_t(std::min(codedSize(index), most));
    if (size > room_ || !coded_) {
        coded_.reset();
        coded_.reset(tvkPixelsAllock(int64_t(size)));
        room_ = coded_ ? size : 0;
    }
    if (!coded_) {
        failure_ = tvkNoMemory;
        return {nullptr, 0};
    }
    const size_t read = readAt(tiff_.StripOffsets[index], coded_.get(), size);
    if (tiff_.FillOrder == TiffLowBitsFirst && tiff_.Compression != TiffJpeg)
        reverseBits(coded_.get(), read);
    return {coded_.get(), read};
}

size_t TiffBlocks::read(size_t index, uint64_t skip, const TiffRoom& room)
{
    failure_ = tvkReadError;
    // A writer that was stopped has left 0 for the blocks to come.
    if (index >= tiff_.StripOffsets.size() || tiff_.StripOffsets[index] == 0)
        return 0;
    if (tiff_.Compression == TiffUncompressed)
        return readStored(index, skip, room);
    const TiffCoded coded = load(index, room.size);
    return coded.size ? decode(coded, room) : 0;
}

size_t TiffBlocks::readStored(size_t index, uint64_t skip, const TiffRoom& room)
{
    const size_t read = readAt(tiff_.StripOffsets[index] + skip, room.data, room.size);
    if (tiff_.FillOrder == TiffLowBitsFirst)
        reverseBits(room.data, read);
    return read;
}

size_t TiffBlocks::decodeLzw(const TiffCoded& coded, const TiffRoom& room)
{
    if (tvkIsOldTiffLzw(coded))
        return LzwDecodeCompat(coded, room);
    if (tvkIsTiffLzw(coded))
        return LzwDecode(coded, room);
    failure_ = tvkDeclined;
    return 0;
}

size_t TiffBlocks::decodeFax(const TiffCoded& coded, const TiffRoom& room)
{
    const int rows = int(room.size / room.rowBytes);
    const size_t size = size_t(tvkDecodeFax(coded.data, coded.size, room.data, rows, &fax_)) * room.rowBytes;
    const bool isPlainFax = tiff_.Compression == TiffGroup3 && !(tiff_.T4Options & 1);
    if (size == 0 || !isPlainFax)
        return size;
    // Received pages may end before the height that their sender has announced.
    memset(room.data + size, 0xFF, room.size - size);
    return room.size;
}

size_t TiffBlocks::decode(const TiffCoded& coded, const TiffRoom& room)
{
    switch (tiff_.Compression) {
        case TiffCcittRle:
        case TiffGroup3:
        case TiffGroup4:
            return decodeFax(coded, room);
        case TiffLzw:
            return decodeLzw(coded, room);
        case TiffJpeg:
            return jpeg_.decode(coded, room, tiff_.RowsPerStrip, tiff_.Photometric == TiffYCbCr);
        case TiffDeflate:
        case TiffOldDeflate:
            return inflater_.decode(coded, room);
        case TiffPackBits:
            return TiffUnpackBits(coded, room);
        case TiffThunderscan:
            return ThunderscanDecode(coded, room);
        case TiffSgiLog:
            return tiff_.Photometric == TiffLogL ? LogL16Decode(coded, room) : LogLuv32Decode(coded, room);
        case TiffSgiLog24:
            return LogLuv24Decode(coded, room);
        default:
            return 0;
    }
}
