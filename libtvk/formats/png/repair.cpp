// Phone apps carry PNG files that begin with a chunk "CgBI". Their image data lack the header and the
// checksum of zlib, and their colours are stored as blue, green, red, multiplied by alpha.
#include "libtvk/formats/png/data.h"
#include "libtvk/formats/png/parts.h"

short pngLoadPhoneVariant(_tvk_iostream_* stream, int64_t start, _ld_fileio* context, const char* formatName)
{
    static const unsigned char zlibHeader[] = {0x78, 0x01}, anyChecksum[4] = {};
    const uint32_t imageData = be32Of("IDAT");
    PngBytes file = pngNewFile(), data;
    size_t headerSize = 0, imageSize = 0;
    uint32_t last = 0;
    PngChunks chunks(stream, start + pngSignatureSize);
    for (; chunks.next(); last = chunks.type()) {
        const uint32_t type = chunks.type();
        if (int64_t(file.size()) + chunks.size() > tvkMemoryLimit)
            return tvkNoMemory;
        if (type == be32Of("CgBI"))
            continue;
        chunks.read(&data);  // a wrong checksum is ignored
        if (type == imageData && !imageSize)
            pngAddChunk(&file, imageData, zlibHeader, sizeof zlibHeader);
        if (type != imageData && last == imageData)
            pngAddChunk(&file, imageData, anyChecksum, sizeof anyChecksum);
        pngAddChunk(&file, type, data.data(), data.size());
        headerSize += type == be32Of("IHDR") ? data.size() : 0;
        imageSize += type == imageData ? data.size() : 0;
    }
    if (headerSize < 13 || !imageSize)
        return tvkNotRecognised;
    const MemoryStream whole(file.data(), file.size());
    return whole ? LoadPngData(whole, context, formatName, 1) : short(tvkNoMemory);
}
