// Turns files into mail attachments: unchanged, as smaller JPEG files, or in one zip archive.
#pragma once

#include "app/core/settings/tvksettings.h"
#include "app/output/mail/emailoptions.h"
#include "app/output/packfiles.h"

struct Attachments {
    QVector<NamedFile> files;  // no two have the same name
    QString failure;           // empty on success
};

// New files go into the folder, which ends with "/".
Attachments prepareAttachments(const QStringList& files, const QString& folder, const EmailOptions& options,
                               const TVKSettings& settings, TaskContext& task);
