/*
 * Decides what a simulated user does next in the window, as a Step: a list of words that begins
 * with the kind of action. next() asks choose(), which looks at the top window and the focus and
 * then takes a step from the current plan, gives an answer that suits the dialog, or draws an
 * action by weight. Between calls it keeps the rest of the plan, the kind of the last step, the
 * number of steps in dialogs and how often each widget was chosen. Chance enters through below()
 * and what is built on it.
 */
#include "fuzz/window/chooser.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QColorDialog>
#include <QDirIterator>
#include <QFileDialog>
#include <QMenu>
#include <QMessageBox>
#include <QTabBar>

#include "app/main/window/convertdialog.h"
#include "fuzz/window/fields.h"
#include "fuzz/window/habits.h"

namespace {

// An entry that stands twice is drawn twice as often, here Tab and Space.
const char* const keys[] = {"Tab",    "Tab",   "Shift+Tab", "Space",  "Space",     "Return", "Esc",
                            "Up",     "Down",  "Left",      "Right",  "Home",      "End",    "PgUp",
                            "PgDown", "Del",   "Backspace", "*",      "+",         "-",      "F2",
                            "F4",     "F10",   "Ctrl+A",    "Ctrl+C", "Ctrl+X",    "Ctrl+V", "Ctrl+Z",
                            "Alt+A",  "Alt+C", "Alt+Down",  "Menu",   "Shift+End", "5",      "0"};

const char* const keysOfLists[] = {"Up", "Down", "Shift+End", "Ctrl+A", "Space", "Return",
                                   "F2", "Del",  "*",         "+",      "-",     "Menu"};

// Paths are relative to the current folder, and folders are among them. "./sub/a.png" loses its
// first two characters. Sorting makes a drawn index independent of the order in which the file
// system lists the entries.
QStringList files()
{
    QStringList found;
    QDirIterator file(".", QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (file.hasNext() && found.size() < 200)
        found += file.next().mid(2);
    found.sort();
    return found;
}

bool isAny(const QWidget*)
{
    return true;
}

// Climbs from the widget through its parents until one has the name. An empty place allows every
// widget, whether or not the climb ends at one without a name.
bool isIn(const QString& place, const QWidget* widget)
{
    while (widget && widget->objectName() != place)
        widget = widget->parentWidget();
    return widget || place.isEmpty();
}

// Has the signature that widget() expects of a filter. A null widget gives false, which choose()
// relies on when nothing has the focus.
template <class Type>
bool isA(const QWidget* widget)
{
    return qobject_cast<const Type*>(widget);
}

}  // namespace

// Of several, the one that was used least: the window always shows its tabs and buttons, and most others
// rarely.
NamedWidget Chooser::widget(bool (*isWanted)(const QWidget*))
{
    QList<NamedWidget> widgets = namedWidgets(topWindow());
    widgets.erase(std::remove_if(widgets.begin(), widgets.end(),
                                 [&](const NamedWidget& one) {
                                     return !isWanted(one.widget) || !isIn(m_place, one.widget);
                                 }),
                  widgets.end());
    if (widgets.isEmpty())
        return {};
    NamedWidget chosen = widgets[below(widgets.size())];
    // Up to four more draws compete with the first, and only a smaller count wins, so a tie keeps
    // the earlier one. With counts of 9, 3, 3, 5 and 4 the first widget with 3 is taken. Chance
    // stays in it, as the least used of all need not be drawn.
    for (int i = 0; i < 4; ++i) {
        const NamedWidget& other = widgets[below(widgets.size())];
        if (m_uses[other.name] < m_uses[chosen.name])
            chosen = other;
    }
    // Counted by name, so the count outlives the widget when a dialog is closed and opened again.
    ++m_uses[chosen.name];
    return chosen;
}

// One number means an item, two mean a point. A widget with 8 items mostly gives "0" to "7", and
// one time in ten something like "30 85", as a widget without items always does.
QString Chooser::place(const QWidget* widget)
{
    const int items = widget ? itemCount(widget) : 0;
    return items > 0 && below(10) > 0 ? QString::number(below(items))
                                      : QString("%1 %2").arg(below(100)).arg(below(100));
}

QString Chooser::file()
{
    const QStringList all = files();
    // An empty folder has nothing to draw from, so a fixed name stands in.
    return all.isEmpty() ? "none" : oneOf(all);
}

Step Chooser::click(const NamedWidget& widget)
{
    return {"click", widget.name, place(widget.widget)};
}

Step Chooser::answerFileDialog()
{
    const char* const newNames[] = {"new.png", "new", "sub/new.zip", "preset.xbs", "."};
    // One time in six the dialog is left. Otherwise a third of the answers are the fixed names,
    // and the rest are files that exist.
    return below(6) == 0 ? Step{"key", "Esc"} : Step{"choose", below(3) == 0 ? oneOf(newNames) : file()};
}

Step Chooser::changeFile()
{
    const char* const ways[] = {"delete", "cut", "swap", "copy", "copy"};
    const QString way = oneOf(ways);
    // Only 20 names are possible for copies, so they cannot fill the folder however long the run
    // is.
    return {"file", file(), way, way == "copy" ? QString("copy%1.png").arg(below(20)) : file()};
}

Step Chooser::dropFiles()
{
    Step step = {"drop"};
    // Counts down to 0 inclusively, which gives one to five files. The same file may come more
    // than once.
    for (int i = below(5); i >= 0; --i)
        step += file();
    return step;
}

// Of a habit. "?" stands for what can only be chosen when its turn comes: "set ? ?" changes any field, "set
// ?NAME ?" one that lies in NAME, and "set NAME ?" that one. "entry" takes any entry of the menu, "drop"
// and "copy" some files.
Step Chooser::filledIn(Step step)
{
    const Chance chance = [this](int count) { return below(count); };
    // If the top window is no menu, the step stays a bare "entry".
    if (step.first() == "entry")
        return Step{"entry"} + (qobject_cast<QMenu*>(topWindow())
                                    ? anyEntry(static_cast<QMenu*>(topWindow()), chance)
                                    : QStringList());
    // Only the bare words are filled in; a step that already names its files is kept. mid(1)
    // removes the word "drop" from the drawn step.
    if (step == Step{"drop"} || step == Step{"copy"})
        return step + dropFiles().mid(1);
    if (step.first() != "set")
        return step;
    if (step[1].startsWith('?')) {
        // widget() reads m_place, so it is set just for this one choice. If it were not cleared,
        // all later choices would be confined to that part of the window.
        m_place = step[1].mid(1);
        step[1] = widget(isField).name;
        m_place.clear();
    }
    // Comes after the name is settled, because the value has to suit the field.
    if (step[2] == "?")
        for (const NamedWidget& field : namedWidgets(topWindow()))
            if (field.name == step[1])
                step[2] = anyValue(field.widget, chance);
    return step;
}

Step Chooser::next()
{
    // choose() still needs the kind of the step before, so m_last is replaced only afterwards.
    const Step step = m_last.isEmpty() ? Step{"drop", "."} : choose();  // most of the window needs pictures
    m_last = step.first();
    return step;
}

Step Chooser::choose()
{
    QWidget* const window = topWindow();
    if (!window)
        return {"wait", "50"};  // between two starts
    const bool isMain = qobject_cast<ConvertDialog*>(window);
    // A habit starts only in the main window, and only when the one before is used up.
    if (m_plan.isEmpty() && isMain && below(4) == 0)
        m_plan = habit([this](int count) { return below(count); });
    // Questions come first.
    if (!m_plan.isEmpty() && qobject_cast<QMessageBox*>(window))
        return click(widget(isA<QAbstractButton>));
    if (!m_plan.isEmpty())
        return filledIn(m_plan.takeFirst());
    // Planned steps return above and are not counted. Any other step in the main window starts the
    // count again.
    m_stepsInDialog = isMain ? 0 : m_stepsInDialog + 1;
    if (qobject_cast<QFileDialog*>(window))
        return answerFileDialog();
    // The other fifth falls through to the general actions below, so that a menu also meets keys
    // and drops.
    if (qobject_cast<QMenu*>(window) && below(5))
        return click(namedWidgets(window).value(0));
    // A user comes to an end with a dialog, and does not play with those of the toolkit.
    if (m_stepsInDialog > 25 || (qobject_cast<QColorDialog*>(window) && below(3) == 0))
        return below(2) ? Step{"key", "Esc"} : Step{"close"};

    // Fields are typed in, and then something is done with it. Lists know more keys than others.
    if (m_last == "text" && below(3) == 0)
        return click(widget(isA<QAbstractButton>));
    // The attribute marks widgets that take typed text.
    const QWidget* const focus = QApplication::focusWidget();
    if (focus && focus->testAttribute(Qt::WA_InputMethodEnabled) && below(4) == 0)
        return {"text", anyText([this](int count) { return below(count); })};
    if (isA<QAbstractItemView>(focus) && below(4) == 0)
        return {"key", oneOf(keysOfLists)};

    // Without a tab bar in the window, this goes on to the choices below.
    if (below(15) == 0)
        if (const NamedWidget tabs = widget(isA<QTabBar>); tabs.widget)
            return click(tabs);
    // Most of the fields are in the panels that this button on the second page adds.
    if (isMain && below(7) == 0)
        return window->findChild<QWidget*>("tbAdd")->isVisible() ? Step{"click", "tbAdd", "50 50"}
                                                                 : Step{"page", "1"};
    // Each limit less the one before is the share in a hundred: 55 clicks, 10 special clicks, 12
    // keys, 5 drags, and so on.
    const int kind = below(100);
    // Drawn before the kind is looked at, so its use is counted even when the step turns out to be
    // a key or a wait.
    const NamedWidget one = widget(below(10) ? isWorkedWith : isAny);
    if (kind < 55)
        return click(one);
    if (kind < 65) {
        const char* const ways[] = {"right", "right", "middle", "shift", "control", "double", "double"};
        return click(one) << oneOf(ways);
    }
    if (kind < 77)
        return {"key", oneOf(keys)};
    if (kind < 82) {
        const NamedWidget other = widget(isWorkedWith);
        // mid(1) drops the word "click" from both, which leaves "drag", name and place of the
        // start, then name and place of the end.
        return Step{"drag"} << click(one).mid(1) << click(other).mid(1);
    }
    if (kind < 84)
        return {"wheel", one.name, below(2) ? "120" : "-240"};
    // Powers of two from 1 to 128, so short waits are as likely as long ones.
    if (kind < 89)
        return {"wait", QString::number(1 << below(8))};
    if (kind < 93)
        return changeFile();
    // In a dialog all the remaining 7 in a hundred are drops. Only the main window goes on to be
    // resized or, one time in three, closed.
    if (kind < 96 || !isMain)
        return dropFiles();
    if (below(3))
        return {"size", QString::number(200 + below(1500)), QString::number(100 + below(900))};
    return {"close"};
}
