#include "libtvk/core/beside/beside.h"

#include <algorithm>

using namespace std::string_view_literals;

namespace {

struct Signature {
    std::string_view bytes;
    size_t offset = 0;
    std::string_view kind = {};  // 8 bytes behind the others' start
};

// None of them comes about by chance in a few hundred kilobytes of coded data.
const Signature signatures[] = {
    // Archives and documents
    {"PK\3\4"sv},
    {"Rar!\x1A\7"sv},
    {"7z\xBC\xAF\x27\x1C"sv},
    {"%PDF-"sv},
    {"\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"sv},
    // Pictures
    {"\xFF\xD8\xFF\xE0"sv},
    {"\xFF\xD8\xFF\xE1"sv},
    {"\xFF\xD8\xFF\xDB"sv},
    {"\x89PNG\r\n\x1A\n"sv},
    {"GIF87a"sv},
    {"GIF89a"sv},
    {"8BPS\0\1\0\0"sv},
    // Films and sounds
    {"ftyp"sv, 4},
    {"RIFF"sv, 0, "WAVE"sv},
    {"RIFF"sv, 0, "AVI "sv},
    {"RIFF"sv, 0, "WEBP"sv},
    {"\x1A\x45\xDF\xA3"sv},
    {"OggS\0\2"sv},
    {"fLaC\0\0\0\x22"sv},
};

bool holdsSignature(std::string_view bytes)
{
    bool begins[256] = {};
    for (const Signature& known : signatures)
        begins[uint8_t(known.bytes[0])] = true;
    for (size_t at = 0; at < bytes.size(); ++at)
        for (size_t i = 0; begins[uint8_t(bytes[at])] && i < std::size(signatures); ++i) {
            const Signature& known = signatures[i];
            if (at >= known.offset && bytes.substr(at, known.bytes.size()) == known.bytes &&
                (known.kind.empty() || bytes.substr(std::min(at + 8, bytes.size()), 4) == known.kind))
                return true;
        }
    return false;
}

// An archive is read from its end, where its directory lies, so it may stand behind anything.
bool endsWithArchive(FileBytes& file)
{
    const size_t recordSize = 22;
    const int64_t start = std::max<int64_t>(file.size() - FileBytes::largestPiece, 0);
    const std::string_view end = file.piece(start, FileBytes::largestPiece);
    for (size_t at = 0; (at = end.find("PK\5\6", at)) != end.npos; ++at) {
        ByteReader record(end.data() + at, end.size() - at);
        const uint32_t files = record.at(10).le16(), directory = record.le32();
        const size_t comment = record.at(recordSize - 2).le16();
        if (!record.cut() && files > 0 && directory >= 46 * files && comment == record.left())
            return true;
    }
    return false;
}

bool isPadding(char byte)
{
    return byte == '\0' || byte == '\xFF' || byte == ' ' || byte == '\n' || byte == '\r';
}

}  // namespace

bool tvkIsListed(uint32_t code, std::string_view names)
{
    for (ByteReader in(names.data(), names.size()); in.left() >= 4; in.skip(1))
        if (in.be32() == code)
            return true;
    return false;
}

bool tvkHoldsForeign(FileBytes& file, int64_t from)
{
    const int64_t searched = 1 << 18, longestSignature = 16;
    const int64_t end = std::min(file.size(), from + searched);
    for (int64_t at = from; at < end; at += FileBytes::largestPiece - longestSignature)
        if (holdsSignature(file.piece(at, FileBytes::largestPiece)))
            return true;
    return endsWithArchive(file);
}

uint32_t tvkBehindPicture(FileBytes& file, int64_t end)
{
    const int64_t longestNote = 4096;
    if (end >= file.size())
        return 0;
    if (tvkHoldsForeign(file, end))
        return tvkPictureHoldsMore;
    const std::string_view rest = file.piece(end, FileBytes::largestPiece);
    return rest.size() - size_t(std::count_if(rest.begin(), rest.end(), isPadding)) > longestNote
               ? uint32_t(tvkPictureFiner)
               : 0;
}

uint32_t tvkBesideRaw(FileBytes& file)
{
    return endsWithArchive(file) ? uint32_t(tvkPictureHoldsMore) : 0;
}

uint32_t tvkBesidePicture(_tvk_iostream_* stream, const _tvk_format& format)
{
    const int64_t longestPadding = 1024;
    FileBytes file(stream);
    const bool isForeign =
        format.KnownBy == Evidence::Weak && file.size() - file.readerStop() > longestPadding;
    uint32_t found = isForeign ? uint32_t(tvkPictureHoldsMore) : 0;
    if (format.Beside)
        found |= format.Beside(file);
    else if (!found && tvkHoldsForeign(file, file.readerStop()))
        found = tvkPictureHoldsMore;
    return file.gaveUp() ? found | tvkPictureHoldsMore : found;
}
