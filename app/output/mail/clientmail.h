// Hands a mail to the desktop's mail client.
#pragma once

#include "app/output/delivery.h"
#include "app/output/mail/smtp.h"

// A client reads its attachments at any later time, so it gets copies in a folder of the user's cache.
Delivery SendMailMapi(const MailMessage& message, TaskContext& task);

void removeOldMailFolders();  // those folders, after a week
