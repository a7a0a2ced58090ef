// The simple formats in both directions with ImageMagick and Netpbm: a reader and a writer that share a
// mistake would still agree with each other.
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"

namespace {

// A failed assertion leaves only this function. The calling test is marked as failed but goes on.
void save(const std::string& path, const char* format, const Picture& picture, bool coded)
{
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex(format));
    // One switch turns on run lengths, interlacing and text output together, so that the caller
    // need not know which of them a format has.
    params.Compression = params.Interlaced = params.PnmAscii = coded;
    ASSERT_EQ(tvkSave(path.c_str(), &picture, &params), tvkOk);
}

// One conversion by another program. The members with defaults come last, so that a row names only
// what differs, up to the last value it has to change.
struct Exchange {
    const char* format;
    const char* command;  // from standard input to standard output
    int type;
    // Passed to paint(), to limit a palette picture to what the format or the program can hold.
    int colours = 256;
    // The difference allowed in the comparison. It is 0 unless the format itself loses something:
    // with 5 bits a channel the steps are 8 wide, so a value cut down to 5 bits is off by up to 7.
    int tolerance = 0;
    int width = 47, height = 33;

    std::string what() const
    {
        return std::string(format) + ", type " + std::to_string(type) + ": " + command;
    }
};

// Our writer is checked by a foreign reader. The program turns our file into PNM or PNG, which we
// load and compare with the painted picture. Each row runs plain and coded.
TEST(OtherPrograms, ReadOurFiles)
{
    const Exchange rows[] = {
        {"gif", "giftopnm", tvkTypePalette, 256, 0, 301, 211},
        {"gif", "convert gif:- pnm:-", tvkTypeBit},
        {"bmp", "bmptopnm", tvkTypePalette, 16},
        {"bmp", "convert bmp:- pnm:-", tvkTypePalette},
        {"bmp", "convert bmp:- png:-", tvkTypeRgba},
        {"bmp565", "convert bmp:- pnm:-", tvkTypeRgb, 256, 7},
        {"tga", "tgatoppm", tvkTypePalette},
        {"tga", "convert tga:- png:-", tvkTypeRgba},
        {"iff", "ilbmtoppm", tvkTypePalette, 20},
        {"iff", "ilbmtoppm", tvkTypeRgb},
        {"pcx", "convert pcx:- -depth 8 ppm:-", tvkTypePalette, 16},
        {"dcx", "convert dcx:- pnm:-", tvkTypeRgb},
        {"ico", "winicontopam", tvkTypePalette, 3},
        {"ico", "convert ico:- png:-", tvkTypeRgba},
        {"xpm", "xpmtoppm", tvkTypePalette},
        {"xbm", "xbmtopbm", tvkTypeBit},
        {"pnm", "pamtopnm", tvkTypeBit},
        {"dds", "convert dds:- png:-", tvkTypeRgba, 256, 40, 64, 32},
    };
    for (const Exchange& row : rows)
        for (const bool coded : {false, true}) {
            SCOPED_TRACE(row.what() + (coded ? ", coded" : ""));
            // A new folder for each round, so that a `theirs` from an earlier round cannot pass
            // for the result of a program that wrote nothing.
            const ExchangeFolder folder;
            Picture expected, found;
            paint(&expected, row.type, row.width, row.height, row.colours);
            save(folder.file("ours"), row.format, expected, coded);
            // The commands here are single programs, so the redirections can simply be put behind
            // them.
            run("sh", {"-c", std::string(row.command) + " <ours >theirs"}, folder);
            // No parameters are given, so the library has to find out by itself whether it got PNM
            // or PNG.
            ASSERT_EQ(tvkLoad(folder.file("theirs").c_str(), &found, nullptr, nullptr), tvkOk);
            EXPECT_EQ(difference(expected, found, row.tolerance), "");
        }
}

// The other direction: our PNG is the source, a foreign program writes the format under test, and
// we read that. A fault in our PNG writer would therefore show up here as well.
TEST(OtherPrograms, WriteFilesThatWeRead)
{
    const Exchange rows[] = {
        {"gif", "convert - -interlace GIF gif:-", tvkTypePalette, 256, 0, 301, 211},
        {"gif", "pngtopnm | pamtogif -noclear", tvkTypePalette, 100, 0, 301, 211},
        {"bmp", "convert - bmp:-", tvkTypePalette},
        {"bmp", "convert - bmp:-", tvkTypeRgba},
        {"bmp", "convert - -define bmp:subtype=RGB565 bmp:-", tvkTypeRgb, 256, 8},
        {"bmp", "pngtopnm | ppmtobmp -os2", tvkTypePalette, 16},
        {"tga", "convert - -orient TopLeft -compress RLE tga:-", tvkTypeRgba},
        {"tga", "pngtopnm | ppmtotga", tvkTypePalette},
        {"iff", "pbmmake 47 33 >mask; pngtopnm | ppmtoilbm -mmethod maskplane -maskfile mask", tvkTypePalette,
         20},
        {"iff", "pngtopnm | ppmtoilbm -24force", tvkTypeRgb},
        {"pcx", "pngtopnm | ppmtopcx", tvkTypePalette, 7},
        {"pcx", "pngtopnm | ppmtopcx", tvkTypePalette, 2},
        {"pcx", "pngtopnm | ppmtopcx", tvkTypeBit},
        {"dcx", "convert - dcx:-", tvkTypeRgb},
        {"pict", "convert - pict:-", tvkTypeRgb},
        {"pict", "convert - pict:-", tvkTypeRgba, 256, 0, 60},  // rows of 201 to 250 bytes
        {"pict", "pngtopnm | ppmtopict", tvkTypePalette, 256, 0, 230},
        {"xpm", "convert - xpm:-", tvkTypePalette},
        {"xbm", "pngtopnm | pbmtoxbm -x10", tvkTypeBit},
        {"pnm", "pngtopnm -plain", tvkTypeBit},
        {"pam", "convert - -depth 16 pam:-", tvkTypeRgba},
        {"dds", "convert - -define dds:compression=none dds:-", tvkTypeRgba},
        {"dds", "convert - -define dds:compression=dxt1 dds:-", tvkTypeRgb, 256, 40},
    };
    for (const Exchange& row : rows) {
        SCOPED_TRACE(row.what());
        const ExchangeFolder folder;
        Picture expected, found;
        paint(&expected, row.type, row.width, row.height, row.colours);
        // PNG serves only as the carrier here, so it is written once, without the coded options.
        save(folder.file("ours"), "png", expected, false);
        // The parentheses give `ours` to the first program of a pipe and take `theirs` from the
        // last. Without them both redirections would apply to the last program, and the first
        // would not see our file.
        run("sh", {"-c", "(" + std::string(row.command) + ") <ours >theirs"}, folder);
        load(folder.file("theirs"), row.format, &found);
        EXPECT_EQ(difference(expected, found, row.tolerance), "");
    }
}

}  // namespace
