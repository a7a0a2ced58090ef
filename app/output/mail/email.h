// Sends files as one mail while showing a progress dialog. A failure is shown to the user.
#pragma once

#include <QStringList>

#include "app/output/delivery.h"
#include "app/output/mail/emailoptions.h"
#include "app/output/mail/smtpsettings.h"

class QWidget;
class Task;

Delivery sendEmail(QWidget* parent, const QStringList& files, const QString& footer,
                   const EmailOptions& options, const SmtpSettings& account, Task& task);
