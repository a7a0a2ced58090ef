/*
 * Checks how the library loads PostScript, EPS and PDF input, from its size and page count to its
 * pixels, metadata and flags for damage. Small programs are put together as strings, stored
 * through MemoryFile or an ExchangeFolder and read back with tvkLoad. The rows hand finished files
 * and their expected pixels to the shared cases, while the tests set load parameters of their own.
 * A TVK_FILEINFO that a load has filled is released before the next one.
 */
#include <fstream>

#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"
#include "tests/support/memoryfile.h"

namespace {

const Colour red = {255, 0, 0, 255}, blue = {0, 0, 255, 255};

// Two fields, left red and right blue, over a box of 5 by 2 points whose corner lies at 300, 400.
const std::string fields = "1 0 0 setrgbcolor 300 400 2 2 rectfill 0 0 1 setrgbcolor 302 400 3 2 rectfill\n";
const std::vector<Colour> drawnFields = {red, red, blue, blue, blue, red, red, blue, blue, blue};
const std::string eps = "%!PS-Adobe-3.0 EPSF-3.0\n";
// The box is put off to the end, and the embedded document brings one of its own. Taking that one
// would give 9 by 9 pixels; the box in the trailer gives 305 - 300 = 5 by 402 - 400 = 2.
const std::string laterBox =
    "%%BoundingBox: (atend)\n%%BeginDocument: other\n%%BoundingBox: 0 0 9 9\n"
    "%%EndDocument\n" +
    fields + "%%Trailer\n%%BoundingBox: 300 400 305 402\n";

// The same picture on a page that is stored upright and shown turned by a quarter. The right field is a group
// of its own, in the colour that the page has set before.
std::string pdf(const std::string& entries = "")
{
    // References such as 2 0 R count on this order, as the loop below numbers the objects from 1.
    // The lengths 41 and 12 leave out the line break before endstream, and a changed stream needs
    // a new one.
    const std::string objects[] = {
        "<</Type /Catalog /Pages 2 0 R>>",
        "<</Type /Pages /Kids [3 0 R] /Count 1>>",
        "<</Type /Page /Parent 2 0 R /MediaBox [0 0 2 5] /Rotate 90 /Contents 4 0 R "
        "/Resources <</XObject <</Right 5 0 R>> >> " +
            entries + ">>",
        "<</Length 41>> stream\n1 0 0 rg 0 0 2 2 re f 0 0 1 rg /Right Do \nendstream",
        "<</Type /XObject /Subtype /Form /BBox [0 0 2 5] /Group <</S /Transparency /CS /DeviceRGB>> "
        "/Length 12>> stream\n0 2 2 3 re f\nendstream",
    };
    std::string file = "%PDF-1.4\n", places;
    int number = 0;
    for (const std::string& object : objects) {
        // The offset has to be taken before the object is appended. An entry of the table needs
        // exactly 20 bytes: the first object lies behind the 9 bytes of the header line and gives
        // 0000000009 00000 n, a space and a line break.
        const std::string place = std::to_string(file.size());
        places += std::string(10 - place.size(), '0') + place + " 00000 n \n";
        file += std::to_string(++number) + " 0 obj " + object + " endobj\n";
    }
    // The sum makes a new string, so file still ends where xref begins and its size is the right
    // startxref. Size 6 counts the free entry 0 and the five objects.
    return file + "xref\n0 6\n0000000000 65535 f \n" + places +
           "trailer <</Size 6 /Root 1 0 R>>\nstartxref\n" + std::to_string(file.size()) + "\n%%EOF\n";
}

// A TIFF file of one grey pixel behind a program that draws nothing.
std::string withPreview()
{
    // The pixel 90 lies at offset 8, and a zero behind it lets the directory start at the even
    // offset 10. The entries must stand in rising order of their tags; 273 points back to the
    // pixel.
    std::string tiff = "II*" + bytes({0}) + le32(10) + bytes({90, 0}) + le16(6);
    for (const auto& [tag, value] : {std::pair(256, 1), {257, 1}, {258, 8}, {262, 1}, {273, 8}, {279, 1}})
        tiff += le16(tag) + le16(3) + le32(1) + le32(uint32_t(value));
    tiff += le32(0);
    // The header of 32 bytes places the program first and the TIFF file directly behind it. The
    // two zero words say that there is no metafile, and 255, 255 that there is no checksum.
    const uint32_t headerSize = 32, length = uint32_t(eps.size());
    return be32(0xC5D0D3C6) + le32(headerSize) + le32(length) + le32(0) + le32(0) +
           le32(headerSize + length) + le32(uint32_t(tiff.size())) + bytes({255, 255, 0, 0}) + eps + tiff;
}

// In the last row the program draws nothing, so the level 90 can come only from the TIFF preview.
// UserUnit 2 doubles the size of the PDF page, yet 5 by 2 pixels are still expected.
const CaseRows rows({}, {
                            {"eps", "box at the end", eps + laterBox, tvkTypeRgb, 5, 2, drawnFields, true},
                            {"ps", "a drawing that doesn't show its page",
                             "%!PS-Adobe-2.0\n%%BoundingBox: 300 400 305 402\n" + fields, tvkTypeRgb, 5, 2,
                             drawnFields, true},
                            {"pdf", "turned page", pdf(), tvkTypeRgb, 5, 2, drawnFields, true},
                            {"pdf", "larger units", pdf("/UserUnit 2"), tvkTypeRgb, 5, 2, drawnFields, true},
                            {"epsp",
                             "preview",
                             withPreview(),
                             tvkTypeGrey,
                             1,
                             1,
                             {{90, 90, 90, 255}},
                             false,
                             tvkPictureHoldsMore},
                        });

struct SizeCase {
    const char* what;
    std::string text;
    int dpi, width, height;
};

TEST(Ghostscript, KnowsTheSizeBeforeItDraws)
{
    const std::string box = "%!PS-Adobe-3.0\n%%BoundingBox: 0 0 100 50\n";
    // Points become pixels by dpi / 72, rounded: 100 * 300 / 72 = 416.7 gives 417, and 50 * 300 /
    // 72 = 208.3 gives 208. At a dpi of 0 the pixel counts in ImageData win over the box. A
    // missing or impossible box falls back to 612 by 792.
    const SizeCase cases[] = {
        {"no box", "%!\n", 72, 612, 792},
        {"points", box, 72, 100, 50},
        {"resolution", box, 300, 417, 208},
        {"picture of a paint program",
         eps + "%%BoundingBox: 0 0 288 192\r%%HiResBoundingBox: 0 0 288 192\r%ImageData: 1200 800 8 3\r", 0,
         1200, 800},
        {"box without end", "%!\n%%BoundingBox: 0 0 1e300 nan\n", 72, 612, 792},
        {"end mark of the last job", "\4" + box, 72, 100, 50},
    };
    for (const SizeCase& row : cases) {
        SCOPED_TRACE(row.what);
        const MemoryFile file(row.text);
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Format = int16_t(tvkFormatGetIndex("ps"));
        params.PostscriptDpi = int16_t(row.dpi);
        TVK_FILEINFO info;
        ASSERT_EQ(tvkLoad(file.path().c_str(), nullptr, &params, &info), tvkOk);
        EXPECT_EQ(info.Width, row.width);
        EXPECT_EQ(info.Height, row.height);
        tvkFileInformationFree(&info);
    }
}

TEST(Ghostscript, DeliversThePageAndItsMetadata)
{
    // BeginPhotoshop announces 4 bytes but the hex digits hold 5, so the last one must be left
    // out.
    std::string text =
        "%!PS-Adobe-3.0\n%%Pages: 3\n%%BoundingBox: 300 0 306 4\n%BeginPhotoshop: 4\n% 3842494D00\n"
        "%EndPhotoshop\n";
    for (const char* colour : {"1 0 0", "0 0 1", "0 1 0"})
        text += std::string(colour) + " setrgbcolor 300 0 6 4 rectfill showpage\n";
    const MemoryFile file(text);
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("ps"));
    params.Flags = tvkLoadMetadata | tvkLoadComments;
    params.ImageWanted = 1;
    Picture page;
    TVK_FILEINFO info;
    ASSERT_EQ(tvkLoad(file.path().c_str(), &page, &params, &info), tvkOk);
    EXPECT_EQ(info.NumberOfImages, 3);
    EXPECT_EQ(info.Comment, nullptr);
    EXPECT_EQ(colourAt(page, 2, 2), blue);
    const _tvk_metadatentry* const iptc = tvkMetadataGetConst(page.Metadata, tvkMetaIptc);
    ASSERT_TRUE(iptc);
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(iptc->Data), size_t(iptc->Size)),
              std::string("Photoshop 3.0\0"
                          "8BIM",
                          18));
    tvkFileInformationFree(&info);
}

TEST(Ghostscript, FindsEveryPage)
{
    const std::string head = "%!PS-Adobe-3.0\n%%BoundingBox: 0 0 6 4\n";
    std::string pages;
    for (const char* colour : {"0 1 0", "0 0 1", "1 0 0"})
        pages += std::string(colour) + " setrgbcolor 0 0 6 4 rectfill showpage\n";
    const ExchangeFolder folder;
    // The temporary stream closes at the end of the statement, so the file is complete before gs
    // opens it.
    std::ofstream(folder.file("plain")) << head + pages;
    run("gs", {"-sDEVICE=ps2write", "-g60x40", "-o", "own", "plain"}, folder);
    // This program goes on showing pages forever. The load must still return, count 3 and not call
    // the picture incomplete.
    std::ofstream(folder.file("endless")) << head + pages + "{showpage} loop";
    const struct {
        const char* file;
        uint32_t flags;
    } cases[] = {{"plain", 0}, {"own", 0}, {"own", tvkLoadCmyk}, {"endless", 0}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.file);
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Format = int16_t(tvkFormatGetIndex("ps"));
        params.Flags = row.flags;
        params.ImageWanted = 1;
        Picture page;
        TVK_FILEINFO info;
        ASSERT_EQ(tvkLoad(folder.file(row.file).c_str(), &page, &params, &info), tvkOk);
        const Colour found = colourAt(page, 2, 2);
        // Through CMYK the blue need not come back exactly, so it has only to outweigh red and
        // green together.
        EXPECT_GT(found[2], found[0] + found[1]) << "blue";
        EXPECT_EQ(info.NumberOfImages, 3);
        EXPECT_FALSE(info.PictureFlags & tvkPictureIncomplete);
        tvkFileInformationFree(&info);
    }
}

TEST(Ghostscript, AdmitsDamage)
{
    const std::string whole = saved({"pdf", tvkTypeRgb});
    EXPECT_TRUE(loadsWith(tvkPictureFiner, MemoryFile(whole).path(), "pdf"));
    EXPECT_FALSE(loadsWith(tvkPictureIncomplete, MemoryFile(whole).path(), "pdf"));
    EXPECT_TRUE(loadsWith(tvkPictureIncomplete, MemoryFile(whole.substr(0, whole.size() / 2)).path(), "pdf"));
    EXPECT_TRUE(loadsWith(tvkPictureIncomplete, MemoryFile("%!\nshowpage 0 0 9 9 rectfi").path(), "ps"));
}

TEST(Ghostscript, KnowsDocumentsWithoutTheirEnd)
{
    // The web page contains "50 obj", which resembles the start of a PDF object but is none.
    const std::string whole = pdf(), page = "<html>50 objects</html>";
    const struct {
        const char* what;
        std::string file;
        bool isCut;
    } cases[] = {
        {"padding", whole + std::string(1000, '\0'), false},
        {"a web page behind it", whole + page, false},
        {"a cut end", whole.substr(0, whole.find("startxref")), true},
        {"a later part without its end", whole + "6 0 obj <</Type /Page", true},
    };
    for (const auto& row : cases)
        EXPECT_EQ(loadsWith(tvkPictureIncomplete, MemoryFile(row.file).path(), "pdf"), row.isCut) << row.what;
}

TEST(Ghostscript, StopsWhenTold)
{
    // The program has no end of its own; the nonzero answer of Progress has to bring the load
    // back.
    const MemoryFile file("%!\n{} loop\n");
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("ps"));
    params.Progress = [](int, int, void*) { return 1; };
    Picture page;
    EXPECT_EQ(tvkLoad(file.path().c_str(), &page, &params, nullptr), tvkStopped);
}

}  // namespace
