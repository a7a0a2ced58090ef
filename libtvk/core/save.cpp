// Handing a bitmap to the writer of its format.
#include <algorithm>
#include <memory>
#include <string>

#include "libtvk/core/exceptions.h"
#include "libtvk/core/formattable.h"
#include "libtvk/core/io/writefailure.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/plainlocale.h"

// What tvkFileCreate sets up for the calls that follow. `handle` belongs to the writer, which gets
// it back with each picture and on closing; `params` serve pages that bring none of their own.
struct tvkPageFile {
    const tvkPageWriter* writer;
    const _tvk_format* format;
    TVK_SAVE_PARAMS params;
    std::string path;
    void* handle;
    int pagesLeft;
};

namespace {

int deliveredBits(const TVK_BITMAP* bitmap)
{
    if (bitmap->Type == tvkTypeBit)
        return 1;
    if (bitmap->Type & (tvkTypeGrey | tvkTypePalette))
        return 8;
    return bitmap->Type & tvkAlphaTypes ? 32 : 24;
}

// An empty comment counts as none.
const char* commentOf(const TVK_BITMAP* bitmap)
{
    return bitmap->Comment && *bitmap->Comment ? bitmap->Comment : nullptr;
}

// All that a writer learns about the bitmap. The pointers to path, comment, metadata and bitmap
// are borrowed, so these must outlive the context. The destructor frees the row source, whether
// the writer finished, gave up early or threw.
struct SaveContext : _sv_fileio {
    SaveContext(const char* path, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS& params) : _sv_fileio()
    {
        // Writers see true colour as one group of types, because the rows are converted for them;
        // SourceType keeps the exact type.
        const bool indexed = bitmap->Type & (tvkTypeBit | tvkTypeGrey | tvkTypePalette);
        Type = indexed ? bitmap->Type : int(tvkTrueColourTypes);
        SourceType = bitmap->Type;
        BitsPerPixel = deliveredBits(bitmap);
        Width = bitmap->Width;
        Height = bitmap->Height;
        Xdpi = bitmap->Xdpi;
        Ydpi = bitmap->Ydpi;
        ColorUsed = bitmap->ColorUsed;
        TransparentIndex = bitmap->TransparentIndex;
        ColorMapHasAlpha = bitmap->ColorMap && bitmap->ColorMap[tvkColorMapHasAlpha];
        BitsPerComponent = int16_t(bitmap->BitsPerComponent);
        ComponentsPerPixel = int16_t(bitmap->ComponentsPerPixel);
        Comment = commentOf(bitmap);
        Metadata = bitmap->Metadata;
        Params = params;
        Path = path;
        Bitmap = bitmap;
    }
    ~SaveContext() { ExitWriteBlock(this); }
    SaveContext(const SaveContext&) = delete;
    SaveContext& operator=(const SaveContext&) = delete;

private:
    const PlainLocale m_plain;
};

// The metadata that the format has no place for. What the writer itself leaves out is in context.Lost.
uint32_t homelessMetadata(const _tvk_format& format, const _sv_fileio& context)
{
    uint32_t lost = context.Comment ? tvkPartComment & ~format.Metadata : 0;
    for (const _tvk_metadatentry* entry = context.Metadata; entry; entry = entry->Next) {
        // Parts of a packet mean something only where a packet may have to be split.
        const bool isXmpPart = entry->Type == tvkMetaExtendedXmp;
        const int type = isXmpPart ? int(tvkMetaXmp) : entry->Type;
        // Each type has its own bit, so type 3 gives 8; the mask keeps the shift within 32 bits.
        const uint32_t part = type == tvkMetaPngTexts ? tvkPartTexts : 1u << (type & 31);
        // Only what the caller wanted to keep can be lost.
        if (tvkIsKept(context.Params, type) &&
            (!(format.Metadata & part) || (isXmpPart && !format.LargestBlock)))
            lost |= part;
    }
    return lost;
}

// Adds to *lost without clearing it, so the caller has to start from zero and can gather the
// losses of several pages. A null pointer means that nobody asks.
void noteLost(const _tvk_format& format, const _sv_fileio& context, uint32_t* lost)
{
    if (lost)
        *lost |= context.Lost | homelessMetadata(format, context);
}

// Without a suffix, any extension of the format is left alone; otherwise the suffix, or else the
// first extension in the list, replaces the present one. With a list of "tif,tiff", "a.tiff"
// stays, "a.jpg" becomes "a.tif" and "a" becomes "a.tif".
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

// Tells a wrong size from a wrong type: true if an entry bound to a certain size would take the
// bitmap's type.
bool isAcceptedInOtherSizes(const std::vector<_tvk_savetype>& types, const TVK_BITMAP* bitmap)
{
    return std::any_of(types.begin(), types.end(), [&](const _tvk_savetype& entry) {
        return entry.Width && tvkPixelTypesOf(entry) & bitmap->Type;
    });
}

// Looks for the bitmap among the types that the writer accepts; returns an error code if there is none.
short accept(const _tvk_format& format, const TVK_BITMAP* bitmap, const char** suffix)
{
    const std::vector<_tvk_savetype> types = tvkAcceptedTypes(format);
    const _tvk_savetype* const entry = tvkFindSaveType(types, *bitmap);
    // An empty list sets no limits on the type; the checks of depth and size below still apply.
    if (!types.empty() && !entry)
        return isAcceptedInOtherSizes(types, bitmap) ? tvkWrongSize : tvkWrongType;
    *suffix = entry ? entry->Suffix : nullptr;
    if (bitmap->BitsPerComponent > 8)
        return tvkWrongType;
    const bool isTooLarge =
        format.LargestSide && std::max(bitmap->Width, bitmap->Height) > format.LargestSide;
    return isTooLarge ? tvkWrongSize : tvkOk;
}

// Calls a writer. These see only that writing failed.
template <class Write>
short findReason(const Write& write)
{
    return tvkCatch([&] {
        // A value left by an earlier call must not pass for the cause of this failure.
        errno = 0;
        const short result = write();
        return result ? tvkWriteFailure(result) : result;
    });
}

}  // namespace

// Everything is checked before the writer is called, so a refused bitmap leaves an existing file
// untouched. `name` is declared before the context, which keeps a pointer to its characters.
// Losses are noted even if the writer fails.
short tvkSave(const char* path, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS* params, uint32_t* lost)
{
    const _tvk_format* const format = tvkFormatAt(params->Format);
    if (!format || !format->Save)
        return tvkNoFormat;
    return tvkCatch([&] {
        const char* suffix;
        if (const short refusal = accept(*format, bitmap, &suffix))
            return refusal;
        const std::string name =
            params->Flags & tvkSaveFixExtension ? withExtension(path, *format, suffix) : path;
        SaveContext context(name.c_str(), bitmap, *params);
        const short result = findReason([&] { return format->Save(name.c_str(), &context); });
        noteLost(*format, context, lost);
        // The writer's library, or the encoder that it needs, is missing.
        return result == tvkNotRecognised ? short(tvkNoFormat) : result;
    });
}

// Keeps comments of up to 254 bytes. A longer one is dropped whole and marked in Lost, since
// homelessMetadata no longer sees it.
void tvkLeaveOutLongComment(_sv_fileio* context)
{
    if (!context->Comment || strlen(context->Comment) < UINT8_MAX)
        return;
    context->Comment = nullptr;
    context->Lost |= tvkPartComment;
}

// Lets a writer of pages serve as one for single pictures. Exceptions are caught around AddPicture
// alone so that Close still runs; the first error is the one returned.
short tvkSaveOnePage(const tvkPageWriter& writer, const char* path, _sv_fileio* context)
{
    void* handle = nullptr;
    if (const short refusal = writer.Create(path, 1, &context->Params, &handle))
        return refusal;
    const short result = tvkCatch([&] { return writer.AddPicture(handle, context); });
    const short closed = writer.Close(handle);
    return result ? result : closed;
}

// *file stays null unless the writer's Create succeeds. `pages` is the number of pictures that
// tvkFileAddPicture will then accept.
short tvkFileCreate(tvkPageFile** file, const char* path, int pages, const TVK_SAVE_PARAMS* params)
{
    *file = nullptr;
    const _tvk_format* const format = tvkFormatAt(params->Format);
    if (!format || !format->Pages)
        return tvkNoFormat;
    return tvkCatch([&] {
        std::unique_ptr<tvkPageFile> made(
            new tvkPageFile{format->Pages, format, *params, path, nullptr, pages});
        const short result =
            findReason([&] { return format->Pages->Create(path, pages, params, &made->handle); });
        if (result == tvkOk)
            *file = made.release();
        return result;
    });
}

short tvkFileAddPicture(tvkPageFile* file, const TVK_BITMAP* bitmap, const TVK_SAVE_PARAMS* params,
                        uint32_t* lost)
{
    if (file->pagesLeft < 1)
        return tvkWriteError;
    return tvkCatch([&] {
        const char* suffix;
        if (const short refusal = accept(*file->format, bitmap, &suffix))
            return refusal;
        SaveContext context(file->path.c_str(), bitmap, params ? *params : file->params);
        const short result = findReason([&] { return file->writer->AddPicture(file->handle, &context); });
        noteLost(*file->format, context, lost);
        // A refused or failed picture does not use up a page, so the caller may try another.
        if (result == tvkOk)
            --file->pagesLeft;
        return result;
    });
}

// The object is deleted whatever the writer's Close returns, so `file` must not be used again even
// after an error.
short tvkFileClose(tvkPageFile* file)
{
    if (!file)
        return tvkOk;
    const short result = findReason([&] { return file->writer->Close(file->handle); });
    delete file;
    return result;
}
