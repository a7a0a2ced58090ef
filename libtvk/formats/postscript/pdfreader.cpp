#include <unistd.h>

#include <algorithm>
#include <cmath>

#include "libtvk/formats/postscript/comments.h"
#include "libtvk/formats/postscript/ghostscript.h"

namespace {

// Time limit for listing the pages. Thousands of pages take a second, but some damaged files never finish,
// and callers that only ask for information cannot cancel.
const int outlineSeconds = 60;

struct PdfOutline {
    int pages = 1;
    double width = 0, height = 0;  // of the wanted page, in points; 0 when unknown
};

// Parses the page size from a media name such as "y792x612".
bool readMedia(const char* text, double* width, double* height)
{
    const char* const comment = strstr(text, "Media: ");
    const char* const high = comment ? strpbrk(comment, "y") : nullptr;
    const char* const wide = comment ? strpbrk(comment, "x") : nullptr;
    return high && wide && tvkReadReals(high + 1, {height}) && tvkReadReals(wide + 1, {width});
}

// Parses the output of pdf2dsc.ps: a comment for each page, then its size and orientation.
PdfOutline readOutline(_tvk_iostream_* stream, int wantedPage)
{
    PdfOutline outline;
    int page = 0;
    char line[1024];
    while (fgets(line, sizeof line, stream->File)) {
        const bool counts = page <= 1 || page == wantedPage;
        if (!strncmp(line, "%%Page:", 7))
            ++page;
        else if (!strncmp(line, "%%Pages:", 8))
            sscanf(line + 8, "%9d", &outline.pages);
        else if (counts && (!strncmp(line, "%%PageMedia:", 12) || !strncmp(line, "%%DocumentMedia:", 16)))
            readMedia(line, &outline.width, &outline.height);
        else if (page == wantedPage && !strncmp(line, "%%PageOrientation:", 18) &&
                 (strstr(line, "Landscape") || strstr(line, "Seascape")))
            std::swap(outline.width, outline.height);
    }
    return outline;
}

// The first XMP packet that the file holds as plain text.
void addXmp(_tvk_iostream_* stream, _ld_fileio* context)
{
    static const char begin[] = "<?xpacket begin=", end[] = "<?xpacket end=", close[] = "?>";
    rewind(stream->File);
    const ByteReader file(stream);
    const uint8_t* const last = file.data() + file.size();
    const auto find = [last](const uint8_t* from, const char* text) {
        return std::search(from, last, text, text + strlen(text));
    };
    const uint8_t* const packet = find(file.data(), begin);
    const uint8_t* const packetEnd = find(find(packet, end), close);
    if (packetEnd < last)
        AddMetadata(context, tvkMetaXmp, packet, int(std::min<ptrdiff_t>(packetEnd + 2 - packet, INT32_MAX)));
}

bool isPdf(_tvk_iostream_* stream)
{
    char head[5] = {};
    return fread(head, 1, sizeof head, stream->File) == sizeof head && !memcmp(head, "%PDF-", sizeof head);
}

// Such as "12 0 obj". Some programs append a web page, which may speak of "20 objects".
bool hasObject(std::string_view text)
{
    for (size_t at = 0; (at = text.find(" obj", at + 1)) != text.npos;)
        if (isdigit((unsigned char)text[at - 1]) && text.compare(at, 7, " object") != 0)
            return true;
    return false;
}

// Ghostscript repairs a document without its end, and tells nobody which pages and pictures are missing. Each
// part of a document ends with "startxref".
bool isCut(_tvk_iostream_* stream)
{
    const int64_t longestRest = 1 << 20;  // of what some programs append, such as zeros
    fseeko(stream->File, std::max<int64_t>(stream->Size - longestRest, 0), SEEK_SET);
    const ByteReader in(stream);
    const std::string_view rest(reinterpret_cast<const char*>(in.data()), in.size());
    const size_t end = rest.rfind("startxref");
    return end == rest.npos || hasObject(rest.substr(end));
}

bool isPostscript(_tvk_iostream_* stream)
{
    char head[10] = {};
    const bool is =
        fread(head, 1, sizeof head, stream->File) == sizeof head && !memcmp(head, "%!PS-Adobe", sizeof head);
    rewind(stream->File);
    return is;
}

}  // namespace

short LoadPdf(_tvk_iostream_* stream, _ld_fileio* context)
{
    if (isPostscript(stream))
        return LoadPs(stream, context);
    if (!*stream->Path || !isPdf(stream))
        return tvkNotRecognised;

    // Ghostscript may read only what is in the folder, so the document is linked there. The link's plain name
    // also keeps Ghostscript from misreading special characters in the document's name.
    const ExchangeFolder folder;
    const std::string source = folder.file("source");
    Program program = tvkGhostscript();
    if (symlink(program.letRead(stream).c_str(), source.c_str()))
        return tvkCannotOpen;
    const auto mustStop = [context] { return tvkCheck(context) != 0; };
    const short outcome = program.run({"-dNODISPLAY", "-dQUIET", "-dSAFER", "-q", "-sPDFname=" + source,
                                       "-sDSCname=" + folder.file("outline"), "pdf2dsc.ps", "-c", "quit"},
                                      folder, mustStop, outlineSeconds);
    const OwnedStream written = folder.open("outline");
    if (outcome == tvkStopped || !written)
        return outcome == tvkStopped ? tvkStopped : tvkNotRecognised;

    GhostscriptPage page;
    page.Source = source;
    page.Document = GhostscriptPage::Pdf;
    page.Number = context->Params.Flags & tvkLoadOnePicture ? 1 : context->Params.ImageWanted + 1;
    page.Dpi = context->Params.PostscriptDpi > 0 ? context->Params.PostscriptDpi : 72;
    const PdfOutline outline = readOutline(written.get(), page.Number);
    const double width = std::trunc(std::fabs(outline.width)), height = std::trunc(std::fabs(outline.height));
    const bool isSized = width > 0 && height > 0;
    page.Width = isSized ? tvkPixelsOf(width, page.Dpi) : 0;
    page.Height = isSized ? tvkPixelsOf(height, page.Dpi) : 0;
    if (context->Params.Flags & tvkLoadMetadata)
        addXmp(stream, context);
    if (context->Bitmap && isCut(stream))
        context->PictureFlags |= tvkPictureIncomplete;
    page.Pages = outline.pages;
    return tvkDrawPage(program, page, folder, context);
}
