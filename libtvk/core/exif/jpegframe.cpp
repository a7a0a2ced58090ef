/*
 * Walks the marker segments of a JPEG from its first two bytes, skipping each by its length, until
 * a frame header gives height and width or the first scan shows that none will come.
 */
#include "libtvk/core/exif/jpegframe.h"

#include <cstdint>

namespace {

enum Marker { Temporary = 0x01, Restart0 = 0xD0, StartOfImage = 0xD8, EndOfImage, StartOfScan };

bool isFrame(int marker)
{
    const int huffmanTables = 0xC4, reserved = 0xC8, arithmeticTables = 0xCC;
    return marker >= 0xC0 && marker <= 0xCF && marker != huffmanTables && marker != reserved &&
           marker != arithmeticTables;
}

}  // namespace

bool JpegFrameSize(const void* data, size_t size, int* width, int* height)
{
    const uint8_t* at = static_cast<const uint8_t*>(data);
    const uint8_t* const end = at + size;
    if (size < 2 || at[0] != 0xFF || at[1] != StartOfImage)
        return false;
    at += 2;
    while (end - at >= 4) {
        // Moves one byte only, so that in FF FF C0 the second FF can still begin the marker.
        if (at[0] != 0xFF || at[1] == 0xFF) {  // garbage between the markers, or fill bytes
            ++at;
            continue;
        }
        const int marker = at[1];
        at += 2;
        if (marker == 0 || marker == Temporary || (marker >= Restart0 && marker <= StartOfImage))
            continue;
        if (marker == EndOfImage || marker == StartOfScan)
            return false;
        const int length = at[0] << 8 | at[1];
        // The size needs seven bytes: length, precision, height, width. 02 D0 gives 2 * 256 + 208
        // = 720.
        if (isFrame(marker) && length >= 8 && end - at >= 7) {
            *height = at[3] << 8 | at[4];
            *width = at[5] << 8 | at[6];
            return *width && *height;
        }
        if (length < 2 || length > end - at)
            return false;
        at += length;
    }
    return false;
}
