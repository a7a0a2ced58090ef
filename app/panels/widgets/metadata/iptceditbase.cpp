/*
 * Supplies what the editors of single IPTC fields share: a label, a menu button, an optional line
 * with a drop-down list, and a history of earlier values in the settings. createLine, if used, has
 * to come before layOut and init, which both depend on m_line. init ties the editor to a dataset,
 * from which the field's name, the history and the menu follow. The menu either emits
 * iptcCopyFrom, copies to neighbouring editors, or changes the history.
 */
#include "app/panels/widgets/metadata/iptceditbase.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QGridLayout>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <algorithm>

#include "app/core/settings/settingshelper.h"
#include "app/meta/iptc/iptcfields.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/template/templatetokens.h"
#include "app/panels/widgets/mytoolbuttonmenu.h"

namespace {

const char historyGroup[] = "IPTC";
const int longestHistory = 30;
const QChar shownLineBreak(0x21B5);  // represents a line break in a single-line display

// Dataset 120 has the key "history_120", so all editors of a dataset share one history.
QByteArray historyKey(int dataset)
{
    return "history_" + QByteArray::number(dataset);
}

// Empty if the dataset is unknown or has no label.
QString labelOf(int dataset)
{
    const IptcField* const field = iptcField(dataset);
    return field && field->label ? QCoreApplication::translate("InfoIptc", field->label) : QString();
}

QString tokenText(int id)
{
    for (const TemplateToken& token : templateTokens())
        if (token.id == id)
            return QCoreApplication::translate("Info", token.menuText);
    return {};
}

}  // namespace

IptcEditBase::IptcEditBase(QWidget* parent)
    : QWidget(parent), m_label(new QLabel(this)), m_button(new MyToolButtonMenu(this))
{
    alignLabel(m_label);
    m_button->setIcon(QIcon(":/pexolt/Resources/a_right.svg"));
    m_button->setToolTip(tr("Insert"));
    m_button->setAccessibleName(m_button->toolTip());
    m_button->setPopupMode(QToolButton::InstantPopup);
    m_button->setMenu(new QMenu(m_button));
    // Filled at each opening, so that the entries reflect the current history.
    connect(m_button->menu(), &QMenu::aboutToShow, this, &IptcEditBase::fillMenu);
}

void IptcEditBase::alignLabel(QLabel* label)
{
    const int characters = 19;
    label->setWordWrap(true);
    // The same width for each label puts the editors in line below one another; longer names wrap.
    label->setFixedWidth(characters * label->fontMetrics().averageCharWidth());
}

QGridLayout* IptcEditBase::layOut(QWidget* editor)
{
    auto* const grid = new QGridLayout(this);
    grid->setContentsMargins({});
    // Beside a taller editor, label and button stay at its top.
    grid->addWidget(m_label, 0, 0, editor == m_line ? Qt::Alignment() : Qt::AlignTop);
    grid->addWidget(editor, 0, 1);
    grid->addWidget(m_button, 0, 2, editor == m_line ? Qt::Alignment() : Qt::AlignTop);
    grid->setColumnStretch(1, 1);
    m_label->setBuddy(editor);
    setFocusProxy(editor);
    setTabOrder(editor, m_button);
    return grid;
}

QComboBox* IptcEditBase::createLine()
{
    m_line = new QComboBox(this);
    m_line->setEditable(true);
    // Otherwise the Enter key would add entries to the list, which is to show the stored history.
    m_line->setInsertPolicy(QComboBox::NoInsert);
    m_line->setCompleter(nullptr);  // do not auto-complete the typed text
    m_line->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_line->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return m_line;
}

void IptcEditBase::init(const IPTC_DATA* record, int dataset)
{
    m_dataset = dataset;
    m_label->setText('&' + fieldName());
    // The width is fixed, so the height that the wrapped name needs can be computed now.
    m_label->setMinimumHeight(m_label->heightForWidth(m_label->minimumWidth()));
    for (QWidget* const part : findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly))
        if (part != m_label && part->accessibleName().isEmpty() && part != m_line)
            part->setAccessibleName(fieldName());
    showHistory();
    m_original = record ? IptcHelper::getValues(*record, dataset) : QStringList();
    // Several values are shown as one text: "red" and "blue" become "red;blue". Without a record
    // the text is empty.
    setValue(m_original.join(';'));
}

void IptcEditBase::hideMenu(bool isHidden)
{
    QSizePolicy policy = m_button->sizePolicy();
    policy.setRetainSizeWhenHidden(true);  // keeps the editors' right edges aligned
    m_button->setSizePolicy(policy);
    m_button->setHidden(isHidden);
}

QString IptcEditBase::fieldName() const
{
    return labelOf(m_dataset);
}

void IptcEditBase::setBold(QWidget* widget, bool isBold)
{
    QFont font = widget->font();
    if (font.bold() == isBold)
        return;
    font.setBold(isBold);
    widget->setFont(font);
}

// ---- Earlier values ----

QStringList IptcEditBase::history() const
{
    return SettingsHelper(historyGroup).value(historyKey(m_dataset)).toStringList();
}

void IptcEditBase::setHistory(const QStringList& values)
{
    SettingsHelper(historyGroup).setValue(historyKey(m_dataset), values);
    showHistory();
}

// Refills the drop-down list, keeping the text and the cursor position.
void IptcEditBase::showHistory()
{
    if (!m_line)
        return;
    const QString text = m_line->currentText();
    const int cursor = m_line->lineEdit()->cursorPosition();
    // Clearing the list also clears the text. With signals blocked, listeners do not take the
    // refill for an edit.
    const QSignalBlocker blocker(m_line);
    m_line->clear();
    m_line->addItems(history());
    m_line->setCurrentIndex(-1);
    m_line->setEditText(text);
    m_line->lineEdit()->setCursorPosition(cursor);
}

void IptcEditBase::remember(const QString& text)
{
    const QStringList values = history();
    // A known text keeps its place. With 30 values, 29 stay behind the new one. A list that was
    // edited to 45 keeps 44, so it does not grow further, but is not cut to 30 either.
    if (!text.trimmed().isEmpty() && !values.contains(text))
        setHistory(QStringList(text) + values.mid(0, std::max(longestHistory, values.size()) - 1));
}

void IptcEditBase::editHistory()
{
    bool isAccepted = false;
    // A value may contain line breaks, which are shown as a sign here and turned back afterwards,
    // so that each value takes one line. Emptied lines are dropped.
    const QString text = QInputDialog::getMultiLineText(
        this, fieldName(), tr("Earlier values, one in each line:"),
        history().replaceInStrings("\n", shownLineBreak).join('\n'), &isAccepted);
    if (isAccepted)
        setHistory(text.split('\n', Qt::SkipEmptyParts).replaceInStrings(shownLineBreak, "\n"));
}

// ---- Menu ----

void IptcEditBase::fillMenu()
{
    static const std::vector<int> fileFacts = {2, 3, 4, 5, 6, 7, 8, 9, 12, 10, 11, 13},
                                  nameAndAnnotation = {3, 13};
    QMenu* const menu = m_button->menu();
    // clear() removes the actions but not the submenus, which would pile up with each opening.
    qDeleteAll(menu->findChildren<QMenu*>(QString(), Qt::FindDirectChildrenOnly));
    menu->clear();
    if (m_menuFlags & (InsertFileFacts | InsertNameOrAnnotation)) {
        QMenu* const tokens = menu->addMenu(tr("Insert"));
        // The sign tells the receiver the kind of source: token 3 is sent as -3, while "Insert
        // from" sends a dataset as it is.
        for (const int id : m_menuFlags& InsertFileFacts ? fileFacts : nameAndAnnotation)
            tokens->addAction(tokenText(id), this, [=] { emit iptcCopyFrom(m_dataset, -id); });
    }
    if (m_menuFlags & InsertFrom)
        addFields(menu->addMenu(tr("Insert from")),
                  [=](int dataset) { emit iptcCopyFrom(m_dataset, dataset); });
    if (m_menuFlags & CopyInto)
        addFields(menu->addMenu(tr("Copy into")), [=](int dataset) {
            // Only editors with the same parent are changed, so the same field elsewhere in the
            // window keeps its value.
            for (IptcEditBase* const editor : window()->findChildren<IptcEditBase*>())
                if (editor->m_dataset == dataset && editor->parent() == parent())
                    editor->setValue(value());
        });
    if (m_menuFlags & History)
        addHistory(menu);
}

void IptcEditBase::addFields(QMenu* menu, const std::function<void(int)>& onChoice)
{
    const int priority = 10, objectCycle = 75;  // not text fields
    // Only the first iptcEditedFields entries of the table are offered, so its order matters.
    for (int i = 0; i < iptcEditedFields; ++i) {
        const int dataset = iptcFields()[size_t(i)].dataset;
        // The action keeps its own copy of onChoice, because it is triggered long after this
        // function has returned.
        if (dataset != m_dataset && dataset != priority && dataset != objectCycle)
            menu->addAction(labelOf(dataset), this, [=] { onChoice(dataset); });
    }
}

void IptcEditBase::addHistory(QMenu* menu)
{
    const int widestEntry = 50 * fontMetrics().averageCharWidth();
    menu->addSeparator();
    // With a line, the drop-down list already offers these values. The entries are shortened to
    // one line and "&" is doubled to be shown as such, but setValue gets the whole text.
    for (const QString& text : m_line ? QStringList() : history())
        menu->addAction(
            fontMetrics().elidedText(text.simplified(), Qt::ElideRight, widestEntry).replace('&', "&&"), this,
            [=] { setValue(text); });
    menu->addSeparator();
    menu->addAction(tr("Edit history..."), this, &IptcEditBase::editHistory);
    menu->addAction(tr("Sort alphabetically"), this, [=] {
        QStringList values = history();
        // Upper and lower case are treated alike. The sorted order is stored, and later values are
        // again put in front.
        std::sort(values.begin(), values.end(), [](const QString& a, const QString& b) {
            return a.toLower().localeAwareCompare(b.toLower()) < 0;
        });
        setHistory(values);
    });
}
