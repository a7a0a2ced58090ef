// The hosts of libraries that only a stand-in plays here.
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "libtvk/api/library.h"
#include "libtvk/formats-outside/shared/host.h"
#include "libtvk/formats/postscript/gslibrary.h"
#include "tests/outside/loaded.h"
#include "tests/support/files.h"

namespace {

class Hosts : public testing::Test {
protected:
    ~Hosts() override { lookIn(nullptr); }

    // As the only plug-in, in a new folder: the loader remembers paths.
    void install(const char* name, const char* library = "standin")
    {
        const std::string plugins = folder.file(std::to_string(++m_installs).c_str());
        std::filesystem::create_directory(plugins);
        // The link gives one built library the name under which the host looks for its plug-in. It
        // has to exist before lookIn, which starts the library again.
        std::filesystem::create_symlink(m_built + library + ".so", plugins + '/' + name);
        lookIn(plugins.c_str());
    }
    static void lookIn(const char* plugins)
    {
        // The path is set between two runs of the library, so that the start finds the plug-ins of
        // the new folder.
        tvkSetPluginsPathname(plugins);
        tvkExitLibrary();
        tvkInitLibraryEx(true);
    }

    const TemporaryFolder folder;

private:
    // Read while the usual path is still set; after the first install it would lead into the
    // temporary folder.
    const std::string m_built = tvkPluginsGetPathname() + std::string("../TestPlugins/");
    int m_installs = 0;
};

// Expects a file to survive a stop by the progress callback, two loads at the same time, refusal
// by the library and damaged bytes. The file must load well by itself.
void expectCareful(const std::string& sound, const char* format)
{
    const MemoryFile file(sound);
    EXPECT_EQ(Loaded(file, format, [](auto& params) { params.Progress = stopAtOnce; }).result, tvkStopped);
    std::thread other([&] { EXPECT_EQ(Loaded(file, format).result, tvkOk); });
    EXPECT_EQ(Loaded(file, format).result, tvkOk);
    other.join();
    EXPECT_EQ(Loaded(MemoryFile("refused"), format).result, tvkNotRecognised);
    damage(sound, tvkFormatGetIndex(format), 12);
}

TEST_F(Hosts, LeaveNoRowWithoutTheirLibrary)
{
    for (const char* const format : {"dxf", "dwg", "cgm", "pdn", "lwf", "ldf", "lwfjp2", "lwfjpc", "ldfjpm"})
        EXPECT_FALSE(tvkFormatIsSupported(format)) << format;
    install("CS_DWG.so");
    EXPECT_TRUE(tvkFormatIsSupported("dwg"));
    // The folder now holds a single plug-in, so a DWG library must not bring in DXF, and formats
    // that depend on other libraries are gone as well.
    for (const char* const format : {"dxf", "jpegxl", "vtf", "clip"})
        EXPECT_FALSE(tvkFormatIsSupported(format)) << format;
}

TEST_F(Hosts, OfferNoWriterWithoutItsEncoder)
{
    // Looks the index up at each call, because install starts the library again in between.
    const auto isWritable = [] { return tvkFormatIsWritable(tvkFormatGetIndex("heic")); };
    EXPECT_TRUE(isWritable());
    install("heif.so");
    EXPECT_TRUE(tvkFormatIsSupported("heic"));
    EXPECT_FALSE(isWritable());
}

TEST_F(Hosts, CheckWhatImportersReturn)
{
    const struct {
        const char *library, *format;
        bool takesOneBit = false;
    } cases[] = {{"filter.SPI", "susie", true},
                 {"CADImage.so", "cgm", true},
                 {"CS_DXF.so", "dxf", true},
                 {"paintnetlib.so", "pdn"},
                 {"pcdlib32.so", "pcd"},
                 {"cpa.so", "cpa"},
                 {"dc120.so", "kdc"}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.library);
        install(row.library);
        const Loaded found(MemoryFile("good"), row.format);
        ASSERT_EQ(found.result, tvkOk);
        EXPECT_EQ(colourAt(found, 4, 1), red);
        const short cut = Loaded(MemoryFile("short"), row.format).result;
        // Importers may report the missing data either way, but must not return a picture.
        EXPECT_TRUE(cut == tvkReadError || cut == tvkCorrupt) << cut;
        if (row.takesOneBit) {
            EXPECT_EQ(colourAt(Loaded(MemoryFile("one bit"), row.format), 0, 0), white);
        }
        expectCareful("good", row.format);
        install(row.library, "libflif");  // without the entry points
        EXPECT_NE(Loaded(MemoryFile("good"), row.format).result, tvkOk);
    }
}

TEST_F(Hosts, WriteAndReadThroughTheLuraCodecs)
{
    const struct {
        const char *library, *format;
    } cases[] = {{"lwf.so", "lwf"},
                 {"ldf.so", "ldf"},
                 {"lwf_jp2.so", "lwfjp2"},
                 {"lwf_jp2.so", "lwfjpc"},
                 {"ldf_jpm.so", "ldfjpm"}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.format);
        install(row.library);
        const TVK_SAVE_PARAMS params = savingAs(row.format);
        // Keeps the file of the last type, RGB, for the checks after the loop. Half of it must
        // give a read error, and the whole must not be recognised once another library has taken
        // the codec's place.
        std::string file;
        for (const int type : {tvkTypeBit, tvkTypeGrey, tvkTypeRgb}) {
            Picture picture;
            paint(&picture, type, 47, 33);
            file = saved(picture, params);
            const Loaded found(MemoryFile(file), row.format);
            ASSERT_EQ(found.result, tvkOk) << type << ", " << file.size() << " bytes";
            EXPECT_EQ(difference(picture, found, 0), "") << type;
        }
        EXPECT_EQ(Loaded(MemoryFile(file.substr(0, file.size() / 2)), row.format).result, tvkReadError);
        const Picture narrow(tvkTypeGrey, {{1}});
        EXPECT_EQ(tvkSave(MemoryFile().path().c_str(), &narrow, &params), tvkWriteError);
        expectCareful(file, row.format);
        install(row.library, "libflif");
        EXPECT_EQ(Loaded(MemoryFile(file), row.format).result, tvkNotRecognised);
    }
}

TEST_F(Hosts, PassTheOptionsToTheLuraCodecs)
{
    // Pairs of a property's number and the value that the codec must have been given. Properties
    // that are not listed are not checked. By ratio, 600 is a tenth of the picture's 50 * 40 * 3 =
    // 6000 bytes.
    const struct {
        const char *library, *format;
        void (*choose)(TVK_SAVE_PARAMS&);
        std::vector<std::pair<int, intptr_t>> properties;
    } cases[] = {
        {"lwf.so", "lwf", [](auto&) {}, {{1, 0}, {2, 1024}}},
        {"lwf.so", "lwf", [](auto& p) { p.LwfMode = tvkLwfByQuality; }, {{1, 0}, {2, 1023}}},
        {"lwf.so", "lwf", [](auto& p) { p.LwfMode = tvkLwfByRatio; }, {{1, 600}, {2, 1024}}},
        {"lwf.so", "lwf", [](auto& p) { p.LwfMode = tvkLwfBySize; }, {{1, 1024}}},
        {"ldf.so", "ldf", [](auto&) {}, {{18, 48}, {32, 34692}}},
        {"ldf.so", "ldf", [](auto& p) { p.LdfQuality = p.LdfSwitch = 0; }, {{18, 39}, {32, 0}}},
        {"ldf_jpm.so", "ldfjpm", [](auto&) {}, {{50, 0}, {53, 192}, {57, 48}}},
        {"ldf_jpm.so", "ldfjpm", [](auto& p) { p.JpmMode = p.JpmReductions[1] = 2; }, {{50, 9}, {57, 12}}},
        {"ldf_jpm.so", "ldfjpm", [](auto& p) { p.JpmQuality = 100; }, {{53, 0}, {57, 0}}},
    };
    Picture picture;
    paint(&picture, tvkTypeRgb, 50, 40);
    for (const auto& row : cases) {
        // The index of the row, since several rows share a library and format.
        SCOPED_TRACE(&row - cases);
        install(row.library);
        // Opens the library that the save uses, so that lastValueOf answers from what the save
        // left there. This has to follow install, which puts the library in place.
        const PluginFile codec(row.library, false);
        TVK_SAVE_PARAMS params = savingAs(row.format);
        row.choose(params);
        saved(picture, params);
        for (const auto& [property, value] : row.properties)
            EXPECT_EQ(codec.lookUp<intptr_t(int)>("lastValueOf")(property), value) << property;
    }
}

TEST_F(Hosts, AppendPagesToLuraDocuments)
{
    const Picture first(tvkTypeGrey, {{1, 2}}), second(tvkTypeGrey, {{3, 4, 5}}), refused(tvkTypeGrey, {{6}});
    for (const auto& [library, format] : {std::pair("ldf.so", "ldf"), std::pair("ldf_jpm.so", "ldfjpm")}) {
        SCOPED_TRACE(format);
        install(library);
        const TVK_SAVE_PARAMS params = savingAs(format);
        const MemoryFile file;
        // Both rounds write to the same file. The first ends with the refused page, and its error
        // must come back from closing too; the second creates the document anew over whatever is
        // left and succeeds.
        for (const auto& [last, result] : {std::pair(&refused, tvkWriteError), std::pair(&second, tvkOk)}) {
            tvkPageFile* pages;
            ASSERT_EQ(tvkFileCreate(&pages, file.path().c_str(), 2, &params), tvkOk);
            EXPECT_EQ(tvkFileAddPicture(pages, &first, nullptr), tvkOk);
            EXPECT_EQ(tvkFileAddPicture(pages, last, nullptr), result);
            EXPECT_EQ(tvkFileClose(pages), result);
        }
        // Pages count from zero, so this is the second one, three pixels wide where the first has
        // two.
        EXPECT_EQ(difference(second, Loaded(file, format, page(1)), 0), "");
    }
}

TEST_F(Hosts, LookForGhostscriptInOrder)
{
    typedef std::tuple<bool, std::string, std::string> Place;  // whether our own, the library, its files
    const auto locate = [] {
        std::string library, files;
        const bool isOwn = GSLocateDll(&library, &files);
        return Place(isOwn, library, files);
    };
    tvkSetPluginsPathname(folder.path().c_str());
    // Neither a copy of our own nor the variables are there yet, so this finds the Ghostscript
    // installed on the machine, which the test needs.
    const Place installed = locate();
    EXPECT_EQ(std::get<1>(installed).rfind("libgs.so.", 0), 0u);
    setenv("PEXOLT_GS_DLL", "/named/libgs.so", 1);
    // The library's variable alone changes nothing; both have to be set before they count.
    EXPECT_EQ(locate(), installed);
    setenv("PEXOLT_GS_LIB", "/named/lib", 1);
    EXPECT_EQ(locate(), Place(false, "/named/libgs.so", "/named/lib"));
    std::filesystem::create_directories(folder.file("gs/bin"));
    std::ofstream(folder.file("gs/bin/libgs.so")) << "library";
    // Our own copy goes before the variables, which are still set. Its folder of files is named
    // although only gs/bin was created.
    EXPECT_EQ(locate(), Place(true, folder.file("gs/bin/libgs.so"), folder.file("gs/lib")));
    // The environment belongs to the whole process and would reach later tests.
    unsetenv("PEXOLT_GS_DLL");
    unsetenv("PEXOLT_GS_LIB");
}

TEST_F(Hosts, TakeTheExtensionsOfAFilter)
{
    install("filter.spi");
    TVK_FORMATINFO info;
    tvkFormatGetInfo(tvkFormatGetIndex("susie"), &info);
    // The third place must hold an empty string, which leaves the comma at the end.
    EXPECT_EQ(std::string(info.Extensions[0]) + ',' + info.Extensions[1] + ',' + info.Extensions[2],
              "one,two,");
}

TEST_F(Hosts, WriteThroughAUserPlugin)
{
    install("writer.usr");
    const TVK_SAVE_PARAMS params = savingAs("user");
    // The plug-in gets the rows from the top, with the bytes of each pixel in reverse and no
    // padding: 1, 2, 3 arrives as 3, 2, 1.
    EXPECT_EQ(saved(Picture(tvkTypeRgb, {{1, 2, 3}, {4, 5, 6}}), params), bytes({3, 2, 1, 6, 5, 4}));
    for (const auto& [type, result] :
         {std::pair(tvkTypeRgb, tvkWriteError), std::pair(tvkTypeGrey, tvkWrongType)}) {
        Picture picture;
        paint(&picture, type, 2, 4);
        EXPECT_EQ(tvkSave(MemoryFile().path().c_str(), &picture, &params), result);
    }
}

TEST_F(Hosts, HandNewSurfacesToTexconv)
{
    const Picture picture(tvkTypeRgb, {{1, 2, 3}});
    std::ofstream(folder.file("result")) << saved(picture, savingAs("png"));
    // The mark lands at byte 84, in the place of the four-character code. No pixels follow, so the
    // picture can only come from the converter.
    std::ofstream(folder.file("a b.dds")) << "DDS " << std::string(80, 0) << "DX10";
    // The script takes exactly eight arguments and copies the result into the folder named by the
    // seventh. The space in the file's name would split an unquoted path into more arguments. The
    // stream closes at the end of the statement, before the script is run.
    std::ofstream(folder.file("texconv"))
        << "#!/bin/sh\n[ $# = 8 ] && cp " << folder.file("result") << " \"$7/a b.png\"";
    chmod(folder.file("texconv").c_str(), 0700);
    lookIn(folder.path().c_str());
    EXPECT_EQ(difference(picture, Loaded(folder.file("a b.dds"), nullptr), 0), "");
}

}  // namespace
