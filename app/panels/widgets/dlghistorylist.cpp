#include "app/panels/widgets/dlghistorylist.h"

#include <QLineEdit>

#include "ui_dlghistorylist.h"

DlgHistoryList::DlgHistoryList(const QStringList& names, QWidget* parent) : QDialog(parent)
{
    Ui::DlgHistoryListClass ui;
    ui.setupUi(this);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    m_list = ui.cbList;
    m_list->addItems(names);
    // Auto-completion would turn a new name into an existing one, whose entry would then be overwritten.
    m_list->setCompleter(nullptr);
    m_list->lineEdit()->selectAll();
    connect(ui.buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui.buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

QString DlgHistoryList::name() const
{
    return m_list->currentText();
}
