// Loads what a list shows of its files, in the background and the visible ones first.
//
// The interface thread decides which file comes next, and gives the loader's thread a few requests at a time.
// Requests and results are values: the thread never sees an entry of the list, so entries may be changed,
// sorted and deleted at any moment. A result whose entry has gone meanwhile is thrown away.
#pragma once

#include <QObject>
#include <QSize>
#include <QVector>

class ItemData;
class ThumbLoaderThread;

class ThumbLoader : public QObject {
    Q_OBJECT

public:
    explicit ThumbLoader(QObject* parent);
    ~ThumbLoader() override;

    ThumbLoaderThread* thread() const { return m_thread; }

signals:
    void loaded(const QVector<int>& rows);

private:
    ThumbLoaderThread* m_thread;
};
