/*
 * Loads small SVG drawings through tvkLoad and checks size, pixels, flags and result code. The
 * fixture writes each drawing under one name in a temporary folder and loads it twice, with a
 * picture to fill and without one, so that a full load can be compared with a request for
 * information alone. Links in the drawings are relative to that place. One test lowers the global
 * tvkMemoryLimit and puts it back before it ends.
 */
#include <unistd.h>

#include <chrono>

#include "libtvk/api/library.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/process/confinement.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"
#include "tests/formats/tifffile.h"
#include "tests/support/files.h"

namespace {

const Colour red = {255, 0, 0, 255}, blue = {0, 0, 255, 255};

// Both namespaces are declared here, so that contents can use xi:include as it stands. The
// attributes go into the tag unchanged.
std::string svg(const std::string& attributes, const std::string& content)
{
    return "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xi='http://www.w3.org/2001/XInclude' " +
           attributes + '>' + content + "</svg>";
}

const CaseRows rows({}, {{"svg",
                          "two squares",
                          svg("width='2' height='1'",
                              "<rect width='1' height='1' fill='#f00'/>"
                              "<rect x='1' width='1' height='1' fill='#00f'/>"),
                          tvkTypeRgb,
                          2,
                          1,
                          {red, blue},
                          true}});

Bytes gzipped(const Bytes& data)
{
    libdeflate_compressor* const packer = libdeflate_alloc_compressor(1);
    // The bound is the largest size the packed data can take, so the compressor has room enough.
    // It returns the bytes written, and resize cuts off the rest.
    Bytes packed(libdeflate_gzip_compress_bound(packer, data.size()), '\0');
    packed.resize(libdeflate_gzip_compress(packer, data.data(), data.size(), &packed[0], packed.size()));
    libdeflate_free_compressor(packer);
    return packed;
}

class Svg : public testing::Test {
protected:
    struct Result {
        short load = 0, information = 0;
        Picture picture;
        TVK_FILEINFO info = {}, infoOnly = {};
        ~Result()
        {
            tvkFileInformationFree(&info);
            tvkFileInformationFree(&infoOnly);
        }
    };

    // Overwrites the same file on each call, so a link to drawing.svg means the drawing itself.
    // The second tvkLoad gets no picture and fills infoOnly; both calls share the parameters,
    // including the progress function.
    void load(const std::string& content, Result* result, tvkProgress progress = nullptr) const
    {
        const std::string path = folder.file("a/drawing.svg");
        writeFile(path, content);
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Progress = progress;
        result->load = tvkLoad(path.c_str(), &result->picture, &params, &result->info);
        result->information = tvkLoad(path.c_str(), nullptr, &params, &result->infoOnly);
    }

    Svg() { std::filesystem::create_directories(folder.file("a/b")); }

    const TemporaryFolder folder;
};

TEST_F(Svg, HaveTheSizeOfTheirDrawing)
{
    // Absolute units count 96 pixels to the inch: 36pt is 36 * 96 / 72 = 48, and 10mm is 37.8,
    // rounded up to 38. A fraction as small as 0.00000001 is dropped, but 10.001 becomes 11. A
    // missing side follows from the viewBox: width 50 with a box of 100 x 200 gives 50 * 200 / 100
    // = 100. Styles win over attributes, while stroke-width and line-height must not be taken for
    // width and height.
    const struct {
        const char* attributes;
        int width, height;
        const char* style = "";
    } cases[] = {
        {"width='50' height='20'", 50, 20},
        {"width='2in' height=' 36pt '", 192, 48},
        {"width='10mm' height='25.4mm'", 38, 96},
        {"width='10.001' height='10.00000001'", 11, 10},
        {"width='50' viewBox='0 0 100 200'", 50, 100},
        {"width='100%' height='20' viewBox='0 0 100 50'", 40, 20},
        {"width='100%' height='100%' viewBox='-5,-5 100.2,50'", 101, 50},
        {"viewBox='0 0 100 50'", 100, 50},
        {"width='10' height='10' style='stroke-width: 3'", 10, 10},
        // Only the drawing tells.
        {"", 33, 44},
        {"width='100%' height='100%'", 33, 44},
        {"width='2em' height='9'", 24, 9},
        {"width='10' height='10' style='width: 40px'", 40, 10},
        {"width='10' height='10'", 10, 30, "svg { line-height: 3; height: 30px }"},
        {"width='20' height='+10'", 20, 10},
    };
    for (const auto& c : cases) {
        Result found;
        // The document type holds an apostrophe and a > inside a comment, and an svg tag inside an
        // entity. A plain search for the first such tag would find 3 x 3.
        load("<!DOCTYPE svg [<!-- it's > --> <!ENTITY a '<svg width=\"3\" height=\"3\">'>]>" +
                 svg(c.attributes,
                     "<style>" + std::string(c.style) + "</style><rect width='33' height='44'/>"),
             &found);
        SCOPED_TRACE(c.attributes);
        for (const TVK_FILEINFO* const info : {&found.info, &found.infoOnly}) {
            EXPECT_EQ(info->Width, c.width);
            EXPECT_EQ(info->Height, c.height);
            EXPECT_EQ(info->Compression, 0);
            EXPECT_STREQ(info->Description, "SVG");
        }
        EXPECT_EQ(found.picture.Width, c.width);
    }
}

// A file that the drawing must not read would cover the blue.
TEST_F(Svg, ShowOnlyPicturesAtOrBelowTheirPlace)
{
    if (!tvkCanConfine())
        GTEST_SKIP();
    const std::string png = saved({"png", tvkTypeRgb, 16, 16});
    for (const char* const name : {"outside.png", "a/beside.png", "a/b/below.png", "a/a b%#\xC3\xA9&.png"})
        writeFile(folder.file(name), png);
    writeFile(folder.file("a/notes.png"), "\xE2\x96\x88\xE2\x96\x88");  // full blocks
    writeFile(folder.file("a/shape.svg"),
              svg("width='9' height='9'", "<rect id='r' width='9' height='9' fill='#f00'/>"));
    // The target is resolved from the folder of the link, a, and so names the file one level up,
    // although the link itself lies beside the drawing.
    ASSERT_EQ(symlink("../outside.png", folder.file("a/link.png").c_str()), 0);

    const auto image = [](const std::string& link) {
        return "<image href='" + link + "' width='9' height='9' preserveAspectRatio='none'/>";
    };
    const auto text = [](const std::string& link) {
        return "<text y='9' font-size='20' fill='#f00'><xi:include parse='text' href='" + link + "'/></text>";
    };
    // The fourth link is decoded twice: XML resolves &#xE9; and &amp; first, then %25 and %23
    // become % and #, which gives the name of a file written above. holdsMore is expected for
    // pictures that could not be shown, but not for a drawing that links to itself or for included
    // text alone.
    const struct {
        std::string content;
        bool isShown, holdsMore;
    } cases[] = {
        {image("beside.png"), true, false},
        {image("b/../b/below.png"), true, false},
        {image("b\\below.png"), true, false},
        {image("a b%25%23&#xE9;&amp;.png"), true, false},
        {image("file://" + folder.file("a/beside.png")), true, false},
        {image("shape.svg"), true, false},
        {"<use href='shape.svg#r'/>", true, false},
        {image("../outside.png"), false, true},
        {image(folder.file("outside.png")), false, true},
        {image("link.png"), false, true},
        {image("notes.png"), false, true},
        {image("missing.png"), false, true},
        {image("drawing.svg"), false, false},  // itself
        {text("notes.png") + image("notes.png"), false, true},
        {text("/etc/passwd"), false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        Result found;
        load(svg("width='9' height='9'", "<rect width='9' height='9' fill='#00f'/>" + c.content), &found);
        if (found.load != tvkOk)  // some versions of the program refuse the whole drawing
            continue;
        EXPECT_EQ(colourAt(found.picture, 4, 4) != blue, c.isShown);
        EXPECT_EQ(bool(found.info.PictureFlags & tvkPictureHoldsMore), c.holdsMore);
    }
}

std::string wide(const std::string& text)
{
    // Each letter gets a zero byte in front, which is big-endian UTF-16 as long as the text is
    // ASCII: 'A' becomes 00 41.
    std::string letters;
    for (const char letter : text)
        letters += {'\0', letter};
    return letters;
}

TEST_F(Svg, KeepTheirFileIfTheyShowMoreThanIsDrawn)
{
    const std::string size = "width='9' height='9'", page = "<foreignObject><p>Words</p></foreignObject>";
    // Foreign content counts when it is not empty and asks for XHTML or for no extension, also
    // under another prefix or with a substitute in a switch. A percentage inside a symbol counts
    // unless the symbol has a viewBox to refer to. The same words in a comment, an id or plain
    // text do not count. UTF-16 is expected to count even for an empty drawing.
    const struct {
        std::string drawing;
        bool holdsMore;
    } cases[] = {
        {svg(size, page), true},
        {svg(size, "<switch>" + page + "<text>Wor...</text></switch>"), true},
        {"<s:svg xmlns:s='http://www.w3.org/2000/svg' " + size +
             "><s:foreignObject>a</s:foreignObject></s:svg>",
         true},
        {svg(size, "<foreignObject requiredExtensions='http://www.w3.org/1999/xhtml'>a</foreignObject>"),
         true},
        {svg(size, "<style/>" + page), true},
        {svg(size + " style='color: var(--ink, red)'", ""), true},
        {svg(size, "<rect fill='var(--ink)'/>"), true},
        {svg(size, "<style>rect { fill: var( --ink ) }</style>"), true},
        {svg(size, "<rect style='fill: light-dark(#fff, #000)'/>"), true},
        {svg(size, "<text><textPath href='#a'>Words</textPath></text>"), true},
        {svg(size, "<g visibility='hidden'/><script>show()</script>"), true},
        {svg(size, "<script href='show.js'/>"), true},
        {svg(size, "<symbol id='a'><image width='100%' height='100%'/></symbol>"), true},
        {svg(size, "<symbol id='a'><g><rect style='width: 50%'/></g></symbol>"), true},
        {"\xFE\xFF" + wide(svg(size, "")), true},
        {svg(size, "<foreignObject requiredExtensions='http://example.org/'>private</foreignObject>"), false},
        {svg(size, "<foreignObject/><foreignObject></foreignObject>"), false},
        {svg(size, "<script/>"), false},
        {svg(size, "<symbol id='a'><image width='9'/></symbol><image width='100%'/>"), false},
        {svg(size, "<symbol id='a' viewBox='0 0 9 9'><rect width='50%' height='9'/></symbol>"), false},
        {svg(size, "<text id='var(x)'>var(--x)</text><!--" + page + "-->"), false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.drawing);
        Result found;
        load(c.drawing, &found);
        EXPECT_EQ(found.load, tvkOk);
        EXPECT_EQ(bool(found.info.PictureFlags & tvkPictureHoldsMore), c.holdsMore);
    }
}

TEST_F(Svg, BombsAreRefused)
{
    // Each level repeats the one before: six uses make 6^19, about 6 * 10^14 squares, and four
    // entities make 4^19, about 2.7 * 10^11 letters, from a few kilobytes of source.
    std::string nested = "<g id='a0'><rect width='1' height='1'/></g>", entities = "<!ENTITY a0 'x'>";
    for (int i = 1; i < 20; ++i) {
        const std::string name = 'a' + std::to_string(i),
                          use = "<use href='#a" + std::to_string(i - 1) + "'/>",
                          entity = "&a" + std::to_string(i - 1) + ';';
        nested += "<g id='" + name + "'>" + use + use + use + use + use + use + "</g>";
        entities += "<!ENTITY " + name + " '" + entity + entity + entity + entity + "'>";
    }
    const std::string size = "width='9' height='9'";
    std::string open;
    while (open.size() < 2 << 20)
        open += "<style>";
    // The limit is global, so the old value is kept and set again at the end. The checks in
    // between are EXPECT, because a failed ASSERT would return early and leave 64 MiB for the
    // tests that follow.
    const int64_t usualLimit = std::exchange(tvkMemoryLimit, 64 << 20);
    // A million by one pixels would need only some megabytes, so that drawing is refused as
    // corrupt and not for memory.
    const std::pair<std::string, short> cases[] = {
        {svg("width='1000000' height='1000000'", ""), tvkNoMemory},
        {svg("width='1000000' height='1'", ""), tvkCorrupt},
        {svg("width='1e300' height='1e300'", ""), tvkNoMemory},
        {svg(size, nested), tvkCorrupt},
        {"<!DOCTYPE svg [" + entities + "]>" + svg(size, "<text>&a19;</text>"), tvkCorrupt},
        {svg(size, open), tvkCorrupt},
        {gzipped(std::string(5 << 20, ' ')), tvkNoMemory},
    };
    for (const auto& [content, result] : cases) {
        Result found;
        load(content, &found);
        EXPECT_EQ(found.load, result) << content.substr(0, 200);
    }
    tvkMemoryLimit = usualLimit;
}

TEST_F(Svg, EndWhenTheLoadIsStopped)
{
    // Two billion octaves for each of 25 million pixels would not end in any reasonable time, so
    // the load has to end through the progress function, which returns 1 at every call.
    const std::string endless =
        "<filter id='f'><feTurbulence baseFrequency='1' numOctaves='2000000000'/></filter>"
        "<rect width='5000' height='5000' filter='url(#f)'/>";
    const auto begin = std::chrono::steady_clock::now();
    Result found;
    load(svg("", endless), &found, [](int, int, void*) { return 1; });
    EXPECT_EQ(found.load, tvkStopped);
    EXPECT_EQ(found.information, tvkStopped);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(15));
}

}  // namespace
