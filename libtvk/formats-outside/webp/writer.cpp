/*
 * Encodes pictures with libwebp, into a file or into a caller's buffer. For a file, rows are
 * pulled from the write pipeline into a 32-bit picture, libwebp passes its output piece by piece
 * to append(), and the pieces gather in a CodedFile. The stream is written only once encoding has
 * succeeded. ICC, EXIF and XMP blocks are added afterwards, by rebuilding the RIFF container
 * around the coded chunks. The in-memory path shares the callback but adds no metadata.
 */
#include <algorithm>

#include "libtvk/api/library.h"
#include "libtvk/core/exceptions.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/formats-outside/webp/webp.h"

namespace {

// Bits of the first payload byte of the "VP8X" chunk. They can be or-ed into that byte or written
// as a little-endian 32-bit word with the same effect.
enum ContainerFlags { HasXmp = 0x04, HasExif = 0x08, HasAlpha = 0x10, HasIcc = 0x20 };

const size_t extendedSize = 18;        // the "VP8X" chunk, including its header
// 4294967286: even, and with the 8 bytes of a chunk header added it still fits in 32 bits.
const uint32_t mostPayload = ~0u - 9;  // of any chunk, including the outer RIFF one

WebPPreset presetOf(int choice)
{
    static const WebPPreset presets[] = {WEBP_PRESET_DEFAULT, WEBP_PRESET_PHOTO, WEBP_PRESET_PICTURE,
                                         WEBP_PRESET_DRAWING, WEBP_PRESET_ICON,  WEBP_PRESET_TEXT};
    // Negative and too large choices fall back to the default preset.
    return presets[choice > 0 && choice < int(std::size(presets)) ? choice : 0];
}

bool configure(const WebPFunctions& webp, const TVK_SAVE_PARAMS& params, WebPConfig* config)
{
    // This must come first, as it fills in every field; the assignments below then override the
    // preset.
    if (!webp.WebPConfigInitInternal(config, presetOf(params.WebpPreset), 75, WEBP_ENCODER_ABI_VERSION))
        return false;
    config->lossless = params.Quality == -1;
    // In lossless mode libwebp takes the quality as the effort to spend, so 100 means smallest
    // rather than best looking.
    config->quality = config->lossless ? 100 : params.Quality;
    config->method = params.WebpCompress;
    config->filter_strength = params.WebpStrength;
    config->filter_sharpness = params.WebpSharpness;
    config->use_sharp_yuv = params.WebpSharpYuv != 0;
    // The limit is given in units of 1024 bytes. The product is formed in 64 bits and then capped:
    // 3000000 would give 3072000000, which becomes 2147483647.
    config->target_size = int(std::min<int64_t>(int64_t(params.FileSize) * 1024, INT32_MAX));
    // A target size is approached by repeated passes, so a single one would miss it by more.
    if (config->target_size > 0)
        config->pass = 6;
    config->thread_level = tvkGetOmpMaxThread() > 1;
    return webp.WebPValidateConfig(config);
}

// The output of one encoding, which append() reaches through custom_ptr. The result keeps the
// reason for a failed append, since libwebp itself only learns that writing failed.
struct CodedFile {
    ByteWriter bytes;
    short result = tvkOk;
};

int append(const uint8_t* data, size_t size, const WebPPicture* picture)
{
    CodedFile* const file = static_cast<CodedFile*>(picture->custom_ptr);
    // No exception may pass through libwebp's C code, so running out of memory here has to become
    // a result code. Returning 0 then makes the encoder stop.
    file->result = tvkCatch([&] {
        file->bytes.put(data, size);
        return short(tvkOk);
    });
    return file->result == tvkOk;
}

// Memory errors of libwebp come first, then the code left by append(). Anything else, such as a
// picture too large for WebP, counts as a write error. Needs custom_ptr to point to a CodedFile.
short whyItFailed(const WebPPicture& picture)
{
    const WebPEncodingError error = picture.error_code;
    if (error == VP8_ENC_ERROR_OUT_OF_MEMORY || error == VP8_ENC_ERROR_BITSTREAM_OUT_OF_MEMORY)
        return tvkNoMemory;
    const short result = static_cast<const CodedFile*>(picture.custom_ptr)->result;
    return result ? result : short(tvkWriteError);
}

// libwebp's pixels are 32-bit ARGB words, which is BGRA in little-endian memory.
short fillPixels(const WebPFunctions& webp, _sv_fileio* context, WebPPicture* picture)
{
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "WebP");
    info.Flags = FlagBgra;
    info.BitsPerPlane = 32;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    // The sides and use_argb must be set by now, because they decide which planes are allocated
    // and how large.
    if (!webp.WebPPictureAlloc(picture))
        return tvkNoMemory;
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        // argb_stride counts pixels, not bytes, and argb points to 32-bit words, so no factor of 4
        // belongs in the row offset.
        memcpy(picture->argb + ptrdiff_t(y) * picture->argb_stride, info.Buffer, size_t(context->Width) * 4);
    }
    return tvkOk;
}

short encode(const WebPFunctions& webp, _sv_fileio* context, CodedFile* coded)
{
    WebPConfig config;
    WebPPicture picture;
    if (!configure(webp, context->Params, &config) ||
        !webp.WebPPictureInitInternal(&picture, WEBP_ENCODER_ABI_VERSION))
        return tvkNotRecognised;
    // Owned from here on, so that every return below releases the pixels. Freeing a picture that
    // is initialised but not yet allocated is harmless.
    const RuntimeOwned<WebPPicture> owner(&picture, webp.WebPPictureFree);
    WebPAuxStats statistics = {};
    // Lossy output starts from ARGB too; libwebp then converts to YUV itself, which is where
    // use_sharp_yuv takes effect.
    picture.use_argb = 1;
    picture.width = context->Width;
    picture.height = context->Height;
    picture.writer = append;
    picture.custom_ptr = coded;
    picture.stats = &statistics;
    if (const short stop = fillPixels(webp, context, &picture))
        return stop;
    if (!webp.WebPEncode(&config, &picture)) {
        printf("ERR => %d \n", picture.error_code);
        return whyItFailed(picture);
    }
    webpPrintStatistics(config, picture);
    return tvkOk;
}

// Chunks are padded to an even length, and the length field leaves the padding out: 5 bytes are
// stored with length 5 and take 8 + 5 + 1 = 14 bytes. An empty block writes nothing.
void putChunk(const char (&name)[5], const tvkBlock& block, ByteWriter* out)
{
    if (!block.size)
        return;
    out->put(name, 4);
    out->le32(uint32_t(block.size));
    out->put(block.data, block.size);
    out->fill(0, block.size & 1);
}

// Must agree with what putChunk() writes, as the RIFF size is computed from it in advance.
size_t chunkSize(const tvkBlock& block)
{
    return block.size ? block.size + (block.size & 1) + 8 : 0;
}

// The encoder has already written the "VP8X" chunk if the picture is lossy and has alpha.
void putExtendedHead(ByteReader& coded, int flags, const _sv_fileio& context, ByteWriter* out)
{
    if (!memcmp(coded.data(), "VP8X", 4)) {
        uint8_t head[extendedSize];
        coded.copy(head, sizeof head);
        // Byte 8 follows the name and the length. Or-ing keeps the alpha flag that the encoder has
        // set.
        head[8] |= uint8_t(flags);
        out->put(head, sizeof head);
        return;
    }
    const bool lossless = !memcmp(coded.data(), "VP8L", 4);
    // An 8-byte header and a signature byte come first, then 14 bits each for width and height
    // less one. Alpha is the next bit, number 28, which is 0x10 in byte 9 + 3 = 12.
    const int alphaByte = 12, alphaIsUsed = 0x10;  // in the VP8L chunk
    const bool hasAlpha = lossless && coded.data()[alphaByte] & alphaIsUsed;
    out->put("VP8X", 4);
    out->le32(extendedSize - 8);
    out->le32(uint32_t(flags | (hasAlpha ? HasAlpha : 0)));
    // Each side is stored less one in 24 bits: 1000 becomes 999, bytes E7 03 00.
    for (const int side : {context.Width, context.Height}) {
        out->le16(side - 1);
        out->u8((side - 1) >> 16);
    }
}

short writeContainer(_tvk_iostream_* stream, const _sv_fileio& context, ByteWriter& coded)
{
    const tvkBlock icc = tvkBlockToWrite(context, tvkMetaIcc), exif = tvkBlockToWrite(context, tvkMetaExif),
                   xmp = tvkBlockToWrite(context, tvkMetaXmp);
    const int flags = (icc.size ? HasIcc : 0) | (exif.size ? HasExif : 0) | (xmp.size ? HasXmp : 0);
    if (!flags) {
        coded.writeTo(stream);
        return tvkOk;
    }
    ByteReader in(coded.data(), coded.size());
    in.skip(12);  // "RIFF", the size, "WEBP"
    // Enough for the 18 bytes of a "VP8X" chunk and for the alpha byte that putExtendedHead()
    // looks at.
    if (in.left() < 20)
        return tvkWriteError;
    const bool isExtended = !memcmp(in.data(), "VP8X", 4);
    // The RIFF size leaves out its own 8-byte header. A plain coded file of 1000 bytes with 5
    // bytes of XMP gives 992 + 14 + 18 = 1024. The sum is 64-bit so that the check below sees an
    // excess instead of a wrapped value.
    const uint64_t size = uint64_t(coded.size()) - 8 + chunkSize(icc) + chunkSize(exif) + chunkSize(xmp) +
                          (isExtended ? 0 : extendedSize);
    if (size > mostPayload) {
        fputs("Error! Addition of metadata would exceed container size limit.\n", stderr);
        return tvkWriteError;
    }
    ByteWriter out;
    out.put("RIFF", 4);
    out.le32(uint32_t(size));
    out.put("WEBP", 4);
    putExtendedHead(in, flags, context, &out);
    // The container format wants the colour profile before the image data, and EXIF and XMP after
    // it.
    putChunk("ICCP", icc, &out);
    out.put(in.data(), in.left());
    putChunk("EXIF", exif, &out);
    putChunk("XMP ", xmp, &out);
    out.writeTo(stream);
    return tvkOk;
}

short writePicture(_tvk_iostream_* stream, _sv_fileio* context)
{
    const WebPFunctions* const webp = webpLibrary.get();
    if (!webp)
        return tvkNotRecognised;
    CodedFile coded;
    const short result = encode(*webp, context, &coded);
    return result ? result : writeContainer(stream, *context, coded.bytes);
}

}  // namespace

short SaveWebP(const char* path, _sv_fileio* context)
{
    if (context->Type != tvkTrueColourTypes)
        return tvkWrongType;
    return tvkWriteFile(path, context, writePicture);
}

void WebPGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkFourByteTypes});
}

short WebPCompressData(const unsigned char* pixels, int width, int height, int step, int channels,
                       void* output, size_t* size, int quality)
{
    if (channels != 3)
        return tvkWrongType;
    const WebPFunctions* const webp = webpLibrary.get();
    WebPConfig config;
    WebPPicture picture;
    if (!webp || !webp->WebPConfigInitInternal(&config, WEBP_PRESET_DEFAULT, 75, WEBP_ENCODER_ABI_VERSION) ||
        !webp->WebPPictureInitInternal(&picture, WEBP_ENCODER_ABI_VERSION))
        return tvkNotRecognised;
    config.quality = float(quality);
    config.lossless = quality <= 1;
    if (!webp->WebPValidateConfig(&config))
        return tvkNotRecognised;
    CodedFile coded;
    // Lossless coding works on ARGB and lossy coding on YUV, so the import produces the form that
    // is needed.
    picture.use_argb = config.lossless;
    picture.width = width;
    picture.height = height;
    picture.writer = append;
    picture.custom_ptr = &coded;
    // The steps stop at the first failure, and all outcomes meet below, so the picture is freed
    // exactly once. The coded bytes belong to `coded` and outlive it.
    const bool done = webp->WebPPictureImportRGB(&picture, pixels, step) &&
                      webp->WebPEncode(&config, &picture) && coded.bytes.size() < *size;
    webp->WebPPictureFree(&picture);
    if (!done)
        return tvkWriteError;
    memcpy(output, coded.bytes.data(), coded.bytes.size());
    *size = coded.bytes.size();
    return tvkOk;
}
