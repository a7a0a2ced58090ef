// What one start writes the next one reads, and what nobody could have written gives the defaults.
#include <sys/stat.h>

#include <QFont>

#include "app/core/settings/generalsettings.h"
#include "app/core/settings/metasettings.h"
#include "app/core/settings/settingsstore.h"
#include "app/core/settings/tvksettings.h"
#include "app/core/settings/viewsettings.h"
#include "app/meta/description.h"
#include "app/meta/options.h"
#include "app/platform/userfolder.h"
#include "tests/app/support/files.h"

namespace {

typedef QMap<QString, QVariant> Values;

// The objects are new, so what they write comes from the store or from their defaults. Both
// arguments may be the same store, as in the test of damaged files; each object reads its values
// before it writes them.
void readAndWriteAll(QSettings& from, QSettings& to)
{
    GeneralSettings general;
    general.load(from);
    general.save(to);
    TVKLoadSettings load;
    load.load("Load", from);
    load.save("Load", to);
    TVKSaveSettings save;
    save.load("Save", from);
    save.save("Save", to);
    ViewSettings viewer;
    viewer.load(from);
    viewer.save(to);
}

class Settings : public Files {
protected:
    // What the program writes after it has read the given values.
    Values passOn(const Values& stored)
    {
        // Values of the last call would otherwise mix with the given ones.
        m_from.clear();
        for (const QString& key : stored.keys())
            m_from.setValue(key, stored[key]);
        readAndWriteAll(m_from, m_to);

        Values written;
        for (const QString& key : m_to.allKeys())
            written[key] = m_to.value(key);
        return written;
    }

    // These two have to stand before m_defaults, whose initialiser calls passOn and uses both:
    // members are initialised in the order of their declaration.
    QSettings m_from{path("from"), QSettings::IniFormat}, m_to{path("to"), QSettings::IniFormat};
    // From an empty store each object can only write its defaults.
    const Values m_defaults = passOn({});
};

// Empty when all expected keys agree. A key that the values lack reads as an invalid QVariant and
// is listed; keys beyond the expected ones are not compared.
std::string differences(const Values& values, const Values& expected)
{
    QStringList keys;
    for (const QString& key : expected.keys()) {
        if (values[key] != expected[key])
            keys.append(key);
    }
    return keys.join(' ').toStdString();
}

// The result must differ from the given value and still be one the reader accepts, or a rightful
// rejection would look like a lost value.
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
            // Also an exact binary fraction, but downwards: 1 becomes 0.75.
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
            // An empty text still splits into one empty word, so the index is valid; "1 2 3"
            // becomes "7 2 3", which is still a colour.
            words[0] = "7";
            return words.join(' ');
        }
    }
}

}  // namespace

TEST_F(Settings, EachValueIsReadBackAlone)
{
    const QStringList fixedKeys = {"General/version", "Load/useGamma", "Load/useSharpen"};
    for (const QString& key : m_defaults.keys()) {
        Values expected = m_defaults;
        const QVariant value = another(m_defaults[key]);
        // The fixed keys are stored with a changed value like the rest, but their default is
        // expected to come out.
        if (!fixedKeys.contains(key))
            expected[key] = value;
        EXPECT_EQ(differences(passOn({{key, value}}), expected), "") << key.toStdString();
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
    // The types left out could rightly hold some of these values: "nonsense" is a proper text, and
    // QSize(1, 1) is a real size.
    const QList<int> exactTypes = {QMetaType::Bool,   QMetaType::Int,   QMetaType::UInt, QMetaType::Float,
                                   QMetaType::Double, QMetaType::QRect, QMetaType::QFont};
    for (const QVariant& value : nonsense) {
        Values stored;
        for (const QString& key : m_defaults.keys()) {
            if (exactTypes.contains(m_defaults[key].userType()))
                stored[key] = value;
        }
        // Cut to 30 characters, as one of the values has 100000 digits.
        EXPECT_EQ(differences(passOn(stored), m_defaults), "") << value.toString().left(30).toStdString();
    }

    // Here the value can be read but lies outside what the option allows, such as a quality of 101
    // or a colour level of 300, and each is tried by itself. The last colour has a fourth level,
    // which this key does not take.
    const QPair<const char*, QVariant> outOfRange[] = {
        {"Load/PDFDpi", 4},
        {"Load/PDFDpi", 10000},
        {"Load/EXRGamma", 0},
        {"Load/RAWFlag", 3},
        {"Load/ICCProfile", QString(100000, 'x')},
        {"Load/PDFPageSize", -1},
        {"Save/JPEGQuality", 101},
        {"Save/WebPFileSize", -1},
        {"Viewer/panSize", QSize(-7, 1000000)},
        {"Start/dbFlag", GeneralSettings::IniSameAsDB},
        {"Viewer/backColor", "1 2 300"},
        {"Viewer/backColor", "1 2 3 4"},
    };
    for (const auto& one : outOfRange)
        EXPECT_EQ(differences(passOn({{one.first, one.second}}), m_defaults), "") << one.first;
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
        write("from.ini", file.bytes.toStdString());
        const QStringList arguments = {"ravinex", "-ini", path("from.ini")};
        {
            // Lives in a block of its own, since the file has to be written out and closed before
            // it is opened again below.
            const SettingsStore store = openSettingsStore(arguments, m_folder.path());
            // Even a damaged file counts as the one given, and no other store is taken in its
            // place.
            ASSERT_EQ(store.kind, GeneralSettings::IniCustom) << file.what;
            readAndWriteAll(*store.settings, *store.settings);
            store.settings->setValue("Load/PDFDpi", 144);
        }
        const SettingsStore again = openSettingsStore(arguments, m_folder.path());
        EXPECT_EQ(again.settings->value("Load/PDFDpi").toInt(), 144) << file.what;
        // None of the files holds this key, so 80 comes from the defaults that readAndWriteAll
        // wrote.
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
        // 1.7 has no exact binary form, so the store has to keep enough digits to give back the
        // very same float.
        load.EXRGamma = 1.7f;
        // Full of characters that an INI file treats in its own way: an unquoted comma, for one,
        // would turn the path into a list.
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
    // Bounded from both sides: above 0.64 but not above 0.64.1, so the third part of a version
    // counts.
    EXPECT_TRUE(general.versionIsGreaterThan("0.64"));
    EXPECT_FALSE(general.versionIsGreaterThan("1.98"));
    EXPECT_FALSE(general.versionIsGreaterThan("0.64.1"));
    EXPECT_TRUE(QRegExp("Web-20\\d\\d-\\d\\d-\\d\\d_\\d\\d-\\d\\d").exactMatch(general.webName()));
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
    // An existing file given with "-ini" comes first, then the file beside the program, the
    // viewer's store and the user's folder. "-INI", or "-ini" without a path, is passed over,
    // while "-TestNew" is taken in mixed case and wins over the file beside the program. Behind an
    // "-ini" whose file does not exist, "-testnew" has no effect.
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
        // The viewer's store counts as present by this one key.
        one.hasViewer ? viewer.setValue("Start/startupType", 1) : viewer.remove("Start/startupType");
        viewer.sync();
        const QString beside = path("ravinex.ini");
        one.isBesideProgram ? write("ravinex.ini", "") : void(QFile::remove(beside));

        const SettingsStore store = openSettingsStore(one.arguments, m_folder.path());
        EXPECT_EQ(store.kind, one.kind) << one.arguments.join(' ').toStdString();
        EXPECT_EQ(store.isTest, one.isTest) << one.arguments.join(' ').toStdString();
        // This store lies outside the folder of the test, so its key would otherwise reach the
        // next case.
        viewer.clear();
    }
}

TEST_F(Settings, ReadersOfMetadataGetTheirs)
{
    // 18 is kept as code page, while -1 and a text that is no number both give 0.
    const struct {
        QVariant stored;
        int codePage;
    } cases[] = {{18, 18}, {-1, 0}, {"nonsense", 0}};
    for (const auto& one : cases) {
        m_from.setValue("IPTC/defaultCodec", one.stored);
        m_from.setValue("Metadata/useUtf8ForDescription", one.codePage == 18);
        // Fills globals instead of a settings object, so the results are checked there; each round
        // has to overwrite what the last one left.
        loadMetaOptions(m_from);
        EXPECT_EQ(metaOptions.iptcCodePage, one.codePage);
        EXPECT_EQ(Description::s_useUtf8, one.codePage == 18);
    }
}
