// A drop target for files.
#pragma once

#include <QWidget>

// Whoever sets up the widget must turn on acceptDrops, or Qt sends it none of these events.
class FileListDropWidget : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

signals:
    void dropped(const QStringList& paths);

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
};
