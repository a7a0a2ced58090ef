// JPEG 2000 documents through ldf_jpm.so. Pages are compressed into a document in memory, which is exported
// at the end.
#include <algorithm>

#include "libtvk/formats-outside/lura/common.h"

namespace {

const char description[] = "LuraDocument.jpm";
// Returned by the row callbacks to make the codec give up. The real reason stays in PageSink or
// Source, which is asked once the codec has returned.
const int stopCoding = -71;

struct Decoder : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(JPM_Document_Start)
    TVK_FUNCTION(JPM_Document_Get_Property)
    TVK_FUNCTION(JPM_Document_Get_Page_Property)
    TVK_FUNCTION(JPM_Document_Set_Page)
    TVK_FUNCTION(JPM_Document_Decompress_Page)
    TVK_FUNCTION(JPM_Document_End)
};

struct Encoder : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(JPM_Compress_Start)
    TVK_FUNCTION(JPM_Compress_Set_Property)
    TVK_FUNCTION(JPM_Compress_Set_Resolution)
    TVK_FUNCTION(JPM_Compress_Page)
    TVK_FUNCTION(JPM_Compress_End)
    TVK_FUNCTION(JPM_Document_Add_External_Page_As_Copy)
    TVK_FUNCTION(JPM_Document_Export_Document)
    TVK_FUNCTION(JPM_Document_End)
};

// Reports a null pointer to the codec as an error, where luraFree would accept it and return 0.
int release(void* memory)
{
    const int noMemoryGiven = -73;
    return memory ? luraFree(memory) : noMemoryGiven;
}

// This codec takes 0 as the sign to go on, unlike the one for LDF files, which expects the number
// of bytes taken.
int takeRow(const unsigned char* row, size_t length, void* sink)
{
    return static_cast<PageSink*>(sink)->take(row, length) ? 0 : stopCoding;
}

short LoadLdfJpm(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Plugin<Decoder> codec("ldf_jpm");
    if (!codec)
        return tvkNotRecognised;
    void* document = nullptr;
    if (codec.JPM_Document_Start(&document, luraAllocate, nullptr, release, nullptr, luraRead, stream->File))
        return tvkReadError;
    const AtEnd end([&] { codec.JPM_Document_End(document); });
    _ld_info info = tvkInfoNamed(description);
    int colours = JpmRgb;
    // The order matters: the page must be selected before its size and colours are asked for. The
    // first call that fails ends the chain, so a page number that the codec refuses ends as not
    // recognised.
    if (codec.JPM_Document_Get_Property(document, JpmPages, &context->NumberOfImages) ||
        codec.JPM_Document_Set_Page(document, context->Params.ImageWanted) ||
        codec.JPM_Document_Get_Page_Property(document, JpmWidth, &info.Width) ||
        codec.JPM_Document_Get_Page_Property(document, JpmHeight, &info.Height) ||
        codec.JPM_Document_Get_Page_Property(document, JpmColours, &colours))
        return tvkNotRecognised;
    // Any kind of colour other than bit and grey is loaded as 24 bits.
    info.BitsPerPlane = colours == JpmBit ? 1 : colours == JpmGrey ? 8 : 24;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    PageSink sink(context, info);
    const int region[] = {0, 0, info.Width, info.Height};
    // The argument is evaluated before result runs, so all rows have passed through the sink by
    // the time its outcome is read.
    return sink.result(codec.JPM_Document_Decompress_Page(document, 1, region, takeRow, &sink));
}

// Rows are requested strictly from top to bottom without a row number, so the position is kept
// here.
struct Source {
    _sv_fileio* context;
    const _sv_info& info;
    int row = 0;
    short stop = tvkOk;

    static int give(unsigned char* bytes, size_t length, void* self)
    {
        Source& source = *static_cast<Source*>(self);
        // A request beyond the last row becomes a write error instead of a WriteBlock call outside
        // the picture. Once stop is set, the host is not called again.
        if (!source.stop)
            source.stop = source.row < source.context->Height ? WriteBlock(source.context, source.row++, 1)
                                                              : short(tvkWriteError);
        if (source.stop)
            return stopCoding;
        // Copies no more than the codec asks for and no more than Buffer holds for one row.
        memcpy(bytes, source.info.Buffer, std::min(length, size_t(source.info.BytesPerPlane)));
        return 0;
    }
};

// The picture's properties, then how its layers are separated and coded, and last their size limits in bytes.
std::vector<LuraSetting> settingsFor(const _sv_fileio& picture)
{
    const TVK_SAVE_PARAMS& params = picture.Params;
    const int bits = picture.BitsPerPixel, quality = params.JpmQuality;
    // A reduction of 0 or less counts as 1, because budget divides by its square.
    const int64_t first = std::max<int>(params.JpmReductions[0], 1),
                  second = std::max<int>(params.JpmReductions[1], 1);
    // Samples left after the reduction, weighted by the square of the quality. A grey picture of
    // 1000 x 1000 with reduction 2 and quality 50 gives 1000000 / 4 * 50 * 50 = 625000000, which
    // is 78125 after the division by 8000 and 312500 after the one by 2000. Quality 100 gives 0
    // for both limits. The 64-bit type matters, as large pictures exceed 32 bits here.
    const auto budget = [&](int64_t reduction) {
        const int64_t samples = int64_t(bits == 24 ? 3 : 1) * picture.Width * picture.Height;
        return quality == 100 ? 0 : samples / (reduction * reduction) * quality * quality;
    };
    return {{JpmWidth, picture.Width},
            {JpmHeight, picture.Height},
            {JpmBits, bits == 1 ? 1 : 8},
            {14, 0},
            {JpmColours, bits == 1   ? JpmBit
                         : bits == 8 ? JpmGrey
                                     : JpmRgb},
            {31, 0},
            {32, 9},
            {40, 0},
            {41, 9},
            {50, params.JpmMode == 1   ? 3
                 : params.JpmMode == 2 ? 9
                                       : 0},
            {51, 9},
            {52, first},
            {55, 9},
            {56, second},
            {59, 256},
            {60, 2},
            {61, 50},
            {33, 0},
            {42, 0},
            {57, budget(second) / 8000},
            {53, budget(first) / 2000}};
}

// Owns the document in memory as well as the output file. The destructor's body runs before the
// base class is destroyed, so the codec can still be called in it.
struct JpmFile : LuraDocumentFile<Encoder> {
    JpmFile() : LuraDocumentFile("ldf_jpm") {}
    ~JpmFile()
    {
        if (document)
            codec.JPM_Document_End(document);
    }

    void* document = nullptr;  // the first page's document; later pages are copied into it
};

short JpmCreate(const char* path, int, const TVK_SAVE_PARAMS*, void** handle)
{
    return luraCreate<JpmFile>(path, handle);
}

// Compresses one picture into a document of its own and returns that in `page`. The caller must
// end it, even after an error, if it is not null.
short compressPage(const Encoder& codec, _sv_fileio* context, void** page)
{
    _sv_info info;
    // Rows have at least 8 bits per pixel: a one-bit picture 100 pixels wide is handed over as 100
    // bytes per row, although settingsFor declares it as JpmBit.
    if (const short refusal =
            luraStartWriting(context, &info, description, std::max(context->BitsPerPixel, 8), 1))
        return refusal;
    const std::vector<LuraSetting> settings = settingsFor(*context);
    void* encoder = nullptr;
    if (codec.JPM_Compress_Start(&encoder, luraAllocate, release, luraRead))
        return tvkWriteError;
    for (const LuraSetting& setting : settings)
        codec.JPM_Compress_Set_Property(encoder, setting.property, setting.value);
    codec.JPM_Compress_Set_Resolution(encoder, context->Xdpi, context->Ydpi);
    Source source = {context, info};
    // A null page counts as a failure even if the codec reports none, since JpmAddPicture relies
    // on having a document after tvkOk.
    const bool failed = codec.JPM_Compress_Page(encoder, page, Source::give, &source) || !*page;
    // Only the encoder ends here; the finished page is still used by the caller.
    codec.JPM_Compress_End(encoder);
    return source.stop == tvkOk && failed ? short(tvkWriteError) : source.stop;
}

short JpmAddPicture(void* handle, _sv_fileio* context)
{
    JpmFile& file = *static_cast<JpmFile*>(handle);
    void* page = nullptr;
    short result = compressPage(file.codec, context, &page);
    // The first page becomes the document, and the swap leaves `page` null, so it is not ended
    // below. For later pages the codec makes a copy, and the separate page is ended. A page left
    // over from a failed compression is ended too.
    if (result == tvkOk && !file.document)
        std::swap(file.document, page);
    else if (result == tvkOk && file.codec.JPM_Document_Add_External_Page_As_Copy(file.document, page))
        result = tvkWriteError;
    if (page)
        file.codec.JPM_Document_End(page);
    // One failed page marks the whole file: JpmClose then skips the export and reports a write
    // error, even if later pages succeed.
    file.hasFailed |= result != tvkOk;
    return result;
}

short JpmClose(void* handle)
{
    const std::unique_ptr<JpmFile> file(static_cast<JpmFile*>(handle));
    // Nothing reaches the file before this export. A file without pages has no document and counts
    // as failed.
    file->hasFailed = file->hasFailed || !file->document ||
                      file->codec.JPM_Document_Export_Document(file->document, luraWrite, file->output.get());
    // Closing checks the stream and fclose, so data that could not be flushed is noticed. The
    // document itself is ended afterwards, when `file` is destroyed.
    return file->close();
}

// Also used for saving a single picture, so both ways of saving run through the same three
// functions.
const tvkPageWriter jpmPages = {JpmCreate, JpmAddPicture, JpmClose};

short SaveLdfJpm(const char* path, _sv_fileio* context)
{
    return tvkSaveOnePage(jpmPages, path, context);
}

int InitLdfJpm()
{
    return tvkHasPlugin("ldf_jpm");
}

}  // namespace

extern const FormatRows ldfJpmFormats = {
    formatRow("ldfjpm", "LuraDocument.jpm Format", "jpm")
        .reads(LoadLdfJpm)
        .writes(SaveLdfJpm, LuraGetFormat)
        .writesPages(&jpmPages)
        .onlyIf(InitLdfJpm),
};
