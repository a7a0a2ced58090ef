// The thumbnail page of the input list. It makes the model and the selection that all pages share.
#pragma once

#include "app/filelist/delegates/itemappearance.h"
#include "app/filelist/views/mythumblistview.h"

class ThumbFileList : public MyThumbListView {
    Q_OBJECT

public:
    explicit ThumbFileList(QWidget* parent);
    ~ThumbFileList() override;

    void setUseLabels(bool useLabels);  // instead of the file's name alone
    void setThumbSize(int width, int height);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void spreadCells();

    ItemAppearance m_appearance;
    ItemViewSettings m_viewSettings;
    MyThumbItemDelegate* m_delegate;
    int m_perLine = 1;  // cells
};
