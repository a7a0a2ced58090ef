// Application files with an embedded picture at a fixed offset, or at an offset stored in the file.
#include <algorithm>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats-special/containers/documentrow.h"
#include "libtvk/formats-special/shared/embedded.h"
#include "libtvk/formats-special/shared/pictures.h"
#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats/gif/gif.h"

namespace {

const char albumName[] = "Album bébé";

// Picture counts are signed elsewhere, so a stated 0xFFFFFFFF becomes 2147483647 instead of -1.
int pictureCount(uint32_t stated)
{
    return int(std::min<uint32_t>(stated, INT32_MAX));
}

short LoadAfx(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The offset is the last big-endian word of the 288-byte header.
    const uint32_t offset = ByteReader(stream, 288).at(284).be32();
    return readEmbedded(stream, context, Codec::Jpeg, offset, "Auto F/X");
}

short LoadSdt(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The GIF data starts here, and LoadGifData() is given no offset, so the stream has to be
    // positioned first.
    seekTo(stream, 32);
    tvkRefuseBombs(context);
    return LoadGifData(stream, context, "SmartDraw 6 template", OriginBottom);
}

// The file is the picture itself. The table row has no signature, so whatever does not start like
// a PNG is left to the JPEG reader to accept or refuse.
short LoadFrm2(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4);
    if (head.size() < 4)
        return tvkNotRecognised;
    return readEmbedded(stream, context, head.accept("\x89PNG") ? Codec::Png : Codec::Jpeg, 0, albumName);
}

short LoadTjp(_tvk_iostream_* stream, _ld_fileio* context)
{
    context->NumberOfImages = pictureCount(ByteReader(stream, 28).at(24).be32());
    const int64_t wanted = int64_t(wantedPicture(context));
    if (wanted >= context->NumberOfImages)
        return tvkNotRecognised;
    // A table of 4-byte big-endian offsets starts at 40; picture 3, counted from 0, has its offset
    // at 52.
    seekTo(stream, 40 + 4 * wanted);
    return readEmbedded(stream, context, Codec::Jpeg, tvkStreamReadLongMsbf(stream), "Tilepic");
}

short LoadPsf(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int count = context->NumberOfImages = pictureCount(ByteReader(stream, 32).at(28).le32());
    // A number out of range selects the nearest picture, and the caller sees the corrected one:
    // with 3 pictures, 7 becomes 2. The inner maximum keeps the upper bound from falling below the
    // lower one when the count is 0, which std::clamp does not allow.
    const int wanted = context->Params.ImageWanted =
        std::clamp(context->Params.ImageWanted, 0, std::max(count - 1, 0));
    // Entries of 48 bytes start at 76, each beginning with the position of a record. The JPEG data
    // lies 16 bytes into that record.
    seekTo(stream, 76 + 48 * int64_t(wanted));
    const int64_t record = count > 0 ? tvkStreamReadLongLsbf(stream) : 0;
    return readEmbedded(stream, context, Codec::Jpeg, record + 16, "PhotoStudio File");
}

short LoadUleadPst(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headSize = 40, recordMark = 20;
    context->NumberOfImages = ByteReader(stream, 258).at(256).le16();
    // Skips a table of 4 bytes per picture: with 5 pictures the first record is at 548.
    int64_t record = 528 + 4 * context->NumberOfImages;
    // Records have no index, so they are walked one by one. The loop has no bound of its own: a
    // number past the last picture ends at the first place without the record mark.
    for (size_t number = 0;; ++number) {
        seekTo(stream, record);
        ByteReader head(stream, headSize);
        if (head.le32() != recordMark)
            return tvkReadError;
        if (number == wantedPicture(context))
            return readEmbedded(stream, context, Codec::Jpeg, record + headSize, "Ulead Pattern");
        const int64_t pictureSize = head.le32(), otherSize = head.at(32).le32();
        // A picture of 1000 bytes with 200 further ones moves on by 40 + 1000 + 200 + 264 = 1504.
        record += headSize + pictureSize + otherSize + 264;
    }
}

short LoadPp4(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t offset = ByteReader(stream, 46).at(42).le32();
    // At offset 0 the TIFF reader would be handed the outer file, which begins with "II" as well.
    if (offset == 0)
        return tvkNotRecognised;
    return readEmbedded(stream, context, Codec::Tiff, offset, "Micrografx Picture Publisher 4.0");
}

short LoadPp5(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 1030);
    // Looks for the start of a little-endian TIFF at even offsets. Starting at 6 passes over the
    // "II" that ends the file's own signature "PPUBII".
    for (head.at(6); !head.cut(); head.skip(2))
        if (head.accept("II"))
            return readEmbedded(stream, context, Codec::Tiff, int64_t(head.position()) - 2,
                                "Micrografx Picture Publisher 5.0");
    return tvkNotRecognised;
}

}  // namespace

// The row "frm2" is the only one made by formatRow(): there the picture is the entire file, so it
// is not marked as a preview.
extern const FormatRows locatedPictureFormats = {
    documentRow("fff", "Maggi Hairstyles & Cosmetics", "fff")
        .signature("hairstyles & cosmetic  \0", 452)
        .reads(embeddedAt(Codec::Jpeg, 3272, "MAGGI Hairstyles & Cosmetics")),
    documentRow("upst", "Ulead Pattern", "pst").signature("IIO1").reads(LoadUleadPst),
    documentRow("pan", "SmoothMove Pan Viewer", "pan")
        .signature("IPSM")
        .reads(embeddedAt(Codec::Jpeg, 64, "SmoothMove Pan Viewer"))
        .byContent(),
    documentRow("afx", "Auto F/X", "afx").signature("\211AFX").reads(LoadAfx).byContent(),
    documentRow("psf", "PhotoStudio File", "psf").signature("FSPA").reads(LoadPsf).byContent(),
    documentRow("tjp", "TilePic", "tjp").signature("TPC\n").reads(LoadTjp).byContent(),
    documentRow("xp0", "SecretPhotos puzzle", "xp0")
        .signature("\1\0\0\0")
        .reads(embeddedAt(Codec::Jpeg, 1779, "SecretPhotos puzzle")),
    documentRow("sdt", "SmartDraw 6 template", "sdt").signature("SMARTDRW").reads(LoadSdt).byContent(),
    documentRow("zmf", "Zoner Callisto Metafile (preview)", "zmf")
        .signature("\xD0\xCF\x11\xE0")
        .reads(embeddedAt(Codec::Bmp, 3072, "Zoner Callisto Metafile (preview)"))
        .byContent(),
    documentRow("fpr", "Fun Photor", "fpr").reads(embeddedAt(Codec::Png, 4, "FunPhotor")),
    formatRow("frm2", albumName, "frm").reads(LoadFrm2),
    documentRow("pp4", "Micrografx Picture Publisher 4.0", "pp4").signature("II").reads(LoadPp4),
    documentRow("pp5", "Micrografx Picture Publisher 5.0", "pp5")
        .signature("PPUBII")
        .reads(LoadPp5)
        .byContent(),
};
