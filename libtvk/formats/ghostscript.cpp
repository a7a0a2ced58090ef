/*
 * Draws a page of a document by running gs and loading the picture file that it leaves in an
 * exchange folder. tvkDrawPage first rules out a missing program and a page too large for memory.
 * If the context has no bitmap and the size is known, it describes the page without running
 * anything, except for CMYK.
 */
#include "ghostscript.h"

#include <algorithm>
#include <cmath>

#include "../core/memory.h"
#include "tiffdata.h"

namespace {

const char programName[] = "gs";

// Words that the user adds to the arguments. The file lies beside the plug-in folder.
void addSettings(const char* kind, std::vector<std::string>* arguments)
{
    // The last folder of the path gives way to the file name: /opt/viewer/plugins/ becomes
    // /opt/viewer/gs.config.
    std::string path = tvkPluginsGetPathname();
    path.pop_back();
    path.replace(path.rfind('/') + 1, path.npos, "gs.config");
    tvkStreamName name;
    tvkStreamNameSet(&name, path.c_str());
    const OwnedStream file(tvkStreamOpen(&name, tvkStreamReadText));
    const size_t most = arguments->size() + 64;
    char line[256];
    while (file && fgets(line, sizeof line, file->File)) {
        if (strncmp(line, kind, strlen(kind)) != 0)
            continue;
        char* rest = line + strlen(kind);
        // rest is both the text to split and the place where strtok_r goes on. Words beyond the 64
        // allowed are read but dropped.
        while (const char* const word = strtok_r(rest, " \t\r\n", &rest))
            if (arguments->size() < most)
                arguments->push_back(word);
    }
}

std::string twoDecimals(double value)
{
    const long hundredths = lround(value * 100);  // printf writes a comma in some languages
    // Adding 100 keeps a leading zero: 72.05 gives 7205, then 105, of which "05" is used.
    const std::string decimals = std::to_string(100 + hundredths % 100);
    return std::to_string(hundredths / 100) + '.' + decimals.substr(1);
}

std::vector<std::string> drawingArguments(const GhostscriptPage& page, const _ld_fileio& context)
{
    const std::string number = std::to_string(page.Number), dpi = twoDecimals(page.Dpi);
    std::vector<std::string> arguments = {
        "-dBATCH",
        "-dFirstPage=" + number,
        "-dLastPage=" + number,
        "-dMaxBitmap=300000000",
        context.Params.Flags & tvkLoadCmyk ? "-sDEVICE=tiff32nc" : "-sDEVICE=ppmraw",
        "-q",
        "-dNOPAUSE",
        "-dSAFER",
        "-dTextAlphaBits=4",
        "-dGraphicsAlphaBits=4",
        "-r" + dpi + 'x' + dpi,
        "-sOutputFile=page",
    };
    if (page.Width > 0)
        arguments.push_back("-g" + std::to_string(page.Width) + 'x' + std::to_string(page.Height));
    if (context.Params.PostscriptUseCIE)
        arguments.push_back("-dUseCIEColor");
    // Ghostscript handles its arguments in order, so the user's options must come before the
    // document to affect it, and can override those above.
    addSettings(page.Settings, &arguments);
    arguments.insert(arguments.end(), {page.Source, "-c", "quit"});
    return arguments;
}

// What the page will look like, without drawing it.
short describe(const GhostscriptPage& page, _ld_fileio* context)
{
    _ld_info info;
    LoadInfoInit(&info);
    info.Width = page.Width;
    info.Height = page.Height;
    info.BitsPerPlane = 24;
    info.Xdpi = info.Ydpi = int(page.Dpi);
    tvkSetText(info.Description, page.Description);
    return InitializeReadBlock(context, &info);
}

}  // namespace

int GSCheck()
{
    // The program is tried once per process, and a failure is remembered as well.
    static const bool works = [] {
        const ExchangeFolder folder;
        return Program(programName).run({"-help"}, folder, [] { return false; }) == tvkOk;
    }();
    return works;
}

// The result is at least 1, because a width of 0 in GhostscriptPage stands for an unknown size.
int tvkPixelsOf(double points, double dpi)
{
    return std::max(int(points * dpi / 72 - 0.5), 1);
}

short tvkDrawPage(const GhostscriptPage& page, const ExchangeFolder& folder, _ld_fileio* context)
{
    const Program program(programName);
    const bool isCmyk = context->Params.Flags & tvkLoadCmyk;
    if (!program.exists())
        return tvkNotRecognised;
    // The product is taken in 64 bits, as two int sides could overflow. An unknown size of 0
    // passes.
    if (int64_t(page.Width) * page.Height > tvkMemoryLimit / (isCmyk ? 4 : 3))
        return tvkNoMemory;
    if (!context->Bitmap && page.Width > 0 && !isCmyk)
        return describe(page, context);

    const auto mustStop = [context] { return tvkCheck(context) != 0; };
    // Other failures are not looked at here: what counts is whether a page was written, so one
    // drawn despite an error is still loaded.
    if (program.run(drawingArguments(page, *context), folder, mustStop) == tvkStopped)
        return tvkStopped;
    const OwnedStream drawn = folder.open("page");
    if (!drawn)
        return tvkNotRecognised;
    // What Ghostscript says of itself does not belong to the picture.
    context->Params.Flags &= ~(tvkLoadComments | tvkLoadTexts | tvkLoadMetadata);
    return isCmyk ? LoadTiffData(drawn.get(), context, page.Description)
                  : LoadPpmData(drawn.get(), context, page.Description, int(page.Dpi));
}
