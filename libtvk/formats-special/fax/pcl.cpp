// Writes a one-page print job in Page Control Language: uncompressed rows, one per command.
#include <string>

#include "libtvk/core/module.h"

namespace {

short writePcl(_tvk_iostream_* stream, _sv_fileio* context)
{
    const bool colour = context->Type != tvkTypeBit;
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "Page Control Language");
    info.Flags = colour ? 0 : uint32_t(FlagInvertLevels);
    info.BitsPerPlane = colour ? 24 : 1;
    info.BytesPerPlane = tvkPaddedBytes(context->Width, info.BitsPerPlane, 1);
    if (const short stop = InitializeWriteBlock(context, &info))
        return stop;

    // Reset, portrait, no top margin, letter paper, cursor to the top left; then resolution and size.
    tvkStreamWriteString(stream, "\033E\033&l0O\033&l0E\033&l2A\033*p0x0Y");
    tvkStreamPrintFormat(stream, "\033*t%dR\033*r%ds%dT", context->Xdpi, context->Width, context->Height);
    if (colour) {
        const uint8_t rgbByPixel[] = {0, 3, 0, 8, 8, 8};
        tvkStreamPrintFormat(stream, "\033*t%dh%dV\033*v6W", context->Width, context->Height);
        fwrite(rgbByPixel, 1, sizeof rgbByPixel, stream->File);
    }
    // Start of the raster, no compression.
    tvkStreamWriteString(stream, colour ? "\033*r2A\033*b0M" : "\033*r1A\033*b0M");

    const std::string transfer = "\033*b" + std::to_string(info.BytesPerPlane) + "W";
    const short result =
        tvkWriteCodedRows(stream, context, info, [&](const unsigned char* row, int size, ByteWriter& out) {
            out.put(transfer.data(), transfer.size());
            out.put(row, size_t(size));
        });
    // End of the raster, eject the page, reset.
    tvkStreamWriteString(stream, "\033*rC\033&l0H\033E");
    return result;
}

short SavePcl(const char* path, _sv_fileio* context)
{
    if (context->Type != tvkTypeBit && context->Type != tvkTrueColourTypes)
        return tvkWrongType;
    return tvkWriteFile(path, context, writePcl);
}

void PclGetFormat(_tvk_savetype* list)
{
    tvkAccept(list, {tvkThreeByteTypes, tvkTypeBit});
}

}  // namespace

extern const FormatRows pclFormats = {
    formatRow("pcl", "Page Control Language", "pcl").writes(SavePcl, PclGetFormat),
};
