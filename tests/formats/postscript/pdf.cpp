/*
 * Checks the writing of PDF documents, mainly by letting other programs draw them. The fixture Pdf
 * holds a folder and save parameters; a test writes the document to path(), calls draw() and
 * compares the page-N.ppm files with its pictures. Pages that are to match pixel by pixel are
 * given 72 dpi, since draw() makes one pixel of a point. A last test looks at the line breaks of
 * ASCII85 directly.
 */
#include "libtvk/formats/postscript/pdfcoding.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"

namespace {

void flate(TVK_SAVE_PARAMS& params)
{
    params.Compression = PdfFlate;
}

const CaseRows rows(
    {
        {"pdf", tvkTypeRgba, 5, 3, 0, flate, 256, 0, true},
        {"pdf", tvkTypePalette, 5, 3, 0, flate, 256, 0, true},
    },
    {});

class Pdf : public testing::Test {
protected:
    Pdf() { tvkDefaultSaveParams(&params), params.Format = int16_t(tvkFormatGetIndex("pdf")); }

    // Parentheses and the backslash have a meaning of their own in PDF strings, and the path must
    // also pass through the command lines of three programs.
    std::string path() const { return folder.file("document (ü\\).pdf"); }
    // The pages as other programs show them, one pixel a point.
    void draw()
    {
        // The order matters little, but the tests read only what gs draws, as page-1.ppm and so
        // on. The files of pdftoppm, named other, just have to come about.
        run("qpdf", {"--check", path()}, folder);
        run("pdftoppm", {path(), "other"}, folder);
        run("gs",
            {"-dSAFER", "-dNOPAUSE", "-dBATCH", "-sDEVICE=ppmraw", "-r72", "-sOutputFile=page-%d.ppm",
             path()},
            folder);
    }

    ExchangeFolder folder;
    TVK_SAVE_PARAMS params;
};

TEST_F(Pdf, ShowsPicturesOfAllTypesInEachCoding)
{
    const int types[] = {tvkTypeBit, tvkTypeGrey, tvkTypePalette, tvkTypeRgb, tvkTypeBgr, tvkTypeCmyk};
    // This counts on codings that run from 0 to PdfDct without a gap. Page i then has type i /
    // filters and coding i % filters.
    const int filters = PdfDct + 1;
    std::vector<Picture> expected(std::size(types) * filters);
    const int count = int(expected.size());
    params.Quality = 100;
    params.SubSampling = 2;  // none
    tvkPageFile* pages;
    ASSERT_EQ(tvkFileCreate(&pages, path().c_str(), count, &params), tvkOk);
    for (int i = 0; i < count; ++i) {
        Picture& picture = expected[size_t(i)];
        paint(&picture, types[i / filters], 147, 133);
        picture.Xdpi = picture.Ydpi = 72;
        params.Compression = int16_t(i % filters);
        EXPECT_EQ(tvkFileAddPicture(pages, &picture, &params), tvkOk);
    }
    ASSERT_EQ(tvkFileClose(pages), tvkOk);
    draw();
    for (int i = 0; i < count; ++i) {
        SCOPED_TRACE("type " + std::to_string(types[i / filters]) + ", filter " +
                     std::to_string(i % filters));
        Picture found;
        load(folder.file(("page-" + std::to_string(i + 1) + ".ppm").c_str()), "ppm", &found);
        // JPEG loses something even at quality 100 without subsampling, so its pages may differ by
        // up to 10. The other codings must give back the exact pixels.
        EXPECT_EQ(difference(expected[size_t(i)], found, i % filters == PdfDct ? 10 : 0), "");
    }
}

TEST_F(Pdf, KeepsTransparency)
{
    Picture picture(tvkTypeRgba, {{200, 0, 0, 255, 200, 0, 0, 0}}), found;
    for (const int filter : {PdfAscii85, PdfFlate, PdfDct}) {
        params.Compression = int16_t(filter);
        ASSERT_EQ(tvkSave(path().c_str(), &picture, &params), tvkOk);
        draw();
        Picture page;
        load(folder.file("page-1.ppm"), "ppm", &page);
        EXPECT_NEAR(colourAt(page, 0, 0)[0], 200, 2);
        EXPECT_NEAR(colourAt(page, 0, 0)[1], 0, 2);
        // The clear pixel shows the bare white page, without tolerance: an alpha of 1 instead of 0
        // would already pull green down to 254.
        EXPECT_EQ(colourAt(page, 1, 0), (Colour{255, 255, 255, 255}));
    }
}

// A picture that cannot be written, or has never come, leaves a document without its page.
TEST_F(Pdf, HoldsThePagesThatCame)
{
    Picture first, second, found;
    paint(&first, tvkTypeGrey, 30, 20);
    paint(&second, tvkTypeRgb, 40, 25);
    first.Xdpi = first.Ydpi = second.Xdpi = second.Ydpi = 72;
    tvkPageFile* pages;
    ASSERT_EQ(tvkFileCreate(&pages, path().c_str(), 4, &params), tvkOk);
    EXPECT_EQ(tvkFileAddPicture(pages, &first, nullptr), tvkOk);
    // The work may begin and is stopped once done is above 10. Four pages were announced, and the
    // two that came must make a readable document, with second as page 2.
    params.Progress = [](int done, int, void*) { return int(done > 10); };
    EXPECT_EQ(tvkFileAddPicture(pages, &first, &params), tvkStopped);
    EXPECT_EQ(tvkFileAddPicture(pages, &second, nullptr), tvkOk);
    EXPECT_EQ(tvkFileClose(pages), tvkOk);
    draw();
    load(folder.file("page-2.ppm"), "ppm", &found);
    EXPECT_EQ(difference(second, found, 0), "");

    TVK_LOAD_PARAMS wanted;
    TVK_FILEINFO info;
    tvkDefaultLoadParams(&wanted);
    wanted.ImageWanted = 1;
    Picture read;
    ASSERT_EQ(tvkLoad(path().c_str(), &read, &wanted, &info), tvkOk);
    EXPECT_EQ(info.NumberOfImages, 2);
    EXPECT_EQ(difference(second, read, 0), "");
    tvkFileInformationFree(&info);
}

TEST(Ascii85, BreaksLinesWhereNoCommentBegins)
{
    // The last group gives "!!%!!", in the middle of which the line ends.
    const std::string data = std::string(4 * 14, '\1') + bytes({0, 0, 0x70, 0xE4});
    // 14 groups of 4 bytes give 70 characters. The last group is 0x70E4 = 28900 = 4 * 85 * 85, so
    // its middle digit is 4, written as %. The line must end behind that character, as a line that
    // begins with % could pass for a comment.
    ByteWriter out;
    tvkPutAscii85(out, reinterpret_cast<const unsigned char*>(data.data()), data.size());
    const std::string text(reinterpret_cast<const char*>(out.data()), out.size());
    EXPECT_EQ(text.substr(70), "!!%\n!!~>\n");
}

}  // namespace
