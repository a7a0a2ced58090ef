#include "app/output/photoservices/dlgflickr.h"

#include <QFileInfo>
#include <QTimer>

DlgFlickr::DlgFlickr(const QString& token, QWidget* parent) : ServiceDialog("Flickr", tr("Abort"), parent)
{
    m_client.setToken(token);
    connect(&m_client, &Flickr::error, this, [this](int, const QString& text) { fail(text); });
    connect(&m_client, &Flickr::uploaded, this, &DlgFlickr::uploadNext);
    connect(&m_client, &Flickr::uploadProgress, this, &TransferDialog::setPercent);
}

Delivery DlgFlickr::upload(const QStringList& files)
{
    QTimer::singleShot(0, this, &DlgFlickr::uploadNext);
    return run(tr("Uploading image(s) to Flickr album"), files);
}

void DlgFlickr::startUpload(const QString& path)
{
    m_client.upload(QFileInfo(path).fileName(), path);
}
