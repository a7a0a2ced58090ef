/*
 * Reads and changes the orientation in the EXIF block and keeps the copy in the XMP packet equal
 * to it. Reading and setting share one search, so they agree on which EXIF block counts. Turns are
 * computed separately, by stepping through a table.
 */
#include "libtvk/edit/jpegorientation.h"

#include "libtvk/core/exif/exif.h"
#include "libtvk/edit/jpegblocks.h"

namespace {

JPEG_SECTION* findOrientation(JPEG_SECTIONS* jpeg, int* orientation)
{
    for (JPEG_SECTION& section : jpeg->sections) {
        const _tvk_metadatentry entry = section.exif();
        if (section.isExif() && EXIFGetOrientation(&entry, orientation))
            return &section;
    }
    return nullptr;
}

// Overwrites the one-digit orientation in an XMP packet, whether it is an attribute or an element.
void setInPacket(std::string* packet, int orientation)
{
    const std::string_view name = "tiff:Orientation";
    for (size_t at = 0; (at = packet->find(name, at)) != packet->npos;) {
        at += name.size();
        const size_t value = packet->find_first_not_of("=\"'> \t\r\n", at);
        // A separator must follow the name, so longer names do not match, and the value must be
        // exactly one digit with something after it. Nothing is inserted, so the packet keeps its
        // length.
        if (value != packet->npos && value > at &&
            packet->find_first_not_of("0123456789", value) == value + 1)
            (*packet)[value] = char('0' + orientation);
    }
}

}  // namespace

int jpegTurnedOrientation(int orientation, int code)
{
    // Indexed by the old orientation, one step per quarter turn: 8 with code 2 goes to 1, then 6.
    // An unknown 0 acts like 1, and values above 8 are returned unchanged.
    static const int turnedRight[] = {6, 6, 7, 8, 5, 2, 3, 4, 1};
    for (; code > 0 && orientation <= MoveTurn270; --code)
        orientation = turnedRight[orientation];
    return orientation;
}

bool jpegGetOrientation(JPEG_SECTIONS* jpeg, int* orientation)
{
    return findOrientation(jpeg, orientation);
}

bool jpegSetOrientation(JPEG_SECTIONS* jpeg, int orientation)
{
    int old;
    JPEG_SECTION* const exif = findOrientation(jpeg, &old);
    if (!exif)
        return false;
    _tvk_metadatentry entry = exif->exif();
    if (!EXIFSetOrientation(&entry, orientation))
        return false;
    // Larger values would not fit into the packet's single digit.
    for (JPEG_SECTION& section : jpeg->sections)
        if (section.isPacket() && orientation <= MoveTurn270)
            setInPacket(&section.payload, orientation);
    return true;
}
