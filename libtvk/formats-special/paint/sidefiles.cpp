// Formats that keep their palette, their size or their planes in files beside the picture.
#include <algorithm>
#include <tuple>

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/sidefile.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// Both kinds of palette have blue before green. False if the side file is truncated.
bool readKipsPalette(const _tvk_iostream_* stream, Raster& raster)
{
    // A "kpl" file is preferred and holds three tables of 256 bytes after a 32-byte header; a
    // "pal" file holds four bytes for each colour. If there is neither, the picture simply has no
    // palette of its own, which is not an error.
    OwnedStream file = openSideFile(stream, "kpl");
    const bool hasTables = bool(file);
    if (!hasTables)
        file = openSideFile(stream, "pal");
    if (!file)
        return true;
    ByteReader in(file.get(), 1024);
    // Channel 0 is red, 1 blue and 2 green. In the tables, blue for colour 5 is at 32 + 256 + 5 =
    // 293; in the other layout it is at 4 * 5 + 1 = 21.
    const auto value = [&](size_t i, size_t c) {
        return uint32_t(in.at(hasTables ? 32 + 256 * c + i : 4 * i + c).u8());
    };
    uint32_t colours[256];
    // Puts the channels back in order: stored bytes 10 20 30 become 0x103020.
    for (size_t i = 0; i < 256; ++i)
        colours[i] = value(i, 0) << 16 | value(i, 2) << 8 | value(i, 1);
    raster.setColours(colours, 256);
    return !in.cut();
}

short LoadKps(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 32);
    // The height comes before the width.
    const int height = head.at(8).le16(), width = head.le16();
    if (head.at(32).cut())
        return tvkNotRecognised;
    Raster raster("IBM Kips", width, height, 8);
    // A truncated palette does not stop the picture from loading; it is only marked as incomplete.
    if (!readKipsPalette(stream, raster))
        context->PictureFlags |= tvkPictureIncomplete;
    return readStoredRows(stream, context, raster, 32);
}

const char imgSetName[] = "Img Software Set";

// The file itself holds nothing but the size.
short readImgSetPlanes(_tvk_iostream_* stream, _ld_fileio* context, ByteReader& head)
{
    const int width = readDecimal(head).value_or(0), height = readDecimal(head).value_or(0);
    // At least one byte must follow the second number; otherwise its last digits could be missing.
    if (width <= 0 || height <= 0 || head.left() == 0)
        return tvkNotRecognised;
    const OwnedStream planes[] = {openSideFile(stream, "r"), openSideFile(stream, "g"),
                                  openSideFile(stream, "b")};
    if (!planes[0] || !planes[1] || !planes[2])
        return tvkNotRecognised;
    context->PictureFlags |= tvkPictureHoldsMore;  // the planes would be useless without this file
    Raster raster(imgSetName, width, height, 8, 3, FlagSeparatePlanes);
    // With separate planes y runs on through all three: in a picture 200 high, y = 450 is row 50
    // of the third file. Each file is read strictly forwards, so no seeking is needed. A short
    // read ends the picture.
    return makeRows(planes[0].get(), context, raster, [&](int y, uint8_t* row) {
        return fread(row, size_t(width), 1, planes[y / height]->File) == 1;
    });
}

// Three numbers in twelve characters: either separated by blanks, or in fields of four that may touch.
std::tuple<int, int, int> readImgSetAttributes(ByteReader& head)
{
    const size_t size = 12;
    // The numbers are parsed from a reader limited to these twelve characters, while head moves
    // past them whatever form they have.
    ByteReader text(head.data(), std::min(size, head.left()));
    head.skip(size);
    // Tried first: "640 480 256 " gives all three. In "10241024 256" the first two run together
    // and the third is missing, so the fields of four below give 1024, 1024 and 256.
    const std::optional<int> width = readDecimal(text), height = readDecimal(text),
                             colours = readDecimal(text);
    if (width && height && colours)
        return {*width, *height, *colours};
    return {readDecimalField(text.at(0), 4), readDecimalField(text, 4), readDecimalField(text, 4)};
}

short readImgSetRecords(_tvk_iostream_* stream, _ld_fileio* context)
{
    // LoadImgSet has already read 12 bytes of the stream, so the records have to be read again
    // from the start.
    seekTo(stream, 0);
    ByteReader head(stream, 1 << 16);
    head.skip(8);
    int width = 0, height = 0, colours = 0;
    const uint8_t* palette = nullptr;
    size_t paletteColours = 0;
    // Records are a two-letter tag, eight characters of length and the data. The loop ends at
    // "PD", whose length is passed over below to reach the pixels; an unknown tag, or the end of
    // the data, refuses the file.
    while (!head.accept("PD")) {
        if (head.accept("AT")) {
            const int length = readDecimalField(head, 8);
            std::tie(width, height, colours) = readImgSetAttributes(head);
            // The attributes take 12 characters; a longer record, say 20, has 8 more to pass over.
            head.skip(length > 12 ? size_t(length - 12) : 0);
        } else if (colours >= 0 && head.accept("CM")) {
            head.skip(8);
            // The palette's size comes from the attributes, so "AT" has to precede "CM". The count
            // is kept separately because a later "AT" may change colours.
            paletteColours = size_t(colours);
            palette = head.take(3 * paletteColours);
        } else {
            return tvkNotRecognised;
        }
    }
    Raster raster(imgSetName, width, height, 8);
    if (palette)
        raster.setPalette(palette, paletteColours);
    return readStoredRows(stream, context, raster, int64_t(head.position()) + 8);
}

short LoadImgSet(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 12);
    // The size alone tells the two kinds apart: exactly 12 bytes is the small file that goes with
    // three plane files.
    if (stream->Size == 12)
        return readImgSetPlanes(stream, context, head);
    return head.accept("SCMI") ? readImgSetRecords(stream, context) : short(tvkNotRecognised);
}

short LoadQ0(_tvk_iostream_* stream, _ld_fileio* context)
{
    const OwnedStream file = openSideFile(stream, "fal");
    if (!file)
        return tvkNotRecognised;
    ByteReader text(file.get(), 1024);
    skipWhiteSpace(text);
    if (!text.accept("F_ALL(V1.00)"))
        return tvkNotRecognised;
    const int width = readDecimal(text).value_or(0), height = readDecimal(text).value_or(0);
    // Two more numbers must be present, but their values are not used.
    if (!readDecimal(text) || !readDecimal(text))
        return tvkNotRecognised;
    Raster raster("Q0", width, height, 24);
    // The picture file has no header at all, so the pixels start at 0 and the size comes entirely
    // from the "fal" file.
    return readStoredRows(stream, context, raster, 0);
}

}  // namespace

extern const FormatRows sideFileFormats = {
    formatRow("kps", "IBM Kips", "kps").signature("DFIMAG00").reads(LoadKps).byContent(),
    formatRow("img", "Img Software Set", "img").reads(LoadImgSet).byContent(),
    formatRow("q0", "Q0", "q0,rgb").reads(LoadQ0).needsFile(),
};
