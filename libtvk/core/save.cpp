// Handing a bitmap to the writer of its format.
#include <algorithm>
#include <string>

#include "formattable.h"

struct tvkPageFile {
    const tvkPageWriter* writer;
    const _tvk_format* format;
    TVK_SAVE_PARAMS params;
    std::string path;
    void* handle;
    int pagesLeft;
};

namespace {

const _tvk_savetype* findType(const std::vector<_tvk_savetype>& types, const TVK_BITMAP* bitmap)
{
    const int colours = bitmap->ColorUsed;
    for (const _tvk_savetype& entry : types) {
        const int mostColours = entry.Type >> 16 & 0xFFFF;
        if (entry.Type & 0xFFFF & bitmap->Type && (!mostColours || colours <= mostColours) &&
            (!entry.Width || entry.Width == bitmap->Width) &&
            (!entry.Height || entry.Height == bitmap->Height))
            return &entry;
    }
    return nullptr;
}

int deliveredBits(const TVK_BITMAP* bitmap)
{
    if (bitmap->Type == tvkTypeBit)
        return 1;
    if (bitmap->Type & (tvkTypeGrey | tvkTypePalette))
        return 8;
    return bitmap->Type & tvkAlphaTypes ? 32 : 24;
}

// The comment counts only when it says something.
const char* commentOf(const TVK_BITMAP* bitmap)
{
    return bitmap->Comment && *bitmap->Comment ? bitmap->Comment : nullptr;
}

_sv_fileio describe(const char* path, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS& params)
{
    _sv_fileio context = {};
    context.Type =
        bitmap->Type & (tvkTypeBit | tvkTypeGrey | tvkTypePalette) ? bitmap->Type : int(tvkTrueColourTypes);
    context.SourceType = bitmap->Type;
    context.BitsPerPixel = deliveredBits(bitmap);
    context.Width = bitmap->Width;
    context.Height = bitmap->Height;
    context.Xdpi = bitmap->Xdpi;
    context.Ydpi = bitmap->Ydpi;
    context.ColorUsed = bitmap->ColorUsed;
    context.TransparentIndex = bitmap->TransparentIndex;
    context.ColorMapHasAlpha = bitmap->ColorMap && bitmap->ColorMap[tvkColorMapHasAlpha];
    context.BitsPerComponent = int16_t(bitmap->BitsPerComponent);
    context.ComponentsPerPixel = int16_t(bitmap->ComponentsPerPixel);
    context.Comment = commentOf(bitmap);
    context.Metadata = bitmap->Metadata;
    context.Params = params;
    context.Path = path;
    context.Bitmap = bitmap;
    return context;
}

std::string withExtension(const std::string& path, const _tvk_format& format, const char* suffix)
{
    const char* const present = tvkExtensionOf(path.c_str());
    if (!suffix && tvkHasExtension(format, present))
        return path;
    const std::string wanted =
        suffix ? suffix : std::string(format.Extensions, strcspn(format.Extensions, ","));
    if (wanted.empty() || !MyStricmp(present, wanted.c_str()))
        return path;
    return (*present ? path.substr(0, path.size() - strlen(present)) : path + ".") + wanted;
}

// The writer's entry for the bitmap, or a result that refuses it.
short accept(const _tvk_format& format, const TVK_BITMAP* bitmap, const char** suffix)
{
    const std::vector<_tvk_savetype> types = tvkAcceptedTypes(format);
    const _tvk_savetype* const entry = findType(types, bitmap);
    if (!types.empty() && !entry)
        return tvkWrongType;
    *suffix = entry ? entry->Suffix : nullptr;
    return bitmap->BitsPerComponent > 8 ? short(tvkWrongType) : short(tvkOk);
}

}  // namespace

short tvkSave(const char* path, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS* params)
{
    const _tvk_format* const format = tvkFormatAt(params->Format);
    if (!format || !format->Save)
        return tvkNoFormat;
    const char* suffix;
    if (const short refusal = accept(*format, bitmap, &suffix))
        return refusal;
    const std::string name =
        params->Flags & tvkSaveFixExtension ? withExtension(path, *format, suffix) : path;
    _sv_fileio context = describe(name.c_str(), bitmap, *params);
    const short result = format->Save(name.c_str(), &context);
    ExitWriteBlock(&context);
    return result;
}

short tvkSaveOnePage(const tvkPageWriter& writer, const char* path, _sv_fileio* context)
{
    void* handle = nullptr;
    if (const short refusal = writer.Create(path, 1, &context->Params, &handle))
        return refusal;
    const short result = writer.AddPicture(handle, context);
    const short closed = writer.Close(handle);
    return result ? result : closed;
}

short tvkFileCreate(tvkPageFile** file, const char* path, int pages, const TVK_SAVE_PARAMS* params)
{
    *file = nullptr;
    const _tvk_format* const format = tvkFormatAt(params->Format);
    if (!format || !format->Pages)
        return tvkNoFormat;
    void* handle = nullptr;
    if (const short result = format->Pages->Create(path, pages, params, &handle))
        return result;
    *file = new tvkPageFile{format->Pages, format, *params, path, handle, pages};
    return tvkOk;
}

short tvkFileAddPicture(tvkPageFile* file, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS* params)
{
    if (file->pagesLeft < 1)
        return tvkWriteError;
    const char* suffix;
    if (const short refusal = accept(*file->format, bitmap, &suffix))
        return refusal;
    _sv_fileio context = describe(file->path.c_str(), bitmap, params ? *params : file->params);
    const short result = file->writer->AddPicture(file->handle, &context);
    ExitWriteBlock(&context);
    if (result == tvkOk)
        --file->pagesLeft;
    return result;
}

short tvkFileClose(tvkPageFile* file)
{
    if (!file)
        return tvkOk;
    const short result = file->writer->Close(file->handle);
    delete file;
    return result;
}
