// Picture variables of Texas Instruments calculators. On the small models a picture always has the size of
// the screen; the writer makes TI-92 files of any size.
#include <numeric>
#include <string>

#include "libtvk/formats-special/handheld/darkbits.h"
#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// Leaves the reader at the pixels.
bool TiPictureHeader(ByteReader& head, int model, int& width, int& height)
{
    height = 63;
    if (model == 73 || model == 82 || model == 83) {
        width = 96;
        // A picture of 96 x 63 takes 12 * 63 = 756 bytes. With a size of 758 two more bytes stand
        // before the pixels and are skipped.
        const int size = head.at(70).le16();
        head.skip(size == 758 ? 2 : 0);
        return size == 752 || size == 756 || size == 758;
    }
    if (model == 85 || model == 86) {
        width = 128;
        // The entry's length varies with the name, so the place of the data is worked out from it.
        // F0 03 is 1008, or 16 * 63, the bytes of a 128 x 63 picture; behind it the reader is at
        // the pixels.
        const size_t entrySize = head.at(55).le16();  // including the variable's name
        return head.at(59 + entrySize).accept("\xF0\3");
    }
    const bool isPicture = head.at(8).accept("\1\0") && head.at(58).accept("\1\0\x52\0\0\0") &&
                           head.at(72).accept("\x10\0\0\0") && head.at(80).accept("\xA5\x5A\0\0");
    // These models store their own size, which replaces the 63 set above. Height is at byte 88 and
    // width at 90, so the pixels start at 92, the full length of the head that LoadTi reads.
    height = head.at(88).be16();
    width = head.be16();
    return isPicture && (model == 89 || model == 92);
}

short LoadTi(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 92);
    const int model = readDecimalField(head.at(4), 2);
    int width, height;
    // Reading the two model digits leaves the reader at byte 6, so the stars tested here are those
    // behind the number, as in "**TI92**".
    if (!head.accept("**") || !TiPictureHeader(head, model, width, height) || head.cut())
        return tvkNotRecognised;
    Raster raster(("Ti-" + std::to_string(model) + " Bitmap file").c_str(), width, height, 1);
    raster.invert();
    const int64_t offset = int64_t(head.position()), longestEnd = 64;
    // Up to 64 bytes behind the rows count as the normal end of a file. A TI-92 picture of 240 x
    // 128 ends at 92 + 3840, so a file of more than 3996 bytes is marked as holding more.
    if (stream->Size > offset + raster.storedBytes() + longestEnd)  // further variables
        context->PictureFlags |= tvkPictureHoldsMore;
    return readStoredRows(stream, context, raster, offset);
}

// The size in bytes of height and width, the rows and the picture tag.
int64_t objectSize(const _sv_fileio* context)
{
    return 4 + int64_t(tvkPaddedBytes(context->Width, 1, 1)) * context->Height + 1;
}

short writeTi92(_tvk_iostream_* stream, _sv_fileio* context)
{
    // The array is padded with zeros to 8 bytes, the fixed length of both name fields. This keeps
    // the later fields at the offsets that TiPictureHeader tests: 58, 72 and 80.
    const char name[8] = "Pexolt";
    const int pictureTag = 0xDF;
    _sv_info info;
    if (const short stop = startDarkBits(context, info, "TI-92 Bitmap file"))
        return stop;
    ByteWriter out;
    out.put("**TI92**\1\0", 10);
    out.put(name, sizeof name);  // the folder name
    out.fill(0, 40);
    out.put("\1\0\x52\0\0\0", 6);
    out.put(name, sizeof name);
    out.be32(0x10000000);
    // This is the length of the whole file: 86 bytes up to here and the next field, 2 for the size
    // word, the object and 2 for the checksum.
    out.le32(uint32_t(objectSize(context) + 90));
    out.put("\xA5\x5A\0\0\0\0", 6);
    // The start of the sum is kept as an index because the buffer may move as it grows.
    const size_t summedFrom = out.size();
    out.be16(int(objectSize(context)));
    out.be16(context->Height);
    out.be16(context->Width);
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, y, 1))
            return stop;
        out.put(info.Buffer, size_t(info.BytesPerPlane));
    }
    out.u8(pictureTag);
    // The checksum adds up the bytes from the size word to the picture tag, and its low 16 bits
    // are stored. It has to come after the tag, which is part of the sum.
    out.le16(std::accumulate(out.data() + summedFrom, out.data() + out.size(), 0));
    out.writeTo(stream);
    return tvkOk;
}

short SaveTi92(const char* path, _sv_fileio* context)
{
    // The size also bounds the height, as each row has at least one byte. Width is tested
    // separately: 70000 x 1 has a size of 8755 but does not fit in its 16-bit field.
    if (objectSize(context) > 65535 || context->Width > 65535)
        return tvkWrongSize;
    return tvkWriteFile(path, context, writeTi92);
}

}  // namespace

extern const FormatRows tiFormats = {
    formatRow("ti", "TI Bitmap", "92i,73i,82i,83i,85i,86i,89i")
        .signature("**TI")
        .reads(LoadTi)
        .writes(SaveTi92, acceptOneBit)
        .byContent(),
};
