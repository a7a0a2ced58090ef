// Edits the SMTP account.
#pragma once

#include <QDialog>
#include <memory>

#include "app/output/mail/smtpsettings.h"

namespace Ui {
class DlgEmailSettings;
}

class DlgEmailSettings : public QDialog {
    Q_OBJECT

public:
    explicit DlgEmailSettings(QWidget* parent);
    ~DlgEmailSettings() override;

    void set(const SmtpSettings& account);
    void get(SmtpSettings& account) const;

private:
    void onAuthChanged(int index);
    void onProxyChanged(int index);

    const std::unique_ptr<Ui::DlgEmailSettings> ui;
};
