// Comments, texts, EXIF data and profiles of PNG files.
#include <zlib.h>

#include <algorithm>
#include <string>

#include "libtvk/core/asciitext.h"
#include "libtvk/core/beside/beside.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/metadata/measure.h"
#include "libtvk/core/metadata/namedtexts.h"
#include "libtvk/formats/png/parts.h"

namespace {

// A line feed, the profile's name, a line feed, its length, then hexadecimal digits in lines.
std::string decodeRawProfile(const char* text)
{
    const char* const nameEnd = *text ? strchr(text + 1, '\n') : nullptr;
    if (!nameEnd)
        return {};
    char* at;
    const unsigned long length = strtoul(nameEnd, &at, 10);
    if (length > strlen(at) / 2)
        return {};
    std::string profile;
    int high = -1;
    for (; *at && profile.size() < length; ++at) {
        const int digit = hexValue(*at);
        if (digit < 0)
            continue;
        if (high >= 0)
            profile.push_back(char(high << 4 | digit));
        high = high >= 0 ? -1 : digit;
    }
    return profile.size() == length ? profile : std::string();
}

// Packed texts can have any size, so they are unpacked only as far as there is room for them.
std::string unpack(const ByteReader& packed, _ld_fileio* context)
{
    std::string text;
    z_stream zip = {};
    zip.next_in = const_cast<Bytef*>(packed.data());
    zip.avail_in = uInt(packed.left());
    int state = inflateInit(&zip);
    while (state == Z_OK && tvkHasRoomForMetadata(context, text.size())) {
        char piece[1 << 14];
        zip.next_out = reinterpret_cast<Bytef*>(piece);
        zip.avail_out = sizeof piece;
        state = inflate(&zip, Z_NO_FLUSH);
        text.append(piece, sizeof piece - zip.avail_out);
    }
    inflateEnd(&zip);
    if (state == Z_STREAM_END)
        return text;
    tvkCountMetadata(context, text.size());  // there may be thousands of such texts
    return {};
}

std::string nextText(ByteReader& in)
{
    const char* const begin = reinterpret_cast<const char*>(in.data());
    const std::string text(begin, strnlen(begin, in.left()));
    in.skip(std::min(text.size() + 1, in.left()));
    return text;
}

tvkNamedText readText(uint32_t type, const PngBytes& data, _ld_fileio* context)
{
    ByteReader in(data.data(), data.size());
    const std::string key = nextText(in);
    const bool isWorld = type == be32Of("iTXt");
    const bool isPacked = isWorld ? in.u8() : type == be32Of("zTXt");
    if (isWorld || isPacked)
        in.skip(1);  // there is only one way to pack
    for (int i = 0; isWorld && i < 2; ++i)
        nextText(in);  // the language, and the key in that language
    return {key, isPacked ? unpack(in, context) : nextText(in)};
}

// What the file says before its image data, or behind them.
struct Notes {
    std::vector<tvkNamedText> texts, profiles;  // as stored
    PngBytes exif;
};

// If the text's key marks it as XMP or IPTC, adds it as metadata and returns true.
bool addBlock(const tvkNamedText& named, _ld_fileio* context)
{
    if (named.key == pngXmpKey) {
        AddMetadata(context, tvkMetaXmp, named.text.data(), int(named.text.size()));
        return true;
    }
    if (!beginsWith(named.key, pngIptcKey))
        return false;
    const std::string profile = decodeRawProfile(named.text.c_str());
    // Most writers store Photoshop image resources, some only the bare IPTC records.
    const char recordMark = 0x1C;
    if (profile[0] == recordMark)
        tvkAddBareIptc(context, profile.data(), profile.size());
    else
        tvkAddImageResources(context, profile.data(), profile.size());
    return true;
}

void takeText(tvkNamedText&& named, _ld_fileio* context, Notes* notes)
{
    named.text.resize(strlen(named.text.c_str()));
    if (!MyStricmp(named.key.c_str(), "Comment"))
        return AddComment(context, tvkToUtf8(named.text).c_str(), 0);
    if (named.text.empty() || addBlock(named, context) || !tvkHasRoomForMetadata(context, named.text.size()))
        return;
    tvkCountMetadata(context, named.text.size());
    (beginsWith(named.key, pngProfileKey) ? notes->profiles : notes->texts).push_back(std::move(named));
}

// Texts of which little or nothing is kept have taken their time as well.
void takeAndCountText(tvkNamedText&& named, _ld_fileio* context, Notes* notes)
{
    const size_t wanted = size_t(context->MetadataSize) + named.text.size();
    takeText(std::move(named), context, notes);
    if (size_t(context->MetadataSize) < wanted)
        tvkCountMetadata(context, wanted - size_t(context->MetadataSize));
}

Notes readNotes(_tvk_iostream_* stream, int64_t position, bool beforePicture, _ld_fileio* context)
{
    Notes notes;
    PngBytes data;
    PngChunks chunks(stream, position);
    while (chunks.next() && !(beforePicture && chunks.type() == be32Of("IDAT"))) {
        const bool isText = tvkIsListed(chunks.type(), "tEXt zTXt iTXt");
        if ((!isText && chunks.type() != be32Of("eXIf")) || !tvkHasRoomForMetadata(context, chunks.size()) ||
            !chunks.read(&data))
            continue;
        if (isText)
            takeAndCountText(readText(chunks.type(), data, context), context, &notes);
        else
            notes.exif.swap(data);
    }
    return notes;
}

// EXIF and XMP as hexadecimal texts count only if the file does not hold them in their proper form.
void addRawProfile(const tvkNamedText& named, _ld_fileio* context)
{
    const char* const kind = named.key.c_str() + strlen(pngProfileKey);
    const bool isXmp = !strcmp(kind, "xmp"), isMarker = !MyStricmp(kind, "APP1");  // it may be either
    if (!(context->Params.Flags & tvkLoadMetadata) || !(isXmp || isMarker || !strcmp(kind, "exif")))
        return;
    const std::string profile = decodeRawProfile(named.text.c_str());
    const int type = isXmp || beginsWith(profile.c_str(), "http:") ? tvkMetaXmp : tvkMetaExif;
    if (tvkMetadataGetConst(context->Metadata, type))
        return;
    if (type == tvkMetaXmp)
        AddMetadata(context, tvkMetaXmp, profile.data(), int(profile.size()));
    else
        tvkAddTiffAsExif(context, profile.data(), profile.size());
}

void addNotes(const Notes& notes, _ld_fileio* context)
{
    if (context->Params.Flags & tvkLoadMetadata && !notes.texts.empty()) {
        std::vector<tvkNamedText> all = tvkNamedTexts(context->Metadata);
        for (const tvkNamedText& named : notes.texts)
            all.push_back({tvkToUtf8(named.key), tvkToUtf8(named.text)});
        tvkSetNamedTexts(&context->Metadata, all);
    }
    if (!tvkMetadataGetConst(context->Metadata, tvkMetaExif))
        tvkAddTiffAsExif(context, notes.exif.data(), notes.exif.size());
    for (const tvkNamedText& named : notes.profiles)
        addRawProfile(named, context);
}

void addInfos(const Notes& notes, _ld_fileio* context)
{
    static const char* const known[] = {
        "Artist", "Author", "Copyright", "Creation Time", "Description", "Disclaimer", "Document", "Label",
        "Make",   "Model",  "Software",  "Source",        "TimeStamp",   "Title",      "URL",      "Warning"};
    for (const tvkNamedText& named : notes.texts)
        if (std::find(std::begin(known), std::end(known), named.key) != std::end(known))
            AddStringInfos(context, named.key.c_str(), named.text.c_str(), 0);
}

void addProfile(const PngDecoder& decoder, _ld_fileio* context)
{
    png_charp name;
    int method;
    png_bytep profile;
    png_uint_32 size;
    const std::string made = pngProfileOfNumbers(decoder);
    if (!made.empty())
        AddMetadata(context, tvkMetaIcc, made.data(), int(made.size()));
    else if (png_get_iCCP(decoder.png, decoder.info, &name, &method, &profile, &size))
        AddMetadata(context, tvkMetaIcc, profile, int(size));
}

}  // namespace

void pngAddMetadata(_tvk_iostream_* stream, int64_t start, const PngDecoder& decoder, _ld_fileio* context)
{
    if (!(context->Params.Flags & (tvkLoadMetadata | tvkLoadComments)))
        return;
    const Notes notes = readNotes(stream, start + pngSignatureSize, true, context);
    addProfile(decoder, context);
    addNotes(notes, context);
}

void pngAddLateMetadata(_tvk_iostream_* stream, int64_t position, _ld_fileio* context)
{
    const Notes notes = readNotes(stream, position, false, context);
    addInfos(notes, context);
    addNotes(notes, context);
}
