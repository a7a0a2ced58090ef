#include "app/output/photoservices/dlgpicasasettings.h"

#include "ui_dlgpicasasettings.h"

DlgPicasaSettings::DlgPicasaSettings(const PicasaSettings& account, QWidget* parent)
    : QDialog(parent), ui(new Ui::DlgPicasaSettings)
{
    ui->setupUi(this);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    ui->lePicasaEmail->setText(account.user);
    ui->lePicasaPasswd->setText(account.password);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

DlgPicasaSettings::~DlgPicasaSettings() = default;

std::optional<PicasaSettings> DlgPicasaSettings::editStored(QWidget* parent)
{
    PicasaSettings account;
    account.load("Picasa");
    DlgPicasaSettings dialog(account, parent);
    if (dialog.exec() != Accepted)
        return {};
    dialog.get(account);
    account.save("Picasa");
    return account;
}

void DlgPicasaSettings::get(PicasaSettings& account) const
{
    account.user = ui->lePicasaEmail->text();
    account.password = ui->lePicasaPasswd->text();
}
