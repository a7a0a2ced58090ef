// Pages as fax programs and fax cards store them.
#include "libtvk/formats-special/fax/faxprograms.h"

#include <algorithm>

#include "libtvk/formats-special/fax/page.h"
#include "libtvk/formats-special/shared/embedded.h"
#include "libtvk/formats-special/shared/pictures.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// Reads one-bit fax pages by turning a program's header, or fixed numbers for that format, into a
// page layout and leaving the Group 3 decoding to shared readers. Formats that state no height go
// through openPage or LoadSmartfax to LoadFaxData, which makes the page as tall as its codes.
// LoadBrk, LoadBfx and LoadJet know the size and use readFaxPage. LoadFmf passes a patched copy to
// the TIFF reader, and LoadEyestar joins its records before decoding. The table at the end ties
// the loaders to their formats, except LoadJet, which is called directly.
const int acrossDpi = 200, standardDpi = 100, fineDpi = 200;

tvkLoadFunction openPage(const OpenFaxPage& layout)
{
    // The layout is captured by value because the table below passes temporaries, which are gone
    // by the time a file is loaded.
    return [=](_tvk_iostream_* stream, _ld_fileio* context) { return LoadFaxData(stream, context, layout); };
}

short LoadSmartfax(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 16);
    // The header gives the row length in bytes: 216 means 8 * 216 = 1728 pixels. LoadFaxData
    // refuses widths of 0 or above 32000, so no check is needed here.
    OpenFaxPage layout = {"SmartFax", 16, FaxLsbFirst, 8 * head.at(5).le16()};
    layout.xDpi = acrossDpi;
    layout.yDpi = head.at(9).u8() ? fineDpi : standardDpi;
    return LoadFaxData(stream, context, layout);
}

short LoadBrk(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 128);
    const int width = head.at(9).le16(), height = head.at(45).le16();
    Raster page = faxPage("Brooktrout 301", width, height);
    return readFaxPage(stream, context, page, 128, group3MsbFirst);
}

short LoadBfx(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t directory = 16, entrySize = 16, wanted = wantedPicture(context);
    ByteReader head(stream, directory + 255 * entrySize);
    // A count of 0 is treated as one page. The count must be set before readFaxPage runs, which
    // takes further rows as a sign of unread content unless there are several pages.
    context->NumberOfImages = std::max<int>(head.at(9).u8(), 1);
    // Entries of 16 bytes follow the 16-byte header, so page 2, counted from 0, is described at 16
    // + 2 * 16 = 48. The reads below depend on the order of the fields in the entry.
    const int width = head.at(directory + wanted * entrySize).le16(), height = head.le16();
    head.skip(4);
    const uint32_t offset = head.le32();
    Raster page = faxPage("BFX", width, height, acrossDpi, head.le32() ? fineDpi : standardDpi);
    if (head.cut() || wanted >= size_t(context->NumberOfImages))
        return tvkNotRecognised;
    return readFaxPage(stream, context, page, offset, group3LsbFirst);
}

// A TIFF file with a different byte order mark.
short LoadFmf(_tvk_iostream_* stream, _ld_fileio* context)
{
    const ByteReader file(stream);
    if (file.size() < 2)
        return tvkNoMemory;
    std::vector<uint8_t> tiff(file.data(), file.data() + file.size());
    // With "II" in place of "FF", the bytes that follow in the signature, "*" and 0, complete a
    // little-endian TIFF header. The size check above keeps both writes inside the copy.
    tiff[0] = tiff[1] = 'I';
    return readEmbedded(tiff.data(), tiff.size(), context, Codec::Tiff, "Fax man");
}

// One record per row. The fax codes continue from one record into the next.
short LoadEyestar(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 29);
    const int dpi = readDecimalField(head.at(21), 3), kind = head.u8();
    const int height = head.le16(), width = head.le16();
    if (head.cut() || kind != 1)
        return tvkNotRecognised;
    Raster page = faxPage("Microtek Eyestar", width, height, dpi, dpi);
    page.Compression = CompressionGroup3;

    const int codedTag = 0x20;
    ByteReader in = pixelData(stream, context, 256);
    ByteWriter codes;
    std::vector<bool> isCoded;
    while (isCoded.size() < size_t(height)) {
        const bool coded = in.u8() & codedTag;
        const size_t size = in.le16();
        const uint8_t* const data = in.take(size);
        if (in.cut())
            break;
        // A record counts only once its data is complete, so isCoded has one entry per usable row
        // and a cut record leaves its row missing.
        isCoded.push_back(coded);
        if (coded)
            codes.put(data, size);
        else if (size > 0)
            context->PictureFlags |= tvkPictureHoldsMore;
    }

    // Rows are encoded either at the standard fax width or at the picture's width.
    std::vector<uint8_t> decoded(size_t(std::max(page.BytesPerPlane, standardFaxWidth / 8)), 0xFF);
    // A trial decode of the first row settles the width. It uses a reader of its own, so that the
    // real one below still starts at the first code.
    const bool isFaxWide =
        FaxRowReader(codes.data(), codes.size(), group3MsbFirst, standardFaxWidth).next(decoded.data()) ==
        FaxRow::Whole;
    FaxRowReader rows(codes.data(), codes.size(), group3MsbFirst, isFaxWide ? standardFaxWidth : width);
    return makeRows(stream, context, page, [&](int y, uint8_t* row) {
        // Rows without codes stay white and must not advance the fax reader, as they added nothing
        // to the joined codes. The buffer has room for the wider of the two widths, and a picture
        // wider than 1728 pixels keeps a white right edge if its rows are fax-wide.
        std::fill(decoded.begin(), decoded.end(), 0xFF);
        if (size_t(y) >= isCoded.size() || (isCoded[size_t(y)] && !readFaxRow(rows, decoded.data(), context)))
            return false;
        std::copy_n(decoded.data(), page.BytesPerPlane, row);
        return true;
    });
}

}  // namespace

short LoadJet(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The letters are tested here since no table entry does it. The "FX01" of another format in
    // the table passes this test too.
    if (!ByteReader(stream, 2).accept("FX"))
        return tvkNotRecognised;
    Raster page = faxPage("JetFax", 184, 170);
    return readFaxPage(stream, context, page, 6, group3LsbFirst);
}

// The braces follow the field order of OpenFaxPage: description, offset, bit order, then
// optionally width and row limit. "jtf" thus starts at byte 22 with rows of 2544 pixels and the
// default limit of 4300 rows.
extern const FormatRows faxProgramFormats = {
    formatRow("fax", "Fax Group 3", "g3,fax").weak().reads(openPage({"Fax G3", 0, FaxMsbFirst})),
    formatRow("rfa", "Mobile FAX", "rfa")
        .signature("+375213247149", 5)
        .reads(openPage({"", 38, FaxMsbFirst, standardFaxWidth, 1728})),
    formatRow("eyes", "Microtek Eyestar", "img").signature("MICROTEK").reads(LoadEyestar).byContent(),
    formatRow("rfax", "Ricoh Fax", "001,ric")
        .signature("FAXNET / RICOH", 2)
        .reads(openPage({"Ricoh Fax", 256, FaxLsbFirst})),
    formatRow("oaz", "OAZ Fax", "oaz,xfx").weak().reads(openPage({"OAZ Fax", 1039, FaxLsbFirst})),
    formatRow("can", "Canon Navigator Fax", "can")
        .signature("FX01")
        .reads(openPage({"Canon Navigator Fax", 32, FaxLsbFirst})),
    formatRow("jtf", "Hayes JTFax", "jtf,001").weak().reads(openPage({"Hayes JTFax", 22, FaxLsbFirst, 2544})),
    formatRow("sci", "SciFax", "sci").signature("DT=\0").reads(openPage({"SciFax", 4, FaxLsbFirst})),
    formatRow("mh", "Teli Fax", "mh").signature("\xFF\1\1\0").reads(openPage({"Teli Fax", 7, FaxLsbFirst})),
    formatRow("wfx", "Worldport Fax", "wfx")
        .signature("WORLDPORT\0", 2)
        .reads(openPage({"Worldport Fax", 55, FaxMsbFirst})),
    formatRow("vfx", "Venta Fax", "vfx")
        .signature("VENTA/FAX\0")
        .reads(openPage({"Venta Fax", 776, FaxLsbFirst})),
    formatRow("ofx", "Olicom Fax", "ofx")
        .signature("\xFA\1\1\0")
        .reads(openPage({"Olicom FAX", 496, FaxMsbFirst})),
    formatRow("bfx", "Bfx Bitware", "bfx").signature("BIT  FAX").reads(LoadBfx).byContent(),
    formatRow("sfax", "SmartFax", "001").signature("FAX1D").reads(LoadSmartfax).byContent(),
    formatRow("brk", "Brooktrout 301", "brk,301,brt").signature("\xBB").weak().reads(LoadBrk),
    formatRow("fmf", "Fax man", "fmf").signature("FF*\0").reads(LoadFmf),
};
