/*
 * Keeps the program's general options and the QSettings object they are read from and written to.
 * Three tables tie keys to members: the constructor sets the members to the tables' defaults and
 * then opens the store, while reading waits for load(). save() writes two of the tables back and
 * puts the program's own version beside them. The path functions turn a stored place and folder
 * into a path through pathFor(), and the name functions expand a template at the moment of the
 * call. exchangeStore() swaps the store object, which lets ChangedSettings divert a save into a
 * scratch file.
 */
#include "app/core/settings/generalsettings.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QScreen>

#include "app/core/settings/settingshelper.h"
#include "app/core/settings/settingsstore.h"
#include "app/core/settings/storedoption.h"
#include "app/meta/template/template.h"
#include "app/platform/userfolder.h"

namespace {

typedef GeneralSettings General;
typedef QVector<StoredOption<General>> Options;

const OptionRange places = {General::IniUserFolder, General::IniSameAsDB};
// The database's own place ends at IniViewerStore (3). pathFor() answers IniSameAsDB (4) by asking
// again with dbFlag, so a dbFlag of 4 would make it call itself without end.
const OptionRange databasePlaces = {General::IniUserFolder, General::IniViewerStore};

// A local static is built at the first call, so the table is ready whenever the constructor needs
// it, whatever the order in which other static objects are set up.
const Options& startOptions()
{
    static const Options options = {
        {"startupType", &General::startupType, 1},
        {"startInFull", &General::startInFull, 0},
        {"otherFlag", &General::otherFlag, General::IniUserFolder, places},
        {"dbFlag", &General::dbFlag, General::IniUserFolder, databasePlaces},
        {"dbThumbFlag", &General::dbThumbFlag, General::IniSameAsDB, places},
        {"customPath", &General::customPath, "", pathRange},
        {"otherFolder", &General::otherFolder, "", pathRange},
        {"dbFolder", &General::dbFolder, "", pathRange},
        {"dbThumbFolder", &General::dbThumbFolder, "", pathRange},
        {"startBrowser", &General::startBrowser, true},
        {"singleView", &General::singleView, false},
        {"oneInstance", &General::oneInstance, false},
        {"restoreLastFilename", &General::restoreLastFilename, false},
        {"classicSaveDialog", &General::classicSaveDialog, false},
        {"scanClose", &General::scanClose, true},
        {"debug", &General::debug, 0},
    };
    return options;
}

// The strings are the names in the store and need not match the members, as "m_copyTemplate"
// shows. Renaming one would lose the value that existing stores hold under it.
const Options& generalOptions()
{
    static const Options options = {
        {"allFormats", &General::allFormats, true},
        {"useRecycleBin", &General::useRecycleBin, true},
        {"confirmDel", &General::confirmDel, true},
        {"selectNewFiles", &General::selectNewFiles, true},
        {"m_copyTemplate", &General::copyTemplate, 1},
        {"metaKeepDate", &General::metaKeepDate, true},
        {"lcropBackup", &General::lcropBackup, true},
        {"lotherBackup", &General::lotherBackup, true},
        {"useTabs", &General::useTabs, true},
        {"tabClose", &General::tabClose, true},
        {"zoomPan", &General::zoomPan, true},
        {"positiveRatio", &General::positiveRatio, true},
        {"useInternalVideoPlayer", &General::useInternalVideoPlayer, true},
        {"savingKeepDate", &General::savingKeepDate, false},
        {"renameDialog", &General::renameDialog, false},
        {"lrotateBackup", &General::lrotateBackup, false},
        {"pasteIntoSubfolder", &General::pasteIntoSubfolder, false},
        {"tabsOnBottom", &General::tabsOnBottom, false},
        {"tabIconify", &General::tabIconify, false},
        {"sync", &General::sync, false},
        {"purgeRecent", &General::purgeRecent, false},
        {"savingChanges", &General::savingChanges, 0},
        {"tabWidthMax", &General::tabWidthMax, 20},
        {"tabMax", &General::tabMax, 0},
        {"tabThumb", &General::tabThumb, 1},
        {"tabDoubleClick", &General::tabDoubleClick, 1},
        {"maxRecent", &General::maxRecent, 20},
        {"dblMode", &General::dblMode, 1},
        {"midMode", &General::midMode, 0},
        {"enterMode", &General::enterMode, 1},
        {"escKeyMode", &General::escKeyMode, 0},
        {"showAgain", &General::showAgain, 0u},
        {"showAgainResults", &General::showAgainResults, QVariantMap()},
        {"showWriteSettings", &General::showWriteSettings, false},
        {"showMostUsedFormat", &General::showMostUsedFormat, true},
        {"escKeyClosesTab", &General::escKeyClosesTab, true},
        {"useAnonymousLogs", &General::useAnonymousLogs, true},
        {"dropLink", &General::dropLink, false},
    };
    return options;
}

// The constructor and load() use this table but save() does not, so these can be changed only in
// the store itself. The exception is "version", which save() writes on its own.
const Options& neverWrittenOptions()
{
    static const Options options = {
        {"version", &General::version, ""},
        {"allInTab", &General::allInTab, false},
        {"hideMenuBar", &General::hideMenuBar, false},
        {"expandUNC", &General::expandUNC, false},
        {"iconProviderBug", &General::iconProviderBug, false},
        {"webName", &General::webNameTemplate, "Web-{Current Date [Y-m-d_H-M]}"},
        {"scanName", &General::scanNameTemplate, "Scan-{Current Date [Y-m-d_H-M-S]}"},
        {"screenshotName", &General::screenshotNameTemplate, "Screen-{Current Date [Y-m-d_H-M-S]}"},
        {"wallpaperName", &General::wallpaperNameTemplate, "Wallpaper-{Current Date [Y-m-d_H-M]}"},
        {"mapService", &General::mapService, ""},
    };
    return options;
}

unsigned readPolicy(QSettings& store)
{
    // The first key is worded as a ban and the others as permissions, so their defaults differ.
    // With NoMenuAllCategories=true and settings=false, the result is 0x1 | 0x10 = 0x11.
    static const struct {
        const char* key;
        bool isAllowed;  // by default; the other value sets the bit
        unsigned bit;
    } policies[] = {
        {"NoMenuAllCategories", false, General::PolicyNoMenuAllCategories},
        {"settings", true, General::PolicyNoSettings},
        {"settingsCatalog", true, General::PolicyNoSettingsCatalog},
        {"settingsBaseFolder", true, General::PolicyNoSettingsBaseFolder},
    };

    unsigned bits = 0;
    const SettingsHelper group(store, "Policy");
    for (const auto& policy : policies) {
        bool value;
        group.readBool(value, policy.key, policy.isAllowed);
        if (value != policy.isAllowed)
            bits |= policy.bit;
    }
    return bits;
}

// The template is expanded anew at each call, so a caller that needs the same name twice has to
// keep the result.
QString named(const QString& nameTemplate)
{
    TemplateData data;
    data.dateStyle = templateOutputName;
    QString name;
    TemplateGetString(nameTemplate, name, {}, {}, data);
    return name;
}

QString programFolder()
{
    return QCoreApplication::applicationDirPath();
}

}  // namespace

GeneralSettings::GeneralSettings()
{
    // The bool and int options in the tables have no initialiser in the class, so without these
    // calls they would be indeterminate until load().
    resetOptions(*this, startOptions());
    resetOptions(*this, generalOptions());
    resetOptions(*this, neverWrittenOptions());

    // The application object must exist by now, as its arguments and folder decide which store is
    // opened. The kind found here is what pathForIni() works from, and isTest redirects the
    // folders in pathFor().
    SettingsStore found = openSettingsStore(QCoreApplication::arguments(), programFolder());
    m_store = std::move(found.settings);
    iniType = found.kind;
    testStore = found.isTest;

    // Without a screen the factor stays 1.0 and highResolution false. A factor of 1.25 already
    // counts as high resolution.
    if (const QScreen* const screen = QGuiApplication::primaryScreen())
        scaleFactor = screen->devicePixelRatio();
    highResolution = scaleFactor > 1;
}

// Defined here because deleting through the unique_ptr needs the complete QSettings, which the
// header only declares.
GeneralSettings::~GeneralSettings() = default;

// The caller becomes the owner of the old store, and references taken from store() before the call
// still mean that one. Since store() dereferences the pointer, null must not be left in place.
std::unique_ptr<QSettings> GeneralSettings::exchangeStore(std::unique_ptr<QSettings> store)
{
    return std::exchange(m_store, std::move(store));
}

void GeneralSettings::load(QSettings& store)
{
    {
        // The block closes "Start" before the next group opens. QSettings nests groups, so the
        // later keys would otherwise be looked for beneath "Start".
        const SettingsHelper group(store, "Start");
        readOptions(*this, startOptions(), store);
    }
    policy = readPolicy(store);
    const SettingsHelper group(store, "General");
    readOptions(*this, generalOptions(), store);
    readOptions(*this, neverWrittenOptions(), store);
}

void GeneralSettings::save(QSettings& store) const
{
    {
        const SettingsHelper group(store, "Start");
        writeOptions(*this, startOptions(), store);
    }
    const SettingsHelper group(store, "General");
    writeOptions(*this, generalOptions(), store);
    // The member `version` keeps what load() read, so versionIsGreaterThan() goes on answering for
    // the earlier writer after a save.
    store.setValue("version", QByteArray(programVersion));
}

bool GeneralSettings::versionIsGreaterThan(const QByteArray& other) const
{
    const QList<QByteArray> stored = version.split('.');
    const QList<QByteArray> compared = other.split('.');
    // An empty version, the default when the store has none, does not split into two parts and so
    // gives false.
    if (stored.size() != 2 || compared.size() != 2)
        return false;
    const int major = stored[0].toInt(), comparedMajor = compared[0].toInt();
    // The parts are compared as numbers: a stored 1.98 is not greater than 1.100, since 98 < 100,
    // though as text "98" would sort after "100".
    return major != comparedMajor ? major > comparedMajor : stored[1].toInt() > compared[1].toInt();
}

QString GeneralSettings::pathFor(int kind, const QString& folder) const
{
    // A test store overrides every choice of place, so that test runs keep their files together
    // under the program's folder.
    if (testStore)
        return programFolder() + "/test/";
    switch (kind) {
        case IniAppFolder:
            return programFolder() + '/';
        case IniCustom:
            return folder.isEmpty() ? userConfigFolder() : folder;
        case IniViewerStore:
            // This place is a settings store and not a folder, so there is no path to give.
            return {};
        case IniSameAsDB:
            // The caller's own folder is ignored here. With otherFlag 4, dbFlag 2 and dbFolder
            // "D:/db/", pathForOther() comes back in with kind 2 and returns "D:/db/".
            return pathFor(dbFlag, dbFolder);
        default:
            return userConfigFolder();
    }
}

QString GeneralSettings::pathForIni() const
{
    return pathFor(iniType, {});
}
QString GeneralSettings::pathForOther() const
{
    return pathFor(otherFlag, otherFolder);
}
QString GeneralSettings::pathForDB() const
{
    return pathFor(dbFlag, dbFolder);
}
QString GeneralSettings::pathForThumbDB() const
{
    return pathFor(dbThumbFlag, dbThumbFolder);
}

QString GeneralSettings::webName() const
{
    return named(webNameTemplate);
}
QString GeneralSettings::scanName() const
{
    return named(scanNameTemplate);
}
QString GeneralSettings::screenshotName() const
{
    return named(screenshotNameTemplate);
}
QString GeneralSettings::wallpaperName() const
{
    return named(wallpaperNameTemplate);
}
