#include "app/output/archive/gzip.h"

#define ZLIB_CONST
#include <zlib.h>

namespace trovask::gzip {

namespace {

const int gzipWindow = MAX_WBITS + 16;
const int memoryLevel = 8;
const int largestResult = 1 << 30;

// The output grows with the data, never by the size that a stream claims. Returns zlib's last result.
int process(z_stream& stream, int (*step)(z_streamp, int), int flush, const QByteArray& in, QByteArray& out)
{
    stream.next_in = reinterpret_cast<const Bytef*>(in.constData());
    stream.avail_in = uInt(in.size());
    int result = Z_OK;
    while (result == Z_OK) {
        if (out.size() > largestResult)
            return Z_MEM_ERROR;
        char piece[1 << 15];
        stream.next_out = reinterpret_cast<Bytef*>(piece);
        stream.avail_out = sizeof piece;
        result = step(&stream, flush);
        out.append(piece, int(sizeof piece - stream.avail_out));
    }
    return result;
}

}  // namespace

QByteArray compress(const QByteArray& data)
{
    if (data.isEmpty())
        return {};
    QByteArray packed;
    z_stream stream = {};
    int result =
        deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, gzipWindow, memoryLevel, Z_DEFAULT_STRATEGY);
    if (result == Z_OK)
        result = process(stream, deflate, Z_FINISH, data, packed);
    deflateEnd(&stream);
    if (result == Z_MEM_ERROR)
        qWarning("compress: Z_MEM_ERROR: Not enough memory");
    return result == Z_STREAM_END ? packed : QByteArray();
}

QByteArray uncompress(const QByteArray& data)
{
    if (data.size() >= 3 && !data.startsWith("\x1f\x8b"))
        qWarning("gz: data to be uncompressed doesn't look like gzip format");
    if (data.size() <= 4)
        return {};
    QByteArray plain;
    z_stream stream = {};
    int result = inflateInit2(&stream, gzipWindow);
    if (result == Z_OK)
        result = process(stream, inflate, Z_NO_FLUSH, data, plain);
    inflateEnd(&stream);
    if (result == Z_STREAM_END)
        return plain;
    qWarning(result == Z_MEM_ERROR ? "uncompress: Z_MEM_ERROR: Not enough memory"
                                   : "uncompress: Z_DATA_ERROR: Input data is corrupted");
    return {};
}

}  // namespace trovask::gzip
