// The thumbnail page of the input list. It creates the model and the selection that all pages share.
#pragma once

#include "app/filelist/delegates/itemappearance.h"
#include "app/filelist/views/mythumblistview.h"

class ThumbFileList : public MyThumbListView {
    Q_OBJECT

public:
    explicit ThumbFileList(QWidget* parent);
    ~ThumbFileList() override;

    void setUseLabels(bool useLabels);  // if false, only the file name is shown
    void setThumbSize(int width, int height);
    QStringList getFileList() const;  // the shown files, in their order

public slots:
    void removeSelectedFiles();  // from the list only; the next file becomes current
    void clear();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void spreadCells();

    ItemAppearance m_ownAppearance;
    ItemViewSettings m_ownViewSettings;
    MyThumbItemDelegate* m_delegate;
    int m_perLine = 1;  // cells per grid line
};
