// NITF and NSIF: a container of segments with headers of fixed-width text fields. Uncompressed images of
// 8-bit samples are read: grey, with colour tables, or RGB with interleaved pixels.
#include <algorithm>

#include "libtvk/formats-special/scientific/labels.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// The text fields and the colour table are views into the subheader's buffer, so that reader has
// to live until the image has been read.
struct Image {
    int width, height;
    std::string_view representation, compression, mode;
    int bands, bits;
    int tables = 0, tableSize = 0;  // of the last band
    const uint8_t* tableData = nullptr;
    int blocksAcross, blockWidth, blockHeight;
};

// Returns the next field and moves past it. The text is shorter than size if the data ends early.
std::string_view field(ByteReader& in, size_t size)
{
    const std::string_view text = textOf(in).substr(0, size);
    in.skip(size);
    return text;
}

// Lengths have up to ten digits.
int64_t length(ByteReader& in, size_t size)
{
    // Ten digits do not fit an int, but a double holds them exactly. Text that is not a positive
    // number below 1e10, NaN included, gives 0.
    const double value = realOf(field(in, size));
    return value > 0 && value < 1e10 ? int64_t(value) : 0;
}

void skipDowngrading(ByteReader& in)
{
    // The six characters are consumed in either case; this one value announces 40 more bytes,
    // which would otherwise shift all later fields.
    if (field(in, 6) == "999998")
        in.skip(40);
}

// The fields have no markers of their own. Their positions depend on the optional parts before
// them, so each skip and read must stay in this order.
Image readSubheader(ByteReader& in, bool isVersion20)
{
    Image image;
    skipDowngrading(in.at(284));
    in.skip(1 + 42);
    image.height = readDecimalField(in, 8);
    image.width = readDecimalField(in, 8);
    in.skip(3);
    image.representation = field(in, 8);
    in.skip(8 + 2 + 1);
    // Version 2.0 marks missing corner coordinates with N, the others with a blank. With any other
    // mark, 60 bytes of coordinates follow.
    const bool hasCorners = in.u8() != (isVersion20 ? 'N' : ' ');
    in.skip(hasCorners ? 60 : 0);
    // One digit counts comment lines of 80 characters, so 3 passes 240 bytes.
    in.skip(size_t(80 * length(in, 1)));  // comments
    image.compression = field(in, 2);
    // Compressed images have a four-character field here that NC and NM lack.
    in.skip(image.compression == "NC" || image.compression == "NM" ? 0 : 4);
    image.bands = readDecimalField(in, 1);
    // Each band overwrites the table of the one before. That is enough for readImage, which uses
    // tables only when there is a single band.
    for (int band = 0; band < image.bands; ++band) {
        in.skip(12);
        image.tables = readDecimalField(in, 1);
        image.tableSize = image.tables ? int(std::min<int64_t>(length(in, 5), 99999)) : 0;
        image.tableData = in.take(size_t(image.tables * image.tableSize));
    }
    in.skip(1);
    image.mode = field(in, 1);
    image.blocksAcross = readDecimalField(in, 4);
    in.skip(4);
    const int blockWidth = readDecimalField(in, 4), blockHeight = readDecimalField(in, 4);
    // A block side of zero stands for the full side of the image.
    image.blockWidth = blockWidth > 0 ? blockWidth : image.width;
    image.blockHeight = blockHeight > 0 ? blockHeight : image.height;
    image.bits = readDecimalField(in, 2);
    return image;
}

short readImage(_tvk_iostream_* stream, _ld_fileio* context, const Image& image, int64_t offset)
{
    if (image.compression != "NC")
        return tvkDecline(context, "NITF: Compressed images are not supported !");
    // Three bands need pixel interleaving, as whole pixels are copied. With one band the mode
    // makes no difference and is not tested.
    const bool isRgb = beginsWith(image.representation, "RGB") && image.bands == 3 && image.mode == "P";
    const bool isGrey = beginsWith(image.representation, "MONO") && image.bands == 1;
    const bool isIndexed =
        beginsWith(image.representation, "RGB/LUT") && image.bands == 1 && image.tables == 3;
    // The blocks across must cover the row, or the loop below would run on into the next row of
    // blocks.
    if (!(isRgb || isGrey || isIndexed) || image.bits != 8 ||
        int64_t(image.blocksAcross) * image.blockWidth < image.width)
        return tvkDecline(context, "NITF: Image representation not supported !");

    Raster raster("National Imagery Transmission Format", image.width, image.height, 8 * image.bands);
    if (isIndexed)
        raster.setPalette(image.tableData, size_t(image.tableSize), PaletteRgb | PaletteSeparate);
    // The bytes of one line within one block. Blocks are stored whole, one after another.
    const int64_t blockRow = int64_t(image.blockWidth) * image.bands;
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        int64_t block = int64_t(y / image.blockHeight) * image.blocksAcross;
        for (int64_t at = 0; at < raster.BytesPerPlane; at += blockRow, ++block) {
            seekTo(stream, offset + (block * image.blockHeight + y % image.blockHeight) * blockRow);
            if (fread(row + at, size_t(std::min(blockRow, raster.BytesPerPlane - at)), 1, stream->File) != 1)
                return false;
        }
        return true;
    });
}

short LoadNitf(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Copied into a string because the reader behind the view is gone after this statement, while
    // the version is needed again for the subheader.
    const std::string start(textOf(ByteReader(stream, 9)));
    if (!beginsWith(start, "NITF") && !beginsWith(start, "NSIF"))
        return tvkNotRecognised;
    // Up to 999 images, each with a 6-digit subheader length and a 10-digit data length.
    const size_t longestHeader = 403 + 999 * 16;
    seekTo(stream, 0);
    ByteReader head(stream, longestHeader);
    skipDowngrading(head.at(280));
    head.skip(56 + 12);
    // Starts as the header's length, which is where the first image segment begins, and then moves
    // from segment to segment.
    int64_t end = length(head, 6);
    if (end < int64_t(head.position()))
        return tvkNotRecognised;
    context->NumberOfImages = readDecimalField(head, 3);
    int64_t subheaderAt = 0, subheaderSize = 0;
    // Segments lie back to back, each a subheader and its data. With a header of 404 bytes and a
    // first image of 439 + 10000, the second subheader is at 10843. The loop runs past the wanted
    // image so that end covers them all.
    for (int i = 0; i < context->NumberOfImages; ++i) {
        const int64_t size = length(head, 6);
        if (i == context->Params.ImageWanted) {
            subheaderAt = end;
            subheaderSize = size;
        }
        end += size + length(head, 10);
    }
    // The size is still 0 if the wanted image does not exist.
    if (head.cut() || subheaderSize == 0 || subheaderAt + subheaderSize > stream->Size)
        return tvkNotRecognised;
    if (stream->Size > end)  // drawings, texts and other data
        context->PictureFlags |= tvkPictureHoldsMore;

    seekTo(stream, subheaderAt);
    ByteReader subheader(stream, size_t(subheaderSize));
    if (!subheader.accept("IM"))
        return tvkDeclined;
    const Image image = readSubheader(subheader, start == "NITF02.00");
    return subheader.cut() ? short(tvkNotRecognised)
                           : readImage(stream, context, image, subheaderAt + subheaderSize);
}

}  // namespace

extern const FormatRows nitfFormats = {
    formatRow("nitf", "National Imagery Transmission F.", "ntf,nitf,nsf,nsif")
        .signature("N")
        .reads(LoadNitf)
        .byContent(),
};
