// Loads what a list shows of its files, in the background and the visible ones first.
//
// The GUI thread decides which file comes next, and gives the loader's thread a few requests at a time.
// The thread never sees an entry of the list, so entries may be changed, sorted and deleted at any moment
// once stopLoading() was called: a result whose request was taken back is thrown away.
#pragma once

#include <QHash>
#include <QObject>
#include <QSize>
#include <QVector>
#include <memory>
#include <optional>

class ItemData;
class ThumbLoaderThread;
struct LoadOptions;
enum class LoadDepth;

class ThumbLoader : public QObject {
    Q_OBJECT

public:
    explicit ThumbLoader(QObject* parent);

    ThumbLoaderThread* thread() const { return m_thread; }
    bool isLoading() const { return m_isLoading; }

    // Begins with rows, each at the place that its entry knows. On the fly only what is on the screen gets
    // thumbnails, and loses them when there are too many.
    void setFileList(const QVector<ItemData*>& rows, bool loadThumbnails, bool onTheFly);
    void stopLoading();  // and forgets the rows
    // What is on the screen; a last row of -1 means all. The selected one comes first.
    void setFirstItemToLoad(int first, int last, int selected);
    void setThumbnailSize(const QSize& size) { m_size = size; }  // in pixels of the screen

    bool isOnScreen(int row) const { return row >= m_firstVisible && row <= m_lastVisible; }

signals:
    void loaded(const QVector<int>& rows, bool isNew);  // or only thumbnails of known pictures
    void factsLoaded();  // size and dates of all rows are known, after some were not

private:
    struct Requested {
        ItemData* item;
        LoadDepth depth;
    };

    std::optional<LoadDepth> lacks(const ItemData& item) const;
    void feed();
    bool isVisible(int row, int margin = 0) const;
    void thumbLoaded();
    void applyResults();
    void takeBack(bool keepsVisible);
    void dropThumbnails();

    ThumbLoaderThread* m_thread;
    std::shared_ptr<const LoadOptions> m_options;
    QSize m_size;
    QVector<ItemData*> m_rows;
    bool m_loadThumbnails = true, m_onTheFly = false;
    unsigned m_thumbnailFilter = 0;                          // ItemData::Filter
    int m_firstVisible, m_lastVisible, m_priorityItem = -1;  // on the screen

    // How many rows have been looked at: those on the screen; all, for their facts; all, for what they hold.
    int m_visibleSeen = 0, m_factsSeen = 0, m_infoSeen = 0;
    int m_withoutFacts = 0;
    bool m_isStopped = true;  // until it is given rows
    bool m_isLoading = false;
    bool m_isIncomplete = false;             // and somebody waits to hear that all is loaded
    QHash<unsigned, Requested> m_requested;  // by ticket
    unsigned m_lastTicket = 0;
    qint64 m_thumbnailBytes = 0, m_mostThumbnailBytes;
};
