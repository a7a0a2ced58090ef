// Old text scripts come in, command lines go out.
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include "app/scripts/commandline.h"
#include "app/scripts/scriptfile.h"
#include "libtvk/api/formats.h"
#include "tests/app/actions/cases.h"
#include "tests/app/support/contents.h"

namespace {

// Checks both directions of script exchange. Old text goes through a temporary file and loadScript
// into a Script, whose actions are compared as text and then passed through their real panels to
// see that no value is lost. In the other direction, exportCommand turns actions, format and files
// into a command line, which is compared as text and also run by a shell. A file that is refused
// as a whole gives no Script, while single unusable lines are listed in skippedLines.
std::optional<Script> import(const QByteArray& text)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("old.one.xbs");
    writeFile(path, text.toStdString());
    return loadScript(path);
}

// An action without parameters would leave a trailing space, hence trimmed(). A script without
// actions gives an empty text.
std::string actionsText(const Script& script)
{
    QStringList texts;
    for (const auto& [name, params] : script.actions)
        texts += (name + ' ' + paramsText(params)).trimmed();
    return texts.join("; ").toStdString();
}

// Numeric colours have red in the lowest byte: 255 is #ff0000 and 16711680 is #0000ff. Colour
// counts go down to a power of two, 200 to 128 and 5 to 4. In the text row, the quoted bracket
// does not end the arguments, byte E9 is read as Latin-1, and | starts a new line, with || giving
// just one. The last row has a byte order mark, comments after # and ;, blank lines and Windows
// line ends, none of which may produce an action or a skipped command.
const struct {
    const char *lines, *actions;
} translations[] = {
    {"resize( 1 lanczos 50% 40% -1 0 0 )",
     "Resize mode=0 width=50 height=40 unit=1 ratio=true orientation=false enlarge=1 resample=7"},
    {"resize( 0 other #640 #480 )",
     "Resize mode=0 width=640 height=480 unit=0 ratio=false orientation=true enlarge=0 resample=0"},
    {"canvas( 0 #-10 #20 4 255 0 256 0 )",
     "Canvas_resize mode=0 width=-10 height=20 unit=0 relative=true ratio=false position=4 color=#ff0000 "
     "alpha=255 orientation=false"},
    {"canvas( 1 120% 110% 8 )",
     "Canvas_resize mode=0 width2=120 height2=110 unit=1 relative=false ratio=true position=8 color=#000000 "
     "alpha=255 orientation=true"},
    {"rotate( -1.25e1 1.0 1 2 3 )", "Rotate byexif=false angle=-12.5 smooth=true color=#010203"},
    {"colors( 2 200 )\ngrey( 3 5 )\nbinary( halft90 )\naddalpha\ntruecolors",
     "Change_color_depth method=1 dither=5 ncompo=128; Change_color_depth method=2 dither=1 ncompo=4; "
     "Change_color_depth method=0 dither=3; Change_color_depth method=4 alpha=255; Change_color_depth "
     "method=3"},
    {"text( 255 16711680 \"DejaVu Sans\" -20 0 1 0 8 5 6 \") caf\xE9|a||b\" )",
     "Text textColor=#ff0000 fillColor=#0000ff fontName=DejaVu Sans fontSize=20 isItalic=false isBold=true "
     "useFill=true position=8 marginX=5 marginY=6 text=) café\na\nb"},
    {"watermark( \"/my logo.png\" )",
     "Watermark filename=/my logo.png opacity=100 position=0 no_alpha=false delta_x=0 delta_y=0"},
    {"icc_convert( \"\" /b.icc 1 0 3 )",
     "ICC_convert input_profile= output_profile=/b.icc ignore_embedded=true black_compensation=false "
     "rendering=3"},
    {"dpi( 1 300 200 )\nclean( 3 )", "Set_DPI keep=true x=300 y=200; Clean_metadata flags=18"},
    {"noise( poisson 0.5 )\nnoise( reduce )\nedgedetect( heavy )",
     "Add_noise type=2 value=0.5; Reduce_noise; Edge_detect type=2"},
    {"deinter( even int )", "De-interlace eliminate=1 new_fields=0"},
    {"\xEF\xBB\xBF#blur 1\r\n\r\n  blur(   5 )\r\n; slice\r\nsepia\r\nshear",
     "Blur value=5; Sepia value=0; Shear"},
};

// Those that are not among the translations.
const char* const otherLines =
    "crop 1 2 3 4,xflip,yflip,autocrop 9 1 2 3,autodeskew 1 2 3,replace 1 2 3 4 5 6,extract 2,autolevels,"
    "autocontrast,negate,brightness 9,contrast 9,gamma 1.5,balance 1 2 3,log,solarize 9,posterize "
    "16,normalize,"
    "equalize,conbright 9,gammasat 1.5,hls 1 2 3,levels 9 200,normex 0.5 1.5 0.25,align 0.5 1.5 0.25,shadow "
    "8 9,"
    "edetail,efocus,eedge 9,frestore,edgedetect light,edgedetect medium,emboss,embossmore,average 5,soften 9,"
    "gauss 5,maximum 5,minimum 5,medianb 5,medianc 5,sharpen 9,noise uniform 2,noise gaussian 2,"
    "noise laplacian 2,border3d 9 1 2 3,mosaic 9,slice,tile 9,oil 9,swirl 9,spread 9,lens 9,waves 50 90 10";

TEST(LegacyScripts, BecomeActions)
{
    // A refused file counts as an empty script, so it fails the comparison and the other rows
    // still run.
    for (const auto& row : translations)
        EXPECT_EQ(actionsText(import(row.lines).value_or(Script())), row.actions);
}

TEST(LegacyScripts, ReachThePanelsWithAllTheirValues)
{
    // Commas separate the commands, so none may contain one. These lines also have no brackets,
    // which the import must accept.
    QByteArray lines = QByteArray(otherLines).replace(',', '\n');
    // The byte order mark is dropped because it would now stand in the middle of the file.
    for (const auto& row : translations)
        lines += '\n' + QByteArray(row.lines).replace("\xEF\xBB\xBF", "");
    const Script script = import(lines).value();
    // Without this check a skipped line would go unnoticed, as the loop sees only imported
    // actions.
    EXPECT_TRUE(script.skippedLines.isEmpty());
    for (const auto& [name, given] : script.actions) {
        SCOPED_TRACE(name.toStdString());
        const ProcessBase* const action = findAction(allActions(), name);
        EXPECT_TRUE(action);
        if (!action)
            continue;
        const std::unique_ptr<QWidget> panel(action->createPanel());
        action->setupPanel(panel.get());
        // The panel gets a full set of parameters, since old scripts give only some of them.
        action->setParams(panel.get(), action->withDefaults(given));
        const ParamList shown = action->getParams(panel.get());
        // Only the given keys are compared, because the panel returns others too. A value that the
        // panel limits, or a key that it does not return, fails here.
        for (const auto& [key, value] : given)
            EXPECT_EQ(shown[key.constData()].toString().toStdString(), value.toString().toStdString())
                << key.constData();
    }
}

TEST(LegacyScripts, NameTheLinesTheySkip)
{
    const Script script =
        import("swap( bgr )\nnegate\n\nedgedetect( odd )\nother( blur )\nwatermark " + QByteArray(256, 'x'))
            .value();
    EXPECT_EQ(script.name.toStdString(), "old.one");
    EXPECT_EQ(actionsText(script), "Negative");
    EXPECT_EQ(script.skippedLines,
              (QMap<int, QString>{{1, "swap"}, {4, "edgedetect"}, {5, "other"}, {6, "watermark"}}));
    EXPECT_FALSE(import("Dear reader"));
    // The explicit length of 8 keeps the zero byte, at which the text would otherwise end. That
    // byte makes the whole file refused despite its valid first line.
    EXPECT_FALSE(import(QByteArray("negate\n\0", 8)));
}

TEST(CommandLines, HoldActionsFormatAndFiles)
{
    EXPECT_EQ(exportCommand({}, {}, {}).line.toStdString(), "tessivo ");

    TVKSaveSettings settings;
    settings.JPEGQuality = 90;
    settings.JPEGProgressive = settings.PNGInterlaced = true;
    // The setting is not the number on the command line, where 5 appears as -c 8. The -q 80 for
    // TIFF also shows that it does not take the JPEG quality of 90.
    settings.TIFFCompress = 5;
    const std::pair<const char*, const char*> formats[] = {{"jpeg", "-out jpeg -q 90 -i "},
                                                           {"png", "-out png -clevel 6 -i "},
                                                           {"tiff", "-out tiff -c 8 -q 80 "},
                                                           {"bmp", ""}};
    // Slice can be written as a command and Offset cannot, so leftOut must name Offset each time.
    const ActionList actions = {{&actionNamed("Slice"), {}}, {&actionNamed("Offset"), {}}};
    for (const auto& [format, text] : formats) {
        const ExportedCommand command = exportCommand(
            actions, settings.exportFormat(tvkFormatGetIndex(format)), {"/a.jpg", "/$(b) é.jpg"});
        EXPECT_EQ(command.line.toStdString(),
                  "tessivo -slice  " + std::string(text) + "/a.jpg '/$(b) é.jpg' ");
        // The text is empty only for BMP, which has no output options and must be reported too.
        EXPECT_EQ(command.leftOut.join(", ").toStdString(), *text ? "Offset" : "Offset, Output format BMP");
    }
    EXPECT_FALSE(saveCommand("/missing/job.sh", {}));
}

// A script from a stranger can give any key of any action any text.
TEST(CommandLines, ReachTheConverterLiterallyThroughAShell)
{
    // Tries to end single and double quotes, to run commands and to continue the line with the
    // final backslash. Each > names a file of its own, b to f, so text that the shell interprets
    // would leave a file behind.
    const QString hostile = "a'; >b; '\"; >c; \"$(>d)`>e` \\' * ~ #%1 é\n>f\n\\";
    ActionList actions;
    for (const auto& action : allActions()) {
        // Each parameter in turn gets the text while the others keep their defaults, so a failure
        // of one cannot hide another.
        const ParamList defaults = action->withDefaults({});
        for (const auto& param : defaults) {
            ParamList params = defaults;
            params[param.first.constData()] = hostile;
            actions.append({action.get(), params});
        }
    }
    const QTemporaryDir folder;
    ASSERT_TRUE(saveCommand(folder.filePath("job.sh"), exportCommand(actions, {}, {hostile})));

    QProcess shell;
    shell.setWorkingDirectory(folder.path());
    // A shell function takes the program's place and prints its arguments with a zero byte after
    // each, because they may contain line breaks but no zero byte. The script is read with the dot
    // command so that it sees the function.
    shell.start("sh", {"-c", R"(tessivo() { printf '%s\0' "$@"; }; . ./job.sh)"});
    ASSERT_TRUE(shell.waitForFinished(60000));
    EXPECT_EQ(shell.readAllStandardError().toStdString(), "");
    // Finds redirections that took effect, which need not print an error.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("job.sh"));
    const QByteArrayList words = shell.readAllStandardOutput().split('\0');
    // Only words equal to the whole text count, so an argument that was split or altered is
    // missing from the sum. An action that gains a free text option on the command line raises the
    // number.
    EXPECT_EQ(words.count(hostile.toUtf8()), 6);  // text, font, watermark, two profiles, and the file
}

}  // namespace
