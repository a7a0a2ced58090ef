// Uploads the outputs of a run to a stored site, and shows the progress and what fails.
#pragma once

#include "app/output/delivery.h"
#include "app/output/transfer/transferdialog.h"

class DlgFtpUpload : public TransferDialog {
    Q_OBJECT

public:
    explicit DlgFtpUpload(QWidget* parent);

    Delivery upload(const QStringList& files, const QString& base, const QString& siteName, bool mayReplace);

signals:
    void stateChanged(const QString& text);
    void uploaded(const QString& path);

private:
    Delivery uploadTo(const QString& siteName, const QStringList& files, const QString& base,
                      bool mayReplace);
};
