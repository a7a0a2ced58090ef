// A row of the format table: what a module tells the library about one format.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string_view>
#include <vector>

class FileBytes;
struct _ld_fileio;
struct _sv_fileio;
struct _tvk_iostream_;
struct _tvk_metadatentry;
struct TVK_SAVE_PARAMS;

// One entry in the list of pixel types that a writer accepts; Type -1 ends the list.
struct _tvk_savetype {
    int Type;           // tvkPixelType bits, or what tvkWithMaxColours makes of them
    int Width, Height;  // the only size accepted, 0 for any
    const char* Suffix;
};

// A type that is accepted only up to so many colours.
constexpr int tvkWithMaxColours(int type, int colours)
{
    return type | colours << 16;
}
constexpr int tvkPixelTypesOf(const _tvk_savetype& entry)
{
    return entry.Type & 0xFFFF;
}
constexpr int tvkMaxColoursOf(const _tvk_savetype& entry)  // 0 for any number
{
    return entry.Type >> 16 & 0xFFFF;
}

enum tvkFormatFlags : uint32_t {
    ByContent = 0x1,        // tried on files of any extension
    NeedsFile = 0x2,        // cannot read a stream without a path
    AlwaysPresent = 0x200,  // a specialist row that is available without the option "all formats"
};

// How the pictures in a writer's files can be transparent.
enum tvkTransparency : uint32_t {
    HoldsIndex = 0x1,         // one palette index or grey level
    HoldsPaletteAlpha = 0x2,  // every colour of the palette has its own alpha
    // An alpha channel that all programs heed. Without this flag a writer may still take pictures that have
    // one, but others are laid over white.
    HoldsAlpha = 0x4,
};

// How a row's files are recognised, the most reliable first. See libtvk/core/evidence.h for the consequences.
enum class Evidence {
    Signature,  // four fixed bytes or more
    ExactSize,  // the file's size, fixed or derived from its header
    Weak,       // neither
};

// A reader: a plain function, or a lambda that binds a shared decoder to one of its variants.
typedef std::function<short(_tvk_iostream_* stream, _ld_fileio* context)> tvkLoadFunction;
typedef uint32_t (*tvkBesideFunction)(FileBytes& file);  // see libtvk/core/beside/beside.h
typedef short (*tvkSaveFunction)(const char* path, _sv_fileio* context);
typedef void (*tvkGetFormatFunction)(_tvk_savetype* types);  // room for 10, all -1 beforehand

// Fills the list for the usual writer, whose types have no fixed size and no suffix of their own.
inline void tvkAccept(_tvk_savetype* list, std::initializer_list<int> types)
{
    for (const int type : types)
        list++->Type = type;
}

// A writer of multi-page files. The handle is opaque to the core.
struct tvkPageWriter {
    short (*Create)(const char* path, int pages, const TVK_SAVE_PARAMS* params, void** handle);
    short (*AddPicture)(void* handle, _sv_fileio* context);
    short (*Close)(void* handle);  // releases the handle whatever it returns
    // The pages lie over each other. They all have alpha, and the profile of the first one.
    bool AreLayers = false;
};
// Writes a file of one page with such a writer; for use as the row's Save.
short tvkSaveOnePage(const tvkPageWriter& writer, const char* path, _sv_fileio* context);

typedef int (*tvkInitFunction)();  // 0 drops the row

struct _tvk_format {
    const char* Name;
    const char* Description;
    const char* Extensions;  // comma-separated, the writer's first; "?" stands for any character
    tvkLoadFunction Load = nullptr;
    tvkSaveFunction Save = nullptr;
    tvkGetFormatFunction GetFormat = nullptr;
    uint32_t Flags = 0;
    const tvkPageWriter* Pages = nullptr;
    tvkInitFunction Init = nullptr;
    void (*Exit)() = nullptr;
    int PluginIndex = 0;
    Evidence KnownBy = Evidence::Signature;
    std::string_view Signature = {};
    size_t SignatureOffset = 0;
    uint32_t PictureFlags = 0;
    tvkBesideFunction Beside = nullptr;
    uint32_t Metadata = 0, Transparency = 0;
    int LargestBlock = 0, LargestSide = 0;
    bool (*TakesProfile)(const _tvk_metadatentry& profile) = nullptr;
    const char* SideFile = nullptr;
    bool (*HasEncoder)() = nullptr;

    _tvk_format& reads(tvkLoadFunction load);
    _tvk_format& writes(tvkSaveFunction save, tvkGetFormatFunction types = nullptr)
    {
        return set(Save, save).set(GetFormat, types);
    }
    // For a library that may be installed without its encoder. Asked only when the format is about to be
    // used, because that loads the library.
    _tvk_format& writesIf(bool (*hasEncoder)()) { return set(HasEncoder, hasEncoder); }
    _tvk_format& writesPages(const tvkPageWriter* pages) { return set(Pages, pages); }
    _tvk_format& byContent() { return set(Flags, Flags | ByContent); }
    _tvk_format& needsFile() { return set(Flags, Flags | NeedsFile); }
    // Files without these bytes never reach the reader, which still starts at offset 0. The bytes must lie in
    // the first kilobyte, and may contain zeros.
    template <size_t size>
    _tvk_format& signature(const char (&bytes)[size], size_t offset = 0)
    {
        return set(Signature, {bytes, size - 1}).set(SignatureOffset, offset);
    }
    _tvk_format& exactSize() { return set(KnownBy, Evidence::ExactSize); }
    _tvk_format& weak() { return set(KnownBy, Evidence::Weak); }
    // tvkPictureFlags set for every picture of the format; a document, for example, gives only a preview.
    _tvk_format& marks(uint32_t pictureFlags) { return set(PictureFlags, pictureFlags); }
    // Accounts for the parts of a file that are not the picture.
    _tvk_format& looksBeside(tvkBesideFunction beside) { return set(Beside, beside); }
    // What the writer's files can hold: tvkPart bits of metadata, and tvkTransparency.
    _tvk_format& holds(uint32_t metadata, uint32_t transparency = 0)
    {
        return set(Metadata, metadata).set(Transparency, transparency);
    }
    // A longer block of metadata is left out.
    _tvk_format& holdsBlocksUpTo(int bytes) { return set(LargestBlock, bytes); }
    // A wider or higher picture is refused.
    _tvk_format& holdsSidesUpTo(int pixels) { return set(LargestSide, pixels); }
    // For a format that holds only some colour profiles.
    _tvk_format& holdsProfilesIf(bool (*takes)(const _tvk_metadatentry&)) { return set(TakesProfile, takes); }
    // A file of the same name with this extension would be read as a part of the picture.
    _tvk_format& hasSideFile(const char* extension) { return set(SideFile, extension); }
    _tvk_format& alwaysPresent() { return set(Flags, Flags | AlwaysPresent); }
    _tvk_format& onlyIf(tvkInitFunction init) { return set(Init, init); }
    _tvk_format& onExit(void (*exit)()) { return set(Exit, exit); }

private:
    template <class Field>
    _tvk_format& set(Field& field, Field value)
    {
        field = value;
        return *this;
    }
};

// Rows are built by chaining: formatRow("tga", "Truevision Targa", "tga").reads(LoadTarga).byContent()
inline _tvk_format formatRow(const char* name, const char* description, const char* extensions)
{
    return {name, description, extensions};
}

// A module ends with its own rows; formatmodules.cpp names the modules in table order.
typedef std::vector<_tvk_format> FormatRows;
