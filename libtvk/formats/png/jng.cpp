// JNG: a JPEG picture in the chunks of a PNG file. Its transparency is a second picture, in either coding.
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/rows/innerload.h"
#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/png/chunks.h"
#include "libtvk/formats/png/data.h"

namespace {

struct Parts {
    PngBytes header, colours, alpha;
    bool isAlphaJpeg = false, isDamaged = false;
};

Parts readParts(_tvk_iostream_* stream)
{
    Parts parts;
    PngBytes data;
    // Behind a separator the same picture follows with 12 bits a sample.
    for (PngChunks chunks(stream, pngSignatureSize); chunks.next() && chunks.type() != be32Of("JSEP");) {
        const uint32_t type = chunks.type();
        PngBytes* const part = type == be32Of("JHDR")                             ? &parts.header
                               : type == be32Of("JDAT")                           ? &parts.colours
                               : type == be32Of("JDAA") || type == be32Of("IDAT") ? &parts.alpha
                                                                                  : nullptr;
        if (!part)
            continue;
        parts.isDamaged |= !chunks.read(&data);
        parts.isAlphaJpeg |= type == be32Of("JDAA");
        part->insert(part->end(), data.begin(), data.end());
    }
    return parts;
}

PngBytes makeAlphaFile(const Parts& parts)
{
    const size_t sizes = 8, depth = 12, interlace = 15;
    PngBytes header(parts.header.begin(), parts.header.begin() + sizes);
    header.insert(header.end(), {parts.header[depth], 0, 0, 0, parts.header[interlace]});
    PngBytes file = pngNewFile();
    pngAddChunk(&file, be32Of("IHDR"), header.data(), header.size());
    pngAddChunk(&file, be32Of("IDAT"), parts.alpha.data(), parts.alpha.size());
    pngAddChunk(&file, be32Of("IEND"), nullptr, 0);
    return file;
}

short addAlpha(const Parts& parts, TVK_BITMAP* picture)
{
    ByteReader size(parts.header.data(), parts.header.size());
    if (size.be32() != uint32_t(picture->Width) || size.be32() != uint32_t(picture->Height))
        return tvkCorrupt;
    const PngBytes file = parts.isAlphaJpeg ? parts.alpha : makeAlphaFile(parts);
    const MemoryStream stream(file.data(), file.size());
    if (!stream)
        return tvkNoMemory;
    InnerLoad alpha(stream);
    short result = alpha.run([&](_ld_fileio* inner) {
        return parts.isAlphaJpeg ? LoadJpegData(stream, inner, "", 0) : LoadPngData(stream, inner, "");
    });
    if (!result)
        result = tvkConvert(&alpha.picture, nullptr, tvkToGrey, tvkDitherNone);
    if (result || alpha.picture.Width != picture->Width || alpha.picture.Height != picture->Height)
        return result ? result : short(tvkCorrupt);
    if (const short failure = tvkConvert(picture, nullptr, tvkToRgba, tvkDitherNone))
        return failure;
    for (int y = 0; y < picture->Height; ++y)
        for (int x = 0; x < picture->Width; ++x)
            tvkRow(picture, y)[4 * x + 3] = tvkRow(&alpha.picture, y)[x];
    return tvkOk;
}

}  // namespace

bool pngIsJng(const void* signature)
{
    return !memcmp(signature, "\x8BJNG\r\n\x1A\n", pngSignatureSize);
}

short LoadJngData(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t headerSize = 16;
    const Parts parts = readParts(stream);
    const MemoryStream colours(parts.colours.data(), parts.colours.size());
    if (parts.header.size() < headerSize || !colours)
        return tvkNotRecognised;
    const short result = LoadJpegData(colours, context, "JPEG Network Graphics", 0);
    const bool wantsAlpha = context->Bitmap && !parts.alpha.empty() &&
                            !(context->Params.Flags & (tvkLoadReduced | tvkLoadWithoutAlpha));
    if (parts.isDamaged || (!result && wantsAlpha && addAlpha(parts, context->Bitmap)))
        context->PictureFlags |= tvkPictureIncomplete;
    return result;
}
