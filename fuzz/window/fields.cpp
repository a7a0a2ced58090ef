/*
 * Draws random values for fields and menu entries, and puts given ones into the real widgets.
 * Texts travel percent-encoded, so what anyValue, anyEntry and anyText hand out can be noted as
 * words of a step and later go to setField, chooseEntry and enterText. The drawing half only reads
 * the widgets and takes all its chance from the function passed in, so the same numbers and
 * widgets give the same answer. The other half sends events, which may run the program's own
 * handlers before it returns.
 */
#include "fuzz/window/fields.h"

#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QGroupBox>
#include <QInputMethodEvent>
#include <QLineEdit>
#include <QMenu>
#include <QScrollBar>
#include <QTest>
#include <QUrl>

namespace {

// Texts with characters that patterns, paths, markup or wildcards treat specially. They stand here
// raw, as anyText encodes them.
const char* const texts[] = {"1",       "99999", "-3.5",       "a",  "{Filename}", "{", "##", "/",   "..",
                             "Grüße 😀", "<b>",   "line\vline", "%1", "a;b;c",      "&", "\"", "*.p", " "};

// A checkable group box is no button for Qt, so both kinds are asked.
bool isSwitch(const QWidget* widget)
{
    const auto* const button = qobject_cast<const QAbstractButton*>(widget);
    const auto* const group = qobject_cast<const QGroupBox*>(widget);
    return (button && button->isCheckable()) || (group && group->isCheckable());
}

// The ends of a range are where faults are.
int anyNumber(int least, int most, const Chance& below)
{
    // Counted in 64 bits, as the whole range of int has 2^32 numbers. `least` may not exceed
    // `most`, or `below` would get 0.
    const qint64 count = qint64(most) - least + 1;
    switch (below(6)) {
        case 0:
            return least;
        case 1:
            return most;
        // Near the lower end: 0 to 100 gives 0 to 9 here, 1 to 3 gives 1 to 3.
        case 2:
            return least + below(int(qMin<qint64>(count, 10)));
    }
    return least + below(int(qMin<qint64>(count, INT_MAX)));
}

// Lists the path to each entry that can be chosen: a menu "Image" with "Crop" and "Scale" gives
// {Image, Crop} and {Image, Scale}. An entry whose own menu offers nothing counts as a path of
// one.
QList<QStringList> entriesOf(const QMenu* menu)
{
    QList<QStringList> entries;
    for (const QAction* const action : menu->actions()) {
        if (action->isSeparator() || !action->isEnabled() || !action->isVisible() || action->text().isEmpty())
            continue;
        const QList<QStringList> further = action->menu() ? entriesOf(action->menu()) : QList<QStringList>();
        for (const QStringList& entry : further)
            entries += QStringList(encodedText(action->text())) + entry;
        if (further.isEmpty())
            entries += QStringList(encodedText(action->text()));
    }
    return entries;
}

}  // namespace

QString encodedText(const QString& text)
{
    // Tabs and line ends are encoded, as they separate words and steps. So is "%", which makes
    // "50%" into "50%25", and "?", so that no text looks like the "?" of a value left open.
    return QUrl::toPercentEncoding(text, " ()+,/:;*&=");
}

bool isField(const QWidget* widget)
{
    // Scroll bars are sliders too, and the line edit in a spin box would be a second field for the
    // same value.
    if (qobject_cast<const QScrollBar*>(widget) ||
        qobject_cast<const QAbstractSpinBox*>(widget->parentWidget()))
        return false;
    if (const auto* const box = qobject_cast<const QComboBox*>(widget))
        return box->count() > 0 || box->isEditable();
    return isSwitch(widget) || qobject_cast<const QAbstractSlider*>(widget) ||
           (widget->testAttribute(Qt::WA_InputMethodEnabled) &&
            !qobject_cast<const QAbstractItemView*>(widget));
}

QString anyValue(const QWidget* field, const Chance& below)
{
    // An empty editable box still asks `below` for one of 1, and itemText(0) is then an empty
    // text.
    if (const auto* const box = qobject_cast<const QComboBox*>(field))
        return box->isEditable() && below(2) ? anyText(below)
                                             : encodedText(box->itemText(below(qMax(1, box->count()))));
    if (const auto* const box = qobject_cast<const QSpinBox*>(field))
        return QString::number(anyNumber(box->minimum(), box->maximum(), below));
    // Cut to a billion either way, so that the ends fit into an int. Only whole numbers are drawn.
    if (const auto* const box = qobject_cast<const QDoubleSpinBox*>(field))
        return box->textFromValue(
            anyNumber(int(qMax(-1e9, box->minimum())), int(qMin(1e9, box->maximum())), below));
    if (const auto* const slider = qobject_cast<const QAbstractSlider*>(field))
        return QString::number(anyNumber(slider->minimum(), slider->maximum(), below));
    if (isSwitch(field))
        return below(3) ? "on" : "off";
    return anyText(below);
}

void setField(QWidget* field, const QString& value)
{
    const QString text = QUrl::fromPercentEncoding(value.toUtf8());
    if (auto* const box = qobject_cast<QComboBox*>(field)) {
        const int entry = box->findText(text, Qt::MatchFixedString | Qt::MatchCaseSensitive);
        // A text that is no item is typed into an editable box; any other box stays as it is.
        if (entry < 0)
            return box->lineEdit() ? setField(box->lineEdit(), value) : void();
        // Return in the popup counts as the user's choice, so the box also emits activated(),
        // which setting its index would not.
        box->showPopup();
        box->view()->setCurrentIndex(box->model()->index(entry, box->modelColumn(), box->rootModelIndex()));
        QTest::keyClick(box->view(), Qt::Key_Return);
    } else if (auto* const slider = qobject_cast<QAbstractSlider*>(field)) {
        // Moved while held down, the slider emits what a drag does. One without tracking takes its
        // value only when released.
        slider->setSliderDown(true);
        slider->setSliderPosition(text.toInt());
        slider->setSliderDown(false);
    } else if (isSwitch(field)) {
        // Space toggles, so it is sent only if the state differs. A value other than "on" means
        // off.
        if (field->property("checked").toBool() != (text == "on"))
            QTest::keyClick(field, Qt::Key_Space);
    } else {
        // All old text is selected first, so that the new one replaces it.
        field->setFocus();
        QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
        if (qobject_cast<QAbstractSpinBox*>(field))
            QTest::keyClicks(field, text);
        else
            enterText(field, value);
    }
}

QStringList anyEntry(const QMenu* menu, const Chance& below)
{
    const QList<QStringList> entries = entriesOf(menu);
    return entries.isEmpty() ? QStringList() : entries[below(entries.size())];
}

void chooseEntry(QMenu* menu, const QStringList& texts)
{
    for (const QString& text : texts) {
        const QList<QAction*> actions = menu ? menu->actions() : QList<QAction*>();
        const auto action = std::find_if(actions.begin(), actions.end(), [&](const QAction* action) {
            return encodedText(action->text()) == text;
        });
        // In a shortened play the menu may differ from the noted one. A text that isn't found ends
        // the walk, and so does a further text after an entry without a menu, for `menu` is null
        // by then.
        if (action == actions.end())
            return;
        menu->setActiveAction(*action);
        if (!(*action)->menu())
            QTest::keyClick(menu, Qt::Key_Return);
        menu = (*action)->menu();
    }
}

QString anyText(const Chance& below)
{
    return encodedText(texts[below(int(std::size(texts)))]);
}

// As an input method or the clipboard brings it.
void enterText(QWidget* receiver, const QString& text)
{
    QInputMethodEvent event;
    event.setCommitString(QUrl::fromPercentEncoding(text.toUtf8()));
    QApplication::sendEvent(receiver, &event);
}
