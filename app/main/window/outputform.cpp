/*
 * Connects the output page of the window with RunSettings. read() and show() are mirror images, so
 * a new setting belongs in both, or for a check box just in optionBoxes(), which both go through.
 * Two values are not kept in widgets of the form: the photo account in m_flickrAccount, and the
 * save settings in the TVKSettings singleton. A change of the target passes through
 * onOutputIndexChanged, which switches the page, updates the enabled state of the folder options
 * and may fetch albums. The lists of sites and albums are filled anew after their dialogs.
 */
#include "app/main/window/outputform.h"

#include <QFileDialog>
#include <QThreadPool>

#include "app/core/settings/settingshelper.h"
#include "app/meta/path.h"
#include "app/output/ftp/dlgftp.h"
#include "app/output/photoservices/dlgflickrsettings.h"
#include "app/output/photoservices/dlgpicasa.h"
#include "app/output/photoservices/dlgpicasasettings.h"
#include "app/panels/widgets/comboitems.h"
#include "app/panels/widgets/combolabel.h"
#include "app/panels/widgets/droppedpath.h"
#include "app/panels/widgets/scrollpage.h"
#include "ui_dlgconvert.h"

namespace {

const int foldersKept = 10;

}  // namespace

OutputForm::OutputForm(const Ui::DlgConvertClass& form, QWidget* window)
    : QObject(window), ui(&form), m_window(window)
{
    foldWhenNarrow(ui->boxesLayout, makeScrollable(ui->tab_3));
    // Runs from the last target to the first, because removing an item moves up those behind it.
    // Going down, position and target still agree for each item not yet visited.
    for (int target = RunSettings::PhotoSharing; target >= RunSettings::Folder; --target) {
        // The target is kept as data, because the position no longer tells it once an item is
        // gone: without target 2, target 3 stands at position 2. The form has to list the items in
        // the order of the targets.
        ui->cbOutput->setItemData(target, target);
        if (!RunSettings::isOffered(target))
            ui->cbOutput->removeItem(target);
    }
    for (QComboBox* const box : {ui->cbOutput, ui->cbFtp})
        labelForScreenReaders(box, box);
    // Completion would send the pictures to an earlier address or album that begins like the typed one.
    for (QComboBox* const box : {ui->cbRecipient, ui->cbPicasaAlbum})
        box->setCompleter(nullptr);
    fillFtpSites();

    connect(ui->cbOutput, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            &OutputForm::onOutputIndexChanged);
    connect(ui->rbDstFolder, &QRadioButton::toggled, this, &OutputForm::updateFolderOptions);
    connect(ui->cbKeepFolder, &QCheckBox::toggled, this, &OutputForm::updateFolderOptions);
    takeDroppedPath(ui->leZIPFile);
    connect(ui->tbZIPFile, &QToolButton::clicked, this, &OutputForm::onZIPFile);
    connect(ui->tbFtpSettings, &QToolButton::clicked, this, &OutputForm::onFtpSettings);
    connect(ui->tbPicasaSettings, &QToolButton::clicked, this, &OutputForm::onPicasaSettings);
    connect(ui->tbFlickrSettings, &QToolButton::clicked, this, &OutputForm::onFlickrSettings);
    // The signals report changes only, so the first state has to be set by hand.
    updateFolderOptions();

    ui->cbFilename->menuFlags |= menuWithSavedImage;
    labelForScreenReaders(ui->cbFormat, ui->cbFormat);
    ui->hsCore->setMaximum(QThreadPool::globalInstance()->maxThreadCount());
    connect(ui->cbCore, &QCheckBox::toggled, ui->hsCore, &QSlider::setEnabled);
    connect(ui->hsCore, &QSlider::valueChanged, ui->lCore, QOverload<int>::of(&QLabel::setNum));

    // The button gets the address of the same save settings that read() copies and show()
    // replaces.
    ui->tbFormatSettings->setSettings(&MySingleton<TVKSettings>::instance().save);
    connect(ui->cbFormat, &MyFormatComboBox::formatChanged, ui->tbFormatSettings,
            &MyFormatSettingsButton::setFormatIndex);
    // Follows the connection above, so that a change of format during the filling reaches the
    // settings button.
    showFormats();
}

std::vector<OutputForm::OptionBox> OutputForm::optionBoxes() const
{
    return {
        {ui->cbOrgDate, &RunSettings::keepDate},
        {ui->cbKeepMeta, &RunSettings::keepMetadata},
        {ui->cbKeepIcc, &RunSettings::keepColorProfile},
        {ui->cbKeepFolder, &RunSettings::keepFolders},
        {ui->cbKeepParent, &RunSettings::keepParentFolder},
        {ui->cbKeepExtension, &RunSettings::keepExtension},
        {ui->cbDelOrg, &RunSettings::deleteSource},
        {ui->cbMultipage, &RunSettings::multipage},
        {ui->cbAllPages, &RunSettings::allPages},
        {ui->cbOpenExplorer, &RunSettings::opensFolder},
        {ui->cbOpenBrowser, &RunSettings::opensBrowser},
        {ui->cbClear, &RunSettings::clearsList},
        {ui->cbClose, &RunSettings::closesProgram},
        {ui->cbCore, &RunSettings::usesCores},
    };
}

void OutputForm::read(RunSettings& settings) const
{
    settings.target = target();
    settings.usesFolder = ui->rbDstFolder->isChecked();
    settings.folder = ui->wDstFolder->folder();
    settings.recipient = ui->cbRecipient->currentText();
    settings.archive = ui->leZIPFile->text();
    settings.ftpSite = ui->cbFtp->currentText();
    settings.photoAlbum = ui->cbPicasaAlbum->currentText();
    settings.photoAccount = m_flickrAccount;
    settings.nameTemplate = ui->cbFilename->currentTemplate();
    settings.caseMode = ui->cbCase->currentIndex();
    settings.startIndex = ui->sbStartIndex->value();
    settings.format = ui->cbFormat->currentFormatName();
    settings.save = MySingleton<TVKSettings>::instance().save;
    settings.overwriteMode = ui->cbOverwrite->currentIndex();
    settings.coreCount = ui->hsCore->value();
    // The option is a pointer to a member of RunSettings, and .* picks that field of the settings
    // at hand.
    for (const auto& [box, option] : optionBoxes())
        settings.*option = box->isChecked();
}

void OutputForm::show(const RunSettings& settings)
{
    (settings.usesFolder ? ui->rbDstFolder : ui->rbSrcFolder)->setChecked(true);
    ui->wDstFolder->setFolder(settings.folder);
    // For an empty recipient only the edit field is cleared, and the earlier recipients stay in
    // the list.
    if (settings.recipient.isEmpty())
        ui->cbRecipient->clearEditText();
    else
        selectOrInsert(ui->cbRecipient, settings.recipient, ui->cbRecipient->count());
    ui->leZIPFile->setText(settings.archive);
    // Never a site other than the wanted one.
    ui->cbFtp->setCurrentIndex(ui->cbFtp->findText(settings.ftpSite));
    ui->cbPicasaAlbum->setEditText(settings.photoAlbum);
    m_flickrAccount = settings.photoAccount;
    // Looked up by data, since positions and targets differ when some targets are not offered. A
    // new index also runs onOutputIndexChanged.
    ui->cbOutput->setCurrentIndex(ui->cbOutput->findData(settings.target));
    ui->cbFilename->setTemplate(settings.nameTemplate);
    ui->cbCase->setCurrentIndex(settings.caseMode);
    ui->sbStartIndex->setValue(settings.startIndex);
    // Showing settings thus changes more than the widgets: the save settings of the whole program
    // are replaced.
    MySingleton<TVKSettings>::instance().save = settings.save;
    ui->cbFormat->selectFormatByName(settings.format);
    ui->cbOverwrite->setCurrentIndex(settings.overwriteMode);
    // A count of 0 stands for as many as possible. With a maximum of 8, both 0 and 20 end up as 8,
    // as the slider limits its value.
    ui->hsCore->setValue(settings.coreCount > 0 ? settings.coreCount : ui->hsCore->maximum());
    for (const auto& [box, option] : optionBoxes())
        box->setChecked(settings.*option);
}

void OutputForm::showFormats()
{
    ui->cbFormat->showFormats(tr("Same as original"));
}

void OutputForm::focus(RunSettings::Obstacle::Field field) const
{
    // The field is used as an index, so the order has to match RunSettings::Obstacle::Field, and a
    // new field needs its widget at the same place.
    QWidget* const fields[] = {ui->wDstFolder,       ui->cbRecipient,      ui->leZIPFile, ui->cbFtp,
                               ui->tbPicasaSettings, ui->tbFlickrSettings, ui->cbFormat};
    fields[field]->setFocus();
}

void OutputForm::loadHistories(const SettingsHelper& group)
{
    ui->wDstFolder->addHistory(group.value("History").toStringList());
    ui->cbFilename->setHistory(RunSettings::nameHistory(group));
    group.readItems(ui->cbRecipient, "Recipient");
}

void OutputForm::saveHistories(SettingsHelper& group) const
{
    group.setValue("History", ui->wDstFolder->history(foldersKept));
    group.setValue("Filename", ui->cbFilename->history());
    group.setValue("Recipient", itemsWithEditText(ui->cbRecipient, ui->cbRecipient->count()));
}

int OutputForm::target() const
{
    // With nothing selected the data is invalid, and toInt gives 0.
    return ui->cbOutput->currentData().toInt();
}

void OutputForm::onOutputIndexChanged()
{
    // The pages are numbered by target and not by position in the combo box, so they have to stay
    // in the order of the targets.
    ui->stackedWidget->setCurrentIndex(target());
    updateFolderOptions();
    // Deferred: the window may not be shown yet, and its settings group may still be open.
    QMetaObject::invokeMethod(this, &OutputForm::fetchMissingAlbums, Qt::QueuedConnection);
}

void OutputForm::updateFolderOptions()
{
    // Folders can be kept unless the outputs go next to their sources. Only the enabled state
    // changes here: a ticked box keeps its tick when disabled, and read() still reports it.
    const bool keepsFolders = target() != RunSettings::Folder || ui->rbDstFolder->isChecked();
    ui->wDstFolder->setEnabled(ui->rbDstFolder->isChecked());
    ui->cbKeepFolder->setEnabled(keepsFolders);
    ui->cbKeepParent->setEnabled(keepsFolders && ui->cbKeepFolder->isChecked());
    ui->cbOverwrite->setEnabled(target() == RunSettings::Folder);
}

// Overwriting is confirmed at the end of the run, not here.
void OutputForm::onZIPFile()
{
    const QString start = SettingsHelper("Convert").value("zipPath").toString();
    const QString path = QFileDialog::getSaveFileName(m_window, tr("Choose ZIP filename"), start, "*.zip",
                                                      nullptr, QFileDialog::DontConfirmOverwrite);
    if (path.isEmpty())
        return;
    ui->leZIPFile->setText(path);
    // Only the folder is stored, as the place where the dialog opens next time.
    SettingsHelper("Convert").writeString(PathParts(path).folder, "zipPath");
}

// The dialog stores its list also when it is cancelled.
void OutputForm::onFtpSettings()
{
    // After a confirmed dialog the site given by ftpList is selected, otherwise the earlier choice
    // is kept.
    if (DlgFtp(m_window).showDialog())
        fillFtpSites();
    else
        refreshFtpSites();
}

void OutputForm::refreshFtpSites()
{
    // Fetched before fillFtpSites clears the box. If the site was deleted in the dialog, findText
    // gives -1 and no other takes its place.
    const QString chosen = ui->cbFtp->currentText();
    fillFtpSites();
    ui->cbFtp->setCurrentIndex(ui->cbFtp->findText(chosen));
}

void OutputForm::fillFtpSites()
{
    QStringList names;
    const int index = DlgFtp::ftpList(names);
    ui->cbFtp->clear();
    ui->cbFtp->addItems(names);
    ui->cbFtp->setCurrentIndex(index);
}

void OutputForm::onPicasaSettings()
{
    if (const auto account = DlgPicasaSettings::editStored(m_window))
        updatePicasaAlbum(*account);
}

void OutputForm::fetchMissingAlbums()
{
    // Tested when the queued call arrives, as the target may have changed again by then. A filled
    // list is not fetched again, and nothing is fetched while another dialog is open.
    if (target() != RunSettings::PhotoAlbum || ui->cbPicasaAlbum->count() > 0 ||
        QApplication::activeModalWidget())
        return;
    PicasaSettings account;
    account.load("Picasa");
    updatePicasaAlbum(account);
}

void OutputForm::updatePicasaAlbum(const PicasaSettings& account)
{
    // Without a user there is no account to ask, so the album box stays as it is.
    if (account.user.isEmpty())
        return;
    const QStringList albums = DlgPicasa(account, m_window).albumList();
    // Has to be read before clear(), which empties the edit field as well.
    const QString typed = ui->cbPicasaAlbum->currentText();
    ui->cbPicasaAlbum->clear();
    ui->cbPicasaAlbum->addItems(albums);
    // Adding items to the empty box selects the first and puts its name into the edit field.
    // Deselecting it and restoring the text keeps the pictures out of an album that the user did
    // not choose.
    ui->cbPicasaAlbum->setCurrentIndex(-1);
    ui->cbPicasaAlbum->setEditText(typed);
}

void OutputForm::onFlickrSettings()
{
    const QString chosen = DlgFlickrSettings::chooseStored(m_flickrAccount, m_window);
    // An empty answer keeps the account used so far. The new one is only held here until read()
    // passes it on.
    if (!chosen.isEmpty())
        m_flickrAccount = chosen;
}
