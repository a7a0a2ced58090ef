// What one start writes the next one reads, and what nobody could have written gives the defaults.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QFont>
#include <QTemporaryDir>
#include <functional>

#include "app/core/colorsetting.h"
#include "app/core/fileformat.h"
#include "app/core/generalsettings.h"
#include "app/core/languagecombobox.h"
#include "app/core/rawfiles.h"
#include "app/core/settingshelper.h"
#include "app/core/settingsstore.h"
#include "app/core/tvksettings.h"
#include "app/core/viewsettings.h"
#include "app/platform/fileattribute.h"
#include "app/platform/trash.h"
#include "app/platform/userfolder.h"

// Qt then throws std::bad_alloc as it does without the sanitizer.
extern "C" const char* __asan_default_options()
{
    return "allocator_may_return_null=1";
}

namespace {

// The program with the library, in a home of its own.
class Program : public testing::Environment {
    void SetUp() override
    {
        qputenv("HOME", QFile::encodeName(m_home.path()));
        qunsetenv("XDG_CONFIG_HOME");
        qunsetenv("XDG_DATA_HOME");
        m_application = std::make_unique<QApplication>(m_count, m_arguments);
        tvkInitLibraryEx(true);
    }
    void TearDown() override
    {
        MySingleton<TVKSettings>::destroy();
        MySingleton<GeneralSettings>::destroy();
        tvkExitLibrary();
        m_application.reset();
    }

    QTemporaryDir m_home;
    int m_count = 1;
    char m_name[5] = "test";
    char* m_arguments[2] = {m_name, nullptr};
    std::unique_ptr<QApplication> m_application;
};

testing::Environment* const program = testing::AddGlobalTestEnvironment(new Program);

class Settings : public testing::Test {
protected:
    QString path(const QString& name) const { return m_folder.filePath(name); }

    void write(const QString& name, const QByteArray& bytes)
    {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }

    QTemporaryDir m_folder;
};

// Fills `to` with what a new settings object writes after it has read `from`.
struct Kind {
    const char* name;
    std::function<void(QSettings& from, QSettings& to)> pass;
    QStringList fixedKeys;  // written the same whatever was read
};

const Kind kinds[] = {
    {"general",
     [](QSettings& from, QSettings& to) {
         GeneralSettings settings;
         settings.load(from);
         settings.save(to);
     },
     {"General/version"}},
    {"load",
     [](QSettings& from, QSettings& to) {
         TVKLoadSettings settings;
         settings.load("Load", from);
         settings.save("Load", to);
     },
     {"Load/useGamma", "Load/useSharpen"}},
    {"save",
     [](QSettings& from, QSettings& to) {
         TVKSaveSettings settings;
         settings.load("Save", from);
         settings.save("Save", to);
     },
     {}},
    {"viewer",
     [](QSettings& from, QSettings& to) {
         ViewSettings settings;
         settings.load(from);
         settings.save(to);
     },
     {}},
};

QVariant another(const QVariant& value)
{
    switch (value.userType()) {
        case QMetaType::Bool:
            return !value.toBool();
        case QMetaType::Int:
            return value.toInt() ? value.toInt() - 1 : 1;
        case QMetaType::UInt:
            return value.toUInt() + 4;
        case QMetaType::Float:
            return QVariant::fromValue(value.toFloat() + 0.25f);
        case QMetaType::Double:
            return value.toDouble() - 0.25;
        case QMetaType::QSize:
            return value.toSize() + QSize(1, 2);
        case QMetaType::QRect:
            return QRect(1, 2, 3, 4);
        case QMetaType::QFont:
            return QFont("Another", 33);
        case QMetaType::QVariantMap:
            return QVariantMap{{"4", 1024}};
        case QMetaType::QByteArray:
            return QByteArray("other");
        default: {
            QStringList words = value.toString().split(' ');  // of a text, or the levels of a colour
            words[0] = "7";
            return words.join(' ');
        }
    }
}

typedef QMap<QString, QVariant> Values;

Values valuesOf(const QSettings& store)
{
    Values values;
    for (const QString& key : store.allKeys())
        values[key] = store.value(key);
    return values;
}

std::string differences(const Values& values, const Values& expected)
{
    QStringList keys;
    for (const QString& key : expected.keys()) {
        if (values[key] != expected[key])
            keys.append(key);
    }
    return keys.join(' ').toStdString();
}

}  // namespace

TEST_F(Settings, EachValueIsReadBackAlone)
{
    for (const Kind& kind : kinds) {
        QSettings from(path("from"), QSettings::IniFormat), to(path("to"), QSettings::IniFormat);
        from.clear();
        to.clear();
        kind.pass(from, to);
        const Values defaults = valuesOf(to);
        ASSERT_GT(defaults.size(), 50) << kind.name;

        for (const QString& key : defaults.keys()) {
            Values changed = defaults;
            changed[key] = another(defaults[key]);
            from.clear();
            from.setValue(key, changed[key]);
            kind.pass(from, to);
            EXPECT_EQ(differences(valuesOf(to), kind.fixedKeys.contains(key) ? defaults : changed), "")
                << key.toStdString();
        }
    }
}

TEST_F(Settings, NonsenseGivesTheDefaults)
{
    const QVariant nonsense[] = {
        "nonsense",
        "",
        "1e300",
        "-99999999999999999999",
        "nan",
        QStringList{"1", "0"},
        QByteArray("\0\1\xff", 3),
        QSize(1, 1),
        QVariantMap(),
        QString(100000, '9'),
    };
    const QList<int> exactTypes = {QMetaType::Bool,   QMetaType::Int,   QMetaType::UInt, QMetaType::Float,
                                   QMetaType::Double, QMetaType::QRect, QMetaType::QFont};
    for (const Kind& kind : kinds) {
        QSettings from(path("from"), QSettings::IniFormat), to(path("to"), QSettings::IniFormat);
        from.clear();
        to.clear();
        kind.pass(from, to);
        const Values defaults = valuesOf(to);
        for (const QVariant& value : nonsense) {
            for (const QString& key : defaults.keys()) {
                if (exactTypes.contains(defaults[key].userType()))
                    from.setValue(key, value);
            }
            kind.pass(from, to);
            EXPECT_EQ(differences(valuesOf(to), defaults), "") << value.toString().left(30).toStdString();
        }
    }
}

TEST_F(Settings, ValuesOutOfTheirRangeGiveTheDefaults)
{
    const struct {
        const char* key;
        QVariant value;
    } cases[] = {
        {"Load/PDFDpi", 4},
        {"Load/PDFDpi", 10000},
        {"Load/EXRGamma", 0},
        {"Load/RAWFlag", 3},
        {"Load/RAWWidth", -5},
        {"Load/ICCProfile", QString(100000, 'x')},
        {"Load/PDFPageSize", -1},
        {"Save/JPEGQuality", 101},
        {"Save/WebPFileSize", -1},
        {"Save/AvifColorMax", 64},
        {"Viewer/panSize", QSize(-7, 1000000)},
        {"Start/dbFlag", 4},
        {"Viewer/backColor", "1 2 300"},
        {"Viewer/backColor", "1 2 3 4"},
    };
    for (const Kind& kind : kinds) {
        QSettings from(path("from"), QSettings::IniFormat), to(path("to"), QSettings::IniFormat);
        from.clear();
        to.clear();
        kind.pass(from, to);
        const Values defaults = valuesOf(to);
        for (const auto& one : cases) {
            from.clear();
            from.setValue(one.key, one.value);
            kind.pass(from, to);
            EXPECT_EQ(differences(valuesOf(to), defaults), "") << one.key;
        }
    }
}

TEST_F(Settings, ADamagedFileIsReadAsFarAsItGoesAndWrittenAnew)
{
    const struct {
        const char* what;
        QByteArray bytes;
    } files[] = {
        {"cut short", "[Load]\nPDFDpi=300\n[Sa"},
        {"cut inside a value", "[Load]\nPDFDpi=300\n[Viewer]\ninfoFont=\"@Variant(\\0\\0\\0@\\0\\0"},
        {"no settings at all", QByteArray(5000, '\xe9') + QByteArray(5000, '\0') + "=["},
        {"a list that claims two thousand million entries",
         "[Load]\nPDFDpi=300\nx=\"@Variant(\\0\\0\\0\\xb\\x7f\\xff\\xff\\xff)\"\n"},
    };
    for (const auto& file : files) {
        write("from.ini", file.bytes);
        const QStringList arguments = {"ravinex", "-ini", path("from.ini")};
        {
            const SettingsStore store = openSettingsStore(arguments, m_folder.path());
            ASSERT_EQ(store.kind, GeneralSettings::IniCustom) << file.what;
            for (const Kind& kind : kinds)
                kind.pass(*store.settings, *store.settings);
            store.settings->setValue("Load/PDFDpi", 144);
        }
        const SettingsStore again = openSettingsStore(arguments, m_folder.path());
        EXPECT_EQ(again.settings->value("Load/PDFDpi").toInt(), 144) << file.what;
        EXPECT_EQ(again.settings->value("Save/JPEGQuality").toInt(), 80) << file.what;
    }
}

TEST_F(Settings, TheNextStartReadsWhatThisOneWrote)
{
    const QFont font("Another", 33, QFont::Bold);
    {
        GeneralSettings general;
        general.maxRecent = 7;
        general.showAgainResults = {{"16384", 1024}};
        general.save(general.store());
        TVKLoadSettings load;
        load.EXRGamma = 1.7f;
        load.ICCProfile = "/home/é, \"ü\"/[a] 100%.icc";
        load.save("Load", general.store());
        ViewSettings viewer;
        viewer.infoFont = font;
        viewer.save(general.store());
    }
    struct stat status;
    ASSERT_EQ(stat(QFile::encodeName(userConfigFolder() + "ravinex.ini"), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);

    GeneralSettings general;
    general.load(general.store());
    EXPECT_EQ(general.maxRecent, 7);
    EXPECT_EQ(general.showAgainResults.value("16384").toInt(), 1024);
    EXPECT_TRUE(general.versionIsGreaterThan("0.64"));
    EXPECT_FALSE(general.versionIsGreaterThan("1.98"));
    EXPECT_FALSE(general.versionIsGreaterThan("0.64.1"));
    TVKLoadSettings load;
    load.load("Load", general.store());
    EXPECT_EQ(load.EXRGamma, 1.7f);
    EXPECT_EQ(load.ICCProfile, "/home/é, \"ü\"/[a] 100%.icc");
    ViewSettings viewer;
    viewer.load(general.store());
    EXPECT_EQ(viewer.infoFont, font);
}

TEST_F(Settings, TheStoreIsTheFirstThatApplies)
{
    typedef GeneralSettings General;
    write("given.ini", "");
    const QString given = path("given.ini"), missing = path("missing.ini");
    const struct {
        QStringList arguments;
        bool isBesideProgram, hasViewer;
        int kind;
        bool isTest;
    } cases[] = {
        {{}, false, false, General::IniUserFolder, false},
        {{}, false, true, General::IniViewerStore, false},
        {{}, true, true, General::IniAppFolder, false},
        {{"-ini", given}, true, true, General::IniCustom, false},
        {{"-ini", missing, "-testnew"}, true, true, General::IniAppFolder, false},
        {{"-INI", given}, false, false, General::IniUserFolder, false},
        {{"-ini"}, false, false, General::IniUserFolder, false},
        {{"-TestNew"}, true, true, General::IniCustom, true},
    };
    for (const auto& one : cases) {
        QSettings viewer("Pexolt", "Quandril");
        one.hasViewer ? viewer.setValue("Start/startupType", 1) : viewer.remove("Start/startupType");
        viewer.sync();
        const QString beside = path("ravinex.ini");
        one.isBesideProgram ? write("ravinex.ini", "") : void(QFile::remove(beside));

        const SettingsStore store = openSettingsStore(one.arguments, m_folder.path());
        EXPECT_EQ(store.kind, one.kind) << one.arguments.join(' ').toStdString();
        EXPECT_EQ(store.isTest, one.isTest) << one.arguments.join(' ').toStdString();
        viewer.clear();
    }
}

TEST(LoadParams, FollowTheOptionsAndTheNameOfTheFile)
{
    struct Facts {
        unsigned flags;
        int fullSize, embedded, width, height, offset;

        bool operator==(const Facts& other) const { return !memcmp(this, &other, sizeof *this); }
    };
    const unsigned quick = tvkLoadComments | tvkLoadFast | tvkLoadReduced;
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
        EXPECT_EQ(params.IccFlags, forDisplay ? 3 : 0);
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
    for (const bool isOn : {true, false}) {
        store.setValue("Save/useOriginalJPEGQuality", isOn);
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
        for (const auto& param : format.second)
            texts[param.first.constData()] = param.second.toString();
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
    store.setValue("Format/archive", "zip  gz");
    store.setValue("Format/audio", "");
    kinds.load(store);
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
    EXPECT_EQ(loadColorSetting(store, "color", invalid, true), invalid);
}

TEST_F(Settings, FileTimesAndProtectionComeBack)
{
    write("a", "source");
    const timespec times[2] = {{1000000000, 123456789}, {1100000000, 987654321}};
    const QByteArray name = QFile::encodeName(path("a"));
    utimensat(AT_FDCWD, name, times, 0);
    chmod(name, 0440);
    const MyFileAttribute source(path("a"), true);

    QFile::remove(path("a"));
    write("a", "written anew");
    source.applyChanges(MyFileAttribute::Attributes | MyFileAttribute::Times);
    write("copy", "copy");
    source.copyTo(path("copy"), MyFileAttribute::AllTimes);
    for (const char* const file : {"a", "copy"}) {
        struct stat status;
        ASSERT_EQ(stat(QFile::encodeName(path(file)), &status), 0);
        EXPECT_EQ(status.st_mtim.tv_sec, times[1].tv_sec);
        EXPECT_EQ(status.st_mtim.tv_nsec, times[1].tv_nsec);
        EXPECT_EQ((status.st_mode & 0777) == 0440, !strcmp(file, "a"));
    }

    const MyFileAttribute missing(path("missing"));
    EXPECT_FALSE(missing.isOk());
    missing.copyTo(path("copy"), 7);
}

// The first file goes to the trash of a user who has never had one.
TEST_F(Settings, DeletedFilesCanBeTakenOutOfTheTrash)
{
    const QString folder = QDir::home().filePath("pictures"), current = QDir::currentPath();
    QDir().mkpath(folder);
    QDir::setCurrent(folder);
    for (const char* const name : {"a", "b"}) {
        QFile file(name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.close();
        EXPECT_TRUE(RemoveFileOrRecycle(QFileInfo(name).absoluteFilePath(), true));
        EXPECT_FALSE(QFile::exists(name));
        EXPECT_TRUE(QFile::exists(QDir::home().filePath(QString(".local/share/Trash/files/") + name)));
    }
    EXPECT_FALSE(RemoveFileOrRecycle("a", true));
    EXPECT_FALSE(RemoveFileOrRecycle("a", false));
    EXPECT_TRUE(QDir(folder).isEmpty());
    QDir::setCurrent(current);
}

TEST(Languages, AreThoseOfTheTranslationsFound)
{
    const QString folder = QCoreApplication::applicationDirPath() + "/language";
    ASSERT_TRUE(QDir().mkpath(folder));
    for (const char* const name : {"/pexolt_de.qm", "/pexolt_xx.qm"})
        QFile(folder + name).open(QIODevice::WriteOnly);

    LanguageComboBox box;
    box.init("de");
    EXPECT_EQ(box.currentLanguage(), "de");
    EXPECT_EQ(box.currentText(), "[de] German");
    box.init("");
    QStringList texts;
    for (int i = 0; i < box.count(); ++i)
        texts.append(box.itemText(i));
    EXPECT_EQ(texts.join('|'), "<Autodetect>|[en] English|[de] German|xx");
    EXPECT_EQ(box.currentLanguage(), "");
    QDir(folder).removeRecursively();
}
