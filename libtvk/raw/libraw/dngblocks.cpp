#include "libtvk/raw/libraw/dngblocks.h"

#include <set>

#include "libtvk/core/exif/walk.h"
#include "libtvk/formats/tiff/tags.h"
#include "libtvk/raw/decoders/shared/dngtones.h"
#include "libtvk/raw/libraw/librawsource.h"

namespace {

const std::pair<int, RAW::StoredNumbers RAW::DngLevels::*> levelFields[] = {
    {TiffBlackLevelPattern, &RAW::DngLevels::black_pattern},
    {TiffBlackLevel, &RAW::DngLevels::black},
    {TiffBlackLevelOfRow, &RAW::DngLevels::black_of_row},
    {TiffBlackLevelOfColumn, &RAW::DngLevels::black_of_column},
    {TiffWhiteLevel, &RAW::DngLevels::white},
};

// As LibRaw has found them.
bool hasLevels(const RAW& raw)
{
    const auto isSet = [](uint32_t level) { return level != 0; };
    const uint32_t* const pattern = raw.channel_black + 6;
    return raw.black != 0 || std::any_of(raw.channel_black, raw.channel_black + 4, isSet) ||
           std::any_of(pattern, std::end(raw.channel_black), isSet);
}

// The numbers of the opcodes in the list at the source's position.
std::set<uint32_t> listedOpcodes(LibRawSource& source)
{
    std::set<uint32_t> opcodes;
    const INT64 start = source.tell();
    const uint32_t mostOpcodes = 1000;
    uint32_t left = std::min(source.peekNumbers(1, 4, true)[0], mostOpcodes);
    for (source.seek(4, SEEK_CUR); left > 0; --left) {
        const std::vector<uint32_t> header = source.peekNumbers(4, 4, true);
        opcodes.insert(header[0]);
        source.seek(16 + INT64(header[3]), SEEK_CUR);
    }
    source.seek(start, SEEK_SET);
    return opcodes;
}

}  // namespace

void DngBlocks::note(int directory, int tag, int type, int count, bool bigEndian, LibRawSource& source)
{
    for (const auto& [known, field] : levelFields)
        if (tag == known)
            m_directories[directory].levels.*field = {source.tell(), type, count};
    if (tag == TiffOpcodesOfStoredCells || tag == TiffOpcodesOfLevels || tag == TiffOpcodesOfPicture)
        for (const uint32_t opcode : listedOpcodes(source)) {
            const bool isMap = opcode == DngMapTable || opcode == DngMapPolynomial;
            Directory& found = m_directories[directory];
            (isMap && tag == TiffOpcodesOfLevels ? found.hasMaps : found.hasOtherOpcodes) = true;
        }
    const int mostBlocks = 0xFFFF;  // a strip for each row
    if ((type != ExifShort && type != ExifLong) || count < 1)
        return;
    const auto numbers = [&](int wanted) {
        return source.peekNumbers(wanted, exifTypeSize(type), bigEndian);
    };
    if (tag == TiffStripOffsets || tag == TiffTileOffsets) {
        Directory& found = m_directories[directory];
        found.offsetsPlace = source.tell();
        found.offsets = numbers(std::min(count, mostBlocks));
        found.hasLongOffsets = type == ExifLong;
    } else if (tag == TiffPlanarConfiguration) {
        m_directories[directory].hasPlanes = numbers(1)[0] == TiffSeparatePlanes;
    } else if (tag == TiffSampleFormat) {
        m_directories[directory].hasFloats = numbers(1)[0] == TiffFloatSamples;
    } else if (tag == TiffRowsInterleaved || tag == TiffColumnsInterleaved) {
        m_directories[directory].isInterleaved |= numbers(1)[0] > 1;
    } else if (tag == TiffTileWidth) {
        m_directories[directory].tileWidth = numbers(1)[0];
    } else if (tag == TiffRowsPerStrip || tag == TiffTileLength) {
        m_directories[directory].blockRows = numbers(1)[0];
    }
}

bool DngBlocks::hasPlanes() const
{
    return std::any_of(m_directories.begin(), m_directories.end(),
                       [](const auto& entry) { return entry.second.hasPlanes; });
}

bool DngBlocks::Directory::isRowsInSequence(const RAW& raw) const
{
    if (tileWidth != 0 && tileWidth != uint32_t(raw.raw_width))
        return false;
    if (raw.raw_decoder != &RAW::packed_dng_load_raw)
        return offsets.size() == 1;
    const uint64_t rowBytes = (uint64_t(raw.raw_width) * raw.samples_per_pixel * raw.bits_per_sample + 7) / 8;
    for (size_t i = 1; i < offsets.size(); ++i)
        if (offsets[i] != offsets[i - 1] + blockRows * rowBytes)
            return false;
    return true;
}

bool DngBlocks::describe(RAW& raw) const
{
    const bool isPacked = raw.raw_decoder == &RAW::packed_dng_load_raw,
               isLossy = raw.raw_decoder == &RAW::lossy_dng_load_raw;
    if (!isPacked && !isLossy && raw.raw_decoder != &RAW::lossless_dng_load_raw)
        return true;
    const bool isTiled = raw.tile_length < RAW::notTiled;
    const auto holdsSensorData = [&](const auto& entry) {
        const Directory& blocks = entry.second;
        return !blocks.offsets.empty() &&
               raw.data_offset == (isTiled ? blocks.offsetsPlace : int64_t(blocks.offsets[0]));
    };
    const auto found = std::find_if(m_directories.begin(), m_directories.end(), holdsSensorData);
    if (found == m_directories.end())
        return true;

    const Directory& blocks = found->second;
    raw.dng_levels = blocks.levels;
    raw.lacks_corrections = blocks.hasOtherOpcodes || (blocks.hasMaps && !isLossy);
    const bool isOtherKind =
        blocks.hasFloats || blocks.isInterleaved || (blocks.hasPlanes && raw.samples_per_pixel > 1);
    const bool hasLevelsOfLines =
        blocks.levels.black_of_row.count > 0 || blocks.levels.black_of_column.count > 0;
    if (!isOtherKind && (isTiled || blocks.isRowsInSequence(raw)))
        return !(isTiled && isPacked) && !(isLossy && hasLevels(raw)) && !hasLevelsOfLines;

    const uint32_t rows = std::min(blocks.blockRows, uint32_t(raw.raw_height));
    if (isOtherKind || !blocks.hasLongOffsets ||
        uint64_t(rows) * blocks.offsets.size() < uint64_t(raw.raw_height) ||
        (blocks.tileWidth != 0 && blocks.tileWidth < uint32_t(raw.raw_width))) {
        raw.raw_decoder = nullptr;
        return false;
    }
    raw.data_offset = blocks.offsetsPlace;
    raw.tile_width = blocks.tileWidth ? blocks.tileWidth : uint32_t(raw.raw_width);
    raw.tile_length = rows;
    return false;
}
