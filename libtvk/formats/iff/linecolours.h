#pragma once

#include <vector>

#include "libtvk/core/io/bytereader.h"

// Amiga pictures may change colours of their palette from line to line.
class IffLineColours {
public:
    // The chunks that hold such changes. When there are several, they say the same in different forms.
    static bool isIn(uint32_t chunk);
    void read(uint32_t chunk, ByteReader& in, int height);

    bool isEmpty() const { return m_changes.empty(); }
    // To be called for each line in order. Returns whether a colour of the palette, in RGB, has changed.
    bool change(int line, unsigned char* palette);

private:
    struct Change {
        int line, index;
        unsigned char colour[3];
    };

    void readPalettes(ByteReader& in, int height);
    void readChanges(ByteReader& in);
    void readLine(ByteReader& in, int line, bool isShort);
    void addShort(int line, int index, int levels);

    std::vector<Change> m_changes;
    size_t m_next = 0;
};
