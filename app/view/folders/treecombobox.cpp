/*
 * Lets a combo box choose at any depth of a tree by keeping the choice in a persistent index of
 * its own, beside QComboBox's row number. paintEvent() draws that index and showPopup() makes it
 * current in the view. While the popup is open, an event filter stores the item that a click or
 * Enter chooses, and holds back clicks that should leave the popup open. installView() needs the
 * model to be set, as it chooses the model's first item.
 */
#include "app/view/folders/treecombobox.h"

#include <QMouseEvent>
#include <QStylePainter>

namespace {

bool isCheckable(const QModelIndex& index)
{
    return index.flags() & Qt::ItemIsUserCheckable && index.data(Qt::CheckStateRole).isValid();
}

bool canBeChosen(const QModelIndex& index)
{
    // An invalid index has no flags, so empty space can't be chosen.
    return index.flags() & Qt::ItemIsEnabled && !isCheckable(index);
}

}  // namespace

void ModelBasedComboBox::setCurrentIndex(const QModelIndex& index)
{
    m_chosen = index;
    view()->setCurrentIndex(index);
    update();
}

void ModelBasedComboBox::showPopup()
{
    if (m_chosen.isValid())
        view()->scrollTo(m_chosen);
    QComboBox::showPopup();
    // QComboBox::showPopup() selects its own current row in the view, so the choice has to be
    // restored after it.
    view()->setCurrentIndex(m_chosen);
}

void ModelBasedComboBox::hidePopup()
{
    if (!isCheckable(view()->currentIndex()))
        setCurrentIndex(view()->currentIndex());
    QComboBox::hidePopup();
}

void ModelBasedComboBox::paintEvent(QPaintEvent*)
{
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const QVariant decoration = m_chosen.data(Qt::DecorationRole);
    option.currentText = m_chosen.data().toString();
    option.currentIcon = decoration.type() == QVariant::Pixmap ? QIcon(decoration.value<QPixmap>())
                                                               : decoration.value<QIcon>();
    QStylePainter painter(this);
    painter.setPen(palette().color(QPalette::Text));
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}

void MyViewComboBox::installView(QAbstractItemView* view)
{
    setView(view);
    // Filters installed last run first, so these see events before the ones that setView() added.
    view->installEventFilter(this);
    view->viewport()->installEventFilter(this);
    setMinimumContentsLength(48);
    QComboBox::setCurrentIndex(0);
    setCurrentIndex(model()->index(0, 0));
}

bool MyViewComboBox::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::MouseButtonRelease && event->type() != QEvent::ShortcutOverride &&
        event->type() != QEvent::KeyPress)
        return false;
    QAbstractItemView* const popup = view();
    if (!popup->isVisible())
        return false;
    if (event->type() != QEvent::MouseButtonRelease) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        if ((key == Qt::Key_Return || key == Qt::Key_Enter) && canBeChosen(popup->currentIndex()))
            setCurrentIndex(popup->currentIndex());
        return false;
    }

    const QPoint point = static_cast<QMouseEvent*>(event)->pos();
    if (!popup->rect().contains(point))
        return false;
    const QModelIndex index = popup->indexAt(point);
    // visualRect() leaves out the indentation, so a click on a branch arrow is not a choice.
    if (canBeChosen(index) && popup->visualRect(index).contains(point)) {
        setCurrentIndex(index);
        return false;
    }
    // The view still gets the click directly, but returning true hides it from the popup, which
    // would close.
    if (watched == popup)
        watched->event(event);
    else
        sendViewportEvent(event);
    return true;
}

void MyTreeViewComboBox::installView()
{
    m_tree = new TreeView4ComboBox(this);
    m_tree->setHeaderHidden(true);
    MyViewComboBox::installView(m_tree);
}

void MyTreeViewComboBox::hidePopup()
{
    // Skips ModelBasedComboBox::hidePopup(), which would choose the current item even if the popup
    // was dismissed.
    QComboBox::hidePopup();
    emit closed();
}

void MyTreeViewComboBox::sendViewportEvent(QEvent* event)
{
    m_tree->viewportEvent(event);
}
