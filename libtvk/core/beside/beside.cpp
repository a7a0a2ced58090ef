/*
 * Finds out whether a file holds more than the picture just read from it. tvkBesidePicture chooses
 * between the format's own check and general searches, which look for signatures behind the
 * reader's stop and for archive directories at the file's end. They share one FileBytes, which
 * remembers where the reader stopped and how much may still be read. The answers are flags that
 * can be joined with |.
 */
#include "libtvk/core/beside/beside.h"

#include <algorithm>

using namespace std::string_view_literals;

namespace {

const int64_t longestNote = 4096;

struct Signature {
    tvkForeign kind;
    std::string_view bytes;
    std::string_view subtype = {};  // 8 bytes behind the others' start
};

// None of them comes about by chance in a few hundred kilobytes of coded data.
const Signature signatures[] = {
    {tvkForeignDocument, "PK\3\4"sv},
    {tvkForeignArchive, "Rar!\x1A\7"sv},
    {tvkForeignArchive, "7z\xBC\xAF\x27\x1C"sv},
    {tvkForeignDocument, "%PDF-"sv},
    {tvkForeignDocument, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"sv},
    {tvkForeignPicture, "\xFF\xD8\xFF\xE0"sv},
    {tvkForeignPicture, "\xFF\xD8\xFF\xE1"sv},
    {tvkForeignPicture, "\xFF\xD8\xFF\xDB"sv},
    {tvkForeignPicture, "\x89PNG\r\n\x1A\n"sv},
    {tvkForeignPicture, "GIF87a"sv},
    {tvkForeignPicture, "GIF89a"sv},
    {tvkForeignPicture, "8BPS\0\1\0\0"sv},
    {tvkForeignPicture, "RIFF"sv, "WEBP"sv},
    {tvkForeignFilm, "ftyp"sv},
    {tvkForeignFilm, "RIFF"sv, "WAVE"sv},
    {tvkForeignFilm, "RIFF"sv, "AVI "sv},
    {tvkForeignFilm, "\x1A\x45\xDF\xA3"sv},
    {tvkForeignFilm, "OggS\0\2"sv},
    {tvkForeignFilm, "fLaC\0\0\0\x22"sv},
    {tvkForeignFilm, "ID3\3\0"sv},
    {tvkForeignFilm, "ID3\4\0"sv},
    {tvkForeignFilm, "#!AMR\n"sv},
};

bool isAt(std::string_view bytes, size_t at, const Signature& known)
{
    // The subtype follows a four-byte size field, as in RIFF, size, WEBP. The start is clamped
    // because substr throws when it lies behind the end.
    return bytes.substr(at, known.bytes.size()) == known.bytes &&
           (known.subtype.empty() || bytes.substr(std::min(at + 8, bytes.size()), 4) == known.subtype);
}

// Four letters alone are found in any large picture.
bool isSure(std::string_view bytes, size_t at, const Signature& known)
{
    const std::string_view follows = bytes.substr(at + known.bytes.size(), 16);
    if (known.bytes == "ftyp" && follows.substr(0, 2) == "jp")  // a JPEG 2000 picture, as scans in PDF files
        return false;
    // The box size stands in the four bytes before the letters: 00 00 00 18 gives 24 and passes,
    // while four letters of text there give a number far above 256. The brand behind must be
    // printable.
    if (known.bytes == "ftyp") {
        const uint32_t longestHeader = 256;
        const uint32_t size = at < 4 ? 0 : ByteReader(&bytes[at - 4], 4).be32();
        return size >= 16 && size <= longestHeader && size % 4 == 0 && follows.size() >= 4 &&
               std::all_of(follows.begin(), follows.begin() + 4, [](char c) { return c >= ' ' && c <= '~'; });
    }
    if (known.bytes == "\x1A\x45\xDF\xA3"sv)
        return follows.find("\x42\x86"sv) != follows.npos || follows.find("\x42\x82"sv) != follows.npos;
    return true;
}

bool holdsSignature(std::string_view bytes, int kinds, bool isCodedData = false)
{
    // A position whose byte starts no wanted signature is dismissed with one lookup instead of a
    // comparison with each entry.
    bool begins[256] = {};
    for (const Signature& known : signatures)
        begins[uint8_t(known.bytes[0])] |= (known.kind & kinds) != 0;
    for (size_t at = 0; at < bytes.size(); ++at)
        for (const Signature& known : signatures)
            if (!begins[uint8_t(bytes[at])])
                break;
            else if (known.kind & kinds && isAt(bytes, at, known) &&
                     (!isCodedData || isSure(bytes, at, known)))
                return true;
    return false;
}

// Films, sound and archives that only their start tells. The search begins where the reader stopped, or at
// the start when it went on to the end.
bool holdsFilmOrArchive(FileBytes& file)
{
    const int64_t ownHeader = 64, overlap = 64, readAhead = 1 << 20, longestSearch = 1 << 28;
    // A stop at the end of the file tells nothing, so the search then starts behind the file's own
    // header. Otherwise it starts 1 MiB earlier, as the reader may have read ahead: for a stop at
    // 3 MiB, at 2 MiB. In either case only the last 256 MiB are covered.
    const int64_t stop = file.readerStop() < file.size() ? file.readerStop() : 0;
    // Pieces overlap so that a signature across a border is seen whole, together with the
    // neighbouring bytes that isSure examines.
    for (int64_t at = std::max({ownHeader, stop - readAhead, file.size() - longestSearch}); at < file.size();
         at += FileBytes::largestPiece - overlap)
        if (holdsSignature(file.piece(at, FileBytes::largestPiece), tvkForeignFilm | tvkForeignArchive, true))
            return true;
    return false;
}

bool isPadding(char byte)
{
    return byte == '\0' || byte == '\xFF' || byte == ' ' || byte == '\n' || byte == '\r';
}

}  // namespace

bool tvkIsListed(uint32_t code, std::string_view names)
{
    // be32 moves on by four bytes and skip(1) passes the separator, so codes are compared at 0, 5,
    // 10 and so on, not across two names.
    for (ByteReader in(names.data(), names.size()); in.left() >= 4; in.skip(1))
        if (in.be32() == code)
            return true;
    return false;
}

bool tvkEndsWithArchive(FileBytes& file)
{
    const std::string_view rarEnds[] = {"\x1D\x77\x56\x51\3\5\4\0"sv, "\xC4\x3D\x7B\0\x40\7\0"sv};
    for (const std::string_view mark : rarEnds)
        if (file.has(file.size() - int64_t(mark.size()), mark))
            return true;
    const size_t recordSize = 22;
    const int64_t start = std::max<int64_t>(file.size() - FileBytes::largestPiece, 0);
    const std::string_view end = file.piece(start, FileBytes::largestPiece);
    // The ZIP end record has 22 bytes and a comment of variable length, so its place must be
    // searched for. Its mark can also occur by chance, so the fields must agree: a directory entry
    // takes at least 46 bytes, so 3 files need 138, and the comment must reach exactly to the end
    // of the file.
    for (size_t at = 0; (at = end.find("PK\5\6", at)) != end.npos; ++at) {
        ByteReader record(end.data() + at, end.size() - at);
        const uint32_t files = record.at(10).le16(), directory = record.le32();
        const size_t comment = record.at(recordSize - 2).le16();
        if (!record.cut() && files > 0 && directory >= 46 * files && comment == record.left())
            return true;
    }
    return false;
}

int64_t tvkSkipPadding(FileBytes& file, int64_t from)
{
    int64_t at = from;
    // If a read fails, size() drops to `at` or little more, so the loop ends even with an empty
    // piece.
    while (at < file.size()) {
        const std::string_view bytes = file.piece(at, FileBytes::largestPiece);
        const auto content = std::find_if_not(bytes.begin(), bytes.end(), isPadding);
        at += content - bytes.begin();
        // 0xFF counts as padding but also starts a JPEG: with zeros from 100 on and FF D8 at 110,
        // the search stops at 111 and 110 is returned.
        if (content != bytes.end())
            return std::max(from, at - 1);  // a picture may begin with the same byte
    }
    return file.size();
}

bool tvkBeginsForeign(FileBytes& file, int64_t from, int64_t searched, int kinds)
{
    const int64_t longestSignature = 16;
    const int64_t end = std::min(file.size(), from + searched);
    for (int64_t at = from; at < end; at += FileBytes::largestPiece - longestSignature)
        if (holdsSignature(file.piece(at, std::min(end - at, FileBytes::largestPiece)), kinds))
            return true;
    return false;
}

uint32_t tvkUnknownRest(FileBytes& file, int64_t from)
{
    // Only the first 64 KiB are weighed. 5000 bytes with 1000 of padding among them leave 4000,
    // which is within the limit and gives 0.
    const std::string_view rest = file.piece(from, FileBytes::largestPiece);
    const auto padding = std::count_if(rest.begin(), rest.end(), isPadding);
    return int64_t(rest.size()) - padding > longestNote ? besideFiner : 0;
}

uint32_t tvkBehindPicture(FileBytes& file, int64_t end)
{
    const int64_t content = tvkSkipPadding(file, end);
    if (content >= file.size())
        return 0;
    if (tvkBeginsForeign(file, content, longestNote, tvkForeignAny) || tvkEndsWithArchive(file))
        return besideMore;
    return tvkUnknownRest(file, content);
}

uint32_t tvkUnwrittenEnd(FileBytes& file, int64_t end)
{
    const std::string zeros(1024, '\0');
    // With fewer than 1024 bytes before `end` the offset is negative, has() is false and the
    // answer is 0.
    return file.has(end - int64_t(zeros.size()), zeros) ? uint32_t(tvkPictureIncomplete) : 0;
}

uint32_t tvkBehindReader(FileBytes& file)
{
    return tvkBehindPicture(file, file.readerStop());
}

uint32_t tvkArchiveBeside(FileBytes& file)
{
    // The check of the end reads little and runs for each page; the search may read 256 MiB, so it
    // is kept to the first page.
    const bool isFound = tvkEndsWithArchive(file) || (file.isFirstPage() && holdsFilmOrArchive(file));
    return isFound ? besideMore : 0;
}

// The order of the cases matters: weak evidence comes before the format's own function, which
// would look for parts of a format that the file may not have. In the last case the mask drops
// besideFiner, so an unknown rest alone is not reported there.
uint32_t tvkBesidePicture(const _ld_fileio& context, const _tvk_format& format)
{
    const int64_t longestPadding = 1024;
    // This must be made before anything moves the stream, because it takes the current position as
    // the reader's stop.
    FileBytes file(context.Stream, context.Params.ImageWanted);
    uint32_t found = 0;
    // The reader of a weak row may have taken a file of another format for its own.
    if (context.WeakEvidence && file.size() - file.readerStop() > longestPadding)
        found = besideMore;
    else if (format.Beside)
        found = format.Beside(file);
    else if (context.NumberOfImages > 1 || file.readerStop() == 0)
        found = tvkArchiveBeside(file);  // it is not known where the picture ends
    else  // many readers go on to the end of the file, where only an archive can be found
        found = tvkArchiveBeside(file) | (tvkBehindReader(file) & besideMore);
    // A search that broke off proves nothing, so the source must stay.
    return file.gaveUp() ? found | besideMore : found;
}
