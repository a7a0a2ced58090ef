// An image view with its scroll bars. The view works out ranges and positions; the bars mirror them.
#pragma once

#include <QWidget>

class MyBitmapView;
class QScrollBar;

class MyBitmapWidget : public QWidget {
    Q_OBJECT

public:
    enum KeyMode { KeysScroll, KeysSignal, KeysScrollOrSignal };  // the last signals only if it cannot scroll

    explicit MyBitmapWidget(QWidget* parent = nullptr);

    MyBitmapView* view() const { return m_view; }
    QScrollBar* scrollBar(Qt::Orientation orientation) const;

    void setViewport(int xPos, int xMax, int xPage, int yPos, int yMax, int yPage);
    void setPos(int x, int y);
    void setHideScrollbar(bool hide);  // hidden bars still scroll with the keys
    void setKeyModes(KeyMode leftRight, KeyMode upDown);

signals:
    void leftKeyPressed();
    void rightKeyPressed();
    void upKeyPressed();
    void downKeyPressed();

private:
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void updateWidgetPosition();

    QScrollBar *const m_vBar, *const m_hBar;
    MyBitmapView* const m_view;
    bool m_hideScrollbar = false;
    int m_viewportDepth = 0;
    KeyMode m_keyModeLR = KeysScroll, m_keyModeUD = KeysScroll;
};
