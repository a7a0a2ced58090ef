// The main window's scripts: the whole set-up in a file, and the list of those that were used.
#include <QFileDialog>
#include <QMessageBox>

#include "app/core/background.h"
#include "app/core/settings/storedoption.h"
#include "app/filelist/model/itemmodel.h"
#include "app/main/diskwait.h"
#include "app/main/savename.h"
#include "app/main/window/dlgconvert.h"
#include "app/main/window/targetchooser.h"
#include "app/meta/path.h"
#include "app/scripts/commandline.h"
#include "ui_dlgconvert.h"

namespace {

QString fileNameOf(const QString& path)
{
    QString name;
    splitPath(path, nullptr, &name);
    return name;
}

// An invalid value leaves the selection unchanged: it must not fall back to "Replace".
void choose(QComboBox* box, const QVariant& value)
{
    int index;
    if (takeValue(value, {0, box->count() - 1.0}, index))
        box->setCurrentIndex(index);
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
    connect(ui->cbScript, QOverload<int>::of(&QComboBox::activated), this, &DlgConvert::onScriptChanged);
    connect(ui->cbScript, QOverload<int>::of(&QComboBox::currentIndexChanged), ui->tbScriptDel,
            [this](int index) { ui->tbScriptDel->setEnabled(index >= 0); });
}

// The entries are pairs of name and path. Entries whose files are missing are removed as soon as that is
// known.
void DlgConvert::restoreScriptList(const QStringList& entries, int current)
{
    for (int i = 1; i < entries.size(); i += 2) {
        const QString path = entries[i];
        ui->cbScript->addItem(fileNameOf(path), path);
        inBackground(
            this, [path] { return QFile::exists(path); },
            [this, path](bool exists) {
                const int index = exists ? -1 : ui->cbScript->findData(path);
                if (index == ui->cbScript->currentIndex())
                    ui->cbScript->setCurrentIndex(-1);
                ui->cbScript->removeItem(index);
            });
    }
    ui->cbScript->setCurrentIndex(current);
}

// A missing script gives no warning.
void DlgConvert::loadLastScript()
{
    const QString path = ui->cbScript->currentData().toString();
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
    if (const std::optional<Script> script = applyScript(path); script && !script->actions.isEmpty())
        listScript(path);
}

// An unreadable entry stays selected, because only the selected entry can be removed.
void DlgConvert::onScriptChanged(int index)
{
    const QString path = ui->cbScript->itemData(index).toString();
    if (applyScript(path))
        listScript(path);
}

// If the file is not a script, the user's current set-up is left unchanged.
std::optional<Script> DlgConvert::applyScript(const QString& path)
{
    const auto answer = waitForDisk(this, path, [path] { return ::loadScript(path); });
    if (!answer)
        return {};
    const std::optional<Script>& script = *answer;
    if (!script) {
        warn(tr("Load script"), tr("%1 could not be read as a script.").arg(path));
        return {};
    }
    importActions(*script);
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
    Script script = currentScript();
    splitPathname(chosen, &m_scriptFolder, &script.name, nullptr);
    if (saveScript(path, script))
        listScript(path);
    else
        warn(title, tr("%1 could not be written.").arg(path));
}

void DlgConvert::onRemoveScript()
{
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
    const ExportedCommand command = exportCommand(ui->apActionList->getProcessList(),
                                                  m_save.exportFormat(ui->cbFormat->currentFormatIndex()),
                                                  namesFiles ? inputModel()->shownFiles() : QStringList());
    if (!saveCommand(path, command))
        warn(title, tr("%1 could not be written.").arg(path));
    else if (!command.leftOut.isEmpty())
        warn(title, tr("These settings have no command line, and were left out:") + '\n' +
                        command.leftOut.join('\n'));
}

// Puts the script at the top of the list and selects it.
void DlgConvert::listScript(const QString& path)
{
    ui->cbScript->removeItem(ui->cbScript->findData(path));
    ui->cbScript->insertItem(0, fileNameOf(path), path);
    ui->cbScript->setCurrentIndex(0);
}

NamedParams DlgConvert::currentActions() const
{
    NamedParams actions;
    for (const auto& [name, params] : ui->apActionList->getScript())
        actions.append({name, params});
    return actions;
}

Script DlgConvert::currentScript() const
{
    Script script;
    script.actions = currentActions();
    const int format = ui->cbFormat->currentFormatIndex();
    script.formats = format < 0 ? m_save.exportAll() : NamedParams{m_save.exportFormat(format)};

    m_targets->exportTo(script.output);
    script.output["filename"] = ui->cbFilename->currentTemplate();
    script.output["case"] = ui->cbCase->currentIndex();
    script.output["startIndex"] = ui->sbStartIndex->value();
    script.output["format"] = ui->cbFormat->currentFormatName().toUpper();

    script.options["overwrite"] = ui->cbOverwrite->currentIndex();
    for (const OptionBox& option : optionBoxes()) {
        if (option.scriptName)
            script.options[option.scriptName] = option.box->isChecked();
    }
    return script;
}

void DlgConvert::importActions(const Script& script)
{
    ActionList known;
    for (const auto& [name, params] : script.actions) {
        if (const ProcessBase* const action = findAction(m_actions, name))
            known.append({action, script.isLegacy ? action->withDefaults(params) : params});
    }
    ui->apActionList->clearAll();
    ui->apActionList->addActions(known);
}

// Settings that the script does not mention are left unchanged.
void DlgConvert::importWriteSettings(const Script& script)
{
    for (const auto& [name, options] : script.formats)
        m_save.importFormat(name.toLower(), options);

    const bool isTargetOffered = m_targets->importFrom(script.output);
    for (const auto& [name, value] : script.output) {
        const QString text = value.toString();
        if (name == "filename") {
            ui->cbFilename->setTemplate(text);
        } else if (name == "case") {
            choose(ui->cbCase, value);
        } else if (name == "startIndex") {
            ui->sbStartIndex->setValue(value.toInt());
        } else if (name == "format" && text.isEmpty()) {
            ui->cbFormat->setCurrentIndex(0);
        } else if (name == "format") {
            ui->cbFormat->selectFormatByName(text.toLower());
        }
    }

    if (const QVariant* const mode = script.options.find("overwrite"))
        choose(ui->cbOverwrite, *mode);
    // The script's names were meant for a photo service. In a folder they could overwrite the sources.
    if (!isTargetOffered && ui->cbOverwrite->currentIndex() == overwriteReplace)
        ui->cbOverwrite->setCurrentIndex(overwriteRename);
    for (const OptionBox& option : optionBoxes()) {
        const QVariant* const value = option.scriptName ? script.options.find(option.scriptName) : nullptr;
        if (bool isOn; value && takeValue(*value, {}, isOn))
            option.box->setChecked(isOn);
    }
}
