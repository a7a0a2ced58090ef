#include "fuzz/window/chooser.h"

#include <QColorDialog>
#include <QDirIterator>
#include <QFileDialog>
#include <QMenu>
#include <QUrl>

#include "app/main/window/convertdialog.h"

namespace {

const char* const keys[] = {"Tab",    "Tab",   "Shift+Tab", "Space",  "Space",     "Return", "Esc",
                            "Up",     "Down",  "Left",      "Right",  "Home",      "End",    "PgUp",
                            "PgDown", "Del",   "Backspace", "*",      "+",         "-",      "F2",
                            "F4",     "F10",   "Ctrl+A",    "Ctrl+C", "Ctrl+X",    "Ctrl+V", "Ctrl+Z",
                            "Alt+A",  "Alt+C", "Alt+Down",  "Menu",   "Shift+End", "5",      "0"};

const char* const texts[] = {"1",       "99999", "-3.5",       "a",  "{Filename}", "{", "##", "/",   "..",
                             "Grüße 😀", "<b>",   "line\vline", "%1", "a;b;c",      "&", "\"", "*.p", " "};

QStringList files()
{
    QStringList found;
    QDirIterator file(".", QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (file.hasNext() && found.size() < 200)
        found += file.next().mid(2);
    found.sort();
    return found;
}

}  // namespace

// Of several, the one that was used least: the window always shows its tabs and buttons, and most others
// rarely.
QString Chooser::widget()
{
    const QStringList names = widgetNames(topWindow(), below(10) == 0);
    if (names.isEmpty())
        return {};
    QString chosen = oneOf(names);
    for (int i = 0; i < 4; ++i) {
        const QString other = oneOf(names);
        if (m_uses[other] < m_uses[chosen])
            chosen = other;
    }
    ++m_uses[chosen];
    return chosen;
}

QString Chooser::place(const QString& widget)
{
    const int items = itemCount(topWindow(), widget);
    return items > 0 && below(10) > 0 ? QString::number(below(items))
                                      : QString("%1 %2").arg(below(100)).arg(below(100));
}

QString Chooser::file()
{
    const QStringList all = files();
    return all.isEmpty() ? "none" : oneOf(all);
}

Step Chooser::answerFileDialog()
{
    const char* const newNames[] = {"new.png", "new", "sub/new.zip", "preset.xbs", "."};
    return below(6) == 0 ? Step{"key", "Esc"} : Step{"choose", below(3) == 0 ? oneOf(newNames) : file()};
}

Step Chooser::changeFile()
{
    const char* const ways[] = {"delete", "cut", "swap", "copy", "copy"};
    const QString way = oneOf(ways);
    return {"file", file(), way, way == "copy" ? QString("copy%1.png").arg(below(20)) : file()};
}

Step Chooser::dropFiles()
{
    Step step = {"drop"};
    for (int i = below(5); i >= 0; --i)
        step += file();
    return step;
}

Step Chooser::next()
{
    QWidget* const window = topWindow();
    if (!window)
        return {"wait", "50"};  // between two starts
    const bool isMain = qobject_cast<ConvertDialog*>(window);
    m_stepsInDialog = isMain ? 0 : m_stepsInDialog + 1;
    if (qobject_cast<QFileDialog*>(window))
        return answerFileDialog();
    if (qobject_cast<QMenu*>(window) && below(5)) {
        const QString menu = widgetNames(window, false).value(0);
        return {"click", menu, place(menu)};
    }
    // A user comes to an end with a dialog, and does not play with those of the toolkit.
    if (m_stepsInDialog > 25 || (qobject_cast<QColorDialog*>(window) && below(3) == 0))
        return below(2) ? Step{"key", "Esc"} : Step{"close"};

    const QStringList tabs = widgetNames(window, false).filter("tabbar");
    if (!tabs.isEmpty() && below(15) == 0) {
        const QString bar = oneOf(tabs);
        return {"click", bar, place(bar)};
    }
    // Most of the fields are in the panels that this button adds.
    if (below(20) == 0 && widgetNames(window, false).contains("tbAdd"))
        return {"click", "tbAdd", "50 50"};
    const int kind = below(100);
    const QString one = widget();
    if (kind < 50)
        return {"click", one, place(one)};
    if (kind < 60) {
        const char* const ways[] = {"right", "right", "middle", "shift", "control", "double", "double"};
        return {"click", one, place(one), oneOf(ways)};
    }
    if (kind < 75)
        return {"key", oneOf(keys)};
    if (kind < 82)
        return {"text", QUrl::toPercentEncoding(oneOf(texts))};
    if (kind < 87) {
        const QString other = widget();
        return {"drag", one, place(one), other, place(other)};
    }
    if (kind < 89)
        return {"wheel", one, below(2) ? "120" : "-240"};
    if (kind < 92)
        return {"wait", QString::number(1 << below(10))};
    if (kind < 95)
        return changeFile();
    if (kind < 98 || !isMain)
        return dropFiles();
    if (below(3))
        return {"size", QString::number(200 + below(1500)), QString::number(100 + below(900))};
    return {"close"};
}
