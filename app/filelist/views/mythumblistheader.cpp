// MyThumbListView: the column header above the thumbnails.
#include <QDataStream>
#include <utility>

#include "app/filelist/delegates/liststyle.h"
#include "app/filelist/views/headerstate.h"
#include "app/filelist/views/mythumblistview.h"

namespace {

// Comes first in the saved bytes. restoreHeaderState() refuses any other number, so a change of
// the layout needs a new one.
const qint32 stateVersion = 1;

bool isShownAtFirst(int section)
{
    switch (section) {
        case ItemViewSettings::Name:
        case ItemViewSettings::Size:
        case ItemViewSettings::ModifiedDate:
        case ItemViewSettings::ExifDateTaken:
        case ItemViewSettings::ExifDateModified:
            return true;
        default:
            return false;
    }
}

}  // namespace

void MyThumbListView::createHeader()
{
    m_header = new QHeaderView(Qt::Horizontal, this);
    m_header->setSectionsMovable(true);
    m_header->setSectionsClickable(true);
    // The user can't drag the widths; they come from resizeHeader().
    m_header->setSectionResizeMode(QHeaderView::Fixed);
    m_header->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    m_header->setSortIndicatorShown(true);
    m_header->setStyle(new ListStyle(this));
}

// The new header takes over the visibility of the old one, which is deleted, so pointers from an
// earlier header() call become invalid. A null header or the current one changes nothing.
void MyThumbListView::setHeader(QHeaderView* header)
{
    if (!header || header == m_header)
        return;
    const bool isVisible = !m_header->isHidden();
    delete std::exchange(m_header, header);
    header->setParent(this);
    if (!header->model())
        header->setModel(model());
    setHeaderVisible(isVisible);
}

// Needs the header's model to be set, since without one count() is 0 and no section is touched.
void MyThumbListView::showFirstSections()
{
    for (int section = 0; section < m_header->count(); ++section)
        m_header->setSectionHidden(section, !isShownAtFirst(section));
    resizeHeader();
}

// Places the header above the viewport, as in a table view.
void MyThumbListView::updateGeometries()
{
    if (m_inGeometryUpdate)
        return;
    // Changing the margins resizes the viewport, which calls this method again; the flag ends that
    // recursion.
    m_inGeometryUpdate = true;
    const int height = m_header->isHidden() ? 0 : m_header->sizeHint().height();
    setViewportMargins(0, height, 0, 0);
    const QRect area = viewport()->geometry();
    // The margin has moved the viewport down by the header's height, so the header fills the strip
    // just above it: with a height of 24 and the viewport's top at 25, it starts at 1.
    m_header->setGeometry(area.left(), area.top() - height, area.width(), height);
    // Invoked by name because the method is protected in QHeaderView.
    QMetaObject::invokeMethod(m_header, "updateGeometries");
    QListView::updateGeometries();
    m_inGeometryUpdate = false;
}

void MyThumbListView::setHeaderVisible(bool visible)
{
    m_header->setVisible(visible);
    updateGeometries();
}

// Makes each column as wide as its title plus the arrow's room: a title of 60 pixels gets 100. A
// hidden section keeps the new width for when it is shown.
void MyThumbListView::resizeHeader()
{
    const int roomForArrow = 40;
    for (int section = 0; section < m_header->count(); ++section) {
        const QString title = model()->headerData(section, Qt::Horizontal).toString();
        m_header->resizeSection(section, fontMetrics().horizontalAdvance(title) + roomForArrow);
    }
}

void MyThumbListView::setSectionHidden(int section, bool hidden)
{
    m_header->setSectionHidden(section, hidden);
    resizeHeader();
}

QVector<bool> MyThumbListView::headerSectionVisibility() const
{
    QVector<bool> isVisible;
    for (int section = 0; section < m_header->count(); ++section)
        isVisible.append(!m_header->isSectionHidden(section));
    return isVisible;
}

// Flags and columns are matched by index up to the shorter of the two: 3 flags on 5 columns leave
// the last 2 as they are. Updates are off meanwhile, so the header isn't repainted for each
// section.
void MyThumbListView::setHeaderSectionVisibility(const QVector<bool>& isVisible)
{
    m_header->setUpdatesEnabled(false);
    for (int section = 0; section < qMin(m_header->count(), isVisible.size()); ++section)
        m_header->setSectionHidden(section, !isVisible[section]);
    m_header->setUpdatesEnabled(true);
}

void MyThumbListView::onHeaderAll()
{
    setHeaderSectionVisibility(QVector<bool>(m_header->count(), true));
    emit headerSectionVisibleChanged();
}

void MyThumbListView::onHeaderNone()
{
    QVector<bool> isVisible(m_header->count(), false);
    isVisible[0] = true;
    setHeaderSectionVisibility(isVisible);
    emit headerSectionVisibleChanged();
}

// Writes the version and the visibility ahead of Qt's own header data; restoreHeaderState() reads
// them back in the same order.
QByteArray MyThumbListView::saveHeaderState() const
{
    QByteArray state;
    QDataStream stream(&state, QIODevice::WriteOnly);
    stream << stateVersion << !m_header->isHidden();
    return state + m_header->saveState();
}

// Empty data counts as success and leaves the header alone. False means that the leading version
// or visibility couldn't be read or that the version differs.
bool MyThumbListView::restoreHeaderState(const QByteArray& state)
{
    if (state.isEmpty())
        return true;
    QDataStream stream(state);
    qint32 version = 0;
    bool isVisible = false;
    stream >> version >> isVisible;
    if (stream.status() != QDataStream::Ok || version != stateVersion)
        return false;
    if (isVisible)
        setHeaderVisible(true);
    // QDataStream writes a bool as one byte, so Qt's part starts at 4 + 1 = 5.
    return _restoreHeaderState(state.mid(int(sizeof version) + 1));
}

// Unreadable data brings back the first set of columns, which also counts as success.
bool MyThumbListView::_restoreHeaderState(const QByteArray& bareState)
{
    if (!::restoreHeaderState(m_header, bareState))
        showFirstSections();
    return true;
}

// The leading :: is needed because the member functions of the same name hide the free one.
bool MyThumbListView::restoreHeaderState(const QHeaderView* other)
{
    return other->model() == model() && ::restoreHeaderState(m_header, other->saveState());
}
