// Shows the input list as thumbnails or as a table, over one model and one selection.
#pragma once

#include <QStackedWidget>
#include <QStringList>

class DetailFileList;
class ItemModel;
class ItemSelectionModel;
class QAbstractItemView;
class ThumbFileList;

class FileListViewEx : public QStackedWidget {
    Q_OBJECT

public:
    enum ViewMode { Thumbnails, List, SmallThumbnails, BigThumbnails };  // stored in the settings

    explicit FileListViewEx(QWidget* parent = nullptr);

    ThumbFileList* thumbView() const { return m_thumbView; }
    DetailFileList* detailView() const { return m_detailView; }
    ItemModel* itemModel() const;
    ItemSelectionModel* itemSelection() const;
    int viewMode() const { return m_viewMode; }
    void setViewMode(int mode);  // an unknown mode shows thumbnails
    QStringList getFileList() const;

    // An order of the list's own, by hand or by addition, lasts until the user sorts or the list is empty.
    void keepOrderOfAddition();
    bool hasOwnOrder() const;
    // The state of the thumbnail view's header, with the sorting that the next list will have. Empty data
    // selects the defaults.
    QByteArray headerState() const;
    void restoreHeader(const QByteArray& state);

public slots:
    void removeSelectedFiles();
    void clear();
    void selectAll();
    void onHeaderAll();
    void onHeaderNone();

private:
    QAbstractItemView* shownView() const;
    void sortBy(int column, Qt::SortOrder order);
    void sortNewList();
    void showSortIndicator(int column, Qt::SortOrder order);
    void onHeaderCustomContextMenuRequested();
    void onContextMenuRequested(const QPoint& position);
    void pasteFilenames();

    ThumbFileList* m_thumbView;
    DetailFileList* m_detailView;
    int m_viewMode = Thumbnails;
    int m_sortColumn = 0;  // as the user last chose
    Qt::SortOrder m_sortOrder = Qt::AscendingOrder;
};
