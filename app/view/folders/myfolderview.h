// The folder pane of a browser window. It signals the user's choices; the owner handles menus, drops and
// deletion.
#pragma once

#include <QTimer>
#include <QTreeView>

#include "app/core/files/filenamevalidator.h"

class MyDirModel;

class MyFolderView : public QTreeView {
    Q_OBJECT

public:
    explicit MyFolderView(QWidget* parent = nullptr);

    MyDirModel* model() const { return m_model; }
    QString pathname() const;
    void rename(const QModelIndex& index);  // in place; returns when the editor has closed

public slots:
    void setPathname(const QString& path);
    void setShowHiddenFolder(bool show);
    void expandRoot();
    void checkCurrentFolder();
    void deleteCurrent();
    void renameCurrent();
    void onFolderChanged(const QString& path);

signals:
    void changeFolder(const QString& path);
    void contextMenu(const QPoint& screenPoint, const QModelIndex& index);

protected:
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void onCurrentChanged(const QItemSelection& selected);
    void keepingCurrent(const std::function<void()>& work);
    void resizeToContents();
    void onDelayedResizeToContents();
    void onExpandItem();

    MyDirModel* const m_model;
    FilenameValidator m_validator;
    bool m_keepsCurrent = false;
    QPersistentModelIndex m_hovered;  // the item under a drag
    QTimer m_expandTimer;
};
