// Hands a mail to the desktop's mail client.
#pragma once

#include "app/output/delivery.h"
#include "app/output/mail/smtp.h"

// The client may read the attachments at any later time, so it gets copies in a folder in the user's cache.
Delivery SendMailMapi(const MailMessage& message, TaskContext& task);

void removeOldMailFolders();  // removes the attachment folders that are more than a week old
