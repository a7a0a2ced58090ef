// Looks, masks and prints, with the pictures that come with the program.
#include <gtest/gtest.h>

#include <QListWidget>
#include <QMenu>
#include <QSignalSpy>
#include <QTest>
#include <QToolButton>

#include "app/core/resourcepath.h"
#include "tests/app/actions/cases.h"

namespace {

QString filmPath(const char* name)
{
    return resourcePath(resourceAddOn) + "/clut/" + name + ".png";
}

const ActionCases cases(
    {
        {"Add mask", "filename=PICTURE"},
        {"Film Simulation", "", 0, [](ParamList& params) { params["clut"] = filmPath("Warm"); }},
    },
    {
        {"Retro", "effect=11 power=0.5", "effect=11 power=0.5"},
        {"Retro", "effect=12 power=0.01", "effect=0 power=0"},
        {"Fantasy", "effect=12", "effect=12"},
        {"Symmetry", "method=3 angle=200 sides=1", "method=3 angle=180 sides=2"},
        {"Vignetting", "radius=7 xoffset=-1500", "power=0.01 radius=5 xoffset=-1000 yoffset=0 color=#000000"},
        {"Film Simulation", "intensity=30 clut=/my/own.png", "intensity=30 clut=/my/own.png"},
        {"Halftone", "", "value=0.01"},
    },
    {
        {"Border 3D", "size=7 color=#102030", "-border3d 7 16 32 48"},
        {"Halftone", "", ""},
    });

TEST(Presets, AllChangeEveryKindOfPictureAndKeepItsTransparency)
{
    for (const auto& [name, count] : {std::pair("Retro", 12), {"Fantasy", 14}})
        for (int effect = -1; effect <= count; ++effect)
            for (const int type : {tvkTypeGrey, tvkTypePalette, tvkTypeAbgr}) {
                SCOPED_TRACE(testing::Message() << name << ' ' << effect << ", type " << type);
                Picture source;
                paint(&source, type, 24, 16);
                for (int i = 0; type == tvkTypeAbgr && i < 24 * 16; ++i)
                    source.Data[4 * i] = 200;
                Picture picture = source;
                const bool exists = effect >= 0 && effect < count;
                EXPECT_EQ(runAction(name, QString("effect=%1 power=0").arg(effect), &picture), exists);
                EXPECT_EQ(exactDifference(source, picture).empty(), !exists);
                EXPECT_EQ(colourAt(picture, 5, 5)[3], colourAt(source, 5, 5)[3]);
            }
}

TEST(Presets, GetTheirPicturesInTheBackground)
{
    for (const auto& [name, count] : {std::pair("Retro", 12), {"Fantasy", 13}}) {
        const std::unique_ptr<QWidget> panel(actionNamed(name).createPanel());
        const QAbstractItemModel* const model = panel->findChild<QListView*>()->model();
        const auto last = [&, row = count - 1] {
            return model->index(row, 0).data(Qt::DecorationRole).value<QIcon>().pixmap(16).toImage();
        };
        const QImage sample = last();
        const QSignalSpy changes(model, &QAbstractItemModel::dataChanged);
        ASSERT_TRUE(QTest::qWaitFor([&] { return changes.size() == model->rowCount(); }, 60000));
        EXPECT_EQ(model->rowCount(), count);
        EXPECT_FALSE(sample.isNull());
        EXPECT_NE(last(), sample);
    }
}

TEST(Bloom, WithoutOpacityChangesNothing)
{
    Picture source;
    paint(&source, tvkTypeRgb, 24, 16);
    for (const char* const method : {"0", "1", "2"}) {
        Picture picture = source;
        EXPECT_TRUE(runAction("Bloom", QString("opacity=0 method=") + method, &picture));
        EXPECT_EQ(exactDifference(source, picture), "");
    }
}

TEST(Symmetry, TakesItsAngleInDegrees)
{
    // Along the angle the picture stays, and half a turn from it the picture shows the same.
    Picture picture(tvkTypeGrey, {{0, 10, 0}, {0, 20, 0}, {30, 30, 30}});
    EXPECT_TRUE(runAction("Symmetry", "method=3 sides=2 angle=90", &picture));
    EXPECT_EQ(colourAt(picture, 1, 0)[0], 30);
    EXPECT_EQ(colourAt(picture, 1, 2)[0], 30);
}

TEST(Film, FindsTheTableOfAnotherInstallation)
{
    const ParamList params = parseParams("clut=/elsewhere/Mono.png intensity=100");
    const ProcessBase& film = actionNamed("Film Simulation");
    const std::unique_ptr<QWidget> panel(film.createPanel());
    film.setParams(panel.get(), params);
    EXPECT_EQ(panel->findChild<QListWidget*>()->count(), 6);

    Picture picture(tvkTypeRgb, {{200, 90, 10}});
    ASSERT_TRUE(runAction("Film Simulation", film.getParams(panel.get()), &picture));
    const Colour found = colourAt(picture, 0, 0);
    EXPECT_EQ(found, (Colour{found[0], found[0], found[0], 255}));
}

TEST(Film, NamesATableThatIsMissingOrTooSmall)
{
    Picture picture(tvkTypeRgb, {{200, 90, 10}});
    for (const QString& path : {QString(), QString("/missing.png"), pictureFile(picture)}) {
        const ProcessContext context = {1, "x.jpg"};
        EXPECT_FALSE(runAction("Film Simulation", "clut=" + path, &picture, context));
        EXPECT_FALSE(context.outcome.failure.isEmpty());
    }
}

TEST(Mask, IsChosenFromTheMenu)
{
    const ProcessBase& action = actionNamed("Add mask");
    const std::unique_ptr<QWidget> panel(action.createPanel());
    QMenu* const menu = panel->findChild<QToolButton*>("tbMask")->menu();
    menu->popup({});
    auto* const list = menu->findChild<QListWidget*>();
    ASSERT_TRUE(list && list->count() == 6);
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualItemRect(list->item(2)).center());
    EXPECT_FALSE(menu->isVisible());
    EXPECT_FALSE(panel->findChild<QLabel*>("lPreview")->pixmap(Qt::ReturnByValue).isNull());

    Picture oval(tvkTypeGrey, Numbers(9, std::vector<int>(9, 100)));
    ASSERT_TRUE(runAction("Add mask", action.getParams(panel.get()), &oval));
    EXPECT_EQ(colourAt(oval, 0, 0)[0], 0);
    EXPECT_EQ(colourAt(oval, 4, 4)[0], 100);
}

}  // namespace
