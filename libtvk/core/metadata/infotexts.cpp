/*
 * Collects the texts, comments and metadata blocks that a reader finds while loading. The Add
 * functions first check the load flags, then ask tvkHasRoomForMetadata and count what they take,
 * so texts, comments and blocks share one budget in the context. The stream variants read the text
 * and pass it to the plain ones. AddMetadata sorts blocks by type: XMP loses its namespace name
 * and becomes UTF-8, ICC pieces are joined, and the others are appended to the list as they come.
 */
#include "libtvk/core/metadata/infotexts.h"

#include <iconv.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>

#include "libtvk/core/exif/exif.h"
#include "libtvk/core/metadata/measure.h"

namespace {

// All of UTF-8 and of the old 8-bit character sets; a zero byte is no text.
bool isPrintable(char first)
{
    // Where char is signed, bytes from 0x80 on would be negative without the cast and fail the
    // test.
    return (unsigned char)first >= 32;
}

size_t lengthOf(const char* text, int most)
{
    // A length of 0 or less means that the text ends with a zero byte.
    return most > 0 ? strnlen(text, size_t(most)) : strlen(text);
}

// Entries of this kind are kept as they are, with their namespace name.
const char extendedXmpName[] = "http://ns.adobe.com/xmp/extension/";

// The entry is linked after its data has been copied, so a failed allocation returns null and
// leaves the list as it was.
_tvk_metadatentry* append(_tvk_metadatentry** list, int type, const void* data, int size)
{
    while (*list)
        list = &(*list)->Next;
    _tvk_metadatentry* const entry = static_cast<_tvk_metadatentry*>(calloc(1, sizeof *entry));
    if (!entry)
        return nullptr;
    entry->Type = type;
    if (!tvkMetadataSet(entry, data, size)) {
        free(entry);
        return nullptr;
    }
    return *list = entry;
}

// Packets may also be UTF-16, which most formats have no place for. Returns an empty text for all others.
std::string utf8Packet(std::string_view packet)
{
    using namespace std::string_view_literals;
    const auto begins = [&](std::string_view text) { return packet.substr(0, text.size()) == text; };
    // Without a byte order mark, the zero byte beside the first bracket tells UTF-16 and its byte
    // order. The sv suffix keeps zero bytes in the literals.
    const bool bigEndian = begins("\0<"sv) || begins("\xFE\xFF"sv);
    if (!bigEndian && !begins("<\0"sv) && !begins("\xFF\xFE"sv))
        return {};
    // Two bytes of UTF-16 need at most three in UTF-8, so twice the size is enough.
    std::string from(packet), converted(2 * packet.size(), '\0');
    char *in = &from[0], *out = &converted[0];
    // An odd last byte is left out, as iconv would report it as an incomplete character and the
    // whole packet would count as failed.
    size_t left = from.size() & ~size_t(1), room = converted.size();
    const iconv_t converter = iconv_open("UTF-8", bigEndian ? "UTF-16BE" : "UTF-16LE");
    const bool isDone = converter != iconv_t(-1) && iconv(converter, &in, &left, &out, &room) != size_t(-1);
    if (converter != iconv_t(-1))
        iconv_close(converter);
    converted.resize(isDone ? converted.size() - room : 0);
    return converted;
}

void appendXmp(_ld_fileio* context, std::string_view packet)
{
    // Must outlive the call of append, since packet may become a view of it. If the conversion
    // fails, the packet is stored unconverted.
    const std::string converted = utf8Packet(packet);
    if (!converted.empty())
        packet = converted;
    append(&context->Metadata, tvkMetaXmp, packet.data(), int(packet.size()));
    context->LeavesMetadata |= !tvkIsXmpFitToParse(packet);
}

void appendData(_tvk_metadatentry* entry, const void* data, int size)
{
    // Subtracting from the limit avoids an overflow that adding the two sizes could cause.
    if (size > tvkMaxMetadataSize - entry->Size)
        return;
    unsigned char* const joined =
        static_cast<unsigned char*>(realloc(entry->Data, size_t(entry->Size) + size + 1));
    if (!joined)
        return;
    memcpy(joined + entry->Size, data, size_t(size));
    entry->Data = joined;
    entry->Size += size;
    joined[entry->Size] = 0;
}

// Reads a text from the stream, passes it to add(), and leaves the stream after it.
template <class Add>
void takeText(_tvk_iostream_* stream, int length, bool wanted, const Add& add)
{
    length = std::max(length, 0);  // lengths are untrusted: never seek backwards
    if (!wanted) {
        tvkStreamSeekFromCurrent(stream, length);
        return;
    }
    const ByteReader text(stream, size_t(length));
    // Nothing is passed on for an empty text, because the receivers take a length of 0 as a
    // request to search for the zero byte.
    if (text.left() > 0)
        add(reinterpret_cast<const char*>(text.data()), int(text.left()));
}

}  // namespace

const char* tvkCompressionText(const _ld_info& info)
{
    // clang-format off
    static const char* const names[] = {
        "Uncompressed", "RLE", "LZW", "JPEG", "ZIP", "Sgi RLE", "CCITT RLE", "CCITT Group 3",
        "CCITT Group 3-2D", "CCITT Group 4", "Wavelet", "Lossless", "BC1", "BC3",
    };
    // clang-format on
    if (info.Compression == CompressionOther)
        return info.CompressionText;
    const bool known = info.Compression >= 0 && info.Compression < int(sizeof names / sizeof *names);
    // Unknown values get the first name, as does 0.
    return names[known ? info.Compression : 0];
}

const char* tvkColorModelText(int model)
{
    static const char* const names[] = {
        "CMY", "CMYK", "YCbCr", "YUV16", "CIE Lab", "CIE Log2(L) (u',v')", "CIE Log2(L)"};
    return model >= ModelCmy && model <= ModelLogL ? names[model - ModelCmy] : "RGB";
}

void tvkAddInfoText(TVK_FILEINFO* info, const char* key, const char* text, int length)
{
    if (info->InfoCount >= tvkMaxInfoTexts || !isPrintable(*text))
        return;
    const bool named = key && *key;
    char* whole;
    // The key Artist and the text Ann give "Artist: Ann"; without a key it is just "Ann". The
    // precision keeps asprintf from reading beyond a text that has no zero byte. InfoCount grows
    // only if the allocation succeeded, so it counts valid pointers.
    if (asprintf(&whole, "%s%s%.*s", named ? key : "", named ? ": " : "", int(lengthOf(text, length)),
                 text) >= 0)
        info->Infos[info->InfoCount++] = whole;
}

void AddStringInfos(_ld_fileio* context, const char* key, const char* text, int length)
{
    const size_t size = lengthOf(text, length);
    if (!(context->Params.Flags & tvkLoadTexts) || !tvkHasRoomForMetadata(context, size))
        return;
    tvkCountMetadata(context, size);
    tvkAddInfoText(context->Info, key, text, length);
}

void AddStringInfosFromStream(_tvk_iostream_* stream, _ld_fileio* context, const char* key, int length)
{
    takeText(stream, length, context->Params.Flags & tvkLoadTexts,
             [&](const char* text, int size) { AddStringInfos(context, key, text, size); });
}

void AddIntegerInfos(_ld_fileio* context, const char* key, int value)
{
    AddStringInfos(context, key, std::to_string(value).c_str(), 0);
}

void AddRealInfos(_ld_fileio* context, const char* key, double value)
{
    // The largest double has 309 digits before the point; with sign, point, two decimals and the
    // closing zero that makes 314.
    char text[400];
    snprintf(text, sizeof text, "%.2f", value);
    AddStringInfos(context, key, text, 0);
}

void AddComment(_ld_fileio* context, const char* text, int length)
{
    // Unlike other texts, a comment may begin with a line break.
    if (!(context->Params.Flags & tvkLoadComments) || !(isPrintable(*text) || *text == '\n' || *text == '\r'))
        return;
    const size_t added = lengthOf(text, length);
    TVK_FILEINFO* const info = context->Info;
    if (!tvkHasRoomForMetadata(context, added))
        return;
    // Each further comment is put directly behind the earlier ones, with no separator. If realloc
    // fails, the old comment remains valid.
    char* const joined = static_cast<char*>(realloc(info->Comment, info->CommentLength + added + 1));
    if (!joined)
        return;
    tvkCountMetadata(context, added);
    memcpy(joined + info->CommentLength, text, added);
    info->Comment = joined;
    info->CommentLength += int(added);
    joined[info->CommentLength] = 0;
}

void AddCommentFromStream(_tvk_iostream_* stream, _ld_fileio* context, int length)
{
    takeText(stream, length, context->Params.Flags & tvkLoadComments,
             [&](const char* text, int size) { AddComment(context, text, size); });
}

void AddMetadata(_ld_fileio* context, int type, const void* data, int size)
{
    const char* const text = static_cast<const char*>(data);
    if (!(context->Params.Flags & tvkLoadMetadata) || size <= 0)
        return;
    if (type == tvkMetaAdobe && (size < 13 || memcmp(text, "Adobe", 5)))
        return;
    if (!tvkHasRoomForMetadata(context, uint64_t(size)))
        return;
    tvkCountMetadata(context, size_t(size));
    // A profile can arrive in several pieces. They are joined in the order of the calls, so a
    // reader must pass them in sequence.
    if (type == tvkMetaIcc)
        if (_tvk_metadatentry* const icc = tvkMetadataGet(&context->Metadata, type, false))
            return appendData(icc, data, size);
    if (type == tvkMetaXmp && size >= 5 && !memcmp(text, "http:", 5)) {
        // The comparison includes the closing zero, so a longer name does not match. The block
        // keeps its name, which joinParts in extendedxmp.cpp skips.
        if (size_t(size) >= sizeof extendedXmpName &&
            !memcmp(text, extendedXmpName, sizeof extendedXmpName)) {
            type = tvkMetaExtendedXmp;
        } else {
            // A name of 28 letters in a block of 100 bytes leaves a packet of 71 from byte 29 on.
            // Without a zero byte nameSize exceeds size, and the block is dropped.
            const int nameSize = int(strnlen(text, size_t(size))) + 1;
            if (nameSize >= size)
                return;
            return appendXmp(context, {text + nameSize, size_t(size - nameSize)});
        }
    }
    if (type == tvkMetaXmp)
        return appendXmp(context, {text, size_t(size)});
    // Such a block is still stored; the context just notes that not all of it is looked into.
    context->LeavesMetadata |= type == tvkMetaIptc && !tvkIsIptcFitToParse({text, size_t(size)});
    _tvk_metadatentry* const entry = append(&context->Metadata, type, data, size);
    // A block of 27 bytes is stored as 28.
    if (entry && type == tvkMetaIptc && size & 1)  // the closing zero byte becomes part of the data
        appendData(entry, "", 1);
}

void AddMetadataExif(_ld_fileio* context, bool bigEndian)
{
    // A second call keeps the first table together with its byte order.
    if (!(context->Params.Flags & tvkLoadMetadata) ||
        tvkMetadataGetConst(context->Metadata, tvkMetaExifTable))
        return;
    _tvk_exiftable* const table = static_cast<_tvk_exiftable*>(calloc(1, sizeof *table));
    // The list entry is created after the table, so no entry without a table is left if memory
    // runs out. From here on the entry owns the table, and freeEntry releases it with EXIFFree.
    _tvk_metadatentry* const entry =
        table ? tvkMetadataGet(&context->Metadata, tvkMetaExifTable, true) : nullptr;
    if (!entry) {
        free(table);
        return;
    }
    table->BigEndian = bigEndian;
    entry->Data = reinterpret_cast<unsigned char*>(table);
    entry->Size = int(sizeof *table);
}

_tvk_exifentry* AddMetadataExifEntry(_ld_fileio* context)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(context->Metadata, tvkMetaExifTable);
    // Null unless AddMetadataExif has made a table before.
    return entry ? MetadataExifEntryNew(reinterpret_cast<_tvk_exiftable*>(entry->Data)) : nullptr;
}
