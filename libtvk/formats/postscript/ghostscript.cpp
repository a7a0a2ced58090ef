#include "libtvk/formats/postscript/ghostscript.h"

#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats/postscript/gslibrary.h"
#include "libtvk/formats/tiff/data.h"

namespace {

const char* descriptionOf(const GhostscriptPage& page)
{
    static const char* const names[] = {"Postscript", "Encapsuled Postscript", "Portable Document Format"};
    return names[page.Document];
}

// Appends the user's extra arguments: the lines that begin with `kind` in gs.config, next to the plug-in
// folder.
void addSettings(const char* kind, std::vector<std::string>* arguments)
{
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
        while (const char* const word = strtok_r(rest, " \t\r\n", &rest))
            if (arguments->size() < most)
                arguments->push_back(word);
    }
}

// Grants read access to the paths in an argument such as "-I/fonts:/more" or
// "-sOutputICCProfile=/printer.icc".
void letReadPaths(const std::string& text, Program* program)
{
    for (size_t at = text.find('/'), end; at != text.npos; at = text.find('/', end)) {
        end = text.find(':', at);
        if (at == 0 || strchr("I=:@", text[at - 1]))
            program->letRead(text.substr(at, end - at));
    }
}

std::string twoDecimals(double value)
{
    const long hundredths = lround(value * 100);  // printf writes a comma in some languages
    const std::string decimals = std::to_string(100 + hundredths % 100);
    return std::to_string(hundredths / 100) + '.' + decimals.substr(1);
}

std::vector<std::string> drawingArguments(const GhostscriptPage& page, const _ld_fileio& context)
{
    const std::string dpi = twoDecimals(page.Dpi);
    std::vector<std::string> arguments = {
        "-dBATCH",
        "-dMaxBitmap=300000000",
        context.Params.Flags & tvkLoadCmyk ? "-sDEVICE=tiff32nc" : "-sDEVICE=ppmraw",
        "-q",
        "-dNOPAUSE",
        "-dSAFER",
        "-dTextAlphaBits=4",
        "-dGraphicsAlphaBits=4",
        "-r" + dpi + 'x' + dpi,
        "-sOutputFile=page%d",
    };
    if (page.Document == GhostscriptPage::Pdf) {
        // -dNoUserUnit, because the page's size is known only in its own units.
        const std::string number = std::to_string(page.Number);
        arguments.insert(arguments.end(), {"-dFirstPage=" + number, "-dLastPage=" + number, "-dNoUserUnit"});
    }
    if (page.Width > 0)
        arguments.push_back("-g" + std::to_string(page.Width) + 'x' + std::to_string(page.Height));
    if (context.Params.PostscriptUseCIE)
        arguments.push_back("-dUseCIEColor");
    addSettings(page.Document == GhostscriptPage::Pdf ? "PDF:" : "PS:", &arguments);
    arguments.insert(arguments.end(), {page.Source, "-c", "quit"});
    return arguments;
}

// Reports the page's size and layout without rendering it.
short describe(const GhostscriptPage& page, _ld_fileio* context)
{
    _ld_info info;
    LoadInfoInit(&info);
    info.Width = page.Width;
    info.Height = page.Height;
    info.BitsPerPlane = 24;
    info.Xdpi = info.Ydpi = int(page.Dpi);
    tvkSetText(info.Description, descriptionOf(page));
    return InitializeReadBlock(context, &info);
}

std::string nameOfPage(int number)
{
    return "page" + std::to_string(number);
}

struct Drawing {
    short outcome;     // of the program; tvkOk if we stopped it because the page was complete
    int number;        // of the file with the page
    bool hasNextPage;  // even if the document does not say so
};

// Ghostscript renders what it can of a damaged PDF file, often a white page, and reports success. To detect
// the damage it is first told to stop on errors; if it does, it runs again without that option.
// Before that, release 10.00 draws with its old interpreter, because the new one loses half-transparent
// areas. What the old one refuses, the new one may repair. Later releases have only a new one, without that
// fault.
Drawing drawPdf(const Program& program, const GhostscriptPage& page, const ExchangeFolder& folder,
                _ld_fileio* context)
{
    std::vector<std::string> arguments = drawingArguments(page, *context);
    arguments.insert(arguments.begin(), {"-dNEWPDF=false", "-dPDFSTOPONERROR"});
    const auto drawWithout = [&](int options) {
        return program.run({arguments.begin() + options, arguments.end()}, folder,
                           [context] { return tvkCheck(context) != 0; });
    };
    short outcome = drawWithout(0);
    if (outcome == tvkCorrupt)
        outcome = drawWithout(1);
    if (outcome == tvkCorrupt)
        drawWithout(2);
    return {outcome, 1, false};
}

// Ghostscript cannot select a page in documents that set up the device for each page, as its own output does.
// So it renders until the page after the wanted one appears; earlier pages are deleted as they appear.
Drawing drawPostscript(const Program& program, const GhostscriptPage& page, const ExchangeFolder& folder,
                       _ld_fileio* context)
{
    const auto pathOf = [&](int number) { return folder.file(nameOfPage(number).c_str()); };
    const auto hasNextPage = [&] { return !access(pathOf(page.Number + 1).c_str(), F_OK); };
    int unwanted = 1;
    const short outcome = program.run(drawingArguments(page, *context), folder, [&] {
        while (unwanted < page.Number && !unlink(pathOf(unwanted).c_str()))
            ++unwanted;
        return tvkCheck(context) || hasNextPage();
    });
    if (!hasNextPage())
        return {outcome, page.Number, false};
    // An EPS file is one page, whatever follows it.
    return {tvkOk, page.Number, page.Document == GhostscriptPage::Postscript};
}

// Run without further arguments, the host only loads its library. The result is cached.
bool GSCheck(const Program& host)
{
    static const bool loads = host.run({}, ExchangeFolder(), [] { return false; }) == tvkOk;
    return loads;
}

// Our host program gsrun, if it can load the interpreter library; otherwise Ghostscript's own program.
Program findInterpreter()
{
    Program host((std::string(tvkPluginsGetPathname()) + "gsrun").c_str());
    std::string library, files;
    const bool isOwnCopy = GSLocateDll(&library, &files);
    host.beginWith({library});
    if (library.rfind('/') > 0 && library[0] == '/')
        host.letRead(library.substr(0, library.rfind('/')));  // with the libraries that it needs
    host.letRead(files);
    if (!host.exists() || !GSCheck(host))
        return Program("gs");
    if (isOwnCopy)
        host.beginWith({library, "-I" + files});
    return host;
}

}  // namespace

Program tvkGhostscript()
{
    Program program = findInterpreter();
    std::vector<std::string> words;
    for (const char* const kind : {"PS:", "PDF:"})
        addSettings(kind, &words);
    for (const char* const variable : {"GS_LIB", "GS_FONTPATH"})
        if (const char* const folders = getenv(variable))
            words.push_back(folders);
    for (const std::string& word : words)
        letReadPaths(word, &program);
    return program;
}

int GSCheck()
{
    static const bool works = [] {
        const ExchangeFolder folder;
        return tvkGhostscript().run({"-help"}, folder, [] { return false; }) == tvkOk;
    }();
    return works;
}

int tvkPixelsOf(double points, double dpi)
{
    return std::max(int(points * dpi / 72 + 0.5), 1);
}

short tvkDrawPage(const Program& program, const GhostscriptPage& page, const ExchangeFolder& folder,
                  _ld_fileio* context)
{
    context->NumberOfImages = page.Pages;
    context->PictureFlags |= tvkPictureFiner;
    const bool isCmyk = context->Params.Flags & tvkLoadCmyk;
    if (!program.exists())
        return tvkNotRecognised;
    if (int64_t(page.Width) * page.Height > tvkMemoryLimit / (isCmyk ? 4 : 3))
        return tvkNoMemory;
    if (!context->Bitmap && page.Width > 0 && !isCmyk)
        return describe(page, context);

    const Drawing drawing =
        (page.Document == GhostscriptPage::Pdf ? drawPdf : drawPostscript)(program, page, folder, context);
    if (context->Stopped)
        return tvkStopped;
    const OwnedStream drawn = folder.open(nameOfPage(drawing.number).c_str());
    if (!drawn)  // what took all the time is not tried as another format
        return drawing.outcome == tvkCodecFailed ? tvkCodecFailed : tvkNotRecognised;
    // The metadata in Ghostscript's output describe Ghostscript, not the picture.
    context->Params.Flags &= ~(tvkLoadComments | tvkLoadTexts | tvkLoadMetadata);
    const int wanted = std::exchange(context->Params.ImageWanted, 0);
    const short result = isCmyk ? LoadTiffData(drawn.get(), context, descriptionOf(page))
                                : LoadPpmData(drawn.get(), context, descriptionOf(page), int(page.Dpi));
    context->Params.ImageWanted = wanted;
    context->NumberOfImages = std::max(page.Pages, drawing.hasNextPage ? page.Number + 1 : 1);
    if (drawing.outcome != tvkOk)
        context->PictureFlags |= tvkPictureIncomplete;
    return result;
}
