#include "app/core/settings/settingsstore.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <new>

#include "app/core/settings/generalsettings.h"
#include "app/platform/userfolder.h"

namespace {

const char fileName[] = "ravinex.ini";

// The store holds accounts and the names of the user's folders. QSettings keeps the permissions when it
// writes.
void makePrivate(const QString& path)
{
    QFile file(path);
    if (file.open(QIODevice::Append))
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
}

// A corrupt binary value can claim any size, and reading it then runs out of memory. Such a file is moved
// aside. Returns null if that fails.
std::unique_ptr<QSettings> openIni(const QString& path)
{
    auto settings = std::make_unique<QSettings>(path, QSettings::IniFormat);
    try {
        settings->allKeys();
        return settings;
    } catch (const std::bad_alloc&) {
        settings.reset();
    }
    const QString aside = path + ".damaged";
    QFile::remove(aside);
    if (!QFile::rename(path, aside))
        return nullptr;
    makePrivate(path);
    return std::make_unique<QSettings>(path, QSettings::IniFormat);
}

// Without a usable file the settings last until the program ends.
std::unique_ptr<QSettings> openOwnIni(const QString& path)
{
    makePrivate(path);
    auto settings = openIni(path);
    return settings ? std::move(settings) : std::make_unique<QSettings>(QString(), QSettings::IniFormat);
}

QString fileAfterIni(const QStringList& arguments)
{
    const int option = arguments.indexOf("-ini");
    const QString path = option < 0 ? QString() : arguments.value(option + 1);
    return QFileInfo(path).isFile() ? path : QString();
}

}  // namespace

SettingsStore openSettingsStore(const QStringList& arguments, const QString& programFolder)
{
    if (arguments.contains("-ini", Qt::CaseInsensitive)) {
        const QString path = fileAfterIni(arguments);
        auto settings = path.isEmpty() ? nullptr : openIni(path);
        if (settings)
            return {std::move(settings), GeneralSettings::IniCustom};
    } else if (arguments.contains("-testnew", Qt::CaseInsensitive)) {
        const QString folder = programFolder + "/test/";
        if (QDir().mkpath(folder))
            return {openOwnIni(folder + fileName), GeneralSettings::IniCustom, true};
    }

    const QString beside = programFolder + '/' + fileName;
    if (QFileInfo::exists(beside)) {
        if (auto settings = openIni(beside))
            return {std::move(settings), GeneralSettings::IniAppFolder};
    }

    auto viewer = std::make_unique<QSettings>("Pexolt", "Quandril");
    if (viewer->contains("Start/startupType"))
        return {std::move(viewer), GeneralSettings::IniViewerStore};

    return {openOwnIni(userConfigFolder() + fileName), GeneralSettings::IniUserFolder};
}
