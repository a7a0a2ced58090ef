// Reads the comments and metadata of a TIFF page.
#include <cstdlib>

#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/metadata/measure.h"
#include "libtvk/formats/psd/psd.h"
#include "libtvk/formats/tiff/state.h"

namespace {

typedef std::vector<unsigned char> Bytes;

// The bytes are as the file has them and may lack a closing zero, so callers must pass the size
// along with the pointer.
const char* textOf(const Bytes& bytes)
{
    return reinterpret_cast<const char*>(bytes.data());
}

// Any number of fields may claim the same large piece of the file.
Bytes read(const TiffDirectory& directory, const TiffField* field, _ld_fileio* context)
{
    // A null field passes through here as absent. The size is compared in 64 bits before anything
    // is allocated, so a damaged count cannot ask for more than the whole file holds.
    const bool mayBeThere = field && field->size() <= uint64_t(context->Stream->Size);
    // An empty result may mean an absent tag, a value too large for the file or for the room left,
    // or one that is cut off. Callers cannot tell these apart.
    return mayBeThere && tvkHasRoomForMetadata(context, field->size()) ? directory.data(*field) : Bytes();
}

// An absent tag gives a null field, which the other overload turns into an empty result.
Bytes read(const TiffDirectory& directory, int tag, _ld_fileio* context)
{
    return read(directory, directory.find(tag), context);
}

// Needs tvkLoadTexts as well as the flag that the caller has checked. Absent and empty fields add
// nothing.
void addTexts(const TiffDirectory& directory, _ld_fileio* context)
{
    static const struct {
        int tag;
        const char* name;
    } texts[] = {{TiffArtist, "Artist"},     {TiffCopyright, "Copyright"},
                 {TiffDateTime, "DateTime"}, {TiffHostComputer, "HostComputer"},
                 {TiffMake, "Make"},         {TiffModel, "Model"},
                 {TiffSoftware, "Software"}, {TiffDocumentName, "DocumentName"}};
    if (!(context->Params.Flags & tvkLoadTexts))
        return;
    for (const auto& text : texts) {
        const Bytes bytes = read(directory, text.tag, context);
        if (!bytes.empty())
            AddStringInfos(context, text.name, textOf(bytes), int(bytes.size()));
    }
}

// ---- EXIF ----

void addExifField(const TiffDirectory& directory, const TiffField& field, int group, _ld_fileio* context)
{
    const Bytes bytes = read(directory, &field, context);
    unsigned char* copy = nullptr;
    // Up to four bytes stand in the field itself and need no copy: a text of 4 bytes stays in
    // Value, one of 5 is copied to Data.
    if (bytes.size() > sizeof field.value) {
        copy = static_cast<unsigned char*>(malloc(bytes.size()));
        if (!copy)
            return;
        memcpy(copy, bytes.data(), bytes.size());
    }
    // Comes after the allocation, so that running out of memory leaves no half-filled entry
    // behind. The copy is freed here only when there is no entry to take it over.
    _tvk_exifentry* const entry = bytes.empty() ? nullptr : AddMetadataExifEntry(context);
    if (!entry)
        return free(copy);
    tvkCountMetadata(context, bytes.size());
    entry->Tag = field.tag;
    entry->Type = field.type;
    entry->Group = group;
    entry->Count = int(field.count);
    // Copied unchanged in the file's byte order. For longer values these four bytes are still the
    // offset in the TIFF file, and the value itself is in Data.
    memcpy(entry->Value, field.value, sizeof entry->Value);
    entry->Data = copy;
    entry->Length = copy ? int(bytes.size()) : 0;
}

void ReadTiffSubIfd(_tvk_iostream_* stream, int group, uint32_t place, bool bigEndian, _ld_fileio* context)
{
    TiffDirectory directory(stream, bigEndian);
    // The result is ignored on purpose: a damaged directory keeps the fields that could be read,
    // and these are still added.
    directory.read(place);
    for (const TiffField& field : directory.fields())
        if (field.tag != ExifMakerNote)
            addExifField(directory, field, group, context);
    // Only the photo group looks for an inner directory, and it passes on another group, so
    // directories that point to each other cannot make this recurse without end.
    if (const uint32_t inner = group == tvkExifPhoto ? directory.number(ExifInteropDirectory, 0) : 0)
        ReadTiffSubIfd(stream, ExifInterop, inner, bigEndian, context);
}

// What describes the picture, and not how its samples are stored.
void addFirstDirectory(const TiffDirectory& directory, _ld_fileio* context)
{
    for (const int tag :
         {TiffDocumentName, TiffMake, TiffModel, TiffPageName, TiffSoftware, TiffDateTime, TiffArtist,
          TiffHostComputer, TiffRating, TiffRatingPercent, TiffCopyright, TiffWindowsTitle,
          TiffWindowsComment, TiffWindowsAuthor, TiffWindowsKeywords, TiffWindowsSubject}) {
        const TiffField* const field = directory.find(tag);
        // Other fields must be text; the Windows tags are taken whatever their type.
        if (field && (field->type == ExifAscii || tvkIsWindowsTag(tag)))
            addExifField(directory, *field, tvkExifIfd0, context);
    }
    // Microscopes put whole documents there, which would not fit into a JPEG file's EXIF block.
    const uint64_t longestCaption = 16000;
    // The size is checked before the value is read: 16000 bytes still go in, 16001 do not. The
    // comment added by tvkAddTiffMetadata has no such limit.
    const TiffField* const caption = directory.find(TiffImageDescription);
    if (caption && caption->type == ExifAscii && caption->size() <= longestCaption)
        addExifField(directory, *caption, tvkExifIfd0, context);
}

void addExif(_tvk_iostream_* stream, const TiffDirectory& directory, _ld_fileio* context)
{
    // Comes before any entry is added. The block gets the file's byte order because the values are
    // copied without swapping.
    AddMetadataExif(context, directory.bigEndian());
    addFirstDirectory(directory, context);
    // 0 stands for an absent tag; no directory can be there, as the file's header is.
    if (const uint32_t place = directory.number(TiffExifDirectory, 0))
        ReadTiffSubIfd(stream, tvkExifPhoto, place, directory.bigEndian(), context);
    if (const uint32_t place = directory.number(TiffGpsDirectory, 0))
        ReadTiffSubIfd(stream, tvkExifGps, place, directory.bigEndian(), context);
}

// ---- Other blocks ----

// Adds the Photoshop resources. The bare IPTC records count more than those among the resources.
void addIptc(const TiffDirectory& directory, _ld_fileio* context)
{
    const size_t leastIptc = 16;  // some programs leave a stub of up to this size
    const Bytes iptc = read(directory, TiffIptc, context),
                resources = read(directory, TiffPhotoshop, context);
    // Also taken when both are absent; the size is then 0.
    if (resources.empty())
        return tvkAddBareIptc(context, iptc.data(), iptc.size());
    if (iptc.size() <= leastIptc)
        return tvkAddImageResources(context, resources.data(), resources.size());
    // Here both exist, and the bare records have at least 17 bytes. They are wrapped as a resource
    // of their own and written in front of the others.
    ByteWriter joined;
    tvkWriteResource(joined, {PsdIptc, iptc.data(), iptc.size()});
    tvkCopyResources(ByteReader(resources.data(), resources.size()), joined, false);
    tvkAddImageResources(context, joined.data(), joined.size());
}

// Hands the value over as raw bytes. An absent tag is not filtered out here: it arrives as a block
// of size 0.
void addBlock(const TiffDirectory& directory, int tag, int type, _ld_fileio* context)
{
    const Bytes bytes = read(directory, tag, context);
    AddMetadata(context, type, bytes.data(), int(bytes.size()));
}

void addMicroscopeFacts(const TiffDirectory& directory, _ld_fileio* context)
{
    static const char* const numbers[] = {"DimensionX",        "DimensionY",    "DimensionZ",
                                          "DimensionChannels", "DimensionTime", "DataType"};
    static const char* const sizes[] = {"VoxelSizeX", "VoxelSizeY", "VoxelSizeZ"};
    const ExifOrder order = {directory.bigEndian()};
    const Bytes facts = directory.data(TiffLsmInformation);
    // Everything read below ends at byte 64: 8 to skip, 6 numbers of 4 bytes, 8 more to skip and 3
    // sizes of 8 bytes. A change to either list must change this check too.
    if (facts.size() < 64)
        return;
    const uint32_t signature = order.get(&facts[0], 4);
    if (signature != 0x0400494C && signature != 0x0300494C)
        return;
    // Behind the signature and four more bytes. DimensionChannels, the fourth number, is thus at 8
    // + 3 * 4 = 20, where countChannels in pages.cpp reads it as well.
    size_t at = 8;
    for (const char* const name : numbers) {
        AddIntegerInfos(context, name, int(order.get(&facts[at], 4)));
        at += 4;
    }
    // The numbers end at 32, so the sizes begin at 40.
    at += 8;
    for (const char* const name : sizes) {
        const uint64_t first = order.get(&facts[at], 4), second = order.get(&facts[at + 4], 4);
        // A double is put together from two words, whose order follows the file's. In a
        // little-endian file 1.0 has first = 0 and second = 0x3FF00000, so the second word is the
        // upper half.
        const uint64_t bits = order.bigEndian ? first << 32 | second : second << 32 | first;
        double size;
        memcpy(&size, &bits, sizeof size);
        AddRealInfos(context, name, size);
        at += 8;
    }
}

}  // namespace

void tvkAddTiffMetadata(_tvk_iostream_* stream, const TiffDirectory& directory, _ld_fileio* context)
{
    const bool wanted = context->Params.Flags & tvkLoadMetadata;
    if (context->Params.Flags & tvkLoadComments) {
        const Bytes description = read(directory, TiffImageDescription, context);
        if (!description.empty())
            AddComment(context, textOf(description), int(description.size()));
        // The texts are left out only when metadata are wanted and the page has an EXIF directory.
        if (!wanted || !directory.find(TiffExifDirectory))
            addTexts(directory, context);
    }
    if (!wanted)
        return;
    addExif(stream, directory, context);
    addBlock(directory, TiffXmp, tvkMetaXmp, context);
    addIptc(directory, context);
    addBlock(directory, TiffIccProfile, tvkMetaIcc, context);
    addBlock(directory, TiffPrivateAnnotations, tvkMetaTiff32932, context);
    addMicroscopeFacts(directory, context);
}
