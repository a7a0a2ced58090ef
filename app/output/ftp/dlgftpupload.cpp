/*
 * Looks up a stored site by name, adapts it to the run and hands it to an FtpUploader, whose
 * signals it turns into label texts, percentages and its own signals.
 */
#include "app/output/ftp/dlgftpupload.h"

#include "app/output/ftp/dlgftp.h"
#include "app/output/ftp/ftpuploader.h"

DlgFtpUpload::DlgFtpUpload(QWidget* parent) : TransferDialog(tr("FTP"), tr("Abort"), parent) {}

Delivery DlgFtpUpload::upload(const QStringList& files, const QString& base, const QString& siteName,
                              bool mayReplace, const QSet<QString>& arrived)
{
    show();
    // The lookup of the site is inside this call too, so an unknown name also gets the dialog
    // hidden and the state reported.
    const Delivery delivery = uploadTo(siteName, files, base, mayReplace, arrived);
    hide();
    if (delivery.state != Delivery::Delivered)
        emit stateChanged(tr("Aborted..."));
    return delivery;
}

Delivery DlgFtpUpload::uploadTo(const QString& siteName, const QStringList& files, const QString& base,
                                bool mayReplace, const QSet<QString>& arrived)
{
    const std::optional<FtpSite> found = DlgFtp::findSite(siteName);
    if (!found)
        return Delivery::failed(tr("There is no FTP site called %1.").arg(siteName));
    FtpSite site = *found;
    site.resize = false;  // the conversion has already sized the pictures
    // This can only withdraw the permission: a site that forbids overwriting still does so when
    // mayReplace is true.
    site.overwrite &= mayReplace;

    // Uses the context of DlgFtp to share the translation of the same text there.
    setLabelText(QCoreApplication::translate("DlgFtp", "Connecting to FTP server %1...").arg(ftpHost(site)));
    FtpUploader uploader;
    connect(this, &QProgressDialog::canceled, &uploader, &Task::cancel);
    connect(&uploader, &Task::progress, this, &TransferDialog::setPercent);
    connect(&uploader, &FtpUploader::uploaded, this, &DlgFtpUpload::uploaded);
    connect(&uploader, &FtpUploader::loggedOn, this,
            [&] { emit stateChanged(tr("Logged onto %1.").arg(ftpHost(site))); });
    connect(&uploader, &FtpUploader::uploading, this,
            [this](const QString& name) { setLabelText(tr("Uploading: ") + name); });
    return uploader.upload(site, files, base, arrived);
}
