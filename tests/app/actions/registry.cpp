// What holds for every action and its panel, whatever it does.
#include <gtest/gtest.h>

#include <QCheckBox>
#include <QEventLoop>
#include <QSlider>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <cstring>
#include <future>

#include "app/convert/actions/picturecache.h"
#include "app/convert/actions/shellword.h"
#include "app/convert/applyaction.h"
#include "app/convert/convertthread.h"
#include "app/core/bridge/savepicture.h"
#include "app/panels/widgets/mycolorbutton.h"
#include "app/scripts/scriptfile.h"
#include "libtvk/api/formats.h"
#include "tests/app/actions/cases.h"
#include "tests/app/support/widgets.h"

namespace {

template <class Row>
std::vector<Row>& rows()
{
    static std::vector<Row> all;
    return all;
}

template <class Row>
void append(const std::vector<Row>& more)
{
    std::copy(more.begin(), more.end(), std::back_inserter(rows<Row>()));
}

}  // namespace

ActionCases::ActionCases(const std::vector<ActionCase>& cases, const std::vector<Filling>& fillings,
                         const std::vector<CommandLine>& commandLines)
{
    append(cases);
    append(fillings);
    append(commandLines);
}

const ActionRegistry& allActions()
{
    static const ActionRegistry all = createActions();
    return all;
}

const ProcessBase& actionNamed(const char* name)
{
    for (const auto& action : allActions())
        if (!strcmp(action->name(), name))
            return *action;
    throw std::invalid_argument(name);
}

bool runAction(const char* name, const ParamList& params, TVK_BITMAP* picture, const ProcessContext& context)
{
    const ProcessBase& action = actionNamed(name);
    return action.process("x.jpg", picture, action.withDefaults(params), context);
}

QString pictureFile(const TVK_BITMAP& picture)
{
    static const QTemporaryDir folder;
    static int count = 0;
    const QString path = folder.filePath(QString("%1.png").arg(++count));
    EXPECT_EQ(TVK::save(path, picture, tvkFormatGetIndex("png"), TVKSaveSettings()), tvkOk);
    return path;
}

namespace {

struct Sample {
    int type;
    int used = 256;  // levels or colours
    int transparent = -1;

    bool isTransparent() const { return type & tvkAlphaTypes || transparent >= 0; }
    Picture make(int width, int height) const;
};

const Sample samples[] = {{tvkTypeRgb},          {tvkTypeRgba},           {tvkTypeBit},
                          {tvkTypeGrey},         {tvkTypeGrey, 16},       {tvkTypeGrey, 256, 3},
                          {tvkTypePalette, 200}, {tvkTypePalette, 20, 3}, {tvkTypeBgr},
                          {tvkTypeAbgr},         {tvkTypeBgra},           {tvkTypeArgb}};
const Sample& rgb = samples[0];
const Sample& rgba = samples[1];
const int sampleWidth = 39, sampleHeight = 26;

// Transparent pictures have a wide transparent band down their middle.
Picture Sample::make(int width, int height) const
{
    Picture picture;
    paint(&picture, type, width, height, used);
    picture.transparent(transparent);
    if (type == tvkTypeGrey)
        picture.used(used);
    int red, green, blue, alpha;
    GetComponentIndex(&picture, &red, &green, &blue, &alpha);
    for (int y = 0; y < height && type != tvkTypeBit; ++y)
        for (int x = 0; x < width; ++x) {
            unsigned char* const pixel = tvkRow(&picture, y) + x * picture.BytePerPixel;
            if (type == tvkTypeGrey)
                *pixel = (unsigned char)(*pixel % used);
            if (isTransparent() && x > width / 4 && x < width - width / 4)
                pixel[std::max(alpha, 0)] = (unsigned char)std::max(transparent, 0);
        }
    picture.Comment = strdup("text");
    tvkMetadataSet(tvkMetadataGet(&picture.Metadata, tvkMetaTiff32932, true), "note", 4);
    tvkMetadataSet(tvkMetadataGet(&picture.Metadata, tvkMetaIcc, true), "none", 4);
    return picture;
}

bool showsThrough(const Picture& picture)
{
    for (int y = 0; y < picture.Height; ++y)
        for (int x = 0; x < picture.Width; ++x)
            if (colourAt(picture, x, y)[3] < 255)
                return true;
    return false;
}

bool takesLong(const Picture& result)
{
    return result.Width > 10 * sampleWidth || result.Height > 10 * sampleHeight;
}

std::string typedText(const ParamList& params)
{
    QString text = paramsText(params);
    for (const auto& param : params)
        text += QString(" ") + param.second.typeName();
    return text.toStdString();
}

// A file of each type of pixel that actions are given.
const QStringList& sourceFiles()
{
    static const QStringList files = [] {
        QStringList paths;
        for (const Sample& sample : {rgb, rgba, {tvkTypeBit}, {tvkTypeGrey}, {tvkTypePalette, 20, 3}})
            paths += pictureFile(sample.make(sampleWidth, sampleHeight));
        return paths;
    }();
    return files;
}

struct RunResult {
    QStringList converted;  // sources that the run could have deleted
    QByteArrayList outputs;
};

RunResult runJob(ConvertJob job, bool isConcurrent)
{
    const QTemporaryDir folder;
    job.folder = folder.path();
    job.deleteSource = job.defersDeletion = true;
    job.overwriteMode = overwriteReplace;
    ConvertThread thread(job);
    QEventLoop loop;
    QObject::connect(&thread, &ConvertThread::ended, &loop, &QEventLoop::quit);
    thread.start(isConcurrent ? 3 : 1);
    loop.exec();

    RunResult result;
    for (const SourceFile& source : thread.counts().sourcesToDelete)
        result.converted += source.path();
    result.converted.sort();
    for (const QString& name : QDir(job.folder).entryList(QDir::Files)) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        result.outputs += file.readAll();
    }
    return result;
}

class EachAction : public testing::TestWithParam<size_t> {
protected:
    void SetUp() override
    {
        for (const ActionCase& row : rows<ActionCase>())
            if (&actionNamed(row.action) == &action())
                m_case = row;
    }

    const ProcessBase& action() const { return *allActions()[GetParam()]; }

    std::unique_ptr<QWidget> createPanel() const
    {
        std::unique_ptr<QWidget> panel(action().createPanel());
        action().setupPanel(panel.get());
        return panel;
    }

    ParamList usualParams(const QString& path) const
    {
        ParamList params =
            action().withDefaults(parseParams(QString(m_case.params).replace("PICTURE", path)));
        if (m_case.prepare)
            m_case.prepare(params);
        return params;
    }

    ParamList usualParams() const
    {
        static const QString path = pictureFile(rgba.make(9, 7));
        return usualParams(path);
    }

    // The usual values, then all sliders at their left and at their right ends.
    std::vector<ParamList> settings() const
    {
        std::vector<ParamList> all = {usualParams()};
        const auto panel = createPanel();
        action().setParams(panel.get(), all[0]);
        const QList<QSlider*> sliders = panel->findChildren<QSlider*>();
        for (int end = 0; end < 2 && !sliders.isEmpty(); ++end) {
            for (QSlider* const slider : sliders)
                slider->setValue(end ? slider->maximum() : slider->minimum());
            all.push_back(action().getParams(panel.get()));
        }
        return all;
    }

    // With the sliders at three quarters: each entry of each combo box, and each button switched.
    std::vector<ParamList> choices() const
    {
        const auto panel = createPanel();
        action().setParams(panel.get(), usualParams());
        for (QSlider* const slider : panel->findChildren<QSlider*>())
            slider->setValue((slider->minimum() + 3 * slider->maximum()) / 4);
        const ParamList start = action().getParams(panel.get());
        std::vector<ParamList> all = {start};
        const auto take = [&] {
            const ParamList params = action().getParams(panel.get());
            if (paramsText(params) != paramsText(start))
                all.push_back(params);
            action().setParams(panel.get(), start);
        };
        const int mostEntries = 12;  // lists of fonts and sizes are long
        for (QComboBox* const combo : panel->findChildren<QComboBox*>())
            for (int entry = 0; entry < std::min(combo->count(), mostEntries); ++entry) {
                combo->setCurrentIndex(entry);
                take();
            }
        for (QAbstractButton* const button : panel->findChildren<QAbstractButton*>())
            if (qobject_cast<QCheckBox*>(button) || qobject_cast<QRadioButton*>(button)) {
                button->toggle();
                take();
            }
        return all;
    }

    bool run(const ParamList& params, Picture& picture) const
    {
        return applyAction(action(), "x.jpg", &picture, params, {1, "x.jpg"}).isEmpty();
    }

    void expectKept(const Picture& source, const Picture& result) const
    {
        ASSERT_TRUE(result.Data);
        EXPECT_EQ(result.Type == tvkTypePalette, result.ColorMap != nullptr);
        if (!(m_case.mayChange & Resolution)) {
            EXPECT_EQ(std::make_pair(result.Xdpi, result.Ydpi), std::make_pair(source.Xdpi, source.Ydpi));
        }
        if (!(m_case.mayChange & Metadata)) {
            EXPECT_STREQ(result.Comment, source.Comment);
            EXPECT_TRUE(tvkMetadataGetConst(result.Metadata, tvkMetaTiff32932));
            // A profile is of greys or of colours, and goes when the one becomes the other.
            const int colourTypes = tvkTypePalette | tvkTrueColourTypes;
            if (source.Type & colourTypes && result.Type != tvkTypeBit) {
                EXPECT_EQ(bool(tvkHasIccProfile(result.Metadata)), bool(result.Type & colourTypes));
            }
        }
    }

    ActionCase m_case = {""};
};

INSTANTIATE_TEST_SUITE_P(, EachAction, testing::Range(size_t(0), allActions().size()), [](const auto& info) {
    return allActions()[info.param]->scriptName().replace('-', '_').toStdString();
});

TEST_P(EachAction, TakesEveryTypeOfPicture)
{
    const std::vector<ParamList> all = settings();
    for (const ParamList& params : all)
        for (const Sample& sample : samples) {
            SCOPED_TRACE(paramsText(params).toStdString() + ", type " + std::to_string(sample.type) + " of " +
                         std::to_string(sample.used) + ", transparent " + std::to_string(sample.transparent));
            Picture dot = sample.make(1, 1);
            run(params, dot);

            const Picture source = sample.make(sampleWidth, sampleHeight);
            Picture picture = source;
            const bool isDone = run(params, picture), isUsual = &params == &all[0];
            expectKept(source, picture);
            if (!isDone) {
                EXPECT_FALSE(isUsual) << "failed";
            } else if (isUsual && sample.isTransparent() && !(m_case.mayChange & Transparency)) {
                EXPECT_TRUE(showsThrough(picture));
            }
        }
}

TEST_P(EachAction, WritesTheSameFilesInBothKindsOfRun)
{
    ConvertJob job;
    job.inputs = sourceFiles();
    job.nameTemplate = "{Filename}";
    job.format = tvkFormatGetIndex("tiff");
    for (const ParamList& params : settings()) {
        SCOPED_TRACE(paramsText(params).toStdString());
        Picture probe = rgb.make(sampleWidth, sampleHeight);
        run(params, probe);
        if (takesLong(probe))
            continue;
        job.actions = {{&action(), params}};
        const RunResult sequential = runJob(job, false), concurrent = runJob(job, true);
        EXPECT_EQ(sequential.outputs.size(), job.inputs.size());
        EXPECT_TRUE(sequential.outputs == concurrent.outputs);
        EXPECT_TRUE(sequential.converted == concurrent.converted);
    }
}

// Two threads find shared state in the modes that the whole runs do not reach.
TEST_P(EachAction, DoesSomethingAndTheSameOnAllThreads)
{
    std::vector<ParamList> all = settings();
    const size_t firstChoice = all.size();
    for (const ParamList& params : choices())
        all.push_back(params);
    bool hasChanged = false;
    for (size_t i = 0; i < all.size(); ++i) {
        const ParamList& params = all[i];
        SCOPED_TRACE(paramsText(params).toStdString());
        // Some actions have work only where there is alpha.
        const Picture source = (hasChanged && i % 2 ? rgb : rgba).make(sampleWidth, sampleHeight);
        Picture alone = source, first = source, second = source;
        const bool isDone = run(params, alone);
        expectKept(source, alone);
        hasChanged = hasChanged || (isDone && !exactDifference(source, alone).empty());
        if (i < firstChoice || takesLong(alone))
            continue;
        std::future<bool> other = std::async(std::launch::async, [&] { return run(params, second); });
        EXPECT_EQ(run(params, first), isDone);
        EXPECT_EQ(other.get(), isDone);
        EXPECT_EQ(exactDifference(alone, first), "");
        EXPECT_EQ(exactDifference(alone, second), "");
    }
    EXPECT_TRUE(hasChanged);
}

TEST_P(EachAction, NamesAMissingFile)
{
    if (!strstr(m_case.params, "PICTURE"))
        return;
    Picture picture = rgb.make(sampleWidth, sampleHeight);
    const ProcessContext context = {1, "x.jpg"};
    EXPECT_FALSE(action().process("x.jpg", &picture, usualParams("/missing/file.png"), context));
    EXPECT_FALSE(context.outcome.failure.isEmpty());
}

TEST_P(EachAction, KeepsItsValuesInAScript)
{
    Script written;
    for (const ParamList& params : settings())
        written.actions.append({action().scriptName(), params});
    const auto panel = createPanel();
    const auto shown = [&](const ParamList& params) {
        const auto other = createPanel();
        action().setParams(other.get(), params);
        return action().getParams(other.get());
    };
    written.actions[0].second = shown(usualParams());  // only a panel gives the values their types
    // A panel without a file would take the one that an earlier test left in its history.
    action().setParams(panel.get(), usualParams());
    for (int turn = 0; turn < 12; ++turn) {
        turnAll(panel.get(), turn);
        for (MyColorButton* const button : panel->findChildren<MyColorButton*>())
            button->setCurrentColor(QColor(10 * turn, 20, 30));
        written.actions.append({action().scriptName(), action().getParams(panel.get())});
    }

    const QTemporaryDir folder;
    ASSERT_TRUE(saveScript(folder.filePath("a.xbs"), written));
    const NamedParams read = loadScript(folder.filePath("a.xbs")).value().actions;
    ASSERT_EQ(read.size(), written.actions.size());
    for (int i = 0; i < read.size(); ++i) {
        EXPECT_EQ(findAction(allActions(), read[i].first), &action());
        EXPECT_EQ(typedText(shown(read[i].second)), typedText(written.actions[i].second));
    }
}

TEST_P(EachAction, NamesAllItsControls)
{
    const auto panel = createPanel();
    panel->show();
    EXPECT_EQ(namelessControls(panel.get()).join(' ').toStdString(), "");
    for (QComboBox* const combo : panel->findChildren<QComboBox*>())
        EXPECT_FALSE(labelOf(combo).isEmpty()) << combo->objectName().toStdString();
    if (action().iconName()) {
        EXPECT_TRUE(QFile::exists(QString(":/pexolt/Resources/") + action().iconName()));
    }
}

// Saved scripts name the actions, and one that is renamed or lost drops out of them without a word.
TEST(Registry, KeepsTheNamesThatScriptsUse)
{
    const std::pair<ProcessBase::Category, const char*> menus[] = {
        {ProcessBase::Image,
         "Add_mask Aspect_Pad Automatic_crop Automatic_deskew Canvas_resize Change_color_depth "
         "Clean_metadata Clear_transparent_pixels Crop Extract_channel ICC_convert IPTC-IIM_XMP Mirror "
         "QR_Code Replace_color Resize Rotate Set_DPI Text Transparent_color Vignetting Watermark "
         "Zealous_crop"},
        {ProcessBase::Map,
         "Adjust Align_histogram Automatic_contrast Automatic_levels Black_White_Points Color_balance "
         "Conbright Curves Desaturate Equalize Exposure Gammasat HLS Levels Logarithmic_lut Mono_Mixer "
         "Negative Normalize Normalize_Ex Posterize Saturation Sepia Shadow-Highlight Solarize "
         "Swap_component Temperature White_Balance"},
        {ProcessBase::Filter,
         "Average Blur Edge_detect Emboss Emboss_more Enhance_detail Enhance_edges Enhance_focus "
         "Focus_restoration Gaussian_blur Maximum Median_box Median_cross Minimum Reduce_noise Sharpen "
         "Soften Unsharp_Mask"},
        {ProcessBase::Misc,
         "Add_noise Band Bloom Blurred_frame Border Border_3D Crystallize De-interlace Fantasy "
         "Film_Simulation Halftone Inner_Frame Lens Mosaic Offset Oil_painting Oil_painting_2 Old_camera "
         "Photo_Spread Pointillize Retro Shear Slice Spread Swirl Symmetry Tile Waves"},
    };
    for (const auto& [category, expected] : menus) {
        QStringList names;
        for (const auto& action : allActions())
            if (action->category() == category)
                names += action->scriptName();
        names.sort();
        EXPECT_EQ(names.join(' ').toStdString(), expected);
    }
}

TEST(Panels, ShowWhatScriptsGive)
{
    for (const Filling& row : rows<Filling>()) {
        const ProcessBase& action = actionNamed(row.action);
        const std::unique_ptr<QWidget> panel(action.createPanel());
        action.setupPanel(panel.get());
        action.setParams(panel.get(), parseParams(row.given));
        EXPECT_EQ(paramsText(action.getParams(panel.get())).toStdString(), row.shown) << row.action;
    }
}

TEST(CommandLines, NameActionsAndValues)
{
    for (const CommandLine& row : rows<CommandLine>()) {
        const ProcessBase& action = actionNamed(row.action);
        EXPECT_EQ(action.commandLine(action.withDefaults(parseParams(row.params))).toStdString(), row.text);
    }
}

TEST(CommandLines, LetTheShellRunNothing)
{
    EXPECT_EQ(shellWord("/a-b/50%.png").toStdString(), "/a-b/50%.png");
    EXPECT_EQ(shellWord("it's $(date)").toStdString(), R"('it'\''s $(date)')");
    EXPECT_EQ(shellWord("").toStdString(), "''");
}

TEST(PictureCache, LoadsAFileOnceUntilItChanges)
{
    const QString path = pictureFile(rgb.make(4, 3));
    const std::atomic<bool> stop{true};
    EXPECT_TRUE(cachedPicture(path, &stop).isNull());
    int copies = 0;
    const auto copy = [&](const Bitmap& picture) { return ++copies, picture.copy(); };
    EXPECT_TRUE(cachedPicture(path) == cachedPicture(path));
    EXPECT_TRUE(cachedPicture(path, "copy", copy) == cachedPicture(path, "copy", copy));
    EXPECT_EQ(copies, 1);

    QFile::remove(path);
    EXPECT_TRUE(cachedPicture(path, "copy", copy).isNull());
    QFile::rename(pictureFile(rgb.make(40, 30)), path);
    EXPECT_EQ(cachedPicture(path, "copy", copy).width(), 40);
}

// As the preview shows the run's watermark.
TEST(PictureCache, StopDoesNotWaitForAPictureThatAnotherThreadLoads)
{
    if (QStandardPaths::findExecutable("rsvg-convert").isEmpty())
        GTEST_SKIP() << "rsvg-convert is not installed";
    QByteArray slow =
        "<svg xmlns='http://www.w3.org/2000/svg' xmlns:x='http://www.w3.org/1999/xlink' width='400' "
        "height='400'><defs><circle id='a0' r='390' opacity='.5'/>";
    for (int level = 1; level < 7; ++level)
        slow += QString("<g id='a%1'>").arg(level).toUtf8() +
                QString("<use x:href='#a%1'/>").arg(level - 1).toUtf8().repeated(8) + "</g>";
    const QTemporaryDir folder;
    const QString path = folder.filePath("slow.svg");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(slow + "</defs><use x:href='#a6'/></svg>");
    file.close();

    std::atomic<bool> endsPreview{false};
    const std::atomic<bool> endsRun{true};
    const auto preview = std::async(std::launch::async, [&] { return cachedPicture(path, &endsPreview); });
    ASSERT_EQ(preview.wait_for(std::chrono::milliseconds(300)), std::future_status::timeout);
    EXPECT_TRUE(cachedPicture(path, &endsRun).isNull());
    EXPECT_EQ(preview.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
    endsPreview = true;
}

}  // namespace
