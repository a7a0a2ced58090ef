/*
 * Filters the drag and drop events of a line edit, so that a dropped local file puts its path
 * there. The field owns the filter.
 */
#include "app/panels/widgets/droppedpath.h"

#include <QDir>
#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QUrl>

namespace {

class DroppedPath : public QObject {
public:
    explicit DroppedPath(QLineEdit* field) : QObject(field), m_field(field)
    {
        field->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override
    {
        const bool drops = event->type() == QEvent::Drop;
        if (!drops && event->type() != QEvent::DragEnter && event->type() != QEvent::DragMove)
            return false;
        auto* const drag = static_cast<QDropEvent*>(event);
        // Only the first file counts. Web addresses and plain text give an empty path and are left
        // to the field.
        const QString path = drag->mimeData()->urls().value(0).toLocalFile();
        if (path.isEmpty())
            return false;
        drag->setDropAction(Qt::CopyAction);  // after a move the file manager may delete the file
        drag->accept();
        if (drops) {
            m_field->setText(QDir::toNativeSeparators(path));
            // setText does not emit this, so listeners would miss the new path.
            emit m_field->editingFinished();
        }
        return true;
    }

    QLineEdit* const m_field;
};

}  // namespace

void takeDroppedPath(QLineEdit* field)
{
    new DroppedPath(field);
}
