#include "app/output/mail/dlgemailsettings.h"

#include "app/panels/widgets/scrollpage.h"
#include "ui_dlgemailsettings.h"

DlgEmailSettings::DlgEmailSettings(QWidget* parent) : QDialog(parent), ui(new Ui::DlgEmailSettings)
{
    ui->setupUi(this);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    const auto indexChanged = QOverload<int>::of(&QComboBox::currentIndexChanged);
    connect(ui->cbAuth, indexChanged, this, &DlgEmailSettings::onAuthChanged);
    connect(ui->cbProxyType, indexChanged, this, &DlgEmailSettings::onProxyChanged);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);

    // Give all labels the same width, so that the three forms line up.
    const QList<QLabel*> labels = findChildren<QLabel*>();
    int width = 0;
    for (const QLabel* const label : labels)
        width = qMax(width, label->sizeHint().width());
    for (QLabel* const label : labels)
        label->setMinimumWidth(width);
    scrollOnLowScreen(this);
}

DlgEmailSettings::~DlgEmailSettings() = default;

void DlgEmailSettings::set(const SmtpSettings& account)
{
    ui->leAddress->setText(account.address);
    ui->leServer->setText(account.server);
    ui->sbPort->setValue(account.port);
    ui->cbAuth->setCurrentIndex(account.auth);
    ui->leUserName->setText(account.user);
    ui->leUserPasswd->setText(account.password);
    ui->cbSSL->setChecked(account.secure);
    ui->cbProxyType->setCurrentIndex(account.proxy);
    ui->leProxyServer->setText(account.proxyServer);
    ui->leProxyUser->setText(account.proxyUser);
    ui->leProxyPasswd->setText(account.proxyPassword);
    ui->sbProxyPort->setValue(account.proxyPort);
}

void DlgEmailSettings::get(SmtpSettings& account) const
{
    account.address = ui->leAddress->text();
    account.server = ui->leServer->text();
    account.port = ui->sbPort->value();
    account.auth = ui->cbAuth->currentIndex();
    account.user = ui->leUserName->text();
    account.password = ui->leUserPasswd->text();
    account.secure = ui->cbSSL->isChecked();
    account.proxy = ui->cbProxyType->currentIndex();
    account.proxyServer = ui->leProxyServer->text();
    account.proxyUser = ui->leProxyUser->text();
    account.proxyPassword = ui->leProxyPasswd->text();
    account.proxyPort = ui->sbProxyPort->value();
}

void DlgEmailSettings::onAuthChanged(int index)
{
    ui->wAuth->setEnabled(index != SmtpSettings::NoAuth);
}

void DlgEmailSettings::onProxyChanged(int index)
{
    ui->wProxy->setEnabled(index != SmtpSettings::NoProxy);
}
