// The owner of the one settings store, and the options of its groups "Start", "Policy" and "General".
#pragma once

#include <QByteArray>
#include <QString>
#include <QVariantMap>
#include <memory>

class QSettings;

const char* const programVersion = "1.98";

class GeneralSettings {
public:
    // The location of a folder or of the settings file. The values are stored in the settings.
    enum IniType {
        IniUserFolder = 0,
        IniAppFolder = 1,
        IniCustom = 2,
        IniViewerStore = 3,  // the store of the viewer from the same maker
        IniSameAsDB = 4,
    };

    enum Policy : unsigned {
        PolicyNoMenuAllCategories = 0x1,
        PolicyNoSettings = 0x10,
        PolicyNoSettingsCatalog = 0x100,
        PolicyNoSettingsBaseFolder = 0x200,
    };

    // Opens the settings store; which one depends on the command line and on the files that exist.
    GeneralSettings();
    ~GeneralSettings();  // writes what is pending
    GeneralSettings(const GeneralSettings&) = delete;
    GeneralSettings& operator=(const GeneralSettings&) = delete;

    // For the GUI thread only.
    QSettings& store() { return *m_store; }
    std::unique_ptr<QSettings> exchangeStore(std::unique_ptr<QSettings> store);  // returns the old one

    void load(QSettings& store);
    void save(QSettings& store) const;

    // Compares the version that last wrote the store. Only versions of the form major.minor can be compared.
    bool versionIsGreaterThan(const QByteArray& other) const;

    // Folders end with "/".
    QString pathFor(int kind, const QString& folder) const;
    QString pathForIni() const;
    QString pathForOther() const;
    QString pathForDB() const;
    QString pathForThumbDB() const;

    // The name templates below, with the present date and time.
    QString webName() const;
    QString scanName() const;
    QString screenshotName() const;
    QString wallpaperName() const;

    unsigned policy = 0;  // Policy
    int iniType = IniUserFolder;
    int otherFlag, dbFlag, dbThumbFlag;  // IniType
    QString otherFolder, dbFolder, dbThumbFolder;
    bool allFormats, oneInstance, allInTab, useTabs, tabsOnBottom;
    int tabWidthMax, tabMax, tabThumb;
    bool tabClose;
    int tabDoubleClick;
    bool hideMenuBar, tabIconify;
    int maxRecent;
    bool purgeRecent, sync, expandUNC, singleView;
    unsigned showAgain;  // a bit for each question that is not to be asked again
    QVariantMap showAgainResults;
    bool iconProviderBug;
    QByteArray version;  // of the program that last wrote the store
    QString language;    // of the interface
    int startupType;
    QString customPath;
    int startInFull;
    bool startBrowser, restoreLastFilename, classicSaveDialog, scanClose;
    int debug;
    bool confirmDel, useRecycleBin, selectNewFiles;
    int copyTemplate;
    bool savingKeepDate, metaKeepDate;
    int savingChanges;
    bool renameDialog, lrotateBackup, lcropBackup, lotherBackup, pasteIntoSubfolder;
    QString webNameTemplate, scanNameTemplate, screenshotNameTemplate, wallpaperNameTemplate, mapService;
    int dblMode, midMode, enterMode, escKeyMode;
    bool escKeyClosesTab, zoomPan, positiveRatio;
    bool showWriteSettings, showMostUsedFormat, useAnonymousLogs, dropLink;
    bool useInternalVideoPlayer;

    bool testStore = false;
    double scaleFactor = 1.0;  // of the primary screen
    bool highResolution = false;

private:
    std::unique_ptr<QSettings> m_store;
};
