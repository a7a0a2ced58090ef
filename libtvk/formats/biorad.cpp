// Stacks of grey pictures from Bio-Rad's confocal microscopes.
#include <algorithm>

#include "libtvk/core/module.h"
#include "libtvk/core/rows/bombs.h"

namespace {

const int headerSize = 76;
const int identifier = 12345;  // tells it from other formats with the same extension

// The fields that matter from the file's header. A byteFormat of 0 means two bytes per pixel, and
// isBiorad accepts only 1 besides it.
struct Header {
    int width, height, pictures;
    int byteFormat, identifier;

    bool hasWords() const { return byteFormat == 0; }
    int64_t pictureBytes() const { return int64_t(width) * height * (hasWords() ? 2 : 1); }
};

Header readHeader(ByteReader& in)
{
    Header h;
    h.width = in.le16();
    h.height = in.le16();
    h.pictures = in.le16();
    in.skip(8);  // range of the levels, notes
    h.byteFormat = in.le16();
    // The fields read and skipped before this leave the reader at byte 16, so the identifier is
    // taken from byte 54. writeBiorad must fill the same gaps.
    in.skip(38);  // number, name and colour
    h.identifier = in.le16();
    return h;
}

bool isBiorad(const Header& h, int64_t fileSize)
{
    // Each factor comes from 16 bits, so the product stays below 2^48 and cannot overflow int64_t.
    return h.width > 0 && h.height > 0 && h.pictures > 0 && h.byteFormat <= 1 && h.identifier == identifier &&
           fileSize >= int64_t(h.width) * h.height * h.pictures + headerSize;
}

short writeBiorad(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    info.BitsPerPlane = 8;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    ByteWriter out;
    out.le16(context->Width);
    out.le16(context->Height);
    out.le16(1);
    out.fill(0, 8);
    // Declares one byte per pixel, matching the 8 bits requested above.
    out.le16(1);
    out.fill(0, 38);
    out.le16(identifier);
    // The fields so far take 56 bytes; 20 zeros complete the header, behind which readers expect
    // the pixels.
    out.fill(0, headerSize - out.size());
    out.writeTo(stream);
    return WriteUncompressedData(stream, context, info);
}

}  // namespace

short LoadBiorad(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, headerSize);
    const Header h = readHeader(head);
    // The size is tested as well as the fields, so a file shorter than the header is turned down.
    if (head.size() < headerSize || !isBiorad(h, stream->Size))
        return tvkNotRecognised;

    const int wanted = context->Params.ImageWanted;
    context->NumberOfImages = h.pictures;
    _ld_info info;
    LoadInfoInit(&info);
    info.Width = h.width;
    info.Height = h.height;
    info.BitsPerPlane = 8;
    if (h.hasWords()) {
        info.ComponentsPerPixel = 1;
        info.BitsPerPlane = 16;
    }
    tvkSetText(info.Description, "Biorad");
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    const RowFeeder rows(context, info);
    // A request outside the stack falls back to the first picture.
    const int page = wanted >= 0 && wanted < h.pictures ? wanted : 0;
    // Pictures follow each other without gaps. For 512 x 512 words, page 2 starts at 76 + 2 *
    // 524288 = 1048652. The product is computed in 64 bits because pictureBytes() returns int64_t.
    fseeko(stream->File, headerSize + page * h.pictureBytes(), SEEK_SET);
    return ReadUncompressedData(stream, context, &info);
}

short SaveBiorad(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeBiorad);
}

void BioradGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkTypeGrey});
}

extern const FormatRows bioradFormats = {
    formatRow("biorad", "Biorad", "pic")
        .reads(refusingBombs(LoadBiorad))
        .writes(SaveBiorad, BioradGetFormat)
        .holdsSidesUpTo(UINT16_MAX),
};
