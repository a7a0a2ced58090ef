// Shows the first of its words alone when there is no room for all.
#pragma once

#include <QLabel>

class PositionLabel : public QLabel {
    Q_OBJECT

public:
    using QLabel::QLabel;

private:
    void paintEvent(QPaintEvent* event) override;
};
