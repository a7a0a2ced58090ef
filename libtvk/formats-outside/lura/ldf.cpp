// LuraDocument files through ldf.so: pages of three layers, which the codec merges.
#include <algorithm>

#include "libtvk/formats-outside/lura/common.h"

namespace {

struct Decoder : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(ILD_Decompress_StartProcess)
    TVK_FUNCTION(ILD_Decompress_SetCallback)
    TVK_FUNCTION(ILD_Decompress_GetNumberPages)
    TVK_FUNCTION(ILD_Decompress_SetPage)
    TVK_FUNCTION(ILD_Decompress_GetProp)
    TVK_FUNCTION(ILD_Decompress_SetProp)
    TVK_FUNCTION(ILD_Decompress_Merge)
    TVK_FUNCTION(ILD_Decompress_Thumbnail)
    TVK_FUNCTION(ILD_Decompress_EndProcess)
};

struct Encoder : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(ILD_Compress_StartProcess)
    TVK_FUNCTION(ILD_Compress_AppendPage)
    TVK_FUNCTION(ILD_Compress_SetProp)
    TVK_FUNCTION(ILD_Compress_SetCallback)
    TVK_FUNCTION(ILD_Compress_Compress)
    TVK_FUNCTION(ILD_Compress_EndProcess)
};

// This codec expects the number of bytes taken, so 0 tells it to stop.
size_t takeRow(const unsigned char* row, size_t length, void* sink)
{
    return static_cast<PageSink*>(sink)->take(row, length) ? length : 0;
}

short LoadLdf(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Plugin<Decoder> codec("ldf");
    void* document = nullptr;
    if (!codec || codec.ILD_Decompress_StartProcess(&document, nullptr, nullptr, nullptr))
        return tvkNotRecognised;
    const AtEnd release([&] { codec.ILD_Decompress_EndProcess(document); });
    // The read callbacks have to be in place before the page count is requested, because the codec
    // has no other access to the file.
    codec.ILD_Decompress_SetCallback(document, LdfRead, reinterpret_cast<void*>(luraRead));
    codec.ILD_Decompress_SetCallback(document, LdfReadFile, stream->File);
    _ld_info info = tvkInfoNamed("LuraDocument Format");
    // Stays in force if the codec cannot name the colours: that call's result is not checked, and
    // the page is then loaded as 24-bit RGB.
    int colours = LdfRgb;
    if (codec.ILD_Decompress_GetNumberPages(document, &context->NumberOfImages) ||
        codec.ILD_Decompress_SetPage(document, context->Params.ImageWanted) ||
        codec.ILD_Decompress_GetProp(document, LdfGetWidth, &info.Width) ||
        codec.ILD_Decompress_GetProp(document, LdfGetHeight, &info.Height) ||
        codec.ILD_Decompress_GetProp(document, LdfGetResolution, &info.Xdpi))
        return tvkNotRecognised;
    codec.ILD_Decompress_GetProp(document, LdfGetColours, &colours);
    // The codec gives a single resolution, which serves for both directions.
    info.Ydpi = info.Xdpi;
    info.BitsPerPlane = colours == LdfBit ? 1 : colours == LdfGrey ? 8 : 24;
    // Pages in BGR order are loaded as they are, and the flag tells the host about the order.
    info.Flags = colours == LdfBgr ? uint32_t(FlagBgr) : 0;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    const int fullSize = 100;
    PageSink sink(context, info);
    // The rows' destination is set only now, because the row size comes from info.BytesPerPlane,
    // which this function does not fill in itself before InitializeReadBlock.
    codec.ILD_Decompress_SetCallback(document, LdfRowSink, reinterpret_cast<void*>(takeRow));
    codec.ILD_Decompress_SetCallback(document, LdfRowSinkData, &sink);
    codec.ILD_Decompress_SetProp(document, LdfGetRowBytes, info.BytesPerPlane);
    codec.ILD_Decompress_SetProp(document, LdfGetRowStep, info.BytesPerPlane);
    // Requests the same colours from which BitsPerPlane and Flags were derived, so the rows fit
    // what the host was told.
    codec.ILD_Decompress_SetProp(document, LdfGetColours, colours);
    // Merge delivers the rows through takeRow before it returns; only then does result read the
    // sink's outcome.
    return sink.result(
        codec.ILD_Decompress_Merge(document, ldfAllLayers, fullSize, 0, 0, info.Width, info.Height));
}

// How the layers are separated and coded.
std::vector<LuraSetting> codingFor(const TVK_SAVE_PARAMS& params)
{
    // Levels 0, 1 and 2 give 39, 42 and 45; any other value gives 48.
    const int quality = params.LdfQuality >= 0 && params.LdfQuality < 3 ? 39 + 3 * params.LdfQuality : 48;
    return {{21, 1},  {26, 203},     {29, 50},  {22, 1000}, {4, 34690}, {1, 34692},
            {2, 1},   {18, quality}, {9, 0},    {10, 3},    {19, 42},   {32, params.LdfSwitch ? 34692 : 0},
            {20, 42}, {34, 128},     {31, 128}, {33, 1024}};
}

struct LdfFile : LuraDocumentFile<Encoder> {
    LdfFile() : LuraDocumentFile("ldf") {}

    // Tells LdfAddPicture whether to start the file or to append to it.
    bool isEmpty = true;
};

short LdfCreate(const char* path, int, const TVK_SAVE_PARAMS*, void** handle)
{
    return luraCreate<LdfFile>(path, handle);
}

// Compresses one picture straight into the output file. Each page has its own codec process, and
// what links the pages is the file and isEmpty.
short LdfAddPicture(void* handle, _sv_fileio* context)
{
    LdfFile& file = *static_cast<LdfFile*>(handle);
    const Encoder& codec = file.codec;
    const int bits = context->BitsPerPixel, bufferSize = 65536;
    _sv_info info;
    // One block covers the full height, because the codec is given the whole picture in a single
    // buffer.
    if (const short refusal = luraStartWriting(context, &info, "LuraDocument", bits, context->Height))
        return refusal;
    // Fills info.Buffer before a codec process exists, so a stop here leaves nothing to clean up.
    if (const short stop = WriteBlock(context, 0, context->Height))
        return stop;
    const std::vector<LuraSetting> coding = codingFor(context->Params);
    void* page = nullptr;
    if (codec.ILD_Compress_StartProcess(&page))
        return tvkWriteError;
    // Only pages after the first are appended. A failure is noted and not returned at once, since
    // the process still has to be ended below.
    bool failed = !file.isEmpty && codec.ILD_Compress_AppendPage(page);
    // Reading and writing share one stream, which luraCreate opens for both. The C library demands
    // a seek or flush when switching from writing to reading, and luraRead and luraWrite meet this
    // by seeking on every call.
    codec.ILD_Compress_SetCallback(page, LdfWrite, reinterpret_cast<void*>(luraWrite));
    codec.ILD_Compress_SetCallback(page, LdfWriteFile, file.output.get());
    codec.ILD_Compress_SetCallback(page, LdfRead, reinterpret_cast<void*>(luraRead));
    codec.ILD_Compress_SetCallback(page, LdfReadFile, file.output.get());
    // The resolution is kept within 75 to 1200, so an unset value of 0 becomes 75 and 2400 becomes
    // 1200. Only the horizontal one is passed on.
    const LuraSetting picture[] = {{LdfPutBuffer, bufferSize},
                                   {LdfPutHeight, context->Height},
                                   {37, 0},
                                   {13, 0},
                                   {LdfPutResolution, std::clamp(context->Xdpi, 75, 1200)},
                                   {LdfPutWidth, context->Width},
                                   {LdfPutColours, bits == 1   ? LdfBit
                                                   : bits == 8 ? LdfGrey
                                                               : LdfRgb}};
    for (const LuraSetting& setting : picture)
        codec.ILD_Compress_SetProp(page, setting.property, int(setting.value));
    for (const LuraSetting& setting : coding)
        codec.ILD_Compress_SetProp(page, setting.property, int(setting.value));
    // Skipped if the page could not be appended.
    failed = failed || codec.ILD_Compress_Compress(page, info.Buffer, nullptr, nullptr);
    // The |= has no short circuit, so the process is ended after a failure too; with || it would
    // be left open.
    failed |= codec.ILD_Compress_EndProcess(page) != 0;
    // Set after a failure as well, since part of a page may already be in the file. The next page
    // is then appended.
    file.isEmpty = false;
    file.hasFailed |= failed;
    return failed ? tvkWriteError : tvkOk;
}

short LdfClose(void* handle)
{
    // The temporary owner lives until the end of the statement, so the file is closed first and
    // then deleted. There is no export as in JpmClose, because the pages were written as they were
    // added.
    return std::unique_ptr<LdfFile>(static_cast<LdfFile*>(handle))->close();
}

const tvkPageWriter ldfPages = {LdfCreate, LdfAddPicture, LdfClose};

short SaveLdf(const char* path, _sv_fileio* context)
{
    return tvkSaveOnePage(ldfPages, path, context);
}

int InitLdf()
{
    return tvkHasPlugin("ldf");
}

}  // namespace

extern const FormatRows ldfFormats = {
    formatRow("ldf", "LuraDocument Format", "ldf")
        .reads(LoadLdf)
        .writes(SaveLdf, LuraGetFormat)
        .writesPages(&ldfPages)
        .onlyIf(InitLdf),
};
