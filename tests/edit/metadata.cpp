// Comments, dates and blocks of JPEG and PNG files.
#include "libtvk/core/exif/exif.h"
#include "tests/edit/folder.h"
#include "tests/support/picture.h"

namespace {

using namespace std::string_literals;

// Starts with the 2-byte start marker and an 18-byte JFIF section, which the offsets 2, 18 and 20
// in these tests rely on.
const std::string plain = makeJpeg({});

TEST_F(Editing, ChangesAJpegCommentAndNothingElse)
{
    // Start marker, JFIF section and a further section of 69 bytes come before the place where a
    // new comment goes.
    const size_t behindTwoSections = 2 + 18 + 69;
    write(plain);
    for (const std::string text : {"a first one", "next"}) {
        EXPECT_EQ(tvkJPEGSetComment(path, text.c_str()), tvkOk);
        // The expected file is built from plain each time, so the second text must replace the
        // first one and not join it. A comment is stored with its closing zero.
        EXPECT_EQ(read(), std::string(plain).insert(behindTwoSections, section(0xFE, text + '\0')));
    }
    // 65533 letters, the closing zero and the 2 bytes of the length make 65536, one more than a
    // 16-bit length can say. The comment that is there stays until the null pointer removes it.
    EXPECT_EQ(tvkJPEGSetComment(path, std::string(65533, 'x').c_str()), tvkDeclined);
    EXPECT_EQ(tvkJPEGSetComment(path, nullptr), tvkOk);
    EXPECT_EQ(read(), plain);

    // Byte 100 lies 11 bytes behind the first two sections, which end at 89, so the section that
    // follows is incomplete.
    write(plain.substr(0, 100));
    EXPECT_EQ(tvkJPEGSetComment(path, "cut"), tvkReadError);
    EXPECT_EQ(read(), plain.substr(0, 100));
    EXPECT_EQ(tvkJPEGSetComment(folder.c_str(), "folder"), tvkCannotOpen);
}

TEST_F(Editing, PutsNewSectionsWhereTheySplitNothing)
{
    const std::string jfif = plain.substr(2, 18), xmp = xmpName + xmpPacket;
    // A block too long for one section goes on in the next, which repeats the name. The XMP
    // section has to go behind both halves; between them it would break the block apart.
    const std::string longIptc =
        section(0xED, iptcBlock.substr(0, 28)) + section(0xED, iptcName + iptcBlock.substr(28));
    for (const std::string& ahead : {jfif + longIptc, jfif + section(0xE2, iccName) + exifSection()}) {
        write(with(ahead, plain));
        EXPECT_EQ(tvkJPEGSetIPTC(path, nullptr, 0, xmp.data(), int(xmp.size()), nullptr, 0), tvkOk);
        EXPECT_TRUE(read() == with(ahead + section(0xE1, xmp), plain));
    }
}

TEST_F(Editing, FindsMetadataBetweenTheScans)
{
    const std::string picture = noise(24, 16, "-progressive");
    // IPTC goes in front of the end marker and the comment in front of the last scan. The second
    // place is counted in the original picture, and it is still right because the first insertion
    // lies behind it.
    const std::string late = std::string(picture)
                                 .insert(picture.size() - 2, section(0xED, iptcBlock))
                                 .insert(picture.rfind("\xFF\xDA"), section(0xFE, "note"));
    write(late);
    EXPECT_TRUE(tvkJpegLosslessTransform(path, tvkLosslessTurn90, 0));
    EXPECT_EQ(tags("-Comment -Keywords"), "note\nsea\n");
    write(late);
    EXPECT_TRUE(tvkMetadataRemove(path, tvkRemoveComments | tvkRemoveIptc));
    EXPECT_TRUE(read() == picture);

    // The length 6 covers itself and the word data, so the exclamation mark behind it is no
    // marker. The call succeeds and leaves such bytes where they are.
    const std::string damaged = std::string(picture).insert(picture.size() - 30, "\xFF\xFE\0\6data!"s);
    write(damaged);
    EXPECT_TRUE(tvkMetadataRemove(path, tvkRemoveComments));
    EXPECT_TRUE(read() == damaged);
}

// The maker note holds the distance from the TIFF header to a preview at the end of the file.
// Whenever an edit changes the length of what is in between, that number has to change with it.
TEST_F(Editing, KeepsAMakersPreviewWithinReach)
{
    const std::string picture = noise(32, 16), preview = "padding" + noise(8, 8);
    // In the file the TIFF header follows the start marker, marker and length, and the Exif name:
    // byte 12. The field is the first entry of the maker note, behind its 2-byte count.
    const size_t tiff = 2 + 4 + 6, field = makerNotePlace + 2;
    // Takes the file position where the preview string begins. Its picture starts 7 bytes later,
    // behind the word padding, so a string at 1000 gives the offset 1000 + 7 - 12 = 995, written
    // low byte first.
    const auto withOffset = [&](size_t end) {
        std::string block = Camera(false).block();
        block.replace(field, 12, "\x88\0\4\0\1\0\0\0\0\0\0\0"s);
        for (int i = 0; i < 4; ++i)
            block[field + 8 + i] = char((end + 7 - tiff) >> 8 * i);
        return section(0xE1, block);
    };
    // The section is equally long whatever offset it holds, so a first one made with 0 serves to
    // measure the file and the second one gets the real place.
    write(with(withOffset(with(withOffset(0), picture).size()), picture) + preview);
    EXPECT_EQ(tvkJPEGSetComment(path, "longer"), tvkOk);
    EXPECT_TRUE(tvkMetadataRemove(path, tvkRemoveOptimize));
    // The offset is worked out anew from the edited file; the section that holds it must stand
    // right behind the start marker.
    EXPECT_EQ(read().find(withOffset(read().size() - preview.size())), 2u);
}

TEST_F(Editing, LeavesColoursAsTheyAre)
{
    write(with("", plain));
    EXPECT_EQ(tvkJPEGSetComment(path, "gains a header"), tvkOk);
    EXPECT_EQ(tags("-JFIF:XResolution"), "300\n");

    // Only its Adobe section tells that this one is red, green and blue.
    std::string rgb = noise(16, 16, "-rgb");
    // The component numbers begin 10 bytes into the frame section, 3 bytes apart, and 5 bytes into
    // the scan section, 2 bytes apart. Both must get the same numbers 1 to 3, or the scan would
    // name components that the frame does not have.
    const size_t frame = rgb.find("\xFF\xC0"), scan = rgb.find("\xFF\xDA");
    for (int i = 0; i < 3; ++i)
        rgb[frame + 10 + 3 * i] = rgb[scan + 5 + 2 * i] = char(i + 1);
    write(rgb);
    EXPECT_EQ(tvkJPEGSetComment(path, "gains none"), tvkOk);
    // Removing everything takes the comment but has to spare the Adobe section; without it the
    // numbers 1 to 3 would be taken for luminance and colour differences.
    EXPECT_TRUE(tvkMetadataRemove(path, tvkRemoveEverything));
    EXPECT_TRUE(read() == rgb);
}

TEST_F(Editing, SetsDatesAndOrientation)
{
    // Orientation before, turn, orientation after. Mirrored orientations stay mirrored: 2 turned
    // by 180 is 4. An unset 0 counts as upright, an unknown 9 stays, -1 changes nothing, and a
    // small number such as 2 is no angle but the new orientation itself.
    const int turns[][3] = {{6, 90, 3}, {6, -90, 1}, {2, 180, 4}, {5, 90, 2}, {4, -90, 7},
                            {0, 90, 6}, {9, 90, 9},  {6, -1, 6},  {6, 2, 2}};
    for (const auto& [before, turn, after] : turns) {
        write(with(exifSection(before), plain));
        EXPECT_EQ(tvkJPEGSetDate(path, nullptr, nullptr, nullptr, turn), tvkOk);
        EXPECT_TRUE(read() == with(exifSection(after), plain)) << before << " by " << turn;
    }
    const char* const date = "2020:01:02 03:04:05";
    const std::string names = "-DateTimeOriginal -CreateDate -ModifyDate -Orientation";
    EXPECT_EQ(tvkJPEGSetDate(path, nullptr, date, nullptr, tvkKeepOrientation), tvkOk);
    // The final 2 is left over from the last row of the table, as this call keeps the orientation.
    EXPECT_EQ(tags(names), "2003:12:14 12:01:44\n"s + date + "\n2004:05:06 07:08:09\n2\n");

    write(plain);
    EXPECT_EQ(tvkJPEGSetDate(path, date, nullptr, nullptr, 90), tvkOk);
    // A file without Exif gets a block with just the given date and the orientation, so the other
    // two dates have no line. That is also why the next call is declined: there is no modification
    // date to overwrite.
    EXPECT_EQ(tags(names), date + "\n6\n"s);
    EXPECT_EQ(tvkJPEGSetDate(path, nullptr, nullptr, date, tvkKeepOrientation), tvkDeclined);
    // A complete block whose directory has no entries: the offset 8, a count of 0 and no next
    // directory.
    write(with(section(0xE1, "Exif\0\0II*\0\x08\0\0\0\0\0\0\0\0\0"s), plain));
    EXPECT_EQ(tvkJPEGSetDate(path, nullptr, nullptr, nullptr, 90), tvkNoOrientation);
}

TEST_F(Editing, ChangesTheThumbnail)
{
    // 65000 bytes would fit into a section alone but not with the rest of the Exif block. The
    // refusal must leave the first thumbnail, which is turned next.
    const std::string thumbnail = noise(32, 16), tooLarge(65000, 'x');
    write(with(exifSection(), plain));
    EXPECT_EQ(tvkJPEGSetThumbnail(path, thumbnail.data(), int(thumbnail.size())), tvkOk);
    EXPECT_EQ(tvkJPEGSetThumbnail(path, tooLarge.data(), int(tooLarge.size())), tvkDeclined);
    EXPECT_EQ(tvkJPEGRotateThumbnail(path, 270), tvkOk);
    // Both sides are decoded first, so the pixels have to agree but the coding of the thumbnail
    // may differ.
    EXPECT_TRUE(run("exiftool -b -ThumbnailImage - | djpeg", read()) ==
                run("jpegtran -rotate 270 | djpeg", thumbnail));
    EXPECT_EQ(read().substr(read().size() - plain.size() + 20), plain.substr(20));
}

TEST_F(Editing, ReplacesOnlyTheBlocksThatAreGiven)
{
    // These sections share their markers with ICC, IPTC and XMP and differ only in the name at
    // their start, so an edit that went by the marker alone would lose them.
    const std::string others = section(0xE2, "FPXR\0 preview"s) + section(0xED, "Adobe_CM") +
                               section(0xE1, "http://ns.adobe.com/xmp/extension/\0 more"s);
    const std::string profile = section(0xE2, iccName + "one") + section(0xE2, iccName + "two");
    const std::string iptc = section(0xED, iptcBlock), xmp = xmpName + xmpPacket, icc = iccName + "new";
    const auto file = [&](const std::string& sections) {
        return with(exifSection() + others + sections, plain);
    };
    write(file(profile + iptc + section(0xE1, xmpName + "old")));

    EXPECT_EQ(tvkJPEGSetIPTC(path, nullptr, 0, xmp.data(), int(xmp.size()), nullptr, 0), tvkOk);
    EXPECT_EQ(read(), file(profile + iptc + section(0xE1, xmp)));
    // An empty text with length 0 removes a block, a null pointer leaves it alone. The one new
    // profile section takes the place of both old ones.
    EXPECT_EQ(tvkJPEGSetIPTC(path, "", 0, nullptr, 0, icc.data(), int(icc.size())), tvkOk);
    EXPECT_EQ(read(), file(section(0xE2, icc) + section(0xE1, xmp)));

    // A clipping path fills more than one section.
    const std::string large =
        iptcName + "8BIM\x07\xD0\0\0\0\2\0\0"s + std::string(1 << 17, 'p') + iptcBlock.substr(14);
    EXPECT_EQ(tvkJPEGSetIPTC(path, large.data(), int(large.size()), nullptr, 0, nullptr, 0), tvkOk);
    EXPECT_EQ(tags("-Keywords -Rating"), "sea\n4\n");
    Picture owner;
    ASSERT_EQ(tvkJPEGGetIPTC(path, &owner.Metadata), tvkOk);
    // Reading joins the sections into one block again, with the name once at its start. The XMP
    // entry behind it holds the packet without its name.
    EXPECT_TRUE(std::string(owner.Metadata->Data, owner.Metadata->Data + owner.Metadata->Size) == large);
    EXPECT_STREQ(reinterpret_cast<char*>(owner.Metadata->Next->Data), xmpPacket.c_str());
}

TEST_F(Editing, RemovesTheKindsThatAreNamed)
{
    // Each section with the flags that must all be set for it to go. A section of the marker
    // shared by Exif and XMP with an unknown name goes only when both are named; the 0 of the JFIF
    // section means that no single kind covers it.
    const std::pair<int, std::string> kinds[] = {
        {0, plain.substr(2, 18)},
        {tvkRemoveExif, exifSection()},
        {tvkRemoveXmp, section(0xE1, xmpName + xmpPacket)},
        {tvkRemoveExif | tvkRemoveXmp, section(0xE1, "unknown")},
        {tvkRemoveIcc, section(0xE2, iccName)},
        {tvkRemoveIptc, section(0xED, iptcBlock)},
        {tvkRemoveComments, section(0xFE, "note")},
        {tvkRemoveOthers, section(0xE6, "maker") + section(0xEE, "Adobe\0\x64\0\0\0\0\1"s)},
    };
    const std::string picture = noise(24, 16, "-progressive");
    const auto without = [&](int flags) {
        std::string sections;
        // The condition before the question mark is the whole of the || expression: everything
        // goes with tvkRemoveEverything, otherwise what has flags of its own that are all set.
        for (const auto& [needed, bytes] : kinds)
            sections += flags == tvkRemoveEverything || (needed && (flags & needed) == needed) ? "" : bytes;
        return with(sections, picture);
    };
    for (const int flags : {1, 2, 4, 0x10, 0x20, 0x40, 0x41, 0x7F, 0xDF}) {
        write(without(0));
        EXPECT_TRUE(tvkMetadataRemove(path, flags));
        EXPECT_TRUE(read() == without(flags)) << flags;
    }
    // These flags take parts out of the Exif block and leave the block: the first loses the
    // position, the second the 640-byte thumbnail, the last both. ISO answers each time.
    for (const auto& [flags, left] : {std::pair(0x100, "640\n400\n"), {8, "S\n400\n"}, {0x908, "400\n"}}) {
        write(with(exifSection(6, std::string(640, 't')), picture));
        EXPECT_TRUE(tvkMetadataRemove(path, flags));
        EXPECT_EQ(tags("-GPSLatitudeRef -ThumbnailLength -ISO"), left);
        EXPECT_TRUE(pixels(read()) == pixels(picture));
    }
}

TEST(MetadataList, LosesTheKindsThatAreNamed)
{
    Picture owner;
    const std::string exif = Camera(false).block();
    tvkMetadataSet(tvkMetadataGet(&owner.Metadata, tvkMetaExif, true), exif.data(), int(exif.size()));
    // The list is then Exif, XMP, extended XMP, IPTC, ICC. Removing XMP takes both XMP entries,
    // and the Exif entry stays without its thumbnail, so IPTC comes second and last.
    for (const int type : {tvkMetaXmp, tvkMetaExtendedXmp, tvkMetaIptc, tvkMetaIcc})
        tvkMetadataSet(tvkMetadataGet(&owner.Metadata, type, true), xmpPacket.data(), int(xmpPacket.size()));
    EXPECT_TRUE(tvkRemoveMetadataEx(&owner.Metadata, tvkRemoveXmp | tvkRemoveIcc | tvkRemoveThumbnail));
    int width, height;
    EXPECT_FALSE(EXIFGetThumbSize(owner.Metadata, &width, &height));
    EXPECT_EQ(owner.Metadata->Next->Type, tvkMetaIptc);
    EXPECT_EQ(owner.Metadata->Next->Next, nullptr);
    // An empty list has nothing to remove and counts as success.
    EXPECT_TRUE(tvkRemoveMetadataEx(nullptr, tvkRemoveExif));
}

TEST_F(Editing, KeepsFurtherPicturesWithinReach)
{
    const std::string second = noise(16, 16), thumbnail = noise(48, 32);
    // The edits run one after the other on the same file, so each starts from an index that the
    // one before had to correct.
    const std::function<bool()> edits[] = {
        [&] { return !tvkJPEGSetComment(path, "behind the index"); },
        [&] {
            return !tvkJPEGSetThumbnail(path, thumbnail.data(), int(thumbnail.size()));
        },  // in front of it
        [&] { return tvkJpegLosslessTransform(path, tvkLosslessTurn90, 0); },
        [&] { return tvkMetadataRemove(path, tvkRemoveGps | tvkRemoveIcc); },
    };
    write(twoPictures(noise(32, 16), second));
    std::string found;
    for (const auto& edit : edits) {
        EXPECT_TRUE(edit());
        // exiftool finds the second picture through the index. A stale offset or length would give
        // other bytes than those that end the file.
        found = run("exiftool -b -MPImage2 -", read());
        EXPECT_EQ(read().rfind(found), read().size() - found.size());
        EXPECT_TRUE(pixels(found) == pixels(second));
        EXPECT_EQ(tags("-MPImage1:MPImageLength"), std::to_string(read().size() - found.size()) + '\n');
    }
    // The last edit reaches into the second picture too: its latitude reference is gone and its
    // ISO value is still there.
    EXPECT_EQ(run("exiftool -n -s3 -GPSLatitudeRef -ISO -", found), "400\n");
}

TEST_F(Editing, ChangesAPngCommentAndNothingElse)
{
    const auto comment = [&](int size = 99) {
        char text[99] = "old";
        EXPECT_EQ(tvkPNGGetComment(path, text, size), tvkOk);
        return std::string(text);
    };
    const std::string late = pngChunk("tEXt", "Title\0sea"s), title = pngChunk("tEXt", "Author\0me"s);
    const std::string hello = pngChunk("tEXt", "Comment\0hello"s);
    // Wherever the old comment stood and whichever chunk type it had, the new one goes ahead of
    // the other chunks and the old one disappears. Bytes behind the file's end stay, and an empty
    // text removes the comment.
    const struct {
        std::string before, text, after;
    } cases[] = {
        {pngFile("", late), "hello", pngFile(hello, late)},
        {pngFile(title + pngChunk("tEXt", "Comment\0old"s), ""), "hello", pngFile(hello + title, "")},
        {pngFile("", pngChunk("iTXt", "Comment\0\0\0\0\0old"s)) + "tail", "hello",
         pngFile(hello, "") + "tail"},
        {pngFile(title + hello, late), "", pngFile(title, late)},
    };
    for (const auto& row : cases) {
        write(row.before);
        EXPECT_EQ(comment(), "");
        EXPECT_EQ(tvkPNGSetComment(path, row.text.c_str()), tvkOk);
        EXPECT_EQ(read(), row.after);
        EXPECT_EQ(comment(), row.text);
        // A buffer of 3 bytes gets two letters and the closing zero.
        EXPECT_EQ(comment(3), row.text.substr(0, 2));
    }
    // A JPEG file is of another kind, while a PNG file cut within its signature or behind its
    // header chunk is a read error. Signature and header chunk take 8 + 25 = 33 bytes, so 45 ends
    // 12 bytes later.
    for (const auto& [content, answer] : {std::pair(plain, tvkNotRecognised),
                                          {"\x89PNG", tvkReadError},
                                          {pngFile("", "").substr(0, 45), tvkReadError}}) {
        write(content);
        EXPECT_EQ(tvkPNGSetComment(path, "hello"), answer);
        EXPECT_EQ(read(), content);
    }
}

TEST_F(Editing, PutsBlocksIntoAPng)
{
    write(pngFile("", pngChunk("iTXt", "XML:com.adobe.xmp\0\0\0\0\0old"s)));
    // The old packet stands in the second run of chunks. The new one replaces it in the first run,
    // as the comparison of the whole file shows further down.
    EXPECT_EQ(
        tvkPNGSetIPTC(path, iptcBlock.data(), int(iptcBlock.size()), xmpPacket.data(), int(xmpPacket.size())),
        tvkOk);
    EXPECT_EQ(tags("-Keywords -Rating -Warning"), "sea\n4\n");
    EXPECT_EQ(tvkPNGSetIPTC(path, "", 0, nullptr, 0), tvkOk);
    EXPECT_EQ(read(), pngFile(pngChunk("iTXt", "XML:com.adobe.xmp\0\0\0\0\0"s + xmpPacket), ""));

    // The chunk has the right name, but what follows is no compressed stream, so reading reports
    // damage instead of an absent block.
    write(pngFile(pngChunk("zTXt", "XML:com.adobe.xmp\0\0damaged"s), ""));
    Picture owner;
    EXPECT_EQ(tvkPNGGetIPTC(path, &owner.Metadata), tvkCorrupt);
}

}  // namespace
