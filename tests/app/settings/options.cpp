// From the options to the library's parameters and to scripts.
#include <gtest/gtest.h>

#include <QSettings>

#include "app/core/settings/colorsetting.h"
#include "app/core/settings/fileformat.h"
#include "app/core/settings/tvksettings.h"
#include "libtvk/api/formats.h"

TEST(LoadParams, FollowTheOptionsAndTheNameOfTheFile)
{
    struct Facts {
        unsigned flags;
        int fullSize, embedded, width, height, offset;

        // Comparing bytes works only as long as there is no padding between the members, as with
        // these six of equal size.
        bool operator==(const Facts& other) const { return !memcmp(this, &other, sizeof *this); }
    };
    const unsigned quick = tvkLoadComments | tvkLoadFast | tvkLoadReduced;
    // RAWFlag picks how a raw file is loaded: 0 takes the embedded preview, 1 neither preview nor
    // full size, 2 full size unless it is for display. The extension needs its dot, so "PHOTONRW"
    // is not raw. With format -1 "a.YUV" gets 720 x 576 and offset 5; with format 0 "a.yuv" does
    // not, while "a.uyvy" still does.
    const struct {
        const char* path;
        int rawFlag, format;
        bool forDisplay;
        Facts facts;
    } cases[] = {
        {"a.jpg", 2, -1, false, {tvkLoadComments, 1, 0, 256, 256, 3}},
        {"a.NEF", 0, -1, false, {quick, 0, 1, 256, 256, 3}},
        {"a.NEF", 1, -1, false, {quick, 0, 0, 256, 256, 3}},
        {"a.NEF", 2, -1, true, {quick, 0, 1, 256, 256, 3}},  // for display the embedded preview will do
        {"a.jpg", 0, -1, false, {tvkLoadComments, 0, 0, 256, 256, 3}},
        {"PHOTONRW", 0, -1, false, {tvkLoadComments, 0, 0, 256, 256, 3}},
        {"a.YUV", 0, -1, false, {tvkLoadComments, 0, 0, 720, 576, 5}},
        {"a.yuv", 0, 0, false, {tvkLoadComments, 0, 0, 256, 256, 3}},
        {"a.uyvy", 0, 0, false, {tvkLoadComments, 0, 0, 720, 576, 5}},
    };
    for (const auto& one : cases) {
        TVKLoadSettings settings;
        settings.RAWFlag = one.rawFlag;
        // The two offsets differ so that the result tells which of them was taken.
        settings.RAWOffset = 3;
        settings.YUVOffset = 5;
        TVK_LOAD_PARAMS params;
        settings.setDefaultParams(one.path, params, one.format, one.forDisplay);
        const Facts facts = {
            params.Flags, params.CRAWHighResolution, params.UseEmbeddedThumbnail, params.Width, params.Height,
            params.Offset};
        EXPECT_EQ(facts, one.facts) << one.path << ' ' << one.rawFlag;
        TVKLoadSettings::freeDefaultParams(params);
    }
}

TEST(LoadParams, ManageColoursOnlyForDisplay)
{
    TVKLoadSettings settings;
    settings.useICCProfile = true;
    settings.ICCProfile = "/a/é.icc";
    for (const bool forDisplay : {false, true}) {
        TVK_LOAD_PARAMS params;
        settings.setDefaultParams(params, -1, forDisplay);
        EXPECT_EQ(params.IccFlags, forDisplay ? tvkIccCmykToRgb | tvkIccToProfile : 0);
        // EXPECT_STREQ takes a null pointer as equal to another null only, so even an empty path
        // would fail when the picture is not for display.
        EXPECT_STREQ(params.IccProfile, forDisplay ? "/a/é.icc" : nullptr);
        EXPECT_EQ(params.IccDefaultProfile, nullptr);
        TVKLoadSettings::freeDefaultParams(params);
    }
}

TEST(SaveParams, FollowTheOptionsOfTheFormat)
{
    typedef TVKSaveSettings& S;
    struct Facts {
        int compression, quality, ratio, fileSize, interlaced;

        bool operator==(const Facts& other) const { return !memcmp(this, &other, sizeof *this); }
    };
    // Each case changes one option of the defaults. With useOriginalJPEGQuality a source quality
    // of 90 is taken over, but 5 is not and leaves the default 80. JP2KMode moves the limit from
    // field to field: quality 80 for 1, ratio 4 for 2, file size 100 for 3. An option's number
    // need not be the library's: TIFFBinaryCompress 3 becomes compression 4, and
    // PDFGreyscaleCompress 2 becomes 3 for grey pictures but has no effect on RGB.
    const struct {
        const char* format;
        int type, sourceQuality;
        void (*choose)(S);
        Facts facts;
    } cases[] = {
        {"none", -1, 0, [](S s) { s.SOFTCompress = true; }, {0, 100, 0, 0, 0}},
        {"jpeg", tvkTypeRgb, 90, [](S s) { s.JPEGProgressive = true; }, {0, 80, 0, 0, 1}},
        {"jpeg", tvkTypeRgb, 90, [](S s) { s.useOriginalJPEGQuality = true; }, {0, 90, 0, 0, 0}},
        {"jpeg", tvkTypeRgb, 5, [](S s) { s.useOriginalJPEGQuality = true; }, {0, 80, 0, 0, 0}},
        {"png", tvkTypeRgb, 0, [](S s) { s.PNGInterlaced = true; }, {0, 100, 0, 0, 1}},
        {"gif", tvkTypePalette, 0, [](S s) { s.GIFInterlaced = true; }, {0, 100, 0, 0, 1}},
        {"jp2", tvkTypeRgb, 0, [](S s) { s.JP2KMode = 0; }, {0, 100, 0, 0, 0}},
        {"jp2", tvkTypeRgb, 0, [](S s) { s.JP2KMode = 1; }, {0, 80, 0, 0, 0}},
        {"jp2", tvkTypeRgb, 0, [](S s) { s.JP2KMode = 2; }, {0, 0, 4, 0, 0}},
        {"jp2", tvkTypeRgb, 0, [](S s) { s.JP2KMode = 3; }, {0, 0, 0, 100, 0}},
        {"webp", tvkTypeRgb, 0, [](S s) { s.WebPMethod = 1; }, {0, 80, 0, 128, 0}},
        {"webp", tvkTypeRgb, 0, [](S s) { s.WebPMethod = 2; }, {0, -1, 0, 0, 0}},
        {"pdf", tvkTypeBit, 0, [](S s) { s.PDFBinaryCompress = 2; }, {2, 80, 0, 0, 0}},
        {"pdf", tvkTypeGrey, 0, [](S s) { s.PDFGreyscaleCompress = 2; }, {3, 80, 0, 0, 0}},
        {"pdf", tvkTypeRgb, 0, [](S s) { s.PDFGreyscaleCompress = 2; }, {0, 80, 0, 0, 0}},
        {"tiff", tvkTypeBit, 0, [](S s) { s.TIFFBinaryCompress = 2; }, {2, 80, 0, 0, 0}},
        {"tiff", tvkTypeBit, 0, [](S s) { s.TIFFBinaryCompress = 3; }, {4, 80, 0, 0, 0}},
        {"tiff", tvkTypeRgb, 0, [](S s) { s.TIFFCompress = 3; }, {3, 80, 0, 0, 0}},
    };
    for (const auto& one : cases) {
        const int format = tvkFormatGetIndex(one.format);
        // "none" is let through with its negative index, to check what is set when there is no
        // format.
        if (format < 0 && strcmp(one.format, "none"))
            continue;  // the library can do without this format
        TVKSaveSettings settings;
        one.choose(settings);
        TVK_SAVE_PARAMS params;
        settings.setDefaultParams(params, format, one.type, one.sourceQuality);
        const Facts facts = {params.Compression, params.Quality, params.Jp2kRatio, int(params.FileSize),
                             params.Interlaced};
        EXPECT_EQ(facts, one.facts) << one.format << ' ' << one.type;
    }
}

TEST(SaveSettings, ReadingThemTellsTheReaderToEstimateJpegQuality)
{
    QSettings store;
    TVKLoadSettings& load = MySingleton<TVKSettings>::instance().load;
    // Off comes second to show that the flag is also cleared again.
    for (const bool isOn : {true, false}) {
        store.setValue("Save/useOriginalJPEGQuality", isOn);
        // These save settings are a temporary that is gone after this line, so what it read must
        // have reached the load settings shared through the singleton.
        TVKSaveSettings().load("Save", store);
        TVK_LOAD_PARAMS params;
        load.setDefaultParams(params, -1, false);
        EXPECT_EQ(bool(params.Flags & tvkLoadJpegQuality), isOn);
    }
}

TEST(FormatOptions, ComeBackFromScriptsAsText)
{
    TVKSaveSettings written;
    written.JPEGQuality = 95;
    written.JPEGProgressive = true;
    written.keepXMP = false;

    TVKSaveSettings read;
    for (const auto& format : written.exportAll()) {
        ParamList texts;
        // Scripts hand over text, so each value becomes a string first and importFormat has to
        // find its type again.
        for (const auto& param : format.second)
            texts[param.first.constData()] = param.second.toString();
        // Each exported format is accepted back except "guetzli", which importFormat turns down.
        EXPECT_EQ(read.importFormat(format.first, texts), format.first != "guetzli")
            << format.first.toStdString();
    }
    EXPECT_EQ(read.JPEGQuality, 95);
    EXPECT_TRUE(read.JPEGProgressive);
    EXPECT_FALSE(read.keepXMP);

    QStringList names;
    for (const auto& param : written.exportFormat(tvkFormatGetIndex("jpeg")).second)
        names.append(param.first);
    EXPECT_EQ(
        names.join(' '),
        "quality progressive optimizeHuffman rebuildThumb orgQuality DCTMethod subSampling smoothFactor");
    EXPECT_EQ(written.exportFormat(-1).first, "");

    ParamList list;
    list["quality"] = "30";
    // Names are matched exactly: "JPEG" and the empty name are refused and leave the quality at
    // 95, while "jpeg" sets it to 30 and keeps options that are not in the list, such as
    // JPEGProgressive.
    EXPECT_FALSE(read.importFormat("JPEG", list));
    EXPECT_FALSE(read.importFormat("", list));
    EXPECT_EQ(read.JPEGQuality, 95);
    EXPECT_TRUE(read.importFormat("jpeg", list));
    EXPECT_EQ(read.JPEGQuality, 30);
    EXPECT_TRUE(read.JPEGProgressive);
}

TEST(FileKinds, AreToldByTheExtension)
{
    FileFormat kinds;
    QSettings store;
    // The doubled space must not add an empty extension, or "a." could count as an archive.
    store.setValue("Format/archive", "zip  gz");
    // An empty list switches a kind off: "a.mp3" then belongs to none.
    store.setValue("Format/audio", "");
    kinds.load(store);
    // What follows the last dot of the file name counts: "a.tar.gz" goes by "gz", and the dot in
    // the folder "/b.jpg" gives "a" no kind.
    const struct {
        const char* path;
        unsigned kind;
    } cases[] = {
        {"a.JPG", KindPicture},
        {"a.J", KindPicture},
        {"a.pdf", KindPostScript},
        {"a.svg", KindSvg},
        {"a.tar.gz", KindArchive},
        {"a.mkv", KindVideo},
        {"a.flv", KindVideo},
        {"/b.jpg/a", 0},
        {"a", 0},
        {"a.", 0},
        {"a.mp3", 0},
        {"a.docx", KindOfficeXml},
    };
    for (const auto& one : cases)
        EXPECT_EQ(kinds.format(one.path), one.kind) << one.path;
    EXPECT_TRUE(kinds.isFormat("a.mov", KindMovies));
    EXPECT_FALSE(kinds.isFormat("a.mov", KindPicture));
}

TEST(Colours, KeepTheirAlphaWhenAsked)
{
    QSettings store;
    const QColor fallback(9, 9, 9, 9), invalid;
    // Four levels are accepted only with keepAlpha. The doubled space in "10  20 30" leaves an
    // empty word that reads as 0, so the levels are 10, 0 and 20 with an alpha of 30. A level of
    // -1 rejects the whole colour.
    const struct {
        const char* text;
        bool keepAlpha;
        QColor color;
    } cases[] = {
        {"255 0 0 128", true, QColor(255, 0, 0, 128)},
        {"255 0 0 128", false, fallback},
        {"10 20 30", true, QColor(10, 20, 30)},
        {"10  20 30", true, QColor(10, 0, 20, 30)},
        {"10 20 -1", false, fallback},
        {"", false, fallback},
    };
    for (const auto& one : cases) {
        store.setValue("color", one.text);
        EXPECT_EQ(loadColorSetting(store, "color", fallback, one.keepAlpha), one.color) << one.text;
    }
    store.remove("color");
    // With nothing stored the fallback comes back as it is, even an invalid one.
    EXPECT_EQ(loadColorSetting(store, "color", invalid, true), invalid);
}
