/*
 * Each of the three editors turns its widget's content into one string and back, while the base
 * class adds the label, the menu and the history. Every change of a widget's text updates its bold
 * state where that applies and is passed on as valueChanged. Text the user has edited goes to
 * remember() when the line or the box is left, and in the list when an entry is added. The list
 * uses ";" as its separator, so no entry can contain one.
 */
#include "app/panels/widgets/metadata/iptceditors.h"

#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QToolButton>

namespace {

void setHeightInLines(QFrame* box, int lines, int lineHeight, int margin)
{
    // The frame and the margin count twice, for top and bottom: 3 lines of 16 pixels with a frame
    // of 1 and a margin of 5 give 48 + 12 = 60.
    box->setFixedHeight(lines * lineHeight + 2 * (box->frameWidth() + margin));
    box->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
}

// Trims the parts and drops empty ones, but keeps duplicates and the order: "a; b;;a" gives "a",
// "b", "a".
QStringList partsOf(const QString& text)
{
    QStringList parts;
    for (const QString& part : text.split(';'))
        if (!part.trimmed().isEmpty())
            parts += part.trimmed();
    return parts;
}

}  // namespace

// ---- One line ----

IptcComboBox::IptcComboBox(QWidget* parent) : IptcEditBase(parent)
{
    QComboBox* const line = createLine();
    m_edit = line->lineEdit();
    layOut(line);
    // Connected before valueChanged, so the font is already right when listeners hear of the
    // change.
    connect(m_edit, &QLineEdit::textChanged, this,
            [=](const QString& text) { setBold(m_edit, !isOriginal(text)); });
    connect(m_edit, &QLineEdit::textChanged, this, &IptcEditBase::valueChanged);
    // setText() clears the modified flag, so a value that was merely loaded does not enter the
    // history.
    connect(m_edit, &QLineEdit::editingFinished, this, [=] {
        if (m_edit->isModified())
            remember(value());
    });
}

QString IptcComboBox::value() const
{
    return m_edit->text();
}

void IptcComboBox::setValue(const QString& text)
{
    m_edit->setText(text);
}

void IptcComboBox::appendValue(const QString& text)
{
    // Replaces selected text. Since the inserted text is then selected, a second call right after
    // the first replaces it.
    m_edit->insert(text);
    // The cursor stands behind the insertion: at 7 after 3 characters, the selection starts at 4.
    // The lower bound of 0 matters if the line took less than the whole text.
    m_edit->setSelection(std::max(m_edit->cursorPosition() - text.size(), 0), text.size());
}

// ---- Several lines ----

IptcMultiEditBox::IptcMultiEditBox(QWidget* parent) : IptcEditBase(parent), m_edit(new QPlainTextEdit(this))
{
    m_edit->setTabChangesFocus(true);
    setHeightInLines(m_edit, 3, fontMetrics().lineSpacing(), int(m_edit->document()->documentMargin()) + 1);
    layOut(m_edit);
    // A QPlainTextEdit has no editingFinished signal, so the filter watches for the loss of focus
    // instead.
    m_edit->installEventFilter(this);
    connect(m_edit, &QPlainTextEdit::textChanged, this, [=] { setBold(m_edit, !isOriginal(value())); });
    connect(m_edit, &QPlainTextEdit::textChanged, this, &IptcEditBase::valueChanged);
}

QString IptcMultiEditBox::value() const
{
    return m_edit->toPlainText();
}

void IptcMultiEditBox::setValue(const QString& text)
{
    m_edit->setPlainText(text);
}

void IptcMultiEditBox::appendValue(const QString& text)
{
    m_edit->insertPlainText(text);
}

bool IptcMultiEditBox::eventFilter(QObject*, QEvent* event)
{
    // A popup, such as the context menu, takes the focus only for a while, so editing is not over
    // yet. Loading a value with setPlainText() clears the modified flag, as in the single line.
    if (event->type() == QEvent::FocusOut && m_edit->document()->isModified() &&
        static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason)
        remember(value());
    return false;
}

// ---- List ----

IptcListBox::IptcListBox(QWidget* parent)
    : IptcEditBase(parent), m_new(createLine()), m_list(new QListWidget(this))
{
    m_new->lineEdit()->setPlaceholderText(IptcEditBase::tr("Add with Enter"));
    // The filter sits on the combo box because that is the focus proxy of its line edit and gets
    // the keys first.
    m_new->installEventFilter(this);
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVisibleRows(3);

    auto* const remove = new QToolButton(this);
    remove->setIcon(QIcon(":/pexolt/Resources/cmd_delete.svg"));
    remove->setToolTip(IptcEditBase::tr("Remove"));
    remove->setAccessibleName(remove->toolTip());
    remove->setEnabled(false);

    // layOut() fills the first row. The list and its button go below the line and the menu button.
    QGridLayout* const grid = layOut(m_new);
    grid->addWidget(m_list, 1, 1);
    grid->addWidget(remove, 1, 2, Qt::AlignTop);
    connect(m_new, QOverload<int>::of(&QComboBox::activated), this, &IptcListBox::addTyped);
    connect(m_list, &QListWidget::itemSelectionChanged, remove,
            [=] { remove->setEnabled(!m_list->selectedItems().isEmpty()); });
    // Deleting an item also takes it out of the list, so rowsRemoved reports the change.
    connect(remove, &QToolButton::clicked, m_list, [=] { qDeleteAll(m_list->selectedItems()); });
    connect(m_new, &QComboBox::editTextChanged, this, &IptcEditBase::valueChanged);
    connect(m_list->model(), &QAbstractItemModel::rowsInserted, this, &IptcEditBase::valueChanged);
    connect(m_list->model(), &QAbstractItemModel::rowsRemoved, this, &IptcEditBase::valueChanged);
}

void IptcListBox::setVisibleRows(int rows)
{
    setHeightInLines(m_list, rows, fontMetrics().height() + 2, 0);
}

QStringList IptcListBox::entries() const
{
    QStringList texts;
    for (int row = 0; row < m_list->count(); ++row)
        texts += m_list->item(row)->text();
    return texts;
}

QString IptcListBox::value() const
{
    // Entries come first and the first of equal texts stays: the entry "sea" and the typed "sun;
    // sea" give "sea;sun".
    QStringList texts = entries() + partsOf(m_new->currentText());
    texts.removeDuplicates();
    return texts.join(';');
}

void IptcListBox::setValue(const QString& text)
{
    for (const QString& part : partsOf(text)) {
        // Asks the list anew for each part, so a text that repeats a part adds it once. Case
        // counts.
        if (entries().contains(part))
            continue;
        auto* const item = new QListWidgetItem(part, m_list);
        QFont font = m_list->font();
        font.setBold(!isOriginal(part));
        item->setFont(font);
    }
}

void IptcListBox::addTyped()
{
    const QString text = m_new->currentText();
    setValue(text);
    m_list->scrollToBottom();
    m_new->setCurrentIndex(-1);
    m_new->clearEditText();
    // Parts are remembered one by one, so "sun; sea" gives two values for the history.
    for (const QString& part : partsOf(text))
        remember(part);
}

// Enter adds the entry. It must not reach the window, where it would start the conversion.
bool IptcListBox::eventFilter(QObject*, QEvent* event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key != Qt::Key_Return && key != Qt::Key_Enter)
        return false;
    // An empty line adds nothing, but the key is still consumed.
    addTyped();
    return true;
}
