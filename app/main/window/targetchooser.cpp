/*
 * Ties the combo box of output kinds to its page, its options and the accounts behind it, and
 * turns the choice into an OutputTarget. Each item carries its kind as item data, because kinds
 * without a configured service are removed and an index then no longer tells the kind. Code
 * therefore goes through kind() and choose(), and a change of the index updates the page and the
 * folder options. Settings and scripts fill the same widgets, so missingField() and createTarget()
 * see no difference between typed, loaded and imported values.
 */
#include "app/main/window/targetchooser.h"

#include <QFileDialog>

#include "app/core/settings/settingshelper.h"
#include "app/meta/path.h"
#include "app/output/ftp/dlgftp.h"
#include "app/output/photoservices/dlgflickrsettings.h"
#include "app/output/photoservices/dlgpicasa.h"
#include "app/output/photoservices/dlgpicasasettings.h"
#include "app/output/targets.h"
#include "app/panels/widgets/comboitems.h"
#include "app/panels/widgets/combolabel.h"
#include "ui_dlgconvert.h"

namespace {

// The attribute that names a kind in scripts.
const char* const scriptNames[] = {"folder", "email", "archive", "ftp", "picasa", "flickr"};

// The first "%NAME%" is replaced wherever it stands, if the environment has a value for it.
QString withVariable(QString path)
{
    // For "%HOME%/out", start is 0 and end is 5, so the name is "HOME". A path with a single
    // percent sign gives an end of -1 and stays as it is, as does one whose variable is unset or
    // empty.
    const int start = path.indexOf('%'), end = path.indexOf('%', start + 1);
    if (end < 0)
        return path;
    const QString name = path.mid(start + 1, end - start - 1);
    const QString value = qEnvironmentVariable(name.toLocal8Bit());
    return value.isEmpty() ? path : path.replace('%' + name + '%', value);
}

// The variable comes first, so a value that itself begins with "~/" is expanded too. "~/out"
// becomes the home folder plus "/out", while "~name/out" is left alone.
QString expandedPath(const QString& typed)
{
    const QString path = withVariable(typed);
    return path == "~" || path.startsWith("~/") ? QDir::homePath() + path.mid(1) : path;
}

}  // namespace

TargetChooser::TargetChooser(const Ui::DlgConvertClass& form, QWidget* window)
    : QObject(window), ui(&form), m_window(window)
{
    // This must come before any removal, while index and kind are still the same.
    for (int kind = Folder; kind <= PhotoSharing; ++kind)
        ui->cbOutput->setItemData(kind, kind);
    // Removal goes from the last kind backwards, so the index PhotoAlbum still fits when its turn
    // comes.
    if (!FlickrService::load().isSet())
        ui->cbOutput->removeItem(PhotoSharing);
    if (!PicasaService::load().isSet())
        ui->cbOutput->removeItem(PhotoAlbum);
    for (QComboBox* const box : {ui->cbOutput, ui->cbFtp})
        labelForScreenReaders(box, box);
    // Completion would send the pictures to an earlier address or album that begins like the typed one.
    for (QComboBox* const box : {ui->cbRecipient, ui->cbPicasaAlbum})
        box->setCompleter(nullptr);
    fillFtpSites();

    // Connected only after the items are settled, so that filling the boxes does not run the
    // handlers. The call at the end sets the first state of the options instead.
    connect(ui->cbOutput, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            &TargetChooser::onOutputIndexChanged);
    connect(ui->rbDstFolder, &QRadioButton::toggled, this, &TargetChooser::updateFolderOptions);
    connect(ui->cbKeepFolder, &QCheckBox::toggled, this, &TargetChooser::updateFolderOptions);
    connect(ui->tbZIPFile, &QToolButton::clicked, this, &TargetChooser::onZIPFile);
    connect(ui->tbFtpSettings, &QToolButton::clicked, this, &TargetChooser::onFtpSettings);
    connect(ui->tbPicasaSettings, &QToolButton::clicked, this, &TargetChooser::onPicasaSettings);
    connect(ui->tbFlickrSettings, &QToolButton::clicked, this, &TargetChooser::onFlickrSettings);
    updateFolderOptions();
}

// Without a current item the data is invalid and converts to 0, which is Folder.
TargetChooser::Kind TargetChooser::kind() const
{
    return Kind(ui->cbOutput->currentData().toInt());
}

bool TargetChooser::choose(int kind)
{
    // An unknown kind gives -1, which is raised to 0. That is Folder, since the constructor never
    // removes it.
    const int index = ui->cbOutput->findData(kind);
    ui->cbOutput->setCurrentIndex(qMax(0, index));
    return index >= 0;
}

QString TargetChooser::outputFolder() const
{
    // Expanded at each call, while the widget keeps the text as it was typed.
    return ui->rbDstFolder->isChecked() ? expandedPath(ui->wDstFolder->folder()) : QString();
}

std::optional<TargetChooser::MissingField> TargetChooser::missingField() const
{
    // An empty folder would mean the sources' folders, where outputs could replace them.
    if (kind() == Folder && ui->rbDstFolder->isChecked() && outputFolder().trimmed().isEmpty())
        return {
            {ui->wDstFolder, tr("Output folder"), tr("The output folder is missing. Please choose one.")}};
    // Only the part after the last slash counts: "trips/june.zip" has a name, but "trips/" has
    // none.
    if (kind() == Zip && ui->leZIPFile->text().section('/', -1).trimmed().isEmpty())
        return {{ui->leZIPFile, "ZIP", tr("The name of the ZIP file is missing. Please choose one.")}};
    // The index is -1 when there is no site, or when a remembered one was not found in the list.
    if (kind() == Ftp && ui->cbFtp->currentIndex() < 0)
        return {{ui->cbFtp, tr("FTP"), tr("The FTP site is missing. Please choose one.")}};
    return {};
}

std::unique_ptr<OutputTarget> TargetChooser::createTarget(const QString& firstInput, bool mayReplace) const
{
    switch (kind()) {
        case Email:
            return createEmailTarget(ui->cbRecipient->currentText());
        case Zip:
            // An absolute path passes through absoluteFilePath unchanged. With a first input in
            // "/pics", "out.zip" becomes "/pics/out.zip".
            return createZipTarget(
                QDir(PathParts(firstInput).folder).absoluteFilePath(expandedPath(ui->leZIPFile->text())),
                mayReplace);
        case Ftp:
            return createFtpTarget(ui->cbFtp->currentText(), mayReplace);
        case PhotoAlbum:
            return createPicasaTarget(ui->cbPicasaAlbum->currentText());
        case PhotoSharing:
            return createFlickrTarget(m_flickrAccount);
        default:
            return nullptr;
    }
}

void TargetChooser::load(const SettingsHelper& group)
{
    group.readLineText(ui->leZIPFile, "ZipFile");
    group.readItems(ui->cbRecipient, "Recipient");
    // The list has to be read before this, as the text it leaves in the box is the default if no
    // last recipient is stored.
    ui->cbRecipient->setCurrentText(group.value("LastRecipient", ui->cbRecipient->currentText()).toString());
    // Select the site that was used last, or none; never fall back to a different one.
    if (const QString site = group.value("FtpSite").toString(); !site.isEmpty())
        ui->cbFtp->setCurrentIndex(ui->cbFtp->findText(site));
    // Set as free text, because the albums may not have been fetched yet. updatePicasaAlbum keeps
    // it when they arrive.
    ui->cbPicasaAlbum->setEditText(group.value("PicasaAlbum").toString());
    group.readString(m_flickrAccount, "flickrAccount");
    // Comes last, when the fields of all kinds are filled. A stored kind that is no longer offered
    // falls back to Folder.
    choose(group.value("OutputIdx").toInt());
}

void TargetChooser::save(SettingsHelper& group) const
{
    // The kind is stored rather than the index, so it keeps its meaning when other kinds are
    // offered at the next start.
    group.writeInt(kind(), "OutputIdx");
    group.writeLineText(ui->leZIPFile, "ZipFile");
    group.setValue("Recipient", itemsWithEditText(ui->cbRecipient, ui->cbRecipient->count()));
    group.writeString(ui->cbRecipient->currentText(), "LastRecipient");
    group.writeString(ui->cbFtp->currentText(), "FtpSite");
    group.writeString(ui->cbPicasaAlbum->currentText(), "PicasaAlbum");
    group.writeString(m_flickrAccount, "flickrAccount");
}

void TargetChooser::exportTo(ParamList& output) const
{
    // In the order of Kind, like scriptNames. An empty folder stands for the sources' folders. The
    // photo services have no value to name, so "true" merely marks them as chosen. Paths go out as
    // typed, with variables unexpanded.
    const QString values[] = {ui->rbSrcFolder->isChecked() ? QString() : ui->wDstFolder->folder(),
                              ui->cbRecipient->currentText(),
                              ui->leZIPFile->text(),
                              ui->cbFtp->currentText(),
                              "true",
                              "true"};
    output[scriptNames[kind()]] = values[kind()];
}

bool TargetChooser::importFrom(const ParamList& output)
{
    // Searched from the last kind down, so if several attributes are present the later kind wins:
    // "ftp" beats "folder". The loop ends at -1 if there is none.
    int kind = PhotoSharing;
    while (kind >= Folder && !output.find(scriptNames[kind]))
        --kind;
    // An empty list leaves the present choice alone and counts as success. Other attributes
    // without a target mean a folder, and the radio buttons stay as they are.
    if (kind < Folder)
        return output.size() == 0 || choose(Folder);

    const QString text = output.find(scriptNames[kind])->toString();
    // The reverse of exportTo: an empty text selects the sources' folders.
    if (kind == Folder) {
        (text.isEmpty() ? ui->rbSrcFolder : ui->rbDstFolder)->setChecked(true);
        ui->wDstFolder->setFolder(text);
    } else if (kind == Email && text.isEmpty()) {
        ui->cbRecipient->clearEditText();
    } else if (kind == Email) {
        selectOrInsert(ui->cbRecipient, text, ui->cbRecipient->count());
    } else if (kind == Zip) {
        ui->leZIPFile->setText(text);
    } else if (kind == Ftp) {
        // An unknown site leaves nothing selected, which missingField then reports, rather than
        // sending to another one.
        ui->cbFtp->setCurrentIndex(ui->cbFtp->findText(text));
    }
    // The field has been filled even if this kind is not offered and Folder gets chosen.
    return choose(kind);
}

void TargetChooser::onOutputIndexChanged()
{
    // Pages are numbered by kind. If only PhotoAlbum was removed, PhotoSharing stands at index 4
    // but its page is still 5.
    ui->stackedWidget->setCurrentIndex(kind());
    updateFolderOptions();
    // Deferred: the window may not be shown yet, and its settings group may still be open.
    QMetaObject::invokeMethod(this, &TargetChooser::fetchMissingAlbums, Qt::QueuedConnection);
}

void TargetChooser::updateFolderOptions()
{
    // The folder options are off only while outputs go to the sources' own folders.
    const bool keepsFolders = kind() != Folder || ui->rbDstFolder->isChecked();
    ui->wDstFolder->setEnabled(ui->rbDstFolder->isChecked());
    ui->cbKeepFolder->setEnabled(keepsFolders);
    ui->cbKeepParent->setEnabled(keepsFolders && ui->cbKeepFolder->isChecked());
    ui->cbOverwrite->setEnabled(kind() == Folder);
}

// Overwriting is confirmed at the end of the run, not here.
void TargetChooser::onZIPFile()
{
    // The helper lives only for this statement, not while the dialog is open.
    const QString start = SettingsHelper("Convert").value("zipPath").toString();
    const QString path = QFileDialog::getSaveFileName(m_window, tr("Choose ZIP filename"), start, "*.zip",
                                                      nullptr, QFileDialog::DontConfirmOverwrite);
    // Cancelling keeps both the typed name and the remembered folder.
    if (path.isEmpty())
        return;
    ui->leZIPFile->setText(path);
    SettingsHelper("Convert").writeString(PathParts(path).folder, "zipPath");
}

// The dialog stores its list also when it is cancelled.
void TargetChooser::onFtpSettings()
{
    const QString chosen = ui->cbFtp->currentText();
    const bool isAccepted = DlgFtp(m_window).showDialog();
    // Refilled in either case, to match the stored list. After a cancel the earlier site is looked
    // up by name, since its index may have moved; if it is gone, none is selected.
    fillFtpSites();
    if (!isAccepted)
        ui->cbFtp->setCurrentIndex(ui->cbFtp->findText(chosen));
}

void TargetChooser::fillFtpSites()
{
    QStringList names;
    const int index = DlgFtp::ftpList(names);
    ui->cbFtp->clear();
    ui->cbFtp->addItems(names);
    // Needed even for -1, because adding items to an empty combo box selects the first one.
    ui->cbFtp->setCurrentIndex(index);
}

void TargetChooser::onPicasaSettings()
{
    PicasaSettings account;
    account.load("Picasa");
    DlgPicasaSettings dialog(account, m_window);
    if (dialog.exec() != QDialog::Accepted)
        return;
    dialog.get(account);
    account.save("Picasa");
    updatePicasaAlbum(account);
}

void TargetChooser::fetchMissingAlbums()
{
    // The call was queued, so the kind may have changed since. When several calls are waiting, the
    // first one that fills the list makes the others return here. An open modal dialog is not
    // disturbed; the next change to this kind tries again.
    if (kind() != PhotoAlbum || ui->cbPicasaAlbum->count() > 0 || QApplication::activeModalWidget())
        return;
    PicasaSettings account;
    account.load("Picasa");
    updatePicasaAlbum(account);
}

void TargetChooser::updatePicasaAlbum(const PicasaSettings& account)
{
    if (account.user.isEmpty())
        return;
    const QStringList albums = DlgPicasa(account, m_window).albumList();
    // Clearing the box and adding items both change the edit text, so the typed album is kept
    // aside and put back without selecting any item.
    const QString typed = ui->cbPicasaAlbum->currentText();
    ui->cbPicasaAlbum->clear();
    ui->cbPicasaAlbum->addItems(albums);
    ui->cbPicasaAlbum->setCurrentIndex(-1);
    ui->cbPicasaAlbum->setEditText(typed);
}

void TargetChooser::onFlickrSettings()
{
    FlickrAccounts accounts;
    loadFlickrAccounts(accounts, "Flickr");
    const QString chosen = DlgFlickrSettings(m_window).chooseAccount(accounts, m_flickrAccount);
    // The account list is saved whatever was chosen. An empty answer keeps the current account.
    saveFlickrAccounts(accounts, "Flickr");
    if (!chosen.isEmpty())
        m_flickrAccount = chosen;
}
