#include "app/run/runsettings.h"

#include <QBuffer>
#include <QDir>

#include "app/core/settings/generalsettings.h"
#include "app/core/settings/settingshelper.h"
#include "app/core/settings/storedoption.h"
#include "app/meta/path.h"
#include "app/output/ftp/dlgftp.h"
#include "app/output/mail/dlgemail.h"
#include "app/output/photoservices/flickr.h"
#include "app/output/photoservices/picasa.h"
#include "app/output/targets.h"
#include "libtvk/api/formats.h"

namespace {

struct Row {
    StoredOption<RunSettings> option;
    // The attribute's name in the elements "Options" and "Output" of presets.
    const char *inOptions = nullptr, *inOutput = nullptr;
};

// In the order in which presets store them.
const Row rows[] = {
    {{"OutputIdx", &RunSettings::target, RunSettings::Folder, {0, RunSettings::PhotoSharing}}},
    {{"UseFolder", &RunSettings::usesFolder, false}},
    {{"ZipFile", &RunSettings::archive, ""}},
    {{"PicasaAlbum", &RunSettings::photoAlbum, ""}},
    {{"flickrAccount", &RunSettings::photoAccount, ""}},
    {{"Case", &RunSettings::caseMode, caseUnchanged, {caseUnchanged, caseNameWords}}, nullptr, "case"},
    {{"StartIndex", &RunSettings::startIndex, 1}, nullptr, "startIndex"},
    {{"Format", &RunSettings::format, ""}},
    {{"Overwrite", &RunSettings::overwriteMode, overwriteAsk, {overwriteReplace, overwriteRename}},
     "overwrite"},
    {{"OrgDate", &RunSettings::keepDate, false}, "orgDate"},
    {{"KeepMeta", &RunSettings::keepMetadata, true}, "keepMeta"},
    {{"KeepIcc", &RunSettings::keepColorProfile, false}, "keepICC"},
    {{"KeepFolder", &RunSettings::keepFolders, false}, "keepFolder"},
    {{"KeepParentFolder", &RunSettings::keepParentFolder, false}, "keepParentFolder"},
    {{"KeepExtension", &RunSettings::keepExtension, false}, "keepExtension"},
    {{"DelOrg", &RunSettings::deleteSource, false}, "delOrg"},
    {{"Multipage", &RunSettings::multipage, false}, "multipage"},
    {{"AllPages", &RunSettings::allPages, false}, "allPages"},
    {{"OpenExplorer", &RunSettings::opensFolder, false}, "openExplorer"},
    {{"Beep", &RunSettings::beeps, true}, "beep"},
    {{"OpenBrowser", &RunSettings::opensBrowser, false}, "openBrowser"},
    {{"ClearItems", &RunSettings::clearsList, false}, "clearItems"},
    {{"CloseApp", &RunSettings::closesProgram, false}},
    {{"useCore", &RunSettings::usesCores, false}},
    {{"coreCount", &RunSettings::coreCount, 0}},
};

// The attribute that names a target in presets.
const char* const targetNames[] = {"folder", "email", "archive", "ftp", "picasa", "flickr"};

// The first "%NAME%" is replaced wherever it stands, if the environment has a value for it.
QString withVariable(QString path)
{
    const int start = path.indexOf('%'), end = path.indexOf('%', start + 1);
    if (end < 0)
        return path;
    const QString name = path.mid(start + 1, end - start - 1);
    const QString value = qEnvironmentVariable(name.toLocal8Bit());
    return value.isEmpty() ? path : path.replace('%' + name + '%', value);
}

QString expandedPath(const QString& typed)
{
    const QString path = withVariable(typed);
    return path == "~" || path.startsWith("~/") ? QDir::homePath() + path.mid(1) : path;
}

bool hasPicasaAccount()
{
    PicasaSettings account;
    account.load("Picasa");
    return !account.user.isEmpty() && !account.password.isEmpty();
}

bool hasFlickrAccount(const QString& name)
{
    FlickrAccounts accounts;
    loadFlickrAccounts(accounts, "Flickr");
    return !accounts.value(name).isEmpty();
}

QString latest(QStringList history)
{
    history.removeAll({});
    return history.value(0);
}

ActionList tickedActions(ActionList actions)
{
    const auto isOff = [](const auto& action) {
        const QVariant* const isActive = action.second.find("active");
        return isActive && !isActive->toBool();
    };
    actions.erase(std::remove_if(actions.begin(), actions.end(), isOff), actions.end());
    return actions;
}

// Those that the program doesn't know are left out.
ActionList actionsOf(const Script& preset, const ActionRegistry& registry)
{
    ActionList actions;
    for (const auto& [name, params] : preset.actions) {
        if (const ProcessBase* const action = findAction(registry, name))
            actions.append({action, preset.isLegacy ? action->withDefaults(params) : params});
    }
    return actions;
}

NamedParams named(const ActionList& actions)
{
    NamedParams result;
    for (const auto& [action, params] : actions)
        result.append({action->scriptName(), params});
    return result;
}

// Whatever else there is may replace an existing file.
bool keepsFiles(int overwriteMode)
{
    return overwriteMode == overwriteSkip || overwriteMode == overwriteRename;
}

void take(const ParamList& values, const char* name, const StoredOption<RunSettings>& option,
          RunSettings& settings)
{
    if (const QVariant* const value = name ? values.find(name) : nullptr)
        std::visit([&](auto member) { takeValue(*value, option.range, settings.*member); }, option.member);
}

}  // namespace

bool RunSettings::isOffered(int target)
{
    return (target != PhotoAlbum || PicasaService::load().isSet()) &&
           (target != PhotoSharing || FlickrService::load().isSet());
}

QString RunSettings::outputFolder() const
{
    return usesFolder ? expandedPath(folder) : QString();
}

std::optional<RunSettings::Obstacle> RunSettings::targetObstacle(Presence presence) const
{
    // An empty folder would mean the sources' folders, where outputs could replace them.
    if (target == Folder && usesFolder && outputFolder().trimmed().isEmpty())
        return {{Obstacle::OutputFolder, tr("Output folder"),
                 tr("The output folder is missing. Please choose one.")}};
    if (target == Zip && archive.section('/', -1).trimmed().isEmpty())
        return {{Obstacle::Archive, "ZIP", tr("The name of the ZIP file is missing. Please choose one.")}};
    if (target == Ftp) {
        const std::optional<FtpSite> site = DlgFtp::findSite(ftpSite);
        if (!site)
            return {{Obstacle::Site, tr("FTP"), tr("The FTP site is missing. Please choose one.")}};
        if (ftpHost(*site).isEmpty())
            return {{Obstacle::Site, tr("FTP"), tr("The FTP site %1 has no server yet.").arg(ftpSite)}};
    }
    if (target == PhotoAlbum && !hasPicasaAccount())
        return {{Obstacle::Album, "Picasa", tr("Please enter your account first.")}};
    if (target == PhotoSharing && !hasFlickrAccount(photoAccount))
        return {{Obstacle::Account, "Flickr", tr("Please choose an account first.")}};
    // Somebody who is there can set it up in the dialog that asks before the mail is sent.
    if (target == Email && presence == Unattended) {
        if (const QString reason = DlgEmail(nullptr).obstacle(recipient); !reason.isEmpty())
            return {{Obstacle::Recipient, tr("Email"), reason}};
    }
    return {};
}

std::optional<RunSettings::Obstacle> RunSettings::obstacle(Presence presence) const
{
    if (const auto missing = targetObstacle(presence))
        return missing;
    if (!format.isEmpty() && !tvkFormatIsWritable(tvkFormatGetIndex(format.toLatin1())))
        return {{Obstacle::Format, tr("Format"),
                 tr("The format %1 can't be written on this computer. Please choose another one.")
                     .arg(format.toUpper())}};
    return {};
}

// Every batch of a hot folder is a separate run, with the same archive name and the same numbers. An existing
// file of such a name is from an earlier batch, and may be the only copy of its pictures.
bool RunSettings::mayReplaceOutputs(Presence presence) const
{
    if (presence == Attended)
        return true;
    const bool isNamedAfterSource = nameTemplate.isEmpty() || nameTemplate.contains("{Filename");
    return target != Zip && (isNamedAfterSource || !deleteSource);
}

ConvertJob RunSettings::job(const QStringList& files, Presence presence) const
{
    ConvertJob job;
    static_cast<ConvertOptions&>(job) = *this;
    job.inputs = files;
    job.load = MySingleton<TVKSettings>::instance().load;
    job.actions = tickedActions(actions);
    job.format = format.isEmpty() ? -1 : tvkFormatGetIndex(format.toLatin1());
    job.folder = outputFolder();
    job.useRecycleBin = MySingleton<GeneralSettings>::instance().useRecycleBin;
    job.keepParentFolder = keepFolders && keepParentFolder;
    const bool maySettle = presence == Attended || overwriteMode == overwriteReplace;  // without a question
    if (!keepsFiles(overwriteMode) && !(maySettle && mayReplaceOutputs(presence)))
        job.overwriteMode = overwriteRename;
    return job;
}

std::unique_ptr<OutputTarget> RunSettings::createTarget(const QString& firstInput, Presence presence) const
{
    const bool mayReplace = mayReplaceOutputs(presence);
    switch (target) {
        case Email:
            return createEmailTarget(recipient);
        case Zip:
            return createZipTarget(QDir(PathParts(firstInput).folder).absoluteFilePath(expandedPath(archive)),
                                   mayReplace);
        case Ftp:
            return createFtpTarget(ftpSite, mayReplace);
        case PhotoAlbum:
            return createPicasaTarget(photoAlbum);
        case PhotoSharing:
            return createFlickrTarget(photoAccount);
        default:
            return nullptr;
    }
}

void RunSettings::apply(const Script& preset, const ActionRegistry& registry)
{
    actions = actionsOf(preset, registry);
    for (const auto& [name, options] : preset.formats)
        save.importFormat(name.toLower(), options);

    const bool isTargetOffered = applyTarget(preset.output);
    preset.output.get("filename", nameTemplate);
    if (preset.output.get("format", format))
        format = format.toLower();
    for (const Row& row : rows) {
        take(preset.output, row.inOutput, row.option, *this);
        take(preset.options, row.inOptions, row.option, *this);
    }
    // The preset's names were meant for a photo service. In a folder they could overwrite the sources.
    if (!isTargetOffered && !keepsFiles(overwriteMode))
        overwriteMode = overwriteRename;
}

// Returns false for a target that is not offered: the outputs go to a folder then.
bool RunSettings::applyTarget(const ParamList& output)
{
    int named = PhotoSharing;
    while (named >= Folder && !output.find(targetNames[named]))
        --named;
    if (named < Folder) {
        if (output.size() > 0)
            target = Folder;
        return true;
    }

    const QString text = output.find(targetNames[named])->toString();
    if (named == Folder) {
        usesFolder = !text.isEmpty();
        folder = usesFolder ? text : folder;
    } else if (named == Email) {
        recipient = text;
    } else if (named == Zip) {
        archive = text;
    } else if (named == Ftp) {
        ftpSite = text;
    }
    target = isOffered(named) ? named : Folder;
    return target == named;
}

Script RunSettings::toPreset() const
{
    Script preset;
    preset.actions = named(actions);
    const int formatIndex = format.isEmpty() ? -1 : tvkFormatGetIndex(format.toLatin1());
    preset.formats = formatIndex < 0 ? save.exportAll() : NamedParams{save.exportFormat(formatIndex)};

    const QString targetTexts[] = {
        usesFolder ? folder : QString(), recipient, archive, ftpSite, "true", "true"};
    preset.output[targetNames[target]] = targetTexts[target];
    preset.output["filename"] = nameTemplate;
    for (const Row& row : rows) {
        if (row.inOutput)
            preset.output[row.inOutput] = optionValue(*this, row.option);
        if (row.inOptions)
            preset.options[row.inOptions] = optionValue(*this, row.option);
    }
    preset.output["format"] = format.toUpper();
    return preset;
}

QStringList RunSettings::nameHistory(const SettingsHelper& group)
{
    const QStringList first = {"{Filename}" + tr("_result"), "{Filename}_{DstWidth}_{DstHeight}",
                               "{Filename}_{Current Date [m_d_Y]}", "{Filename}_{Current Date [d_m_Y]}",
                               "Image##"};
    return group.value("Filename", first).toStringList();
}

void RunSettings::readFrom(const SettingsHelper& group, const ActionRegistry& registry)
{
    for (const Row& row : rows)
        setOption(*this, row.option, group.value(row.option.key, row.option.fallback));
    if (!isOffered(target))
        target = Folder;
    folder = latest(group.value("History").toStringList());
    nameTemplate = nameHistory(group).value(0);
    recipient = group.value("LastRecipient", latest(group.value("Recipient").toStringList())).toString();
    ftpSite = group.value("FtpSite", ftpSite).toString();  // none when the chosen one was deleted

    QByteArray lastActions = group.value("lastActions").toByteArray();
    QBuffer buffer(&lastActions);
    if (const std::optional<Script> last = loadScript(buffer)) {
        actions = actionsOf(*last, registry);
        for (const auto& [name, options] : last->formats)
            save.importFormat(name.toLower(), options);
    }
}

void RunSettings::writeTo(SettingsHelper& group, bool withActions) const
{
    for (const Row& row : rows)
        group.setValue(row.option.key, optionValue(*this, row.option));
    group.setValue("LastRecipient", recipient);
    group.setValue("FtpSite", ftpSite);

    Script last;
    if (withActions)
        last.actions = named(actions);
    last.formats = save.exportAll();
    QBuffer buffer;
    if (saveScript(buffer, last))
        group.setValue("lastActions", buffer.data());
}
