// JPEG pictures behind the header of another program.
#include <algorithm>

#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/png/data.h"

namespace {

const uint8_t startOfImage[] = {0xFF, 0xD8};

short loadFrom(_tvk_iostream_* stream, _ld_fileio* context, size_t place, const char* formatName)
{
    fseeko(stream->File, off_t(place), SEEK_SET);
    return LoadJpegData(stream, context, formatName, 0);
}

// A Macintosh file header precedes the picture.
short LoadJpegMac(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t appleDouble = 0x00051607;
    const size_t searched = 768;
    ByteReader head(stream, 70 + searched);
    const uint32_t signature = head.be32();
    head.skip(58);
    const uint8_t* const type = head.take(8);
    if (signature != appleDouble || !type || memcmp(type, "JPEG8BIM", 8))
        return tvkNotRecognised;
    const uint8_t* const end = head.data() + head.left();
    const uint8_t* const start =
        std::search(head.data(), end, startOfImage, startOfImage + sizeof startOfImage);
    if (start == end)
        return tvkNotRecognised;
    return loadFrom(stream, context, head.position() + size_t(start - head.data()), "JPEG 8BIM header (Mac)");
}

// In a TIFF, PSD or camera raw file that its own reader has refused, a JPEG near the start is a thumbnail or
// a first strip, and must not be taken for the picture.
bool isDocument(const uint8_t* start)
{
    for (const char* const signature : {"8BPS", "II*\0", "MM\0*", "II+\0", "MM\0+", "FUJI", "FOVb"})
        if (!memcmp(start, signature, 4))
            return true;
    return false;
}

}  // namespace

short LoadJpegOther(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t searched = 512, nameBehindStart = 6;
    fseeko(stream->File, 0, SEEK_SET);
    ByteReader head(stream, searched);
    const uint8_t* const bytes = head.take(searched);
    if (!bytes || isDocument(bytes))
        return tvkNotRecognised;
    context->PictureFlags |= tvkPictureHoldsMore;  // the JPEG may be a song's cover or a film's first frame
    if (pngIsJng(bytes))
        return LoadJngData(stream, context);
    context->PictureFlags |= tvkPicturePreview;
    for (size_t i = 0; i <= searched - 5; ++i) {
        if (!memcmp(bytes + i, startOfImage, sizeof startOfImage))
            return loadFrom(stream, context, i, "JPEG based file");
        if (i >= nameBehindStart && !memcmp(bytes + i, "JFIF", 4))
            return loadFrom(stream, context, i - nameBehindStart, "JPEG based file");
    }
    return tvkNotRecognised;
}

extern const FormatRows jpegMacFormats = {
    formatRow("mjpg", "JPEG 8BIM header (Mac)", "jpg,jpeg,jif,jfif,J,jpe").reads(LoadJpegMac).byContent(),
};

extern const FormatRows jpegInsideFormats = {
    formatRow("*", "JFIF based file", "").reads(LoadJpegOther).byContent(),
};
