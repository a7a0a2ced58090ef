// Turns, flips and crops, against jpegtran.
#include "tests/edit/folder.h"

namespace {

// combine also asks for the reset, because TurnsWhatIsShown expects an orientation of 1 after a
// turn that was joined with the stored one.
const int trim = tvkLosslessTrim, reset = tvkLosslessResetOrientation, combine = reset | tvkLosslessCombine;

// Each source is written to path, changed in place and compared byte for byte with what jpegtran
// -optimize makes of the same source under the options of the row.
TEST_F(Editing, MovesBlocksAsJpegtranDoes)
{
    // Rows without a rectangle leave it at zeros, and jpegtran gets no -crop for them. It writes a
    // rectangle as width, height, x, y, while the call takes x and y first: 30x20+25+19 becomes
    // 25, 19, 30, 20.
    const struct {
        int code, flags;
        const char* options;
        int x = 0, y = 0, width = 0, height = 0;
    } cases[] = {
        {1, 0, "-rotate 90"},
        {1, trim, "-rotate 90 -trim"},
        {2, trim, "-rotate 180 -trim"},
        {3, 0, "-rotate 270"},
        {4, trim, "-flip vertical -trim"},
        {5, 0, "-flip horizontal"},
        {7, 0, ""},
        {0, 0, "-crop 30x20+25+19", 25, 19, 30, 20},
        {0, trim, "-trim -crop 30x20+3+0", 3, 0, 30, 20},
        {2, trim, "-rotate 180 -trim -crop 45x30+30+23", 30, 23, 45, 30},
        {1, trim, "-rotate 90 -trim -crop 20x30+9+25", 9, 25, 20, 30},
    };
    // Neither side is a multiple of 8: 75 = 9 * 8 + 3 and 53 = 6 * 8 + 5. The blocks at the right
    // and lower edges are therefore only partly filled, which is where trimming and not trimming
    // differ.
    const std::vector<std::string> sources = {
        noise(75, 53),
        noise(75, 53, "-sample 2x1 -restart 1"),
        noise(75, 53, "-sample 1x1 -progressive"),
        noise(75, 53, "-sample 1x4"),
        noise(75, 53, "-sample 3x1 -arithmetic"),
        noise(75, 53, "-grayscale -sample 2x2"),
        noise(75, 53, "-rgb"),
        makeJpeg({75, 53, 40, 4}),
    };
    for (const std::string& source : sources) {
        for (const auto& row : cases) {
            // The loop variable is a reference into the vector, so the difference of the addresses
            // is the index of the source.
            SCOPED_TRACE(std::to_string(&source - sources.data()) + ' ' + row.options);
            write(source);
            EXPECT_TRUE(tvkJpegLosslessTransform2(path, path, row.x, row.y, row.width, row.height, row.code,
                                                  row.flags));
            EXPECT_TRUE(read() == run(std::string("jpegtran -optimize ") + row.options, source));
        }
    }
}

// A turn may keep previews, but after a crop they would still show what was cut off. The word face
// marks each of them, so one search of the file finds any that is left.
TEST_F(Editing, CropsPreviewsAway)
{
    const std::string face = makeJpeg({16, 16, 128, 3, {{0xFE, "face"}}});
    const std::string packet =
        xmpName + "<xmp:Thumbnails>/9j/face</xmp:Thumbnails><dc:title>Words</dc:title>";
    // The marked picture stands in the Exif block as its thumbnail, again behind that block, as
    // text in the XMP packet and behind the end of the main picture.
    const std::string source =
        with(section(0xE1, Camera(false, face).block() + face) + section(0xE1, packet), noise(75, 53)) + face;
    write(source);
    EXPECT_TRUE(tvkJpegLosslessTransform(path, tvkLosslessTurn180, trim));
    EXPECT_NE(read().find("face"), std::string::npos);
    EXPECT_TRUE(tvkJpegLosslessCrop(path, 16, 16, 32, 16, false));
    EXPECT_EQ(read().find("face"), std::string::npos);
    EXPECT_NE(read().find("Words"), std::string::npos);
    // Only the ISO value answers; a remaining thumbnail would add a second line.
    EXPECT_EQ(tags("-ISO -ThumbnailLength"), "400\n");
}

TEST_F(Editing, TurnsWhatIsShown)
{
    // Entry orientation - 1 is the jpegtran operation that makes a picture stored with that
    // orientation upright.
    const char* const upright[] = {"",           "-flip horizontal", "-rotate 180", "-flip vertical",
                                   "-transpose", "-rotate 90",       "-transverse", "-rotate 270"};
    // Both sides are multiples of 16, so every turn and flip moves whole blocks and no edge has to
    // be trimmed.
    const std::string stored = noise(32, 16);
    for (int orientation = 1; orientation <= 8; ++orientation) {
        for (const int code : {6, 1, 2, 3}) {
            SCOPED_TRACE(std::to_string(orientation) + ", code " + std::to_string(code));
            // Code 6 only makes the picture upright; codes 1 to 3 turn it by 90 * code degrees
            // after that. Orientation 6 with code 1 is thus -rotate 90 twice.
            const std::string turn = code == 6 ? "" : "-rotate " + std::to_string(90 * code);
            const std::string expected =
                run(std::string("jpegtran ") + upright[orientation - 1] + " | jpegtran -optimize " + turn,
                    stored);
            write(with(exifSection(orientation, stored), stored));
            ASSERT_TRUE(tvkJpegLosslessTransform(path, code, code == 6 ? 0 : combine));
            const std::string result = read();
            // Start marker 2, marker and length 4, Exif name 6, TIFF header 8, entry count 2, two
            // entries of 12, then tag, type and count of the third entry 8: byte 54 is the low
            // byte of the orientation.
            EXPECT_EQ(result[2 + 4 + 6 + 8 + 2 + 2 * 12 + 8], 1);
            EXPECT_LT(result.find(expected), 2 + exifSection(1, stored).size()) << "the thumbnail";
            // The first 20 bytes, start marker and JFIF section, are left out, since the Exif
            // section stands among them. The rest has to reach exactly to the end of the file.
            EXPECT_EQ(result.rfind(expected.substr(20)), result.size() - expected.size() + 20);
        }
    }
}

TEST_F(Editing, KeepsExifInStepWithATurn)
{
    // Turned, this thumbnail needs more room than it has.
    const std::string small = noise(64, 48, "-arithmetic");
    std::string exif = exifSection(6, small);
    // The place is the tag of the first entry in the thumbnail's directory: 4 bytes of marker and
    // length, then 2 of entry count. Only the tag changes, so the entry's value 6 is what is asked
    // for below.
    exif.replace(4 + reducedPlace + 2, 2, "\x13\2");  // a field that a new thumbnail would not have
    write(with(exif + section(0xFE, "note"), noise(75, 53)) + "a film");
    ASSERT_TRUE(tvkJpegLosslessTransform(path, tvkLosslessTurn90, trim));
    // Without the reset flag the orientation stays 6. The sizes change places and 53 is trimmed to
    // 48, the next lower multiple of 16.
    EXPECT_EQ(tags("-Orientation -ExifImageWidth -ExifImageHeight -CanonFirmwareVersion -Comment"),
              "6\n48\n75\nFirmware 1.00\nnote\n");
    EXPECT_EQ(tags("-IFD1:YCbCrPositioning"), "6\n");
    EXPECT_TRUE(run("exiftool -b -ThumbnailImage -", read()) == run("jpegtran -optimize -rotate 90", small));
    // End marker 2 and text 6 make 8 bytes. The literal is in two parts because the a would
    // otherwise be read as a further hexadecimal digit of \xD9.
    EXPECT_EQ(read().substr(read().size() - 8),
              "\xFF\xD9"
              "a film");
}

TEST_F(Editing, LeavesNoOrientationThatWouldTurnAgain)
{
    // XMP may hold the orientation as an attribute or as an element. Both forms have to follow the
    // Exif value, from 6 to 3 by a quarter turn and then to 1.
    for (const char* const copy :
         {" tiff:Orientation = '6'/>", "><tiff:Orientation>6</tiff:Orientation></rdf:Description>"}) {
        std::string packet = xmpPacket;
        packet.replace(packet.find("/></rdf:RDF>"), 2,
                       std::string(" xmlns:tiff='http://ns.adobe.com/tiff/1.0/'") + copy);
        write(with(exifSection(6) + section(0xE1, xmpName + packet), noise(32, 16)));
        EXPECT_EQ(tvkJPEGSetDate(path, nullptr, nullptr, nullptr, 90), tvkOk);
        EXPECT_EQ(tags("-XMP:Orientation"), "3\n");
        EXPECT_TRUE(tvkJpegLosslessTransform(path, tvkLosslessUpright, 0));
        EXPECT_EQ(tags("-XMP:Orientation -Rating"), "1\n4\n");
    }
    std::string oddType = exifSection(6);
    // The type of the third entry becomes 8, a signed 16-bit number. The offset lacks the 2 bytes
    // of the start marker because the section is not yet in a file.
    oddType[4 + 6 + 8 + 2 + 2 * 12 + 2] = 8;
    write(with(oddType, noise(32, 16)));
    EXPECT_FALSE(tvkJpegLosslessTransform(path, tvkLosslessUpright, 0));
}

TEST_F(Editing, RefusesToRecodeWhatWouldLoseSomething)
{
    const std::string whole = noise(75, 53), head = whole.substr(0, whole.size() / 2);
    // The picture is cut in half, cut and closed with an end marker, or continued from 600 bytes
    // before the cut, so that a stretch of coded data stands twice.
    for (const std::string& damaged : {head, head + "\xFF\xD9", head + whole.substr(head.size() - 600)}) {
        SCOPED_TRACE(damaged.size());
        write(damaged);
        EXPECT_FALSE(tvkJpegLosslessTransform(path, tvkLosslessTurn180, 0));
        EXPECT_FALSE(tvkMetadataRemove(path, tvkRemoveOptimize));
        EXPECT_TRUE(read() == damaged);
    }
    write(whole);
    // 76 is one column more than the picture has.
    EXPECT_FALSE(tvkJpegLosslessCrop(path, 0, 0, 76, 53, false));
    EXPECT_FALSE(tvkJpegLosslessCrop(path, -8, 0, 16, 16, false));
    EXPECT_FALSE(tvkJpegLosslessCropEx(path, (folder + "/no/copy").c_str(), 0, 0, 16, 16, false));
    // With a target of its own the call leaves the source alone; the copy is compared again at the
    // end.
    EXPECT_TRUE(tvkJpegLosslessTransformEx(path, (folder + "/copy").c_str(), tvkLosslessTurn90, 0));
    EXPECT_TRUE(read() == whole);

    write(std::string(whole).insert(whole.size() - 2, 12, '\0'));  // padding is no damage
    EXPECT_TRUE(tvkJpegLosslessTransform(path, tvkLosslessTurn90, 0));
    EXPECT_TRUE(read() == read("copy"));
}

}  // namespace
