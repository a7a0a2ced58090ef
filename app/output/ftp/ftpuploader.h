// Uploads files to a site, on a thread of its own. A file on the server is replaced only by a complete one.
#pragma once

#include <QSet>
#include <QStringList>

#include "app/output/delivery.h"
#include "app/output/ftp/ftpsite.h"
#include "app/output/transfer/task.h"

class FtpUploader : public Task {
    Q_OBJECT

public:
    // Files below the base folder keep their relative path, others only their name. An unreadable file is
    // skipped; any other failure stops the upload. Those that have arrived there earlier are left out.
    // Returns when the upload has ended.
    Delivery upload(const FtpSite& site, const QStringList& files, const QString& base,
                    const QSet<QString>& arrived = {});

signals:
    void loggedOn();
    void uploading(const QString& remoteName, int number);  // from 1
    void uploaded(const QString& path);
};
