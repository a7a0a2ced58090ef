// The main window's settings page, and the window's saved state (settings group "Convert").
#include <QMessageBox>
#include <QScreen>

#include "app/core/background.h"
#include "app/core/settings/colorsetting.h"
#include "app/core/settings/settingshelper.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/formatdlg/formatsettings.h"
#include "app/main/hotfolders/hotfolders.h"
#include "app/main/hotfolders/hotfoldersettings.h"
#include "app/main/window/closing.h"
#include "app/main/window/dlgconvert.h"
#include "app/main/window/outputform.h"
#include "app/panels/widgets/scrollpage.h"
#include "app/platform/shellverb.h"
#include "ui_dlgconvert.h"

// Fills the settings page, and reads and writes the window's state. loadDefaults and saveDefaults
// are counterparts for the group "Convert" and must agree on its keys; for the check boxes both go
// through the table returned here, so a new option needs one more row. saveSettings calls
// saveDefaults and then adds the input files, the files still waiting and the options of the group
// "Start". The slots at the end act on a change at once, without waiting for saveSettings, except
// for the language, which is only stored there.
std::vector<DlgConvert::OptionBox> DlgConvert::optionBoxes() const
{
    return {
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
    makeScrollable(ui->tab_2);
    const SettingsHelper start("Start");
    start.readComboIndex(ui->cbUpdate, "checkFreq", 2);
    ui->cbLanguage->init(start.value("language").toString());
    ui->cbExifRotate->setChecked(MySingleton<TVKSettings>::instance().load.useEXIFRotation);
    ui->cbFormatColor->setChecked(MySingleton<MyThumbSettings>::instance().appearance.useFormatColor);
    ui->cbConvert->setChecked(ShellVerbExists());

    // Connected after the boxes are filled. Otherwise ticking cbExifRotate would run
    // onExtraSettingsChanged, which stores both boxes, while cbFormatColor does not show its
    // stored value yet.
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
    // The size hint of the window less that of the tab widget is what surrounds the pages. The tab
    // bar and room for a scroll bar are added to it.
    const QSize around = sizeHint() - ui->tabWidget->sizeHint() + QSize(0, tabs.height()) +
                         QSize(style()->pixelMetric(QStyle::PM_ScrollBarExtent), 8);
    // The limit of the screen comes last, so it wins over the least size: with 1000 x 600
    // available, the window gets 950 x 570 and not 1100 x 640.
    return (ui->outputBoxes->sizeHint() + around)
        .expandedTo(least)
        .boundedTo(screen()->availableSize() * 0.95);
}

void DlgConvert::loadDefaults()
{
    SettingsHelper group("Convert");
    // Set before the stored geometry is read, so that the stored one has the last word.
    window()->resize(firstSize());
    group.restoreGeometry(window(), "geometry");
    group.readString(m_scriptFolder, "Path");
    // The value of "InputPathname" is used only if "folder" is not set. saveDefaults writes the
    // same folder to both.
    m_inputFolder = group.value("folder", group.value("InputPathname")).toString();
    ui->wFilelist->restoreSettings(group.store());
    ui->wPreview->restoreSettings(group);
    ui->cpBackColor->setCurrentColor(loadColorSetting(group.store(), "BackColor", Qt::black, true));

    // Read before the steps below, which depend on cbClearFilename, cbSaveActions and cbReload.
    for (const OptionBox& option : optionBoxes())
        group.readChecked(option.box, option.key, option.fallback);
    m_output->loadHistories(group);
    RunSettings settings = currentSettings();
    settings.readFrom(group, m_actions);
    // Name and actions are dropped from the settings after reading, not from the store, so the
    // other stored settings are still shown.
    if (ui->cbClearFilename->isChecked())
        settings.nameTemplate.clear();
    if (!ui->cbSaveActions->isChecked())
        settings.actions.clear();
    // With -1 no script is selected, and loadLastScript then finds no path and does nothing.
    restoreScriptList(group.value("script").toStringList(),
                      ui->cbReload->isChecked() ? group.value("LastScript").toInt() : -1);
    group.end();  // panels have groups of their own
    showSettings(settings);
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

    // The rest decides what the next start makes of the files in the hot folders.
    if (m_hotFolders->areSetUpElsewhere())
        return;
    for (const OptionBox& option : optionBoxes())
        group.writeChecked(option.box, option.key);
    m_output->saveHistories(group);
    currentSettings().writeTo(group, ui->cbSaveActions->isChecked());

    // Written as name, path, name, path, the order that restoreScriptList expects.
    QStringList scripts;
    for (int i = 0; i < ui->cbScript->count(); ++i)
        scripts << ui->cbScript->itemText(i) << ui->cbScript->itemData(i).toString();
    group.setValue("script", scripts);
    // The index counts the entries of the list written just before, so both have to be stored
    // together.
    group.writeInt(ui->cbReload->isChecked() ? ui->cbScript->currentIndex() : -1, "LastScript");
}

void DlgConvert::saveSettings() const
{
    saveDefaults();
    // Written in either case: without the option, an empty value replaces the files stored by an
    // earlier session. This happens even if saveDefaults has returned early.
    SettingsHelper("Convert").setValue(
        "inputFiles", ui->cbRestoreInput->isChecked() ? QVariant(inputModel()->allFiles()) : QVariant(""));
    HotFolderSettings::saveWaiting(m_closing->leftFiles());
    SettingsHelper start("Start");
    start.writeComboIndex(ui->cbUpdate, "checkFreq");
    start.writeString(ui->cbLanguage->currentLanguage(), "language");
}

// The list takes its colours from the next start on.
void DlgConvert::onExtraSettingsChanged()
{
    // One slot serves both boxes and stores both each time. Only the rotation is also changed in
    // the settings in memory, and so takes effect at once.
    MySingleton<TVKSettings>::instance().load.useEXIFRotation = ui->cbExifRotate->isChecked();
    SettingsHelper("Load").writeChecked(ui->cbExifRotate, "useEXIFRotation");
    SettingsHelper("Appearance").writeChecked(ui->cbFormatColor, "useFormatColor");
}

// Adds or removes the file manager's menu entry. The check box then shows the actual state.
void DlgConvert::onContextConvert(bool isWanted)
{
    // Disabled until the change is through, so that a second click cannot start the opposite
    // change in the meantime.
    ui->cbConvert->setEnabled(false);
    // The caption is translated here and captured by value, so the background work touches neither
    // the window nor its widgets.
    const auto change = [isWanted, caption = tr("Convert with Ravinex")] {
        return isWanted ? RegisterShellVerb(caption) : UnregisterShellVerb();
    };
    const auto show = [this](bool isDone) {
        // If registering fails, the tick disappears again. This does not call the slot once more,
        // because setChecked sends toggled but not clicked.
        ui->cbConvert->setChecked(ShellVerbExists());
        ui->cbConvert->setEnabled(true);
        if (!isDone)
            warn(tr("Context menu"), tr("The context menu could not be changed."));
    };
    inBackground(this, change, show, DiskWork::Changes);
}

void DlgConvert::onLoadSettings()
{
    editFormatSettings(this);
    m_output->showFormats();
}

void DlgConvert::onLanguageChanged()
{
    QMessageBox::information(this, tr("Information"), tr("Please restart Ravinex"));
}
