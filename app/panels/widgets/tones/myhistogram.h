// Shows the histogram of a picture. Over another widget it can be dragged around, and remembers its place.
#pragma once

#include <QWidget>
#include <array>

struct TVK_BITMAP;

class MyHistogram : public QWidget {
    Q_OBJECT

public:
    enum Style { Luminance, Rgb, RgbAndLuminance, Red, Green, Blue };

    explicit MyHistogram(QWidget* parent = nullptr);

    void setSpacing(int horizontal, int vertical);  // around the plot
    QSize spacing() const { return m_spacing; }
    void setBackgroundColor(const QColor& color);
    void setIsRounded(bool isRounded);
    void setOpacity(int opacity);  // of the background, up to 255

    // Restores the dragged position, relative to the parent's nearest edges.
    void updatePosition();

    QByteArray saveState() const;
    bool restoreState(const QByteArray& state);

    bool isMovable = true;
    bool hasMenu = true;
    bool keepsRatio = true;   // the plot is twice as wide as high
    bool isClosable = false;  // adds "Close" to the context menu

public slots:
    // The histogram is computed when the widget is shown, so the picture must stay valid until then, or until
    // it is replaced. May be null.
    void setPicture(const TVK_BITMAP* picture);
    void setStyle(int style);

signals:
    void closed();
    void styleChanged(int style);

private:
    enum Anchor { FromRight = 1, FromBottom = 2 };
    enum Background { Dark, Light };

    void showEvent(QShowEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

    void onType(const QAction* action);
    void onBackground(const QAction* action);
    void build();
    QRect plotArea() const;
    void drawBackground(QPainter& painter) const;
    void drawBars(QPainter& painter, const QRect& plot, size_t channel, int maximum) const;
    void drawCurve(QPainter& painter, const QRect& plot, size_t channel, int maximum) const;

    int m_style = Rgb;
    const TVK_BITMAP* m_picture = nullptr;
    bool m_isBuilt = false, m_hasColours = false;
    std::array<int, 4 * 256> m_counts = {};  // luminance, red, green, blue
    std::array<int, 4> m_maxima = {};

    QColor m_backgroundColor = Qt::black;
    int m_background = Dark;
    QSize m_spacing = {4, 4};
    bool m_isRounded = false;
    int m_opacity = 255;

    int m_anchors = 0;
    float m_percentX = 0, m_percentY = 0;
    QPoint m_pressed;
};
