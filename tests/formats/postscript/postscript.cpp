/*
 * Checks that gs draws a saved PostScript file pixel by pixel like the picture it came from.
 */
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"

namespace {

const CaseRows rows({{"ps", tvkTypePalette, 5, 3, 0, {}, 256, 0, true}}, {});

TEST(Postscript, ShowsThePicture)
{
    const ExchangeFolder folder;
    // If this name reached the program unchanged, its second line would run as the command quit
    // and end the drawing early.
    const std::string path = folder.file("a\nquit\n.ps");
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("ps"));
    for (const int type : {int(tvkTypeBit), int(tvkTypeGrey), int(tvkTypePalette), int(tvkTypeBgr)}) {
        SCOPED_TRACE(type);
        Picture expected, found;
        paint(&expected, type, 47, 33);
        expected.Xdpi = 144;
        expected.Ydpi = 72;
        ASSERT_EQ(tvkSave(path.c_str(), &expected, &params), tvkOk);
        // The page has 47 by 33 device pixels at the resolution of the picture, so one pixel falls
        // on one.
        run("gs",
            {"-q", "-dSAFER", "-dNOPAUSE", "-sDEVICE=ppmraw", "-g47x33", "-r144x72", "-sOutputFile=page",
             path, "-c", "showpage", "quit"},
            folder);
        load(folder.file("page"), "ppm", &found);
        EXPECT_EQ(difference(expected, found, 0), "");
    }
}

}  // namespace
