// The plain rasters of visualisation and image analysis programs.
#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/sidefile.h"

namespace {

short LoadX(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 8);
    const uint32_t width = head.be32(), height = head.be32();
    Raster raster("Stardent AVS X image", width, height, 32, 1, FlagArgb | FlagAlphaIfUsed);
    // The header is just two numbers without a signature, so the limit on the sides is what turns
    // away most foreign files.
    return raster.sidesWithin(16000) ? readStoredRows(stream, context, raster, 8) : short(tvkNotRecognised);
}

short LoadVips(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 64);
    const uint32_t width = head.at(4).le32(), height = head.le32(), bands = head.le32();
    const uint32_t sampleType = head.at(20).le32(), coding = head.le32();
    if (bands != 1 && bands != 3)
        return tvkNotRecognised;
    // Samples of one byte without coding are supported, so the depth below is 8 bits for one band
    // and 24 for three.
    if (sampleType != 0 || coding != 0)
        return tvkDecline(context, "VIPS: Data type is not supported !");
    Raster raster("VIPS Image", width, height, 8 * bands);
    return readStoredRows(stream, context, raster, 64);
}

short LoadAim(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The picture file has no header. This size is kept if there is no side file or its data does
    // not fit.
    int64_t width = 256, height = 256;
    if (const OwnedStream file = openSideFile(stream, "hd")) {
        ByteReader head(file.get(), 26);
        const int64_t givenWidth = head.at(22).be16(), givenHeight = head.be16();
        // The side file counts if it has the right mark and its sides multiply to exactly the file
        // size: 512 by 512 needs 262144 bytes.
        if (head.at(4).accept("AA") && givenWidth * givenHeight == stream->Size) {
            width = givenWidth;
            height = givenHeight;
        }
    }
    Raster raster("AIM", width, height, 8);
    return readRowsToEnd(stream, context, raster, ByteReader(stream, 0));
}

}  // namespace

extern const FormatRows analysisFormats = {
    formatRow("avs", "Stardent AVS X", "x,avs,mbfs,mbfavs").weak().reads(LoadX),
    formatRow("v", "VIPS Image", "v").signature("\xB6\xA6\xF2\x08").reads(LoadVips),
    formatRow("aim", "AIM Grey Scale", "ima,im").exactSize().reads(LoadAim),
};
