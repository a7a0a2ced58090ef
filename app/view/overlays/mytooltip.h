// A tooltip that follows the mouse at once, and stays while keys are pressed. There is at most one.
#pragma once

#include <QLabel>
#include <QPointer>

class MyTooltip : public QLabel {
    Q_OBJECT

public:
    // An empty text hides the tooltip. So does moving the mouse out of rect, given in widget coordinates.
    static void showText(const QPoint& screenPoint, const QString& text, QWidget* widget,
                         const QRect& rect = {});

    static QPointer<MyTooltip> instance;

private:
    explicit MyTooltip(QWidget* widget);

    void reuseTip(const QString& text);
    void placeTip(const QPoint& screenPoint);
    void hideTip();
    void setTipRect(QWidget* widget, const QRect& rect);

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    QPointer<QWidget> m_tipWidget;
    QRect m_tipRect;
};
