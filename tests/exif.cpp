/*
 * Builds Exif blocks with known contents, puts them into metadata lists and checks what the
 * library reads from them, changes in them and removes from them. Small helpers turn each answer
 * into text, with "none" or -1 where a function finds nothing, so that one comparison covers both
 * the result and the success. Edits are judged by the bytes of the block as well as by the values:
 * what was not asked for has to stay in place. Tests with a byte order run once for each. At the
 * end damaged blocks go through reading, rebuilding and editing, where a wrong access matters more
 * than the answer.
 */
#include "libtvk/core/exif/exif.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "libtvk/core/exif/jpegframe.h"
#include "tests/support/exifcamera.h"
#include "tests/support/memoryfile.h"

namespace {

// A metadata list of one block. Nothing is allocated behind its end, as in the markers of a JPEG file.
class List {
public:
    List() = default;
    explicit List(const std::string& block)
    {
        _tvk_metadatentry* const entry = tvkMetadataGet(&head, tvkMetaExif, true);
        entry->Size = int(block.size());
        entry->Data = static_cast<unsigned char*>(malloc(block.size()));
        memcpy(entry->Data, block.data(), block.size());
    }
    // Takes over a list that the library made and frees it at the end; a null pointer is an empty
    // list.
    explicit List(_tvk_metadatentry* list) : head(list) {}
    // A copy would share the entries, and both destructors would free them.
    List(const List&) = delete;
    List& operator=(const List&) = delete;
    ~List() { tvkFreeMetadata(&head); }

    // Uses the current size, which edits may have changed. The list must not be empty.
    std::string block() const { return std::string(reinterpret_cast<char*>(head->Data), head->Size); }

    // Open to the tests because rebuilding a thumbnail takes its address and may add an entry to
    // the list.
    _tvk_metadatentry* head = nullptr;
};

// The text belongs to the caller, so it is copied and freed here. Groups are bits that can be
// combined.
std::string search(const _tvk_metadatentry* list, int groups, int tag)
{
    char* const text = EXIFSearch(list, groups, tag);
    const std::string found = text ? text : "none";
    free(text);
    return found;
}

std::string date(const tm& date)
{
    char text[32];
    strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &date);
    return text;
}

// Original, digitised and modified date, in this order. Bit i of the mask tells whether the date
// at i was found: a mask of 4 gives "none, none" and then the third date.
std::string dates(const _tvk_metadatentry* list)
{
    tm found[3] = {};
    const int mask = EXIFGetDate(list, &found[0], &found[1], &found[2]);
    std::string text;
    for (int i = 0; i < 3; ++i)
        text += (i ? ", " : "") + (mask >> i & 1 ? date(found[i]) : "none");
    return text;
}

std::string resolution(const _tvk_metadatentry* list)
{
    int x, y;
    return EXIFGetDPI(list, &x, &y) ? std::to_string(x) + "x" + std::to_string(y) : "none";
}

// The text keeps its first value when there is no position. South and west are negative.
std::string position(const _tvk_metadatentry* list)
{
    char text[64] = "none";
    double latitude, longitude;
    if (EXIFGetGPS(list, &latitude, &longitude))
        snprintf(text, sizeof text, "%.4f %.4f", latitude, longitude);
    return text;
}

std::string thumbnailSize(const _tvk_metadatentry* list)
{
    int width, height;
    return EXIFGetThumbSize(list, &width, &height) ? std::to_string(width) + "x" + std::to_string(height)
                                                   : "none";
}

// -1 cannot be mistaken for a stored orientation, which is an unsigned number.
int orientation(const _tvk_metadatentry* list)
{
    int value;
    return EXIFGetOrientation(list, &value) ? value : -1;
}

// The parameter is true for big-endian blocks, marked MM, and false for little-endian ones, marked
// II.
class BothByteOrders : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Exif, BothByteOrders, testing::Bool());

TEST_P(BothByteOrders, GivesTheValuesOfACamera)
{
    const List list(Camera(GetParam()).block());
    unsigned iso = 0;
    char* maker = nullptr;
    EXPECT_EQ(orientation(list.head), 6);
    EXPECT_EQ(resolution(list.head), "180x180");
    EXPECT_EQ(dates(list.head), "2003-12-14 12:01:44, 2003-12-14 12:01:45, 2004-05-06 07:08:09");
    // 33 degrees, 51 minutes and 35.4 seconds are 33 + 51 / 60 + 35.4 / 3600 = 33.8598, negative
    // because it is south.
    EXPECT_EQ(position(list.head), "-33.8598 151.2000");
    EXPECT_EQ(thumbnailSize(list.head), "160x120");
    EXPECT_TRUE(EXIFGetISO(list.head, &iso));
    EXPECT_EQ(iso, 400u);
    EXPECT_TRUE(EXIFGetMaker(list.head, &maker));
    EXPECT_STREQ(maker, "Canon");
    free(maker);

    const int firstAndPhoto = tvkExifIfd0 | tvkExifPhoto;
    EXPECT_EQ(search(list.head, firstAndPhoto, 272), "Canon PowerShot S40");
    EXPECT_EQ(search(list.head, firstAndPhoto, 33434), "1/125");
    EXPECT_EQ(search(list.head, firstAndPhoto, 37377), "1/120");
    EXPECT_EQ(search(list.head, firstAndPhoto, 37378), "F4.0");
    EXPECT_EQ(search(list.head, firstAndPhoto, 37386), "4.5");
    // The focal length stands in the photo directory, so a search of the first directory alone
    // must not find it.
    EXPECT_EQ(search(list.head, tvkExifIfd0, 37386), "none");
    EXPECT_EQ(search(list.head, tvkExifGps, 2), "33 51 35.4");
}

// Makes a little-endian block with a single entry. The entry points into value, which is a copy of
// its own and lives until ExifBuild has returned. The caller owns the result.
_tvk_metadatentry* blockOf(int group, int tag, Type type, int count, std::string value)
{
    _tvk_exifentry entry = {uint16_t(tag),
                            uint16_t(type),
                            group,
                            count,
                            {},
                            int(value.size()),
                            reinterpret_cast<unsigned char*>(&value[0])};
    const _tvk_exiftable table = {false, 1, &entry};
    return ExifBuild(&table);
}

TEST(Exif, WritesNumbersForPeople)
{
    // Tag 37377 holds a power of two, with seconds = 2 ^ -value: 2 gives 1/4 and -3 gives 8.00.
    // Extreme values must give some text and no overflow, a zero denominator gives none, and an
    // aperture beyond all numbers is none as well.
    const struct {
        int tag;
        int32_t numerator, denominator;
        const char* text;
    } cases[] = {
        {37377, 0, 1, "1.00"},      {37377, 2, 1, "1/4"},    {37377, -3, 1, "8.00"},
        {37377, INT32_MIN, 1, "0"}, {37377, 100, 1, "0.00"}, {37377, 50, 1, "0.00"},
        {37377, 1, 0, "none"},      {37378, 0, 0, "none"},   {37378, INT32_MAX, 1, "none"},
        {37386, 50, 1, "50"},       {33434, 2, 1, "2"},      {33434, 13, 10, "1.3"},
        {37380, -1, 3, "-0.3"},
    };
    for (const auto& test : cases) {
        // A rational is two 32-bit numbers, numerator first.
        const int32_t pair[] = {test.numerator, test.denominator};
        const std::string value(reinterpret_cast<const char*>(pair), sizeof pair);
        const List list(blockOf(tvkExifPhoto, test.tag, SignedRational, 1, value));
        EXPECT_EQ(search(list.head, tvkExifPhoto, test.tag), test.text) << test.tag << " " << test.numerator;
    }
}

TEST(Exif, GivesTextsInUtf8)
{
    // The byte FC is a Latin-1 letter and becomes C3 BC. A text that is valid UTF-8 already must
    // not be converted a second time.
    for (const std::string stored : {"M\xFCller", "M\xC3\xBCller"}) {
        const List list(blockOf(tvkExifIfd0, 315, Ascii, int(stored.size()), stored));
        EXPECT_EQ(search(list.head, tvkExifIfd0, 315), "M\xC3\xBCller");
    }
}

TEST(Exif, KnowsWhichDatesAreDates)
{
    // Separators may vary and a missing time is midnight. Zeros, blanks and a month of 13 are no
    // dates, although they have the right shape.
    const struct {
        const char *stored, *read;
    } cases[] = {{"2004:05:06 07:08:09", "2004-05-06 07:08:09"},
                 {"2004-05-06T07:08:09", "2004-05-06 07:08:09"},
                 {"2004:05:06", "2004-05-06 00:00:00"},
                 {"0000:00:00 00:00:00", "none"},
                 {"    :  :     :  :  ", "none"},
                 {"2004:13:06 07:08:09", "none"}};
    for (const auto& test : cases) {
        const List list(blockOf(tvkExifIfd0, 306, Ascii, int(strlen(test.stored)), test.stored));
        // Tag 306 is the date of modification, the last of the three.
        EXPECT_EQ(dates(list.head), std::string("none, none, ") + test.read);
    }
}

// Values are overwritten within the block. Setting them back must restore each byte, which would
// fail if an edit had moved or touched anything else.
TEST_P(BothByteOrders, ChangesValuesWhereTheyStand)
{
    const std::string before = Camera(GetParam()).block();
    const List list(before);
    EXPECT_TRUE(EXIFSetOrientation(list.head, 1));
    EXPECT_TRUE(EXIFSetDPI(list.head, 300, 200));
    EXPECT_TRUE(EXIFSetImageSize(list.head, 640, 480));
    // A null pointer leaves that date alone, so the second one is still the camera's.
    EXPECT_TRUE(EXIFSetDate(list.head, "2020:01:02 03:04:05", nullptr, "2021:01:02 03:04:05"));

    EXPECT_EQ(orientation(list.head), 1);
    EXPECT_EQ(resolution(list.head), "300x200");
    EXPECT_EQ(search(list.head, tvkExifPhoto, 40962) + "x" + search(list.head, tvkExifPhoto, 40963),
              "640x480");
    EXPECT_EQ(dates(list.head), "2020-01-02 03:04:05, 2003-12-14 12:01:45, 2021-01-02 03:04:05");

    EXIFSetOrientation(list.head, 6);
    EXIFSetDPI(list.head, 180, 180);
    EXIFSetImageSize(list.head, 2272, 1704);
    EXIFSetDate(list.head, "2003:12:14 12:01:44", nullptr, "2004:05:06 07:08:09");
    EXPECT_EQ(list.block(), before);

    // 16 bits end at 65535. The number must be read back as 70000 and not as the 4464 that would
    // remain after cutting it off, so the field needs a wider type.
    EXPECT_TRUE(EXIFSetImageSize(list.head, 70000, 5)) << "the size stands in 16 bits";
    EXPECT_EQ(search(list.head, tvkExifPhoto, 40962), "70000");
}

// Bytes of a field as Camera(false) writes it.
std::string littleField(int tag, int type, int count = 1)
{
    // Eight bytes, each number low byte first: tag 40962 is 0xA002 and becomes 02 A0. The upper
    // half of the 32-bit count is written as 0, so counts must stay below 65536. The value follows
    // behind these bytes.
    const auto pair = [](int value) { return std::string{char(value), char(value >> 8)}; };
    return pair(tag) + pair(type) + pair(count) + pair(0);
}

// Changes the first occurrence. The text must contain it, since a replacement at npos throws an
// exception.
std::string replaced(std::string text, const std::string& from, const std::string& to)
{
    const size_t place = text.find(from);
    EXPECT_NE(place, text.npos);
    return text.replace(place, from.size(), to);
}

// Some old programs write all numbers as signed.
TEST(Exif, FollowsAndChangesSignedNumbers)
{
    const int signedLong = 9;
    std::string block = Camera(false).block();
    // These fields lead to the photo and position directories and to the thumbnail. If their type
    // were refused, position and thumbnail would be lost altogether.
    for (const int tag : {34665, 34853, 513, 514})
        block = replaced(block, littleField(tag, Long), littleField(tag, signedLong));
    block = replaced(block, littleField(40962, Short), littleField(40962, signedLong));
    block = replaced(block, littleField(40963, Short), littleField(40963, signedLong));
    const List list(block);
    EXPECT_EQ(position(list.head), "-33.8598 151.2000");
    EXPECT_EQ(thumbnailSize(list.head), "160x120");
    EXPECT_TRUE(EXIFSetImageSize(list.head, 640, 480));
    EXPECT_EQ(search(list.head, tvkExifPhoto, 40962) + "x" + search(list.head, tvkExifPhoto, 40963),
              "640x480");
}

TEST(Exif, HasNoResolutionWithoutAUnit)
{
    const std::string unit = littleField(296, Short), block = Camera(false).block();
    // Unit 1 means none, so the numbers are a mere ratio. Unit 2 is the inch, and unit 3 the
    // centimetre: 180 * 2.54 = 457.2 dots for each inch, given as 457.
    for (const auto& [stored, dots] : {std::pair(1, "none"), {2, "180x180"}, {3, "457x457"}}) {
        const List list(replaced(block, unit + '\2', unit + char(stored)));
        EXPECT_EQ(resolution(list.head), dots);
    }
}

// Phones without a position write an empty directory in front of the thumbnail's.
TEST(Exif, TakesNoEmptyDirectoryForFreeRoom)
{
    List bare(Camera(false).block());
    EXIFRemove(bare.head, ExifPartThumbnail);
    // An empty directory is a count of 0 in 2 bytes and the offset 0 of a next one in 4.
    const std::string empty(6, '\0'), gps = littleField(34853, Long);
    std::string block = bare.block();
    // The directory is appended at block.size(), but offsets count from the TIFF header, which
    // stands 6 bytes into the block. Only the low two bytes of the position field's offset are
    // overwritten.
    const size_t place = block.size() - 6;
    block.replace(block.find(gps) + gps.size(), 2, {char(place), char(place >> 8)});
    List list(block + empty);
    const std::string picture = makeJpeg({100, 75});
    // The second round has to replace the thumbnail that the first one added. In both, the six
    // zero bytes look like unused room but are still referred to.
    for (int i = 0; i < 2; ++i) {
        EXIFRebuildThumbnail(&list.head, picture.data(), int(picture.size()));
        EXPECT_EQ(thumbnailSize(list.head), "100x75");
        EXPECT_EQ(list.block().substr(block.size(), 6), empty);
    }
    // A position directory without entries is removed like a filled one, and the field that leads
    // to it goes too.
    EXIFRemove(list.head, ExifPartGps);
    EXPECT_EQ(list.block().find(gps), std::string::npos);
}

TEST(Exif, UsesTheFirstBlockThatHasAnOrientation)
{
    // A table without entries makes no block at all.
    const _tvk_exiftable noEntries = {};
    EXPECT_EQ(ExifBuild(&noEntries), nullptr);

    const List list(blockOf(tvkExifIfd0, 272, Ascii, 5, "Model"));
    EXPECT_EQ(orientation(list.head), -1);
    EXPECT_FALSE(EXIFSetOrientation(list.head, 1));

    // The second entry is a copy, since the temporary list frees its own. The first block has no
    // orientation, so reading and setting both have to go on to this one.
    list.head->Next = tvkDuplicateMetadata(List(Camera(false).block()).head);
    EXPECT_TRUE(EXIFSetOrientation(list.head, 8));
    EXPECT_EQ(orientation(list.head), 8);
}

TEST(Exif, FindsTheFrameOfAJpeg)
{
    const std::string picture = makeJpeg({100, 75}), start = picture.substr(0, 2), rest = picture.substr(2);
    // The small picture in the section has a frame of 9 by 9. A search for the frame marker that
    // did not skip whole sections would find that one first.
    const std::string withThumbnail = makeJpeg({100, 75, 128, 3, {{0xE1, makeJpeg({9, 9})}}});
    const struct {
        std::string data;
        // 0 stands for failure, in which the outputs must keep the zeros they start with. A
        // further FF in front of a marker is allowed filling, while an end marker before the
        // frame, a missing start marker or a cut is not accepted.
        int width;
    } cases[] = {{picture, 100},
                 {withThumbnail, 100},
                 {start + "\xFF\xFF" + rest, 100},
                 {picture.substr(0, 10), 0},
                 {start + "\xFF\xD9" + rest, 0},
                 {rest, 0},
                 {"", 0}};
    for (const auto& test : cases) {
        int width = 0, height = 0;
        EXPECT_EQ(JpegFrameSize(test.data.data(), test.data.size(), &width, &height), test.width > 0);
        EXPECT_EQ(width, test.width);
        EXPECT_EQ(height, test.width ? 75 : 0);
    }
}

TEST_P(BothByteOrders, ReplacesOnlyTheThumbnail)
{
    const std::string before = Camera(GetParam()).block();
    List list(before);
    // The first picture is larger than the second, so the block has to grow and then shrink again.
    for (const int comment : {3000, 11}) {
        const std::string picture = makeJpeg({100, 75, 128, 3, {{0xFE, std::string(comment, 'x')}}});
        EXIFRebuildThumbnail(&list.head, picture.data(), int(picture.size()));
        EXPECT_EQ(thumbnailSize(list.head), "100x75");
        // What lies in front of reducedPlace, the maker note included, keeps both its bytes and
        // its offsets.
        EXPECT_EQ(list.block().substr(0, reducedPlace), before.substr(0, reducedPlace));
        EXPECT_EQ(list.block().substr(list.block().size() - picture.size()), picture);
        // The limit leaves room for a directory and one picture; a thumbnail that was replaced but
        // not taken out would exceed it.
        EXPECT_LT(list.block().size(), reducedPlace + picture.size() + 100);
    }
}

TEST(Exif, NeverGrowsBeyondAJpegMarker)
{
    // With a comment of 64500 bytes the thumbnail and the camera's directories together are more
    // than the 65533 bytes that a JPEG section can hold. The block then stays as it was.
    const std::string picture = makeJpeg({100, 75, 128, 3, {{0xFE, std::string(64500, 'x')}}});
    List small(Camera(false).block());
    EXIFRebuildThumbnail(&small.head, picture.data(), int(picture.size()));
    EXPECT_EQ(small.block(), Camera(false).block());

    // From a file that can hold more: without its thumbnail the rest still fits.
    List large(Camera(false, picture).block());
    EXIFRebuildThumbnail(&large.head, picture.data(), int(picture.size()));
    EXPECT_EQ(large.block(), Camera(false, picture).block());
    EXIFRemoveThumbnail(large.head, 0);
    EXPECT_EQ(thumbnailSize(large.head), "none");
    EXPECT_EQ(position(large.head), "-33.8598 151.2000");
    EXPECT_LE(large.block().size(), reducedPlace);
}

// In containers that hold more than a JPEG marker, telephones put further pictures behind the directories.
TEST(Exif, LosesTheLargestPartsWhereItDoesNotFit)
{
    const std::string block = Camera(false).block(),
                      rest = block + makeJpeg({100, 75}) + std::string(90000, 'x');
    // Down to reducedPlace only pictures and filling have to go, and the answer is true. 40 bytes
    // less cost something of the camera's own data, which the answer false reports, yet the
    // position is kept.
    const struct {
        std::string before;
        size_t size;
        bool isWhole;
    } cases[] = {{block, block.size(), true},
                 {rest, 65533, true},
                 {rest, reducedPlace, true},
                 {rest, reducedPlace - 40, false}};
    for (const auto& row : cases) {
        const List list(row.before);
        EXPECT_EQ(EXIFShorten(list.head, int(row.size)), row.isWhole) << row.size;
        EXPECT_LE(list.block().size(), row.size);
        EXPECT_EQ(position(list.head), "-33.8598 151.2000") << row.size;
    }
}

TEST(Exif, MakesABlockForAThumbnail)
{
    List list;
    // The list has an entry but no Exif, so the call must add a block and leave the XMP entry
    // where it is. The new block says upright.
    tvkMetadataGet(&list.head, tvkMetaXmp, true);
    const std::string picture = makeJpeg({100, 75});
    EXIFRebuildThumbnail(&list.head, picture.data(), int(picture.size()));
    EXPECT_EQ(thumbnailSize(list.head), "100x75");
    EXPECT_EQ(orientation(list.head), 1);
    EXPECT_NE(tvkMetadataGetConst(list.head, tvkMetaXmp), nullptr);
}

TEST_P(BothByteOrders, TakesPartsOutWithoutATrace)
{
    const std::string before = Camera(GetParam()).block();
    // The degrees are three rationals of 8 bytes, 24 in all, at offset 256 from the TIFF header,
    // which itself stands 6 bytes into the block.
    const std::string gpsDegrees = before.substr(6 + 256, 24), makerNote = before.substr(makerNotePlace, 58);
    // Bits of the mode: 1 thumbnail, 2 position, 4 the index text R98, 8 maker note. gone is a
    // piece of the removed part, whose bytes have to disappear and not just the reference to them.
    const struct {
        int mode;
        const char *position, *thumbnail;
        std::string gone;
    } cases[] = {{1, "-33.8598 151.2000", "none", "JFIF"},
                 {2, "none", "160x120", gpsDegrees},
                 {4, "-33.8598 151.2000", "160x120", "R98"},
                 {8, "-33.8598 151.2000", "160x120", "IMG:S40"},
                 {15, "none", "none", "Firmware"}};
    for (const auto& test : cases) {
        const List list(before);
        EXIFRemove(list.head, test.mode);
        const std::string after = list.block();
        EXPECT_EQ(position(list.head), test.position) << test.mode;
        EXPECT_EQ(thumbnailSize(list.head), test.thumbnail) << test.mode;
        // A field with an unknown tag is no reason to drop it, whatever else is removed.
        EXPECT_EQ(search(list.head, tvkExifPhoto, 50000), "known to nobody") << test.mode;
        EXPECT_NE(before.find(test.gone), std::string::npos) << test.mode;
        EXPECT_EQ(after.find(test.gone), std::string::npos) << test.mode;
        if (test.mode < 8) {
            // A maker note can hold offsets that count from the TIFF header, so it has to stay at
            // the same place with the same bytes as long as it is kept.
            EXPECT_EQ(after.find(makerNote), makerNotePlace) << test.mode;
        }
        // The position stands before the maker note, which keeps its place.
        EXPECT_EQ(after.size() < before.size(), test.mode != 2) << test.mode;

        // A second call has to find nothing more and must not shorten or rearrange the block.
        EXIFRemove(list.head, test.mode);
        EXPECT_EQ(list.block(), after) << "there was nothing left to remove";
    }

    const List list(before);
    // With 1 as its last argument the call removes the maker note as well; the earlier test passes
    // 0. The position stays in both.
    EXIFRemoveThumbnail(list.head, 1);
    EXPECT_EQ(list.block().find("IMG:S40"), std::string::npos);
    EXPECT_EQ(position(list.head), "-33.8598 151.2000");
}

TEST(Exif, KeepsNoBytesForStripsOfTheMainPicture)
{
    std::string block = Camera(false).block();
    // The first entry follows the name, the TIFF header and the entry count: byte 16 of the block.
    const size_t firstEntry = 6 + 8 + 2;
    // The two entries claim a strip of the main picture from offset 8 with 0x01000000 bytes, far
    // more than the block has. If that range were respected as used, the thumbnail inside it could
    // not be removed.
    const std::string offset("\x11\x01\x04\0\x01\0\0\0\x08\0\0\0", 12),
        byteCount("\x17\x01\x04\0\x01\0\0\0\0\0\0\x01", 12);
    block.replace(firstEntry, 24, offset + byteCount);
    const List list(block);
    EXIFRemove(list.head, 1);
    EXPECT_EQ(list.block().find("JFIF"), std::string::npos);
}

TEST_P(BothByteOrders, KeepsValuesInATableOfEitherOrder)
{
    const std::string before = Camera(GetParam()).block();
    const List list(before);
    // The wanted order is chosen independently of the block's own, so with both parameters each
    // conversion occurs, as well as the two cases without one.
    for (const int byteOrder : {0, 1}) {
        _tvk_exiftable* const table = EXIFExtract(list.head, byteOrder);
        ASSERT_NE(table, nullptr);
        EXPECT_EQ(table->BigEndian, byteOrder == 0);
        const List built(ExifBuild(table));
        ASSERT_NE(built.head, nullptr);
        EXPECT_EQ(built.block().substr(6, 2), byteOrder ? "II" : "MM");
        EXPECT_EQ(position(built.head), "-33.8598 151.2000");
        for (const int tag : {272, 274, 282, 306, 33434, 34855, 36867, 37377, 40962, 50000})
            EXPECT_EQ(search(built.head, 3, tag), search(list.head, 3, tag)) << tag;
        // The index text R98 has a directory of its own, so it shows that this directory got
        // through the table as well.
        EXPECT_NE(built.block().find("R98"), std::string::npos);

        // At another place of a file only the offsets differ.
        int length, movedLength;
        // Builds the position directory alone, as if it stood at byte 0 and then at byte 256 of
        // some file. Both results belong to the caller.
        unsigned char* const gps = ExifBuildIFD(table, tvkExifGps, 0, &length);
        unsigned char* const moved = ExifBuildIFD(table, tvkExifGps, 256, &movedLength);
        // Count 2, five entries of 12, next offset 4 and two values of 24 behind them, latitude
        // and longitude: 114 bytes.
        ASSERT_EQ(length, 2 + 5 * 12 + 4 + 2 * 24);
        ASSERT_EQ(length, movedLength);
        // The latitude is the third entry and its offset begins at 2 + 24 + 8 = 34. Moving by 256
        // adds 1 to the second lowest byte, which is byte 1 of 4 in little-endian order and byte 2
        // in big-endian order.
        const int latitudeOffset = 2 + 2 * 12 + 8, hundreds = latitudeOffset + (byteOrder ? 1 : 2);
        EXPECT_EQ(gps[hundreds] + 1, moved[hundreds]);
        EXPECT_EQ(memcmp(gps + length - 48, moved + length - 48, 48), 0);
        free(gps);
        free(moved);
        EXIFFree(table);
    }
}

TEST(Exif, MakesNoLargeTableOfASmallBlock)
{
    // The block has 14 + 2 + 200 * 12 = 2416 bytes, so each value lies within it, but copies of
    // them all would take 200 * 2000 = 400000 bytes. No table is made then.
    const int count = 200;
    std::string block = std::string("Exif\0\0II*\0\x08\0\0\0", 14) + char(count) + '\0';
    for (int i = 0; i < count; ++i)  // 2000 bytes from the start on, every time
        block += std::string("\0\xC0\x07\0\xD0\x07\0\0\0\0\0\0", 12);
    EXPECT_EQ(EXIFExtract(List(block).head, 1), nullptr);
}

// What another program reads in a JPEG file with the block; its warnings come last.
std::string readByExiftool(const std::string& block)
{
    // The file has to exist until exiftool is done, so it is a local variable that outlives the
    // pipe.
    const MemoryFile file(makeJpeg({8, 8, 128, 3, {{0xE1, block}}}));
    // With -T the answers come in one line, separated by tabs, with a hyphen for each field that
    // is absent. A hyphen at the end thus means no warning.
    const std::string command =
        "exiftool -a -T -n -Model -CanonImageType -CanonFirmwareVersion -InteropIndex "
        "-GPS:GPSLatitude -ThumbnailLength -Warning " +
        file.path();
    std::string answer;
    // If no process can be started, the answer is empty and the comparison fails.
    if (FILE* const pipe = popen(command.c_str(), "r")) {
        char text[512];
        while (fgets(text, sizeof text, pipe))
            answer += text;
        pclose(pipe);
    }
    return answer;
}

TEST_P(BothByteOrders, IsReadByOtherPrograms)
{
    // Without exiftool there is nothing to compare with, so the test is skipped and not failed.
    if (system("exiftool -ver > /dev/null 2>&1"))
        GTEST_SKIP() << "exiftool is not installed";
    const std::string camera = "Canon PowerShot S40\tIMG:S40 JPEG\tFirmware 1.00\t";
    List list(Camera(GetParam()).block());
    const std::string picture = makeJpeg({100, 75}), length = std::to_string(picture.size());
    EXIFRebuildThumbnail(&list.head, picture.data(), int(picture.size()));
    EXPECT_EQ(readByExiftool(list.block()), camera + "R98\t33.8598333333333\t" + length + "\t-\n");
    // The removals add up on the same list: first position and index text, then thumbnail and
    // maker note, until only the model is left.
    EXIFRemove(list.head, 2 | 4);
    EXPECT_EQ(readByExiftool(list.block()), camera + "-\t-\t" + length + "\t-\n");
    EXIFRemove(list.head, 1 | 8);
    EXPECT_EQ(readByExiftool(list.block()), "Canon PowerShot S40\t-\t-\t-\t-\t-\t-\n");
}

// Everything that can be asked and done with a block.
void useAll(const std::string& block, const std::string& thumbnail)
{
    const List list(block);
    unsigned iso;
    char* maker = nullptr;
    orientation(list.head);
    resolution(list.head);
    dates(list.head);
    position(list.head);
    EXIFGetISO(list.head, &iso);
    if (EXIFGetMaker(list.head, &maker))
        free(maker);
    // 31 sets the lowest five bits, to search all groups at once.
    for (const int tag : {272, 37377, 37378, 50000})
        search(list.head, 31, tag);
    if (_tvk_exiftable* const table = EXIFExtract(list.head, 1)) {
        // A damaged block may give a table from which nothing can be built; the list is then
        // empty. The table is freed separately from what was built.
        const List built(ExifBuild(table));
        EXIFFree(table);
    }

    // Each change starts from a fresh copy of the damaged block, so that one edit does not repair
    // or hide what the next should meet.
    const auto change = [&](auto function) {
        List changed(block);
        function(changed.head);
        thumbnailSize(changed.head);
        // The 200 bytes are room for new directories. A block that grows by more has taken a
        // damaged length or offset at its word.
        EXPECT_LE(changed.block().size(), block.size() + thumbnail.size() + 200);
    };
    change([](_tvk_metadatentry* head) {
        EXIFSetOrientation(head, 1);
        EXIFSetDPI(head, 72, 72);
        EXIFSetImageSize(head, 100000, 1);
        EXIFSetDate(head, "2020:01:02 03:04:05", "2020:01:02 03:04:05", "2020:01:02 03:04:05");
    });
    for (const int mode : {2, 15})
        change([mode](_tvk_metadatentry* head) { EXIFRemove(head, mode); });
    // The head is taken by reference, because the rebuild may put a new entry into the list, which
    // the list must then free.
    change([&](_tvk_metadatentry*& head) {
        EXIFRebuildThumbnail(&head, thumbnail.data(), int(thumbnail.size()));
    });
}

TEST_P(BothByteOrders, SurvivesDamage)
{
    const std::string thumbnail = makeJpeg({8, 8, 128, 1}), block = Camera(GetParam(), thumbnail).block();
    // Each shorter length is tried, from the empty block up to one byte less than the whole.
    for (size_t size = 0; size < block.size(); ++size)
        useAll(block.substr(0, size), thumbnail);
    for (size_t at = 0; at < block.size(); ++at)
        for (const int changed : {0x01, 0xFF}) {
            std::string damaged = block;
            damaged[at] = char(damaged[at] ^ changed);
            useAll(damaged, thumbnail);
        }
}

}  // namespace
