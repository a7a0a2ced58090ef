#include "app/output/photoservices/dlgflickrsettings.h"

#include <QDesktopServices>
#include <QPushButton>

#include "app/output/transfer/transferdialog.h"
#include "ui_dlgflickrsettings.h"

DlgFlickrSettings::DlgFlickrSettings(QWidget* parent) : QDialog(parent), ui(new Ui::DlgFlickrSettings)
{
    ui->setupUi(this);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    ui->tbDel->setIcon(QIcon("ICONS:cmd_delete.svg"));
    connect(ui->tbNewUser, &QToolButton::clicked, this, &DlgFlickrSettings::onNewUser);
    connect(ui->tbDel, &QToolButton::clicked, this, &DlgFlickrSettings::onDelUser);
    connect(&m_client, &Flickr::authorisationNeeded, this, &DlgFlickrSettings::onAuthorisationNeeded);
    connect(&m_client, &Flickr::logged, this, &DlgFlickrSettings::onLogged);
    connect(&m_client, &Flickr::error, this, &DlgFlickrSettings::onError);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

DlgFlickrSettings::~DlgFlickrSettings() = default;

QString DlgFlickrSettings::chooseAccount(FlickrAccounts& accounts, const QString& current)
{
    for (auto account = accounts.begin(); account != accounts.end(); ++account)
        ui->cbUser->addItem(account.key(), *account);
    ui->cbUser->setCurrentText(current);
    showSigningIn(false);
    if (exec() != Accepted)
        return {};
    accounts.clear();
    for (int i = 0; i < ui->cbUser->count(); ++i)
        accounts[ui->cbUser->itemText(i)] = ui->cbUser->itemData(i).toString();
    return ui->cbUser->currentText();
}

QString DlgFlickrSettings::chooseStored(const QString& current, QWidget* parent)
{
    FlickrAccounts accounts;
    loadFlickrAccounts(accounts, "Flickr");
    const QString chosen = DlgFlickrSettings(parent).chooseAccount(accounts, current);
    saveFlickrAccounts(accounts, "Flickr");
    return chosen;
}

void DlgFlickrSettings::showSigningIn(bool isSigningIn)
{
    ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(!isSigningIn);
    ui->tbNewUser->setEnabled(!isSigningIn);
    ui->tbDel->setEnabled(ui->cbUser->count() > 0);
}

void DlgFlickrSettings::onNewUser()
{
    showSigningIn(true);
    m_client.login();
}

void DlgFlickrSettings::onDelUser()
{
    ui->cbUser->removeItem(ui->cbUser->currentIndex());
    ui->tbDel->setEnabled(ui->cbUser->count() > 0);
}

void DlgFlickrSettings::onAuthorisationNeeded(const QString& frob)
{
    QDesktopServices::openUrl(m_client.authenticationUrl(frob, "write"));
    showPlainMessage(this, QMessageBox::Information, Flickr::tr("Authorization"),
                     Flickr::tr("Press OK button when the autorization is done through web browser"));
    m_client.getToken(frob);
}

void DlgFlickrSettings::onLogged(const QString& userName, const QString&, const QString& token)
{
    if (ui->cbUser->findText(userName) < 0)
        ui->cbUser->insertItem(0, userName);
    ui->cbUser->setCurrentIndex(ui->cbUser->findText(userName));
    ui->cbUser->setItemData(ui->cbUser->currentIndex(), token);
    showSigningIn(false);
}

void DlgFlickrSettings::onError(int, const QString& message)
{
    showPlainMessage(this, QMessageBox::Warning, tr("Error"), message);
    showSigningIn(false);
}
