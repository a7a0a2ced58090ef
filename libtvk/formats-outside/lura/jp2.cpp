// JPEG 2000 through lwf_jp2.so, whose callbacks transfer one row of one component at a time.
#include <algorithm>

#include "libtvk/formats-outside/lura/common.h"

namespace {

const char description[] = "LuraWave JPEG-2000 Format";
const int noFile = -2, failure = -3;

struct Decoder : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(JP2_Decompress_Start)
    TVK_FUNCTION(JP2_Decompress_GetProp)
    TVK_FUNCTION(JP2_Decompress_SetProp)
    TVK_FUNCTION(JP2_Decompress_Image)
    TVK_FUNCTION(JP2_Decompress_End)
};

struct Encoder : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(JP2_Compress_Start)
    TVK_FUNCTION(JP2_Compress_SetProp)
    TVK_FUNCTION(JP2_Compress_Image)
    TVK_FUNCTION(JP2_Compress_End)
};

// State of one load, which the codec carries as a plain pointer. It refers to the loader's info
// instead of copying it, so it must not outlive LoadLwfJp2's local variables.
struct Sink {
    _ld_fileio* context;
    const _ld_info& info;
    // Starts at width * height * planes. Only samples inside the picture are subtracted, so a
    // remainder above 0 means that part of the picture never came.
    int64_t samplesLeft;

    static int take(const void* samples, int component, int row, int column, int count, void* self)
    {
        if (!self)
            return failure;
        Sink& sink = *static_cast<Sink*>(self);
        const _ld_info& info = sink.info;
        // Data outside the picture is skipped without an error. This covers components beyond the
        // four that the loader keeps, and edge rows or columns lost when a reduced size is rounded
        // down.
        if (component < 0 || component >= info.NumberOfPlanes || row < 0 || row >= info.Height ||
            column < 0 || column >= info.Width || count < 1)
            return 0;
        // Clips a run at the right edge: with a width of 100, 8 samples from column 96 become 4.
        count = std::min(count, info.Width - column);
        // Samples of more than 8 bits are read as 16-bit values and lose their low bits: at 12
        // bits, 4095 >> 4 gives 255. Shallower ones are stretched to the full range: at 4 bits, 15
        // * 255 / 15 gives 255. Samples of exactly 8 bits keep their value.
        const int surplus = info.FileBitsPerPlane - 8;
        for (int x = 0; x < count; ++x)
            info.Buffer[x] = surplus > 0 ? uint8_t(static_cast<const uint16_t*>(samples)[x] >> surplus)
                                         : uint8_t(static_cast<const uint8_t*>(samples)[x] * 255 /
                                                   ((1 << info.FileBitsPerPlane) - 1));
        sink.samplesLeft -= count;
        // The run lies at the start of Buffer whatever its column is; ReadTiledBlock is told the
        // position. A nonzero answer is passed to the codec as a failure.
        return ReadTiledBlock(sink.context, component, row, 1, column, count) ? failure : 0;
    }
};

// Finds the largest power of two that still leaves at least the wanted width and one row. For a
// width of 4000 and a wanted width of 500 it tries 2, 4 and 8, and stops there because 4000 / 16
// is only 250.
int reductionFor(int width, int height, const TVK_LOAD_PARAMS& params)
{
    const int largest = 1024;
    int factor = 1;
    if (params.Flags & tvkLoadReduced && params.WantedWidth > 0)
        while (factor <= largest && width / (2 * factor) >= params.WantedWidth && height >= 2 * factor)
            factor *= 2;
    // Doubling past the limit gives up the reduction altogether, and the picture is loaded at full
    // size.
    return factor > largest ? 1 : factor;
}

short LoadLwfJp2(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Plugin<Decoder> codec("lwf_jp2");
    void* decoder = nullptr;
    if (!codec || codec.JP2_Decompress_Start(&decoder, luraAllocate, luraFree, luraRead, stream->File))
        return tvkNotRecognised;
    // Ends the decoder on every return below. The codec is declared earlier and so destroyed
    // later, which keeps the library loaded for this call.
    const AtEnd release([&] { codec.JP2_Decompress_End(decoder); });
    _ld_info info = tvkInfoNamed(description);
    // The depth must be 1 to 16 bits: Sink::take reads samples of one or two bytes, and a depth of
    // 0 would make its divisor 0.
    if (codec.JP2_Decompress_GetProp(decoder, Jp2Width, &info.FileWidth) ||
        codec.JP2_Decompress_GetProp(decoder, Jp2Height, &info.FileHeight) ||
        codec.JP2_Decompress_GetProp(decoder, Jp2Components, &info.FileNumberOfPlanes) ||
        codec.JP2_Decompress_GetProp(decoder, Jp2Bits, &info.FileBitsPerPlane) ||
        info.FileNumberOfPlanes < 1 || info.FileBitsPerPlane < 1 || info.FileBitsPerPlane > 16)
        return tvkNotRecognised;
    const int factor = reductionFor(info.FileWidth, info.FileHeight, context->Params);
    codec.JP2_Decompress_SetProp(decoder, Jp2Reduction, factor);
    // Both divisions round down, so 1001 columns at factor 2 become 500. If the codec delivers a
    // 501st, Sink::take drops it.
    info.Width = info.FileWidth / factor;
    info.Height = info.FileHeight / factor;
    info.Flags = FlagSeparatePlanes | FlagNoReduce | FlagTiled;
    info.NumberOfPlanes = int16_t(std::min(info.FileNumberOfPlanes, 4));
    info.BitsPerPlane = 8;
    info.FileBytesPerPlane = tvkPaddedBytes(info.FileWidth, info.FileBitsPerPlane * info.NumberOfPlanes, 1);
    info.Compression = CompressionWavelet;
    // Marks a picture whose further components are not loaded, for example 4 planes out of 6.
    if (info.FileNumberOfPlanes > info.NumberOfPlanes)
        context->PictureFlags |= tvkPictureHoldsMore;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    // The callback is installed only after InitializeReadBlock has accepted the picture, since it
    // writes to info.Buffer and calls ReadTiledBlock.
    Sink sink = {context, info, int64_t(info.Width) * info.Height * info.NumberOfPlanes};
    codec.JP2_Decompress_SetProp(decoder, Jp2RowsData, reinterpret_cast<intptr_t>(&sink));
    codec.JP2_Decompress_SetProp(decoder, Jp2Rows, reinterpret_cast<intptr_t>(Sink::take));
    // Missing samples are a read error even if the codec reports success.
    return codec.JP2_Decompress_Image(decoder) || sink.samplesLeft > 0 ? tvkReadError : tvkOk;
}

// State of one save. The codec asks for one component of one row at a time, while the host
// supplies whole rows with the components interleaved.
struct Source {
    _sv_fileio* context;
    const _sv_info& info;
    // The row that is now in Buffer; -1 makes the first request fetch its row.
    int components, row = -1;
    short stop = tvkOk;

    static int give(unsigned char* samples, int component, int row, void* self)
    {
        Source& source = *static_cast<Source*>(self);
        if (component < 0 || component >= source.components || row < 0 || row >= source.context->Height)
            source.stop = tvkWriteError;
        // Requests for other components of the same row reuse Buffer. A codec that asks for one
        // component of the whole picture first makes the host deliver each row again for the next
        // component.
        if (!source.stop && row != source.row)
            source.stop = WriteBlock(source.context, source.row = row, 1);
        // The first error is kept, so later calls fail too without asking the host for more.
        if (source.stop)
            return failure;
        // Picks one component out of the interleaved row: with 3 components, component 1 of pixel
        // 2 is at index 2 * 3 + 1 = 7.
        for (int x = 0; x < source.context->Width; ++x)
            samples[x] = source.info.Buffer[x * source.components + component];
        return 0;
    }
};

// This codec expects 0 for success where luraWrite returns a byte count, so a short write has to
// become an error code here.
int writeAt(const void* bytes, size_t offset, size_t length, void* file)
{
    return !file ? noFile : luraWrite(bytes, offset, length, file) == length ? 0 : failure;
}

template <bool isCodeStream>
short writePicture(_tvk_iostream_* stream, _sv_fileio* context)
{
    const Plugin<Encoder> codec("lwf_jp2");
    if (!codec)
        return tvkNotRecognised;
    void* encoder = nullptr;
    if (codec.JP2_Compress_Start(&encoder, luraAllocate, luraFree, writeAt, stream->File))
        return tvkWriteError;
    const AtEnd release([&] { codec.JP2_Compress_End(encoder); });
    _sv_info info;
    // Source holds a reference to info, so it may be set up before luraStartWriting fills info in.
    // Pictures that are not true colour, one-bit ones included, go out as one component of 8 bits.
    Source source = {context, info, context->Type == tvkTrueColourTypes ? 3 : 1};
    if (const short refusal = luraStartWriting(context, &info, description, 8 * source.components, 1))
        return refusal;
    const LuraSetting settings[] = {{Jp2Width, context->Width},
                                    {Jp2Height, context->Height},
                                    {Jp2Components, source.components},
                                    {Jp2Bits, 8},
                                    {Jp2IsCodeStream, isCodeStream},
                                    {Jp2RowsData, reinterpret_cast<intptr_t>(&source)},
                                    {Jp2Rows, reinterpret_cast<intptr_t>(Source::give)}};
    for (const LuraSetting& setting : settings)
        if (codec.JP2_Compress_SetProp(encoder, setting.property, intptr_t(setting.value)))
            return tvkWriteError;
    const bool failed = codec.JP2_Compress_Image(encoder);
    // An error from the host is what made the codec fail, so it is returned in place of the
    // general write error.
    return source.stop == tvkOk && failed ? short(tvkWriteError) : source.stop;
}

short SaveLwfJp2(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writePicture<false>);
}

short SaveLwfJpc(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writePicture<true>);
}

int InitLwfJp2()
{
    return tvkHasPlugin("lwf_jp2");
}

}  // namespace

// Both rows share one loader and differ in how they save. A const at namespace scope is local to
// its source file by default; extern makes the table visible to the others.
extern const FormatRows lwfJp2Formats = {
    formatRow("lwfjp2", description, "jp2,j2k,jpx,jpf")
        .reads(LoadLwfJp2)
        .writes(SaveLwfJp2, LuraGetFormat)
        .onlyIf(InitLwfJp2),
    formatRow("lwfjpc", "LuraWave JPEG-2000 Code Stream", "jpc")
        .reads(LoadLwfJp2)
        .writes(SaveLwfJpc, LuraGetFormat)
        .onlyIf(InitLwfJp2),
};
