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
    void keepOrderOfAddition();  // until the user sorts
    // Takes QHeaderView::saveState() data of the thumbnail view's header; empty data selects the defaults.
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
    void showSortIndicator(int column, Qt::SortOrder order);
    void onHeaderCustomContextMenuRequested();
    void onContextMenuRequested(const QPoint& position);
    void pasteFilenames();

    ThumbFileList* m_thumbView;
    DetailFileList* m_detailView;
    int m_viewMode = Thumbnails;
};
