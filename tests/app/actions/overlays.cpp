// What is laid on a picture or around it: texts, watermarks, QR codes and frames.
#include <gtest/gtest.h>

#include <QProcess>
#include <QRect>

#include "app/convert/actions/image/overlay/picturetext.h"
#include "app/meta/locationcode.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/colour/codepoints.h"
#include "tests/app/actions/cases.h"

namespace {

const ActionCases cases(
    {{"Text", "text=Ab fontSize=9"}, {"Watermark", "filename=PICTURE"}, {"QR Code", "marginX=30"}},
    {{"Watermark", "filename=/a.png size=7",
      "filename=/a.png opacity=0 no_alpha=false position=0 delta_x=0 delta_y=0 perc=1 size=0"},
     {"QR Code", "text=<b>x</b> scale=500", "text=<b>x</b> position=0 marginX=0 marginY=0 scale=99 border=0"},
     {"Border", "frame2_width=0 shadow_radius=7",
      "back_color=#ffffff frame1_radius=0 frame1_color=#ffffff frame1_width=-1 frame2_radius=0 "
      "frame2_color=#000000 "
      "frame2_width=0 frame3_radius=0 frame3_color=#ffffff frame3_width=-1 shadow_radius=7 shadow_depth=3 "
      "shadow_direction=4 shadow_color=#5a5a5a antialias=false"}},
    {{"Text", "text=$(x) fontName=Serif fontSize=2.5 position=8 marginY=-3",
      "-text_font Serif 2.5 -text_color 255 255 255 -text_back 0 0 0 -text_flag bottom-right -text_pos 0 -3 "
      "-text_rotation 0 -text '$(x)'"},
     {"Watermark", "filename=/a;b.png size=3",
      "-wmopacity 100 -wmflag center -wmsize 50 -wmfile '/a;b.png'"}});

const Colour white = {255, 255, 255, 255}, grey = {100, 100, 100, 255}, red = {255, 0, 0, 255},
             blue = {0, 0, 255, 255};

Picture flat(int width, int height, int level = grey[0])
{
    return Picture(tvkTypeGrey, Numbers(height, std::vector<int>(width, level)));
}

QRect boundsOf(const Picture& picture, const std::function<bool(const Colour&)>& counts)
{
    QRect bounds;
    for (int y = 0; y < picture.Height; ++y)
        for (int x = 0; x < picture.Width; ++x)
            if (counts(colourAt(picture, x, y)))
                bounds |= QRect(x, y, 1, 1);
    return bounds;
}

QRect boundsOf(const Picture& picture, const Colour& colour)
{
    return boundsOf(picture, [&](const Colour& found) { return found == colour; });
}

Picture after(const char* action, const QString& params, Picture picture = flat(200, 100))
{
    EXPECT_TRUE(runAction(action, params, &picture)) << params.toStdString();
    return picture;
}

TEST(Text, KnowsTheSourcesFormat)
{
    const QString source = pictureFile(flat(4, 3));
    const Picture resized = flat(8, 6);
    EXPECT_EQ(pictureText("{Format}, {Width}", source, &resized, {1, "x.jpg"}).toStdString(),
              "Portable Network Graphics, 8");
}

TEST(Text, LiesWhereItIsAskedFor)
{
    const QString boxed = "text=Hi fontSize=12 useFill=1 fillColor=red borderColor=blue ";
    EXPECT_EQ(boundsOf(after("Text", boxed + "borderSize=0 position=8"), red).bottomRight(), QPoint(198, 98));
    const Picture framed = after("Text", boxed + "useBorder=1 borderSize=3 marginX=10");
    EXPECT_EQ(boundsOf(framed, blue).topLeft(), QPoint(10, 0));
    EXPECT_EQ(boundsOf(framed, red), boundsOf(framed, blue).adjusted(3, 3, -3, -3));
    EXPECT_EQ(boundsOf(after("Text", boxed + "fillWidth=1"), red).width(), 200);

    const QSize lying = boundsOf(after("Text", "text=HHH fontUnit=2 fontSize=20 position=4"), white).size();
    const QSize upright =
        boundsOf(after("Text", "text=HHH fontUnit=1 fontSize=40 position=4 angle=90"), white).size();
    EXPECT_NEAR(lying.height(), 29, 2);  // capitals of a font of 40 pixels
    EXPECT_NEAR(upright.height(), lying.width(), 3);
}

TEST(Text, HasOutlineAndShadowOnItsLetters)
{
    const QString lines = "text=HHH\nI align=2 position=4 fontSize=24 ";
    const QRect plain = boundsOf(after("Text", lines), white);
    const Picture outlined = after("Text", lines + "useOutline=1 outlineSize=4 outlineColor=red");
    EXPECT_LE((boundsOf(outlined, white).center() - plain.center()).manhattanLength(), 2);
    EXPECT_TRUE(boundsOf(outlined, red).contains(plain, true));

    const QString shadowed = "text=H fontSize=24 marginX=40 marginY=20 useShadow=1 textOpacity=0 shadowBlur=";
    const auto isDark = [](const Colour& colour) { return colour[0] < 90; };
    const QRect sharp = boundsOf(after("Text", shadowed + "0"), isDark),
                soft = boundsOf(after("Text", shadowed + "6"), isDark);
    EXPECT_TRUE(soft.contains(sharp, true));
    EXPECT_LE((soft.center() - sharp.center()).manhattanLength(), 2);
}

TEST(Text, ReachesTheEndOfAPanoramaStoredBottomUp)
{
    Picture wide = flat(40000, 40);
    wide.Origin = OriginBottom;
    ASSERT_TRUE(runAction("Text", "text=H fontSize=9 position=2 useFill=1 fillColor=red", &wide));
    EXPECT_EQ(colourAt(wide, 39998, 39), red);
    EXPECT_EQ(colourAt(wide, 39998, 0), grey);
}

TEST(Watermark, TakesItsPlaceAndSize)
{
    const QString mark = "filename=" + pictureFile(flat(40, 10, 255)) + ' ';
    const std::pair<const char*, QRect> rows[] = {
        {"", {80, 45, 40, 10}},
        {"position=8 delta_x=-10", {150, 90, 40, 10}},
        {"size=3 perc=50 position=0", {0, 0, 100, 25}},
        {"size=3 perc=1 position=0", {0, 0, 2, 1}},
        {"size=2", {0, 0, 200, 100}},
        {"size=1 delta_x=7", {0, 0, 200, 100}},
    };
    for (const auto& [params, rect] : rows)
        EXPECT_EQ(boundsOf(after("Watermark", mark + params), white), rect) << params;

    const QString halfRed = "filename=" + pictureFile(Picture(tvkTypeRgba, {{255, 0, 0, 128}})) + " size=1";
    EXPECT_EQ(colourAt(after("Watermark", halfRed + " opacity=50"), 199, 99), (Colour{138, 75, 75, 255}));
    EXPECT_EQ(colourAt(after("Watermark", halfRed + " no_alpha=1"), 0, 0), red);
}

TEST(Overlays, KeepTheirColoursInAnotherColourSpace)
{
    const int displayP3 = 12, srgbCurve = 13;
    const std::string profile = profileOfCodePoints(displayP3, srgbCurve);
    Picture photograph = flat(200, 100);
    ASSERT_EQ(tvkMakeTrueColour(&photograph), tvkOk);
    tvkMetadataSet(tvkMetadataGet(&photograph.Metadata, tvkMetaIcc, true), profile.data(),
                   int(profile.size()));
    const QString mark = "size=2 filename=" + pictureFile(Picture(tvkTypeRgb, {{255, 0, 0}}));
    for (const auto& [action, params] : {std::pair("Watermark", mark),
                                         {"Text", "text=H position=0 useFill=1 fillColor=red fillWidth=1"},
                                         {"Canvas resize", "width=200 height=150 position=7 color=red"},
                                         {"Rotate", "angle=45 color=red"}}) {
        Picture picture = after(action, params, photograph);
        EXPECT_NEAR(colourAt(picture, 190, 3)[0], 234, 1) << action;
        ASSERT_EQ(tvkConvertToSrgb(&picture, nullptr), tvkOk);
        EXPECT_NEAR(colourAt(picture, 190, 3)[0], 255, 2) << action;
        EXPECT_NEAR(colourAt(picture, 190, 3)[1], 0, 2) << action;
    }
}

TEST(QrCode, IsReadBackByAScanner)
{
    const Picture stamped =
        after("QR Code", "text=Größe:{Filename}-## scale=3 border=8 position=8 marginX=-5");
    EXPECT_EQ(boundsOf(stamped, white), QRect(116, 21, 79, 79));
    QProcess scanner;
    scanner.start("zbarimg", {"--quiet", "--raw", "--oneshot", "-Sbinary", "--nodbus", pictureFile(stamped)});
    ASSERT_TRUE(scanner.waitForFinished());
    EXPECT_EQ(scanner.readAllStandardOutput().toStdString(), "Größe:x-01");

    Picture picture = flat(9, 9);
    const ProcessContext context = {1, "x.jpg"};
    EXPECT_FALSE(runAction("QR Code", "text=" + QString(3000, 'x'), &picture, context));
    EXPECT_FALSE(context.outcome.failure.isEmpty());
}

TEST(LocationCode, NamesKnownPlaces)
{
    const std::tuple<Location, int, std::string> rows[] = {
        {{47.365590, 8.524997}, 10, "8FVC9G8F+6X"},
        {{-41.2730625, 174.7859375}, 10, "4VCPPQGP+Q9"},
        {{20.3701125, 2.782234375}, 11, "7FG49QCJ+2VX"},
        {{20.375, 2.775}, 6, "7FG49Q00+"},
        {{90, 1}, 4, "CFX30000+"},
        {{1, 180}, 4, "62H20000+"},
        {{90, 1}, 10, "CFX3X2X2+X2"},
    };
    for (const auto& [location, length, expected] : rows) {
        char code[locationCodeSize];
        EXPECT_EQ(LocationCodeEncode(location, length, code), int(expected.size()));
        EXPECT_EQ(code, expected);
    }
}

TEST(Border, PutsFramesAndShadowAroundThePicture)
{
    EXPECT_EQ(boundsOf(after("Border", ""), grey), QRect(10, 10, 200, 100));

    const Picture picture =
        after("Border",
              "frame1_color=red frame3_width=2 frame3_color=blue frame3_radius=20 shadow_radius=3 "
              "shadow_depth=8 shadow_direction=8 shadow_color=black");
    ASSERT_EQ(QSize(picture.Width, picture.Height), QSize(200 + 24 + 48, 100 + 24 + 48));
    EXPECT_EQ(boundsOf(picture, red), QRect(24, 24, 224, 124));
    EXPECT_EQ(boundsOf(picture, blue), QRect(34, 34, 204, 104));
    EXPECT_EQ(colourAt(picture, 36, 36), red);  // the picture's corner
    EXPECT_EQ(colourAt(picture, 22, 80), white);
    EXPECT_EQ(colourAt(picture, 249, 80)[0], 0);
    EXPECT_NEAR(colourAt(picture, 256, 80)[0], 140, 20);
}

TEST(InnerFrame, IsTheSameOnAllSides)
{
    const Picture picture = after("Inner Frame", "offset=10 width=3");
    EXPECT_EQ(boundsOf(picture, white), QRect(9, 9, 182, 82));
    EXPECT_EQ(boundsOf(picture, grey), QRect(12, 12, 176, 76));
    EXPECT_EQ(colourAt(picture, 0, 0), (Colour{49, 49, 49, 255}));
    EXPECT_EQ(colourAt(after("Inner Frame", "offset=60"), 100, 50), (Colour{49, 49, 49, 255}));
}

TEST(BlurredFrame, ShowsTheWholePictureInTheMiddle)
{
    const Picture framed = after("Blurred frame", "square=0 width=8 height=2 blur=100",
                                 Picture(tvkTypeGrey, {{0, 200}, {0, 200}}));
    ASSERT_EQ(QSize(framed.Width, framed.Height), QSize(8, 2));
    const int expected[] = {0, 0, 200, 200}, columns[] = {0, 3, 4, 7};
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(colourAt(framed, columns[i], 0)[0], expected[i], 10) << i;
    EXPECT_EQ(after("Blurred frame", "").Height, 200);
}

TEST(AspectPad, GrowsOneSideInItsColour)
{
    const std::pair<const char*, QSize> rows[] = {{"", {40, 40}},
                                                  {"ratio=1.5", {60, 40}},
                                                  {"ratio=1.5 mode=1", {30, 45}},
                                                  {"ratio=0.5", {30, 60}},
                                                  {"ratio=0.75", {30, 40}}};
    for (const auto& [params, size] : rows) {
        const Picture picture = after("Aspect Pad", QString("color=red ") + params, flat(30, 40));
        EXPECT_EQ(QSize(picture.Width, picture.Height), size) << params;
        EXPECT_EQ(colourAt(picture, 0, 0), size == QSize(30, 40) ? grey : red) << params;
    }
}

}  // namespace
