#include "filelistdropwidget.h"

#include <QDropEvent>
#include <QMimeData>

#include "itemlist.h"

void FileListDropWidget::dragEnterEvent(QDragEnterEvent* event)
{
    if (!event->mimeData()->hasUrls())
        return;
    // The list only names the files: after a move, the program that they come from would delete them.
    event->setDropAction(Qt::CopyAction);
    event->accept();
}

void FileListDropWidget::dropEvent(QDropEvent* event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
    emit dropped(ItemList(event->mimeData()->urls()).filenameList());
}
