/*
 * Plays one step of text as Qt events on the window in front. perform() picks a handler by the
 * step's first word, and handlers that need a widget look its name up anew in
 * namedWidgets(topWindow()), so a name holds only for the present state of the windows. Mouse
 * steps turn a place in the widget into window coordinates, which a Mouse then sends. Menus and
 * drags can run event loops of their own inside a press or a move, so what has to end them is
 * queued beforehand.
 */
#include "fuzz/window/steps.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QDialogButtonBox>
#include <QDir>
#include <QDropEvent>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QPointer>
#include <QRadioButton>
#include <QScrollArea>
#include <QTabBar>
#include <QTest>
#include <QTimer>
#include <QUrl>
#include <memory>

#include "app/main/window/convertdialog.h"
#include "app/main/window/dlgconvert.h"
#include "fuzz/window/fields.h"
#include "fuzz/window/witness.h"
#include "tests/app/support/mouse.h"

namespace {

// A view and its viewport share the view's name.
QString ownName(const QWidget* widget)
{
    const bool isViewport = qobject_cast<const QAbstractScrollArea*>(widget->parentWidget()) &&
                            widget->objectName() == "qt_scrollarea_viewport";
    const QWidget* const known = isViewport ? widget->parentWidget() : widget;
    // Tabs separate the arguments of a step, so one inside a name would split it. The class name
    // below is the last resort.
    for (const QString& name : {known->objectName(), known->accessibleName()})
        if (!name.isEmpty())
            return QString(name).replace('\t', ' ');
    return known->metaObject()->className();
}

QWidget* find(const QString& name)
{
    for (const auto& [found, widget] : namedWidgets(topWindow()))
        if (found == name)
            return widget;
    return nullptr;
}

QAbstractItemView* viewOf(const QWidget* viewport)
{
    // Other children of a view, such as headers and scroll bars, fail the comparison with
    // viewport(). Callers can use the model of the result without a test.
    auto* const view = qobject_cast<QAbstractItemView*>(viewport->parentWidget());
    return view && view->viewport() == viewport && view->model() ? view : nullptr;
}

// "3" is the place of the third item, "20 70" one in percent of the widget's size.
QPoint placeIn(QWidget* widget, const QString& place)
{
    // An empty place reads as 0: the first tab or row, or the centre of a plain widget, which
    // ignores the number.
    const int number = place.section(' ', 0, 0).toInt();
    if (place.contains(' ')) {
        // These react only where they are drawn.
        const bool isPartlyEmpty = qobject_cast<QCheckBox*>(widget) || qobject_cast<QRadioButton*>(widget);
        // A check box stretched to 400 pixels with a hint of 100 counts as 100 wide, so "50 50"
        // gives x = 50 and not 200 in the empty part.
        const int width = isPartlyEmpty ? qMin(widget->width(), widget->sizeHint().width()) : widget->width();
        return {width * number / 100, widget->height() * place.section(' ', 1).toInt() / 100};
    }
    if (const auto* const tabs = qobject_cast<QTabBar*>(widget))
        return tabs->tabRect(number).center();
    if (QAbstractItemView* const view = viewOf(widget)) {
        const QModelIndex index = view->model()->index(number, 0, view->rootIndex());
        // visualRect() depends on the scroll position, so the scrolling has to come first.
        view->scrollTo(index);
        return view->visualRect(index).center();
    }
    return widget->rect().center();
}

// In the window, as the mouse meets it. Scrolls there like the user would.
QPoint placeInWindow(QWidget* widget, const QString& place)
{
    const QPoint inside = placeIn(widget, place);
    // Goes from the inside out and maps anew for each area, since scrolling an inner one moves the
    // widget within the outer one.
    for (QWidget* above = widget->parentWidget(); above; above = above->parentWidget()) {
        auto* const area = qobject_cast<QScrollArea*>(above);
        if (!area || !area->widget()->isAncestorOf(widget))
            continue;
        const QPoint content = widget->mapTo(area->widget(), inside);
        area->ensureVisible(content.x(), content.y());
    }
    return widget->mapTo(widget->window(), inside);
}

// The mouse in a window, which any of its events may end.
class Mouse {
public:
    explicit Mouse(QWidget* widget) : m_window(widget ? widget->window()->windowHandle() : nullptr) {}

    void move(const QPoint& place) const
    {
        act([&] { QTest::mouseMove(m_window, place); });
    }
    // One that begins a drag or opens a menu returns only after the release.
    void press(Qt::MouseButton button, Qt::KeyboardModifiers keys, const QPoint& place) const
    {
        const auto hasReturned = std::make_shared<bool>(false);
        // Queued before the press, so that an event loop begun by it finds the release and can
        // end. If the press returns first, the flag stops the timer and the caller sends the
        // release. The timer may outlive this call, hence the shared flag and the copy of the
        // Mouse.
        QTimer::singleShot(0, qApp, [=, mouse = *this] {
            if (!*hasReturned)
                mouse.release(button, keys, place);
        });
        act([&] { QTest::mousePress(m_window, button, keys, place); });
        *hasReturned = true;
    }
    void release(Qt::MouseButton button, Qt::KeyboardModifiers keys, const QPoint& place) const
    {
        act([&] { QTest::mouseRelease(m_window, button, keys, place); });
    }

private:
    // Checks before each event, since the one before may have closed or deleted the window.
    template <class Action>
    void act(const Action& action) const
    {
        if (m_window && m_window->isVisible())
            action();
    }

    const QPointer<QWindow> m_window;
};

void openContextMenu(const QPoint& place)
{
    if (QWidget* const widget = QApplication::widgetAt(place)) {
        QContextMenuEvent menu(QContextMenuEvent::Mouse, widget->mapFromGlobal(place), place);
        QApplication::sendEvent(widget, &menu);
    }
}

// By the keyboard, for a long menu scrolls. An entry with a further menu opens that at once.
void choose(QMenu* menu, QAction* entry)
{
    // For a number outside the menu the entry is null, and no key is sent.
    menu->setActiveAction(entry);
    if (entry && !entry->menu())
        QTest::keyClick(menu, Qt::Key_Return);
}

// An empty `how` is a single left click. The name of a modifier keeps the left button, and the
// name of a button goes without modifiers.
void click(QWidget* widget, const QString& where, const QString& how)
{
    if (!widget)
        return;
    if (auto* const menu = qobject_cast<QMenu*>(widget); menu && !where.contains(' '))
        return choose(menu, menu->actions().value(where.toInt()));
    const Qt::MouseButton button = how == "right"    ? Qt::RightButton
                                   : how == "middle" ? Qt::MiddleButton
                                                     : Qt::LeftButton;
    const Qt::KeyboardModifiers keys = how == "shift"     ? Qt::ShiftModifier
                                       : how == "control" ? Qt::ControlModifier
                                                          : Qt::NoModifier;
    const Mouse mouse(widget);
    // Both positions are taken before the first event, as the widget may not outlive the click.
    const QPoint place = placeInWindow(widget, where), onScreen = widget->window()->mapToGlobal(place);
    mouse.move(place);
    for (int turn = how == "double" ? 2 : 1; turn > 0; --turn) {
        mouse.press(button, keys, place);
        mouse.release(button, keys, place);
    }
    if (button == Qt::RightButton)  // which desktops turn into this
        openContextMenu(onScreen);
}

// Of the main window. The names of tab bars change with what is visible.
void openPage(const Step& step)
{
    // Does nothing while a menu or another dialog is in front. The search among direct children
    // passes over tab widgets nested in pages.
    if (auto* const dialog = qobject_cast<ConvertDialog*>(topWindow()))
        click(dialog->mainWindow()->findChild<QTabWidget*>({}, Qt::FindDirectChildrenOnly)->tabBar(),
              step.value(1), {});
}

// Where the press begins a drag, that one handles the further events.
void drag(const Step& step)
{
    QWidget *const from = find(step.value(1)), *const to = find(step.value(3));
    if (!from || !to)
        return;
    const Mouse mouse(from);
    const QPoint first = placeInWindow(from, step.value(2));
    // Unlike for the start, the scroll areas around the target are left alone, as moving them
    // could shift the start away from `first`. Both widgets belong to the same top window, so one
    // Mouse serves for both.
    const QPoint last = to->mapTo(to->window(), placeIn(to, step.value(4)));
    // Queued before the press, because a drag runs its own event loop until the release: the call
    // that begins it would not return in time to send these.
    QTimer::singleShot(0, qApp, [=] {
        mouse.move((first + last) / 2);
        mouse.move(last);
        mouse.release(Qt::LeftButton, {}, last);
    });
    mouse.press(Qt::LeftButton, {}, first);
    // With a distance of 10 this moves by 10 and 2 pixels, 12 in all, which is enough for Qt's
    // views to begin a drag.
    mouse.move(first + QPoint(QApplication::startDragDistance(), 2));
}

void turnWheelOver(const Step& step)
{
    if (QWidget* const widget = find(step.value(1)))
        turnWheel(widget, {0, step.value(2).toInt()});
}

// An open popup takes the keys ahead of the focus widget beneath it. Null when there is no window
// at all.
QWidget* keyReceiver()
{
    QWidget* const popup = QApplication::activePopupWidget();
    if (popup)
        return popup->focusWidget() ? popup->focusWidget() : popup;
    return QApplication::focusWidget() ? QApplication::focusWidget() : topWindow();
}

void pressKey(const Step& step)
{
    // Qt packs the modifiers into the high bits: "Ctrl+A" reads as 0x04000041, which splits into
    // 0x04000000 for Ctrl and 0x41 for A.
    const int key = QKeySequence::fromString(step.value(1))[0];
    const Qt::KeyboardModifiers modifiers(key & int(Qt::KeyboardModifierMask));
    if (QWidget* const receiver = keyReceiver())
        QTest::keyClick(receiver, Qt::Key(key & ~int(Qt::KeyboardModifierMask)), modifiers);
}

void enter(const Step& step)
{
    if (QWidget* const receiver = keyReceiver())
        enterText(receiver, step.value(1));
}

void set(const Step& step)
{
    if (QWidget* const field = find(step.value(1)))
        setField(field, step.value(2));
}

// Whatever the button for it is called.
void accept(const Step&)
{
    // Finds the button by its role and returns right after the click, which may delete the box and
    // its buttons.
    QWidget* const window = topWindow();
    if (const auto* const box = window ? window->findChild<QDialogButtonBox*>() : nullptr)
        for (QAbstractButton* const button : box->buttons())
            if (const auto role = box->buttonRole(button);
                role == QDialogButtonBox::AcceptRole || role == QDialogButtonBox::YesRole)
                return button->click();
}

void answerFileDialog(const Step& step)
{
    // The line edit is the one inside Qt's own file dialog, known by its object name. Where it is
    // missing, the step does nothing.
    auto* const dialog = qobject_cast<QFileDialog*>(topWindow());
    auto* const name = dialog ? dialog->findChild<QLineEdit*>("fileNameEdit") : nullptr;
    if (!name)
        return;
    // The user may agree to replace a picture by a list or a preset.
    if (dialog->acceptMode() == QFileDialog::AcceptSave)
        Witness::keepCopy(step.value(1));
    // A full path makes the answer independent of the folder that the dialog shows.
    name->setText(QDir::current().filePath(step.value(1)));
    QTest::keyClick(name, Qt::Key_Return);
}

QList<QUrl> urlsOf(const QStringList& names)
{
    QList<QUrl> urls;
    for (const QString& name : names)
        urls += QUrl::fromLocalFile(QDir::current().filePath(name));
    return urls;
}

void drop(const Step& step)
{
    auto* const dialog = qobject_cast<ConvertDialog*>(topWindow());
    if (!dialog)
        return;
    QMimeData data;
    data.setUrls(urlsOf(step.mid(1)));
    QDragEnterEvent enter({1, 1}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QDropEvent drop({1, 1}, Qt::CopyAction, &data, Qt::LeftButton, {});
    // Qt passes a drop on to the widget that accepted the enter, so the order matters.
    QApplication::sendEvent(dialog->mainWindow(), &enter);
    QApplication::sendEvent(dialog->mainWindow(), &drop);
}

// In the file manager.
void copy(const Step& step)
{
    // On the heap, for the clipboard takes ownership.
    auto* const data = new QMimeData;
    data->setUrls(urlsOf(step.mid(1)));
    QGuiApplication::clipboard()->setMimeData(data);
}

void changeFile(const Step& step)
{
    const QString name = step.value(1), how = step.value(2);
    // Has to come before the change, while the content is still whole.
    if (how == "delete" || how == "cut")
        Witness::keepCopy(name);
    // Cutting 1001 bytes leaves 500. A swap goes by way of a third name because QFile::rename()
    // does not replace an existing file.
    if (how == "delete")
        QFile::remove(name);
    else if (how == "cut")
        QFile::resize(name, QFileInfo(name).size() / 2);
    else if (how == "swap")
        QFile::rename(name, "swap") && QFile::rename(step.value(3), name) &&
            QFile::rename("swap", step.value(3));
    else if (how == "copy")
        QFile::copy(name, step.value(3));
}

}  // namespace

QWidget* topWindow()
{
    // The order follows who gets the input: a popup is above a modal dialog, which blocks the main
    // window. Callers have to expect null.
    if (QWidget* const popup = QApplication::activePopupWidget())
        return popup;
    if (QWidget* const modal = QApplication::activeModalWidget())
        return modal;
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->isVisible() && qobject_cast<ConvertDialog*>(window))
            return window;
    return nullptr;
}

// The second widget of a name is "NAME#2".
QList<NamedWidget> namedWidgets(QWidget* window)
{
    QList<NamedWidget> widgets;
    if (!window)
        return widgets;
    QHash<QString, int> counts;
    for (QWidget* const widget : QWidgetList{window} + window->findChildren<QWidget*>()) {
        // findChildren() also returns the contents of dialogs that the window owns, but these have
        // another window().
        if (widget->window() != window || !widget->isVisible() || !widget->isEnabled())
            continue;
        // Numbers shift when a widget of the same name is shown, hidden, enabled or disabled. A
        // view called "list" comes before its viewport, which becomes "list#2".
        const QString name = ownName(widget);
        const int count = ++counts[name];
        widgets.append({count == 1 ? name : name + '#' + QString::number(count), widget});
    }
    return widgets;
}

// Buttons, menus and the viewports of item views are asked for separately, because they can be
// without a focus policy.
bool isWorkedWith(const QWidget* widget)
{
    return (widget->focusPolicy() != Qt::NoFocus && !qobject_cast<const QLabel*>(widget)) ||
           qobject_cast<const QAbstractButton*>(widget) || qobject_cast<const QMenu*>(widget) ||
           viewOf(widget);
}

// Numbers from 0 up to this count, exclusive, are places for click(). Separators of a menu count
// too. A view itself gives 0, since its rows belong to the viewport.
int itemCount(const QWidget* widget)
{
    if (qobject_cast<const QMenu*>(widget))
        return widget->actions().size();
    if (const auto* const tabs = qobject_cast<const QTabBar*>(widget))
        return tabs->count();
    const QAbstractItemView* const view = viewOf(widget);
    return view ? view->model()->rowCount(view->rootIndex()) : 0;
}

void perform(const Step& step)
{
    // For example "click", "tbAdd", "50 50", "double" clicks twice in the middle of tbAdd. A kind
    // that is not in the table has no effect.
    const struct {
        const char* kind;
        void (*perform)(const Step&);
    } kinds[] = {
        {"click", [](const Step& step) { click(find(step.value(1)), step.value(2), step.value(3)); }},
        {"page", openPage},
        {"drag", drag},
        {"wheel", turnWheelOver},
        {"key", pressKey},
        {"text", enter},
        {"set", set},
        {"entry", [](const Step& step) { chooseEntry(qobject_cast<QMenu*>(topWindow()), step.mid(1)); }},
        {"accept", accept},
        {"choose", answerFileDialog},
        {"drop", drop},
        {"copy", copy},
        {"file", changeFile},
        {"size",
         [](const Step& size) {
             if (QWidget* const window = topWindow())
                 window->resize(size.value(1).toInt(), size.value(2).toInt());
         }},
        {"close",
         [](const Step&) {
             if (QWidget* const window = topWindow())
                 window->close();
         }},
    };
    for (const auto& known : kinds)
        if (step.value(0) == known.kind)
            return known.perform(step);
}
