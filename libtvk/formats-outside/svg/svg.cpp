// SVG documents, rendered by rsvg-convert. It can read only the document and the pictures that this shows,
// and of these only what lies in the document's folder or below.
#include <sys/stat.h>

#include <climits>
#include <cstdlib>

#include "libtvk/api/formats.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats-outside/shared/gunzip.h"
#include "libtvk/formats-outside/shared/host.h"
#include "libtvk/formats-outside/svg/outline.h"

namespace {

const char *const programName = "rsvg-convert", *const description = "SVG";
const int secondsForList = 20;          // for a thumbnail, or for the size alone
const int64_t memoryForText = 1 << 30;  // a million elements
const int layers = 3;                   // groups and filters are drawn on layers of their own
const int dpi = 96;

short readOutline(_tvk_iostream_* stream, SvgOutline* outline)
{
    const int64_t longestText = tvkMemoryLimit / 16;  // a longer one would take gigabytes to draw
    ByteReader file(stream);
    ByteWriter unpacked;
    const bool isPacked = file.accept("\x1F\x8B");
    file.seek(0);
    if (const short failure = isPacked ? tvkGunzip(file, longestText, &unpacked) : short(tvkOk))
        return failure;
    const std::string_view text(reinterpret_cast<const char*>(isPacked ? unpacked.data() : file.data()),
                                isPacked ? unpacked.size() : file.size());
    if (int64_t(text.size()) > longestText)
        return tvkNoMemory;
    *outline = tvkOutlineSvg(text);
    return tvkOk;
}

// Without links, "." and "..". Empty if there is no such file.
std::string realPath(const std::string& path)
{
    char real[PATH_MAX];
    return realpath(path.c_str(), real) ? real : "";
}

// By its content: a drawing can also show a file as text.
bool isPicture(const std::string& path)
{
    struct stat facts;
    if (stat(path.c_str(), &facts) || !S_ISREG(facts.st_mode))
        return false;
    for (const char* const format : {"png", "jpeg", "gif", "webp", "bmp", "tiff"}) {
        TVK_FILEINFO info;
        const bool isRead = tvkFileInformation(path.c_str(), tvkFormatGetIndex(format), 0, &info) == tvkOk;
        tvkFileInformationFree(&info);
        if (isRead)
            return true;
    }
    tvkStreamName name;
    tvkStreamNameSet(&name, path.c_str());
    const OwnedStream stream(tvkStreamOpen(&name, tvkStreamRead));
    SvgOutline outline;
    return stream && readOutline(stream.get(), &outline) == tvkOk && outline.isSvg;
}

// False if some of the pictures are not to be had.
bool letReadPictures(const SvgOutline& outline, const std::string& source, Program* program)
{
    const std::string folder = source.substr(0, source.rfind('/') + 1), place = realPath(folder) + '/';
    bool all = outline.pictures.size() < SvgOutline::mostPictures;
    for (const std::string& link : outline.pictures) {
        const std::string path = realPath(link[0] == '/' ? link : folder + link);
        if (path.compare(0, place.size(), place) == 0 && isPicture(path))
            program->letRead(path);
        else
            all = false;
    }
    return all;
}

// What the loaded picture has, without drawing it.
short describe(const SvgOutline& outline, _ld_fileio* context)
{
    _ld_info info = tvkInfoNamed(description);
    info.Width = outline.width;
    info.Height = outline.height;
    info.BitsPerPlane = 32;
    return InitializeReadBlock(context, &info);
}

short LoadSvg(_tvk_iostream_* stream, _ld_fileio* context)
{
    SvgOutline outline;
    if (const short failure = readOutline(stream, &outline))
        return failure;
    context->PictureFlags |= tvkPictureFiner;
    const int64_t pixelBytes = int64_t(outline.width) * outline.height * 4;
    if (pixelBytes > tvkMemoryLimit)
        return tvkNoMemory;
    if (!context->Bitmap && outline.width > 0)
        return describe(outline, context);

    Program program(programName);
    program.limitMemory(memoryForText + layers * pixelBytes);
    program.setVariable("GIO_USE_VFS", "local");  // or it would start the desktop's file services
    const std::string source = program.letRead(stream);
    if (!letReadPictures(outline, source, &program) || outline.showsMore)
        context->PictureFlags |= tvkPictureHoldsMore;
    const ExchangeFolder folder;
    const std::string resolution = std::to_string(dpi);
    const short outcome = tvkRunFor(
        context, program, {"-d", resolution, "-p", resolution, "-o", folder.file("picture"), source}, folder,
        context->Bitmap && !context->Params.Thumbnail ? tvkLongestSeconds : secondsForList);
    if (outcome == tvkCorrupt && !outline.isSvg)
        return tvkNotRecognised;
    if (outcome != tvkOk)
        return outcome;
    const short result = tvkLoadPngIn(folder, "picture", context, description);
    context->Info->Compression = CompressionNone;
    return result;
}

int InitSvg()
{
    return Program(programName).exists();
}

}  // namespace

extern const FormatRows svgFormats = {
    formatRow("svg", "SVG", "svg,svgz").reads(LoadSvg).needsFile().onlyIf(InitSvg),
};
