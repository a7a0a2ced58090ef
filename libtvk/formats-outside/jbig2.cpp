// JBIG2 through jbig2dec. The program writes all pages into one file and fills in what a truncated file
// lacks, so the segments are parsed here first.
#include <algorithm>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats-outside/shared/host.h"

namespace {

const uint32_t unknown = 0xFFFFFFFF;  // as a length or a height
enum SegmentType { PageInformation = 48, EndOfPage = 49, EndOfFile = 51 };

struct Segment {
    int type;
    uint32_t length;
};

struct Page {
    uint32_t width, height, xPerMetre, yPerMetre;
};

// `endedPages` counts the end marks, which are compared with the pages begun to notice a file that
// breaks off.
struct Document {
    std::vector<Page> pages;
    size_t endedPages = 0;
    bool isCut = false;
};

// Leaves the reader behind the header, whose length depends on the segment number and on how many
// other segments it refers to.
Segment readSegmentHeader(ByteReader& in)
{
    const int longPageNumber = 0x40, longCount = 7;
    const uint32_t number = in.be32();
    const int flags = in.u8(), first = in.u8();
    size_t references = size_t(first >> 5);
    // Normally the count is in the upper three bits. The value 7 announces a count of 29 bits,
    // followed by one flag per reference and one more, in whole bytes: 20 references need (20 + 8)
    // / 8 = 3 bytes.
    if (references == longCount) {
        references = size_t(first & 31) << 8 | in.u8();
        references = references << 16 | in.be16();
        in.skip((references + 8) / 8);
    }
    // References are as wide as the segment's own number requires. Segment 300 with 3 references
    // skips 6 bytes.
    in.skip(references * (number <= 256 ? 1 : number <= 65536 ? 2 : 4));
    in.skip(flags & longPageNumber ? 4 : 1);
    return {flags & 63, in.be32()};
}

// A region of unknown length ends with a marker and its row count.
void skipOpenRegion(ByteReader& in)
{
    // The 17 bytes describe the region's size and position. The lowest bit of the next byte tells
    // the coding, and with it which of the two end markers to look for.
    in.skip(17);
    const bool isFaxCoded = in.u8() & 1;
    while (!in.cut() && !(isFaxCoded ? in.accept("\0\0") : in.accept("\xFF\xAC")))
        in.skip(1);
    in.skip(4);
}

void readSegmentData(ByteReader& in, const Segment& segment, Document* document)
{
    if (segment.length == unknown)
        return skipOpenRegion(in);
    // Data that is cut short adds neither a page nor an end mark, and readDocument sees from the
    // reader that the file is incomplete.
    const uint8_t* const bytes = in.take(segment.length);
    if (!bytes)
        return;
    ByteReader data(bytes, segment.length);
    // The braces guarantee that the four reads happen from left to right, in the order of the
    // fields.
    if (segment.type == PageInformation)
        document->pages.push_back({data.be32(), data.be32(), data.be32(), data.be32()});
    document->endedPages += segment.type == EndOfPage;
}

Document readDocument(ByteReader& in)
{
    const int isSequential = 1, lacksCount = 2;
    const int flags = in.at(8).u8();
    // Without a stated count, 0 is used, which leaves only the pages found to be compared with
    // their end marks.
    const uint32_t announced = flags & lacksCount ? 0 : in.be32();
    Document document;
    std::vector<Segment> waiting;  // in random-access files all headers come first
    while (in.left() > 0) {
        const Segment segment = readSegmentHeader(in);
        if (in.cut() || segment.type == EndOfFile)
            break;
        if (flags & isSequential)
            readSegmentData(in, segment, &document);
        else
            waiting.push_back(segment);
    }
    for (const Segment& segment : waiting)
        readSegmentData(in, segment, &document);
    // With 3 pages announced and 2 ended, the document counts as cut, as it does when a page has
    // begun without an end mark.
    document.isCut = in.cut() || document.endedPages < std::max<size_t>(announced, document.pages.size());
    return document;
}

// Seeks to the rows of page `number` in a file of concatenated PBM pictures.
bool findPage(_tvk_iostream_* pages, int number, _ld_info* info)
{
    for (;; --number) {
        // Nine digits at most always fit an int. The getc takes the single white space between the
        // height and the rows, so that the stream stands at the first row.
        if (fscanf(pages->File, "P4 %9d %9d", &info->Width, &info->Height) != 2 || getc(pages->File) == EOF ||
            info->Width < 0 || info->Height < 0)
            return false;
        if (number == 0)
            return true;
        // Rows are padded to whole bytes: a page of 10 by 5 pixels is passed over with 2 * 5 = 10
        // bytes.
        tvkStreamSeekFromCurrent(pages, int64_t(tvkPaddedBytes(info->Width, 1, 1)) * info->Height);
    }
}

int InitJb2()
{
    return Program("jbig2dec").exists();
}

short LoadJb2(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader file(stream);
    const Document document = readDocument(file);
    if (document.pages.empty())
        return tvkNotRecognised;
    context->NumberOfImages = int(document.pages.size());
    int& wanted = context->Params.ImageWanted;
    if (size_t(wanted) >= document.pages.size())
        wanted = 0;
    // The program decodes every page, not just the wanted one, so each has to fit. A pixel takes
    // one bit, hence the division by 8.
    for (const Page& page : document.pages)
        if (page.height != unknown && uint64_t(page.width) * page.height / 8 > uint64_t(tvkMemoryLimit))
            return tvkNoMemory;

    const Page& page = document.pages[size_t(wanted)];
    _ld_info info = tvkInfoNamed("JBIG 2");
    info.Width = int(page.width);
    info.Height = int(page.height);
    // From dots per metre to dots per inch, rounded: 11811 gives 299.9994 + 0.5, which is cut to
    // 300.
    info.Xdpi = int(page.xPerMetre * 0.0254 + 0.5);
    info.Ydpi = int(page.yPerMetre * 0.0254 + 0.5);
    // A page of unknown height must be decoded even if only its size is wanted; findPage then
    // replaces the size in `info`.
    if (!context->Bitmap && page.height != unknown)
        return InitializeReadBlock(context, &info);

    const ExchangeFolder folder;
    Program program("jbig2dec");
    const std::string source = program.letRead(stream);
    const short outcome = tvkRunFor(context, program, {"-o", folder.file("pages.pbm"), source}, folder);
    const OwnedStream pages = folder.open("pages.pbm");
    // Only a stop by the user is passed on at once. If the program failed but the wanted page is
    // in the file, that page is still loaded.
    if (outcome == tvkStopped || !pages || !findPage(pages.get(), wanted, &info))
        return outcome == tvkStopped ? tvkStopped : tvkReadError;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    const short result = ReadUncompressedData(pages.get(), context, &info);
    // In PBM a set bit is black, so the palette is inverted.
    ExitReadBlock(context, PaletteInvertBits, 0, nullptr);
    // The rows that could be read are kept, but a cut document or a failed program is still
    // reported as a read error.
    return result == tvkOk && (document.isCut || outcome != tvkOk) ? short(tvkReadError) : result;
}

}  // namespace

extern const FormatRows jbig2Formats = {
    formatRow("jb2", "JBIG-2", "jb2")
        .signature("\x97JB2\r\n\x1A\n")
        .reads(LoadJb2)
        .needsFile()
        .onlyIf(InitJb2),
};
