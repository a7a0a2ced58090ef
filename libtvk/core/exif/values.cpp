// Reading and changing single values of an EXIF block in place.
#include <cmath>

#include "libtvk/core/exif/walk.h"
#include "libtvk/core/module.h"

namespace {

const int noUnit = 1, inches = 2, centimetres = 3;  // for the resolution

// 0 if there is no sensible value. The fields that receive it have 16 bits.
int dotsPerInch(const ExifBlock& block, int tag)
{
    const ExifField* const field = block.find(tvkExifIfd0, tag);
    const ExifField* const unitField = block.find(tvkExifIfd0, ExifResolutionUnit);
    // Without a unit field the values count as inches.
    const double unit = unitField ? block.number(*unitField) : inches;
    if (!field || unit == noUnit)  // then the values give only the shape of the pixels
        return 0;
    // For example, 118 dots per centimetre give 299.72, rounded to 300.
    const double dots = std::round(block.number(*field) * (unit == centimetres ? 2.54 : 1));
    // A value of 0/0 arrives as NaN, fails both comparisons and so gives 0 too.
    return dots >= 1 && dots <= INT16_MAX ? int(dots) : 0;
}

// Degrees, minutes and seconds. Many writers leave out what is 0, or store it as 0/0.
bool readAngle(const ExifBlock& block, int tag, int limit, char negative, double* angle)
{
    const ExifField* const value = block.find(tvkExifGps, tag);
    // The reference letter has the tag just before that of the angle.
    const ExifField* const reference = block.find(tvkExifGps, tag - 1);
    if (!value)
        return false;
    // number() gives NaN both for an index past the count and for 0/0, so one test covers both
    // habits of writers.
    const double minutes = block.number(*value, 1), seconds = block.number(*value, 2);
    // 48 degrees, 51 minutes and 30 seconds add up to 48 + 0.85 + 0.00833 = 48.85833.
    const double degrees = block.number(*value) + (std::isnan(minutes) ? 0 : minutes / 60) +
                           (std::isnan(seconds) ? 0 : seconds / 3600);
    // Written as a negation so that NaN degrees are refused as well. The sign is then set through
    // fabs, so an angle already stored as negative does not turn positive when the reference is
    // negative too.
    if (!(std::fabs(degrees) <= limit))
        return false;
    *angle = reference && *block.at(reference->data) == negative ? -std::fabs(degrees) : degrees;
    return true;
}

}  // namespace

int EXIFGetOrientation(const _tvk_metadatentry* list, int* value)
{
    // A block without a usable orientation does not end the search; the next EXIF block in the
    // list gets its turn.
    for (; (list = firstExif(list)); list = list->Next) {
        const ExifBlock block(list);
        const ExifField* const field = block.find(tvkExifIfd0, ExifOrientation);
        // NAN stands for a missing field, because it fails the range check below just as an
        // unreadable value does.
        const double orientation = field ? block.number(*field) : NAN;
        if (orientation >= 0 && orientation <= UINT16_MAX) {
            *value = int(orientation);
            return 1;
        }
    }
    return 0;
}

int EXIFSetOrientation(_tvk_metadatentry* list, int value)
{
    if (value < 0 || value > UINT16_MAX)
        return 0;
    // Only the first block that has the field is changed, and its result is final. The block is
    // const, yet setNumber writes into the data of the list entry.
    for (; (list = firstExif(list)); list = list->Next) {
        const ExifBlock block(list);
        if (const ExifField* const field = block.find(tvkExifIfd0, ExifOrientation))
            return block.setNumber(*field, value);
    }
    return 0;
}

int EXIFGetDPI(const _tvk_metadatentry* list, int* x, int* y)
{
    if (!(list = firstExif(list)))
        return 0;
    const ExifBlock block(list);
    // Both directions must be usable. Otherwise the caller's variables stay untouched.
    const int horizontal = dotsPerInch(block, ExifXResolution),
              vertical = dotsPerInch(block, ExifYResolution);
    if (!horizontal || !vertical)
        return 0;
    *x = horizontal;
    *y = vertical;
    return 1;
}

int EXIFSetDPI(_tvk_metadatentry* list, int x, int y)
{
    if (!(list = firstExif(list)) || x < 0 || y < 0)
        return 0;
    const ExifBlock block(list);
    const ExifField* const horizontal = block.find(tvkExifIfd0, ExifXResolution);
    const ExifField* const vertical = block.find(tvkExifIfd0, ExifYResolution);
    // Everything is checked before the first write, so a refusal leaves no half-changed pair.
    if (!horizontal || !vertical || horizontal->type != ExifRational || vertical->type != ExifRational)
        return 0;
    block.setNumber(*horizontal, x);
    block.setNumber(*vertical, y);
    // If the field is absent, nothing needs writing, as dotsPerInch then assumes inches anyway.
    if (const ExifField* const unit = block.find(tvkExifIfd0, ExifResolutionUnit))
        block.setNumber(*unit, inches);
    return 1;
}

int EXIFSetImageSize(_tvk_metadatentry* list, int width, int height)
{
    if (!(list = firstExif(list)) || width < 0 || height < 0)
        return 0;
    const ExifBlock block(list);
    // Writes nothing unless both fields of the pair exist.
    const auto set = [&](int group, int widthTag, int heightTag) {
        const ExifField* const across = block.find(group, widthTag);
        const ExifField* const down = block.find(group, heightTag);
        return across && down && block.setNumber(*across, width) && block.setNumber(*down, height);
    };
    // Phones write the size into the first directory as well.
    const bool first = set(tvkExifIfd0, ExifImageWidth, ExifImageLength);
    // The call stands before first, since the other order would skip the second pair whenever the
    // first one succeeded.
    return set(tvkExifPhoto, ExifPixelWidth, ExifPixelHeight) || first;
}

int EXIFGetGPS(const _tvk_metadatentry* list, double* latitude, double* longitude)
{
    const int latitudeTag = 2, longitudeTag = 4;  // the tag before tells the hemisphere
    if (!(list = firstExif(list)))
        return 0;
    const ExifBlock block(list);
    // Local results keep the caller's variables unchanged when the latitude is readable but the
    // longitude is not.
    double north, east;
    if (!readAngle(block, latitudeTag, 90, 'S', &north) || !readAngle(block, longitudeTag, 180, 'W', &east))
        return 0;
    *latitude = north;
    *longitude = east;
    return 1;
}

int EXIFGetISO(const _tvk_metadatentry* list, unsigned* value)
{
    if (!(list = firstExif(list)))
        return 0;
    const ExifBlock block(list);
    const ExifField* const field = block.find(tvkExifPhoto, ExifIsoSpeed);
    // With a complete SHORT the number lies between 0 and 65535 and is never NaN, so the
    // conversion to unsigned is well defined.
    if (!field || field->type != ExifShort)
        return 0;
    *value = unsigned(block.number(*field));
    return 1;
}

int EXIFGetMaker(const _tvk_metadatentry* list, char** text)
{
    if (!(list = firstExif(list)))
        return 0;
    const ExifBlock block(list);
    const ExifField* const field = block.find(tvkExifIfd0, ExifMake);
    if (!field)
        return 0;
    *text = MyStrdup(block.text(*field).c_str());
    // The result is 0 when the text could not be copied.
    return *text != nullptr;
}
