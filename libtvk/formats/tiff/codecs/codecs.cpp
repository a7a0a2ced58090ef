/*
 * Unpacks Deflate, byte-run and 4-bit difference-coded blocks into the caller's buffer. Deflate
 * data go to libdeflate first, and whatever it refuses is decoded again from the start by a zlib
 * loop, which keeps the bytes it could get and notes corruption in a flag that stays set. The
 * other two decoders hold no state between calls and count whole rows only, so a row cut short is
 * left out of the result.
 */
#include "libtvk/formats/tiff/codecs.h"

#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>

#include "libtvk/core/module.h"

TiffInflater::TiffInflater() : m_unpacker(libdeflate_alloc_decompressor()) {}

TiffInflater::~TiffInflater()
{
    libdeflate_free_decompressor(m_unpacker);
}

// Falls back on zlib for what libdeflate refuses: data that end early, are damaged or hold more rows than the
// strip has.
size_t TiffInflater::inflatePart(const TiffCoded& coded, const TiffRoom& room)
{
    z_stream stream = {};
    stream.next_in = const_cast<Bytef*>(coded.data);
    stream.avail_in = uInt(coded.size);
    stream.next_out = room.data;
    stream.avail_out = uInt(room.size);
    if (inflateInit(&stream) != Z_OK)
        return 0;
    int state = inflate(&stream, Z_SYNC_FLUSH);
    const size_t size = room.size - stream.avail_out;
    // Most damage shows only in the checksum, which comes after any surplus rows.
    m_unwantedLeft += int64_t(size);
    unsigned char unwanted[1 << 14];
    // Z_OK with room to spare means that the input ran out, so only a full buffer leads on to
    // surplus data. The allowance is shared by all calls that get here: it starts at 16 MiB, grows
    // by the bytes wanted and shrinks by the surplus.
    while (state == Z_OK && stream.avail_out == 0 && m_unwantedLeft > 0) {
        stream.next_out = unwanted;
        stream.avail_out = sizeof unwanted;
        state = inflate(&stream, Z_SYNC_FLUSH);
        m_unwantedLeft -= int64_t(sizeof unwanted - stream.avail_out);
    }
    // Input that merely ends early doesn't count as damage; it shows as a short return value.
    m_damaged |= state == Z_DATA_ERROR;
    inflateEnd(&stream);
    return size;
}

size_t TiffInflater::DeflateDecode(const TiffCoded& coded, const TiffRoom& room)
{
    // Given a null pointer for the actual size, libdeflate succeeds only when the output fills the
    // room exactly, so room.size is the true count.
    if (m_unpacker && libdeflate_zlib_decompress(m_unpacker, coded.data, coded.size, room.data, room.size,
                                                 nullptr) == LIBDEFLATE_SUCCESS)
        return room.size;
    return inflatePart(coded, room);
}

size_t TiffUnpackBits(const TiffCoded& coded, const TiffRoom& room)
{
    ByteReader in(coded.data, coded.size);
    size_t done = 0;
    while (done < room.size && !tvkUnpackBits(in, room.data + done, int(room.rowBytes)))
        done += room.rowBytes;
    return done;
}

size_t ThunderscanDecode(const TiffCoded& coded, const TiffRoom& room)
{
    static const int twoBits[] = {0, 1, 0, -1};
    static const int threeBits[] = {0, 1, 2, 3, 0, -3, -2, -1};
    const int noPixel2 = 2, noPixel3 = 4;
    ByteReader in(coded.data, coded.size);
    size_t done = 0;
    for (; done < room.size && in.left() > 0; done += room.rowBytes) {
        unsigned char* const row = room.data + done;
        int x = 0, last = 0;
        // The mask makes differences wrap: 15 + 1 gives 0, and 0 - 1 gives 15. An even x also
        // clears the low half of its byte, which the odd x then fills.
        const auto put = [&](int pixel) {
            last = pixel & 15;
            if (x < room.pixels)
                row[x / 2] = (unsigned char)(x & 1 ? row[x / 2] | last : last << 4);
            ++x;
        };
        while (x < room.pixels) {
            if (in.left() == 0)
                return done;
            const int byte = in.u8();
            // The top two bits choose the kind. With last at 5, byte 0x45 holds the codes 0, 1 and
            // 1, and puts 5, 6 and 7.
            switch (byte >> 6) {
                case 0:
                    for (int i = byte & 63; i > 0; --i)
                        put(last);
                    break;
                case 1:
                    for (const int code : {byte >> 4 & 3, byte >> 2 & 3, byte & 3})
                        if (code != noPixel2)
                            put(last + twoBits[code]);
                    break;
                case 2:
                    for (const int code : {byte >> 3 & 7, byte & 7})
                        if (code != noPixel3)
                            put(last + threeBits[code]);
                    break;
                default:
                    put(byte);
            }
        }
    }
    return done;
}
