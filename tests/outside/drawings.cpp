/*
 * Writes pictures as metafiles and plots, changes or rebuilds the bytes, and checks what is drawn
 * from them. An unchanged metafile of the library's own has to give back its pixels and keeps no
 * source; once it holds other records it is drawn and does keep it. Later tests reuse the header
 * and the end of a saved metafile as a frame for records of their own, so they depend on the
 * layout the writer produces.
 */
#include "tests/outside/loaded.h"

namespace {

TEST(Emf, ReadsBackExactly)
{
    const struct {
        int type, width, height;
    } cases[] = {{tvkTypeBit, 47, 33}, {tvkTypeGrey, 1, 1}, {tvkTypePalette, 47, 33}, {tvkTypeRgb, 6001, 3}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.type);
        Picture picture;
        paint(&picture, row.type, row.width, row.height);
        const std::string file = saved(picture, savingAs("emf"));
        const Loaded found(MemoryFile(file), "emf");
        EXPECT_EQ(difference(picture, found, 0), "");
        EXPECT_FALSE(found.keepsSource());
        // Without its last four bytes the end record is incomplete, and the file must not load.
        EXPECT_NE(Loaded(MemoryFile(file.substr(0, file.size() - 4)), "emf").result, tvkOk);
    }
}

TEST(Emf, IsDrawnInItsFrameAndKeepsItsSource)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, 47, 33);
    std::string file = saved(picture, savingAs("emf"));
    damage(file, tvkFormatGetIndex("emf"), 6);
    const std::string backgroundMode = le32(18) + le32(12) + le32(1);
    // The header takes 88 bytes, so this becomes the first record after it. The totals in the
    // header are left as they were.
    file.insert(88, backgroundMode);
    const Loaded drawn(MemoryFile(file), "emf");
    EXPECT_EQ(difference(picture, drawn, 0), "");
    EXPECT_TRUE(drawn.keepsSource());

    // The right and bottom edges of the frame are in hundredths of a millimetre: 12000 pixels at
    // 96 to the inch are 317500. The size reported below is half of that on each side, 6000 by
    // 1500.
    file.replace(32, 8, le32(12000 * 2540 / 96) + le32(3000 * 2540 / 96));
    const Loaded thumbnail(MemoryFile(file), "emf", [](auto& params) {
        params.Flags = tvkLoadReduced;
        params.WantedWidth = params.WantedHeight = 10;
    });
    EXPECT_EQ(std::pair(thumbnail.info.Width, thumbnail.info.Height), std::pair(6000, 1500));
    EXPECT_LE(thumbnail.Width, 120);
    // Byte 80 holds the width of the reference device in millimetres; at zero the frame has no
    // scale.
    EXPECT_EQ(Loaded(MemoryFile(file.replace(80, 4, le32(0))), "emf").result, tvkNotRecognised);
}

// Lines and an arc whose last side goes through 32, 32. It is left out, unless the metafile closes them.
TEST(Emf, ClosesOnlyWhatIsClosed)
{
    // The length counts the type and itself, so a record with two fields takes 16 bytes.
    const auto record = [](uint32_t type, std::initializer_list<uint32_t> fields) {
        std::string text = le32(type) + le32(8 + 4 * uint32_t(fields.size()));
        for (const uint32_t field : fields)
            text += le32(field);
        return text;
    };
    const std::string lines = record(27, {5, 5}) + record(54, {45, 5}) + record(54, {45, 45});
    const std::string polygon = record(3, {5, 5, 45, 45, 3, 5, 5, 45, 5, 45, 45}), close = record(61, {});
    const auto path = [&](const std::string& parts) {
        return record(59, {}) + parts + record(60, {}) + record(64, {5, 5, 45, 45});
    };
    // A box, then the points towards which the curve starts and ends. Both lie on the diagonal
    // through the centre 25, 25, so the chord and the two radii of the pie all run through 32, 32.
    const auto round = [&](uint32_t kind) { return record(kind, {5, 5, 45, 45, 45, 45, 5, 5}); };
    const uint32_t arc = 45, chord = 46, pie = 47;
    // With a white filling or none, a pixel that is not white can only come from the outline.
    const std::string whiteBrush = record(37, {0x80000000}), noBrush = record(37, {0x80000005});
    const struct {
        const char* what;
        std::string parts;
        bool isClosed;
    } cases[] = {
        {"open", path(lines), false},
        {"closed", path(lines + close), true},
        {"polygon", path(polygon), true},
        {"closed before an open one", path(lines + close + record(27, {1, 1}) + record(54, {1, 9})), true},
        {"arc", round(arc), false},
        {"arc as a path", path(round(arc)), false},
        {"chord", whiteBrush + round(chord), true},
        {"empty chord", noBrush + round(chord), true},
        {"pie", whiteBrush + round(pie), true},
        {"empty pie", noBrush + round(pie), true},
        {"pie as a path", path(round(pie)), true},
    };
    Picture picture;
    paint(&picture, tvkTypeRgb, 50, 50);
    const std::string file = saved(picture, savingAs("emf"));
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        // Everything between the header and the 20 bytes of the end record is replaced.
        const std::string drawing = file.substr(0, 88) + row.parts + file.substr(file.size() - 20);
        const Loaded drawn(MemoryFile(drawing), "emf");
        ASSERT_EQ(drawn.result, tvkOk);
        // The top of the drawing is there in each case, which shows that a white 32, 32 is not
        // just an empty picture.
        EXPECT_NE(colourAt(drawn, 25, 5), white);
        EXPECT_EQ(colourAt(drawn, 32, 32) != white, row.isClosed);
    }
}

TEST(Plots, AreToldFromOtherPrintJobs)
{
    const std::string plot = "\033.(;\033.I81;;17:IN;SP2;PU0,0;PD400,0,400,400;";
    const Loaded drawn(MemoryFile(plot), "hpgl");
    EXPECT_EQ(drawn.result, tvkOk);
    EXPECT_TRUE(drawn.keepsSource());
    const std::string jobEnd = "\033%-12345X";
    // The same plot wrapped in printer job commands has to draw the same. PostScript and a plot
    // that never puts the pen down are refused.
    for (const std::string& job :
         {jobEnd + "@PJL\n\033E" + plot, jobEnd + plot + jobEnd + "@PJL EOJ\r\n\033E"})
        EXPECT_EQ(difference(drawn, Loaded(MemoryFile(job), "hpgl"), 0), "");
    for (const char* const other : {"%!PS\nshowpage", "IN;SP1;PU;"})
        EXPECT_NE(Loaded(MemoryFile(other), "hpgl").result, tvkOk) << other;
    damage(plot, tvkFormatGetIndex("hpgl"), 6);
}

}  // namespace
