// What a file holds beside its picture decides whether the file may be deleted after a conversion.
#include <gtest/gtest.h>

#include <set>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/jpegfile.h"
#include "tests/support/memoryfile.h"

namespace {

const uint32_t more = tvkPictureHoldsMore, finer = tvkPictureFiner;

// Returns the library's result and leaves in flags just the three bits these tests compare, so
// another bit in PictureFlags cannot upset an exact comparison. The flags are written after a
// failed load too, so look at the result first.
short load(const std::string& content, const char* format, uint32_t loadFlags, uint32_t* flags)
{
    const MemoryFile file(content);
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex(format));
    params.Flags |= loadFlags;
    Picture picture;
    TVK_FILEINFO info;
    const short result = tvkLoad(file.path().c_str(), &picture, &params, &info);
    *flags = info.PictureFlags & (more | finer | tvkPictureIncomplete);
    tvkFileInformationFree(&info);
    return result;
}

// Uses EXPECT_EQ because an ASSERT macro returns without a value, which a function with a result
// does not allow. After a failed load the caller still gets flags to compare.
uint32_t flagsOf(const std::string& content, const char* format, uint32_t loadFlags = 0)
{
    uint32_t flags;
    EXPECT_EQ(load(content, format, loadFlags, &flags), tvkOk) << format;
    return flags;
}

std::string archive()
{
    const std::string name = "letters.txt", text = "Dear Anna",
                      facts = std::string(16, '\0') + le32(uint32_t(text.size())) +
                              le32(uint32_t(text.size())) + le16(int(name.size())) + le16(0);
    const std::string file = "PK\3\4" + le16(10) + facts + name + text;
    const std::string directory = "PK\1\2" + le16(20) + le16(10) + facts + std::string(14, '\0') + name;
    return file + directory + "PK\5\6" + le32(0) + le16(1) + le16(1) + le32(uint32_t(directory.size())) +
           le32(uint32_t(file.size())) + le16(0);
}

// Both box sizes include 8 bytes of header: 16 is 8 + 4 for mp42 + 4 for the zero, and 5008 is 8 +
// 5000. Change the filler and its size together.
const std::string film = be32(16) + "ftypmp42" + be32(0) + be32(5008) + "mdat" + std::string(5000, 'x');
const std::string archiveWithoutEnd = "7z\xBC\xAF\x27\x1C" + std::string(5000, 'x');
const std::string tiny = makeJpeg({8, 8});

TEST(Beside, AnArchiveOrFilmKeepsAFileOfAnyFormat)
{
    std::set<std::string> tried;
    for (const WriterCase& row : writerCases()) {
        // isDrawn is asked first, so that a drawn row does not enter its format in the set and
        // shut out a later row that is not drawn.
        if (row.isDrawn || !tried.insert(row.format).second)
            continue;
        const std::string file = saved(row);
        // The bare file has to be free of the flag, or a reader that set it for everything would
        // pass the checks below.
        EXPECT_EQ(flagsOf(file, row.format) & more, 0u) << row.format;
        for (const std::string& foreign : {archive(), archiveWithoutEnd, film})
            EXPECT_EQ(flagsOf(file + foreign, row.format) & more, more)
                << row.format << ' ' << foreign.substr(0, 8);
    }
}

std::string chunk(const char* name,
                  size_t size)  // the reader of the picture tests no checksum of foreign ones
{
    return be32(uint32_t(size)) + name + std::string(size, 'x') + be32(0);
}
std::string box(const char* name, const std::string& content)
{
    // Unlike the length in chunk, this size includes the size field and the name: 5000 bytes of
    // content give 5008.
    return be32(uint32_t(content.size() + 8)) + name + content;
}
std::string riffChunk(const char* name, size_t size)
{
    // RIFF fills up chunks of odd length with one byte, which is not done here, so size has to be
    // even.
    return name + le32(uint32_t(size)) + std::string(size, 'x');
}

TEST(Beside, AccountsForTheParts)
{
    // endOfPng is the length of the closing IEND chunk: 4 bytes of length, 4 of name, no content
    // and 4 of checksum.
    const size_t large = 5000, small = 60, endOfPng = 12;
    // The place of a part matters as well as its bytes: the Rar signature right behind a JPEG
    // means more, but after 600 zeros the same bytes mean finer.
    const struct {
        const char *format, *what;
        std::string part;
        uint32_t flags;
        // Counted back from the file's end: 0 appends the part, 12 puts it before IEND, among the
        // chunks of the PNG.
        size_t beforeEnd = 0;  // the part's place
    } table[] = {
        {"png", "layers of a paint program", chunk("mkBT", large), more, endOfPng},
        {"png", "a note of a program", chunk("noTe", small), 0, endOfPng},
        {"png", "where it comes from", chunk("caBX", large), 0, endOfPng},
        {"png", "a gain map", chunk("gdAT", large), finer, endOfPng},
        {"png", "the rest of an older, longer file", std::string(large, 'x'), finer},
        {"png", "a photograph", tiny, more},
        {"png", "a film", film, more},
        {"png", "padding", std::string(large, '\0'), 0},
        {"gif", "a film", film, more},
        {"bmp", "a photograph", tiny, more},
        {"tga", "a film", film, more},
        {"jpeg", "a sound", "RIFF" + le32(large) + "WAVEfmt ", more},
        {"jpeg", "an archive without a directory at its end", "Rar!\x1A\7" + std::string(large, 'x'), more},
        {"jpeg", "what the disk held before", std::string(600, '\0') + "Rar!\x1A\7" + std::string(large, 'x'),
         finer},
        {"tiff", "an archive that only its end tells",
         std::string(large, 'x') + bytes("\x1D\x77\x56\x51\3\5\4\0"), more},
        {"psd", "an archive without a directory at its end", "Rar!\x1A\7" + std::string(large, 'x'), more},
        {"psd", "padding", std::string(large, '\0'), 0},
        {"jpeg", "a gain map and a film", makeJpeg({4, 4}) + film, more},
        {"jpeg", "captions", "AXS!" + std::string(8, '\0'), more},
        {"jpeg", "a time", "Image_UTC_Data1486666298918SEFHSEFT", 0},
        {"webp", "a film", film, more},
        {"webp", "unknown data", riffChunk("ANNO", large), finer},
        {"webp", "an editor's settings", riffChunk("PSAI", large), 0},
        {"heic", "a film in a box", box("mpvd", film), more},
        {"heic", "facts of a telephone", box("sefd", std::string(large, 'x')), 0},
        {"heic", "an unknown box", box("what", std::string(large, 'x')), more},
        {"avif", "a film", film, more},
        {"jp2", "a place on Earth", box("uuid", bytes("\xB1\x4B\xF8\xBD\x08\x3D\x4B\x43") + "II*"), more},
        {"jp2", "metadata", box("uuid", std::string(large, 'x')), 0},
        {"jp2", "a second picture", box("jp2c", std::string(large, 'x')), more},
    };
    for (const auto& row : table) {
        if (!tvkFormatIsSupported(row.format))
            continue;
        std::string file =
            saved({row.format, row.format == std::string("gif") ? tvkTypePalette : tvkTypeRgb});
        // No length in the container is adjusted, so a chunk added to webp lies beyond the size
        // that the RIFF header states.
        file.insert(file.size() - row.beforeEnd, row.part);
        EXPECT_EQ(flagsOf(file, row.format), row.flags) << row.format << " with " << row.what;
    }
}

// Many decoders take the zeros of an unfinished download for grey areas. The others refuse the file.
TEST(Beside, FindsCodedDataThatWereNeverWritten)
{
    const size_t unwritten = 1100;
    for (const std::string format : {"heic", "avif", "jp2", "j2k"}) {
        if (!tvkFormatIsSupported(format == "j2k" ? "jp2" : format.c_str()))
            continue;
        SCOPED_TRACE(format);
        const char* const reader = format == "j2k" ? "jp2" : format.c_str();
        std::string file =
            saved({reader, tvkTypeRgb, 300, 200, 0, [](TVK_SAVE_PARAMS& params) { params.Quality = 100; }});
        if (format == "j2k")  // only the picture, without boxes
            file.erase(0, file.find("jp2c") + 4);
        // The 1100 bytes to be cleared are then less than a quarter of the file, so the headers at
        // its front stay whole.
        ASSERT_GT(file.size(), 4 * unwritten);
        EXPECT_EQ(flagsOf(file + std::string(5000, '\0'), reader), 0u);
        // The length stays the same, so sizes stored in the file still hold and only the content
        // gives the loss away.
        file.replace(file.size() - unwritten, unwritten, unwritten, '\0');
        uint32_t flags;
        if (load(file, reader, 0, &flags) == tvkOk) {
            EXPECT_EQ(flags, uint32_t(tvkPictureIncomplete));
        }
    }
}

// They may lie behind the picture.
TEST(Beside, TakesNoPaddedMetadataForAnUnwrittenEnd)
{
    if (!tvkFormatIsSupported("heic"))
        GTEST_SKIP();
    const std::string padding(3000, '\0'), exif = bytes("Exif\0\0II*\0\10\0\0\0\0\0") + padding;
    Picture picture;
    paint(&picture, tvkTypeRgb, 30, 20);
    addBlock(&picture, tvkMetaExif, exif);
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("heic"));
    params.KeepExif = true;
    const MemoryFile file;
    ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    std::string content = file.read();
    // Makes sure that the Exif block was written last and its 3000 zeros end the file. Otherwise
    // the next check would not test what it is meant to.
    ASSERT_EQ(content.rfind(padding), content.size() - padding.size());
    EXPECT_EQ(flagsOf(content, "heic"), 0u);
    // Now the block's header is zero too, not just its padding. The file ends in zeros both times;
    // the lost header makes the difference.
    content.replace(content.size() - exif.size(), exif.size(), exif.size(), '\0');
    EXPECT_EQ(flagsOf(content, "heic"), uint32_t(tvkPictureIncomplete));
}

TEST(Beside, KnowsSegmentsOfJpegByName)
{
    const char extendedXmp[] = "http://ns.adobe.com/xmp/extension/";
    // The length 6 is needed because the constructor would otherwise stop at the zero after FLIR.
    // A JPEG segment holds at most 65533 bytes, so the 60006 of both together still fit.
    const std::string thermal("FLIR\0\1", 6), large(60000, 'x');
    // The offset 26 counts from MM: 8 bytes of header, 2 for the number of entries, 12 for the one
    // entry and 4 for the next directory. There lie two records of 16 bytes, the first all zero.
    // The second starts with kind in its upper half, so index(2) stores 0x00020000.
    const auto index = [](int kind) {  // of two pictures
        return bytes("MPF\0MM\0*") + be32(8) + be16(1) + be16(0xB002) + be16(7) + be32(32) + be32(26) +
               be32(0) + std::string(16, '\0') + be32(uint32_t(kind) << 16) + be32(0) + be32(0) + be32(0);
    };
    // Neither size nor name alone decides: 60000 bytes in 0xE4 raise nothing, and GImage:Data
    // counts only when its value is not empty.
    const struct {
        const char* what;
        JpegMarker marker;
        uint32_t flags;
    } table[] = {
        {"temperatures", {0xE1, thermal + large}, more},
        {"the picture before an effect", {0xE1, bytes(extendedXmp) + "GImage:Data=\"/9j/4AAQ\""}, more},
        {"no such picture any more", {0xE1, bytes(extendedXmp) + "GImage:Data=\"\""}, 0},
        {"distances", {0xE1, bytes(extendedXmp) + "GDepth:Data=\"/9j/4AAQ\""}, finer},
        {"a maker's own block", {0xE4, large}, 0},
        {"a sound", {0xE2, bytes("FPXR\0\2\0\0\0\0\0") + "RIFF" + le32(9) + "WAVEfmt "}, more},
        {"another view", {0xE2, index(2)}, more},
        {"a smaller copy", {0xE2, index(1)}, 0},
        {"a gain map", {0xE2, index(0)}, finer},
    };
    for (const auto& row : table)
        EXPECT_EQ(flagsOf(makeJpeg({8, 8, 128, 3, {row.marker}}), "jpeg"), row.flags) << row.what;
}

TEST(Beside, IsNotAskedForThumbnails)
{
    // The flags stay 0 although a film follows, so a 0 from a reduced load does not tell that the
    // file may be deleted.
    EXPECT_EQ(flagsOf(tiny + film, "jpeg", tvkLoadReduced), 0u);
}

}  // namespace
