// Files of games, puzzles and 3D programs that wrap a picture of a common format, sometimes with its first
// bytes removed or scrambled.
#include <algorithm>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats-special/shared/embedded.h"
#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/textfields.h"
#include "libtvk/formats/bmp/bmp.h"
#include "libtvk/formats/gif/gif.h"
#include "libtvk/formats/pict/pict.h"

namespace {

using namespace std::string_view_literals;

// Gets past two (version 2) or four (version 3) blocks of varying length to the GIF. The skips are
// relative to the stream's current position, so they have to run in file order and directly before
// LoadGifData.
short LoadVob(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 30);
    const int version = head.at(13).accept(" Version ") ? readDecimalField(head, 8) : 0;
    if (version != 2 && version != 3)
        return tvkNotRecognised;
    // The length word is read while the argument is worked out, so the seek starts behind that
    // word. A length of 20 with `behind` 12 moves 32 bytes on from there.
    const auto skipBlock = [&](int behind) {
        tvkStreamSeekFromCurrent(stream, tvkStreamReadWordLsbf(stream) + behind);
    };
    // Version 2 has 0 and 8 fixed bytes behind its two blocks; version 3 has 12, 0, 12 and 8
    // behind its four.
    skipBlock(version == 3 ? 12 : 0);
    if (version == 3) {
        skipBlock(0);
        skipBlock(12);
    }
    skipBlock(8);
    tvkRefuseBombs(context);
    return LoadGifData(stream, context, "Vue d'Esprit", OriginBottom);
}

// Tries BMP first and turns to PICT when the BMP reader does not recognise or declines the data.
// Any other result, an error included, is returned as it is. The format row has no signature, so
// it is these two readers that turn foreign files away.
short LoadBum(_tvk_iostream_* stream, _ld_fileio* context)
{
    tvkRefuseBombs(context);
    const short result = LoadBmpData(stream, context, nullptr, 0);
    return result == tvkNotRecognised || result == tvkDeclined ? LoadPict(stream, context) : result;
}

short LoadIpg(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 1024);
    // Two strings follow, each led by a length byte, and the second has 72 more bytes behind it.
    // Even with two lengths of 255, the fields end at byte 602, well inside the 1024 read here.
    head.skip(10);
    head.skip(head.u8());
    head.skip(head.u8() + 72u);
    // The header gives the offset and the length of the first picture; the second starts where the
    // first ends.
    const int64_t first = head.le32(), second = first + head.le32();
    const int wanted = context->Params.ImageWanted;
    if (head.cut() || wanted < 0 || wanted > 1)
        return tvkNotRecognised;
    context->NumberOfImages = 2;
    seekTo(stream, second);
    // The first picture is taken as a BMP without a look. The second is told by its first bytes,
    // and whatever is neither BMP nor GIF goes to the JPEG reader.
    ByteReader start(stream, 3);
    const Codec codec = wanted == 0 || start.accept("BM") ? Codec::Bmp
                        : start.accept("GIF")             ? Codec::Gif
                                                          : Codec::Jpeg;
    return readEmbedded(stream, context, codec, wanted ? second : first, "Mindjongg");
}

short LoadEcc(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int mostWords = 64, flag = 0xFFFF;
    // The last two bytes make room for the word that is read behind a flag found in the 64th
    // place.
    ByteReader head(stream, 4 + 2 * mostWords + 2);
    head.skip(4);
    for (int i = 0; i < mostWords; ++i)
        if (head.be16() == flag) {
            // The PNG starts 36 bytes behind the last flag word. If the word after the flag is no
            // second flag, it already counts as two of those bytes, hence 34. With a flag at byte
            // 10 the position here is 14, so the PNG is at 48, or at 50 if the flag is doubled.
            const int gap = head.be16() == flag ? 36 : 34;
            return readEmbedded(stream, context, Codec::Png, int64_t(head.position()) + gap, "Ecchi");
        }
    return tvkNotRecognised;
}

short LoadEif(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader file(stream);
    // This view shares the memory of `file`, which must therefore live until the embedded picture
    // has been read.
    const std::string_view bytes(reinterpret_cast<const char*>(file.data()), file.size());
    // A stored count of 0 is taken as one picture.
    context->NumberOfImages = std::max<int>(file.at(30).le16(), 1);
    const int wanted = context->Params.ImageWanted;
    if (wanted < 0 || wanted >= context->NumberOfImages)
        return tvkNotRecognised;
    // The search starts at `at + 1`, so the first round begins at byte 32, just behind the count,
    // and later rounds begin one byte behind the previous hit. Picture 1 thus takes two rounds.
    size_t at = 31;
    for (int i = 0; i <= wanted; ++i)
        if ((at = bytes.find("II*", at + 1)) == bytes.npos)
            return tvkNotRecognised;
    // Offsets inside a TIFF count from its own header, so the reader is given a block that begins
    // there. It runs to the end of the file, as the search does not tell where the picture ends.
    return readEmbedded(&bytes[at], bytes.size() - at, context, Codec::Tiff, "Eroiica");
}

// The picture consists of `start` followed by the file from `offset` on.
short readWithStart(_tvk_iostream_* stream, _ld_fileio* context, std::string_view start, int64_t offset,
                    Codec codec, const char* description)
{
    seekTo(stream, offset);
    const ByteReader rest(stream);
    // The two parts are joined in memory because readEmbedded takes one continuous block.
    ByteWriter whole;
    whole.put(start.data(), start.size());
    whole.put(rest.data(), rest.size());
    return readEmbedded(whole.data(), whole.size(), context, codec, description);
}

short LoadWinzle(_tvk_iostream_* stream, _ld_fileio* context)
{
    char start[78];
    const size_t size = fread(start, 1, sizeof start, stream->File);
    // XOR with the same value undoes itself. The signature bytes 25 0D 0D 0D at offset 14 become
    // 28 00 00 00, which is 40, the size of the usual BMP info header. In a file of less than 78
    // bytes just the `size` bytes read are changed, and `size` is also where the unchanged rest
    // begins.
    std::transform(start, start + size, start, [](char byte) { return char(byte ^ 0x0D); });
    return readWithStart(stream, context, {start, size}, int64_t(size), Codec::Bmp, "Winzle Puzzle");
}

// Puts back the two bytes FF D8 that open a JPEG; the rest of it is stored from byte 100 on.
short LoadJig2(_tvk_iostream_* stream, _ld_fileio* context)
{
    return readWithStart(stream, context, "\xFF\xD8", 100, Codec::Jpeg, "Weekly Puzzle");
}

short LoadSyberia(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The `sv` suffix keeps the zero bytes of this start; a plain literal would end after four
    // bytes. The file takes over at byte 10, where the format row asks for FF, the byte that opens
    // a JPEG marker.
    return readWithStart(stream, context, "\xFF\xD8\xFF\xE0\0\x10JFIF\x40\1\1\0\0\1\0\1\0\0"sv, 10,
                         Codec::Jpeg, "Syberia Texture");
}

}  // namespace

extern const FormatRows gameWrapperFormats = {
    formatRow("vob", "Vue d'esprit", "vob")
        .signature("Vue d'Esprit")
        .reads(LoadVob)
        .marks(tvkPictureHoldsMore)
        .byContent(),
    formatRow("bum", "Poser Bump", "bum").reads(LoadBum),
    formatRow("bif", "byLight", "bif")
        .signature("\xFA\xBA")
        .reads(embeddedAt(Codec::Jpeg, 374, "byLight"))
        .byContent(),
    formatRow("ipg", "Mindjongg Format", "ipg")
        .signature("\5IPK01")
        .reads(LoadIpg)
        .marks(tvkPictureHoldsMore)
        .byContent(),
    formatRow("ecc", "Ecchi", "ecc").signature("ECCH").reads(LoadEcc).byContent(),
    formatRow("eif", "Eroiica", "eif")
        .signature("\x7C\x3E\x24\x24\x27\x58\x21\1")
        .reads(LoadEif)
        .marks(tvkPictureHoldsMore)
        .byContent(),
    formatRow("wzl", "Winzle Puzzle", "wzl").signature("\x25\x0D\x0D\x0D", 14).reads(LoadWinzle),
    formatRow("jig2", "Weekly Puzzle", "jig").signature("_Jigsaw Puzzle File_").reads(LoadJig2),
    formatRow("syj", "Syberia texture", "syj").signature("\xFF", 10).reads(LoadSyberia),
};
