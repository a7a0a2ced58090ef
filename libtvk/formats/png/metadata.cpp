// Comments, texts, EXIF data and profiles of PNG files.
#include <algorithm>
#include <string>

#include "libtvk/core/asciitext.h"
#include "libtvk/core/metadata/containerblocks.h"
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

// EXIF and XMP as hexadecimal texts count only if the file does not hold them in their proper form.
void addRawProfile(const png_text& text, _ld_fileio* context)
{
    const char* const kind = text.key + strlen(pngProfileKey);
    const bool isXmp = !strcmp(kind, "xmp"), isMarker = !MyStricmp(kind, "APP1");  // it may be either
    if (!(context->Params.Flags & tvkLoadMetadata) || !(isXmp || isMarker || !strcmp(kind, "exif")))
        return;
    const std::string profile = decodeRawProfile(text.text);
    const int type = isXmp || beginsWith(profile.c_str(), "http:") ? tvkMetaXmp : tvkMetaExif;
    if (tvkMetadataGetConst(context->Metadata, type))
        return;
    if (type == tvkMetaXmp)
        AddMetadata(context, tvkMetaXmp, profile.data(), int(profile.size()));
    else
        tvkAddTiffAsExif(context, profile.data(), profile.size());
}

void addRawProfiles(const PngDecoder& decoder, _ld_fileio* context)
{
    png_textp texts = nullptr;
    const int count = png_get_text(decoder.png, decoder.info, &texts, nullptr);
    for (const png_text* text = texts; text < texts + count; ++text)
        if (beginsWith(text->key, pngProfileKey))
            addRawProfile(*text, context);
}

// If the text's key marks it as XMP or IPTC, adds it as metadata and returns true.
bool addBlock(const png_text& text, _ld_fileio* context)
{
    if (!strcmp(text.key, pngXmpKey)) {
        AddMetadata(context, tvkMetaXmp, text.text, int(strlen(text.text)));
        return true;
    }
    if (!beginsWith(text.key, pngIptcKey))
        return false;
    const std::string profile = decodeRawProfile(text.text);
    // Most writers store Photoshop image resources, some only the bare IPTC records.
    const char recordMark = 0x1C;
    if (profile[0] == recordMark)
        tvkAddBareIptc(context, profile.data(), profile.size());
    else
        tvkAddImageResources(context, profile.data(), profile.size());
    return true;
}

void addTexts(const PngDecoder& decoder, _ld_fileio* context)
{
    png_textp texts = nullptr;
    const int count = png_get_text(decoder.png, decoder.info, &texts, nullptr);
    std::vector<tvkNamedText> named = tvkNamedTexts(context->Metadata);
    const size_t before = named.size();
    for (const png_text* text = texts; text < texts + count; ++text) {
        if (!MyStricmp(text->key, "Comment"))
            AddComment(context, tvkToUtf8(text->text).c_str(), 0);
        else if (!addBlock(*text, context) && !beginsWith(text->key, pngProfileKey) && *text->text)
            named.push_back({tvkToUtf8(text->key), tvkToUtf8(text->text)});
    }
    if (context->Params.Flags & tvkLoadMetadata && named.size() > before)
        tvkSetNamedTexts(&context->Metadata, named);
}

void addInfos(const PngDecoder& decoder, _ld_fileio* context)
{
    static const char* const known[] = {
        "Artist", "Author", "Copyright", "Creation Time", "Description", "Disclaimer", "Document", "Label",
        "Make",   "Model",  "Software",  "Source",        "TimeStamp",   "Title",      "URL",      "Warning"};
    png_textp texts = nullptr;
    const int count = png_get_text(decoder.png, decoder.info, &texts, nullptr);
    for (const png_text* text = texts; text < texts + count; ++text)
        if (std::any_of(std::begin(known), std::end(known),
                        [&](const char* key) { return !strcmp(text->key, key); }))
            AddStringInfos(context, text->key, text->text, 0);
}

void addExif(const PngDecoder& decoder, _ld_fileio* context)
{
    png_uint_32 size = 0;
    png_bytep data = nullptr;
    if (png_get_eXIf_1(decoder.png, decoder.info, &size, &data) &&
        !tvkMetadataGetConst(context->Metadata, tvkMetaExif))
        tvkAddTiffAsExif(context, data, size);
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

void pngAddMetadata(const PngDecoder& decoder, _ld_fileio* context)
{
    addTexts(decoder, context);
    addProfile(decoder, context);
    addExif(decoder, context);
    addRawProfiles(decoder, context);
}

// libpng is given a made-up file that has the late chunks in front: a header, these chunks, an empty IDAT.
void pngAddLateMetadata(_tvk_iostream_* stream, int64_t position, _ld_fileio* context)
{
    static const unsigned char onePixel[13] = {0, 0, 0, 1, 0, 0, 0, 1, 8};
    static const uint32_t wanted[] = {be32Of("tEXt"), be32Of("zTXt"), be32Of("iTXt"), be32Of("eXIf")};
    PngBytes file = pngNewFile();
    pngAddChunk(&file, be32Of("IHDR"), onePixel, sizeof onePixel);
    const size_t empty = file.size();
    PngBytes data;
    PngChunks chunks(stream, position);
    while (chunks.next()) {
        if (!std::count(std::begin(wanted), std::end(wanted), chunks.type()) ||
            file.size() + chunks.size() > size_t(tvkMaxMetadataSize))
            continue;
        if (chunks.read(&data))
            pngAddChunk(&file, chunks.type(), data.data(), data.size());
    }
    if (file.size() == empty)
        return;
    pngAddChunk(&file, be32Of("IDAT"), nullptr, 0);

    const MemoryStream memory(file.data(), file.size());
    PngDecoder decoder(memory);
    if (!decoder.ready() || !decoder.run([&] { png_read_info(decoder.png, decoder.info); }))
        return;
    addTexts(decoder, context);
    addInfos(decoder, context);
    addExif(decoder, context);
    addRawProfiles(decoder, context);
}
