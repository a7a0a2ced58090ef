// The navigator in a view's corner: the whole picture, with an outline around what the view shows. Dragging
// the outline scrolls, dragging the border resizes it.
#pragma once

#include <QFrame>
#include <QImage>

class Bitmap;

class PanWidget : public QFrame {
    Q_OBJECT

public:
    static constexpr QSize defaultSize{90, 90};

    explicit PanWidget(QWidget* parent);

    void setImage(const Bitmap& picture);
    void setImage(const QImage& image);
    void clear();
    void setSize(const QSize& size);        // the area that the thumbnail must cover
    void setZoomedSize(const QSize& size);  // of the picture in the view, in device pixels
    // Sets the visible part of the zoomed picture; x or y is -1 if that axis does not scroll. The navigator
    // is hidden if neither does.
    void setSelection(const QRect& visible);

public slots:
    void onZoomChanged(int zoom);  // hundredths of a percent

signals:
    void selectionMoved(const QRect& visible, bool isFinal);
    void bitmapAreaResized();

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    QSize thumbnailBox() const;
    void setThumbnail(const QImage& thumbnail, const QSize& shownSize, const QSize& pictureSize);
    void place(const QSize& size);
    QRect imageRect() const;
    void signalSelectionMoved(bool isFinal);

    QSize m_size = defaultSize;
    QImage m_image;
    QSize m_bitmapSize, m_zoomedSize;
    QRect m_selection, m_selectionStart;
    bool m_moving = false, m_resizing = false;
    QPoint m_pressPos;  // on the screen, since a resize moves the widget
    QSize m_pressSize;
};
