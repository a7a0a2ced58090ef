// Drawings rasterised by an import library in the plug-in folder: either one library for all formats, or one
// per format. Without either, HPGL plots are drawn by hp2xx.
#include <unistd.h>

#include <algorithm>
#include <cctype>

#include "libtvk/api/library.h"
#include "libtvk/formats-outside/hosts/handle.h"
#include "libtvk/formats-outside/shared/host.h"
#include "libtvk/formats-outside/shared/onwhite.h"
#include "libtvk/formats/bmp/dib.h"
#include "plugins/interfaces/importers.h"

namespace {

struct CadFormat {
    const char *text, *library, *entryPoint;
};
const CadFormat dxf = {"AutoCAD DXF", "CS_DXF", "ReadDXF"}, dwg = {"AutoCAD DWG", "CS_DWG", "ReadDWG"},
                hpgl = {"HPGL", "CS_HPGL", "ReadHPGL"}, cgm = {"CGM", "CS_CGM", "ReadCGM"},
                svg = {"SVG", "CS_SVG", "ReadSVG"};
const char *const combinedLibrary = "CADImage", *const plotProgram = "hp2xx";

struct CombinedFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(DrawCADtoDIB)
    TVK_FUNCTION(SetBMSize)
    TVK_FUNCTION(ReadCAD)
};

short DibToPicture(const OwnedHandle& drawing, _ld_fileio* context, const char* text)
{
    if (!drawing.handle)
        return tvkNotRecognised;
    ByteReader in = drawing.bytes();
    Dib bitmap;
    _ld_info info = tvkInfoNamed(text);
    return bitmap.read(in) ? bitmap.load(context, &info) : short(tvkCorrupt);
}

short LoadWithCadImage(const CadFormat& format, _tvk_iostream_* stream, _ld_fileio* context)
{
    const int thumbnailSize = 184, ownSize = -1;
    const Plugin<CombinedFunctions> library(combinedLibrary);
    if (!library)
        return tvkNotRecognised;
    library.SetBMSize(context->Params.Flags & tvkLoadReduced ? thumbnailSize : ownSize);
    char message[cadMessageSize] = {};
    return DibToPicture(library.ReadCAD(stream->Path, message), context, format.text);
}

short LoadWithCadLibrary(const CadFormat& format, _tvk_iostream_* stream, _ld_fileio* context)
{
    const PluginFile library(format.library);
    const auto read = library.lookUp<decltype(ReadDXF)>(format.entryPoint);
    if (!read)
        return tvkNotRecognised;
    const TVK_LOAD_PARAMS& params = context->Params;
    if (const auto setSize = TVK_OPTIONAL(library, SetBMSize); setSize && params.Flags & tvkLoadReduced)
        setSize(2 * std::max(params.WantedWidth, params.WantedHeight));
    int value = 0;
    return DibToPicture(read(stream->Path, &value), context, format.text);
}

void skipLine(ByteReader& in)
{
    while (!in.cut() && in.u8() != '\n') {
    }
}

// Skips what follows an escape character: a plotter command such as ".I81;;17:", or a printer command such as
// "%-1B" or "E".
void skipEscapeSequence(ByteReader& in)
{
    const int kind = in.u8();
    if (kind == '.') {
        in.skip(1);
        while (in.left() && (isdigit(*in.data()) || *in.data() == ';' || *in.data() == ':'))
            in.skip(1);
    } else if (kind < '0') {
        for (int c = 0; !in.cut() && (c < '@' || c > 'Z');)
            c = in.u8();
    }
}

// hp2xx accepts any file as a plot, and some of the format's extensions are used for all kinds of print jobs.
bool beginsWithInstruction(ByteReader& in)
{
    const int escape = 27;
    while (!in.cut()) {
        if (in.accept("@PJL")) {
            skipLine(in);
        } else if (const int c = in.u8(); c == escape) {
            skipEscapeSequence(in);
        } else if (c > ' ' && c != ';') {
            const char name[] = {' ', char(toupper(c)), char(toupper(in.u8())), ' ', 0};
            return strstr(
                " BP CO CR CS DF DI DT IN IP IR IW LT NP PA PC PD PE PG PR PS PU PW QL RO SC SI SP SR TR VS "
                "WU ",
                name);
        }
    }
    return false;
}

bool isBlank(const TVK_BITMAP& picture)
{
    for (int y = 0; y < picture.Height; ++y)
        if (std::any_of(tvkRow(&picture, y), tvkRow(&picture, y) + 3 * picture.Width,
                        [](uint8_t level) { return level != 255; }))
            return false;
    return true;
}

// Removes the PJL (printer job language) lines. hp2xx hangs or draws nothing unless the last of them names
// the plot's language.
std::string withoutJobControl(ByteReader& in)
{
    std::string plot;
    while (in.left() > 0) {
        if (!in.accept("\033%-12345X"))
            plot += char(in.u8());
        else
            while (in.accept("@PJL"))
                skipLine(in);
    }
    return plot;
}

short loadPlot(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int dpi = 150;
    ByteReader head(stream, 4096);
    if (!beginsWithInstruction(head))
        return tvkNotRecognised;
    rewind(stream->File);
    ByteReader file(stream);
    const std::string plot = withoutJobControl(file);
    const ExchangeFolder folder;
    // Preloaded through a symbolic link, since LD_PRELOAD would split a path that contains blanks.
    const std::string preload = std::string(tvkPluginsGetPathname()) + "localtmp.so";
    if (!folder.write("plot", plot.data(), plot.size()) ||
        symlink(preload.c_str(), folder.file("localtmp.so").c_str()))
        return tvkCannotOpen;
    Program program(plotProgram);
    program.setVariable("LD_PRELOAD", "./localtmp.so");
    const short outcome = tvkRunFor(context, program,
                                    {"-q", "-m", "png", "-d", std::to_string(dpi), "-c", "1234567", "-f",
                                     folder.file("page"), folder.file("plot")},
                                    folder);
    if (outcome != tvkOk)
        return outcome == tvkStopped ? tvkStopped : tvkNotRecognised;
    _ld_info info = tvkInfoNamed(hpgl.text);
    info.Xdpi = info.Ydpi = dpi;
    info.Flags = FlagNoReduce;  // thin lines would fade into a blank page
    const short result = tvkLoadOnWhite(
        context, &info, [&](_ld_fileio* inner) { return tvkLoadPngIn(folder, "page", inner, hpgl.text); });
    return result == tvkOk && isBlank(*context->Bitmap) ? tvkDecline(context, "HPGL: Nothing is drawn !")
                                                        : result;
}

template <const CadFormat& format>
int InitCad()
{
    return tvkHasPlugin(combinedLibrary) || tvkHasPlugin(format.library) ||
           (&format == &hpgl && tvkHasPlugin("localtmp") && Program(plotProgram).exists());
}

short loadDrawing(const CadFormat& format, _tvk_iostream_* stream, _ld_fileio* context)
{
    if (tvkHasPlugin(combinedLibrary))
        return LoadWithCadImage(format, stream, context);
    if (&format == &hpgl && !tvkHasPlugin(format.library))
        return loadPlot(stream, context);
    return LoadWithCadLibrary(format, stream, context);
}

// The flags are always set, since there is no way to tell whether a drawing was rendered completely.
template <const CadFormat& format>
_tvk_format cadRow(const char* name, const char* description, const char* extensions)
{
    return formatRow(name, description, extensions)
        .reads(
            [](_tvk_iostream_* stream, _ld_fileio* context) { return loadDrawing(format, stream, context); })
        .needsFile()
        .marks(tvkPictureFiner | tvkPictureHoldsMore)
        .onlyIf(InitCad<format>);
}

}  // namespace

extern const FormatRows cadFormats = {
    cadRow<dxf>("dxf", "AutoCAD DXF", "dxf"),
    cadRow<dwg>("dwg", "AutoCAD DWG", "dwg,dwt"),
    cadRow<hpgl>("hpgl", "HPGL-2", "hp,hpg,plo,hg,hgl,plt,hp1,hp2,hpgl,hpgl2,gl2,prn,prt,spl"),
    cadRow<cgm>("cgm", "CGM", "cgm"),
    cadRow<svg>("svg", "SVG", "svg"),
};
