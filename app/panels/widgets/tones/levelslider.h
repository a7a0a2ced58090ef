// A gradient bar from black to a colour, with handles for the black and white points and optionally gamma.
#pragma once

#include <QWidget>

#include "app/panels/widgets/tones/channellevels.h"

class LevelSlider : public QWidget {
    Q_OBJECT

public:
    explicit LevelSlider(QWidget* parent = nullptr);

    void setHasGamma(bool hasGamma);
    void setColor(const QColor& color);

public slots:
    // These emit no signals, and allow the low level to exceed the high one.
    void setLowLevel(int level);
    void setHighLevel(int level);
    void setGamma(double gamma);

signals:
    void lowLevelChanged(int level);
    void highLevelChanged(int level);
    void gammaChanged(double gamma);

private:
    enum Handle { None = -1, Low, Gamma, High };

    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

    int barWidth() const;
    double halfRange() const { return (m_levels.inHigh - m_levels.inLow) / 2.0; }
    QPolygon outline(Handle handle) const;
    void dragGamma(int level);

    ChannelLevels m_levels;
    int m_gammaLevel = 127;  // the position of the gamma handle
    Handle m_dragged = None;
    bool m_hasGamma = true;
    QColor m_color = Qt::white;
};
