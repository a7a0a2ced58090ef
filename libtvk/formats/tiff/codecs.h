// Decoders for strips and tiles. Each gets the coded bytes of one block and a buffer for its rows, stops at
// the end of either, and returns the number of bytes produced.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "libtvk/formats/jpeg/codec.h"

struct libdeflate_decompressor;

struct TiffCoded {
    const unsigned char* data;
    size_t size;
};

struct TiffRoom {
    unsigned char* data;
    size_t size;
    size_t rowBytes;
    int pixels;  // of a row
};

// ---- codecs/lzw.cpp ----

bool tvkIsTiffLzw(const TiffCoded& coded);
// Early programs wrote the codes least significant bit first.
bool tvkIsOldTiffLzw(const TiffCoded& coded);
size_t LzwDecode(const TiffCoded& coded, const TiffRoom& room);
size_t LzwDecodeCompat(const TiffCoded& coded, const TiffRoom& room);

// ---- codecs/codecs.cpp ----

class TiffInflater {
public:
    TiffInflater();
    ~TiffInflater();
    TiffInflater(const TiffInflater&) = delete;
    TiffInflater& operator=(const TiffInflater&) = delete;

    size_t DeflateDecode(const TiffCoded& coded, const TiffRoom& room);
    bool damaged() const { return m_damaged; }

private:
    size_t inflatePart(const TiffCoded& coded, const TiffRoom& room);

    libdeflate_decompressor* m_unpacker;
    int64_t m_unwantedLeft = 1 << 24;  // surplus bytes we still inflate: a small file can hold any number
    bool m_damaged = false;
};

size_t TiffUnpackBits(const TiffCoded& coded, const TiffRoom& room);
// Four bits a pixel, as differences.
size_t ThunderscanDecode(const TiffCoded& coded, const TiffRoom& room);

// ---- codecs/jpeg.cpp ----

class _tiff_jpeg_state {
public:
    // Reads the tables that all strips share; false when they are damaged.
    bool JpegInitialize(const TiffCoded& tables);
    // Returns 0 when the JPEG picture's size does not match `room`, or it has more than mostRows rows.
    size_t JpegDecode(const TiffCoded& coded, const TiffRoom& room, int mostRows, bool isYCbCr);
    bool dataMissing() const { return m_decoder.dataMissing(); }

private:
    JpegDecoder m_decoder;
};
