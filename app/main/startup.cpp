/*
 * Brings up the settings, the picture library, the translations and the metadata services in the
 * constructor, and takes them down in the destructor. The general settings are loaded first,
 * because the library and the language depend on what they and their store hold. Loading and
 * saving share that one store, so it is closed only after the last write. The library and the
 * other settings objects are destroyed only if the list's threads have ended.
 */
#include "app/main/startup.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QLocale>
#include <QSettings>
#include <QThreadPool>
#include <QTranslator>
#include <clocale>

#include "app/core/files/xmpsidecar.h"
#include "app/core/icons.h"
#include "app/core/resourcepath.h"
#include "app/core/settings/changedsettings.h"
#include "app/core/settings/fileformat.h"
#include "app/core/settings/generalsettings.h"
#include "app/core/settings/metasettings.h"
#include "app/core/settings/tvksettings.h"
#include "app/core/settings/viewsettings.h"
#include "app/filelist/model/itemmodelmanager.h"
#include "app/filelist/settings/mydelegatesettings.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/api/library.h"

namespace {

GeneralSettings& general()
{
    return MySingleton<GeneralSettings>::instance();
}

}  // namespace

void Startup::nameProgram()
{
    QCoreApplication::setOrganizationName("Pexolt");
    QCoreApplication::setOrganizationDomain("pexolt.com");
    QCoreApplication::setApplicationName("Ravinex");
}

Startup::Startup(const QStringList& arguments)
{
    // QApplication has set the user's locale, whose decimal separator must not reach files.
    setlocale(LC_NUMERIC, "C");

    QSettings& store = general().store();
    general().load(store);
    startLibrary();
    setLanguage(store.value("Start/language").toString(), arguments.contains("-en", Qt::CaseInsensitive));
    general().save(store);
    loadSettings(store);
    XmpMeta::initStatic();

    QDir::setSearchPaths("THUMB", {resourcePath(resourceThumbs)});
    initIcons();

    // Covers the library's and the general settings only. The group names "Load" and "Save" must
    // stay the ones that loadSettings() reads.
    m_settings = std::make_unique<ChangedSettings>([] {
        QSettings& store = general().store();
        const TVKSettings& library = MySingleton<TVKSettings>::instance();
        library.load.save("Load", store);
        library.save.save("Save", store);
        general().save(store);
    });
}

void Startup::startLibrary() const
{
    // The general settings must be loaded by now, since allFormats below comes from them.
    tvkSetExeArg(QFile::encodeName(QCoreApplication::applicationFilePath()));
    tvkInitLibraryEx(general().allFormats);
}

void Startup::setLanguage(const QString& stored, bool isEnglishForced)
{
    if (isEnglishForced || stored == "en")
        return;
    // On a German system with nothing stored this is "de_DE". QTranslator looks for "pexolt_de_DE"
    // and then for the shorter "pexolt_de", so one file serves all German-speaking countries.
    const QString language = stored.isEmpty() ? QLocale().name() : stored;
    // Qt's own dialogs are translated only together with the program.
    if (translate("pexolt_" + language))
        translate("qt_" + language);
}

bool Startup::translate(const QString& file)
{
    // The parent keeps the translator alive after this method, as the application does not own it.
    // One that failed to load also stays until the end.
    auto* const translator = new QTranslator(&m_translators);
    return translator->load(file, resourcePath(resourceLanguage)) &&
           QCoreApplication::installTranslator(translator);
}

void Startup::loadSettings(QSettings& store) const
{
    loadMetaOptions(store);
    MyThumbSettings& thumbnails = MySingleton<MyThumbSettings>::instance();
    thumbnails.load(store);
    wantedSidecars = thumbnails.metadata.sidecars();
    MySingleton<ViewSettings>::instance().load(store);
    MySingleton<FileFormat>::instance().load(store);
    TVKSettings& library = MySingleton<TVKSettings>::instance();
    library.load.load("Load", store);
    library.save.load("Save", store);
}

void Startup::saveSettings() const
{
    m_settings->write();
}

Startup::~Startup()
{
    const bool haveThreadsEnded = MySingleton<ItemModelManager>::instance().endThreads();
    QThreadPool::globalInstance()->waitForDone();

    // The settings are written through the store, so this must come before GeneralSettings is
    // destroyed.
    saveSettings();
    MySingleton<GeneralSettings>::destroy();  // closes the store
    // A thread that still runs may use the library and the objects below, so they are left as they
    // are.
    if (!haveThreadsEnded)
        return;

    XmpMeta::exitStatic();
    tvkExitLibrary();
    MySingleton<ItemModelManager>::destroy();
    MySingleton<MyDelegateSettings>::destroy();
    MySingleton<TVKSettings>::destroy();
    MySingleton<MyThumbSettings>::destroy();
    MySingleton<ViewSettings>::destroy();
    MySingleton<FileFormat>::destroy();
}
