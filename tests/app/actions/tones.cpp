// The changes of tones and colours, and their editors.
#include <gtest/gtest.h>

#include <QComboBox>
#include <QMouseEvent>
#include <QSpinBox>
#include <QTest>
#include <QToolButton>

#include "app/panels/widgets/tones/curvesview.h"
#include "app/panels/widgets/tones/levelslider.h"
#include "app/panels/widgets/tones/myhistogram.h"
#include "tests/app/actions/cases.h"

namespace {

// The third text means something else in each table. In the middle one it is what the parameters
// come back as: brightness 300 is cut to 127, and in_low=1,,2,300,4,5 becomes 1,2,255,4, since the
// empty entry is skipped, 300 is cut to 255 and the fifth value is dropped. Short lists are filled
// up. In the last one it is the text of options, where values left out appear as zeros, as in
// -balance 0 -3 0.
const ActionCases cases({{"Align histogram", "black=5 white=5 align=90"},
                         {"Normalize Ex", "black=5 white=5"},
                         {"Curves", "curve_0=0,0,0.5,0.8,1,1,"},
                         {"Levels", "in_low=20,0,30,0,"},
                         {"Extract channel", "", Transparency}},
                        {{"Posterize", "count=16", "count=16"},
                         {"Posterize", "count=100", "count=256"},
                         {"Extract channel", "channel=7", "channel=0"},
                         {"Adjust", "brightness=300 contrast=12 gamma=0.29",
                          "brightness=127 contrast=12 gamma=0.29"},
                         {"Align histogram", "black=1.5 white=2 align=150", "black=1.5 white=2 align=100"},
                         {"Mono Mixer", "red=-300 color=none",
                          "red=-200 green=0 blue=0 colorize=false color=#ffffff saturation=0"},
                         {"Curves", "count=2 curve_0=0,1,1,0", "count=1 curve_0=0,0,1,1,"},
                         {"Curves", "count=3 curve_1=0.333333333,0.5,1,1,7",
                          "count=3 curve_0=0,0,1,1, curve_1=0.333333,0.5,1,1, curve_2=0,0,1,1,"},
                         {"Levels", "in_low=1,,2,300,4,5 gamma=1.5 mode=4",
                          "in_low=1,2,255,4, in_high=255,255,255,255, out_low=0,0,0,0, "
                          "out_high=255,255,255,255, gamma=1.5,1,1,1, mode=4"}},
                        {{"Adjust", "brightness=-20 gamma=1.5", "-brightness -20 -gamma 1.5 "},
                         {"Color balance", "green=-3", "-balance 0 -3 0"},
                         {"Swap component", "method=-1", "-swap gbr"},
                         {"HLS", "hue=30 saturation=-10", "-hls 30 0 -10"},
                         {"HLS", "colorize=true", "-colorize 0 0 0"},
                         {"Black/White Points", "", "-levels 0 255"},
                         {"White Balance", "value=7", "-white 7"},
                         {"Gammasat", "value=1.5", "-gammasat 1.5"},
                         {"Normalize Ex", "black=-5 expansion=0.5", "-normex -5 0 0.5"},
                         {"Temperature", "value=5", ""}});

TEST(Tones, StayAtNeutralValues)
{
    // One row of 256 RGB pixels. As 3 and 256 share no factor, each channel takes every value from
    // 0 to 255 once, so a change at any single level shows.
    std::vector<int> ramp(3 * 256);
    for (size_t i = 0; i < ramp.size(); ++i)
        ramp[i] = int(i % 256);
    const Picture source(tvkTypeRgb, {ramp});
    for (const char* const name : {"Adjust", "Align histogram", "Black/White Points", "Color balance",
                                   "Conbright", "Curves", "Exposure", "HLS", "Levels", "Normalize Ex",
                                   "Posterize", "Saturation", "Shadow-Highlight", "Temperature"}) {
        Picture picture = source;
        EXPECT_TRUE(runAction(name, "", &picture)) << name;
        EXPECT_EQ(exactDifference(source, picture), "") << name;
    }
}

TEST(Tones, GiveWhatIsAsked)
{
    const Picture grey(tvkTypeGrey, {{64}}), yellow(tvkTypeRgb, {{200, 200, 0}});
    // With gamma 2, 64 gives 255 * sqrt(64 / 255) = 127.7, cut to 127. The second entry of a list
    // belongs to red, so swapped outputs give 255 - 127 = 128 there and the grey picture becomes
    // RGB. The curve through 0.5,0.75 is smooth: straight lines would give 96, not 107. A curve of
    // one point is flat, 0.2 * 255 = 51, an empty one changes nothing, and a second point at the
    // same 0.5 has no effect.
    const struct {
        const char *action, *params;
        Picture source, expected;
    } rows[] = {
        {"Levels", "gamma=2", grey, Picture(tvkTypeGrey, {{127}})},
        {"Levels", "gamma=2 out_low=0,255 out_high=255,0", grey, Picture(tvkTypeRgb, {{128, 127, 127}})},
        {"Levels", "in_low=63 in_high=63", grey, Picture(tvkTypeGrey, {{255}})},
        {"Curves", "curve_0=0,0,0.5,0.75,1,1", grey, Picture(tvkTypeGrey, {{107}})},
        {"Curves", "count=3 curve_0=0,0.4,1,0.4 curve_1=0.5,0.2 curve_2=", grey,
         Picture(tvkTypeRgb, {{102, 51, 64}})},
        {"Curves", "curve_0=0,0,0.5,0.5,0.5,0.9,1,1", grey, grey},
        {"Color balance", "red=255", grey, Picture(tvkTypeRgb, {{128, 64, 64}})},
        {"Saturation", "yellow=-100", yellow, Picture(tvkTypeRgb, {{100, 100, 100}})},
        {"Saturation", "yellow=-100", grey, grey},
        {"Mono Mixer", "", yellow, Picture(tvkTypeRgb, {{178, 178, 178}})},
        {"Mono Mixer", "saturation=10 color=#ff0000", yellow, Picture(tvkTypeRgb, {{203, 178, 178}})},
        {"Align histogram", "black=30 align=100", grey, grey},
        {"Extract channel", "channel=1", grey, grey},
    };
    for (const auto& row : rows) {
        Picture picture = row.source;
        EXPECT_TRUE(runAction(row.action, row.params, &picture)) << row.params;
        EXPECT_EQ(exactDifference(row.expected, picture), "") << row.action << ' ' << row.params;
    }
}

TEST(Tones, FailWhereTheyCannotBeDone)
{
    // Levels and Curves refuse the tvkTypeBit picture even with default values; the grey one is
    // refused for the parameters.
    const Picture bits(tvkTypeBit, {{0, 1}}), greys(tvkTypeGrey, {{10, 20, 30, 40}});
    const struct {
        const char *action, *params;
        Picture source;
    } rows[] = {{"Levels", "", bits},
                {"Curves", "", bits},
                {"Curves", "count=2", greys},
                {"Adjust", "gamma=0", greys},
                {"Posterize", "count=0", greys},
                {"Normalize Ex", "black=80 white=80", greys}};
    for (const auto& row : rows) {
        Picture picture = row.source;
        EXPECT_FALSE(runAction(row.action, row.params, &picture)) << row.action << ' ' << row.params;
        // A refused action must not leave a half changed picture behind.
        EXPECT_EQ(exactDifference(row.source, picture), "");
    }
}

// Positions count from the widget's corner and may lie outside it. The move is built by hand
// because QTest::mouseMove takes no button, while a drag needs the left one among the held
// buttons.
void drag(QWidget* widget, const QPoint& from, const QPoint& to)
{
    QTest::mousePress(widget, Qt::LeftButton, {}, from);
    QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(widget, &move);
    QTest::mouseRelease(widget, Qt::LeftButton, {}, to);
}

TEST(CurvesPanel, AddsDragsAndRemovesPoints)
{
    const ProcessBase& action = actionNamed("Curves");
    const std::unique_ptr<QWidget> panel(action.createPanel());
    const auto values = [&] { return paramsText(action.getParams(panel.get())).toStdString(); };
    auto* const editor = panel->findChild<CurvesView*>();
    editor->setFixedSize(200, 200);

    // At 200 pixels for the range 0 to 1, the press adds a point at 0.5,0.5 and the move takes it
    // to 50 / 200 = 0.25. The height of -30 lies above the editor and is held at 1.
    drag(editor, {100, 100}, {50, -30});
    EXPECT_EQ(values(), "count=1 curve_0=0,0,0.25,1,1,1,");
    // 5 pixels off the corner is near enough to hit the point 0,0. End points can be removed too,
    // and the curve then starts at 0.25.
    QTest::mouseClick(editor, Qt::RightButton, {}, {5, 195});
    EXPECT_EQ(values(), "count=1 curve_0=0.25,1,1,1,");

    // Choosing a colour changes from one common curve to three, and the edits of the common one
    // are gone. Pixels count downwards, so the click lands at 1 - 50 / 200 = 0.75.
    panel->findChild<QToolButton*>("tbGreen")->click();
    QTest::mouseClick(editor, Qt::LeftButton, {}, {100, 50});
    EXPECT_EQ(values(), "count=3 curve_0=0,0,1,1, curve_1=0,0,0.5,0.75,1,1, curve_2=0,0,1,1,");
    EXPECT_FALSE(panel->grab().isNull());
}

TEST(LevelsPanel, KeepsASetForEachChannel)
{
    const ProcessBase& action = actionNamed("Levels");
    const std::unique_ptr<QWidget> panel(action.createPanel());
    auto* const slider = panel->findChild<LevelSlider*>("wSlider");
    auto* const types = panel->findChild<QComboBox*>();
    // 266 pixels give the 256 values one pixel each and leave 5 at both ends, so x = 5 is the
    // value 0 and x = 132 is 127, where the middle handle stands.
    slider->setFixedSize(266, 34);

    drag(slider, {132, 30}, {255, 30});
    types->setCurrentText("Red");
    // Dragged far beyond the right end, the low handle stops at 254, one below the high one at
    // 255.
    drag(slider, {5, 30}, {400, 30});
    types->setCurrentText("Colors");
    EXPECT_EQ(panel->findChild<QSpinBox*>("sbLow")->value(), 0);
    const ParamList params = action.getParams(panel.get());
    EXPECT_EQ(params["in_low"].toString().toStdString(), "0,254,0,0,");
    EXPECT_EQ(params["gamma"].toString().toStdString(), "0.1,1,1,1,");
}

TEST(Histogram, KeepsItsDistanceToTheNearestEdges)
{
    QWidget frame;
    frame.resize(1000, 500);
    MyHistogram histogram(&frame), restored(&frame);
    histogram.resize(100, 50);
    restored.resize(100, 50);
    // The histogram moves by 800 and -25, but its top is held at 0. That leaves 1000 - 800 - 100 =
    // 100 pixels to the right edge, the nearer one, and so 2000 - 100 - 100 = 1700 in the wider
    // frame.
    drag(&histogram, {5, 5}, {805, -20});
    const QByteArray state = histogram.saveState();
    EXPECT_EQ(state.size(), 45);

    frame.resize(2000, 500);
    EXPECT_FALSE(restored.restoreState(state.left(30)));
    EXPECT_TRUE(restored.restoreState(state));
    EXPECT_EQ(restored.pos(), QPoint(1700, 0));
}

TEST(Histogram, CountsWhenItIsShown)
{
    const Picture red(tvkTypeRgb, {{255, 0, 0}});
    MyHistogram histogram;
    histogram.resize(256, 128);
    // Without spacing, 256 pixels give each value its own column. The one pixel has red 255, so
    // column 255 is filled and column 0 stays empty.
    histogram.setSpacing(0, 0);
    histogram.setStyle(MyHistogram::Red);
    histogram.setPicture(&red);
    histogram.show();
    const QImage seen = histogram.grab().toImage();
    EXPECT_EQ(seen.pixelColor(255, 10), QColor(Qt::red));
    EXPECT_EQ(seen.pixelColor(0, 10), QColor(Qt::black));
}

}  // namespace
