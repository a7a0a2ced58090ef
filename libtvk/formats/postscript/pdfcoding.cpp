/*
 * Codes picture rows for a PDF stream, either as base-85 text or with the strip coders of the TIFF
 * writer. tvkWritePdfPixels chooses between the two by filter, and tvkWritePdfMask sends the alpha
 * bytes down the strip path. An Ascii85State has to be initialized, fed byte by byte and then
 * flushed once, because up to three bytes wait in it for their group of four to fill.
 */
#include "libtvk/formats/postscript/pdfcoding.h"

#include "libtvk/formats/tiff/write/strips.h"
#include "libtvk/formats/tiff/write/writer.h"

namespace {

const int charactersPerLine = 72;

// Once Room is used up, the line break goes before the next character. If that is "%", the break
// is put off and Room turns negative, so the first other character triggers it.
void putCharacter(ByteWriter& out, Ascii85State* state, char c)
{
    // Some programs take a line that begins with "%" for a comment.
    if (state->Room-- <= 0 && c != '%') {
        out.u8('\n');
        state->Room = charactersPerLine;
    }
    out.u8(c);
}

void findDigits(const unsigned char* bytes, char* digits)
{
    const int base = 85;
    // Five digits suffice, as 85^5 exceeds 2^32. They are filled from the last to the first: the
    // bytes 0, 0, 0, 1 give "!!!!" followed by a double quote, the digit for 1.
    uint32_t value = ByteReader(bytes, 4).be32();
    for (int i = 4; i >= 0; --i, value /= base)
        digits[i] = char('!' + value % base);
}

short writeAscii85(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info)
{
    Ascii85State state;
    Ascii85Initialize(&state);
    // The state outlives the rows, so a group of four may span two of them, and the flush is due
    // only after the last row.
    const auto code = [&state](const unsigned char* row, int size, ByteWriter& out) {
        for (int i = 0; i < size; ++i)
            Ascii85Encode(out, &state, row[i]);
    };
    const short result = tvkWriteCodedRows(stream, context, info, code);
    ByteWriter end;
    Ascii85Flush(end, &state);
    end.writeTo(stream);
    return result;
}

// The TIFF writer's coders are reused: the picture is treated as one strip.
_tiff_writer stripOf(const _sv_fileio& context, int compression, int rowBytes)
{
    _tiff_writer page = {};
    page.Width = context.Width;
    page.Height = page.RowsPerStrip = context.Height;
    page.Compression = compression;
    // One row per block matches writeStrip, which adds rows singly.
    page.StripCount = page.RowsPerBlock = 1;
    page.StripRowBytes = rowBytes;
    return page;
}

// The coder gets what pick returns for each row.
template <class Pick>
short writeStrip(_tvk_iostream_* stream, _sv_fileio* context, const _tiff_writer& strip, const Pick& pick)
{
    const TiffStripCoderPointer coder = tvkTiffStripCoder(strip, 0, stream);
    if (const short refusal = coder->start(context->Height))
        return refusal;
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        // pick runs anew after each WriteBlock, so it returns the data of the current row. Any
        // nonzero result ends the loop without finish().
        if (const short failure = coder->add(pick(), 1))
            return failure;
    }
    return coder->finish();
}

}  // namespace

void Ascii85Initialize(Ascii85State* state)
{
    *state = {};
    // With Room left at 0, the output would begin with a line break.
    state->Room = charactersPerLine;
}

void Ascii85Encode(ByteWriter& out, Ascii85State* state, unsigned char byte)
{
    state->Pending[state->PendingCount++] = byte;
    if (state->PendingCount < 4)
        return;
    state->PendingCount = 0;
    char digits[5];
    findDigits(state->Pending, digits);
    // Four zero bytes shrink to a single "z".
    if (!memcmp(digits, "!!!!!", sizeof digits))
        return putCharacter(out, state, 'z');
    for (const char digit : digits)
        putCharacter(out, state, digit);
}

void Ascii85Flush(ByteWriter& out, Ascii85State* state)
{
    if (state->PendingCount > 0) {
        char digits[5];
        // Pads the group with zeros, then writes one digit more than there are bytes: the single
        // byte "M" (77) becomes "9`". A lone zero byte becomes "!!", since "z" stands for a full
        // group.
        memset(state->Pending + state->PendingCount, 0, size_t(4 - state->PendingCount));
        findDigits(state->Pending, digits);
        out.put(digits, size_t(state->PendingCount) + 1);
        state->PendingCount = 0;
    }
    out.put("~>\n", 3);
}

void tvkPutAscii85(ByteWriter& out, const unsigned char* bytes, size_t size)
{
    Ascii85State state;
    Ascii85Initialize(&state);
    for (size_t i = 0; i < size; ++i)
        Ascii85Encode(out, &state, bytes[i]);
    Ascii85Flush(out, &state);
}

short tvkWritePdfPixels(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info, PdfFilter filter)
{
    const int compression = filter == PdfGroup4      ? TiffGroup4
                            : filter == PdfRunLength ? TiffPackBits
                            : filter == PdfLzw       ? TiffLzw
                            : filter == PdfFlate     ? TiffOldDeflate
                                                     : TiffUncompressed;
    // TiffUncompressed is not a strip coder here but the sign for base-85.
    if (compression == TiffUncompressed)
        return writeAscii85(stream, context, info);
    return writeStrip(stream, context, stripOf(*context, compression, info.BytesPerPlane),
                      [&info] { return info.Buffer; });
}

short tvkWritePdfMask(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    info.BitsPerPlane = 32;
    info.BytesPerPlane = 4 * context->Width;
    // Must precede the strip, whose rows are taken from info.Buffer.
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    std::vector<unsigned char> row(size_t(context->Width));
    return writeStrip(stream, context, stripOf(*context, TiffOldDeflate, context->Width), [&] {
        // Takes the fourth byte of each pixel: for x = 2, byte 11. The row therefore has Width
        // bytes, the row size given to stripOf.
        for (size_t x = 0; x < row.size(); ++x)
            row[x] = info.Buffer[4 * x + 3];
        return row.data();
    });
}
