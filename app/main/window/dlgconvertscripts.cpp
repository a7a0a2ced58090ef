// The main window's scripts: the whole set-up in a file, and the list of those that were used.
#include <QFileDialog>
#include <QMessageBox>

#include "app/core/background.h"
#include "app/filelist/model/itemmodel.h"
#include "app/main/diskwait.h"
#include "app/main/savename.h"
#include "app/main/window/dlgconvert.h"
#include "app/meta/path.h"
#include "app/scripts/commandline.h"
#include "ui_dlgconvert.h"

namespace {

// Loads, saves, lists and exports the set-ups of the main window. A script comes in through
// applyScript, which reads the file and shows its settings; the callers then pass the path to
// listScript, which keeps the script used last at the top of the combo box. Each entry there has
// the file name as its text and the whole path as its data, and is looked up by the path. Saving
// and exporting start from currentSettings() instead. Loading and saving move m_scriptFolder to
// the folder in use, while exporting only starts there.
QString fileNameOf(const QString& path)
{
    QString name;
    splitPath(path, nullptr, &name);
    return name;
}

QString skippedText(const Script& script)
{
    const int mostLines = 15, longestName = 40;
    QStringList text = {DlgConvert::tr("These lines of the script were left out:")};
    for (const int line : script.skippedLines.keys().mid(0, mostLines))
        text += QString("%1: %2").arg(line).arg(script.skippedLines[line].left(longestName));
    if (script.skippedLines.size() > mostLines)
        text += "...";
    return text.join('\n');
}

}  // namespace

void DlgConvert::setupScripts()
{
    connect(ui->tbScriptLoad, &QToolButton::clicked, this, &DlgConvert::onLoadScript);
    connect(ui->tbScriptSave, &QToolButton::clicked, this, &DlgConvert::onSaveScript);
    connect(ui->tbScriptDel, &QToolButton::clicked, this, &DlgConvert::onRemoveScript);
    connect(ui->tbExport, &QPushButton::clicked, this, &DlgConvert::onExport);
    // The signal activated comes only for a choice of the user, so setCurrentIndex in listScript
    // or restoreScriptList does not load a script again.
    connect(ui->cbScript, QOverload<int>::of(&QComboBox::activated), this, &DlgConvert::onScriptChanged);
    // Unlike activated, currentIndexChanged also reports changes made by code, so the button goes
    // off whenever the index becomes -1.
    connect(ui->cbScript, QOverload<int>::of(&QComboBox::currentIndexChanged), ui->tbScriptDel,
            [this](int index) { ui->tbScriptDel->setEnabled(index >= 0); });
}

// The entries are pairs of name and path. Entries whose files are missing are removed as soon as that is
// known.
void DlgConvert::restoreScriptList(const QStringList& entries, int current)
{
    // Steps through the paths alone, as the names are made anew from them. A last name without a
    // path is passed over: three strings give one entry.
    for (int i = 1; i < entries.size(); i += 2) {
        const QString path = entries[i];
        ui->cbScript->addItem(fileNameOf(path), path);
        inBackground(
            this, [path] { return QFile::exists(path); },
            [this, path](bool exists) {
                // An existing file gives -1, and so does an entry that has gone meanwhile. Nothing
                // is removed then, because removeItem ignores an index out of range.
                const int index = exists ? -1 : ui->cbScript->findData(path);
                // Deselected first, because the combo box would otherwise move the selection to a
                // neighbour of the removed entry.
                if (index == ui->cbScript->currentIndex())
                    ui->cbScript->setCurrentIndex(-1);
                ui->cbScript->removeItem(index);
            });
    }
    // Comes after the loop, because the first item added to an empty combo box gets selected by
    // itself.
    ui->cbScript->setCurrentIndex(current);
}

// A missing script gives no warning.
void DlgConvert::loadLastScript()
{
    const QString path = ui->cbScript->currentData().toString();
    // No answer from the disk counts as a missing file.
    if (!path.isEmpty() && waitForDisk(this, path, [path] { return QFile::exists(path); }).value_or(false))
        onScriptChanged(ui->cbScript->currentIndex());
}

void DlgConvert::onLoadScript()
{
    const QString path = QFileDialog::getOpenFileName(this, tr("Load script"), m_scriptFolder, "*.xbs");
    if (!path.isEmpty())
        loadScript(path);
}

void DlgConvert::loadScript(const QString& path)
{
    splitPath(path, &m_scriptFolder, nullptr);
    // A script without actions still changes the settings, but does not get into the list.
    if (const std::optional<Script> script = applyScript(path); script && !script->actions.isEmpty())
        listScript(path);
}

// An unreadable entry stays selected, because only the selected entry can be removed.
void DlgConvert::onScriptChanged(int index)
{
    // The path is fetched first, because listScript moves the entry to the top and the index is
    // out of date then.
    const QString path = ui->cbScript->itemData(index).toString();
    if (applyScript(path))
        listScript(path);
}

// If the file is not a script, the user's current set-up is left unchanged.
std::optional<Script> DlgConvert::applyScript(const QString& path)
{
    // The result is nested: an empty answer means that the wait gave no result, and ends here
    // without a warning, while an answer holding no script means that the file was not understood.
    const auto answer = waitForDisk(this, path, [path] { return ::loadScript(path); });
    if (!answer)
        return {};
    const std::optional<Script>& script = *answer;
    if (!script) {
        warn(tr("Load script"), tr("%1 could not be read as a script.").arg(path));
        return {};
    }
    importWriteSettings(*script);
    if (!script->skippedLines.isEmpty())
        warn(tr("Load script"), skippedText(*script));
    return script;
}

void DlgConvert::onSaveScript()
{
    const QString title = tr("Save script");
    const QString chosen =
        QFileDialog::getSaveFileName(this, title, m_scriptFolder + ui->cbScript->currentText(), "*.xbs");
    const QString path = withSuffix(this, chosen, ".xbs");
    if (path.isEmpty())
        return;
    Script script = currentSettings().toPreset();
    splitPathname(chosen, &m_scriptFolder, &script.name, nullptr);
    if (saveScript(path, script))
        listScript(path);
    else
        warn(title, tr("%1 could not be written.").arg(path));
}

void DlgConvert::onRemoveScript()
{
    // Kept before the selection is cleared, as currentIndex() is -1 afterwards. Only the entry
    // goes, the script file stays on the disk.
    const int index = ui->cbScript->currentIndex();
    ui->cbScript->setCurrentIndex(-1);
    ui->cbScript->removeItem(index);
}

void DlgConvert::onExport()
{
    const QString title = tr("Export script");
    const QString path = QFileDialog::getSaveFileName(this, title, m_scriptFolder, "*.sh");
    if (path.isEmpty())
        return;
    const bool namesFiles =
        QMessageBox::question(this, "Tessivo", tr("Would you like to export filenames, too?")) ==
        QMessageBox::Yes;
    const ConvertJob job =
        currentSettings().job(namesFiles ? inputModel()->shownFiles() : QStringList(), RunSettings::Attended);
    const ExportedCommand command = exportCommand(job.actions, job.save.exportFormat(job.format), job.inputs);
    if (!saveCommand(path, command))
        warn(title, tr("%1 could not be written.").arg(path));
    else if (!command.leftOut.isEmpty())
        warn(title, tr("These settings have no command line, and were left out:") + '\n' +
                        command.leftOut.join('\n'));
}

// Puts the script at the top of the list and selects it.
void DlgConvert::listScript(const QString& path)
{
    // A path is never listed twice: with A, B, C in the list, using C gives C, A, B. For a new
    // path findData gives -1, and nothing is removed.
    ui->cbScript->removeItem(ui->cbScript->findData(path));
    ui->cbScript->insertItem(0, fileNameOf(path), path);
    ui->cbScript->setCurrentIndex(0);
}

void DlgConvert::importWriteSettings(const Script& script)
{
    // Starts from what the window shows, so that whatever apply leaves alone keeps its present
    // value.
    RunSettings settings = currentSettings();
    settings.apply(script, m_actions);
    showSettings(settings);
}
