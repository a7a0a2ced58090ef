// The text chunks of a PNG file, which hold its comment, IPTC block and XMP packet, changed in place.
#include <algorithm>
#include <string_view>

#include "libtvk/core/asciitext.h"
#include "libtvk/core/exceptions.h"
#include "libtvk/edit/edit.h"
#include "libtvk/edit/wholefile.h"
#include "libtvk/formats/png/parts.h"

namespace {

using namespace std::string_view_literals;

const uint32_t plainText = be32Of("tEXt"), packedText = be32Of("zTXt"), worldText = be32Of("iTXt");
// The zero that ends the keyword belongs to the key, so a longer keyword that merely begins with
// "Comment" does not match. The sv literal keeps that zero in the length of 8.
const std::string_view commentKey = "Comment\0"sv;
// The head is the length and type, 4 bytes each; the frame also counts the 4 bytes of the CRC
// behind the data.
const size_t chunkHead = 8, chunkFrame = 12;

// The size is tested first because memcmp reads the full signature. A file that is too short is a
// read error, one with other bytes is not recognised.
short checkSignature(const void* file, size_t size)
{
    if (size < pngSignatureSize)
        return tvkReadError;
    return memcmp(file, pngSignature, pngSignatureSize) ? tvkNotRecognised : tvkOk;
}

// A PNG file split into its chunks.
class PngTexts {
public:
    struct Chunk {
        // The comparison is limited to the chunk's data, so the CRC cannot be taken for part of a
        // key. With 5 bytes of data and a key of 8, just 5 bytes are compared, and the differing
        // lengths make the result false.
        bool hasKey(std::string_view key) const
        {
            return (type == plainText || type == packedText || type == worldText) &&
                   std::string_view(bytes).substr(chunkHead,
                                                  std::min(key.size(), bytes.size() - chunkFrame)) == key;
        }

        uint32_t type;
        std::string bytes;  // including length, type and CRC
    };
    typedef std::vector<Chunk>::iterator Place;

    // Splits the file without interpreting the chunks, so that file() can put unchanged ones back
    // byte for byte. A file without image data is refused, as add() inserts in front of it.
    short read(const std::string& file)
    {
        if (const short failure = checkSignature(file.data(), file.size()))
            return failure;
        const MemoryStream stream(file.data(), file.size());
        if (!stream)
            return tvkNoMemory;
        size_t at = pngSignatureSize;
        // `at` follows the walk by the size of the chunk just stored. An IHDR with 13 bytes of
        // data takes 25, which moves `at` from 8 to 33.
        for (PngChunks walk(stream, pngSignatureSize); walk.next(); at += m_chunks.back().bytes.size())
            m_chunks.push_back({walk.type(), file.substr(at, walk.size() + chunkFrame)});
        m_rest = file.substr(at);
        return first(be32Of("IDAT")) == end() ? tvkReadError : tvkOk;
    }

    std::string file() const
    {
        std::string file(pngSignature, pngSignature + pngSignatureSize);
        for (const Chunk& chunk : m_chunks)
            file += chunk.bytes;
        return file += m_rest;
    }

    Place end() { return m_chunks.end(); }
    Place first(uint32_t type)
    {
        return std::find_if(m_chunks.begin(), end(), [&](const Chunk& chunk) { return chunk.type == type; });
    }
    // Searches text chunks of all types, unless a type is given.
    Place find(std::string_view key, uint32_t type = 0)
    {
        // The first match in file order wins; end() means there is none.
        return std::find_if(m_chunks.begin(), end(), [&](const Chunk& chunk) {
            return chunk.hasKey(key) && (!type || chunk.type == type);
        });
    }

    // Accepts end(), so callers can pass on the result of a search unchecked. Erasing invalidates
    // places at and behind the removed one, so search again afterwards.
    void remove(Place place)
    {
        if (place != end())
            m_chunks.erase(place);
    }
    // Inserts a chunk before the image data, where all readers look, and before the first chunk of type
    // `ahead`.
    void add(uint32_t type, const std::string& data, uint32_t ahead = be32Of("IDAT"))
    {
        PngBytes bytes;
        pngAddChunk(&bytes, type, data.data(), data.size());
        // The smaller iterator is the earlier chunk. If there is no chunk of type `ahead`, its
        // search gives end() and the image data decides. With IHDR, tEXt, IDAT and tEXt as
        // `ahead`, the new chunk goes to index 1.
        m_chunks.insert(std::min(first(ahead), first(be32Of("IDAT"))), {type, {bytes.begin(), bytes.end()}});
    }

private:
    std::vector<Chunk> m_chunks;
    std::string m_rest;  // behind the last whole chunk
};

template <class Change>
short edit(const char* path, const Change& change)
{
    // A failure from read() returns before `changed` is assigned.
    return tvkEditFile(path, path, [&](const std::string& content, std::string* changed) -> short {
        PngTexts png;
        if (const short failure = png.read(content))
            return failure;
        change(png);
        *changed = png.file();
        return tvkOk;
    });
}

// The text of a "raw profile" chunk: name, length, then the image resources in hexadecimal.
std::string rawProfile(std::string_view block)
{
    const std::string_view name = "Photoshop 3.0\0"sv;
    const size_t bytesPerLine = 36;
    // Drops the signature if the caller's block includes it, so that the length written below
    // counts just the resources.
    if (beginsWith(block, name))
        block.remove_prefix(name.size());
    char head[40];
    // The length is padded to eight columns: 300 becomes five spaces and "300". Even a 20-digit
    // size fits into `head`.
    snprintf(head, sizeof head, "\nIPTC profile\n%8zu", block.size());
    std::string text = head;
    for (size_t i = 0; i < block.size(); ++i) {
        // Breaks the line before every 36 bytes, which gives 72 digits per line. The first break,
        // at i = 0, ends the line with the length.
        if (i % bytesPerLine == 0)
            text += '\n';
        // The high half of the byte comes first.
        for (const int shift : {4, 0})
            text += hexDigits[static_cast<unsigned char>(block[i]) >> shift & 15];
    }
    return text + '\n';
}

}  // namespace

// The text is emptied at the start, so it is an empty string after a failure or when there is no
// comment; the latter still returns tvkOk.
short tvkPNGGetComment(const char* path, char* text, int size)
{
    if (size > 0)
        *text = 0;
    return tvkCatch([&]() -> short {
        const tvkStreamName name = {path, nullptr};
        const OwnedStream stream(tvkStreamOpen(&name, tvkStreamRead));
        if (!stream)
            return tvkCannotOpen;
        const ByteReader signature(stream.get(), pngSignatureSize);
        if (const short failure = checkSignature(signature.data(), signature.size()))
            return failure;
        for (PngChunks chunks(stream.get(), pngSignatureSize); chunks.next();) {
            if (chunks.type() != plainText)
                continue;
            PngBytes bytes;
            // Data that cannot be read becomes an empty string, which fails the key test below and
            // leaves the text empty.
            const std::string data = chunks.read(&bytes) ? std::string(bytes.begin(), bytes.end()) : "";
            // Copies at most size - 1 characters: with a size of 6, "Holiday" becomes "Holid".
            if (size > 0 && beginsWith(data, commentKey))
                snprintf(text, size_t(size), "%s", data.c_str() + commentKey.size());
            // The search ends at the first tEXt chunk, whatever its key. tvkPNGSetComment inserts
            // its chunk ahead of the other tEXt chunks, where this loop finds it.
            break;
        }
        return tvkOk;
    });
}

short tvkPNGSetComment(const char* path, const char* text)
{
    return edit(path, [&](PngTexts& png) {
        const PngTexts::Place plain = png.find(commentKey, plainText);
        // Removes one chunk: the plain comment if there is one, else the first comment of another
        // text type.
        png.remove(plain != png.end() ? plain : png.find(commentKey));
        // A null or empty text just removes the comment.
        if (text && *text)
            png.add(plainText, std::string(commentKey) + text, plainText);
    });
}

// A null pointer leaves that block as it is. For IPTC, a size of 0 with a non-null pointer removes
// the block.
short tvkPNGSetIPTC(const char* path, const void* iptc, int iptcSize, const void* xmp, int xmpSize)
{
    return edit(path, [&](PngTexts& png) {
        if (iptc)
            png.remove(png.find(pngIptcKey));
        if (iptc && iptcSize > 0)
            png.add(plainText, std::string(pngIptcKey) + '\0' +
                                   rawProfile({static_cast<const char*>(iptc), size_t(iptcSize)}));
        if (!xmp)
            return;
        // In an iTXt chunk four zero bytes after the keyword and its terminator mean: not
        // compressed, compression method 0, empty language tag, empty translated keyword.
        const std::string key(pngXmpKey, sizeof pngXmpKey), unpackedWithoutLanguage(4, '\0');
        png.remove(png.find(key));
        png.add(worldText,
                key + unpackedWithoutLanguage + std::string(static_cast<const char*>(xmp), size_t(xmpSize)));
    });
}

short tvkPNGGetIPTC(const char* path, _tvk_metadatentry** list)
{
    return tvkCatch([&]() -> short {
        std::string content;
        PngTexts png;
        if (const short failure = tvkReadWholeFile(path, &content))
            return failure;
        if (const short failure = png.read(content))
            return failure;
        // IPTC comes first in the list, then XMP. A missing block is skipped; if both are missing,
        // `list` stays untouched and the result is tvkOk.
        for (const std::string_view key : {std::string_view(pngIptcKey), {pngXmpKey, sizeof pngXmpKey}}) {
            const PngTexts::Place chunk = png.find(key);
            if (chunk == png.end())
                continue;
            // The stored bytes are a whole chunk with its length and CRC, so they can be parsed
            // from offset 0 like a piece of the file.
            const MemoryStream stream(chunk->bytes.data(), chunk->bytes.size());
            _ld_fileio context = {};
            context.Params.Flags = tvkLoadMetadata;
            if (stream)
                pngAddLateMetadata(stream, 0, &context);
            // An unreadable block must not be reported as absent: the caller would then overwrite it.
            if (!context.Metadata)
                return tvkCorrupt;
            *list = context.Metadata;
            // Makes the XMP entry follow the IPTC entry. If the XMP block then proves unreadable,
            // the IPTC entry is already in the caller's list.
            list = &context.Metadata->Next;
        }
        return tvkOk;
    });
}
