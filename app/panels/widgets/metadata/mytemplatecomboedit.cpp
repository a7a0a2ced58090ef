/*
 * Keeps the templates in an editable combo box whose rows are the history. Typing or choosing
 * changes the box's text, which is passed on as templateChanged, while setTemplate() moves its
 * text to the top and sends the signal itself.
 */
#include "app/panels/widgets/metadata/mytemplatecomboedit.h"

#include <QComboBox>
#include <QLineEdit>
#include <QSignalBlocker>
#include <QToolButton>

#include "app/panels/widgets/comborow.h"

namespace {

const Qt::MatchFlags exactly = Qt::MatchFixedString | Qt::MatchCaseSensitive;

}  // namespace

MyTemplateComboEdit::MyTemplateComboEdit(QWidget* parent)
    : QWidget(parent), m_combo(new QComboBox), m_button(new QToolButton)
{
    layOutComboRow(this, m_combo, m_button, tr("Insert"));
    connect(m_combo, &QComboBox::editTextChanged, this, &MyTemplateComboEdit::templateChanged);

    m_button->setIcon(QIcon(":/pexolt/Resources/a_right.svg"));
    connect(m_button, &QToolButton::clicked, this, &MyTemplateComboEdit::onButton);
}

QString MyTemplateComboEdit::currentTemplate() const
{
    return m_combo->currentText();
}

QStringList MyTemplateComboEdit::history(int count) const
{
    QStringList templates;
    // The limit applies to the rows, before the current text is put first: rows A, B, C with the
    // typed text X and a count of 2 give X, A, B. A current text among those rows is moved, not
    // repeated.
    const int entries = count < 0 ? m_combo->count() : qMin(count, m_combo->count());
    for (int i = 0; i < entries; ++i)
        templates.append(m_combo->itemText(i));
    const QString current = currentTemplate();
    if (!current.isEmpty()) {
        templates.removeOne(current);
        templates.prepend(current);
    }
    return templates;
}

void MyTemplateComboEdit::setHistory(const QStringList& templates)
{
    m_combo->addItems(templates);
}

void MyTemplateComboEdit::setTemplate(const QString& text)
{
    if (text == currentTemplate())
        return;
    {
        // Without the blocker, removing and inserting rows would report texts that are current
        // only in between.
        const QSignalBlocker blocker(m_combo);
        const int old = m_combo->findText(text, exactly);
        if (old >= 0)
            m_combo->removeItem(old);
        if (!text.isEmpty()) {
            m_combo->insertItem(0, text);
            m_combo->setCurrentIndex(0);
        }
        // An empty text gets no row, so this is what clears the line.
        m_combo->setEditText(text);
    }
    emit templateChanged(text);
}

void MyTemplateComboEdit::onButton()
{
    TemplateMenu(m_button->mapToGlobal(m_button->rect().topRight()), m_combo->lineEdit(), menuFlags);
}
