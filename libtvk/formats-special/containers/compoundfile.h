// Reads compound files, the container of many Windows documents: named streams stored in chains of sectors.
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

    // The data must outlive this object.
    CompoundFile(const uint8_t* data, size_t size);

    // The streams of all storages (folders). Empty if the directory is unreadable.
    const std::vector<Stream>& streams() const { return m_streams; }
    // Returns as much of the stream as is present. Each sector can be taken only once, which ends chains that
    // loop or merge.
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
    uint32_t m_shortLimit = 0;  // smaller streams are stored in short sectors
    std::vector<Stream> m_streams;
};
