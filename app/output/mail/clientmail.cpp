#include "app/output/mail/clientmail.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QStandardPaths>
#include <QTemporaryDir>

#include "app/output/outputfiles.h"
#include "app/output/transfer/task.h"
#include "app/platform/mapimailer.h"

namespace {

const int daysKept = 7;

QString mailFolders()
{
    return QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/mail/";
}

}  // namespace

Delivery SendMailMapi(const MailMessage& message, TaskContext& task)
{
    if (!MapiMailer::isInstalled())
        return Delivery::failed(QCoreApplication::translate(
            "Email",
            "No e-mail program is set up on this computer. Without \"Use default mail client\" the "
            "mail is sent with the account under \"SMTP settings...\"."));

    QDir().mkpath(mailFolders());
    QTemporaryDir folder(mailFolders() + "XXXXXX");
    MapiMessageData data = {message.recipient, message.subject, message.body, {}};
    for (const NamedFile& file : message.attachments) {
        data.files += folder.filePath(file.name);
        if (task.isCancelled() || !folder.isValid() || !QFile::copy(file.path, data.files.last()))
            return Delivery::failed(
                QCoreApplication::translate("Email", "%1 could not be attached.").arg(file.path));
        task.setProgress(data.files.size(), message.attachments.size());
    }
    if (!MapiMailer::send(data))
        return Delivery::failed(
            QCoreApplication::translate("Email", "The mail client could not be started."));
    folder.setAutoRemove(false);
    return Delivery::passedOn(folder.path());
}

void removeOldMailFolders()
{
    const QDateTime limit = QDateTime::currentDateTime().addDays(-daysKept);
    for (const QFileInfo& folder :
         QDir(mailFolders()).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks)) {
        if (folder.lastModified() < limit)
            removeDirectory(folder.filePath());
    }
}
