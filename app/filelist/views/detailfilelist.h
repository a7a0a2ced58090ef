// The table page of the input list.
#pragma once

#include "app/filelist/views/mythumbtreeview.h"

class DetailFileList : public MyThumbTreeView {
    Q_OBJECT

public:
    explicit DetailFileList(QWidget* parent);

    void setModel(QAbstractItemModel* model) override;

protected:
    void paintEvent(QPaintEvent* event) override;
};
