#include "app/output/mail/email.h"

#include <QCoreApplication>

#include "app/output/mail/attachments.h"
#include "app/output/mail/clientmail.h"
#include "app/output/mail/smtp.h"
#include "app/output/transfer/task.h"
#include "app/output/transfer/transferdialog.h"
#include "app/output/waitingfolder.h"

namespace {

// One mail to send, with copies of everything that the worker thread needs.
struct Email {
    Q_DECLARE_TR_FUNCTIONS(Email)

public:
    Delivery send(TaskContext& task) const;

    QStringList files;
    QString body;
    EmailOptions options;
    SmtpSettings account;
    TVKSettings settings;
};

Delivery Email::send(TaskContext& task) const
{
    // Before the attachments, which may take long.
    if (const QString obstacle = options.useClient ? QString() : smtpObstacle(options.recipient, account);
        !obstacle.isEmpty())
        return Delivery::failed(obstacle);
    const WaitingFolder folder("Pexolt_mail_");
    if (!folder.isValid())
        return Delivery::failed(tr("Sending of email failed: ") +
                                tr("The temporary folder could not be created."));
    const Attachments attachments = prepareAttachments(files, folder.path() + '/', options, settings, task);
    if (!attachments.failure.isEmpty())
        return Delivery::failed(attachments.failure);

    const MailMessage message = {options.recipient, options.subject, body, attachments.files};
    if (options.useClient)
        return SendMailMapi(message, task);
    return sendBySmtp(message, account, task);
}

}  // namespace

Delivery sendEmail(QWidget* parent, const QStringList& files, const QString& footer,
                   const EmailOptions& options, const SmtpSettings& account, Task& task)
{
    // Without a parent nobody has written anything that ends here.
    const QString ending = parent ? "\n----------------\n" + footer + '\n' : QString();
    const Email email = {files, options.text + ending, options, account,
                         MySingleton<TVKSettings>::instance()};
    TransferDialog dialog(Email::tr("Email"), Email::tr("Abort"), parent);
    dialog.setLabelText(Email::tr("Sending..."));
    QObject::connect(&task, &Task::progress, &dialog, &TransferDialog::setPercent);
    QObject::connect(&dialog, &QProgressDialog::canceled, &task, &Task::cancel);
    dialog.show();
    Delivery delivery = task.run([email](TaskContext& context) { return email.send(context); });
    dialog.hide();

    if (task.isCancelled())
        delivery = {Delivery::Failed, {}, {}, {}, delivery.warning};
    else if (delivery.state == Delivery::Failed)
        showPlainMessage(parent, QMessageBox::Warning, Email::tr("Email"), delivery.reason);
    return delivery;
}
