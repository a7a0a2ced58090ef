/*
 * Checks how HEIF and AVIF files are read, flagged, refused and written. Three small AVIF files
 * are held as bytes, and encoded() makes HEVC ones through libheif. Tests alter sizes, colour
 * codes or references in them without moving the coded data, which the files find by offset. The
 * results are loaded, and a picture, a flag or an error is compared. FailingFile puts a stream
 * under the reader that breaks off after a set number of bytes.
 */
#include "libtvk/formats-outside/heif/heif.h"

#include <map>

#include "libtvk/api/geometry.h"
#include "libtvk/api/profile.h"
#include "libtvk/formats-outside/heif/items.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"
#include "tests/support/memoryfile.h"

// x265 loses a small block with every picture that it codes, and dav1d with some damaged ones.
extern "C" const char* __lsan_default_suppressions()
{
    // LeakSanitizer looks this function up by its C name and leaves out leaks whose stack matches
    // one of the lines; others are still reported.
    return "leak:libx265\nleak:libdav1d";
}

namespace {

void lossy(TVK_SAVE_PARAMS& params)
{
    params.Quality = 95;
}

// Made with avifenc and heif-enc.
const std::string premultiplied = bytes(
    "\0\0\0\40ftypavif\0\0\0\0avifmif1miafMA1A\0\0\1\233meta\0\0\0\0\0\0\0\50hdlr\0\0\0\0\0\0\0\0pict\0"
    "\0\0\0\0\0\0\0\0\0\0\0libavif\0\0\0\0\16pitm\0\0\0\0\0\1\0\0\0\54iloc\0\0\0\0D\0\0\2\0\1\0\0\0\1\0"
    "\0\1\334\0\0\0\66\0\2\0\0\0\1\0\0\1\303\0\0\0\31\0\0\0Biinf\0\0\0\0\0\2\0\0\0\32infe\2\0\0\0\0\1\0"
    "\0av01Color\0\0\0\0\32infe\2\0\0\0\0\2\0\0av01Alpha\0\0\0\0\50iref\0\0\0\0\0\0\0\16prem\0\1\0\1\0"
    "\2\0\0\0\16auxl\0\2\0\1\0\1\0\0\0\303iprp\0\0\0\235ipco\0\0\0\24ispe\0\0\0\0\0\0\0\2\0\0\0\1\0\0\0"
    "\20pixi\0\0\0\0\3\10\10\10\0\0\0\14av1C\201\40\0\0\0\0\0\23colrnclx\0\1\0\15\0\0\200\0\0\0\16pixi"
    "\0\0\0\0\1\10\0\0\0\14av1C\201\0\34\0\0\0\0\70auxC\0\0\0\0urn\72mpeg\72mpegB\72cicp\72systems\72au"
    "xiliary\72alpha\0\0\0\0\36ipma\0\0\0\0\0\0\0\2\0\1\4\1\2\203\4\0\2\4\1\5\206\7\0\0\0Wmdat\22\0\12"
    "\4\30\0\46\25\62\17\20\0\206\322\211\51\33\232\316\265\173\25\354\137\200\22\0\12\7\70\0\46\20\20"
    "\320\2\62\51\20\0\0\213\273\25\225\260f\323\3169c\2303\200\133\377U\233\334\246\257\254c\254c\303v"
    "\325\27\275S1\246J\137i\175\256P");
// Two items of type av01 and no reference between them, so the second is a picture of its own, not
// transparency for the first.
const std::string twoPictures = bytes(
    "\0\0\0\50ftypavif\0\0\0\0avifmif1miafavifmif1miaf\0\0\1\133meta\0\0\0\0\0\0\0\41hdlr\0\0\0\0\0\0\0"
    "\0pict\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\16pitm\0\0\0\0\0\1\0\0\0\64iloc\0\0\0\0D\100\0\2\0\1\0\0\0"
    "\0\1\213\0\1\0\0\0\0\0\0\0\37\0\2\0\0\0\0\1\252\0\1\0\0\0\0\0\0\0\37\0\0\0\70iinf\0\0\0\0\0\2\0\0"
    "\0\25infe\2\0\0\0\0\1\0\0av01\0\0\0\0\25infe\2\0\0\0\0\2\0\0av01\0\0\0\0\264iprp\0\0\0\216ipco\0\0"
    "\0\23colrnclx\0\2\0\2\0\6\200\0\0\0\14av1C\201\0\14\0\0\0\0\24ispe\0\0\0\0\0\0\0\2\0\0\0\2\0\0\0"
    "\20pixi\0\0\0\0\3\10\10\10\0\0\0\23colrnclx\0\2\0\2\0\6\200\0\0\0\14av1C\201\0\14\0\0\0\0\24ispe\0"
    "\0\0\0\0\0\0\2\0\0\0\2\0\0\0\20pixi\0\0\0\0\3\10\10\10\0\0\0\36ipma\0\0\0\0\0\0\0\2\0\1\4\201\202"
    "\3\204\0\2\4\205\206\7\210\0\0\0Fmdat\22\0\12\10\30\0\66\10\20\20\64\40\62\21\20\0\0\0\7\310\45"
    "\100\27\3037\213\256Em\370\374\22\0\12\10\30\0\66\10\20\20\64\40\62\21\20\0\0\0\7\310\44\224\14"
    "\340\314\7\315JM\311\274");
// One pixel, whose pixi box gives three channels of 10 bits, 12 in octal.
const std::string tenBits = bytes(
    "\0\0\0\40ftypavif\0\0\0\0avifmif\61miafMA\61A\0\0\0\362meta\0\0\0\0\0\0\0\50hdlr\0\0\0\0\0\0\0\0pi"
    "ct\0\0\0\0\0\0\0\0\0\0\0\0libavif\0\0\0\0\16pitm\0\0\0\0\0\1\0\0\0\36iloc\0\0\0\0D\0\0\1\0\1\0\0\0"
    "\1\0\0\1\32\0\0\0\37\0\0\0\50iinf\0\0\0\0\0\1\0\0\0\32infe\2\0\0\0\0\1\0\0av\60\61Color\0\0\0\0jip"
    "rp\0\0\0Kipco\0\0\0\24ispe\0\0\0\0\0\0\0\1\0\0\0\1\0\0\0\20pixi\0\0\0\0\3\12\12\12\0\0\0\14av\61C"
    "\201\40\100\0\0\0\0\23colrnclx\0\1\0\15\0\6\200\0\0\0\27ipma\0\0\0\0\0\0\0\1\0\1\4\1\2\203\4\0\0\0"
    "\47mdat\22\0\12\7\70\0\6\60\20\320i\62\22\26\100\11\44\222D\0Fi\355\357\2\336x\211\357\323\60");

const CaseRows rows(
    {
        {"heic", tvkTypeRgb},
        {"heic", tvkTypeBgra, 30, 17, 70, lossy, 256, tvkTypeRgba},
    },
    {{"heic",
      "AVIF with premultiplied alpha",
      premultiplied,
      tvkTypeRgba,
      2,
      1,
      {{201, 101, 41, 127}, {0, 0, 255, 255}}}});

TEST(Heif, AdmitsPicturesThatItDoesNotRead)
{
    EXPECT_FALSE(loadsWith(tvkPictureHoldsMore, MemoryFile(premultiplied).path(), "heic"));
    EXPECT_TRUE(loadsWith(tvkPictureHoldsMore, MemoryFile(twoPictures).path(), "heic"));
    // A film behind the still picture. Box sizes count their own header of 8 bytes, and the 16 of
    // moov takes in the 8 of mvhd.
    const std::string film = be32(16) + "ftypmp42" + be32(0) + be32(16) + "moov" + be32(8) + "mvhd";
    EXPECT_TRUE(loadsWith(tvkPictureHoldsMore, MemoryFile(premultiplied + film).path(), "heic"));
}

TEST(Heif, AdmitsDeepSamplesAndMapsBesideThePicture)
{
    std::string withMap = premultiplied;
    // Both names have 6 characters, so box sizes and offsets stay right. The auxiliary image is
    // then no longer transparency, and leaving it out has to be reported.
    withMap.replace(withMap.find(":alpha"), 6, ":gains");
    EXPECT_TRUE(loadsWith(tvkPictureFiner, MemoryFile(tenBits).path(), "heic"));
    EXPECT_TRUE(loadsWith(tvkPictureFiner, MemoryFile(withMap).path(), "heic"));
    EXPECT_FALSE(loadsWith(tvkPictureFiner, MemoryFile(premultiplied).path(), "heic"));
}

TEST(Heif, KeepsTheLookOfColourSpacesThatAreOnlyNamed)
{
    const struct {
        const char* what;
        char primaries, transfer;
        Colour inSrgb;  // of 201, 101, 41
    } table[] = {
        {"sRGB", 1, 13, {201, 101, 41, 127}},      {"unspecified", 2, 2, {201, 101, 41, 127}},
        {"Display P3", 12, 13, {216, 94, 9, 127}}, {"linear", 1, 8, {230, 169, 112, 127}},
        {"PQ", 1, 16, {255, 109, 18, 127}},        {"HLG", 1, 18, {242, 105, 34, 127}},
    };
    for (const auto& row : table) {
        std::string file = premultiplied;
        // Two 16-bit numbers, high byte first, are overwritten; the matrix and the range behind
        // them stay. The sRGB row writes 1 and 13, which the file already has, and so serves as
        // the control.
        file.replace(file.find("nclx") + 4, 4, {0, row.primaries, 0, row.transfer});
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Format = int16_t(tvkFormatGetIndex("heic"));
        params.Flags |= tvkLoadMetadata;
        Picture picture;
        ASSERT_EQ(tvkLoad(MemoryFile(file).path().c_str(), &picture, &params, nullptr), tvkOk);
        ASSERT_EQ(tvkConvertToSrgb(&picture, nullptr), tvkOk);
        // For the linear row, 101 / 255 is 0.396, which sRGB codes as about 0.66, thus 169. Alpha
        // is no colour and stays 127 in each row.
        for (size_t channel = 0; channel < 4; ++channel)
            EXPECT_NEAR(colourAt(picture, 0, 0)[channel], row.inSrgb[channel], 2) << row.what;
    }
}

std::string replaced(std::string text, const std::string& before, const std::string& after)
{
    // A text that isn't there is reported here; replace would then throw, as npos lies outside the
    // string. Only the first place found is changed.
    EXPECT_NE(text.find(before), text.npos);
    return text.replace(text.find(before), before.size(), after);
}

// In files of newer telephones metadata and auxiliary pictures also belong to a picture that older versions
// of libheif don't know.
TEST(Heif, ReadsFilesWhosePartsBelongToSeveralPictures)
{
    // The name of the handler gives up two bytes and the reference box takes them, 40 to 38 and 40
    // to 42, so that meta keeps its size and the coded data its offsets.
    std::string file = replaced(premultiplied, bytes("\50hdlr"), bytes("\46hdlr"));
    file = replaced(file, bytes("libavif\0\0\0\0\16pitm"), bytes("libav\0\0\0\0\16pitm"));
    file = replaced(file, bytes("\50iref"), bytes("\52iref"));
    // auxl now names two owners: picture 1 and an item 9 that the file doesn't have. Either may
    // come first, so looking at the first owner alone would miss the alpha in one round.
    for (const std::string& owners : {bytes("\0\1\0\11"), bytes("\0\11\0\1")}) {
        Picture found;
        load(MemoryFile(replaced(file, bytes("\16auxl\0\2\0\1\0\1"), bytes("\20auxl\0\2\0\2") + owners))
                 .path(),
             "heic", &found);
        ASSERT_TRUE(found.Data);
        EXPECT_EQ(colourAt(found, 0, 0), Colour({201, 101, 41, 127}));
    }
}

// A picture of x265, whose own options have the names that it gives them.
std::string encoded(int width, int height, const std::map<std::string, std::string>& options,
                    heif_orientation orientation = heif_orientation_normal)
{
    const HeifFunctions& heif = *heifLibrary.get();
    const RuntimeOwned<heif_context> context(heif.heif_context_alloc(), heif.heif_context_free);
    heif_encoder* encoder;
    heif.heif_context_get_encoder_for_format(context.get(), heif_compression_HEVC, &encoder);
    const RuntimeOwned<heif_encoder> owner(encoder, heif.heif_encoder_release);
    heif.heif_encoder_set_logging_level(encoder, 0);
    for (const auto& [name, value] : options)
        EXPECT_FALSE(failed(heif.heif_encoder_set_parameter(encoder, name.c_str(), value.c_str()))) << name;
    heif_image* image;
    heif.heif_image_create(width, height, heif_colorspace_RGB, heif_chroma_interleaved_RGB, &image);
    const RuntimeOwned<heif_image, const heif_image> imageOwner(image, heif.heif_image_release);
    heif.heif_image_add_plane(image, heif_channel_interleaved, width, height, 8);
    int step;
    uint8_t* const plane = heif.heif_image_get_plane(image, heif_channel_interleaved, &step);
    Picture picture;
    paint(&picture, tvkTypeRgb, width, height);
    // Rows are copied one at a time because step, the distance between rows in libheif's plane,
    // may exceed width * 3.
    for (int y = 0; y < height; ++y)
        memcpy(plane + y * step, tvkRow(&picture, y), size_t(width) * 3);
    const RuntimeOwned<heif_encoding_options> settings(heif.heif_encoding_options_alloc(),
                                                       heif.heif_encoding_options_free);
    settings->image_orientation = orientation;
    EXPECT_FALSE(
        failed(heif.heif_context_encode_image(context.get(), image, encoder, settings.get(), nullptr)));
    std::string file;
    // libheif passes each piece on with the pointer given to heif_context_write, here the address
    // of file. The lambda captures nothing, as only then does it convert to a C function pointer.
    heif_writer writer = {1, [](heif_context*, const void* data, size_t size, void* to) {
                              static_cast<std::string*>(to)->append(static_cast<const char*>(data), size);
                              return heif_error{heif_error_Ok, heif_suberror_Unspecified, "ok"};
                          }};
    heif.heif_context_write(context.get(), &writer, &file);
    return file;
}

// Some encoders don't say that the last rows and columns only fill the blocks.
TEST(Heif, CutsPadding)
{
    if (LIBHEIF_HAVE_VERSION(1, 16, 0))
        GTEST_SKIP() << "Newer versions of libheif refuse such pictures.";
    const int width = 150, height = 130;
    // The altered size leaves out this many columns and rows: 63 and 5 make 87 x 125 of 150 x 130.
    // 63 still pass as padding, 64 are too many, and -1 claims a column that the picture doesn't
    // have.
    const struct {
        int right, below;  // as stored
        bool isRead;
    } table[] = {{63, 5, true}, {0, 64, false}, {-1, 0, false}};
    const struct {
        heif_orientation orientation;
        bool isLeft, isAbove;  // where the padding is once the picture is upright
    } turns[] = {
        {heif_orientation_normal, false, false},      {heif_orientation_flip_horizontally, true, false},
        {heif_orientation_rotate_180, true, true},    {heif_orientation_flip_vertically, false, true},
        {heif_orientation_rotate_90_cw, true, false}, {heif_orientation_rotate_270_cw, false, true}};
    for (const auto& turn : turns) {
        const std::string whole = encoded(width, height, {}, turn.orientation);
        // The orientations are numbered as in Exif, where those above 4 swap width and height.
        const bool isOnItsSide = turn.orientation > heif_orientation_flip_vertically;
        // libheif writes a picture on its side with the size after the turn, height first. Once
        // the turn is put behind the size, the size is the one before it, so the new numbers go in
        // width first for each orientation.
        const std::string size = isOnItsSide ? be32(height) + be32(width) : be32(width) + be32(height);
        // Others turn the picture behind its size.
        const std::string usual =
            isOnItsSide ? replaced(whole, bytes("\4\201\2\3\204"), bytes("\4\201\3\2\204")) : whole;
        for (const auto& row : table) {
            const MemoryFile cut(replaced(
                usual, size, be32(uint32_t(width - row.right)) + be32(uint32_t(height - row.below))));
            TVK_LOAD_PARAMS params;
            tvkDefaultLoadParams(&params);
            params.Format = int16_t(tvkFormatGetIndex("heic"));
            Picture expected, found;
            EXPECT_EQ(tvkLoad(cut.path().c_str(), &found, &params, nullptr),
                      row.isRead ? tvkOk : tvkNotRecognised)
                << turn.orientation << ": " << row.right << ", " << row.below;
            if (!found.Data)
                continue;
            load(MemoryFile(whole).path(), "heic", &expected);
            // Left, top, width and height of what remains. Flipped horizontally, the 63 columns
            // lie on the left, so 150 - 87 = 63 are skipped there.
            const int kept[4] = {turn.isLeft ? expected.Width - found.Width : 0,
                                 turn.isAbove ? expected.Height - found.Height : 0, found.Width,
                                 found.Height};
            ASSERT_EQ(tvkCrop(&expected, nullptr, kept), tvkOk);
            EXPECT_EQ(difference(expected, found, 0), "") << turn.orientation;
        }
    }
}

TEST(Heif, KnowsWhenColoursAreRandom)
{
    // Only the three conditions of the first row together give the flag; each other row changes
    // one of them. With 4:2:2 and 4:2:0 the colour planes are half as wide, so a block of 32 has
    // transforms of at most 16 there.
    const struct {
        const char *chroma, *lists, *largestTransform;
        bool isRandom;
    } table[] = {{"444", "default", "32", true},
                 {"444", "off", "32", false},
                 {"444", "default", "16", false},
                 {"422", "default", "32", false},
                 {"420", "default", "32", false}};
    for (const auto& row : table) {
        const std::string file = encoded(150, 130,
                                         {{"chroma", row.chroma},
                                          {"x265:scaling-list", row.lists},
                                          {"x265:max-tu-size", row.largestTransform}});
        EXPECT_EQ(loadsWith(tvkPictureFalseColours, MemoryFile(file).path(), "heic"), row.isRandom)
            << row.chroma << row.lists << row.largestTransform;
    }
}

// Decoding would take gigabytes.
TEST(Heif, RefusesPicturesThatAreCodedFarLarger)
{
    const auto codedPixels = [](const std::string& content) {
        const MemoryStream stream(content.data(), content.size());
        FileBytes file(stream);
        // The box is handed over from behind its type, so the 4 letters are skipped. Its end is
        // given as that of the file.
        const int64_t start = int64_t(content.find("meta")) + 4;
        return heifCodingOf(file, {be32Of("meta"), start, file.size()}, 1).pixels;
    };
    EXPECT_EQ(codedPixels(tenBits), 1);
    EXPECT_EQ(codedPixels(premultiplied), 2 * 2);  // with its transparency
    // The picture is coded in blocks of 8, so 150 becomes 19 * 8 = 152 and 130 becomes 17 * 8 =
    // 136.
    EXPECT_EQ(codedPixels(encoded(150, 130, {})), 152 * 136);

    // Only the stated size grows, to 400 million pixels, while the coded data stay those of 64 x
    // 64. Asking for information alone must already fail.
    const std::string blank = replaced(encoded(64, 64, {}), be32(64) + be32(64), be32(20000) + be32(20000));
    TVK_FILEINFO info;
    EXPECT_NE(tvkFileInformation(MemoryFile(blank).path().c_str(), tvkFormatGetIndex("heic"), 0, &info),
              tvkOk);
    EXPECT_STREQ(info.ErrorText, "The file is too small for its picture");
}

// A file on a disk that fails after so many bytes.
struct FailingFile {
    // The stream keeps this as its cookie, so the object must stay where it was built. readable
    // must not exceed the size of content.
    FailingFile(const std::string& content, size_t readable) : content(content), readable(readable)
    {
        const cookie_io_functions_t functions = {read, nullptr, seek, nullptr};
        tvkStreamName name;
        tvkStreamNameSet(&name, nullptr, fopencookie(this, "r", functions));
        stream.reset(tvkStreamOpen(&name, tvkStreamRead));
        stream->Owned = true;
    }

    static ssize_t read(void* self, char* to, size_t size)
    {
        FailingFile& file = *static_cast<FailingFile*>(self);
        // min keeps the unsigned subtraction from wrapping when a seek went past readable: with 7
        // readable and at 100, left is 0.
        const size_t left = file.readable - std::min(file.readable, file.at);
        if (left == 0) {
            // -1 with EIO is an error of the disk; 0 would only mean the end of the file.
            errno = EIO;
            return -1;
        }
        const size_t count = file.content.copy(to, std::min(size, left), file.at);
        file.at += count;
        return ssize_t(count);
    }
    static int seek(void* self, off64_t* offset, int whence)
    {
        FailingFile& file = *static_cast<FailingFile*>(self);
        // The end is that of the whole content, so the disk fails on reading but not on asking for
        // the size.
        const size_t base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? file.at : file.content.size();
        // A negative offset wraps to a huge unsigned number, and the sum wraps back: 10 and -4
        // give 6.
        file.at = base + size_t(*offset);
        *offset = off64_t(file.at);
        return 0;
    }

    const std::string content;
    const size_t readable;
    size_t at = 0;
    // Declared last and so destroyed first, while the members that its callbacks use still exist.
    OwnedStream stream;
};

// Whatever is written can be read again.
TEST(Heif, HoldsPanoramas)
{
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("heic"));
    // The border is 32768: 24001 must come back from the file at full width, while 32769 must be
    // refused by tvkSave, which leaves found empty.
    for (const int width : {24001, 32769}) {
        const MemoryFile file("");
        Picture panorama, found;
        paint(&panorama, tvkTypeRgb, width, 40);
        const short result = tvkSave(file.path().c_str(), &panorama, &params);
        if (!result)
            load(file.path(), "heic", &found);
        EXPECT_EQ(result, width > 32768 ? tvkWrongSize : tvkOk);
        EXPECT_EQ(found.Width, result ? 0 : width);
    }
}

TEST(Heif, SurvivesAFailingDisk)
{
    // Steps of 7 make the disk fail at many places, in the boxes and in the coded data. Even the
    // longest run lacks the last byte, which belongs to the coded data, so none may succeed.
    for (size_t readable = 0; readable < premultiplied.size(); readable += 7) {
        const FailingFile file(premultiplied, readable);
        Picture picture;
        TVK_FILEINFO info = {};
        _ld_fileio context = {};
        context.Stream = file.stream.get();
        context.Bitmap = &picture;
        context.Info = &info;
        tvkDefaultLoadParams(&context.Params);
        EXPECT_NE(LoadHeif(context.Stream, &context), tvkOk) << readable;
        // LoadHeif is called without tvkLoad around it, so the test itself has to release what the
        // context and info hold, also after an error.
        ExitReadBlock(&context, 0, 0, nullptr);
        tvkFileInformationFree(&info);
    }
}

// A run that keeps each file's format goes by the name.
TEST(Heif, CallsAnAnimatedAvifFileAvif)
{
    // The brand stands at 8, behind the box size and ftyp. An empty moov box of 8 bytes follows
    // the picture, enough to count as more content.
    const MemoryFile file(std::string(premultiplied).replace(8, 4, "avis") + be32(8) + "moov");
    TVK_FILEINFO info;
    ASSERT_EQ(tvkFileInformation(file.path().c_str(), tvkFormatGetIndex("heic"), 0, &info), tvkOk);
    EXPECT_STREQ(info.Description, "AVIF");
    tvkFileInformationFree(&info);
    EXPECT_TRUE(loadsWith(tvkPictureHoldsMore, file.path(), "heic"));
}

}  // namespace
