// The progress dialog of a photo service, which uploads one file after the other.
#pragma once

#include <QStringList>

#include "app/output/delivery.h"
#include "app/output/transfer/transferdialog.h"

class ServiceDialog : public TransferDialog {
    Q_OBJECT

public:
    using TransferDialog::TransferDialog;

signals:
    void uploaded(const QString& path);

protected:
    // Runs the dialog until all files are confirmed, fail is called or the user aborts.
    Delivery run(const QString& label, const QStringList& files);
    void fail(const QString& text);

    // Call once to start, then each time the service confirms a file.
    void uploadNext();
    virtual void startUpload(const QString& path) = 0;
    bool hasFiles() const { return !m_files.isEmpty(); }
    bool isUploading() const { return m_started > 0; }

private:
    QString m_label;
    QStringList m_files;
    int m_started = 0;
    Delivery m_delivery;
};
