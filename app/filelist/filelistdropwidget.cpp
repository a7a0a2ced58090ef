/*
 * Answers each stage of a drag through acceptAsCopy(), and passes on the local paths of a drop
 * only if that accepted it.
 */
#include "app/filelist/filelistdropwidget.h"

#include <QDropEvent>

#include "app/filelist/views/filedrag.h"

void FileListDropWidget::dragEnterEvent(QDragEnterEvent* event)
{
    acceptAsCopy(event);
}

void FileListDropWidget::dragMoveEvent(QDragMoveEvent* event)
{
    acceptAsCopy(event);
}

void FileListDropWidget::dropEvent(QDropEvent* event)
{
    if (acceptAsCopy(event))
        emit dropped(localPaths(event->mimeData()));
}
