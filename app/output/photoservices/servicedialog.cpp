/*
 * Uploads files strictly in turn while run blocks in exec: each uploadNext reports the file just
 * confirmed, then starts the next or closes the dialog.
 */
#include "app/output/photoservices/servicedialog.h"

Delivery ServiceDialog::run(const QString& label, const QStringList& files)
{
    m_label = label;
    m_files = files;
    setLabelText(label);
    exec();
    return m_delivery;
}

void ServiceDialog::fail(const QString& text)
{
    if (wasCanceled())
        return;
    m_delivery = Delivery::failed(text);
    done(Rejected);
}

void ServiceDialog::uploadNext()
{
    // Comes before the cancel check, so that a file which arrived is reported even after a cancel.
    if (m_started > 0) {
        emit uploaded(m_files[m_started - 1]);
        setLabelText(m_label + QString(" - %1/%2").arg(m_started).arg(m_files.size()));
    }
    if (wasCanceled())
        return;
    if (m_started < m_files.size()) {
        setPercent(0);
        startUpload(m_files[m_started++]);
    } else {
        m_delivery = Delivery::delivered();
        accept();
    }
}
