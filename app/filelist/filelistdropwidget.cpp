#include "app/filelist/filelistdropwidget.h"

#include <QDropEvent>
#include <QMimeData>

#include "app/filelist/model/itemlist.h"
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
    if (!acceptAsCopy(event))
        return;
    QStringList paths = ItemList(event->mimeData()->urls()).filenameList();
    paths.removeAll({});  // addresses on the web
    emit dropped(paths);
}
