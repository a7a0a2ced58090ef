/*
 * Compares snapshots of the picture folder around each run, and aborts the program when a user's
 * content has gone or a saved picture does not load whole. The constructor takes the first
 * snapshot, and look() replaces it at the start and the end of a run. onBegan() settles whether
 * the run may replace files, and onEnded() passes that on to look(). The counts go to standard
 * output, and names() spells the members of a group as they appear there.
 */
#include "fuzz/window/witness.h"

#include <QSet>
#include <cstdio>
#include <cstdlib>

#include "app/core/formatlists.h"
#include "app/main/window/dlgconvert.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/api/load.h"
#include "libtvk/api/result.h"

namespace {

// The leading dot makes isUsers() pass over the copies themselves.
const char keptFiles[] = ".kept";

void count(const char* what, int number = 1)
{
    // Zero prints no line, so callers can pass a condition: true counts as 1.
    if (number)
        std::printf("COUNT %s %d\n", what, number);
    std::fflush(stdout);  // the program may end at any time
}

// Whether somebody would miss it: what is hidden are settings and unfinished files.
bool isUsers(const QString& file)
{
    // The slash in front lets one search find hidden names at any depth: ".kept/2" becomes
    // "/.kept/2" and matches, "/a.png" does not.
    return file.startsWith(".local/share/Trash/files/") || !('/' + file).contains("/.");
}

// Files that the program only writes count as sound.
bool isDamaged(const QString& path)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    Picture picture;
    TvkFileInfo info;
    const short result = tvkLoad(QFile::encodeName(path), &picture, &params, &info);
    // An empty file is damaged whatever the library returns, and so is one that loads but is
    // flagged as incomplete.
    return QFileInfo(path).size() == 0 || result == tvkReadError || result == tvkCorrupt ||
           result == tvkCodecFailed || info.PictureFlags & tvkPictureIncomplete;
}

const char formats[] = "format", options[] = "option", actions[] = "action", targets[] = "target";
// Indexed by RunSettings::target, so the order has to match its values.
const char* const targetNames[] = {"folder", "e-mail", "zip", "ftp", "album", "sharing"};

// What is set to something else than its default, and used by this run.
void countChoices(const RunSettings& settings)
{
    const auto countOne = [](const char* group, const QString& name) {
        count(qPrintable(QString(group) + ' ' + name));
    };
    countOne(targets, targetNames[settings.target]);
    if (!settings.format.isEmpty()) {
        countOne(formats, settings.format);
        const int format = tvkFormatGetIndex(settings.format.toLatin1());
        const TVKSaveSettings defaults;
        for (const auto& [name, value] : settings.save.exportFormat(format).second)
            if (*defaults.exportFormat(format).second.find(name) != value)
                countOne(options, settings.format + '.' + name);
    }
    for (const auto& [action, params] : settings.actions)
        countOne(actions, action->scriptName());
}

void fail(const char* fault, const QString& file)
{
    std::fprintf(stderr, "SUMMARY: %s\n%s\n", fault, qUtf8Printable(file));
    std::abort();
}

}  // namespace

// Relies on m_place being declared before m_files.
Witness::Witness(const DlgConvert& window) : m_files(m_place.contents())
{
    const auto* const queue = window.findChild<RunQueue*>();
    connect(queue, &RunQueue::began, this, &Witness::onBegan);
    connect(queue, &RunQueue::ended, this, &Witness::onEnded);
}

void Witness::onBegan(const BatchRun* run)
{
    // Finds what was lost since the last look and leaves m_files as the state just before the run.
    look(true);
    m_mayReplace =
        run->settings().overwriteMode == overwriteReplace || run->settings().target != RunSettings::Folder;
    // From the first question on, replacing is allowed for all files until the run ends.
    connect(run, &BatchRun::question, this, [this] {
        m_mayReplace = true;  // the answer decides
        count("questions");
    });
}

void Witness::onEnded(const BatchRun* run)
{
    const QMap<QString, QByteArray> before = m_files;
    look(m_mayReplace);
    const BatchRun::Result& result = run->result();
    int replaced = 0, deleted = 0;
    for (auto file = before.begin(); file != before.end(); ++file) {
        // A missing file falls back to its old value in the second sum, so it counts as deleted
        // but not as replaced too. One moved to the trash is also missing under its name.
        if (isUsers(file.key())) {
            deleted += !m_files.contains(file.key());
            replaced += m_files.value(file.key(), file.value()) != file.value();
        }
    }
    count("runs");
    count("runs that saved nothing", result.outputs.isEmpty());
    if (!result.outputs.isEmpty())
        countChoices(run->settings());
    for (const QString& output : result.outputs)
        if (QFileInfo::exists(output) && isDamaged(output))
            fail("a picture is saved damaged", output);
    count("pictures saved", result.outputs.size());
    count("pictures replaced", replaced);
    count("pictures deleted", deleted);
    count("hot folder batches", !run->isAttended());
    const int target = run->settings().target;
    count("mails", target == RunSettings::Email && result.isDelivered && !result.outputs.isEmpty());
    count("uploads tried", target == RunSettings::Ftp && !result.converted.isEmpty());
}

QStringList Witness::groups()
{
    return {targets, formats, options, actions};
}

QStringList Witness::names(const QString& group)
{
    QStringList names;
    tvkInitLibraryEx(false);
    if (group == targets)
        std::copy(std::begin(targetNames), std::end(targetNames), std::back_inserter(names));
    if (group == formats)
        for (const auto& [label, format] : formatList(true, false))
            names += tvkFormatGetName(format);
    if (group == options)
        for (const auto& [format, list] : TVKSaveSettings().exportAll())
            for (const auto& [option, value] : list)
                names += format + '.' + option;
    if (group == actions)
        for (const auto& action : createActions())
            names += action->scriptName();
    tvkExitLibrary();
    return names;
}

void Witness::look(bool mayReplace)
{
    const QMap<QString, QByteArray> before = std::exchange(m_files, m_place.contents());
    const QList<QByteArray> contents = m_files.values();
    // Looks for content and not for names, so a file that was renamed or moved is still present.
    const QSet<QByteArray> present(contents.begin(), contents.end());
    for (auto file = before.begin(); file != before.end(); ++file) {
        const QString path = m_place.path(file.key());
        // Say a.png held X and now holds Y, and X is in no other file. That is a loss unless
        // replacing is allowed and Y loads whole. isDamaged() comes last because it reads the
        // picture.
        if (!isUsers(file.key()) || present.contains(file.value()) ||
            (mayReplace && m_files.contains(file.key()) && !isDamaged(path)))
            continue;
        fail(mayReplace ? "a picture is lost" : "a picture that was to be kept is lost", file.key());
    }
}

void Witness::keepCopy(const QString& file)
{
    QDir().mkpath(keptFiles);
    // The number of entries in the folder serves as the name. It grows with each copy, so the next
    // one gets a new name.
    QFile::copy(file, QString("%1/%2").arg(keptFiles).arg(QDir(keptFiles).count()));
}
