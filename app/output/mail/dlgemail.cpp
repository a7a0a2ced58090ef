#include "app/output/mail/dlgemail.h"

#include "app/core/settings/settingshelper.h"
#include "app/output/mail/dlgemailsettings.h"
#include "app/output/mail/email.h"
#include "app/output/mail/smtp.h"
#include "app/output/transfer/task.h"
#include "app/panels/widgets/comboitems.h"
#include "app/panels/widgets/scrollpage.h"
#include "ui_dlgemail.h"

DlgEmail::DlgEmail(QWidget* parent) : QDialog(parent), ui(new Ui::DlgEmail)
{
    ui->setupUi(this);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    ui->cbRecipient->setCompleter(nullptr);  // do not auto-complete the typed address
    connect(ui->cbSize, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &DlgEmail::onSizeChanged);
    connect(ui->cbConvert, &QCheckBox::toggled, ui->lQuality, &QWidget::setEnabled);
    connect(ui->cbConvert, &QCheckBox::toggled, ui->sbQuality, &QWidget::setEnabled);
    connect(ui->pbSMTP, &QPushButton::clicked, this, &DlgEmail::onSMTP);
    connect(ui->cbUseClient, &QCheckBox::toggled, ui->pbSMTP, &QWidget::setDisabled);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

DlgEmail::~DlgEmail() = default;

Delivery DlgEmail::askAndSend(const QStringList& files, const QString& recipient, bool withResize, Task& task)
{
    restore(recipient, withResize);
    if (!parentWidget())
        return send(files, task);
    scrollOnLowScreen(this);
    Delivery delivery;
    bool isAccepted;
    do {
        isAccepted = exec() == Accepted;
        store(withResize);
        if (isAccepted)
            delivery = send(files, task);
    } while (isAccepted && delivery.state == Delivery::Failed && !task.isCancelled());
    return delivery;
}

Delivery DlgEmail::send(const QStringList& files, Task& task) const
{
    EmailOptions options;
    get(options);
    return sendEmail(parentWidget(), files, {}, options, m_account, task);
}

QString DlgEmail::obstacle(const QString& recipient)
{
    restore(recipient, false);
    if (recipient.trimmed().isEmpty())
        return tr("The recipient is missing. Please enter one on the page \"Output\".");
    return ui->cbUseClient->isChecked() ? tr("The default mail client opens a window for every mail, and "
                                             "somebody has to send it there. "
                                             "Please switch off \"Use default mail client\", in the dialog "
                                             "that opens when files of the "
                                             "list are sent.")
                                        : smtpObstacle(ui->cbRecipient->currentText(), m_account);
}

void DlgEmail::get(EmailOptions& options) const
{
    options.useClient = ui->cbUseClient->isChecked();
    options.recipient = ui->cbRecipient->currentText();
    options.subject = ui->leSubject->text();
    options.text = ui->teText->toPlainText();
    options.size = ui->cbSize->currentIndex();
    options.useJPEG = ui->cbConvert->isChecked();
    options.delMeta = ui->cbDelMetadata->isChecked();
    options.width = ui->sbWidth->value();
    options.height = ui->sbHeight->value();
    options.quality = ui->sbQuality->value();
    options.zip = ui->cbZIP->isChecked();
}

void DlgEmail::restore(const QString& recipient, bool withResize)
{
    m_account.load("SMTP");
    const SettingsHelper group("Email");
    group.restoreGeometry(this, "geometry");
    if (parentWidget()) {
        group.readItems(ui->cbRecipient, "recipient");
        group.readLineText(ui->leSubject, "subject");
        group.readText(ui->teText, "text", {});
    } else {  // the last letter is for whoever it was written to
        ui->leSubject->setText("Ravinex");
    }
    if (!recipient.isEmpty())
        selectOrInsert(ui->cbRecipient, recipient, 0);
    group.readChecked(ui->cbUseClient, "default", false);
    group.readChecked(ui->cbZIP, "useArchive", false);
    ui->gbSettings->setVisible(withResize);
    if (!withResize)
        return;
    const EmailOptions defaults;
    group.readComboIndex(ui->cbSize, "size", defaults.size);
    group.readSpinValue(ui->sbWidth, "width", defaults.width);
    group.readSpinValue(ui->sbHeight, "height", defaults.height);
    group.readChecked(ui->cbConvert, "useJPEG", defaults.useJPEG);
    group.readSpinValue(ui->sbQuality, "quality", defaults.quality);
    group.readChecked(ui->cbDelMetadata, "delMeta", defaults.delMeta);
}

void DlgEmail::store(bool withResize) const
{
    m_account.save("SMTP");
    SettingsHelper group("Email");
    group.saveGeometry(this, "geometry");
    group.setValue("recipient", itemsWithEditText(ui->cbRecipient, result() ? ui->cbRecipient->count() : 0));
    group.writeLineText(ui->leSubject, "subject");
    group.writeText(ui->teText, "text");
    group.writeChecked(ui->cbUseClient, "default");
    group.writeChecked(ui->cbZIP, "useArchive");
    if (!withResize)
        return;
    group.writeComboIndex(ui->cbSize, "size");
    group.writeSpinValue(ui->sbWidth, "width");
    group.writeSpinValue(ui->sbHeight, "height");
    group.writeChecked(ui->cbConvert, "useJPEG");
    group.writeSpinValue(ui->sbQuality, "quality");
    group.writeChecked(ui->cbDelMetadata, "delMeta");
}

void DlgEmail::onSizeChanged(int index)
{
    for (QWidget* const field :
         std::initializer_list<QWidget*>{ui->lWidth, ui->sbWidth, ui->lHeight, ui->sbHeight})
        field->setEnabled(index == EmailOptions::Custom);
}

void DlgEmail::onSMTP()
{
    DlgEmailSettings dialog(this);
    dialog.set(m_account);
    if (dialog.exec() == Accepted)
        dialog.get(m_account);
}
