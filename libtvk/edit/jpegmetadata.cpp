// Comment, dates, thumbnail and metadata blocks of a JPEG file, changed in place.
#include "libtvk/core/asciitext.h"
#include "libtvk/core/exceptions.h"
#include "libtvk/core/exif/walk.h"
#include "libtvk/edit/edit.h"
#include "libtvk/edit/jpegorientation.h"
#include "libtvk/edit/jpegrecode.h"
#include "libtvk/edit/wholefile.h"
#include "libtvk/formats/jpeg/imageresources.h"

namespace {

using namespace std::string_view_literals;

// Tells replace() which sections belong to the block being changed.
typedef bool (*Kind)(const JPEG_SECTION&);

bool isComment(const JPEG_SECTION& section)
{
    return section.code == JPEG_COM;
}

bool isIptc(const JPEG_SECTION& section)
{
    // Other sections with this marker but without the name are not touched by replace().
    return section.begins(MarkerIptc, jpegResourcesName);
}

bool isProfile(const JPEG_SECTION& section)
{
    // The sv suffix keeps the zero at the end of the signature, which a plain C string would lose.
    return section.begins(MarkerIcc, "ICC_PROFILE\0"sv);
}

bool isPacket(const JPEG_SECTION& section)
{
    return section.isPacket();
}

std::string_view viewOf(const void* data, int size)
{
    // A negative size gives an empty view instead of a huge one.
    return {static_cast<const char*>(data), size_t(std::max(size, 0))};
}

// All is for blocks that may be split over several sections, where leftover parts would be read
// together with the new ones. First leaves later sections of the same kind in place, such as a
// second comment.
enum Replaced { First, All };

// New sections go after the first two, and after the EXIF block and the multi-picture index, which readers
// expect at the start. Never between sections with the same marker: the parts of a long block must be
// adjacent.
size_t placeOfNew(const std::vector<JPEG_SECTION>& sections)
{
    // Needs more than two sections, which replace() checks. If an EXIF section is followed by
    // three ICC parts and a table, the place starts at 2, between the first two parts, and moves
    // on to 4, behind the last.
    size_t place = 2;
    for (size_t i = place; i < sections.size(); ++i)
        if (sections[i].isExif() || sections[i].isIndex())
            place = i + 1;
    while (sections[place].isMetadata() && sections[place].code == sections[place - 1].code)
        ++place;
    return place;
}

// The new sections take the place of the first existing one of that kind, if there is one.
short replace(JPEG_SECTIONS& jpeg, Kind isOfKind, Replaced replaced, const std::vector<JPEG_SECTION>& fresh)
{
    std::vector<JPEG_SECTION>& sections = jpeg.sections;
    auto place = std::find_if(sections.begin(), sections.end(), isOfKind);
    if (place != sections.end()) {
        // The search starts behind the first match, so its iterator stays valid for the erase
        // below, which yields the position for the new sections.
        if (replaced == All)
            sections.erase(std::remove_if(place + 1, sections.end(), isOfKind), sections.end());
        place = sections.erase(place);
    } else if (sections.size() > 2) {
        // In a file with fewer sections there is no place for new ones, but removing something
        // that is not there still succeeds.
        place = sections.begin() + placeOfNew(sections);
    } else if (!fresh.empty()) {
        fputs("Too few sections!\n", stderr);
        return tvkReadError;
    }
    sections.insert(place, fresh.begin(), fresh.end());
    return tvkOk;
}

std::vector<JPEG_SECTION> iptcSections(std::string_view block)
{
    std::vector<JPEG_SECTION> sections;
    jpegSplitResources(block, [&](std::string_view part) {
        // Every part gets the name again, since isIptc() recognises a section by it and a later
        // edit has to find them all.
        sections.push_back({MarkerIptc, std::string(jpegResourcesName).append(part)});
    });
    return sections;
}

// An EXIF block with a blank field for each non-null date. Empty when out of memory.
std::string newExif(const char* const (&dates)[3])
{
    // The 19 characters of a date and the terminating zero. EXIFSetDate fills in the values later,
    // so only the size matters here.
    const int dateSize = 20;
    unsigned char blank[dateSize] = {};
    const _tvk_exifentry places[] = {
        {ExifDateTaken, ExifAscii, tvkExifPhoto, dateSize, {}, dateSize, blank},
        {ExifDateDigitized, ExifAscii, tvkExifPhoto, dateSize, {}, dateSize, blank},
        {ExifDateModified, ExifAscii, tvkExifIfd0, dateSize, {}, dateSize, blank}};
    // The orientation is included even if no date is given, so that turnOrientation() finds a tag
    // to change in a new block.
    std::vector<_tvk_exifentry> entries = {{ExifOrientation, ExifShort, tvkExifIfd0, 1, {1}, 0, nullptr}};
    for (int i = 0; i < 3; ++i)
        if (dates[i])
            entries.push_back(places[i]);
    const _tvk_exiftable table = {false, int(entries.size()), entries.data()};
    _tvk_metadatentry* built = ExifBuild(&table);
    const std::string block(built ? viewOf(built->Data, built->Size) : "");
    tvkFreeMetadata(&built);
    return block;
}

int codeOf(int degrees)
{
    return degrees == 90    ? tvkLosslessTurn90
           : degrees == 180 ? tvkLosslessTurn180
           : degrees == -90 ? tvkLosslessTurn270
                            : tvkLosslessNone;
}

bool turnOrientation(JPEG_SECTIONS* jpeg, int turn)
{
    int orientation;
    // Known turns come first, because -90 would otherwise count as "keep" and 90 as a new
    // orientation. With orientation 8, a turn of 90 gives 1, whereas a turn of 6 simply stores 6.
    // Other negative values change nothing and succeed even without a tag.
    if (const int code = codeOf(turn))
        return jpegGetOrientation(jpeg, &orientation) &&
               jpegSetOrientation(jpeg, jpegTurnedOrientation(orientation, code));
    return turn < 0 || jpegSetOrientation(jpeg, turn);
}

template <class Change>
short edit(const char* path, const Change& change)
{
    return tvkEditJpeg(path, path, [&](JPEG_SECTIONS& jpeg) {
        // The change runs before the first section is examined, so a new EXIF block that
        // tvkJPEGSetDate puts in front counts as the first, and no JFIF header is added before it.
        const short result = change(jpeg);
        // A JFIF header implies grey or YCbCr, so it is not added to pictures in other colour spaces.
        const int first = jpeg.sections[0].code;
        if (first != JPEG_APP0 && first != MarkerExif && jpegHasUsualColours(jpeg.sections))
            jpeg.sections.insert(jpeg.sections.begin(),
                                 {JPEG_APP0, std::string("JFIF\0\1\1\1\1\x2C\1\x2C\0\0"sv)});
        return result;
    });
}

bool addEntry(_tvk_metadatentry** list, int type, std::string_view data)
{
    _tvk_metadatentry* const entry = tvkMetadataGet(list, type, true);
    return entry && tvkMetadataSet(entry, data.data(), int(data.size()));
}

}  // namespace

short tvkJPEGSetComment(const char* path, const char* text)
{
    return edit(path, [&](JPEG_SECTIONS& jpeg) {
        // The terminating zero is stored as part of the comment. Only the first comment is
        // replaced or removed, so after a removal the next one, if any, becomes the first.
        return text ? replace(jpeg, isComment, First, {{JPEG_COM, std::string(text) + '\0'}})
                    : replace(jpeg, isComment, First, {});
    });
}

short tvkJPEGSetDate(const char* path, const char* taken, const char* digitized, const char* modified,
                     int turn)
{
    return edit(path, [&](JPEG_SECTIONS& jpeg) -> short {
        if (!jpeg.findExif())
            jpeg.sections.insert(jpeg.sections.begin(), {MarkerExif, newExif({taken, digitized, modified})});
        // newExif() returns an empty block when it fails, and that is not recognised as EXIF.
        if (!jpeg.findExif())
            return tvkNoMemory;
        // The entry refers to the section's own bytes, as nothing is copied back after
        // EXIFSetDate. It outlives the turn because the orientation is overwritten in place and no
        // section is added or moved.
        _tvk_metadatentry exif = jpeg.findExif()->exif();
        if (!turnOrientation(&jpeg, turn))
            return tvkNoOrientation;
        return EXIFSetDate(&exif, taken, digitized, modified) ? tvkOk : tvkDeclined;
    });
}

short tvkJPEGSetThumbnail(const char* path, const void* thumbnail, int size)
{
    return edit(path, [&](JPEG_SECTIONS& jpeg) -> short {
        JPEG_SECTION* const exif = jpeg.findExif();
        return !exif || jpegSetThumbnail(exif, viewOf(thumbnail, size)) ? tvkOk : tvkDeclined;
    });
}

short tvkJPEGRotateThumbnail(const char* path, int turn)
{
    return edit(path, [&](JPEG_SECTIONS& jpeg) -> short {
        // Starting from upright, the resulting orientation is the move itself: 90 gives 6,
        // MoveTurn90, and 270 is treated as -90 and gives 8, MoveTurn270. Other angles give
        // MoveNone.
        const JpegMove move = JpegMove(jpegTurnedOrientation(MoveNone, codeOf(turn == 270 ? -90 : turn)));
        JPEG_SECTION* const exif = jpeg.findExif();
        return !exif || jpegMoveThumbnail(exif, move) ? tvkOk : tvkDeclined;
    });
}

short tvkJPEGSetIPTC(const char* path, const void* iptc, int iptcSize, const void* xmp, int xmpSize,
                     const void* icc, int iccSize)
{
    return edit(path, [&](JPEG_SECTIONS& jpeg) {
        // The blocks are replaced one after another, and the first failure skips the rest. A null
        // block never reaches replace(), so its sections stay.
        short failure =
            iptc ? replace(jpeg, isIptc, All, iptcSections(viewOf(iptc, iptcSize))) : short(tvkOk);
        if (icc && !failure)
            failure = replace(jpeg, isProfile, All, {{MarkerIcc, std::string(viewOf(icc, iccSize))}});
        // Only the packet itself is exchanged; other XMP sections are not packets and remain.
        if (xmp && !failure)
            failure = replace(jpeg, isPacket, First, {{MarkerExif, std::string(viewOf(xmp, xmpSize))}});
        return failure;
    });
}

short tvkJPEGGetIPTC(const char* path, _tvk_metadatentry** list)
{
    return tvkCatch([&]() -> short {
        std::string content, block;
        if (const short failure = tvkReadWholeFile(path, &content))
            return failure;
        JPEG_SECTIONS jpeg;
        if (jpeg.read(content))
            return tvkReadError;
        for (const JPEG_SECTION& section : jpeg.sections)
            if (section.code == MarkerIptc)
                jpegJoinResources(&block, section.payload);
        // A block no longer than the name holds no resources and is not reported.
        if (block.size() > jpegResourcesName.size() && !addEntry(list, tvkMetaIptc, block))
            return tvkNoMemory;

        const auto xmp = std::find_if(jpeg.sections.begin(), jpeg.sections.end(), isPacket);
        if (xmp == jpeg.sections.end())
            return tvkOk;
        // Skips the signature, which ends with the first zero. tvkJPEGSetIPTC expects it, so a
        // caller who writes the packet back has to put it in front again. Without a zero, npos + 1
        // is 0 and the whole payload is used.
        const std::string_view packet = std::string_view(xmp->payload).substr(xmp->payload.find('\0') + 1);
        return packet.empty() || addEntry(list, tvkMetaXmp, packet) ? tvkOk : tvkNoMemory;
    });
}
