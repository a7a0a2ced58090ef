// Loads the info and thumbnails of a list's files in the background, visible rows first.
//
// The GUI thread decides which file is next and hands the loader threads a few requests at a time. Those
// threads never see a list entry, so after stopLoading() entries may be changed, sorted and deleted freely:
// the result of a withdrawn request is discarded.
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

    // Starts loading; each entry's row member must equal its index in rows. With onTheFly, only rows on
    // screen get thumbnails, and distant ones are dropped when they use too much memory.
    void setFileList(const QVector<ItemData*>& rows, bool loadThumbnails, bool onTheFly);
    void stopLoading();  // and forgets the rows
    // Sets the rows on screen; a last row of -1 means all. The selected row is loaded first.
    void setFirstItemToLoad(int first, int last, int selected);
    void setThumbnailSize(const QSize& size) { m_size = size; }  // in device pixels

    bool isOnScreen(int row) const { return row >= m_firstVisible && row <= m_lastVisible; }

signals:
    void loaded(const QVector<int>& rows, bool isNew);  // !isNew: only thumbnails of already known files
    void factsLoaded();                                 // the last missing sizes and dates have arrived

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

    // Progress, in rows, of the three passes in feed(): rows on screen, facts of all rows, info of all rows.
    int m_visibleSeen = 0, m_factsSeen = 0, m_infoSeen = 0;
    int m_withoutFacts = 0;
    bool m_isStopped = true;  // until setFileList()
    bool m_isLoading = false;
    bool m_isIncomplete = false;             // loadFinished(true) is still to be emitted
    QHash<unsigned, Requested> m_requested;  // by ticket
    unsigned m_lastTicket = 0;
    qint64 m_thumbnailBytes = 0, m_mostThumbnailBytes;
};
