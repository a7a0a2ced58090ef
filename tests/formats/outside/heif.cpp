#include "libtvk/formats-outside/heif/heif.h"
#include "libtvk/api/profile.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"
#include "tests/support/memoryfile.h"

// x265 loses a small block with every picture that it codes, and dav1d with some damaged ones.
extern "C" const char* __lsan_default_suppressions()
{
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
    const std::string film = be32(16) + "ftypmp42" + be32(0) + be32(16) + "moov" + be32(8) + "mvhd";
    EXPECT_TRUE(loadsWith(tvkPictureHoldsMore, MemoryFile(premultiplied + film).path(), "heic"));
}

TEST(Heif, AdmitsDeepSamplesAndMapsBesideThePicture)
{
    std::string withMap = premultiplied;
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
        file.replace(file.find("nclx") + 4, 4, {0, row.primaries, 0, row.transfer});
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Format = int16_t(tvkFormatGetIndex("heic"));
        params.Flags |= tvkLoadMetadata;
        Picture picture;
        ASSERT_EQ(tvkLoad(MemoryFile(file).path().c_str(), &picture, &params, nullptr), tvkOk);
        ASSERT_EQ(tvkConvertToSrgb(&picture, nullptr), tvkOk);
        for (size_t channel = 0; channel < 4; ++channel)
            EXPECT_NEAR(colourAt(picture, 0, 0)[channel], row.inSrgb[channel], 2) << row.what;
    }
}

// A file on a disk that fails after so many bytes.
struct FailingFile {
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
        const size_t left = file.readable - std::min(file.readable, file.at);
        if (left == 0) {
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
        const size_t base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? file.at : file.content.size();
        file.at = base + size_t(*offset);
        *offset = off64_t(file.at);
        return 0;
    }

    const std::string content;
    const size_t readable;
    size_t at = 0;
    OwnedStream stream;
};

// Whatever is written can be read again.
TEST(Heif, HoldsPanoramas)
{
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("heic"));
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
        ExitReadBlock(&context, 0, 0, nullptr);
        tvkFileInformationFree(&info);
    }
}

// A run that keeps each file's format goes by the name.
TEST(Heif, CallsAnAnimatedAvifFileAvif)
{
    const MemoryFile file(std::string(premultiplied).replace(8, 4, "avis") + be32(8) + "moov");
    TVK_FILEINFO info;
    ASSERT_EQ(tvkFileInformation(file.path().c_str(), tvkFormatGetIndex("heic"), 0, &info), tvkOk);
    EXPECT_STREQ(info.Description, "AVIF");
    tvkFileInformationFree(&info);
    EXPECT_TRUE(loadsWith(tvkPictureHoldsMore, file.path(), "heic"));
}

}  // namespace
