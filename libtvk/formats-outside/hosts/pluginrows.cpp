// Formats provided by plug-ins: Susie filters read, user plug-ins write. Each plug-in is loaded once to query
// its name, and again for every file.
#include <dirent.h>
#include <unistd.h>

#include <algorithm>
#include <deque>
#include <set>

#include "libtvk/api/library.h"
#include "libtvk/core/formattable.h"
#include "libtvk/formats-outside/hosts/handle.h"
#include "libtvk/formats-outside/hosts/hosts.h"
#include "libtvk/formats-outside/shared/host.h"
#include "libtvk/formats/bmp/dib.h"
#include "plugins/interfaces/susie.h"
#include "plugins/interfaces/userplugin.h"

namespace {

// Buffers are declared one byte longer and zeroed, so an answer that fills all 128 bytes still
// ends in a zero.
const int textSize = 128;

// All three strings together identify a plug-in. `file` is the bare name within the plug-in
// folder, and `extensions` is a lower-case list separated by commas.
struct PluginRecord {
    std::string file, name, extensions;
};

// Rows point to these strings, and their PluginIndex is one-based. Grows only while the table is built.
std::deque<PluginRecord> plugins;

// Adding the same plug-in twice yields the same record and therefore the same PluginIndex, instead
// of a duplicate.
_tvk_format addPlugin(const PluginRecord& plugin)
{
    auto known = std::find_if(plugins.begin(), plugins.end(), [&](const PluginRecord& other) {
        return other.file == plugin.file && other.name == plugin.name &&
               other.extensions == plugin.extensions;
    });
    // Inserting at the end of a deque leaves the existing elements where they are, so the c_str()
    // pointers in earlier rows stay valid. A vector could move them.
    if (known == plugins.end())
        known = plugins.insert(known, plugin);
    _tvk_format row = formatRow(known->name.c_str(), known->name.c_str(), known->extensions.c_str());
    row.PluginIndex = int(known - plugins.begin()) + 1;
    return row;
}

// The index must be one that addPlugin gave out; it is not checked here. Index 1 leads to element
// 0.
const char* fileOf(int pluginIndex)
{
    return plugins[size_t(pluginIndex - 1)].file.c_str();
}

// ---- Susie filters ----

struct SusieFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(IsSupported)
    TVK_FUNCTION(GetPictureInfo)
    TVK_FUNCTION(GetPicture)
};

struct SusiePicture : Dib {
    bool decode(const SusieFunctions& filter, const char* path, const SusiePictureInfo& announced)
    {
        // Susie functions return zero for success, so any other value means failure.
        if (filter.GetPicture(path, 0, 0, &m_header.handle, &m_rows.handle, nullptr, 0))
            return false;
        ByteReader header = m_header.bytes(), pixels = m_rows.bytes();
        // A caller that asks only for information may be given the announced size, so a decoded
        // picture of another size is refused.
        return readHeader(header) && readRows(pixels) && width == announced.Width &&
               height == announced.Height;
    }

private:
    OwnedHandle m_header, m_rows;
};

short LoadSusiePicture(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Plugin<SusieFunctions> filter(fileOf(context->PluginIndex), false);
    if (!filter)
        return tvkNotRecognised;
    const OwnedStream own = [&] {  // a separate handle, since the filter may seek in it
        tvkStreamName name;
        tvkStreamNameSet(&name, stream->Path);
        return OwnedStream(tvkStreamOpen(&name, tvkStreamRead));
    }();
    // The filter receives the bare descriptor, so the position is set on that and not through the
    // FILE. `own` keeps the descriptor open for as long as the filter is in use.
    if (!own || lseek(fileno(own->File), 0, SEEK_SET) != 0)
        return tvkNotRecognised;
    // Only the low 16 bits count: 0x0000FFFF becomes -1 and is accepted, while 0x00010000 becomes
    // 0 and is refused.
    const int16_t verdict = int16_t(filter.IsSupported(stream->Path, fileno(own->File)));
    SusiePictureInfo announced = {};
    if ((verdict != 1 && verdict != -1) || filter.GetPictureInfo(stream->Path, 0, 0, &announced))
        return tvkNotRecognised;
    // The text is not shown anywhere, but its memory belongs to the caller now and is released on
    // every way out.
    const OwnedHandle unusedText(announced.Text);

    _ld_info info = tvkInfoNamed("");
    info.Xdpi = announced.XDensity;
    info.Ydpi = announced.YDensity;
    // Without a bitmap only the properties are wanted, and for depths from 1 to 24 the announced
    // ones will do. For other depths, such as 0 or 32, the picture is decoded to learn its real
    // layout.
    if (!context->Bitmap && announced.ColorDepth > 0 && announced.ColorDepth <= 24) {
        info.Width = announced.Width;
        info.Height = announced.Height;
        info.BitsPerPlane = announced.ColorDepth;
        return InitializeReadBlock(context, &info);
    }
    SusiePicture picture;
    return picture.decode(filter, stream->Path, announced) ? picture.load(context, &info) : short(tvkCorrupt);
}

// Appends the extensions of a pattern such as "*.a;*.b" to a comma-separated list.
void addExtensions(const std::string& pattern, std::string* list)
{
    const int most = 16;
    size_t at = 0;
    // For "*.jpg;*.png" the first round cuts from 2 to 5 and appends "jpg", the second starts at 8
    // and appends ",png". With no further semicolon `at` becomes npos, and the next search ends
    // the loop.
    for (int count = 0; count < most && (at = pattern.find("*.", at)) != pattern.npos; ++count) {
        const size_t end = pattern.find(';', at += 2);
        *list += (list->empty() ? "" : ",") + pattern.substr(at, end - at);
        at = end;
    }
}

void LoadSusiePluginInfo(const std::string& file, FormatRows& table)
{
    const PluginFile filter(file.c_str(), false);
    const auto ask = TVK_OPTIONAL(filter, GetPluginInfo);
    const auto text = [&](int number) {
        char answer[textSize + 1] = {};
        return std::string(ask(number, answer, textSize) ? answer : "");
    };
    // `ask` has to be tested first, because text() calls it. Number 0 yields the interface
    // version, which is 00IN for import filters.
    if (!ask || text(0) != "00IN")
        return;
    const int mostTexts = 512;  // some filters return the same text for every number
    PluginRecord plugin = {file, text(1), ""};
    std::string pattern;
    // Patterns have even numbers, and the odd ones between them are passed over. The first empty
    // pattern ends the list; otherwise it stops after number 510, which makes 255 patterns.
    for (int number = 2; number < mostTexts && !(pattern = text(number)).empty(); number += 2)
        addExtensions(pattern, &plugin.extensions);
    MyStrlwr(plugin.extensions.data());
    table.push_back(addPlugin(plugin).reads(LoadSusiePicture).needsFile());
}

// ---- Plug-ins that write ----

struct SaveFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(tvpSavePictureIsSupported)
    TVK_FUNCTION(tvpSavePictureInit)
    TVK_FUNCTION(tvpSavePicturePutLine)
    TVK_FUNCTION(tvpSavePictureExit)
};

// The plug-in is called in a fixed order: the support query, Init, the palette if there is one,
// the rows from top to bottom, then Exit through the owner of `picture`.
short SavePluginPicture(const char* path, _sv_fileio* context)
{
    const Plugin<SaveFunctions> plugin(fileOf(tvkFormatAt(context->Params.Format)->PluginIndex), false);
    if (!plugin)
        return tvkNotRecognised;
    const int bits = context->BitsPerPixel;
    const bool hasPalette = context->Type == tvkTypePalette;
    if (!plugin.tvpSavePictureIsSupported(context->Width, context->Height, bits, hasPalette))
        return tvkWrongType;
    _sv_info info;
    SaveInfoInit(&info);
    const int labelSize = 64;
    // Passed by address, so the plug-in can ask for another channel order. It stays RGB if the
    // plug-in leaves it alone.
    int type = tvpRgb;
    // Declared after `plugin` and so destroyed before it: Exit runs while the library is still
    // loaded, also when a row fails.
    const RuntimeOwned<void> picture(
        plugin.tvpSavePictureInit(path, context->Width, context->Height, bits, context->Xdpi, &type,
                                  info.Description, labelSize),
        plugin.tvpSavePictureExit);
    if (!picture)
        return tvkNotRecognised;
    // The order of channels matters only from 24 bits upwards. Pictures with fewer bits keep the
    // flags from SaveInfoInit.
    if (type == tvpBgr && bits >= 24)
        info.Flags = bits == 32 ? FlagBgra : FlagBgr;
    info.BitsPerPlane = int16_t(bits);
    info.PaletteKind = hasPalette ? PaletteSeparate | PaletteRgb : 0;
    info.PaletteBits = 8;
    // This must come before the palette and the rows are passed on, since both are taken from
    // `info` afterwards.
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    if (const auto putColours = TVK_OPTIONAL(plugin, tvpSavePicturePutColormap); putColours && hasPalette)
        putColours(picture.get(), info.Palette);
    for (int y = 0; y < context->Height; ++y) {
        // WriteBlock puts row y into info.Buffer, from where the plug-in takes it, so the two
        // calls alternate.
        if (const short stop = WriteBlock(context, y, 1))
            return stop;
        if (!plugin.tvpSavePicturePutLine(picture.get(), y, info.Buffer))
            return tvkWriteError;
    }
    return tvkOk;
}

void PluginGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes, tvkTypeGrey, tvkTypePalette});
}

void addSavingPlugin(const std::string& file, FormatRows& table)
{
    const PluginFile plugin(file.c_str(), false);
    const auto ask = TVK_OPTIONAL(plugin, tvpGetPluginInfo);
    char name[textSize + 1] = {}, extensions[textSize + 1] = {};
    int abilities = 0;
    // Plug-ins that cannot write get no row, even if they answer the query.
    if (!ask || !ask(name, textSize, extensions, textSize, &abilities) || !(abilities & tvpWrites))
        return;
    MyStrlwr(extensions);
    // Turns "jpg;jpeg" into "jpg,jpeg", the form that addExtensions also produces. Running over
    // the whole array is harmless, as the rest is zeros.
    std::replace(std::begin(extensions), std::end(extensions), ';', ',');
    table.push_back(addPlugin({file, name, extensions}).writes(SavePluginPicture, PluginGetFormat));
}

}  // namespace

void tvkAddPluginRows(FormatRows& table)
{
    std::set<std::string> files;  // sorted, for the same order at every start
    // If the folder cannot be opened, the set stays empty and no rows are added. The folder is
    // closed again before the first plug-in is loaded.
    if (DIR* const folder = opendir(tvkPluginsGetPathname())) {
        const AtEnd release([&] { closedir(folder); });
        while (const dirent* const entry = readdir(folder))
            files.insert(entry->d_name);
    }
    for (const std::string& file : files) {
        if (!MyStricmp(tvkExtensionOf(file.c_str()), "spi"))
            LoadSusiePluginInfo(file, table);
        else if (!MyStricmp(tvkExtensionOf(file.c_str()), "usr"))
            addSavingPlugin(file, table);
    }
}
