/*
 * Turns screen memory and packed bytes into plain rows or buffers for the loaders of several
 * formats. unpackRuns and columnsToRows work on whole buffers before any row is made, while
 * readCells gathers each row from its cells as makeRows asks for it, and drawBits expands single
 * bytes within a row. They share no state, and the caller provides the output memory except in
 * unpackRuns.
 */
#include "libtvk/formats-special/homecomputer/screenmemory.h"

void drawBits(uint8_t* pixels, int bits, int ink, int paper)
{
    for (int x = 0; x < 8; ++x)
        pixels[x] = uint8_t(bits << x & 0x80 ? ink : paper);
}

void columnsToRows(const uint8_t* columns, uint8_t* rows, int columnCount, int rowCount, int unitBytes)
{
    for (int x = 0; x < columnCount; ++x)
        for (int y = 0; y < rowCount; ++y, columns += unitBytes)
            memcpy(rows + (y * columnCount + x) * unitBytes, columns, size_t(unitBytes));
}

short readCells(const _tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const uint8_t* cells,
                size_t size)
{
    const size_t lineBytes = size_t(raster.BitsPerPlane), rowBytes = size_t(raster.BytesPerPlane);
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        // With one-byte lines and 40-byte rows, row 9 starts at 320 + 1 = 321, and its next cell
        // is 8 bytes further on.
        const size_t first = size_t(y / 8) * 8 * rowBytes + size_t(y % 8) * lineBytes;
        if (first + 8 * (rowBytes - lineBytes) + lineBytes > size)
            return false;
        for (size_t at = 0; at < rowBytes; at += lineBytes)
            memcpy(row + at, cells + first + 8 * at, lineBytes);
        return true;
    });
}

std::vector<uint8_t> unpackRuns(ByteReader& in, size_t size, int escape, Run run)
{
    std::vector<uint8_t> bytes(size);
    ByteSink out(bytes.data(), size);
    while (out.wants(in)) {
        uint8_t value = in.u8();
        size_t count = 1;
        if (value == escape && run == Run::ValueCount) {
            value = in.u8();
            count = in.u8();
        } else if (value == escape) {
            count = run == Run::WordCountValue ? in.le16() : in.u8();
            if (count == 0 && run == Run::CountOr256Value)
                count = 256;
            value = in.u8();
        }
        // A code that the end of the data cuts short writes nothing, so the result holds complete
        // runs only.
        if (!in.cut())
            out.fill(value, count);
    }
    bytes.resize(out.used());
    return bytes;
}
