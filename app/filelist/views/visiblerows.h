// Tells a list's loader what is on the screen, once scrolling has stopped.
#pragma once

#include <QObject>
#include <QTimer>
#include <functional>

class ItemModel;
class QAbstractItemView;

class VisibleRows : public QObject {
    Q_OBJECT

public:
    // Returns the first row that extends to viewport position y or below, or the row count if there is none.
    typedef std::function<int(int y)> RowAt;

    VisibleRows(QAbstractItemView* view, const RowAt& rowAt);

    void follow(ItemModel* model);
    void report(bool waits);

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void send();

    QAbstractItemView* m_view;
    RowAt m_rowAt;
    ItemModel* m_model = nullptr;
    QTimer m_visualTimer;
};
