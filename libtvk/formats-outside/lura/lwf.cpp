// LuraWave files through lwf.so, which codes a whole picture at once, in memory that the caller provides.
#include <algorithm>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats-outside/lura/common.h"

namespace {

const char description[] = "LuraWave Format";
const size_t blockSize = 4096;

struct Decoder : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(LwfGetDecoHeaderMemoryRequirements)
    TVK_FUNCTION(LwfGetImageInfo)
    TVK_FUNCTION(LwfGetDecoMemoryRequirements)
    TVK_FUNCTION(LwfDecompressLuRaImage)
};

struct Encoder : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(LwfGetCompMemoryRequirements)
    TVK_FUNCTION(LwfCompressLuRaImage)
};

// Owns the memory that the codec asks for. The codec writes the sizes it needs into the areas,
// provide fills in the addresses, and everything is freed with this object, which must therefore
// outlive the codec calls.
class Memory : public LwfMemory {
public:
    // The explicit () clears a plain struct to zero, where leaving it out would leave its fields
    // undefined.
    Memory() : LwfMemory() {}

    bool provide(Area& area)
    {
        // Checked before the allocation, as the size can depend on what the file claims.
        if (area.Size > size_t(tvkMemoryLimit))
            return false;
        area.Bytes = m_blocks.emplace_back(area.Size).data();
        return true;
    }
    bool provideWork()
    {
        return std::all_of(std::begin(Work), std::end(Work), [this](Area& area) { return provide(area); });
    }

private:
    // When the outer vector grows, the inner ones are moved and keep their storage, so addresses
    // already given out stay valid.
    std::vector<std::vector<uint8_t>> m_blocks;
};

// Reads on from the current position. Unlike luraRead it takes no offset; the codec moves with
// seekBy.
size_t readOn(void* bytes, size_t length, void* file)
{
    return fread(bytes, 1, length, static_cast<FILE*>(file));
}

// Returns 0 for success and 1 for a short write, not a byte count.
int writeOn(const void* bytes, size_t length, void* file)
{
    return fwrite(bytes, 1, length, static_cast<FILE*>(file)) != length;
}

int seekBy(long distance, void* file)
{
    const int noFile = -15;
    return file ? fseeko(static_cast<FILE*>(file), distance, SEEK_CUR) : noFile;
}

short LoadLwf(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t largestSize = 64 << 20;
    const int allLevels = 255;
    const Plugin<Decoder> codec("lwf");
    Memory memory;
    LwfReader reader = {readOn, seekBy, stream->File, blockSize, size_t(stream->Size), largestSize};
    LwfImageInfo picture = {};
    // The codec is asked in steps: how much memory the header needs, then, with that memory
    // provided, what the picture is like. The work areas come later, because their sizes depend on
    // the request.
    if (!codec || codec.LwfGetDecoHeaderMemoryRequirements(&memory) || !memory.provide(memory.Header) ||
        codec.LwfGetImageInfo(&picture, &reader, &memory))
        return tvkNotRecognised;
    const int space = picture.ColourSpace;
    const bool isColour = space == LwfColour || space == LwfOtherColour, isDeep = space == LwfDeepGrey;
    if (!isColour && !isDeep && space != LwfGrey)
        return tvkDecline(context,
                          ("LWF: Can not handle this Colorspace (" + std::to_string(space) + ").").c_str());

    _ld_info info = tvkInfoNamed(description);
    info.Width = picture.Width;
    // One block holds the whole picture, since the codec decodes it into Buffer in one go.
    info.Height = info.RowsPerBlock = picture.Height;
    info.Xdpi = picture.Xdpi;
    info.Ydpi = picture.Ydpi;
    info.BitsPerPlane = isColour ? 24 : 8;
    info.Compression = CompressionWavelet;
    info.ColorModel = isColour ? ModelYCbCr : ModelRgb;
    // Deep grey is loaded with 8 bits, and the flag records that the file holds more.
    if (isDeep)
        context->PictureFlags |= tvkPictureFiner;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    // Deep grey counts double: 1000 x 500 pixels give 1000000 bytes instead of 500000. The 64-bit
    // factors keep the product from overflowing an int on the usual 64-bit platforms.
    const size_t decodedSize = size_t(info.BytesPerPlane) * size_t(info.Height) * (isDeep ? 2 : 1);
    const int kind = isColour ? LwfColourPixels : isDeep ? LwfDeepGreyPixels : LwfGreyPixels;
    LwfDecoRequest request = {
        {info.Height, info.Width, info.Buffer, info.BytesPerPlane, kind, info.Xdpi, info.Ydpi},
        std::min(reader.FileSize, decodedSize),
        allLevels};
    if (codec.LwfGetDecoMemoryRequirements(&request, &reader, &memory))
        return tvkReadError;
    if (!memory.provideWork())
        return tvkNoMemory;
    const bool failed = codec.LwfDecompressLuRaImage(&request, &reader, &memory);
    // Runs even if decoding failed, so the rows that did arrive are still handed to the host. Its
    // own result goes before the read error.
    const short stop = ReadBlock(context, -1, 0, info.Height);
    return stop == tvkOk && failed ? short(tvkReadError) : stop;
}

// Returns 0 for no size limit.
size_t targetSizeFor(const TVK_SAVE_PARAMS& params, size_t rawSize)
{
    // A raw size of 3000000 and a ratio of 20 give 150000. Ratios below 1 count as 1, which also
    // avoids a division by zero.
    if (params.LwfMode == tvkLwfByRatio)
        return rawSize / size_t(std::max<int>(params.LwfRatio, 1));
    return params.LwfMode == tvkLwfBySize ? params.LwfSize : 0;
}

short writePicture(_tvk_iostream_* stream, _sv_fileio* context)
{
    const int bestQuality = 1024;
    const Plugin<Encoder> codec("lwf");
    if (!codec)
        return tvkNotRecognised;
    const bool isColour = context->Type == tvkTrueColourTypes;
    _sv_info info;
    if (const short refusal =
            luraStartWriting(context, &info, description, isColour ? 24 : 8, context->Height))
        return refusal;
    // The codec reads the complete picture from info.Buffer, so all rows must be there before it
    // is called.
    if (const short stop = WriteBlock(context, 0, context->Height))
        return stop;
    const TVK_SAVE_PARAMS& params = context->Params;
    // A quality of 0 to 100 is scaled to 0 to 1023: 50 gives 50 * 1023 / 100 = 511. In the other
    // modes the full 1024 is passed, and ratio or size sets the limit through targetSizeFor.
    LwfCompRequest request = {
        {context->Height, context->Width, info.Buffer, info.BytesPerPlane,
         isColour ? LwfColourPixels : LwfGreyPixels, context->Xdpi, context->Ydpi},
        isColour ? LwfColour : LwfGrey,
        targetSizeFor(params, size_t(info.BytesPerPlane) * size_t(context->Height)),
        params.LwfMode == tvkLwfByQuality ? params.LwfQuality * (bestQuality - 1) / 100 : bestQuality,
        !params.LwfSwitch};
    LwfWriter writer = {writeOn, seekBy, stream->File, blockSize};
    Memory memory;
    // The sizes of the work areas depend on the request, so it must be complete by now. A failure
    // to state them is also reported as lack of memory.
    if (codec.LwfGetCompMemoryRequirements(&request, &writer, &memory, context->Height) ||
        !memory.provideWork())
        return tvkNoMemory;
    return codec.LwfCompressLuRaImage(&request, &writer, &memory) ? tvkWriteError : tvkOk;
}

short SaveLwf(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writePicture);
}

int InitLwf()
{
    return tvkHasPlugin("lwf");
}

}  // namespace

extern const FormatRows lwfFormats = {
    formatRow("lwf", description, "lwf").reads(LoadLwf).writes(SaveLwf, LuraGetFormat).onlyIf(InitLwf),
};
