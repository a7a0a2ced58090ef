/*
 * Loads JPEG XR pictures through a separate decoder process, jxrdecode, which gets the open file
 * and the number of the wanted page. LoadJpegXR reads its answer in a fixed order: a JxrPicture
 * record, the texts, then the rows from top to bottom. These reads must keep that order and those
 * sizes, as nothing in the stream marks where a part begins. The table at the end joins this
 * loader with the writer's functions.
 */
#include "libtvk/formats/jpegxr/jpegxr.h"

#include <algorithm>
#include <string>

#include "libtvk/core/process/childprocess.h"
#include "libtvk/ops/frame/premultiply.h"
#include "plugins/jxrdecode.h"

namespace {

bool isJpegXr(_tvk_iostream_* stream)
{
    ByteReader in(stream, 4);
    return in.be32() == 0x4949BC01;
}

// The decoder's output is untrusted: a malicious file may have taken it over.
bool isPossible(const JxrPicture& picture)
{
    return picture.textSize <= size_t(tvkMaxMetadataSize) && picture.pixels <= JxrPicture::PremultipliedBgra;
}

// Keys and values alternate, and a zero ends them. In "Author", 0, "Ann", 0 the key is at 0, the
// value at 7, and the next key would be at 11, the end. A last key without a value gets an empty
// one, as the place is held at the end of the string.
void addTexts(const std::string& texts, _ld_fileio* context)
{
    for (size_t at = 0; at < texts.size();) {
        const char* const key = &texts[at];
        at = std::min(at + strlen(key) + 1, texts.size());
        AddStringInfos(context, key, &texts[at], 0);
        at += strlen(&texts[at]) + 1;
    }
}

void describe(const JxrPicture& picture, _ld_info* info)
{
    LoadInfoInit(info);
    tvkSetText(info->Description, "JPEG XR");
    info->Width = picture.width;
    info->Height = picture.height;
    info->Xdpi = picture.xdpi;
    info->Ydpi = picture.ydpi;
    info->BitsPerPlane = int16_t(picture.pixelBits());
    info->Flags = picture.pixels == JxrPicture::PremultipliedBgra ? uint32_t(FlagBgra) : 0;
}

}  // namespace

short LoadJpegXR(_tvk_iostream_* stream, _ld_fileio* context)
{
    if (!isJpegXr(stream))
        return tvkNotRecognised;
    ChildProcess decoder("jxrdecode", {std::to_string(context->Params.ImageWanted)}, stream->File);
    const auto mustStop = [context] { return tvkCheck(context) != 0; };
    JxrPicture picture;
    // The record is checked before textSize decides how much memory the texts take.
    if (!decoder.read(&picture, sizeof picture, mustStop) || !isPossible(picture))
        return tvkNotRecognised;
    std::string texts(picture.textSize, '\0');
    if (!decoder.read(&texts[0], texts.size(), mustStop))
        return tvkNotRecognised;
    addTexts(texts, context);
    context->NumberOfImages = picture.pages;
    if (picture.finer)
        context->PictureFlags |= tvkPictureFiner;
    // The texts and the number of pages are passed on before this, so they reach the context even
    // when the page cannot be shown.
    if (!picture.readable)
        return tvkDecline(context, "JPEG XR : No such page, or unknown pixels!");

    _ld_info info;
    describe(picture, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    const uint8_t hidden[4] = {};
    for (int y = 0; y < info.Height; ++y) {
        if (!decoder.read(info.Buffer, picture.rowBytes(), mustStop))
            return context->Stopped ? tvkStopped : tvkReadError;
        if (picture.pixels == JxrPicture::PremultipliedBgra)
            tvkUnpremultiply(info.Buffer, 3, info.Width, hidden);
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    // A picture the decoder could not finish is still delivered to its last row before the error
    // is returned.
    return picture.complete ? tvkOk : tvkReadError;
}

extern const FormatRows jpegXrFormats = {
    formatRow("jxr", "JPEG XR", "jxr,wdp")
        .reads(LoadJpegXR)
        .writes(SaveJpegXR, JpegXRGetFormat)
        .holds(0, HoldsAlpha),
};
