#include "app/output/photoservices/dlgpicasa.h"

DlgPicasa::DlgPicasa(const PicasaSettings& account, QWidget* parent)
    : ServiceDialog("Picasa", tr("Abort"), parent), m_account(account)
{
    connect(&m_client, &Picasa::commandFinished, this, &DlgPicasa::onCommandFinished);
    connect(&m_client, &Picasa::uploadProgress, this, &TransferDialog::setPercent);
}

QStringList DlgPicasa::albumList()
{
    m_client.login(m_account.user, m_account.password);
    const Delivery delivery = run(tr("Updating album list from Picasa"), {});
    if (!delivery.reason.isEmpty())
        showPlainMessage(parentWidget(), QMessageBox::Warning, tr("Problem"), delivery.reason);
    return m_client.albumList();
}

Delivery DlgPicasa::upload(const QStringList& files, const QString& album)
{
    m_album = album;
    m_client.login(m_account.user, m_account.password);
    return run(tr("Uploading image(s) to Picasa album"), files);
}

void DlgPicasa::onCommandFinished(int command, bool error)
{
    const bool lacksAlbum = hasFiles() && !m_album.isEmpty() && !m_client.albumList().contains(m_album);
    if (error)
        fail(isUploading() ? tr("An error occurred in uploading process!")
                           : tr("An error occurred, please check your login data!"));
    else if (command == Picasa::SignIn)
        m_client.list();
    else if (command == Picasa::AlbumList && lacksAlbum)
        m_client.mkdir(m_album);
    else
        uploadNext();
}

void DlgPicasa::startUpload(const QString& path)
{
    m_client.upload(path, m_album);
}
