/*
 * Collects EXIF fields, XMP and IPTC for a raw picture and passes them on with it. Fields are kept
 * by group and tag as big-endian bytes, and add keeps the first value for a tag. A reader can ask
 * wants before it fetches a field. deliver comes last: it fills gaps from the RAW object,
 * overrides the orientation and colour space, and then writes the entries and the two blocks to
 * the load context.
 */
#include "libtvk/raw/deliver/metadata.h"

#include <cmath>

#include "libtvk/core/exif/walk.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/oneof.h"
#include "libtvk/raw/raw.h"

namespace {

enum Tag {
    Description = 270,
    Model = 272,
    Software = 305,
    Artist = 315,
    Xmp = 700,
    Copyright = 33432,
    FNumber = 33437,
    Iptc = 33723,
    FocalLength = 37386,
    ColourSpace = 40961,
    FilterPattern = 41730,
};

const size_t mostBytes = 60000;  // of all fields: JPEG has no room for more
const ExifOrder tableOrder = {true};

std::string bytesOf(uint32_t value, int size)
{
    std::string bytes(size_t(size), '\0');
    tableOrder.put(reinterpret_cast<unsigned char*>(bytes.data()), size, value);
    return bytes;
}

std::string dateText(time_t clock)
{
    // A clock of zero or less gives an empty text, which addText drops. The time is formatted as
    // UTC, without the local time zone.
    tm parts;
    char text[32];
    return clock > 0 && gmtime_r(&clock, &parts) && strftime(text, sizeof text, "%Y:%m:%d %H:%M:%S", &parts)
               ? text
               : "";
}

}  // namespace

bool RawMetadata::wants(int group, int tag) const
{
    if (m_fields.count({group, tag}))
        return false;
    // The first directory also describes how the raw data are stored, so it is limited to a list
    // of tags. Other groups pass except for a few tags.
    if (group == tvkExifIfd0)
        return tvkIsOneOf(
            tag, {Description, ExifMake, Model, Software, ExifDateModified, Artist, Copyright, Xmp, Iptc});
    return !tvkIsOneOf(tag, {ExifMakerNote, ExifInteropDirectory, FilterPattern});
}

void RawMetadata::add(int group, int tag, int type, std::string bytes, bool bigEndian)
{
    // XMP and IPTC travel as blocks of their own and don't count towards mostBytes. The first
    // block that isn't empty stays.
    if (group == tvkExifIfd0 && (tag == Xmp || tag == Iptc)) {
        std::string& block = tag == Xmp ? m_xmp : m_iptc;
        if (block.empty())
            block = std::move(bytes);
        return;
    }
    const size_t entryBytes = 12;
    // A field that would exceed the limit is left out as a whole, but a smaller one may still fit
    // later.
    if (m_fields.count({group, tag}) || m_size + entryBytes + bytes.size() > mostBytes)
        return;
    // A rational is two numbers of 4 bytes, which are turned one by one. Turning its 8 bytes
    // together would swap numerator and denominator.
    const size_t turned = type == ExifRational || type == ExifSignedRational ? 4 : size_t(exifTypeSize(type));
    for (size_t i = 0; !bigEndian && i + turned <= bytes.size(); i += turned)
        std::reverse(&bytes[i], &bytes[i] + turned);
    m_size += entryBytes + bytes.size();
    m_fields[{group, tag}] = {type, std::move(bytes)};
}

void RawMetadata::addText(int group, int tag, const std::string& text)
{
    // The final zero belongs to an EXIF text and is included in its count.
    if (!text.empty())
        add(group, tag, ExifAscii, text + '\0', true);
}

void RawMetadata::addShort(int group, int tag, int value)
{
    add(group, tag, ExifShort, bytesOf(uint32_t(value), 2), true);
}

void RawMetadata::addFractions(int group, int tag, std::initializer_list<double> values)
{
    std::string bytes;
    for (const double value : values) {
        // Written as a negation so that NaN is refused too. The limit keeps value * 1000 within 32
        // bits, and one bad value drops the whole field.
        if (!(value >= 0 && value < 1e6))
            return;
        // Short exposures read better as a fraction of one: 0.004 becomes 1/250, whereas an
        // aperture of 2.8 becomes 2800/1000. The lower limit keeps the denominator below a
        // million.
        const bool asReciprocal = tag == ExifExposureTime && value > 1e-6 && value < 0.3;
        bytes += bytesOf(asReciprocal ? 1 : uint32_t(lround(value * 1000)), 4);
        bytes += bytesOf(asReciprocal ? uint32_t(lround(1 / value)) : 1000, 4);
    }
    add(group, tag, ExifRational, std::move(bytes), true);
}

// Older formats have no EXIF data, others keep part of it elsewhere.
void RawMetadata::addShot(const RAW& raw)
{
    addText(tvkExifIfd0, ExifMake, raw.make);
    addText(tvkExifIfd0, Model, raw.model);
    addText(tvkExifIfd0, Artist, raw.artist);
    addText(tvkExifIfd0, Description, raw.description);
    addText(tvkExifPhoto, ExifDateTaken, dateText(raw.timestamp));
    // The field has 16 bits, so higher speeds are capped at 65535 instead of wrapping.
    if (raw.iso_speed >= 1)
        addShort(tvkExifPhoto, ExifIsoSpeed, int(lroundf(std::min(raw.iso_speed, 65535.f))));
    const std::pair<int, float> measures[] = {
        {ExifExposureTime, raw.shutter}, {FNumber, raw.aperture}, {FocalLength, raw.focal_length}};
    for (const auto& [tag, value] : measures)
        if (value > 0)
            addFractions(tvkExifPhoto, tag, {value});
}

void RawMetadata::deliver(const RAW& raw)
{
    _ld_fileio* const context = raw.load_context;
    // add ignores tags that are present, so these values don't replace fields collected before.
    addShot(raw);
    // Whatever the camera was set to, the picture is upright and in sRGB.
    m_fields[{tvkExifIfd0, ExifOrientation}] = {ExifShort, bytesOf(1, 2)};
    // Assignment replaces a value that the file brought along, which addShort would keep.
    m_fields[{tvkExifPhoto, ColourSpace}] = {ExifShort, bytesOf(1, 2)};

    AddMetadataExif(context, tableOrder.bigEndian);
    for (const auto& [place, field] : m_fields) {
        _tvk_exifentry* const entry = AddMetadataExifEntry(context);
        // Without a new entry the remaining fields are dropped, but XMP and IPTC still follow.
        if (!entry)
            break;
        entry->Group = place.first;
        entry->Tag = uint16_t(place.second);
        entry->Type = uint16_t(field.type);
        // Counts values, not bytes: 8 bytes of a rational are one, and "abc" with its zero is
        // four.
        entry->Count = int(field.bytes.size()) / exifTypeSize(field.type);
        // Small values lie in the entry itself; larger ones need their own memory, which the entry
        // then refers to.
        if (field.bytes.size() > sizeof entry->Value) {
            if (!(entry->Data = static_cast<unsigned char*>(malloc(field.bytes.size()))))
                throw std::bad_alloc();
            entry->Length = int(field.bytes.size());
        }
        memcpy(entry->Data ? entry->Data : entry->Value, field.bytes.data(), field.bytes.size());
    }
    // XMP is text and ends at its first zero, which cuts off padding. IPTC is binary and may
    // contain zeros, so it goes with its full size.
    AddMetadata(context, tvkMetaXmp, m_xmp.data(), int(strlen(m_xmp.c_str())));
    tvkAddBareIptc(context, m_iptc.data(), m_iptc.size());
}
