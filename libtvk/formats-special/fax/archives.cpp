// Pages of document archives and scanners: a header with the size, then rows that are usually fax-compressed.
#include <algorithm>
#include <string_view>

#include "libtvk/formats-special/fax/page.h"
#include "libtvk/formats-special/shared/pictures.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

const char kofaxSignature[] = ".KFh";

short LoadHdru(_tvk_iostream_* stream, _ld_fileio* context)
{
    enum { Stored, Group3, Group4 };
    ByteReader head(stream, 16);
    const int coding = head.at(2).be16(), dpi = head.be16(), width = head.be16(), height = head.be16();
    // This word gives the bit order within the compressed bytes: nonzero means that the highest
    // bit comes first. Stored rows do not use it.
    const FaxFillOrder order = head.be16() ? FaxMsbFirst : FaxLsbFirst;
    if (coding > Group4)
        return tvkNotRecognised;
    Raster page = faxPage("Apollo HDRU", width, height, dpi, dpi);
    if (coding == Stored)
        return readStoredRows(stream, context, page, 16);
    return readFaxPage(stream, context, page, 16, {coding == Group3 ? FaxGroup3 : FaxGroup4, order});
}

short LoadAces200(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 48);
    const uint32_t width = head.at(4).be32(), height = head.be32();
    const uint32_t xDpi = head.at(40).be32(), yDpi = head.be32();
    Raster page = faxPage("Aces 200", width, height, xDpi, yDpi);
    return readFaxPage(stream, context, page, 147, group4MsbFirst);
}

short LoadCmp(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 16);
    // Both are read as signed 16-bit numbers, so 0xFFFF becomes -1 and not 65535.
    const int16_t width = int16_t(head.at(12).le16()), height = int16_t(head.le16());
    Raster page = faxPage("Discorp CMP Image", width, height, 300, 300);
    return readFaxPage(stream, context, page, 16, group4LsbFirst);
}

// A chain of pages. Each has a Kofax header near its start, preceded by its width and height.
short LoadFileMagic(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t searched = 1027, sizeBefore = 6, placeBehind = 88;
    context->NumberOfImages = ByteReader(stream, 8).at(6).le16();
    int64_t record = 128;
    for (size_t number = 0;; ++number) {
        // Starts 6 bytes early, since the signature may be the record's first bytes, and the width
        // and height lie before it.
        seekTo(stream, record - int64_t(sizeBefore));
        // The signature may start at any of the record's first 1024 bytes, as 1023 + 4 = 1027. For
        // the last of these places, the two numbers 88 bytes behind it end at 6 + 1023 + 88 + 8 =
        // 1125, which is also the reader's size.
        ByteReader head(stream, sizeBefore + searched + placeBehind + 4);
        const std::string_view start(reinterpret_cast<const char*>(head.data()),
                                     std::min(head.size(), sizeBefore + searched));
        // The search begins at the record itself, so a header that is found is at 6 or more, and
        // the subtraction below cannot wrap.
        const size_t header = start.find(kofaxSignature, sizeBefore);
        if (header == start.npos)
            return tvkReadError;
        const int width = head.at(header - sizeBefore).le16(), height = head.le16();
        const int64_t offset = head.at(header + placeBehind).le32(), length = head.le32();
        // Tested before the link to the next page, so that the last page can be read even if its
        // length is 0.
        if (number == wantedPicture(context) && !head.cut()) {
            Raster page = faxPage("FileMagic", width, height);
            return readFaxPage(stream, context, page, offset, group4LsbFirst);
        }
        // The next record must lie behind this one, because a link backwards could make the loop
        // endless.
        if (head.cut() || length == 0 || offset + length <= record)
            return tvkReadError;
        // A page's data ends where the next record starts: data at 500 with a length of 2000 leads
        // to 2500.
        record = offset + length;
    }
}

short LoadCImage(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 164);
    const int xDpi = head.at(40).le16(), yDpi = head.le16();
    // The rows start at byte 164 either way; this byte decides whether they are Group 4 coded or
    // plain.
    const bool coded = head.at(132).u8();
    const uint32_t width = head.at(134).le32(), height = head.le32();
    Raster page = faxPage("CImage", width, height, xDpi, yDpi);
    return coded ? readFaxPage(stream, context, page, 164, group4MsbFirst)
                 : readStoredRows(stream, context, page, 164);
}

short LoadKofax(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerSize = 128;
    ByteReader head(stream, headerSize);
    // The header states its own size, and a file that is too short or states another one is turned
    // away.
    if (head.size() < headerSize || head.at(4).le16() != headerSize)
        return tvkNotRecognised;
    // The width is stored in bytes: 216 gives 1728 pixels.
    const int width = 8 * head.at(12).le16(), height = head.le16();
    const int xDpi = head.at(20).le16(), yDpi = head.le16();
    Raster page = faxPage("Kofax Group 4", width, height, xDpi, yDpi);
    return readFaxPage(stream, context, page, head.at(88).le32(), group4LsbFirst);
}

short LoadImt(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 22);
    // The 64-bit type keeps 8 * rowBytes from overflowing: 0x20000000 bytes would come out as 0
    // pixels in 32 bits.
    const int64_t height = head.at(8).le32(), rowBytes = head.le32(), dpi = head.le16();
    Raster page = faxPage("IMNET", 8 * rowBytes, height, dpi, dpi);
    // The reader is at byte 18 here, right after the resolution, so no other field may be read in
    // between. Nonzero means lowest bit first, the reverse of the byte that LoadNcr tests.
    return readFaxPage(stream, context, page, 22, head.le16() ? group4LsbFirst : group4MsbFirst);
}

short LoadNcr(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 94);
    const int width = head.at(66).le16(), height = head.at(70).le16();
    Raster page = faxPage("NCR", width, height);
    return readFaxPage(stream, context, page, 94, head.at(74).u8() ? group4MsbFirst : group4LsbFirst);
}

short LoadAtt(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 26);
    const int height = head.at(4).le16(), width = head.at(10).le16();
    Raster page = faxPage("AT&T", width, height);
    return readFaxPage(stream, context, page, 26, group4LsbFirst);
}

short LoadPbt(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The fields end at byte 20, although the page's data begins at 512.
    ByteReader head(stream, 20);
    const uint32_t dpi = head.at(6).be32(), height = head.at(12).be32(), width = head.be32();
    Raster page = faxPage("Micro Dynamics MARS", width, height, dpi, dpi);
    return readFaxPage(stream, context, page, 512, group4MsbFirst);
}

short LoadSkn(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 740);
    // The signature at the start is not enough: this text must match as well.
    if (!head.at(302).accept("920101"))
        return tvkNotRecognised;
    const uint32_t height = head.at(732).be32(), width = head.be32();
    Raster page = faxPage("Skantek", width, height);
    return readFaxPage(stream, context, page, 740, group4LsbFirst);
}

short LoadVerity(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 25);
    // The numbers are decimal text in columns without gaps, so the reads must keep this order:
    // width at 5, height at 10, then the resolutions at 15 and 19. The digits 01728 give 1728.
    const int width = readDecimalField(head.at(5), 5), height = readDecimalField(head, 5);
    const int xDpi = readDecimalField(head, 4), yDpi = readDecimalField(head, 4);
    Raster page = faxPage("Verity", width, height, xDpi, yDpi);
    // Five digits can state up to 99999, so larger sides are refused here.
    if (!page.sidesWithin(32000))
        return tvkNotRecognised;
    return readFaxPage(stream, context, page, 25, group4MsbFirst);
}

short LoadAccess(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 24);
    const int dpi = head.at(14).le16();
    // These four bytes lie between the resolution at 14 and the width at 20, so accepting them
    // also moves the reader on to the width.
    if (!head.accept("\0\0\1\0"))
        return tvkNotRecognised;
    const int width = head.le16(), height = head.le16();
    // The comment takes the 99 bytes from 45 to 143. The header's fields have been read by now and
    // the page gets its own offset, so the stream can be moved here.
    seekTo(stream, 45);
    AddCommentFromStream(stream, context, 99);
    Raster page = faxPage("Access", width, height, dpi, dpi);
    page.invert();
    return readFaxPage(stream, context, page, 256, group4MsbFirst);
}

short LoadLaserData(_tvk_iostream_* stream, _ld_fileio* context)
{
    enum { Group3 = 2, Group4 = 5 };
    ByteReader head(stream, 20);
    const int height = head.at(6).le16(), width = head.le16(), coding = head.at(12).u8();
    const FaxFillOrder order = head.u8() ? FaxMsbFirst : FaxLsbFirst;
    const int yDpi = head.at(16).le16(), xDpi = head.le16();
    Raster page = faxPage("LaserData", width, height, xDpi, yDpi);
    // Any coding but 2 and 5 is read as plain rows from the same offset.
    if (coding != Group3 && coding != Group4)
        return readStoredRows(stream, context, page, 512);
    return readFaxPage(stream, context, page, 512, {coding == Group3 ? FaxGroup3 : FaxGroup4, order});
}

short LoadSmp(_tvk_iostream_* stream, _ld_fileio* context)
{
    enum { Stored, Group3, Group3TwoDimensional, Group4 };
    const int offset = 70;
    ByteReader head(stream, offset);
    const int coding = head.at(28).le16(), width = 8 * head.at(31).le16(), height = head.le16();
    const int xDpi = head.at(48).le16(), yDpi = head.at(53).le16();
    // The last two marks end at bytes 48 and 53, just where the resolutions were read, so a match
    // confirms those places. The values read above are not used until this has passed.
    if (head.at(18).le16() != 1 || !head.at(43).accept("\x1B\0\x19\2\0") || !head.at(50).accept("\x1A\2\0"))
        return tvkNotRecognised;
    Raster page = faxPage("Xionics SMP", width, height, xDpi, yDpi);
    switch (coding) {
        case Stored:
            // Of the five cases, only the stored rows are inverted.
            page.invert();
            return readStoredRows(stream, context, page, offset);
        case Group3:
            return readFaxPage(stream, context, page, offset, group3LsbFirst);
        case Group3TwoDimensional:
            return readFaxPage(stream, context, page, offset, {FaxGroup3, FaxLsbFirst, FaxTwoDimensional});
        case Group4:
            return readFaxPage(stream, context, page, offset, group4LsbFirst);
        // A coding of 4 or more lands here and is read as PackBits rows.
        default:
            page.Compression = CompressionRle;
            return readCodedRows(stream, context, page, offset, decodePackBits);
    }
}

}  // namespace

// A signature of two bytes, such as DI, can match other files by chance, and such rows are marked
// weak. The kfx row uses the same constant that LoadFileMagic searches for.
extern const FormatRows documentArchiveFormats = {
    formatRow("hdru", "Apollo HDRU", "hdru,hdr,gn").signature("\1\1").weak().reads(LoadHdru),
    formatRow("aces", "Aces200", "ace").signature("\x59\xA6\x6A\x95").reads(LoadAces200),
    formatRow("dcmp", "Discorp CMP Image", "cmp").signature("\x10\0").weak().reads(LoadCmp),
    formatRow("fmag", "FileMagic", "mag").signature("WTI\0").reads(LoadFileMagic).byContent(),
    formatRow("dsi", "CImage", "dsi").signature("DI").weak().reads(LoadCImage),
    formatRow("kfx", "Kofax Group 4", "kfx").signature(kofaxSignature).reads(LoadKofax).byContent(),
    formatRow("imt", "IMNET Image", "imt").signature("'C1\0").reads(LoadImt).byContent(),
    formatRow("ncr", "NCR Image", "ncr").signature("nn\n\0").reads(LoadNcr).byContent(),
    formatRow("lda", "LaserData", "lda").signature("\xDC\xDC").weak().reads(LoadLaserData).byContent(),
    formatRow("smp", "Xionics SMP", "smp").signature("\0\0Xionics F\x1B\x7F\0").reads(LoadSmp).byContent(),
    formatRow("acc", "Access", "g4,acc").signature("HEADER\0\0\0\1\0\0\x0D\0").reads(LoadAccess).byContent(),
    formatRow("skn", "Skantek", "skn")
        .signature("\xFF\xFF\0\1\xFF\xFF\xFF\xFE\xFF\xFD\0\0\0\0\0\0")
        .reads(LoadSkn)
        .byContent(),
    formatRow("vif", "Verity", "vif").signature("31451").reads(LoadVerity).byContent(),
    formatRow("att", "AT&T Group 4", "att").signature("\1\0").weak().reads(LoadAtt),
    formatRow("pbt", "Micro Dynamics MARS", "pbt").signature("\2\0PBIT").reads(LoadPbt),
};
