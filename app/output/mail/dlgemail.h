// Asks for the recipient, the subject and the text of a mail.
#pragma once

#include <QDialog>
#include <memory>

#include "app/output/delivery.h"
#include "app/output/mail/emailoptions.h"
#include "app/output/mail/smtpsettings.h"

class Task;

namespace Ui {
class DlgEmail;
}

class DlgEmail : public QDialog {
    Q_OBJECT

public:
    explicit DlgEmail(QWidget* parent);
    ~DlgEmail() override;

    // Runs the dialog, and sends when it is accepted. After a failure the dialog comes back, so that the user
    // can mend what was wrong. Its fields and the account are stored in any case.
    // Without a parent nobody is there: the mail goes to the given recipient only, and has no text. It is
    // sent by the account and in the form (a zip archive or single files) of the last one.
    Delivery askAndSend(const QStringList& files, const QString& recipient, bool withResize, Task& task);
    QString obstacle(const QString& recipient);  // to a mail without anybody there; empty if there is none
    void get(EmailOptions& options) const;

private:
    void restore(const QString& recipient, bool withResize);
    void store(bool withResize) const;
    Delivery send(const QStringList& files, Task& task) const;
    void onSizeChanged(int index);
    void onSMTP();

    const std::unique_ptr<Ui::DlgEmail> ui;
    SmtpSettings m_account;
};
