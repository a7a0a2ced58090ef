// Sends a mail by SMTP. Attachments are streamed from their files.
#pragma once

#include "app/output/delivery.h"
#include "app/output/mail/smtpsettings.h"
#include "app/output/packfiles.h"

struct MailMessage {
    QString recipient;  // one, as "address" or "name <address>"
    QString subject, body;
    QVector<NamedFile> attachments;
};

// What is missing or wrong for a mail, in words that tell how to mend it; empty if nothing is.
QString smtpObstacle(const QString& recipient, const SmtpSettings& account);
Delivery sendBySmtp(const MailMessage& message, const SmtpSettings& account, TaskContext& task);
