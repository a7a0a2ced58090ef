#include "libtvk/formats-special/fax/page.h"

#include <algorithm>
#include <utility>

namespace {

// Six end-of-line codes end a page. Three of the empty rows between them are shown, as a white margin.
const int marginRows = 3;

struct CollectedRows {
    std::vector<uint8_t> pixels;
    int count = 0, whole = 0, bad = 0;
    enum { Closed, TooLong, Unclosed, Cut } end = Closed;
};

CollectedRows collectRows(FaxRowReader& reader, int mostRows)
{
    CollectedRows rows;
    std::vector<uint8_t> row(reader.rowBytes());
    int empty = 0;  // consecutive empty rows that are not stored yet
    const auto addWhiteRows = [&](int count) {
        rows.pixels.insert(rows.pixels.end(), size_t(count) * row.size(), 0xFF);
        rows.count += count;
    };
    while (empty <= marginRows || rows.count == 0) {
        const FaxRow kind = reader.next(row.data());
        if (kind == FaxRow::Empty) {
            empty = std::min(empty, marginRows) + 1;
            continue;
        }
        if (kind == FaxRow::None && empty > 0)
            break;
        if (kind == FaxRow::None || kind == FaxRow::Cut) {
            rows.end = kind == FaxRow::None ? rows.Unclosed : rows.Cut;
            return rows;
        }
        addWhiteRows(std::min(std::exchange(empty, 0), marginRows));
        if (rows.count >= mostRows) {
            rows.end = rows.TooLong;
            return rows;
        }
        rows.pixels.insert(rows.pixels.end(), row.begin(), row.end());
        ++rows.count;
        ++(kind == FaxRow::Whole ? rows.whole : rows.bad);
    }
    addWhiteRows(marginRows);
    return rows;
}

bool hasFurtherRow(FaxRowReader& reader)
{
    std::vector<uint8_t> row(reader.rowBytes());
    for (;;) {
        const FaxRow kind = reader.next(row.data());
        if (kind != FaxRow::Empty && kind != FaxRow::Damaged)
            return kind == FaxRow::Whole;
    }
}

}  // namespace

Raster faxPage(const char* description, int64_t width, int64_t height, int64_t xDpi, int64_t yDpi)
{
    Raster page(description, width, height, 1);
    page.Xdpi = int(std::min<int64_t>(xDpi, INT16_MAX));
    page.Ydpi = int(std::min<int64_t>(yDpi, INT16_MAX));
    return page;
}

bool readFaxRow(FaxRowReader& rows, uint8_t* row, _ld_fileio* context)
{
    const FaxRow kind = rows.next(row);
    if (kind != FaxRow::Damaged)
        return kind == FaxRow::Whole || kind == FaxRow::Empty;
    context->PictureFlags |= tvkPictureIncomplete;
    // For a weakly recognised format, bad codes suggest that the file is of another format.
    return !context->WeakEvidence || context->Params.Flags & tvkLoadDamaged;
}

short readFaxPage(_tvk_iostream_* stream, _ld_fileio* context, Raster& page, int64_t offset, FaxCoding coding)
{
    if (offset >= stream->Size)
        return tvkNotRecognised;
    page.Compression = coding.compression == FaxGroup4      ? CompressionGroup4
                       : coding.options & FaxTwoDimensional ? CompressionGroup32D
                                                            : CompressionGroup3;
    const ByteReader in = pixelData(stream, context, offset);
    FaxRowReader rows(in.data(), in.left(), coding, page.Width);
    const short result =
        makeRows(stream, context, page, [&](int, uint8_t* row) { return readFaxRow(rows, row, context); });
    seekTo(stream, offset + rows.bytesUsed());
    // In a multi-page file, further rows are simply the next page.
    if (result == tvkOk && coding.compression == FaxGroup3 && context->NumberOfImages <= 1 &&
        hasFurtherRow(rows))
        context->PictureFlags |= tvkPictureHoldsMore;
    return result;
}

short LoadFaxData(_tvk_iostream_* stream, _ld_fileio* context, const OpenFaxPage& layout)
{
    const int widest = 32000;
    if (layout.width < 1 || layout.width > widest)
        return tvkNotRecognised;
    // Limit the read, since a file of another format may be huge. No fax coding needs a byte per pixel.
    seekTo(stream, layout.offset);
    const ByteReader in(stream, size_t(layout.mostRows) * size_t(std::max(layout.width, standardFaxWidth)));
    const bool isAllRead = ftello(stream->File) >= stream->Size;
    FaxRowReader reader(in.data(), in.left(), {FaxGroup3, layout.order}, layout.width);
    const CollectedRows rows = collectRows(reader, layout.mostRows);
    if (rows.whole == 0 || rows.bad > rows.whole)
        return tvkNotRecognised;

    seekTo(stream, layout.offset + reader.bytesUsed());
    if (rows.bad > 0)
        context->PictureFlags |= tvkPictureIncomplete;
    // Many programs omit the end-of-page codes. That is not damage, but such a page cannot be distinguished
    // from one truncated between two rows, so the flag keeps its source from being deleted.
    if (rows.end == rows.Unclosed || rows.end == rows.TooLong || !isAllRead || hasFurtherRow(reader))
        context->PictureFlags |= tvkPictureHoldsMore;

    Raster page = faxPage(layout.description, layout.width, std::min(rows.count, layout.mostRows),
                          layout.xDpi, layout.yDpi);
    page.Compression = CompressionGroup3;
    const short result = makeRows(stream, context, page, [&](int y, uint8_t* row) {
        std::copy_n(&rows.pixels[size_t(y) * reader.rowBytes()], reader.rowBytes(), row);
        return true;
    });
    return unlessCut(result, rows.end == rows.Cut);
}
