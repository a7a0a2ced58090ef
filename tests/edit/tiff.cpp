// IPTC and XMP of TIFF files.
#include "libtvk/api/library.h"
#include "tests/edit/folder.h"
#include "tests/formats/tifffile.h"

namespace {

using namespace std::string_literals;

// The record's length byte 0x0F is 15, the letters of "secret keywords"; the resource's length
// 0x10 is the 16 bytes behind it.
const Bytes oldRecords = "\x1c\2\x19\0\x0Fsecret keywords"s,
            resolution = "8BIM\3\xED\0\0\0\0\0\x10"s + Bytes(16, '\1');

// A TIFF field holds bare IPTC records, so 14 bytes of name and 12 of resource header, 26 in all,
// are cut off.
const tvkTiffBlocks fresh = {iptcBlock.substr(26), resolution, xmpPacket};

// Puts the given blocks in place of the old ones, whatever these were; an empty string removes a
// block.
short set(const char* path, const tvkTiffBlocks& blocks)
{
    return tvkTIFFEditBlocks(path, [&](tvkTiffBlocks& old) { old = blocks; });
}

// The last fields are those of the first page.
Bytes twoPages(TiffFile& tiff, std::vector<Field> fields)
{
    // Adds the strip first, since the directory needs its offset. Two pixels of one byte make the
    // byte count 2.
    const auto page = [&](const Bytes& strip, std::vector<Field> more) {
        more.push_back({TiffStripOffsets, Long, {tiff.add(strip)}});
        more.push_back({TiffStripByteCounts, Long, {2}});
        return fieldsOf({2, 1}, more);
    };
    // The second page is written first because the first directory has to name its place.
    const uint32_t second = tiff.addDirectory(page("cd", {}));
    fields.push_back({TiffExifDirectory, Long, {tiff.addDirectory({{36867, "2020:01:02 03:04:05"}})}});
    return tiff.startingAt(tiff.addDirectory(page("ab", fields), second));
}

// The second pixel tells the pages apart: b on the first, d on the second. Reading it needs both
// the directory and the strip to be intact.
void expectPages(const Bytes& file)
{
    tvkInitLibraryEx(false);
    for (const int page : {0, 1}) {
        const Loaded loaded(file, page);
        ASSERT_EQ(loaded.result, tvkOk);
        EXPECT_EQ(colourAt(loaded.picture, 1, 0)[0], page ? 'd' : 'b');
    }
}

TEST_F(Editing, ReplacesTheBlocksOfATiffFileAndLeavesNoOldOnes)
{
    for (const bool bigEndian : {false, true}) {
        TiffFile tiff(bigEndian);
        write(twoPages(tiff, {{TiffXmp, "<secret/>", Byte},
                              {TiffIptc, oldRecords, Undefined},
                              {TiffPhotoshop, resolution, Byte}}));
        tvkTiffBlocks old;
        ASSERT_EQ(tvkTIFFGetBlocks(path, &old), tvkOk);
        EXPECT_EQ(old.xmp + old.iptc + old.resources, "<secret/>" + oldRecords + resolution);

        ASSERT_EQ(set(path, fresh), tvkOk);
        const Bytes changed = read();
        // The date stands in a directory of its own, so its answer shows that the offset to it
        // still leads there.
        EXPECT_EQ(tags("-Keywords -Rating -DateTimeOriginal"), "sea\n4\n2020:01:02 03:04:05\n");
        // Both old blocks contain the word, so this finds bytes that are no longer referred to but
        // still in the file.
        EXPECT_EQ(changed.find("secret"), changed.npos);
        EXPECT_NE(changed.find(resolution), changed.npos);
        expectPages(changed);

        EXPECT_EQ(set(path, {fresh.iptc, "", "<other/>"}), tvkOk);
        EXPECT_EQ(tags("-Keywords -Rating"), "sea\n");
        // Going back to the same blocks has to give the same file, which only works if the room of
        // replaced blocks is used again.
        EXPECT_EQ(set(path, fresh), tvkOk);
        EXPECT_TRUE(read() == changed);  // it does not grow

        EXPECT_EQ(set(path, {"", "", xmpPacket}), tvkOk);
        EXPECT_EQ(tags("-Keywords -Rating"), "4\n");
    }
}

TEST_F(Editing, KeepsWhatATiffFilesOldBlockOverlaps)
{
    TiffFile tiff;
    Bytes content = twoPages(tiff, {{TiffXmp, "<old/>", Byte}});
    // Tag and type, 4 bytes, find the XMP field; the 8 bytes behind them are its count and offset.
    // They become 20 bytes from place 8, so wiping the old block there would destroy data of the
    // second page.
    const Bytes field = tiff.number(TiffXmp, 2) + tiff.number(Byte, 2);
    content.replace(content.find(field) + 4, 8, tiff.number(20, 4) + tiff.number(8, 4));  // the second page
    write(content);
    EXPECT_EQ(set(path, fresh), tvkOk);
    expectPages(read());
}

TEST_F(Editing, RefusesCutTiffFilesAndThoseOfCameras)
{
    // The strip would begin at byte 100 and be 99 bytes long, which lies behind the end of this
    // small file.
    const std::vector<Field> behindTheEnd = {{TiffStripOffsets, Long, {100}},
                                             {TiffStripByteCounts, Long, {99}}};
    // The last two are raw files of cameras, known by a DNG version or by a maker together with a
    // first directory for a reduced picture. They are refused although they are intact.
    const std::pair<Bytes, short> table[] = {
        {TiffFile().with(fieldsOf({99, 1}, behindTheEnd)), tvkReadError},
        {::file({1, 1}, "x", {{TiffDngVersion, Byte, {1, 4, 0, 0}}}), tvkNoFormat},
        {::file({1, 1}, "x", {{TiffMake, "Maker"}, {TiffNewSubfileType, Long, {1}}}), tvkNoFormat},
    };
    for (const auto& [content, result] : table) {
        write(content);
        EXPECT_EQ(set(path, fresh), result);
        EXPECT_TRUE(read() == content);
    }
}

}  // namespace
