/*
 * Builds JPEG files, loads them and compares pixels, facts, metadata and answers with what is
 * expected. The tests share Load, which keeps the parameters, picture and facts of one load
 * together and frees the facts. For metadata, save writes a small picture with chosen blocks and
 * markersOf takes the file apart again, so that what was written and what is read back are checked
 * separately. One test drives the row functions directly, in the order begin, rows, end.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/core/asciitext.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats/jpeg/jpeg.h"
#include "libtvk/formats/jpeg/thumbnail.h"
#include "tests/formats/cases.h"
#include "tests/support/jpegfile.h"
#include "tests/support/memoryfile.h"

namespace {

// An EXIF block whose second directory names a thumbnail.
std::string exif(const std::string& thumbnail, bool bigEndian = false, int lengthType = 4, int tooLong = 0)
{
    const auto number = [=](size_t value, int bytes) {
        std::string text(size_t(bytes), '\0');
        EXIFSetValue(reinterpret_cast<unsigned char*>(&text[0]), uint32_t(value), bigEndian, bytes);
        return text;
    };
    const auto entry = [=](int tag, int type, size_t value) {
        // The field takes four bytes whatever the type. A 16-bit value fills the first two, which
        // matters in big-endian order, where padding in front would make it read as 0.
        const std::string field = type == 3 ? number(value, 2) + number(0, 2) : number(value, 4);
        return number(size_t(tag), 2) + number(size_t(type), 2) + number(1, 4) + field;
    };
    // Positions count from the byte order mark. The first directory lies at 8 and takes 2 + 12 + 4
    // bytes, the second lies at 26 and takes 2 + 3 x 12 + 4, so the thumbnail begins at 68. A
    // tooLong other than 0 falsifies the length entry alone.
    return std::string("Exif\0\0", 6) + (bigEndian ? "MM" : "II") + number(42, 2) + number(8, 4) +
           number(1, 2) + entry(274, 3, 1) + number(26, 4) +  // the main picture's directory
           number(3, 2) + entry(274, 3, 6) + entry(513, 4, 68) +
           entry(514, lengthType, thumbnail.size() + size_t(tooLong)) + number(0, 4) + thumbnail;
}

const std::string small = makeJpeg({160, 120, 50});

// Quality 100 and colours at full resolution keep the loss small enough for pixels to be compared.
void sharpest(TVK_SAVE_PARAMS& params)
{
    params.Quality = 100;
    params.SubSampling = 2;
}

const CaseRows rows(
    {
        {"jpeg", tvkTypeRgb, 47, 33, 4, sharpest},
        {"jpeg", tvkTypeBgr, 3, 2, 4, sharpest, 256, tvkTypeRgb},
        {"jpeg", tvkTypeGrey, 1, 1, 4, sharpest},
        {"jpeg", tvkTypeGrey, 47, 33, 4, sharpest, 16},
        {"jpeg", tvkTypeBit, 47, 33, 4, sharpest, 2, tvkTypeGrey},
        {"jpeg", tvkTypeCmyk, 47, 33, 6, sharpest, 256, tvkTypeRgb},
        {"jpeg", tvkTypeRgb, 47, 33, 4,
         [](TVK_SAVE_PARAMS& params) {
             sharpest(params);
             params.Interlaced = params.OptimizeHuffman = 1;
             params.DctMethod = 2;
         }},
    },
    {
        {"jpeg",
         "with a thumbnail",
         makeJpeg({1, 1, 128, 1, {{MarkerExif, exif(makeJpeg({8, 8, 50}))}}}),
         tvkTypeGrey,
         1,
         1,
         {{128, 128, 128, 255}}},
    });

struct Load {
    Picture picture;
    TVK_FILEINFO facts;
    TVK_LOAD_PARAMS params;

    explicit Load(uint32_t flags = 0)
    {
        tvkDefaultLoadParams(&params);
        params.Format = int16_t(tvkFormatGetIndex("jpeg"));
        params.Flags = flags;
        // Zeroed because the destructor frees it even if run was not called, and because tests
        // read the flags of loads that failed.
        facts = {};
    }
    ~Load() { tvkFileInformationFree(&facts); }

    short run(const std::string& content)
    {
        // The temporary file lives until the end of this statement, hence for the whole load.
        return tvkLoad(MemoryFile(content).path().c_str(), &picture, &params, &facts);
    }
};

TEST(Jpeg, TellsFacts)
{
    struct Row {
        JpegFile file;
        const char* description;
        int dpi, subsampling;
        uint32_t pictureFlags;
        int quality, components;
    };
    // Sampling factors 2, 2 answer 0; 2, 1 answer 1; 1, 1 answer 2; and 1, 2 answer 3. The last
    // two numbers of a file are the unit and the density: 118 dots a centimetre x 2.54 make 300 an
    // inch, while a density of 1 without a unit becomes 72.
    const Row table[] = {
        {{8, 8, 128, 3, {}, 2, 2, false, 75, 2, 118}, "JPEG TrueColor (v1.1)", 300, 0, 0, 75, 3},
        {{8, 8, 128, 3, {}, 2, 1, true, 92, 1, 96},
         "JPEG TrueColor (v1.1)",
         96,
         1,
         tvkPictureProgressive,
         92,
         3},
        {{8, 8, 128, 3, {}, 1, 2, false, 100, 0, 1}, "JPEG TrueColor (v1.1)", 72, 3, 0, 100, 3},
        {{8, 8, 128, 1, {}, 1, 1, false, 50, 0, 200}, "JPEG Grayscale (v1.1)", 200, 2, 0, 50, 1},
        {{8, 8, 128, 4, {}, 1, 1, false, 50, 0, 200}, "JPEG CMYK (v1.1)", 72, 2, 0, 50, 4},
    };
    for (const Row& row : table) {
        SCOPED_TRACE(std::string(row.description) + ", quality " + std::to_string(row.quality));
        Load load(tvkLoadJpegQuality);
        ASSERT_EQ(load.run(makeJpeg(row.file)), tvkOk);
        EXPECT_STREQ(load.facts.Description, row.description);
        EXPECT_EQ(load.facts.Xdpi, row.dpi);
        EXPECT_EQ(load.facts.Ydpi, row.dpi);
        EXPECT_EQ(load.facts.ChromaSubsampling, row.subsampling);
        EXPECT_EQ(load.facts.PictureFlags, row.pictureFlags);
        EXPECT_EQ(load.facts.JpegQuality, row.quality);
        EXPECT_EQ(load.facts.ComponentsPerPixel, row.components);
        EXPECT_EQ(load.facts.BitsPerComponent, 8);
    }
}

TEST(Jpeg, DecodesNearTheWantedSize)
{
    struct Row {
        int width, height, wantedWidth, wantedHeight, foundWidth, foundHeight;
    };
    // The found size is a number of eighths of the picture, or a sixteenth, rounded up: 3/8 of 400
    // x 300 is 150 x 112.5, so 150 x 113, and 1/16 gives 25 x 19. It may fall a little short, as
    // with 75 rows where 80 are wanted. A wish beyond the picture, or -1, gives the full size.
    const Row table[] = {
        {400, 300, 200, 200, 400, 300}, {400, 300, 100, 80, 100, 75},   {400, 300, 80, 100, 150, 113},
        {300, 400, 75, 75, 75, 100},    {300, 300, 100, 100, 113, 113}, {400, 300, 800, 800, 400, 300},
        {400, 300, -1, -1, 400, 300},   {400, 300, 20, 10, 25, 19},
    };
    for (const Row& row : table) {
        SCOPED_TRACE(std::to_string(row.wantedWidth) + " x " + std::to_string(row.wantedHeight));
        Load load(tvkLoadReduced);
        load.params.WantedWidth = row.wantedWidth;
        load.params.WantedHeight = row.wantedHeight;
        ASSERT_EQ(load.run(makeJpeg({row.width, row.height})), tvkOk);
        EXPECT_EQ(load.picture.Width, row.foundWidth);
        EXPECT_EQ(load.picture.Height, row.foundHeight);
        // The facts keep the full size, however far the picture was reduced.
        EXPECT_EQ(load.facts.Width, row.width);
        EXPECT_EQ(load.facts.Height, row.height);
    }
}

TEST(Jpeg, FindsTheThumbnail)
{
    const std::string plain = exif(small), bigEndian = exif(small, true);
    struct Row {
        const char* what;
        std::string block;
        int found;
    };
    // The length has to be a 32-bit entry and must end within the block. In the row that wraps
    // round it is -10, stored as 4294967286; added to 68 in 32 bits this makes 58, which would
    // seem to lie inside. The last two rows end one byte before the 8-byte header is complete and
    // right behind it, where the directory should begin.
    const Row table[] = {
        {"little-endian", plain, 1},
        {"big-endian", bigEndian, 1},
        {"length of 16 bits", exif(small, false, 3), 0},
        {"end behind the block", exif(small, false, 4, 1), 0},
        {"end that wraps round", exif(small, false, 4, -int(small.size()) - 10), 0},
        {"too short for a header", plain.substr(0, 13), 0},
        {"directory at the end", plain.substr(0, 14), 0},
    };
    for (const Row& row : table) {
        SCOPED_TRACE(row.what);
        // Exactly as much memory as the block has, so that a step too far is noticed.
        const std::vector<unsigned char> block(row.block.begin(), row.block.end());
        EXIF_THUMB_INFO facts;
        ASSERT_EQ(EXIFThumbGet(block.data(), int(block.size()), &facts), row.found);
        // The offset counts from the start of the block: 6 bytes of name plus 68. The orientation
        // is the thumbnail's 6, not the main picture's 1, and a failed search has to leave zeros.
        EXPECT_EQ(facts.Offset, row.found ? 74 : 0);
        EXPECT_EQ(facts.Length, row.found ? small.size() : 0);
        EXPECT_EQ(facts.Orientation, row.found ? 6 : 0);
    }
}

TEST(Jpeg, DeliversTheThumbnailWhenItWillDo)
{
    // A block whose directory has no entries, so the search must go on to the next one.
    const JpegMarker without = {MarkerExif, std::string("Exif\0\0II*\0\10\0\0\0\0\0", 16)};
    const JpegMarker damaged = {MarkerExif, exif("no picture")}, good = {MarkerExif, exif(small)};
    struct Row {
        const char* what;
        std::vector<JpegMarker> markers;
        int use, wanted;
        uint32_t flags;
        int width;
    };
    // The main picture has 400 columns of shade 200, the thumbnail 160 of shade 50, so both width
    // and colour tell which one was delivered. With tvkLoadCoveringPreview the 160 columns do for
    // a wish of 160 but not of 200. The thumbnail itself is not reduced: a wish of 20 still brings
    // 160.
    const Row table[] = {
        {"second block", {without, good}, 1, 100, 0, 160},
        {"after a damaged one", {damaged, good}, 1, 100, 0, 160},
        {"damaged", {damaged}, 1, 300, 0, 400},
        {"not wanted", {good}, 0, 300, 0, 400},
        {"too small", {good}, 1, 200, tvkLoadCoveringPreview, 400},
        {"wide enough", {good}, 1, 160, tvkLoadCoveringPreview, 160},
        {"size given back", {good}, 2, 20, 0, 160},
    };
    for (const Row& row : table) {
        SCOPED_TRACE(row.what);
        Load load(tvkLoadReduced | row.flags);
        load.params.UseEmbeddedThumbnail = uint8_t(row.use);
        load.params.WantedWidth = load.params.WantedHeight = row.wanted;
        ASSERT_EQ(load.run(makeJpeg({400, 300, 200, 3, row.markers})), tvkOk);
        EXPECT_EQ(load.picture.Width, row.width);
        EXPECT_EQ(colourAt(load.picture, 5, 5)[0], row.width == 160 ? 50 : 200);
        EXPECT_EQ(load.facts.PictureFlags, row.width == 160 ? uint32_t(tvkPicturePreview) : 0);
        EXPECT_EQ(load.facts.Width, 400);
    }
}

TEST(Jpeg, AnswersForBadFiles)
{
    tvkMemoryLimit = 64 << 20;
    const std::string good = makeJpeg({64, 64}), progressive = makeJpeg({64, 64, 128, 3, {}, 1, 1, true});
    const auto huge = [](std::string file) {
        // A file has one of these two markers. For the other, find answers npos, the largest
        // size_t, and min drops it.
        const size_t frame = std::min(file.find("\xFF\xC0"), file.find("\xFF\xC2"));
        // Both sides become 0xFFDC = 65500, so three channels would take about 12.9 GB, far above
        // the limit of 64 MB.
        file.replace(frame + 5, 4, "\xFF\xDC\xFF\xDC");  // height and width
        return file + std::string(2 << 20, '\0');        // long enough to hold it
    };
    std::string unknown = good, lossless = good;
    unknown.insert(2, "\xFF\xF0");
    lossless[good.find("\xFF\xC0") + 1] = '\xC3';
    const size_t lastScan = progressive.rfind("\xFF\xDA");
    std::string endless = progressive.substr(0, lastScan);
    // Repeats the last scan 200 times, leaving off the 2 bytes of the closing marker so that the
    // file does not end early.
    for (int i = 0; i < 200; ++i)
        endless += progressive.substr(lastScan, progressive.size() - 2 - lastScan);
    std::string manyMarkers = good.substr(0, 2);
    for (int i = 0; i < 300000; ++i)
        manyMarkers.append("\xFF\xE6\0\2", 4);
    struct Row {
        const char* what;
        std::string file;
        short result;
        uint32_t pictureFlags;
    };
    // What lies behind the picture decides the flag: equal pictures or a film mean that the file
    // holds more, while a different picture, a gain map or unknown data count as finer, and a note
    // with padding as nothing. Four stray zeros before the last marker pass, but forty count as
    // damage. Files cut in or between scans still answer tvkOk and are flagged as incomplete.
    const Row table[] = {
        {"whole", good, tvkOk, 0},
        {"without its last marker", good.substr(0, good.size() - 2), tvkOk, 0},
        {"another picture in place of its last marker", good.substr(0, good.size() - 2) + small, tvkOk,
         tvkPictureFiner},
        {"the first frame of a film", good + good + good, tvkOk, tvkPictureHoldsMore},
        {"a gain map of its own size behind it",
         good + makeJpeg({64, 64, 128, 1, {{MarkerExif, "http://ns.adobe.com/xap/1.0/"}}}), tvkOk,
         tvkPictureFiner},
        {"a film behind it", good + std::string("\0\0\0\30ftypmp42", 12), tvkOk, tvkPictureHoldsMore},
        {"unknown data behind it", good + std::string(5000, 'x'), tvkOk, tvkPictureFiner},
        {"a note and padding behind it", good + "Image_UTC_Data" + std::string(9000, '\0'), tvkOk, 0},
        {"cut in the picture", good.substr(0, good.size() - 20), tvkOk, tvkPictureIncomplete},
        {"cut between scans", progressive.substr(0, progressive.rfind("\xFF\xDA")), tvkOk,
         tvkPictureIncomplete | tvkPictureProgressive},
        {"padded", good.substr(0, good.size() - 2) + std::string(4, '\0') + "\xFF\xD9", tvkOk, 0},
        {"more data than the picture has",
         good.substr(0, good.size() - 2) + std::string(40, '\0') + "\xFF\xD9", tvkOk, tvkPictureIncomplete},
        {"empty", "", tvkCorrupt, 0},
        {"text", "This is no picture.", tvkNotRecognised, 0},
        {"unknown marker", unknown, tvkCorrupt, 0},
        {"lossless coding", lossless, tvkCorrupt, 0},
        {"two channels", makeJpeg({8, 8, 128, 2}), tvkNotRecognised, 0},
        {"scans without end", endless, tvkCorrupt, 0},
        {"markers without end", manyMarkers, tvkCorrupt, 0},
        {"huge", huge(good), tvkNoMemory, 0},
        {"huge and progressive", huge(progressive), tvkNoMemory, 0},
    };
    for (const Row& row : table) {
        SCOPED_TRACE(row.what);
        Load load;
        EXPECT_EQ(load.run(row.file), row.result);
        EXPECT_EQ(load.facts.PictureFlags, row.pictureFlags);
    }
}

// The markers between the file's header and its frame, with their contents.
std::vector<JpegMarker> markersOf(const std::string& file)
{
    std::vector<JpegMarker> markers;
    // Starts behind the two bytes that open the file. The stored size counts its own two bytes but
    // not the marker's, so the content has size - 2 bytes and the step is size + 2. Comments have
    // a code above APP0 and are kept; the first table or frame code is below it and ends the walk.
    for (size_t at = 2; at + 4 < file.size();) {
        const int code = (unsigned char)file[at + 1];
        const size_t size = size_t((unsigned char)file[at + 2] << 8 | (unsigned char)file[at + 3]);
        if (code < JPEG_APP0)
            break;
        markers.push_back({code, file.substr(at + 4, size - 2)});
        at += 2 + size;
    }
    return markers;
}

struct Entry {
    int type;
    std::string data;
};

void addEntries(TVK_BITMAP* bitmap, const std::vector<Entry>& entries)
{
    // Points at the link that the next block goes into, which keeps the order of the entries. The
    // first step writes bitmap->Metadata itself, so a list already there would be lost. The zeros
    // of calloc end the list.
    _tvk_metadatentry** end = &bitmap->Metadata;
    for (const Entry& entry : entries) {
        *end = static_cast<_tvk_metadatentry*>(calloc(1, sizeof **end));
        (*end)->Type = entry.type;
        tvkMetadataSet(*end, entry.data.data(), int(entry.data.size()));
        end = &(*end)->Next;
    }
}

std::string save(const std::vector<Entry>& entries, const std::string& comment, const TVK_SAVE_PARAMS& params)
{
    Picture picture;
    paint(&picture, tvkTypeGrey, 8, 8);
    picture.Comment = MyStrdup(comment.c_str());
    addEntries(&picture, entries);
    const MemoryFile file;
    EXPECT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    return file.read();
}

TVK_SAVE_PARAMS savingMetadata()
{
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("jpeg"));
    params.Flags = tvkSaveKeepIcc;
    return params;
}

TEST(Jpeg, KeepsMetadataInOrder)
{
    const std::string extended = std::string("http://ns.adobe.com/xmp/extension/") + '\0' + "part";
    const std::string xmpName = std::string("http://ns.adobe.com/xap/1.0/") + '\0';
    const std::string iccName = std::string("ICC_PROFILE") + '\0';
    const std::vector<Entry> entries = {
        {tvkMetaExif, std::string("Exif\0\0II", 8)},
        {tvkMetaIptc, "Photoshop 3.0 "},
        {tvkMetaXmp, "<x:xmpmeta/>"},
        {tvkMetaExtendedXmp, extended},
        {tvkMetaJpegApp6, "action"},
        {tvkMetaIcc, std::string(100000, 'i')},
    };
    TVK_SAVE_PARAMS params = savingMetadata();
    const std::string file = save(entries, "abc", params);

    // A marker holds 65533 bytes of content. The profile's name with its zero takes 12 and the
    // part numbers take 2, which leaves 65519; the other 34481 bytes go into part 2 of 2.
    const std::vector<JpegMarker> expected = {
        {JPEG_APP0, std::string("JFIF\0\1\1\1\1\x2C\1\x2C\0\0", 14)},  // 300 x 300 dots an inch
        {JPEG_COM, std::string("abc\0", 4)},
        {MarkerExif, entries[0].data},
        {MarkerIptc, entries[1].data},
        {MarkerExif, xmpName + entries[2].data},
        {MarkerExif, extended},
        {MarkerApp6, entries[4].data},
        {MarkerIcc, iccName + "\1\2" + std::string(65519, 'i')},
        {MarkerIcc, iccName + "\2\2" + std::string(100000 - 65519, 'i')},
    };
    const std::vector<JpegMarker> found = markersOf(file);
    ASSERT_EQ(found.size(), expected.size());
    for (size_t i = 0; i < expected.size(); ++i) {
        EXPECT_EQ(found[i].code, expected[i].code) << i;
        EXPECT_TRUE(found[i].content == expected[i].content) << i;
    }

    Load load(tvkLoadComments | tvkLoadMetadata), bare;
    ASSERT_EQ(load.run(file), tvkOk);
    EXPECT_STREQ(load.facts.Comment, "abc");
    const _tvk_metadatentry* entry = load.facts.Metadata;
    // Loading takes off the names and part numbers that saving added, so the blocks equal the
    // entries again, in the same order.
    for (const Entry& wanted : entries) {
        ASSERT_TRUE(entry);
        EXPECT_EQ(entry->Type, wanted.type);
        EXPECT_TRUE(std::string(entry->Data, entry->Data + entry->Size) == wanted.data) << wanted.type;
        entry = entry->Next;
    }
    EXPECT_FALSE(entry);
    ASSERT_EQ(bare.run(file), tvkOk);
    EXPECT_FALSE(bare.facts.Metadata || bare.facts.Comment);

    params.Flags = params.KeepExif = params.KeepIptc = params.KeepXmp = 0;
    EXPECT_EQ(markersOf(save(entries, "", params)).size(), 2);  // JFIF and APP6
    // A packet of 70000 bytes does not fit into one marker and is left out whole, so the JFIF
    // marker remains alone.
    params.KeepXmp = 1;
    EXPECT_EQ(markersOf(save({{tvkMetaXmp, std::string(70000, 'x')}}, "", params)).size(), 1);
}

// A clipping path fills more than one marker, and the captions after it lie across a cut.
TEST(Jpeg, SplitsAndJoinsLongImageResources)
{
    const std::string name("Photoshop 3.0", 14), other = "Adobe_CM";
    // The name, the resource's header and its 0xFFE0 bytes make 14 + 12 + 65504 = 65530, three
    // short of what a marker holds, so the next resource begins there and is split. The 65534
    // letters behind it belong to no resource and still have to come back.
    std::string block = name + std::string("8BIM\x07\xD0\0\0\0\0\xFF\xE0", 12) + std::string(0xFFE0, 'p');
    block += std::string("8BIM\4\4\0\0\0\0\0\x0B\x1C\2\x78\0\6Harbor\0", 24) + std::string(65534, 'q');
    const std::string file = save({{tvkMetaIptc, other}, {tvkMetaIptc, block}, {tvkMetaXmp, "<x:xmpmeta/>"}},
                                  "", savingMetadata());
    // A long block is continued in further markers, and each part has to repeat the name. The
    // unrelated block with the same marker code is exempt.
    for (const JpegMarker& marker : markersOf(file))
        EXPECT_TRUE(marker.code != MarkerIptc || marker.content == other || beginsWith(marker.content, name));

    Load load(tvkLoadMetadata);
    ASSERT_EQ(load.run(file), tvkOk);
    std::vector<std::string> found;
    for (const _tvk_metadatentry* entry = load.facts.Metadata; entry; entry = entry->Next)
        found.emplace_back(entry->Data, entry->Data + entry->Size);
    EXPECT_TRUE(found == std::vector<std::string>({other, block, "<x:xmpmeta/>"}));
}

TEST(Jpeg, ReadsMetadataThatOtherProgramsWriteInTheirOwnWay)
{
    const std::string name("http://ns.adobe.com/xap/1.0/", 29), resources("Photoshop 3.0", 14),
        empty("8BIM\4\4\0\0\0\0\0\0", 12), iptc("8BIM\4\4\0\0\0\0\0\6\x1C\2\x78\0\1H", 18),
        bigEndian("\0<\0x\0>\0\xE4", 8), littleEndian("\xFF\xFE<\0x\0>\0\xE4\0", 10);
    // UTF-16 comes back as UTF-8, with a byte order mark kept as a character. Behind a damaged
    // name the packet is still found. A resource of length 0 is dropped, while trailing bytes that
    // form no resource stay.
    const struct {
        const char* what;
        int marker;
        std::string written, read;
    } cases[] = {
        {"UTF-16", MarkerExif, name + bigEndian, "<x>\u00e4"},
        {"UTF-16 with a mark", MarkerExif, name + littleEndian, "\ufeff<x>\u00e4"},
        {"a damaged name", MarkerExif, std::string("XMP\0://ns\0", 10) + "<?xpacket?><x/>",
         "<?xpacket?><x/>"},
        {"an empty resource first", MarkerIptc, resources + empty + iptc + "odd!", resources + iptc + "odd!"},
    };
    for (const auto& row : cases) {
        Load load(tvkLoadMetadata);
        ASSERT_EQ(load.run(makeJpeg({8, 8, 128, 1, {{row.marker, row.written}}})), tvkOk);
        const _tvk_metadatentry* const entry = load.facts.Metadata;
        ASSERT_TRUE(entry) << row.what;
        EXPECT_EQ(std::string(entry->Data, entry->Data + entry->Size), row.read) << row.what;
    }
}

// Halved colours suit neither grey pictures nor the inks of CMYK.
TEST(Jpeg, HalvesOnlyColours)
{
    struct Row {
        int type, choice, found;
    };
    // For RGB the choices 0, 1 and 2 come back as given, and 7 comes back as 0. CMYK and grey
    // answer 2, full resolution, although 0 was asked for.
    for (const Row& row : {Row{tvkTypeRgb, 0, 0}, Row{tvkTypeRgb, 1, 1}, Row{tvkTypeRgb, 2, 2},
                           Row{tvkTypeRgb, 7, 0}, Row{tvkTypeCmyk, 0, 2}, Row{tvkTypeGrey, 0, 2}}) {
        Load load;
        const auto choose = [&](TVK_SAVE_PARAMS& params) { params.SubSampling = int16_t(row.choice); };
        ASSERT_EQ(load.run(saved({"jpeg", row.type, 8, 8, 0, choose})), tvkOk);
        EXPECT_EQ(load.facts.ChromaSubsampling, row.found)
            << "type " << row.type << ", choice " << row.choice;
    }
}

TEST(Jpeg, SplitsLongComments)
{
    std::string comment;
    // The repeated text has 4 bytes and 65533 = 4 x 16383 + 1, so a cut at the full length of a
    // marker would fall behind the first byte of a euro sign. The cut has to move until it splits
    // no character and leaves no tab in front.
    while (comment.size() < 200000)
        comment += "\xE2\x82\xAC\t";  // euro signs between tabs, which no marker may begin with
    const std::string file = save({}, comment, savingMetadata());
    for (const JpegMarker& marker : markersOf(file)) {
        EXPECT_NE(marker.content[0], '\t');
        // Bytes from 0x80 to 0xBF continue a UTF-8 character, so a part that began with one would
        // have been cut inside it.
        EXPECT_NE(marker.content[0] & 0xC0, 0x80);
    }
    Load load(tvkLoadComments);
    ASSERT_EQ(load.run(file), tvkOk);
    EXPECT_TRUE(load.facts.Comment == comment);
}

TEST(Jpeg, PassesRowsOneByOne)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, 47, 33);
    const MemoryFile file;
    _sv_fileio to = {};
    to.Type = tvkTrueColourTypes;
    to.Width = 47;
    to.Height = 33;
    to.Bitmap = &picture;
    to.Params = savingMetadata();
    sharpest(to.Params);
    JpegSave* save;
    ASSERT_EQ(SaveJpegBegin(file.path().c_str(), &to, &save), tvkOk);
    for (int y = 0; y < 33; ++y) {
        // WriteBlock puts a row of the bitmap into the buffer and so has to come before the row is
        // coded. Loading below runs the other way: LoadJpegRead fills the buffer, then ReadBlock
        // moves the row into the picture.
        WriteBlock(&to, -1, 1);
        EXPECT_EQ(SaveJpegWrite(save, save->Info.Buffer), tvkOk);
    }
    EXPECT_EQ(SaveJpegEnd(save), tvkOk);

    Picture found;
    TVK_FILEINFO facts = {};
    _ld_fileio from = {};
    from.Bitmap = &found;
    from.Info = &facts;
    tvkDefaultLoadParams(&from.Params);
    tvkStreamName name;
    const std::string path = file.path();
    tvkStreamNameSet(&name, path.c_str());
    _tvk_iostream_* const stream = tvkStreamOpen(&name, tvkStreamRead);
    JpegLoad* load;
    ASSERT_EQ(LoadJpegBegin(stream, &from, &load), tvkOk);
    for (int y = 0; y < 33; ++y) {
        EXPECT_EQ(LoadJpegRead(load, load->Info.Buffer), tvkOk);
        ReadBlock(&from, -1, -1, 1);
    }
    EXPECT_EQ(LoadJpegEnd(load), tvkOk);
    // The caller opened the stream and closes it, after LoadJpegEnd.
    tvkStreamClose(stream);
    EXPECT_EQ(difference(picture, found, 4), "");

    // Ending a save before its rows were passed has to count as a failure, or a file without its
    // picture would be taken for a good one.
    ASSERT_EQ(SaveJpegBegin(file.path().c_str(), &to, &save), tvkOk);
    EXPECT_EQ(SaveJpegEnd(save), tvkWriteError);  // without its rows
}

TEST(Jpeg, ReportsFullDisksAndStops)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, 400, 300);
    TVK_SAVE_PARAMS params = savingMetadata();
    // Changing Width alone leaves the painted rows where they are in memory. The narrow file meets
    // the full disk when the buffers are emptied at the end, the wide one while rows are still
    // being coded.
    for (const int width : {8, 400}) {  // less and more than the buffers hold
        picture.Width = width;
        EXPECT_EQ(tvkSave("/dev/full", &picture, &params), tvkDiskFull);
    }
    // A nonzero answer asks to stop, here once done passes 100. /dev/null accepts what is written,
    // so the disk cannot be what ends this save.
    params.Progress = [](int done, int, void*) { return int(done > 100); };
    EXPECT_EQ(tvkSave("/dev/null", &picture, &params), tvkStopped);
    Load load;
    load.params.Progress = params.Progress;
    EXPECT_EQ(load.run(makeJpeg({400, 300})), tvkStopped);
    // A stopped load must not leave part of a picture behind.
    EXPECT_FALSE(load.picture.Data);
}

}  // namespace
