// Writes PDF files with one picture per page. Each page has ten consecutively numbered objects.
#include "libtvk/formats/postscript/pdfwriter.h"

#include <unistd.h>

#include <algorithm>
#include <ctime>
#include <memory>
#include <string>

#include "libtvk/core/exceptions.h"
#include "libtvk/formats/jpeg/jpeg.h"
#include "libtvk/formats/postscript/pdfcoding.h"
#include "libtvk/formats/postscript/pswriter.h"

namespace {

// Pages start at object 4 and follow in steps of objectsPerPage, so the first three pages are
// objects 4, 14 and 24. putPage must write exactly that many objects, with or without a mask, or
// the numbers foretold by declaredPages are wrong.
enum FixedObject { InfoObject = 1, CatalogObject, PagesObject, FirstPageObject };
const int objectsPerPage = 10;

// State of one document from PdfCreate to PdfClose, which deletes it. Empty offsets mean that
// nothing is written yet; PdfAddPicture tests this to write the beginning once.
struct PdfFile {
    OwnedStream stream;
    std::string name;
    int declaredPages;
    std::vector<int64_t> offsets;  // of the objects, in the order of their numbers
    std::vector<int> pages;        // object numbers of the completed pages
};

void put(PdfFile* file, const std::string& text)
{
    fwrite(text.data(), 1, text.size(), file->stream->File);
}

std::string referenceTo(int object)
{
    return std::to_string(object) + " 0 R";
}

// Records where the object begins, for the xref table. An object written twice keeps only its last
// place, which is how putEnd replaces the page tree.
void beginObject(PdfFile* file, int number)
{
    file->offsets.resize(std::max(file->offsets.size(), size_t(number)));
    file->offsets[size_t(number) - 1] = ftello(file->stream->File);
    put(file, std::to_string(number) + " 0 obj\n");
}

void putObject(PdfFile* file, int number, const std::string& content)
{
    beginObject(file, number);
    put(file, content + "\nendobj\n");
}

void putDictionary(PdfFile* file, int number, const std::string& entries)
{
    putObject(file, number, "<<\n" + entries + ">>");
}

// Writes a stream object, whose data come from `write`, followed by an object with their length.
template <class Write>
short putStream(PdfFile* file, int number, const std::string& entries, const Write& write)
{
    FILE* const out = file->stream->File;
    beginObject(file, number);
    // The size is unknown until the data are written, so /Length refers to the next object. The
    // caller must leave number + 1 free for it.
    put(file, "<<\n" + entries + "/Length " + referenceTo(number + 1) + "\n>>\nstream\n");
    const int64_t begin = ftello(out);
    const short result = write();
    const int64_t size = ftello(out) - begin;
    put(file, "\nendstream\nendobj\n");
    putObject(file, number + 1, std::to_string(size));
    return result;
}

// ---- Texts ----

// UTF-8 as UTF-16 in hexadecimal digits.
std::string utf16Digits(const std::string& text)
{
    std::string digits;
    const auto add = [&digits](uint32_t unit) {
        char four[5];
        snprintf(four, sizeof four, "%04X", unit & 0xFFFF);
        digits += four;
    };
    for (size_t at = 0; at < text.size();) {
        const unsigned char first = (unsigned char)text[at++];
        // The first byte tells how many follow: 0xC3 has one, 0xE2 two, 0xF0 three. A stray
        // following byte, below 0xC0, counts as a letter of its own.
        const int more = first < 0xC0 ? 0 : first < 0xE0 ? 1 : first < 0xF0 ? 2 : 3;
        // Drops the length bits. For 0xC3 0xA9 the mask is 0x1F, which leaves 3, and 3 << 6 | 0x29
        // is 0xE9, written as 00E9.
        uint32_t letter = more ? first & (0x3F >> more) : first;
        for (int i = 0; i < more && at < text.size(); ++i)
            letter = letter << 6 | (text[at++] & 0x3F);
        // Letters above 0xFFFF take two units. For U+1F600, 0xF600 >> 10 is 0x3D, which gives
        // D83D, and the low ten bits, 0x200, give DE00.
        if (letter >= 0x10000) {
            add(0xD800 + ((letter - 0x10000) >> 10));
            letter = 0xDC00 + (letter & 0x3FF);
        }
        add(letter);
    }
    return digits;
}

// The result includes its delimiters. ASCII stays readable with brackets and backslashes escaped;
// other text becomes UTF-16 behind the byte order mark FEFF.
std::string textString(const std::string& text)
{
    if (std::any_of(text.begin(), text.end(), [](unsigned char c) { return c > 127; }))
        return "<FEFF" + utf16Digits(text) + '>';
    std::string escaped = "(";
    for (const char c : text) {
        if (c == '(' || c == ')' || c == '\\')
            escaped += '\\';
        escaped += c;
    }
    return escaped + ')';
}

// Local time, with the brackets of a PDF string already around it.
std::string dateString()
{
    const time_t now = time(nullptr);
    tm parts;
    char text[32];
    localtime_r(&now, &parts);
    strftime(text, sizeof text, "(D:%Y%m%d%H%M%S)", &parts);
    return text;
}

// ---- Parts of the document ----

void putPageTree(PdfFile* file, const std::vector<int>& pages)
{
    std::string kids;
    for (const int page : pages)
        kids += referenceTo(page) + ' ';
    putDictionary(file, PagesObject,
                  "/Type /Pages\n/Kids [ " + kids + "]\n/Count " + std::to_string(pages.size()) + '\n');
}

// Foretells the page numbers, so that a page tree can stand at the beginning. This works because a
// failed page leaves its numbers to the next one.
std::vector<int> declaredPages(const PdfFile& file)
{
    std::vector<int> pages;
    for (int i = 0; i < file.declaredPages; ++i)
        pages.push_back(FirstPageObject + i * objectsPerPage);
    return pages;
}

void putBeginning(PdfFile* file)
{
    const std::string date = dateString();
    put(file, "%PDF-1.4 \n");
    putDictionary(file, InfoObject,
                  "/Creator (Pexolt)\n/Title " + textString(file->name) + "\n/CreationDate " + date +
                      "\n/ModDate " + date + "\n/Producer (Pexolt, www.pexolt.com)\n");
    putDictionary(file, CatalogObject, "/Type /Catalog\n/Pages " + referenceTo(PagesObject) + '\n');
    putPageTree(file, declaredPages(*file));
}

// Replaces a filter that does not suit the pixels: Group 4 needs one-bit pictures, and DCT takes
// only grey or true colour. Values outside the range become ASCII85.
PdfFilter filterFor(const _sv_fileio& context)
{
    const int wanted = context.Params.Compression;
    if (wanted == PdfGroup4 && context.Type != tvkTypeBit)
        return PdfFlate;
    if (wanted == PdfDct && context.Type != tvkTypeGrey && context.Type != tvkTrueColourTypes)
        return PdfAscii85;
    return wanted >= PdfAscii85 && wanted <= PdfDct ? PdfFilter(wanted) : PdfAscii85;
}

std::string filterEntries(PdfFilter filter, const _sv_fileio& context)
{
    // Indexed by PdfFilter, so the order must be that of the enumeration.
    static const char* const names[] = {"ASCII85Decode", "CCITTFaxDecode", "RunLengthDecode",
                                        "LZWDecode",     "FlateDecode",    "DCTDecode"};
    std::string entries = std::string("/Filter [ /") + names[filter] + " ]\n";
    // A K of -1 selects Group 4. The coded data do not state the picture's width, so the decoder
    // must get it here.
    if (filter == PdfGroup4)
        entries += "/DecodeParms [ << /K -1 /Columns " + std::to_string(context.Width) + " /Rows " +
                   std::to_string(context.Height) + " >> ]\n";
    return entries;
}

// Plan of a page's ten numbers: page, contents and their length, procedures, a filler, picture and
// its length, colour space, palette and its length. With a mask, the mask and its length come
// before the picture, and the palette is left out. On page 4 the picture is object 9, or 11 behind
// a mask at 9.
struct Page {
    int number;  // of its first object
    std::string name;
    PdfFilter filter;
    bool hasMask;

    int mask() const { return number + 5; }
    int picture() const { return number + (hasMask ? 7 : 5); }
    int colourSpace() const { return picture() + 2; }
    int palette() const { return number + 8; }
};

// Writes the page object, the content stream that places the picture, and the procedure set.
void putPageObjects(PdfFile* file, const Page& page, const _sv_fileio& context)
{
    const int contents = page.number + 1, procedures = page.number + 3;
    // 600 pixels at 300 dpi give 144 points. A resolution below 1 counts as 72 dpi, which also
    // avoids a division by zero.
    const double width = context.Width * 72.0 / (context.Xdpi < 1 ? 72 : context.Xdpi);
    const double height = context.Height * 72.0 / (context.Ydpi < 1 ? 72 : context.Ydpi);
    // The boxes are whole points and at least 1, so a tiny picture still has a page; the matrix
    // below keeps the exact size.
    const std::string box = " [0 0 " + std::to_string(std::max(int(width + 0.5), 1)) + ' ' +
                            std::to_string(std::max(int(height + 0.5), 1)) + "]\n";
    putDictionary(file, page.number,
                  "/Type /Page\n/Parent " + referenceTo(PagesObject) + "\n/Resources <<\n/XObject << /" +
                      page.name + ' ' + referenceTo(page.picture()) + " >>\n/ProcSet " +
                      referenceTo(procedures) + " >>\n/MediaBox" + box + "/CropBox" + box + "/Contents " +
                      referenceTo(contents) + '\n');
    putStream(file, contents, "", [&] {
        // An image fills the unit square, so the matrix scales it to its size in points.
        put(file, "q\n" + tvkNumberText(width) + " 0 0 " + tvkNumberText(height) + " 0 0 cm\n/" + page.name +
                      " Do\nQ\n");
        return tvkOk;
    });
    const char kind = context.Type == tvkTrueColourTypes ? 'C' : page.filter == PdfGroup4 ? 'B' : 'I';
    putObject(file, procedures, std::string("[ /PDF /Text /Image") + kind + " ]");
    // A filler for the fifth number, so that the mask or picture starts at number + 5.
    putDictionary(file, procedures + 1, "");
}

std::string pictureEntries(const _sv_fileio& context, const std::string& name, PdfFilter filter,
                           const std::string& colourSpace)
{
    return "/Type /XObject\n/Subtype /Image\n/Name /" + name + '\n' + filterEntries(filter, context) +
           "/Width " + std::to_string(context.Width) + "\n/Height " + std::to_string(context.Height) +
           "\n/ColorSpace " + colourSpace + "\n/BitsPerComponent " + (filter == PdfGroup4 ? "1" : "8") + '\n';
}

// Describes the rows wanted from InitializeWriteBlock; the depth must agree with /BitsPerComponent
// in pictureEntries. A one-bit picture under a filter other than Group 4 takes a byte per pixel
// and so asks for a palette.
void describePixels(const _sv_fileio& context, PdfFilter filter, _sv_info* info)
{
    SaveInfoInit(info);
    const bool isBit = filter == PdfGroup4;
    info->BitsPerPlane = isBit ? 1 : context.Type == tvkTrueColourTypes ? 24 : 8;
    info->BytesPerPlane = tvkPaddedBytes(context.Width, info->BitsPerPlane, isBit ? 2 : 1);
    if (context.Type == tvkTypePalette || (context.Type == tvkTypeBit && !isBit)) {
        info->PaletteKind = PaletteRgb | Palette256;
        info->PaletteBits = 8;
    }
}

// Sets the palette only if the pixels pass through InitializeWriteBlock. After DCT it keeps the
// caller's null.
short putPicture(PdfFile* file, const Page& page, _sv_fileio* context, const unsigned char** palette)
{
    std::string entries = pictureEntries(*context, page.name, page.filter, referenceTo(page.colourSpace()));
    if (page.hasMask)
        entries += "/SMask " + referenceTo(page.mask()) + '\n';
    return putStream(file, page.picture(), entries, [&]() -> short {
        if (page.filter == PdfDct)
            return SaveJpegData(file->stream.get(), context);
        _sv_info info;
        describePixels(*context, page.filter, &info);
        if (const short refusal = InitializeWriteBlock(context, &info))
            return refusal;
        *palette = info.Palette;
        return tvkWritePdfPixels(file->stream.get(), context, info, page.filter);
    });
}

void putPalette(PdfFile* file, int number, const unsigned char* palette, PdfFilter filter)
{
    const int size = 3 * 256;
    // Two fillers take the palette's numbers, so that the next page still starts ten later.
    if (!palette) {
        putDictionary(file, number, "");
        putObject(file, number + 1, "0");
        return;
    }
    const bool isText = filter == PdfAscii85;
    putStream(file, number, isText ? "/Filter [ /ASCII85Decode ]\n" : "", [&] {
        ByteWriter out;
        if (isText)
            tvkPutAscii85(out, palette, size);
        else
            out.put(palette, size);
        out.writeTo(file->stream.get());
        return tvkOk;
    });
}

// In the indexed space, 255 is the highest index. The palette is written only after this reference
// to it, which the xref table permits.
std::string colourSpaceOf(const _sv_fileio& context, const Page& page)
{
    if (context.Type == tvkTrueColourTypes)
        return "/DeviceRGB";
    return context.Type == tvkTypePalette ? "[ /Indexed /DeviceRGB 255 " + referenceTo(page.palette()) + " ]"
                                          : "/DeviceGray";
}

// Writes the objects in the order of their numbers. A failure returns at once and leaves the page
// half written, for PdfAddPicture to undo.
short putPage(PdfFile* file, const Page& page, _sv_fileio* context)
{
    putPageObjects(file, page, *context);
    if (page.hasMask) {
        const std::string entries = pictureEntries(*context, page.name + "Mask", PdfFlate, "/DeviceGray");
        const auto write = [&] { return tvkWritePdfMask(file->stream.get(), context); };
        if (const short failure = putStream(file, page.mask(), entries, write))
            return failure;
    }
    const unsigned char* palette = nullptr;
    if (const short failure = putPicture(file, page, context, &palette))
        return failure;
    putObject(file, page.colourSpace(), colourSpaceOf(*context, page));
    // With a mask, these two numbers already belong to the picture's length and the colour space.
    if (!page.hasMask)
        putPalette(file, page.palette(), palette, page.filter);
    return tvkOk;
}

void putEnd(PdfFile* file)
{
    const bool isEmpty = file->offsets.empty();
    // The first page tree lists the declared pages. If another number was completed, a new tree
    // under the same object number takes its place. This must happen before tablePlace is taken,
    // since the table has to follow it.
    if (!isEmpty && file->pages.size() != size_t(file->declaredPages))
        putPageTree(file, file->pages);
    const int64_t tablePlace = isEmpty ? 0 : ftello(file->stream->File);
    const std::string count = std::to_string(file->offsets.size() + 1);
    if (!isEmpty) {
        put(file, "xref\n0 " + count + "\n0000000000 65535 f \n");
        // Readers find entries by position, so each must have exactly 20 bytes, including the
        // space before the line break.
        for (const int64_t offset : file->offsets)
            tvkStreamPrintFormat(file->stream.get(), "%010lld 00000 n \n", (long long)offset);
    }
    put(file, "trailer\n<<\n/Size " + count + "\n/Info " + referenceTo(isEmpty ? 0 : int(InfoObject)) +
                  "\n/Root " + referenceTo(isEmpty ? 0 : int(CatalogObject)) + "\n>>\nstartxref\n" +
                  std::to_string(tablePlace) + "\n%%EOF\n");
}

// ---- The page writer ----

short PdfCreate(const char* path, int pages, const TVK_SAVE_PARAMS*, void** handle)
{
    // Only creates the file; its beginning waits for the first picture. The handle is set only on
    // success, and PdfClose must free it.
    OwnedStream stream = tvkCreateFile(path);
    if (!stream)
        return tvkCannotCreate;
    const char* const slash = strrchr(path, '/');
    *handle = new PdfFile{std::move(stream), slash ? slash + 1 : path, pages, {}, {}};
    return tvkOk;
}

// Appends a page, or takes back what it wrote of it. A failed page leaves its object numbers and
// picture name to the next one.
short PdfAddPicture(void* handle, _sv_fileio* context)
{
    PdfFile* const file = static_cast<PdfFile*>(handle);
    FILE* const out = file->stream->File;
    // Must come before the place and the object count are noted, so that undoing the first page
    // keeps the beginning.
    if (file->offsets.empty())
        putBeginning(file);
    if (context->SourceType == tvkTypeCmyk)
        context->SourceType = tvkTypeRgb;  // the pipeline converts CMYK to RGB
    const size_t objects = file->offsets.size();
    const int64_t place = ftello(out);
    const Page page = {int(objects) + 1, "Im" + std::to_string(file->pages.size()), filterFor(*context),
                       context->BitsPerPixel == 32};
    const short result = tvkCatch([&] { return putPage(file, page, context); });
    if (result == tvkOk) {
        file->pages.push_back(page.number);
        return tvkOk;
    }
    // Drop the failed page, so that the file remains valid with the other pages.
    file->offsets.resize(objects);
    // Buffered bytes must go out before the cut, or a later flush would write them after it.
    // Truncating does not move the file position, hence the seek.
    fflush(out);
    return ftruncate(fileno(out), place) || fseeko(out, place, SEEK_SET) ? short(tvkWriteError) : result;
}

short PdfClose(void* handle)
{
    const int64_t lastPlace = 9999999999;  // the largest offset that the xref table can hold
    const std::unique_ptr<PdfFile> file(static_cast<PdfFile*>(handle));
    putEnd(file.get());
    // The end of the file lies behind each recorded offset. A larger offset would need eleven
    // digits and break the fixed length of the entries.
    const bool isTooLong = ftello(file->stream->File) > lastPlace;
    // Releasing the stream hands it to tvkStreamClose, whose result can be returned, unlike that
    // of a destructor.
    const short closed = tvkStreamClose(file->stream.release());
    return isTooLong ? short(tvkWriteError) : closed;
}

}  // namespace

// Takes four-byte pixels too, as 32-bit pictures get a soft mask.
void PdfGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes, tvkTypeGrey, tvkTypePalette, tvkTypeBit});
}

short SavePdf(const char* path, _sv_fileio* context)
{
    return tvkSaveOnePage(pdfPages, path, context);
}

// The header's extern declaration gives this constant external linkage; without it, a const at
// this level would be local to this file.
const tvkPageWriter pdfPages = {PdfCreate, PdfAddPicture, PdfClose};
