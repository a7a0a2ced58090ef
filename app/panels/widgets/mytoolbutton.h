// A flat button that is nothing but its icon.
#pragma once

#include <QToolButton>

class MyToolButton : public QToolButton {
public:
    explicit MyToolButton(QWidget* parent = nullptr);

    QSize sizeHint() const override;

private:
    void paintEvent(QPaintEvent* event) override;
};
