/*
 * Opens a compound file held in memory and returns the contents of its streams. The constructor
 * reads the sector table first, because the directory and the table of short sectors are
 * themselves chains that only this table can follow. Small streams lie in short sectors within the
 * root entry's data, so there are two Sectors objects that work alike, and take() chooses by the
 * stream's size. Following a chain marks the sectors it passes as taken, so a stream should be
 * taken once and its bytes kept.
 */
#include "libtvk/formats-special/containers/compoundfile.h"

#include <algorithm>
#include <utility>

namespace {

const uint32_t endOfChain = 0xFFFFFFFE;
const size_t headerSize = 512, entrySize = 128;

}  // namespace

ByteReader CompoundFile::Sectors::sector(uint32_t number) const
{
    // A number beyond the data gives an empty reader, and a last sector that is cut short gives a
    // smaller one. Callers rely on the size to notice both.
    const size_t offset = std::min(number * sectorSize, size);
    return ByteReader(data + offset, std::min(sectorSize, size - offset));
}

void CompoundFile::Sectors::extendTable(ByteReader& entries)
{
    while (entries.left() >= 4)
        next.push_back(entries.le32());
}

std::vector<uint8_t> CompoundFile::Sectors::take(uint32_t first, size_t most)
{
    const uint32_t taken = 0xFFFFFFFF;  // the marker of a free sector
    std::vector<uint8_t> bytes;
    // The end marker is larger than any index in the table, so the first condition ends a regular
    // chain.
    for (uint32_t number = first; number < next.size() && next[number] != taken && bytes.size() < most;
         number = std::exchange(next[number], taken)) {
        const ByteReader in = sector(number);
        // The last sector is trimmed: a stream of 700 bytes takes 512 and then 188 from sectors of
        // 512.
        bytes.insert(bytes.end(), in.data(), in.data() + std::min(in.size(), most - bytes.size()));
        if (in.size() < sectorSize)
            break;
    }
    return bytes;
}

CompoundFile::CompoundFile(const uint8_t* data, size_t size)
{
    ByteReader head(data, std::min(size, headerSize));
    const int shift = head.at(30).le16(), shortShift = head.le16();
    // Sectors have 512 or 4096 bytes, short ones 64. Any other header leaves the object without
    // streams, and take() then returns nothing.
    if ((shift != 9 && shift != 12) || shortShift != 6 || size < size_t(1) << shift)
        return;
    m_sectors.sectorSize = size_t(1) << shift;
    // The header occupies one whole sector, and sector 0 is the one after it.
    m_sectors.data = data + m_sectors.sectorSize;
    m_sectors.size = size - m_sectors.sectorSize;
    m_shortSectors.sectorSize = size_t(1) << shortShift;
    m_shortLimit = head.at(56).le32();

    readSectorTable(head);
    readDirectory(head.at(48).le32());
    const std::vector<uint8_t> table = m_sectors.take(head.at(60).le32(), size);
    ByteReader entries(table.data(), table.size());
    m_shortSectors.extendTable(entries);
}

// The header lists the first sectors of the allocation table; the list continues in a sector chain of its
// own.
void CompoundFile::readSectorTable(ByteReader& head)
{
    // Appends the table sectors named in a list, leaving `bytesBehind` bytes at its end unread.
    // Returns false once a sector is absent or the table covers all the data, which also ends
    // lists that loop.
    const auto addListed = [&](ByteReader& list, size_t bytesBehind) {
        while (list.left() >= bytesBehind + 4) {
            ByteReader entries = m_sectors.sector(list.le32());
            if (entries.size() == 0 || m_sectors.next.size() * m_sectors.sectorSize >= m_sectors.size)
                return false;
            m_sectors.extendTable(entries);
        }
        return list.size() > bytesBehind + 4;
    };
    uint32_t further = head.at(68).le32();
    for (bool goesOn = addListed(head.at(76), 0); goesOn && further != endOfChain;) {
        ByteReader list = m_sectors.sector(further);
        // The last 4 bytes of a continuation sector are the number of the next one: 512 bytes hold
        // 127 entries and this link.
        goesOn = addListed(list, 4) && list.size() == m_sectors.sectorSize;
        further = list.le32();
    }
}

void CompoundFile::readDirectory(uint32_t firstSector)
{
    enum { StreamEntry = 2, RootEntry = 5 };
    const size_t longestName = 31;
    const std::vector<uint8_t> directory = m_sectors.take(firstSector, m_sectors.size);
    for (size_t offset = 0; offset + entrySize <= directory.size(); offset += entrySize) {
        ByteReader entry(&directory[offset], entrySize);
        // Braces fix the order of evaluation from left to right: the first sector is at 116, the
        // size at 120.
        Stream stream = {{}, entry.at(116).le32(), entry.le32()};
        entry.at(0);
        for (char16_t letter; stream.name.size() < longestName && (letter = entry.le16());)
            stream.name += letter;
        const int type = entry.at(66).u8();
        if (type == StreamEntry)
            m_streams.push_back(stream);
        else if (type == RootEntry && offset == 0)
            m_shortData = m_sectors.take(stream.firstSector, stream.size);
    }
    // Points into m_shortData, which must therefore stay unchanged from here on.
    m_shortSectors.data = m_shortData.data();
    m_shortSectors.size = m_shortData.size();
}

std::vector<uint8_t> CompoundFile::take(const Stream& stream)
{
    return (stream.size < m_shortLimit ? m_shortSectors : m_sectors).take(stream.firstSector, stream.size);
}
