/*
 * Edits a template in a text box and links it to a preset in a model that all such editors share.
 * m_preset is the preset that the box shows as current; loading or saving one sets it, and any
 * other change of the text clears it. showPreset() is the one place that changes this link, the
 * box's selection and the delete button together. m_isFollowingBox is false while the box's
 * selection changes without the user, so that onPreset() does not load a text then.
 */
#include "app/panels/widgets/metadata/templatewidget.h"

#include "app/core/singleton.h"
#include "app/meta/template/template.h"
#include "app/panels/widgets/dlghistorylist.h"
#include "app/panels/widgets/metadata/templatemodel.h"
#include "ui_templatewidget.h"

TemplateWidget::TemplateWidget(QWidget* parent)
    : QWidget(parent),
      ui(std::make_unique<Ui::TemplateWidget>()),
      m_model(MySingleton<TemplateManager>::instance().model)
{
    ui->setupUi(this);
    ui->tbPresetSave->setIcon(QIcon("ICONS:cmd_save.svg"));
    ui->tbPresetDel->setIcon(QIcon("ICONS:cmd_delete.svg"));
    for (QToolButton* const button : {ui->tbPresetSave, ui->tbPresetDel})
        button->setAccessibleName(button->toolTip());
    ui->cbPreset->setModel(&m_model);
    // A combo box selects a row when it gets a filled model. This undoes it, before the
    // connections could load that preset.
    showPreset(-1);

    connect(ui->tbInsert, &QToolButton::clicked, this, &TemplateWidget::onInsert);
    connect(ui->tbDefault, &QToolButton::clicked, this, &TemplateWidget::onDefault);
    connect(ui->tbPresetSave, &QToolButton::clicked, this, &TemplateWidget::onSave);
    connect(ui->tbPresetDel, &QToolButton::clicked, this, &TemplateWidget::onDel);
    connect(ui->cbPreset, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            &TemplateWidget::onPreset);
    connect(ui->teText, &QTextEdit::textChanged, this, &TemplateWidget::onTextChanged);

    // The combo box changes its selection by itself when rows are added or removed, even by another editor.
    connect(&m_model, &TemplateModel::rowsAboutToBeInserted, this, &TemplateWidget::onRowsAboutToChange);
    connect(&m_model, &TemplateModel::rowsAboutToBeRemoved, this, &TemplateWidget::onRowsAboutToChange);
    // The box connected itself to the model in setModel(), so it reacts first and onRowsChanged()
    // then corrects its selection.
    connect(&m_model, &TemplateModel::rowsInserted, this, &TemplateWidget::onRowsChanged);
    connect(&m_model, &TemplateModel::rowsRemoved, this, &TemplateWidget::onRowsChanged);
}

// Defined here because the unique_ptr needs the complete Ui class, which the header only declares.
TemplateWidget::~TemplateWidget() = default;

QString TemplateWidget::text() const
{
    return ui->teText->toPlainText();
}

void TemplateWidget::setText(const QString& text, const QString& defaultText)
{
    showPreset(-1);
    ui->teText->setPlainText(text);
    m_defaultText = defaultText;
}

void TemplateWidget::setUsePreset(bool isUsed)
{
    for (QWidget* const widget : QWidgetList{ui->tbDefault, ui->cbPreset, ui->tbPresetSave, ui->tbPresetDel})
        widget->setVisible(isUsed);
}

void TemplateWidget::onInsert()
{
    const unsigned flags = menuWithoutCounter | (m_useFileIndex ? 0 : menuWithoutFileIndex | menuWithoutZoom);
    TemplateMenu(ui->tbInsert->mapToGlobal(ui->tbInsert->rect().topRight()), ui->teText, flags);
}

void TemplateWidget::onDefault()
{
    ui->teText->setPlainText(m_defaultText);
}

void TemplateWidget::onSave()
{
    DlgHistoryList dialog(m_model.names(), this);
    if (dialog.exec() != QDialog::Accepted || dialog.name().isEmpty())
        return;
    // An existing name keeps its row and gets the new text. A new name goes to row 0.
    int row = m_model.names().indexOf(dialog.name());
    if (row < 0) {
        row = 0;
        m_model.insertRow(row);
        m_model.setData(m_model.index(row), dialog.name());
    }
    m_model.setData(m_model.index(row), text(), Qt::UserRole);
    m_model.save();
    showPreset(row);
}

void TemplateWidget::onDel()
{
    // Once the row is gone, m_preset is invalid and onRowsChanged() shows no preset. The text
    // stays.
    m_model.removeRow(m_preset.row());
}

void TemplateWidget::onPreset(int row)
{
    if (!m_isFollowingBox)
        return;
    if (row >= 0) {
        // Otherwise onTextChanged() would take the loading for an edit and drop the preset.
        const QSignalBlocker isNoEdit(ui->teText);
        ui->teText->setPlainText(m_model.index(row).data(Qt::UserRole).toString());
    }
    showPreset(row);
}

void TemplateWidget::onTextChanged()
{
    showPreset(-1);
}

void TemplateWidget::onRowsAboutToChange()
{
    m_isFollowingBox = false;
}

void TemplateWidget::onRowsChanged()
{
    // The persistent index has moved with its row: after an insertion at 0, preset 2 is at 3. If
    // its own row was removed, this is -1.
    showPreset(m_preset.row());
}

void TemplateWidget::showPreset(int row)
{
    m_preset = m_model.index(row);
    // setCurrentIndex() calls onPreset() through its signal, which would load the preset over the
    // user's text.
    m_isFollowingBox = false;
    ui->cbPreset->setCurrentIndex(row);
    // Also ends the pause that onRowsAboutToChange() began.
    m_isFollowingBox = true;
    ui->tbPresetDel->setEnabled(row >= 0);
}
