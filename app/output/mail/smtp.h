// Sends a mail to a server. The files are read while they go out.
#pragma once

#include "app/output/mail/smtpsettings.h"
#include "app/output/packfiles.h"

struct MailMessage {
    QString recipient;  // one, as "address" or "name <address>"
    QString subject, body;
    QVector<NamedFile> attachments;
};

// An empty text when the server has taken the mail, else the reason.
QString sendBySmtp(const MailMessage& message, const SmtpSettings& account, TaskContext& task);
