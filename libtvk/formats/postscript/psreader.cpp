// PostScript files. Encapsulated ones may have a preview, and then begin with a header that says where it is.
#include <algorithm>
#include <string_view>

#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/formats/postscript/comments.h"
#include "libtvk/formats/postscript/ghostscript.h"
#include "libtvk/formats/postscript/pdfwriter.h"
#include "libtvk/formats/postscript/pswriter.h"
#include "libtvk/formats/tiff/data.h"

namespace {

const uint32_t previewMark = 0xC5D0D3C6;

struct PreviewHeader {
    uint32_t mark, offset, length, metafileOffset, metafileLength, tiffOffset, tiffLength;
    uint16_t checksum;
};

PreviewHeader readPreviewHeader(_tvk_iostream_* stream)
{
    ByteReader in(stream, 30);
    PreviewHeader h;
    h.mark = in.be32();
    for (uint32_t* const field :
         {&h.offset, &h.length, &h.metafileOffset, &h.metafileLength, &h.tiffOffset, &h.tiffLength})
        *field = in.le32();
    h.checksum = in.le16();
    return h;
}

std::string_view textOf(const ByteReader& in, size_t size)
{
    return {reinterpret_cast<const char*>(in.data()), std::min(size, in.left())};
}

// The PostScript text itself; empty when this is not PostScript. Some programs begin it with Ctrl-D, which
// ends the previous print job.
std::string_view findPostscript(ByteReader& file, const PreviewHeader& h)
{
    const bool hasPreview = h.mark == previewMark;
    file.seek(hasPreview ? h.offset : 0);
    if (file.left() > 0 && *file.data() == 4)
        file.skip(1);
    const bool isPostscript = file.left() > 2 && !memcmp(file.data(), "%!", 2);
    if (!isPostscript || (hasPreview && h.offset == 0))
        return {};
    return textOf(file, hasPreview && h.length > 0 ? h.length : SIZE_MAX);
}

// The Photoshop image resources in the TIFF preview, if any.
std::string_view previewResources(ByteReader& file, const PreviewHeader& h)
{
    const int resourcesTag = 34377;
    if (h.mark != previewMark || h.tiffOffset >= file.size())
        return {};
    file.seek(h.tiffOffset);
    ByteReader tiff(file.data(), file.left());
    if (tiff.be32() != 0x49492A00)
        return {};
    tiff.seek(tiff.le32());
    for (int left = tiff.le16(); left > 0 && !tiff.cut(); --left) {
        const int tag = tiff.le16();
        tiff.skip(2);
        const uint32_t size = tiff.le32(), place = tiff.le32();
        if (tag != resourcesTag)
            continue;
        tiff.seek(place);
        return size <= tiff.left() ? textOf(tiff, size) : std::string_view();
    }
    return {};
}

void addMetadata(const PostscriptComments& comments, std::string_view resourcesOfPreview, _ld_fileio* context)
{
    const std::string_view found =
        resourcesOfPreview.empty() ? comments.PhotoshopResources : resourcesOfPreview;
    tvkAddImageResources(context, found.data(), found.size());
    // Keep the profile only if it matches the colour space that Ghostscript renders in.
    const char* const space = context->Params.Flags & tvkLoadCmyk ? "CMYK" : "RGB ";
    if (comments.Profile.size() > 128 && !comments.Profile.compare(16, 4, space))
        AddMetadata(context, tvkMetaIcc, comments.Profile.data(), int(comments.Profile.size()));
}

GhostscriptPage describePage(const PostscriptComments& comments, const TVK_LOAD_PARAMS& params)
{
    GhostscriptPage page;
    page.Document = comments.IsEncapsulated ? GhostscriptPage::Encapsulated : GhostscriptPage::Postscript;
    page.Pages = comments.Pages;
    page.Number = params.ImageWanted + 1;
    const PostscriptBox& precise = comments.PreciseBox;
    if (params.PostscriptDpi <= 0 && comments.PictureWidth > 0 && comments.PictureHeight > 0 &&
        precise.width() >= 1 && precise.height() >= 1) {
        page.Dpi = comments.PictureWidth * 72 / precise.width();
        page.Width = comments.PictureWidth;
        page.Height = comments.PictureHeight;
        return page;
    }
    const int letterWidth = 612, letterHeight = 792;
    int width = int(comments.Box.width()), height = int(comments.Box.height());
    width = width ? width : letterWidth;
    height = height ? height : letterHeight;
    if (params.PostscriptWidth >= 1 && params.PostscriptHeight >= 1) {
        width = params.PostscriptWidth;
        height = params.PostscriptHeight;
    }
    page.Dpi = params.PostscriptDpi > 0 ? params.PostscriptDpi : 72;
    page.Width = tvkPixelsOf(width, page.Dpi);
    page.Height = tvkPixelsOf(height, page.Dpi);
    return page;
}

// Writes a copy that is translated so that its bounding box begins at the page's corner. As a page device
// setting, the translation also holds for later pages, and for documents that set up their pages themselves.
bool writeMoved(const std::string& path, std::string_view text, const PostscriptComments& comments)
{
    const std::string move = "<< /Install { " + tvkNumberText(-comments.Box.left) + ' ' +
                             tvkNumberText(-comments.Box.bottom) + " translate } >> setpagedevice\n";
    OwnedStream copy = tvkCreateFile(path.c_str());
    if (!copy)
        return false;
    fwrite(move.data(), 1, move.size(), copy->File);
    fwrite(text.data(), 1, text.size(), copy->File);
    // Drawings need not call showpage, and some forget the word that says what they are.
    if (comments.IsEncapsulated || comments.HasBox)
        tvkStreamWriteString(copy.get(), "\ncurrentpagedevice /PageCount get 0 eq { showpage } if");
    tvkStreamWriteString(copy.get(), "\n");
    return tvkStreamClose(copy.release()) == tvkOk;
}

}  // namespace

int InitPs()
{
    return 1;
}

short LoadPs(_tvk_iostream_* stream, _ld_fileio* context)
{
    const PreviewHeader header = readPreviewHeader(stream);
    rewind(stream->File);
    ByteReader file(stream);
    const std::string_view text = findPostscript(file, header);
    if (text.empty())
        return tvkNotRecognised;
    const PostscriptComments comments = tvkReadPostscriptComments(text.data(), text.size());
    addMetadata(comments, previewResources(file, header), context);

    const ExchangeFolder folder;
    GhostscriptPage page = describePage(comments, context->Params);
    page.Source = folder.file("source");
    if (!writeMoved(page.Source, text, comments))
        return tvkCannotOpen;
    const short result = tvkDrawPage(tvkGhostscript(), page, folder, context);
    const bool hasPreview = header.mark == previewMark;  // for another reader
    return result == tvkCodecFailed && hasPreview ? short(tvkNotRecognised) : result;
}

short LoadEps(_tvk_iostream_* stream, _ld_fileio* context)
{
    char line[256];
    if (!fgets(line, sizeof line, stream->File) || !tvkIsEncapsulated(line))
        return tvkNotRecognised;
    rewind(stream->File);
    return LoadPs(stream, context);
}

short LoadEpsPreview(_tvk_iostream_* stream, _ld_fileio* context)
{
    const PreviewHeader h = readPreviewHeader(stream);
    if (h.mark != previewMark || h.offset == 0 || h.length == 0 || h.metafileOffset != 0 ||
        h.metafileLength != 0 || h.tiffOffset == 0 || h.checksum != 0xFFFF)
        return tvkNotRecognised;
    fseeko(stream->File, h.tiffOffset, SEEK_SET);
    const ByteReader preview(stream);
    context->PictureFlags |= tvkPictureHoldsMore;  // the preview is not the drawing itself
    const MemoryStream tiff(preview.data(), preview.size());
    return tiff ? LoadTiffData(tiff, context, nullptr) : short(tvkNoMemory);
}

// These formats stay in the table even without Ghostscript: their writers work, and users know the file
// types.
extern const FormatRows ghostscriptFormats = {
    formatRow("eps", "Encapsulated Postscript", "ps,eps").reads(LoadEps).onlyIf(InitPs),
    formatRow("ps", "Postscript", "ps,ps1,ps2,ps3,eps,prn")
        .reads(LoadPs)
        .writes(SavePs, PsGetFormat)
        .onlyIf(InitPs),
    formatRow("epi", "EPS Interchange Format", "epi,ept").reads(LoadPs).onlyIf(InitPs),
    formatRow("pdx", "Mayura Draw", "pdx").reads(LoadPs),
    formatRow("pdf", "Portable Document Format", "pdf")
        .reads(LoadPdf)
        .writes(SavePdf, PdfGetFormat)
        .holds(0, HoldsAlpha)
        .writesPages(&pdfPages)
        .onlyIf(InitPs),
    formatRow("ai", "Adobe Illustrator", "ai").reads(LoadPdf).onlyIf(InitPs),
    formatRow("epsp", "Encapsulated Postscript(Preview)", "eps").reads(LoadEpsPreview).byContent(),
};
