// Pictures for IBM printers and archives, stored in a sequence of "structured fields".
#include <algorithm>
#include <optional>
#include <string_view>

#include "libtvk/formats-special/fax/page.h"

using namespace std::string_view_literals;

namespace {

// Reads one-bit pictures wrapped in typed, length-prefixed fields. LoadPseg scans the fields for
// the page size, then has paintCells and CellPainter copy raster cells to their places in a
// whole-page buffer. LoadIca joins the data fields into one segment, or takes the file itself as
// the segment, and readSegment extracts the fax codes from it for readFaxPage. Both paths walk the
// fields with readField, whose reader moves on with each call, and both set tvkPictureHoldsMore
// when they come across content they do not show.
enum FieldType : uint32_t {
    NoOperation = 0xD3EEEE,
    BeginPageSegment = 0xD3A85F,
    BeginImage = 0xD3A87B,
    OutputControl = 0xD3A77B,
    InputDescriptor = 0xD3A67B,
    CellPosition = 0xD3AC7B,
    RasterData = 0xD3EE7B,
    EndImage = 0xD3A97B,
    IocaData = 0xD3EEFB,
    EndIocaImage = 0xD3A9FB,
    TextData = 0xD3EE9B,
    GraphicsData = 0xD3EEBB,
    BarCodeData = 0xD3EEEB,
};

const char fieldMark[] = "\x5A";

struct Field {
    uint32_t type;
    const uint8_t* data;
    size_t size;
};

// Printer files have a marker byte before each field; archive files often have none.
std::optional<Field> readField(ByteReader& in, bool marked)
{
    // The length counts the 8-byte head but not the marker: two bytes of length, three of type,
    // and three that are skipped, the first of them by the shift. A length of 16 thus leaves 8
    // data bytes. Lengths below 8 are refused, or the subtraction would wrap. The data is not
    // copied, so a Field is valid only as long as the reader's buffer.
    const size_t headSize = 8;
    if (marked && !in.accept(fieldMark))
        return {};
    const size_t length = in.be16();
    const uint32_t type = in.be32() >> 8;
    in.skip(2);
    const uint8_t* const data = length >= headSize ? in.take(length - headSize) : nullptr;
    if (!data || in.cut())
        return {};
    return Field{type, data, length - headSize};
}

bool isContent(const Field& field)
{
    const FieldType contents[] = {RasterData, IocaData, TextData, GraphicsData, BarCodeData};
    return std::count(std::begin(contents), std::end(contents), field.type);
}

bool hasFurtherContent(ByteReader& in, bool marked)
{
    // Uses up the fields it looks at, so call it after the picture has been read. It stops at the
    // first unreadable field, and stray bytes at the end do not count as content.
    while (const std::optional<Field> field = readField(in, marked))
        if (isContent(*field))
            return true;
    return false;
}

// ---- Page segments ----

// Copies the cells of a page to their positions. Columns are counted in bytes.
class CellPainter {
public:
    // The initial cell width applies to raster data that comes before any CellPosition. Such data
    // starts in the top left corner.
    CellPainter(const Raster& page, uint8_t* pixels, size_t cellBytes)
        : m_pixels(pixels),
          m_rowBytes(size_t(page.BytesPerPlane)),
          m_rows(size_t(page.Height)),
          m_cellBytes(cellBytes)
    {
    }

    bool beginCell(ByteReader& in)
    {
        const size_t noFill = 0xFFFF;
        const size_t x = in.be16(), y = in.be16(), width = in.be16();
        const size_t fillWidth = in.at(8).be16(), fillHeight = in.be16();
        // Cells must start and end on byte boundaries, because rows are copied as whole bytes.
        if (in.cut() || x % 8 || width % 8)
            return false;
        // The column is limited to the row length so that the subtraction in fitting cannot wrap.
        // The row needs no limit here, since addRows compares it with the page height.
        m_column = std::min(x / 8, m_rowBytes);
        m_row = y;
        m_cellBytes = width / 8;
        // The value 0xFFFF in either field means that there is no area to clear. Otherwise the
        // area is cleared now, before the cell's own rows are drawn over it.
        if (fillWidth != noFill && fillHeight != noFill)
            for (size_t row = y; row < std::min(y + fillHeight, m_rows - 1); ++row)
                std::fill_n(place(row), fitting(fillWidth / 8), 0);
        return true;
    }

    void addRows(ByteReader& in)
    {
        // The row number is kept between calls, so a cell may be spread over several fields. A
        // whole cell row is taken even if part of it lies beyond the right edge, which keeps the
        // input in step: at byte 200 of a 216-byte row, a 32-byte cell row has 16 bytes copied.
        // Left-over bytes shorter than a cell row are ignored.
        for (; m_cellBytes > 0 && in.left() >= m_cellBytes && m_row < m_rows; ++m_row)
            std::copy_n(in.take(m_cellBytes), fitting(m_cellBytes), place(m_row));
    }

    // Judges completeness by the last cell alone: it must have passed the bottom row and touch the
    // right edge.
    bool hasReachedLastCorner() const { return m_row >= m_rows && m_column + m_cellBytes >= m_rowBytes; }

private:
    uint8_t* place(size_t row) const { return m_pixels + row * m_rowBytes + m_column; }
    size_t fitting(size_t bytes) const { return std::min(bytes, m_rowBytes - m_column); }

    uint8_t* const m_pixels;
    const size_t m_rowBytes, m_rows;
    size_t m_cellBytes, m_column = 0, m_row = 0;
};

// False if the picture is incomplete.
bool paintCells(ByteReader& in, CellPainter& cells)
{
    while (const std::optional<Field> field = readField(in, true)) {
        ByteReader data(field->data, field->size);
        if (field->type == RasterData)
            cells.addRows(data);
        else if (field->type != CellPosition)
            return field->type == EndImage || cells.hasReachedLastCorner();
        else if (!cells.beginCell(data))
            return false;
    }
    return cells.hasReachedLastCorner();
}

short LoadPseg(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader file(stream);
    int width = 0, height = 0, cellWidth = 0;
    size_t firstCell;
    for (;;) {
        // Noted before the field is read, so that painting can go back and read the first cell
        // field again.
        firstCell = file.position();
        const std::optional<Field> field = readField(file, true);
        if (!field)
            return tvkNotRecognised;
        const uint32_t type = field->type;
        if (type == CellPosition || type == RasterData)
            break;
        if (type == InputDescriptor) {
            ByteReader in(field->data, field->size);
            width = in.at(18).be16();
            height = in.be16();
            // If both cell dimensions are zero, the cell is as wide as the page.
            cellWidth = in.at(28).be32() ? in.at(28).be16() : width;
            if (field->size < 36 || width % 8 || cellWidth % 8)
                return tvkNotRecognised;
        } else if (type != NoOperation && type != BeginPageSegment && type != BeginImage &&
                   type != OutputControl) {
            // The signature is a single byte, so an unexpected field before the first cell is
            // taken as a sign of another format.
            return tvkNotRecognised;
        }
    }
    Raster page("IBM Printer Page Segment", width, height, 1);
    page.invert();
    return readWholePicture(stream, context, page, stream->Size, [&](ByteReader&, ByteSink& picture) {
        CellPainter cells(page, picture.data(), size_t(cellWidth / 8));
        // The cells come from the file reader, not from the one passed to the lambda. Painting
        // must come before the search for further content, as it moves the reader past the
        // picture.
        const bool whole = paintCells(file.at(firstCell), cells);
        if (hasFurtherContent(file, true))
            context->PictureFlags |= tvkPictureHoldsMore;
        return whole;
    });
}

// ---- IOCA ----

// Begin Segment, Begin Image Content, and the start of Image Size.
const std::string_view segmentStart = "\x70\0\x91\1\xFF\x94\x09\0"sv;
// The highest offset at which a segment may start. LoadIca adds the length of the pattern to its
// read, so that a match at this offset still fits.
const size_t lastSegmentStart = 255;
const char dataMark[] = "\xFE\x92";

// Skips past `bytes` if they start within `distance` bytes of the current position.
bool passBytes(ByteReader& in, std::string_view bytes, size_t distance)
{
    // The window includes the pattern's own length, so a match that starts exactly at `distance`
    // is found. If there is none, the reader stays where it was.
    const std::string_view ahead(reinterpret_cast<const char*>(in.data()),
                                 std::min(in.left(), distance + bytes.size()));
    const size_t place = ahead.find(bytes);
    return place != ahead.npos && in.take(place + bytes.size());
}

// Concatenates the data fields of the document's first picture.
ByteWriter joinFields(ByteReader& file, bool marked, _ld_fileio* context)
{
    ByteWriter segment;
    while (const std::optional<Field> field = readField(file, marked)) {
        if (field->type == IocaData)
            segment.put(field->data, field->size);
        else if (field->type == EndIocaImage)
            break;
        else if (isContent(*field))
            context->PictureFlags |= tvkPictureHoldsMore;
    }
    // The loop stops at the end of the first picture, so whatever content comes later is looked
    // for here.
    if (hasFurtherContent(file, marked))
        context->PictureFlags |= tvkPictureHoldsMore;
    return segment;
}

// Concatenates the data pieces, starting just after the first dataMark. The last piece's length is not
// trusted.
ByteWriter joinPieces(ByteReader& in)
{
    ByteWriter codes;
    for (;;) {
        const size_t length = in.be16(), start = in.position();
        const uint8_t* const piece = in.data();
        // A length is believed only if another dataMark follows the piece: with 100 bytes from
        // position 50, it must be at 150. Accepting the mark also moves on to the next length.
        // Otherwise the piece is the last and takes all remaining bytes. The reader is then left
        // at the start of that piece, where readSegment looks for a further segment.
        if (length > in.left() || !in.at(start + length).accept(dataMark)) {
            codes.put(piece, in.at(start).left());
            return codes;
        }
        codes.put(piece, length);
    }
}

short readSegment(ByteReader& in, _ld_fileio* context)
{
    enum { Group3 = 0x80, Group3TwoDimensional, Group4 };
    if (!passBytes(in, segmentStart, lastSegmentStart))
        return tvkNotRecognised;
    // Counted from the end of the pattern, the width is at 4, the height at 6 and the coding at
    // 10.
    in.skip(4);
    const int width = in.be16(), height = in.be16();
    in.skip(2);
    const int coding = in.u8();
    in.skip(1);
    if (coding < Group3 || coding > Group4 || !passBytes(in, dataMark, 126))
        return tvkNotRecognised;
    const ByteWriter codes = joinPieces(in);
    if (passBytes(in, segmentStart, in.left()))
        context->PictureFlags |= tvkPictureHoldsMore;
    if (codes.size() == 0)
        return tvkNotRecognised;
    // readFaxPage needs a stream, so the joined codes are presented as one that starts at offset
    // 0. They must outlive the call.
    const MemoryStream stream(codes.data(), codes.size());
    if (!stream)
        return tvkNoMemory;
    Raster page = faxPage("IOCA CCITT", width, height);
    const int options = coding == Group3TwoDimensional ? FaxTwoDimensional : 0;
    return readFaxPage(stream, context, page, 0,
                       {coding == Group4 ? FaxGroup4 : FaxGroup3, FaxMsbFirst, options});
}

short LoadIca(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, lastSegmentStart + segmentStart.size());
    const auto isFirstField = [&](size_t type) {
        return head.at(type).accept("\xD3\xA8") || head.at(type).accept("\xD3\xEE");
    };
    // The type comes after the two-byte length, so it is at 3 with a marker and at 2 without. A
    // length may itself begin with the marker's value, so a failed test at 3 is followed by one at
    // 2.
    const bool marked = head.accept(fieldMark) && isFirstField(3), hasFields = marked || isFirstField(2);
    if (!hasFields && !passBytes(head.at(0), segmentStart, lastSegmentStart))
        return tvkNotRecognised;
    seekTo(stream, 0);
    ByteReader file(stream);
    const ByteWriter joined = hasFields ? joinFields(file, marked, context) : ByteWriter();
    ByteReader segment(joined.data(), joined.size());
    // Without any joined data, the file is searched from its start as a bare segment. The joined
    // bytes have a named owner above because the segment reader points into them.
    return readSegment(joined.size() > 0 ? segment : file.at(0), context);
}

}  // namespace

// The first entry has no signature, so LoadIca does the recognition itself. The mark that
// identifies the second can also open a file of the first.
extern const FormatRows structuredFieldFormats = {
    formatRow("ioca", "IOCA", "ica,ioca,mod").reads(LoadIca).byContent(),
    formatRow("pseg", "IBM Printer Page Segment", "pse,psg").signature(fieldMark).reads(LoadPseg),
};
