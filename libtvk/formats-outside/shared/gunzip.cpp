/*
 * Inflates a gzip file from memory into a ByteWriter, block by block, until the stream ends, fails
 * or has outgrown the limit. After a failure the writer keeps what was unpacked before it.
 */
#include "libtvk/formats-outside/shared/gunzip.h"

#include <zlib.h>

#include "libtvk/formats-outside/shared/host.h"

short tvkGunzip(const ByteReader& packed, int64_t most, ByteWriter* file)
{
    const int gzipOnly = 16;
    z_stream zip = {};
    if (inflateInit2(&zip, MAX_WBITS + gzipOnly) != Z_OK)
        return tvkNoMemory;
    const AtEnd release([&] { inflateEnd(&zip); });
    zip.next_in = const_cast<Bytef*>(packed.data());
    zip.avail_in = uInt(packed.left());
    for (int status = Z_OK; status != Z_STREAM_END;) {
        Bytef block[1 << 16];
        zip.next_out = block;
        zip.avail_out = sizeof block;
        status = inflate(&zip, Z_NO_FLUSH);
        // All input is given at once, so a file that is cut short ends here with Z_BUF_ERROR and
        // not in an endless loop.
        if (status != Z_OK && status != Z_STREAM_END)
            return tvkNotRecognised;
        if (int64_t(file->size()) > most)
            return tvkNoMemory;
        file->put(block, sizeof block - zip.avail_out);
    }
    return tvkOk;
}
