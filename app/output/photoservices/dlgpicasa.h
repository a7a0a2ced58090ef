// Signs in to the photo-album service, then lists albums or uploads. Each instance can be used only once.
#pragma once

#include "app/output/photoservices/picasa.h"
#include "app/output/photoservices/servicedialog.h"

class DlgPicasa : public ServiceDialog {
    Q_OBJECT

public:
    DlgPicasa(const PicasaSettings& account, QWidget* parent);

    QStringList albumList();
    Delivery upload(const QStringList& files, const QString& album);  // creates the album if it is missing

private:
    void onCommandFinished(int command, bool error);
    void startUpload(const QString& path) override;

    const PicasaSettings m_account;
    QString m_album;
    Picasa m_client;
};
