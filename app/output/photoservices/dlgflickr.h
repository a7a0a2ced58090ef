// Uploads to an account at the photo-sharing service. Each instance can be used only once.
#pragma once

#include "app/output/photoservices/flickr.h"
#include "app/output/photoservices/servicedialog.h"

class DlgFlickr : public ServiceDialog {
    Q_OBJECT

public:
    DlgFlickr(const QString& token, QWidget* parent);

    Delivery upload(const QStringList& files);

private:
    void startUpload(const QString& path) override;

    Flickr m_client;
};
