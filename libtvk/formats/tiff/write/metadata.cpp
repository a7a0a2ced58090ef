/*
 * Copies a picture's metadata into the directory of a TIFF page. tvkWriteTiffMetadata runs the
 * parts that the save parameters ask for: EXIF entries with their sub-directories, IPTC both as
 * bare records and as Photoshop resources, and XMP and ICC as whole blocks. It has to run after
 * the page's own entries are set, because add leaves existing tags alone. The file writer calls
 * tvkTiffMakerNote earlier and tries to keep the maker note at its old offset; addExif then refers
 * to that copy.
 */
#include <iconv.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "libtvk/core/oneof.h"
#include "libtvk/formats/psd/psd.h"
#include "libtvk/formats/tiff/write/writer.h"

namespace {

// ---- EXIF ----

// Whether to copy an entry of IFD0. Most baseline TIFF tags describe how the source file stored its samples,
// and would corrupt this page.
bool describesPicture(const _tvk_exifentry& entry)
{
    const std::initializer_list<int> texts = {TiffDocumentName, TiffImageDescription, TiffMake,
                                              TiffModel,        TiffPageName,         TiffDateTime,
                                              TiffArtist,       TiffHostComputer};
    const std::initializer_list<int> blocks = {TiffXmp,           TiffIptc,       TiffPhotoshop,
                                               TiffExifDirectory, TiffIccProfile, TiffGpsDirectory,
                                               TiffPrintMatching};
    // Below TiffXmp only the listed texts pass, and only as ASCII, so the sizes and offsets of the
    // source file stay out.
    if (entry.Tag < TiffXmp)
        return entry.Type == ExifAscii && tvkIsOneOf(entry.Tag, texts);
    if (tvkIsOneOf(entry.Tag, blocks))
        return false;
    if (tvkIsWindowsTag(entry.Tag))
        return true;
    if (entry.Type == ExifRational || entry.Type == ExifSignedRational)
        return entry.Count == 1;
    // Some programs put the camera's settings there.
    const bool isSetting = entry.Tag == 0x8822 || entry.Tag == 0x8827 ||
                           (entry.Tag >= 0x9000 && entry.Tag < 0x9300) ||
                           (entry.Tag > 0xA400 && entry.Tag < 0xA40D);
    return entry.Type == ExifAscii || entry.Data || isSetting;
}

std::string toUtf16(std::string text, const char* coding)
{
    // Two bytes of output for each input byte suffice: in UTF-8 one to three bytes give two and
    // four give four, in ISO-8859-1 one gives two.
    std::string converted(2 * text.size() + 2, '\0');  // with a closing zero
    char *from = &text[0], *to = &converted[0];
    size_t left = text.size(), room = converted.size() - 2;
    const iconv_t converter = iconv_open("UTF-16LE", coding);
    const bool isDone = converter != iconv_t(-1) && iconv(converter, &from, &left, &to, &room) != size_t(-1);
    if (converter != iconv_t(-1))
        iconv_close(converter);
    // The bytes written plus two for the closing zero. A letter of two bytes in UTF-8 gets a
    // buffer of 6 and room for 4; it uses 2, so 6 - 2 = 4 bytes remain. Only a failure gives an
    // empty string.
    converted.resize(isDone ? converted.size() - room : 0);
    return converted;
}

std::string_view bytesOf(const _tvk_exifentry& entry)
{
    // Count is the size in bytes only for one-byte types, and the callers pass just ASCII and byte
    // entries. The view points into the entry or its data, which must outlive it.
    return {reinterpret_cast<const char*>(entry.Data ? entry.Data : entry.Value), size_t(entry.Count)};
}

// Two texts in UTF-16, on lines of their own unless the first says it all.
std::string joinUtf16(std::string_view first, const std::string& second)
{
    const std::string_view closingZero("\0\0", 2), newLine("\r\0\n\0", 4);
    while (first.size() >= 2 && first.substr(first.size() - 2) == closingZero)
        first.remove_suffix(2);
    // Without its closing zero, the second text can be found in the middle of the first.
    const std::string_view added(second.data(), second.size() - std::min<size_t>(second.size(), 2));
    if (first.empty() || first.find(added) == first.npos)
        return std::string(first) + std::string(first.empty() ? std::string_view() : newLine) + second;
    return std::string(first) + std::string(closingZero);
}

// A JPEG file can have a comment besides the caption in its EXIF block, but a page has only one place for
// both. The caption gets it, and the comment goes where Windows keeps comments, behind what stands there.
void addCaption(const _tvk_exifentry& entry, const _tvk_exifentry* windowsComment, const char* comment,
                TiffDirectoryWriter* directory)
{
    const auto isBlank = [](std::string_view text) { return text.find_first_not_of(' ') == text.npos; };
    const std::string_view text = bytesOf(entry);
    const std::string caption(text.substr(0, text.find('\0')));
    // The directory already holds the comment as its description, and a blank caption must not
    // replace it.
    if (isBlank(caption))
        return;
    if (!isBlank(comment) && caption != comment) {
        // A comment that is not valid UTF-8 makes this conversion fail. In ISO-8859-1 every byte
        // is a character, so the second attempt accepts it.
        std::string other = toUtf16(comment, "UTF-8");
        if (other.empty())
            other = toUtf16(comment, "ISO-8859-1");
        if (windowsComment)
            other = joinUtf16(bytesOf(*windowsComment), other);
        directory->set(TiffWindowsComment, ExifByte, other.data(), other.size());
    }
    directory->set(TiffImageDescription, ExifAscii, caption.c_str(), caption.size() + 1);
}

void referTo(const TiffMakerNote& note, _tvk_exiftable* table, TiffDirectoryWriter* directory)
{
    for (int i = 0; i < table->Count; ++i) {
        _tvk_exifentry& entry = table->Entries[i];
        if (entry.Group != tvkExifPhoto || entry.Tag != ExifMakerNote)
            continue;
        // The new entry has no Data, so EXIFFree will not free the old block a second time. Its
        // value fits in the entry itself, which leaves only the pointer to be filled in later.
        free(entry.Data);
        entry = {ExifMakerNote, ExifUndefined, tvkExifPhoto, sizeof entry.Value, {}, 0, nullptr};
    }
    directory->setMakerNote(uint32_t(note.bytes.size()), note.place);
}

void addExif(const _sv_fileio& context, const TiffMakerNote& note, TiffDirectoryWriter* directory)
{
    // Shared, because the directory keeps the table for its sub-directories until it is built.
    const std::shared_ptr<_tvk_exiftable> table(EXIFExtract(context.Metadata, ExifTableLittleEndian),
                                                EXIFFree);
    if (!table)
        return;
    // The note in the file can come from an earlier page. Only a page with the very same note may
    // point to it; another page keeps its own note among its EXIF values.
    if (!note.bytes.empty() && note == tvkTiffMakerNote(context))
        referTo(note, table.get(), directory);
    const _tvk_exifentry *caption = nullptr, *windowsComment = nullptr;
    for (int i = 0; i < table->Count; ++i) {
        const _tvk_exifentry& entry = table->Entries[i];
        if (entry.Group != tvkExifIfd0 || !describesPicture(entry))
            continue;
        directory->add(entry);
        if (entry.Tag == TiffImageDescription)
            caption = &entry;
        if (entry.Tag == TiffWindowsComment && entry.Type == ExifByte)
            windowsComment = &entry;
    }
    if (caption && context.Comment)
        addCaption(*caption, windowsComment, context.Comment, directory);
    directory->addGroup(TiffExifDirectory, table, tvkExifPhoto);
    directory->addGroup(TiffGpsDirectory, table, tvkExifGps);
}

// ---- Other blocks ----

void addBlock(const _sv_fileio& context, int type, int tag, ExifType fieldType,
              TiffDirectoryWriter* directory)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(context.Metadata, type);
    if (entry && entry->Size > 0)
        directory->set(tag, fieldType, entry->Data, size_t(entry->Size));
}

void addResources(const _sv_fileio& context, TiffDirectoryWriter* directory)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(context.Metadata, tvkMetaIptc);
    const size_t nameSize = sizeof PsdIptcName;
    // The size test comes first, so that memcmp does not read beyond a short entry. A name with
    // nothing behind it is ignored too.
    if (!entry || size_t(entry->Size) <= nameSize || memcmp(entry->Data, PsdIptcName, nameSize))
        return;
    ByteWriter resources;
    tvkCopyResources(ByteReader(entry->Data + nameSize, size_t(entry->Size) - nameSize), resources, false);
    if (resources.size() > 0)
        directory->set(TiffPhotoshop, ExifByte, resources.data(), resources.size());
}

// Adds the bare IPTC records, extracted from the Photoshop resources.
void addIptc(const _sv_fileio& context, TiffDirectoryWriter* directory)
{
    static const unsigned char head[] = {'8', 'B', 'I', 'M', 4, 4};
    const unsigned char iptcMark = 0x1C;
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(context.Metadata, tvkMetaIptc);
    if (!entry)
        return;
    const unsigned char *const data = entry->Data, *const end = data + entry->Size;
    const unsigned char* const resource = std::search(data, end, std::begin(head), std::end(head));
    ByteReader in(resource, size_t(end - resource));
    in.skip(sizeof head);
    const int nameLength = in.u8();
    // The length byte and the name together fill an even number of bytes: after length 0 one byte
    // is skipped, after 3 three, after 4 five.
    in.skip(size_t(nameLength | 1));
    size_t size = in.be32();
    // Some programs pad the name with one byte too many.
    if (in.left() > 1 && in.data()[0] != iptcMark && in.data()[1] == iptcMark) {
        // The size was read one byte early. With the bytes 00 00 00 00 0A 1C, the first attempt
        // gives 0 and stops before 0A; going back three bytes gives 10 and stops at 1C.
        in.seek(in.position() - 3);
        size = in.be32();
    }
    const bool hasRecords = in.left() > 0 && in.data()[0] == iptcMark;
    // A size of zero in front of records, or one beyond the end, is replaced by all that is left.
    if ((size == 0 && hasRecords) || size > in.left())
        size = in.left();
    if (size > 0)
        directory->set(TiffIptc, ExifByte, in.data(), size);
}

}  // namespace

TiffMakerNote tvkTiffMakerNote(const _sv_fileio& context)
{
    const _tvk_metadatentry* const exif = firstExif(context.Metadata);
    if (!exif || !context.Params.KeepExif)
        return {};
    const ExifBlock block(exif);
    const ExifField* const note = block.find(tvkExifPhoto, ExifMakerNote);
    // A value of up to four bytes stands in the entry itself and has no place of its own to keep.
    if (!note || note->size <= 4)
        return {};
    // The place is an offset within the EXIF block, and the writer uses the same number as file
    // offset. Offsets inside the note that count from the TIFF header therefore still hold.
    return {note->data, {block.at(note->data), block.at(note->data + note->size)}};
}

void tvkWriteTiffMetadata(const _sv_fileio& context, const TiffMakerNote& note,
                          TiffDirectoryWriter* directory)
{
    const TVK_SAVE_PARAMS& params = context.Params;
    if (params.KeepExif)
        addExif(context, note, directory);
    if (params.KeepIptc) {
        addIptc(context, directory);
        addResources(context, directory);
    }
    if (params.KeepXmp)
        addBlock(context, tvkMetaXmp, TiffXmp, ExifByte, directory);
    if (params.Flags & tvkSaveKeepIcc)
        addBlock(context, tvkMetaIcc, TiffIccProfile, ExifUndefined, directory);
}
