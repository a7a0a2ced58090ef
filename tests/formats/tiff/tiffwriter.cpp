/*
 * Saves pictures as TIFF and loads them again, and sends fax rows through an encoder and a
 * decoder, to see that pixels and metadata survive. The table at the top pairs picture types and
 * sizes with functions that change the save parameters. The TIFF tests below it start from
 * usualParams, fill a Picture, write it to a MemoryFile and mostly look at it through Loaded.
 * Where the exact layout matters, they search the written bytes for entries put together by hand.
 * The fax test works without a file and compares bits directly.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "libtvk/api/formats.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/formats/fax/codes.h"
#include "libtvk/formats/fax/encoder.h"
#include "tests/formats/cases.h"
#include "tests/formats/tifffile.h"

namespace {

// The settings are captured by value, since the returned function is called after this one has
// ended. It sets OnlyOneStrip in either case, so false overrides whatever the parameters held.
std::function<void(TVK_SAVE_PARAMS&)> coded(int compression, bool oneStrip = false)
{
    return [=](TVK_SAVE_PARAMS& params) {
        params.Compression = int16_t(compression);
        params.OnlyOneStrip = oneStrip;
    };
}

// The number 5 occurs twice: the rows below use it as jpeg for grey and RGB pictures and as group3
// for those of tvkTypeBit.
const int packBits = 1, lzwStrips = 2, lzwPredictor = 3, deflate = 4, jpeg = 5;
const int group3 = 5, group32D = 6, group4 = 7;
const int large = 301;  // wide enough for several strips

// The number after the height differs from 0 just in the two jpeg rows, as that coding loses
// detail. {} leaves the function empty where a later column has to be given.
const CaseRows rows(
    {
        {"tiff", tvkTypeBit, 3, 2},
        {"tiff", tvkTypeBit, large, 70, 0, coded(packBits)},
        {"tiff", tvkTypeBit, large, 70, 0, coded(deflate)},
        {"tiff", tvkTypeBit, 4000, 70, 0, coded(group3)},
        {"tiff", tvkTypeBit, 4000, 70, 0, coded(group32D)},
        {"tiff", tvkTypeBit, 4000, 70, 0, coded(group4)},
        {"tiff", tvkTypeGrey, large, 33, 0, coded(lzwPredictor)},
        {"tiff", tvkTypeGrey, 47, 33, 4, coded(jpeg)},
        {"tiff", tvkTypePalette, 47, 33, 0, {}, 3},
        {"tiff", tvkTypePalette, 47, 33, 0, coded(lzwPredictor), 16},
        {"tiff", tvkTypePalette, large, 33, 0, coded(packBits)},
        {"tiff", tvkTypeRgb, 1, 1},
        {"tiff", tvkTypeBgr, large, 33, 0, {}, 256, tvkTypeRgb},
        {"tiff", tvkTypeRgb, large, 90, 0, coded(lzwStrips, true)},
        {"tiff", tvkTypeRgb, large, 33, 0, coded(lzwPredictor)},
        {"tiff", tvkTypeRgb, large, 33, 0, coded(deflate)},
        {"tiff", tvkTypeRgb, 1200, 90, 0, coded(deflate, true)},
        {"tiff", tvkTypeRgb, 47, 33, 70, coded(jpeg)},
        {"tiff", tvkTypeRgba, large, 33, 0, coded(lzwPredictor)},
        {"tiff", tvkTypeCmyk, 47, 33, 0, coded(deflate), 256, tvkTypeRgb},
    },
    {});

// The struct is declared without values, so the defaults must go in before Format or another field
// is changed.
TVK_SAVE_PARAMS usualParams()
{
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("tiff"));
    return params;
}

// Saves the levels 0, 1 and count - 1 and expects black, one step and white: 16 levels give 0, 255
// / 15 = 17 and 255.
TEST(TiffWriter, SpreadsGreyLevels)
{
    const TVK_SAVE_PARAMS params = usualParams();
    for (const int count : {3, 16, 32}) {
        Picture picture(tvkTypeGrey, {{0, 1, count - 1}});
        picture.used(count);
        const MemoryFile file;
        ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
        const Loaded loaded(file.read());
        ASSERT_EQ(loaded.result, tvkOk);
        EXPECT_EQ(colourAt(loaded.picture, 0, 0)[0], 0);
        // With 3 levels the middle one may be 127 - 43 = 84 to 127 + 43 = 170, which takes in both
        // inner steps, 85 and 170, of a scale with four greys.
        EXPECT_NEAR(colourAt(loaded.picture, 1, 0)[0], 255 / (count - 1), count == 3 ? 43 : 1);
        EXPECT_EQ(colourAt(loaded.picture, 2, 0)[0], 255);
    }
}

// Each picture is added twice, first with a progress function that stops it. The stopped attempt
// must leave no page behind, so the file counts 3 images and not 6.
TEST(TiffWriter, LinksPagesButNoStoppedOne)
{
    const MemoryFile file;
    TVK_SAVE_PARAMS params = usualParams();
    tvkPageFile* pages;
    ASSERT_EQ(tvkFileCreate(&pages, file.path().c_str(), 3, &params), tvkOk);
    Picture painted[3];
    const int types[] = {tvkTypePalette, tvkTypeRgb, tvkTypeBit};
    for (int i = 0; i < 3; ++i) {
        params.Progress = [](int, int, void*) { return 1; };
        // Types and widths (21, 22, 23) differ, so pages in a wrong order would show up in the
        // comparison.
        paint(&painted[i], types[i], 21 + i, 9);
        EXPECT_EQ(tvkFileAddPicture(pages, &painted[i], &params), tvkStopped);
        // Null instead of params, because params still holds the function that stops.
        EXPECT_EQ(tvkFileAddPicture(pages, &painted[i], nullptr), tvkOk);
    }
    ASSERT_EQ(tvkFileClose(pages), tvkOk);
    for (int i = 0; i < 3; ++i) {
        const Loaded loaded(file.read(), i);
        ASSERT_EQ(loaded.result, tvkOk);
        EXPECT_EQ(loaded.info.NumberOfImages, 3);
        EXPECT_EQ(difference(painted[i], loaded.picture, 0), "");
    }
}

// Wherever the disk becomes full.
TEST(TiffWriter, TellsOfAFullDisk)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, large, 33);
    // By default this signal ends the process when a file outgrows the limit. Once ignored, the
    // write fails with an error instead, which the writer can report.
    signal(SIGXFSZ, SIG_IGN);
    rlimit usual;
    ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &usual), 0);
    for (const int compression : {0, packBits, lzwStrips, deflate, jpeg}) {
        TVK_SAVE_PARAMS params = usualParams();
        coded(compression)(params);
        const MemoryFile file;
        // Without a limit first: this proves that the coding works and gives the full size from
        // which the limits are derived.
        ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
        const size_t size = file.read().size();
        // The limits fall inside the eight bytes of the TIFF header, shortly after it, in the
        // middle and one byte before the end, so the failure meets different stages of writing.
        for (const size_t room : {size_t(4), size_t(100), size / 2, size - 1}) {
            // Only the soft limit is lowered. A process without privileges couldn't raise the hard
            // one again for the next round.
            const rlimit full = {room, usual.rlim_max};
            setrlimit(RLIMIT_FSIZE, &full);
            const short result = tvkSave(file.path().c_str(), &picture, &params);
            // The limit holds for the whole process, so it is lifted before the check, whose
            // message may itself go to a file.
            setrlimit(RLIMIT_FSIZE, &usual);
            EXPECT_EQ(result, tvkWriteError) << compression << ", room for " << room << " of " << size;
        }
    }
}

// ---- Metadata ----

void addBlock(Picture* picture, int type, const Bytes& data)
{
    _tvk_metadatentry* const entry = tvkMetadataGet(&picture->Metadata, type, true);
    // ASSERT_TRUE leaves only this function, which has to return void for it; the calling test
    // goes on.
    ASSERT_TRUE(tvkMetadataSet(entry, data.data(), int(data.size())));
}

// An image resource block: 14 bytes of signature with its zero, 8BIM, the number of the IPTC
// resource, a name, the size and the data. The length 20 is given because the literal contains a
// zero. The data has 26 bytes, so another iptcSize makes a block that lies about its length.
Bytes imageResources(const Bytes& name, uint32_t iptcSize)
{
    return Bytes("Photoshop 3.0\0008BIM\4\4", 20) + name + be32(iptcSize) + "\x1C\2\5 a title of 16 or more:";
}

TEST(TiffWriter, KeepsMetadata)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 5);
    picture.Comment = strdup("Said of it");
    addBlock(&picture, tvkMetaExif, Camera(true).block());
    addBlock(&picture, tvkMetaXmp, "<?xpacket begin='' ?>");
    addBlock(&picture, tvkMetaIcc, "profile");
    addBlock(&picture, tvkMetaIptc, imageResources(Bytes(2, '\0'), 26));
    TVK_SAVE_PARAMS params = usualParams();
    params.Flags = tvkSaveKeepIcc;
    const MemoryFile file;
    ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    const Loaded loaded(file.read());
    ASSERT_EQ(loaded.result, tvkOk);
    EXPECT_STREQ(loaded.picture.Comment, "Said of it");
    EXPECT_EQ(loaded.picture.Xdpi, 300);
    // EXIF isn't in this list, as it is checked by its values below and not byte for byte.
    for (const int type : {tvkMetaXmp, tvkMetaIcc, tvkMetaIptc})
        EXPECT_EQ(loaded.block(type), Loaded::block(picture.Metadata, type));

    // Borrowed from loaded, which frees the list at the end of the test.
    const _tvk_metadatentry* const exif = loaded.info.Metadata;
    unsigned iso = 0;
    double latitude = 0, longitude = 0;
    tm taken;
    int orientation;
    EXPECT_TRUE(EXIFGetISO(exif, &iso));
    EXPECT_EQ(iso, 400u);
    EXPECT_TRUE(EXIFGetGPS(exif, &latitude, &longitude));
    EXPECT_NEAR(latitude, -33.86, 0.01);
    // One struct takes all three dates, since just the return value is checked.
    EXPECT_EQ(EXIFGetDate(exif, &taken, &taken, &taken), 7);
    EXPECT_FALSE(EXIFGetOrientation(exif, &orientation));

    // The ICC profile depends on a bit in Flags, the other three blocks on fields of their own, so
    // both are cleared before the same file is written again.
    params.KeepExif = params.KeepIptc = params.KeepXmp = 0;
    params.Flags = 0;
    ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    const Loaded bare(file.read());
    for (const int type : {tvkMetaXmp, tvkMetaIcc, tvkMetaIptc})
        EXPECT_EQ(bare.block(type), "none");
    EXPECT_FALSE(EXIFGetISO(bare.info.Metadata, &iso));
}

TEST(TiffWriter, KeepsRatingAndTitleInBothDirections)
{
    // UTF-16 with the low byte first: the letter and a closing zero, two bytes each. The explicit
    // length keeps the zeros.
    const Bytes title("A\0\0\0", 4);
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 5);
    addBlock(
        &picture, tvkMetaExif,
        Bytes("Exif\0\0", 6) + TiffFile().with({{TiffRating, Short, {4}}, {TiffWindowsTitle, title, Byte}}));
    const TVK_SAVE_PARAMS params = usualParams();
    const MemoryFile file;
    ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    const Loaded loaded(file.read());
    for (const auto& [tag, text] : {std::pair(TiffRating, "4"), {TiffWindowsTitle, "A"}}) {
        char* const found = EXIFSearch(loaded.info.Metadata, tvkExifIfd0, tag);
        // A missing tag gives a failed comparison and no crash, as both this check and free accept
        // null.
        EXPECT_STREQ(found, text);
        free(found);
    }
}

// Some programs keep them in the first directory instead of that for EXIF data.
TEST(TiffWriter, KeepsCameraSettingsOfTheFirstDirectory)
{
    const int sensitivity = 0x8827;
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 5);
    addBlock(&picture, tvkMetaExif, Bytes("Exif\0\0", 6) + TiffFile().with({{sensitivity, Short, {250}}}));
    const TVK_SAVE_PARAMS params = usualParams();
    const MemoryFile file;
    ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    // The whole directory entry: tag, type, count and value. A Short stands at the start of the
    // four value bytes, so 250 in little-endian order looks the same as a 32-bit number: FA 00 00
    // 00.
    EXPECT_NE(file.read().find(le16(sensitivity) + le16(Short) + le32(1) + le32(250)), Bytes::npos);
}

// The offsets inside it count from the start of the EXIF block.
TEST(TiffWriter, LeavesTheMakerNoteInItsPlace)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 5);
    const Bytes exif = Camera(false).block();
    addBlock(&picture, tvkMetaExif, exif);
    const TVK_SAVE_PARAMS params = usualParams();
    const MemoryFile file;
    tvkPageFile* pages;
    ASSERT_EQ(tvkFileCreate(&pages, file.path().c_str(), 2, &params), tvkOk);
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(tvkFileAddPicture(pages, &picture, nullptr), tvkOk);
    ASSERT_EQ(tvkFileClose(pages), tvkOk);

    const Bytes written = file.read();
    // makerNotePlace counts from the start of the block, with the six bytes of "Exif\0\0" before
    // the TIFF header. Offsets in a file count from the header, hence the 6 less.
    const uint32_t size = 58, place = makerNotePlace - 6;
    EXPECT_EQ(written.substr(place, size), exif.substr(makerNotePlace, size));
    const Bytes entry = le16(37500) + le16(Undefined) + le32(size) + le32(place);
    // True only if the entry occurs at least twice. With one occurrence both searches give the
    // same place, and with none both give npos.
    EXPECT_LT(written.find(entry), written.rfind(entry));  // of each page
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(difference(picture, Loaded(written, i).picture, 0), "");
}

// Tags of another file would spoil the page, and lengths may be wrong.
TEST(TiffWriter, DoubtsMetadata)
{
    TiffFile other;
    const Field empty = {34000, "", Undefined};
    // Mixes a field without data, an unknown type and a subdirectory with nothing of use with tags
    // that describe another picture's size, samples and tiles. The description, comment and maker
    // are to be kept. The subdirectory is appended while the list is being built, so its offset is
    // known before with() adds the main directory.
    const Bytes exif = other.with({empty,
                                   {34001, Type(14), {1, 2}},
                                   {TiffExifDirectory, Long, {other.addDirectory({empty})}},
                                   {TiffImageWidth, Long, {99}},
                                   {TiffImageDescription, "Said before"},
                                   {TiffWindowsComment, Bytes("O\0k\0\0\0", 6), Byte},
                                   {TiffMake, "Abc"},
                                   {TiffSampleFormat, Short, {3, 3, 3}},
                                   {TiffTileWidth, Long, {16}},
                                   {TiffTileOffsets, Long, {1, 2}}});
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 5);
    picture.Comment = strdup("Said of it");
    addBlock(&picture, tvkMetaExif, Bytes("Exif\0\0", 6) + exif);
    // A third zero shifts the size by one byte, and the size of 1 << 20 goes far beyond the 26
    // bytes that follow.
    addBlock(&picture, tvkMetaIptc, imageResources(Bytes(3, '\0'), 1 << 20));
    const TVK_SAVE_PARAMS params = usualParams();
    const MemoryFile file;
    ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    EXPECT_EQ(file.read().find(le16(TiffExifDirectory) + le16(Long)), Bytes::npos);
    const Loaded loaded(file.read());
    ASSERT_EQ(loaded.result, tvkOk);
    EXPECT_EQ(difference(picture, loaded.picture, 0), "");
    EXPECT_STREQ(loaded.picture.Comment, "Said before");
    // The picture's comment is appended to the Windows one on a new line: 4 + 10 characters and
    // the closing zero, at two bytes each, make 30.
    EXPECT_NE(file.read().find(Bytes("O\0k\0\r\0\n\0S\0a\0i\0d\0 \0o\0f\0 \0i\0t\0\0\0", 30)), Bytes::npos);
    // The block comes back repaired, with a name of two bytes and the true size.
    EXPECT_EQ(loaded.block(tvkMetaIptc), imageResources(Bytes(2, '\0'), 26));
    char* make = nullptr;
    EXPECT_TRUE(EXIFGetMaker(loaded.info.Metadata, &make));
    EXPECT_STREQ(make, "Abc");
    free(make);
}

// ---- Fax rows ----

// Every run length in both colours, and changes near those of the row above.
TEST(FaxEncoder, CodesEveryRun)
{
    // Rows take 663 bytes, the last 4 bits of which are unused. The last row starts its set pixels
    // at 1759 * 3 = 5277, so even there 23 remain.
    const int width = 5300, rowBytes = (width + 7) / 8, count = 1760;
    Bytes picture(size_t(rowBytes) * count, '\0');
    uint32_t noise = 1;
    for (int y = 0; y < count; ++y) {
        unsigned char* const row = reinterpret_cast<unsigned char*>(&picture[size_t(y) * rowBytes]);
        const int left = y * 3;
        for (int x = left; x < width; ++x)
            tvkSetBitAtBuffer(row, x);
        // One pixel in every 40 is written, 0 to 15 places further on. In rows 0 and 1 of each
        // four it is cleared, which leaves the long run on the left whole; in rows 2 and 3 it is
        // set and breaks that run up. The fixed first value of noise makes each test run the same.
        for (int x = 0; x < left; x += 40) {
            noise = noise * 1664525 + 1013904223;
            tvkCleanAndSetBitAtBuffer(row, x + int(noise >> 28), y % 4 > 1);
        }
    }
    const struct {
        FaxCompression compression;
        int options;
    } codings[] = {{FaxGroup3, 0}, {FaxGroup3, 1}, {FaxGroup4, 0}};
    for (const auto& coding : codings) {
        SCOPED_TRACE(testing::Message() << coding.compression << coding.options);
        // A new encoder for each coding, as one object gathers the bytes of all rows passed to it.
        Fax3Encoder encoder(coding.compression, coding.options, width);
        const unsigned char* const rows = reinterpret_cast<const unsigned char*>(picture.data());
        for (int y = 0; y < count; ++y)
            encoder.Fax3Encode(rows + ptrdiff_t(y) * rowBytes);
        // Has to follow the last row and precede the use of bytes().
        encoder.Fax3PostEncode();

        FAX3_STATE state = {};
        state.Compression = coding.compression;
        state.Options = coding.options;
        state.Width = width;
        state.RowBytes = rowBytes;
        ASSERT_EQ(Fax3Initialize(&state), tvkOk);
        Fax3PreDecode(&state);
        Bytes decoded(picture.size(), '\0');
        unsigned char* const room = reinterpret_cast<unsigned char*>(&decoded[0]);
        EXPECT_EQ(tvkDecodeFax(encoder.bytes().data(), encoder.bytes().size(), room, count, &state), count);
        Fax3Free(&state);
        // The decoder gives the opposite bit for each pixel, so equal bits are the wrong ones.
        // They are counted, because a check for each of 9,328,000 pixels could flood the output.
        int wrong = 0;
        for (int y = 0; y < count; ++y)
            for (int x = 0; x < width; ++x)
                wrong += tvkGetBitAtBuffer(rows + ptrdiff_t(y) * rowBytes, x) ==
                         tvkGetBitAtBuffer(room + ptrdiff_t(y) * rowBytes, x);
        EXPECT_EQ(wrong, 0);
    }
}

}  // namespace
