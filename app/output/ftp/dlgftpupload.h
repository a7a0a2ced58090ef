// Uploads the outputs of a run to a stored site, and shows the progress.
#pragma once

#include <QSet>

#include "app/output/delivery.h"
#include "app/output/transfer/transferdialog.h"

class DlgFtpUpload : public TransferDialog {
    Q_OBJECT

public:
    explicit DlgFtpUpload(QWidget* parent);

    // Leaves out the files that have arrived there earlier.
    Delivery upload(const QStringList& files, const QString& base, const QString& siteName, bool mayReplace,
                    const QSet<QString>& arrived);

signals:
    void stateChanged(const QString& text);
    void uploaded(const QString& path);

private:
    Delivery uploadTo(const QString& siteName, const QStringList& files, const QString& base, bool mayReplace,
                      const QSet<QString>& arrived);
};
