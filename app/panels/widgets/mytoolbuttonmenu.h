// A tool button with a menu that shows only its own arrow or icon, without the style's small arrow.
#pragma once

#include <QToolButton>

class MyToolButtonMenu : public QToolButton {
public:
    using QToolButton::QToolButton;

private:
    void paintEvent(QPaintEvent* event) override;
};
