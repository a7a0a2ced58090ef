/*
 * Runs one dialog in two modes: as an editor of the site list, and as an upload window for a set
 * of files. The combo box and m_sites hold the same sites in the same order, so one index serves
 * both, and a change of index refills the fields through onComboChanged(). The mode decides which
 * handler the Ok button gets; run() then shows the dialog and stores the list. During an upload
 * m_uploader is set, and another click on that button cancels it.
 */
#include "app/output/ftp/dlgftp.h"

#include <QPushButton>

#include "app/core/settings/settingshelper.h"
#include "app/filelist/model/itemselection.h"
#include "app/output/ftp/ftpuploader.h"
#include "app/output/transfer/transferdialog.h"
#include "app/panels/widgets/dlghistorylist.h"
#include "app/panels/widgets/scrollpage.h"
#include "ui_dlgftp.h"

DlgFtp::DlgFtp(QWidget* parent) : QDialog(parent), ui(new Ui::DlgFtpClass), m_sites(readList())
{
    ui->setupUi(this);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    ui->tbSave->setIcon(QIcon("ICONS:cmd_save.svg"));
    ui->tbDel->setIcon(QIcon("ICONS:cmd_delete.svg"));
    // Only rejection is connected here: what Ok does depends on the showDialog() that is called
    // later.
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(ui->cbResize, &QCheckBox::toggled, ui->wResize, &QWidget::setEnabled);
    connect(ui->cbName, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &DlgFtp::onComboChanged);
    connect(ui->tbSave, &QToolButton::clicked, this, &DlgFtp::onSave);
    connect(ui->tbDel, &QToolButton::clicked, this, &DlgFtp::onDel);

    QStringList names;
    const int shownLast = ftpList(names);
    ui->cbName->addItems(names);
    // Adding items to the empty combo box has already made index 0 current and filled the fields.
    // With -1 the first site stays shown.
    if (shownLast > 0)
        ui->cbName->setCurrentIndex(shownLast);
}

// Defined here because the unique_ptr needs the complete Ui::DlgFtpClass to delete it.
DlgFtp::~DlgFtp() = default;

bool DlgFtp::showDialog()
{
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgFtp::onEditorAccepted);
    for (QWidget* const widget :
         std::initializer_list<QWidget*>{ui->cbResize, ui->wResize, ui->pb1, ui->pb2, ui->lStatus})
        widget->hide();
    return run();
}

QString DlgFtp::chooseSite(const QString& current)
{
    ui->cbName->setCurrentText(current);
    return showDialog() ? ui->cbName->currentText() : QString();
}

bool DlgFtp::showDialog(const ItemSelection& selection)
{
    return showDialog(selection.files(ItemSelection::SelectionSelected));
}

bool DlgFtp::showDialog(const QStringList& files)
{
    m_files = files;
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgFtp::connectOrDisconnect);
    // Closing the dialog must also end a running upload, because connectOrDisconnect() is still
    // waiting for it.
    connect(this, &QDialog::rejected, this, &DlgFtp::cancelUpload);
    showUploading(false);
    return run();
}

bool DlgFtp::run()
{
    scrollOnLowScreen(this);
    resize(sizeHint().expandedTo({400, 0}));
    SettingsHelper("FTP").restoreGeometry(this, "geometry");
    const bool isAccepted = exec() == Accepted;
    SettingsHelper("FTP").saveGeometry(this, "geometry");
    writeList(m_sites, ui->cbName->currentText());
    return isAccepted;
}

FtpSite DlgFtp::shownSite() const
{
    // The values are matched to the members of FtpSite by position, so a new member needs its
    // value at the same place here.
    return {ui->cbName->currentText(),    ui->leHost->text(),         ui->leUser->text(),
            ui->lePasswd->text(),         ui->sbPort->value(),        ui->lePath->text(),
            ui->cbOverwrite->isChecked(), ui->cbPassive->isChecked(), ui->cbResize->isChecked(),
            ui->sbWidth->value(),         ui->sbHeight->value()};
}

void DlgFtp::onComboChanged(int index)
{
    ui->tbDel->setEnabled(index >= 0);
    // For index -1, value() returns a default FtpSite, so the fields show port 21, passive mode
    // and 1024 x 768.
    const FtpSite site = m_sites.value(index);
    ui->leHost->setText(site.host);
    ui->leUser->setText(site.user);
    ui->lePasswd->setText(site.password);
    ui->sbPort->setValue(site.port);
    ui->lePath->setText(site.path);
    ui->cbOverwrite->setChecked(site.overwrite);
    ui->cbPassive->setChecked(site.passive);
    ui->cbResize->setChecked(site.resize);
    ui->sbWidth->setValue(site.width);
    ui->sbHeight->setValue(site.height);
}

bool DlgFtp::onSave()
{
    // Offer the current site first, so that Enter does not overwrite another one.
    QStringList names;
    // With sites A, B, C and B shown, the names become A, then B A, then B A C.
    for (const FtpSite& site : qAsConst(m_sites))
        names.insert(site.name == ui->cbName->currentText() ? 0 : names.size(), site.name);
    DlgHistoryList dialog(names, this);
    if (dialog.exec() != Accepted || dialog.name().isEmpty())
        return false;

    // Taken before the combo box changes, because a new index reloads the fields from m_sites and
    // would discard the edits.
    FtpSite site = shownSite();
    site.name = dialog.name();
    int index = ui->cbName->findText(site.name);
    if (index < 0) {
        index = 0;
        // m_sites comes first: inserting the item can change the current index, and
        // onComboChanged() then reads m_sites by the new one.
        m_sites.prepend(site);
        ui->cbName->insertItem(index, site.name);
    }
    m_sites[index] = site;
    ui->cbName->setCurrentIndex(index);
    return true;
}

void DlgFtp::onDel()
{
    const int index = ui->cbName->currentIndex();
    if (index < 0)
        return;
    // Removed here before the combo box, whose signal already looks up the new index in m_sites.
    m_sites.remove(index);
    ui->cbName->removeItem(index);
    // The index can keep its number while another site moves into its place, so the fields are
    // refilled without relying on the signal.
    onComboChanged(ui->cbName->currentIndex());
}

// Saves the edited fields, so that the next upload does not go to the previous host or folder.
void DlgFtp::onEditorAccepted()
{
    // Without a current site, a typed host needs a name first; if the user cancels that, the
    // dialog stays open.
    if (const int index = ui->cbName->currentIndex(); index >= 0)
        m_sites[index] = shownSite();
    else if (!ui->leHost->text().isEmpty() && !onSave())
        return;
    accept();
}

void DlgFtp::connectOrDisconnect()
{
    if (m_uploader)
        return cancelUpload();

    // Unsaved changes in the fields count for this upload, but do not enter m_sites.
    const FtpSite site = shownSite();
    QString pending;  // the file being uploaded
    // Declared after the site and the pending path, which the handlers use by reference, so that
    // it is destroyed before them.
    FtpUploader uploader;
    connect(&uploader, &Task::progress, ui->pb1, &QProgressBar::setValue);
    connect(&uploader, &FtpUploader::loggedOn, this,
            [&] { ui->lStatus->setText(tr("Logged onto %1.").arg(ftpHost(site))); });
    connect(&uploader, &FtpUploader::uploading, this, [&](const QString& name, int number) {
        pending = m_files[number - 1];
        ui->pb2->setValue(number);
        ui->lStatus->setText(tr("Uploading %1...").arg(name));
    });
    connect(&uploader, &FtpUploader::uploaded, this, [&](const QString& path) {
        pending.clear();
        ui->lStatus->setText(tr("Uploaded %1 to current directory.").arg(path));
    });

    m_uploader = &uploader;
    showUploading(true);
    ui->lStatus->setText(tr("Connecting to FTP server %1...").arg(ftpHost(site)));
    // With an empty base, each file goes into the site's folder under its bare file name.
    const Delivery delivery = uploader.upload(site, m_files, {});
    m_uploader = nullptr;
    showUploading(false);
    ui->lStatus->setText(pending.isEmpty() ? QString() : tr("Canceled upload of %1.").arg(pending));
    // A cancelled upload has no reason and so brings up no message.
    if (!delivery.reason.isEmpty())
        showPlainMessage(this, QMessageBox::Information, tr("FTP"), delivery.reason);
}

void DlgFtp::cancelUpload()
{
    if (m_uploader)
        m_uploader->cancel();
}

void DlgFtp::showUploading(bool isUploading)
{
    ui->buttonBox->button(QDialogButtonBox::Ok)->setText(isUploading ? tr("Abort") : tr("Upload"));
    ui->groupBox->setEnabled(!isUploading);
    ui->wSites->setEnabled(!isUploading);
    ui->pb1->setValue(0);
    // At least 1, since a QProgressBar with a range of 0 to 0 shows a busy indicator.
    ui->pb2->setMaximum(qMax(1, m_files.size()));
    ui->pb2->setValue(0);
}
