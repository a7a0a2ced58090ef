// The file system inside the documents of many Windows programs: streams in chains of sectors.
#pragma once

#include <string>
#include <vector>

#include "libtvk/core/io/bytereader.h"

constexpr char compoundSignature[] = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";

class CompoundFile {
public:
    struct Stream {
        std::u16string name;
        uint32_t firstSector, size;
    };

    // The bytes must outlive it.
    CompoundFile(const uint8_t* data, size_t size);

    // Those of all folders. None when the directory is lost.
    const std::vector<Stream>& streams() const { return m_streams; }
    // As much as is there. A sector is given out only once, which ends all chains that loop or meet.
    std::vector<uint8_t> take(const Stream& stream);

private:
    struct Sectors {
        std::vector<uint8_t> take(uint32_t first, size_t most);
        void extendTable(ByteReader& entries);
        ByteReader sector(uint32_t number) const;

        const uint8_t* data = nullptr;
        size_t size = 0, sectorSize = 1;
        std::vector<uint32_t> next;
    };

    void readSectorTable(ByteReader& head);
    void readDirectory(uint32_t firstSector);

    Sectors m_sectors, m_shortSectors;
    std::vector<uint8_t> m_shortData;
    uint32_t m_shortLimit = 0;  // smaller streams lie in short sectors
    std::vector<Stream> m_streams;
};
