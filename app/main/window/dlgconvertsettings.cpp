// The main window's settings page, and the window's saved state (settings group "Convert").
#include <QBuffer>
#include <QMessageBox>
#include <QScreen>

#include "app/core/background.h"
#include "app/core/settings/colorsetting.h"
#include "app/core/settings/settingshelper.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/formatdlg/formatsettings.h"
#include "app/main/window/dlgconvert.h"
#include "app/main/window/targetchooser.h"
#include "app/platform/shellverb.h"
#include "ui_dlgconvert.h"

namespace {

const int foldersKept = 10;

QStringList defaultTemplates()
{
    return {"{Filename}" + DlgConvert::tr("_result"), "{Filename}_{DstWidth}_{DstHeight}",
            "{Filename}_{Current Date [m_d_Y]}", "{Filename}_{Current Date [d_m_Y]}", "Image##"};
}

}  // namespace

// In the order in which scripts store them.
std::vector<DlgConvert::OptionBox> DlgConvert::optionBoxes() const
{
    return {
        {ui->cbOrgDate, "OrgDate", false, "orgDate"},
        {ui->cbKeepMeta, "KeepMeta", true, "keepMeta"},
        {ui->cbKeepIcc, "KeepIcc", false, "keepICC"},
        {ui->cbKeepFolder, "KeepFolder", false, "keepFolder"},
        {ui->cbKeepParent, "KeepParentFolder", false, "keepParentFolder"},
        {ui->cbKeepExtension, "KeepExtension", false, "keepExtension"},
        {ui->cbDelOrg, "DelOrg", false, "delOrg"},
        {ui->cbMultipage, "Multipage", false, "multipage"},
        {ui->cbAllPages, "AllPages", false, "allPages"},
        {ui->cbOpenExplorer, "OpenExplorer", false, "openExplorer"},
        {ui->cbBeep, "Beep", true, "beep"},
        {ui->cbOpenBrowser, "OpenBrowser", false, "openBrowser"},
        {ui->cbClear, "ClearItems", false, "clearItems"},
        {ui->cbClose, "CloseApp", false},
        {ui->cbCore, "useCore", false},
        {ui->cbReload, "LoadLastScript", false},
        {ui->cbClearFilename, "ClearFilename", false},
        {ui->cbHotFolderProcess, "HotFoldersProcess", true},
        {ui->cbSaveActions, "SaveActions", true},
        {ui->cbRestoreInput, "RestoreInput", false},
    };
}

// The options that are stored in other settings groups.
void DlgConvert::setupSettings()
{
    const SettingsHelper start("Start");
    start.readComboIndex(ui->cbUpdate, "checkFreq", 2);
    ui->cbLanguage->init(start.value("language").toString());
    ui->cbExifRotate->setChecked(MySingleton<TVKSettings>::instance().load.useEXIFRotation);
    ui->cbFormatColor->setChecked(MySingleton<MyThumbSettings>::instance().appearance.useFormatColor);
    ui->cbConvert->setChecked(ShellVerbExists());

    connect(ui->cbConvert, &QCheckBox::clicked, this, &DlgConvert::onContextConvert);
    connect(ui->cbLanguage, &LanguageComboBox::languageChanged, this, &DlgConvert::onLanguageChanged);
    connect(ui->cbExifRotate, &QCheckBox::toggled, this, &DlgConvert::onExtraSettingsChanged);
    connect(ui->cbFormatColor, &QCheckBox::toggled, this, &DlgConvert::onExtraSettingsChanged);
    connect(ui->pbLoadSettings, &QPushButton::clicked, this, &DlgConvert::onLoadSettings);
}

// Enough for a preview beside the actions and for the whole output page in any font, as far as the screen
// allows.
QSize DlgConvert::firstSize() const
{
    const QSize least(1100, 640), tabs = ui->tabWidget->tabBar()->sizeHint();
    const QSize around = sizeHint() - ui->tabWidget->sizeHint() + QSize(0, tabs.height()) + QSize(8, 8);
    return (ui->outputBoxes->sizeHint() + around)
        .expandedTo(least)
        .boundedTo(screen()->availableSize() * 0.95);
}

void DlgConvert::loadDefaults()
{
    SettingsHelper group("Convert");
    window()->resize(firstSize());
    group.restoreGeometry(window(), "geometry");
    group.readString(m_scriptFolder, "Path");
    m_inputFolder = group.value("folder", group.value("InputPathname")).toString();
    ui->wFilelist->restoreSettings(group.store());
    ui->wPreview->restoreSettings(group);
    ui->cpBackColor->setCurrentColor(loadColorSetting(group.store(), "BackColor", Qt::black, true));

    ui->wDstFolder->addHistory(group.value("History").toStringList());
    group.readRadioPair(ui->rbSrcFolder, ui->rbDstFolder, "UseFolder", false);
    m_targets->load(group);
    ui->cbFilename->setHistory(group.value("Filename", defaultTemplates()).toStringList());
    group.readComboIndex(ui->cbCase, "Case", caseUnchanged);
    group.readSpinValue(ui->sbStartIndex, "StartIndex", 1);
    ui->cbFormat->selectFormatByName(group.value("Format").toString());
    group.readComboIndex(ui->cbOverwrite, "Overwrite", overwriteAsk);
    group.readSliderValue(ui->hsCore, "coreCount", ui->hsCore->maximum());
    for (const OptionBox& option : optionBoxes())
        group.readChecked(option.box, option.key, option.fallback);
    if (ui->cbClearFilename->isChecked())
        ui->cbFilename->setTemplate({});

    restoreScriptList(group.value("script").toStringList(),
                      ui->cbReload->isChecked() ? group.value("LastScript").toInt() : -1);
    QByteArray lastActions = group.value("lastActions").toByteArray();
    group.end();  // panels have groups of their own

    // Restored even if a script is loaded, because a script holds the options of only one format.
    QBuffer buffer(&lastActions);
    if (const std::optional<Script> last = ::loadScript(buffer)) {
        if (ui->cbSaveActions->isChecked())
            importActions(*last);
        importWriteSettings(*last);
    }
}

void DlgConvert::saveDefaults() const
{
    SettingsHelper group("Convert");
    group.saveGeometry(window(), "geometry");
    group.writeString(m_scriptFolder, "Path");
    group.writeString(m_inputFolder, "InputPathname");
    group.writeString(m_inputFolder, "folder");
    ui->wFilelist->saveSettings(group.store());
    ui->wPreview->saveSettings(group);
    saveColorSetting(group.store(), "BackColor", ui->cpBackColor->currentColor(), true);

    group.setValue("History", ui->wDstFolder->history(foldersKept));
    group.writeChecked(ui->rbDstFolder, "UseFolder");
    m_targets->save(group);
    group.setValue("Filename", ui->cbFilename->history());
    group.writeComboIndex(ui->cbCase, "Case");
    group.writeSpinValue(ui->sbStartIndex, "StartIndex");
    group.writeString(ui->cbFormat->currentFormatName(), "Format");
    group.writeComboIndex(ui->cbOverwrite, "Overwrite");
    group.writeSliderValue(ui->hsCore, "coreCount");
    for (const OptionBox& option : optionBoxes())
        group.writeChecked(option.box, option.key);

    Script last;
    if (ui->cbSaveActions->isChecked())
        last.actions = currentActions();
    last.formats = m_save.exportAll();
    QBuffer buffer;
    if (saveScript(buffer, last))
        group.setValue("lastActions", buffer.data());

    QStringList scripts;
    for (int i = 0; i < ui->cbScript->count(); ++i)
        scripts << ui->cbScript->itemText(i) << ui->cbScript->itemData(i).toString();
    group.setValue("script", scripts);
    group.writeInt(ui->cbReload->isChecked() ? ui->cbScript->currentIndex() : -1, "LastScript");
}

void DlgConvert::saveSettings() const
{
    saveDefaults();
    SettingsHelper("Convert").setValue(
        "inputFiles", ui->cbRestoreInput->isChecked() ? QVariant(inputModel()->allFiles()) : QVariant(""));
    SettingsHelper start("Start");
    start.writeComboIndex(ui->cbUpdate, "checkFreq");
    start.writeString(ui->cbLanguage->currentLanguage(), "language");
}

// The list takes its colours from the next start on.
void DlgConvert::onExtraSettingsChanged()
{
    MySingleton<TVKSettings>::instance().load.useEXIFRotation = ui->cbExifRotate->isChecked();
    SettingsHelper("Load").writeChecked(ui->cbExifRotate, "useEXIFRotation");
    SettingsHelper("Appearance").writeChecked(ui->cbFormatColor, "useFormatColor");
}

// Adds or removes the file manager's menu entry. The check box then shows the actual state.
void DlgConvert::onContextConvert(bool isWanted)
{
    ui->cbConvert->setEnabled(false);
    const auto change = [isWanted, caption = tr("Convert with Ravinex")] {
        return isWanted ? RegisterShellVerb(caption) : UnregisterShellVerb();
    };
    inBackground(this, change, [this](bool isDone) {
        ui->cbConvert->setChecked(ShellVerbExists());
        ui->cbConvert->setEnabled(true);
        if (!isDone)
            warn(tr("Context menu"), tr("The context menu could not be changed."));
    });
}

// The dialog edits the program-wide save options, but jobs use the window's copy.
void DlgConvert::onLoadSettings()
{
    TVKSaveSettings& shared = MySingleton<TVKSettings>::instance().save;
    shared = m_save;
    editFormatSettings(this);
    m_save = shared;
    fillFormatCombo();
}

void DlgConvert::onLanguageChanged()
{
    QMessageBox::information(this, tr("Information"), tr("Please restart Ravinex"));
}
