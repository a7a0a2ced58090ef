// Shows one picture, zoomed and scrolled. The implementation is split by topic: mybitmapview.cpp (content),
// and mybitmapview{zoom,selection,paint,overlays,input}.cpp.
//
// Coordinates: picture points are pixels of the file. Widget points are logical pixels; content points are
// too, but relative to the corner of the zoomed picture. At 100 % zoom, one picture pixel is one device
// pixel.
#pragma once

#include <QFileInfo>
#include <QPointer>
#include <QWidget>
#include <memory>
#include <optional>

#include "app/core/bridge/bitmapprocess.h"
#include "app/core/bridge/fileinfo.h"
#include "app/view/image/picturepainter.h"
#include "app/view/image/selectionconstraint.h"
#include "app/view/image/wheelnotches.h"
#include "app/view/overlays/grid.h"
#include "app/view/overlays/selectionframe.h"

class InfoLabel;
class MyBitmapWidget;
class MyHistogram;
class PanWidget;
class QGestureEvent;
class QSwipeGesture;
struct TemplateData;

class MyBitmapView : public QWidget {
    Q_OBJECT

public:
    // The values of these enums are stored in the settings.
    enum FitFlag {
        NoFit,
        BestFit,  // never enlarges
        FitWindow,
        FitWidth,
        FitHeight,
        FitOneSide,  // width or height, depending on the shapes of picture and view
        FitLarger,   // fits only pictures that exceed the view
        FixedZoom,
    };
    enum Flag : unsigned {
        AllowSelection = 0x1,
        AllowDrag = 0x2,  // drag rectangles even without AllowSelection
        AllowRotation = 0x4,
        ShowText = 0x8,
        SmoothReduced = 0x20,
        SmoothEnlarged = 0x40,
        ShowColourInfo = 0x80,
        DarkenOutside = 0x100,
        PressForFullSize = 0x200,  // show 100 % while pressed, if there is nothing to pan
    };
    enum MouseButton { LeftButton, ControlLeftButton, MiddleButton, RightButton, ControlRightButton };
    enum ButtonFeature : unsigned {
        ButtonSelects = 0x1,
        ButtonPans = 0x2,
        ButtonZooms = 0x4,
        ButtonReports = 0x8
    };
    typedef unsigned ButtonFlags;
    enum WheelFlags { WheelReports, WheelScrolls, WheelZooms };
    typedef SelectionConstraint::Preset SelectionType;
    typedef SelectionConstraint::Orientation SelectionOrient;
    typedef SelectionFrame::Guides SelectionGridType;

    // Lets the owner supply further values for the text overlay's template.
    class TemplateInfo {
    public:
        virtual ~TemplateInfo() = default;
        virtual void fill(TemplateData& data) = 0;
    };

    explicit MyBitmapView(QWidget* parent = nullptr);
    ~MyBitmapView() override;

    // Content. The load functions block on the disk, and leave the view empty on failure.
    void clear(bool repaint);
    bool load(const QFileInfo& file, const TvkLoadParams& params);
    bool load(const QFileInfo& file, const TVKLoadSettings& settings, unsigned page);
    bool load(const QString& path, const TvkLoadParams& params) { return load(QFileInfo(path), params); }
    bool load(const QString& path, const TVKLoadSettings& settings, unsigned page);
    // A picture that is smaller than info says by an integer factor is treated as a reduced preview of the
    // full picture; see displayScale().
    void set(const QFileInfo& file, const Bitmap& picture, const TvkFileInfo& info);
    void set(const QString& path, const Bitmap& picture, const TvkFileInfo& info);
    void set(const QString& path, const BitmapLevels& picture, const TvkFileInfo& info);
    void setFilename(const QString& path) { m_fileName = path; }
    QString filename() const { return m_fileName; }
    const Bitmap& bitmap() const { return m_painter.bitmap(); }
    bool hasPicture() const { return !bitmap().isNull(); }
    TVK_BITMAP* tvkBitmap() const { return bitmap().bitmap(); }
    const TvkFileInfo& bitmapInfo() const { return m_fileInfo; }
    void fillBitmapInfo();
    void updateFileInfo();  // reads comment and metadata again
    int imageIndex() const { return hasPicture() ? m_imageIndex : 0; }
    int imagesCount() const { return m_imagesCount; }
    QSize imageSize() const { return hasPicture() ? bitmap().size() : QSize(0, 0); }
    int displayScale() const { return m_displayScale; }
    bool applyProcess(const BitmapProcessBase& process);
    void applyProcess(const BitmapProcessBase2& process);

    // Display options.
    void setFlags(unsigned flags);
    unsigned flags() const { return m_flags; }
    void setGamma(double gamma);
    double gamma() const { return m_painter.display().gamma(); }
    void setChannel(BitmapDisplay::Type channel);
    BitmapDisplay::Type channel() const { return m_painter.display().type(); }
    void setUseTransparentIndex(bool use);
    bool useTransparentIndex() const { return m_painter.display().useTransparentIndex(); }
    void setColorMap(const Bitmap::ColorMap& colors);
    void setHighZoomQuality(bool whenReduced, bool whenEnlarged);
    void setTiled(bool isTiled);
    bool isTiled() const { return m_tiled; }
    void setBackgroundColor(const QColor& color);  // an invalid one is black
    void setPlaceholder(const QString& text);      // shown while the view is empty
    void setBorderLine(const QColor& color);       // an invalid one for none
    void setUseCheckerBoard(bool use);
    void setCheckerBoard(const QColor& first, const QColor& second, int size);
    void setHideScrollbar(bool hide);

    // Zoom and position. Integer zoom values are in hundredths of a percent.
    void setFit(FitFlag fit);
    FitFlag fit() const { return m_fitMode; }
    double zoom() const { return m_zoom; }  // percent
    void setZoom(int zoom, QWheelEvent* event);
    void zoomIn(QWheelEvent* event);
    void zoomOut(QWheelEvent* event);
    void setZoomRelative(double factor);
    void setZoomStep(int step);
    void setPos(int x, int y);  // centres on this picture point
    QPoint position() const { return m_position; }
    QSize imageZoomedSize() const { return m_zoomedSize; }  // in device pixels
    void setAdjustZoomDpi(bool adjust);
    void setAspectRatio(double ratio);
    double devicePixelRatio() const { return devicePixelRatioF(); }
    QPoint getScreenPt(const QPoint& picturePoint) const;
    QPoint getBitmapPt(const QPoint& widgetPoint) const;
    QPoint getCorrectPt(const QPoint& picturePoint) const;  // clamps to the picture

    // The selection.
    QRect selection() const;      // also while it is dragged
    QRect selectionEXIF() const;  // in the file's stored orientation
    double selectionAngle() const { return m_selectionAngle; }
    void setSelection(const QRect& rect);
    void setSelection(int width, int height, bool asRatio);
    void setSelectionPosition(int x, int y);
    void swapSelection();
    void setSelectionType(SelectionType preset);
    void setSelectionRatio(int width, int height, bool orientByPicture);
    void setSelectionSize(int width, int height, bool create);  // millimetres
    void setSelectionOrient(SelectionOrient orientation);
    void setRatioRect(const QRect& rect) { m_constraint.ratioRect = rect.size(); }
    void setSelectionGridType(SelectionGridType guides);
    void getSelectionType(int& width, int& height) const;
    bool getSelection(int& width, int& height, bool& isRatio) const;  // false for a size in pixels
    void getDefaultRatio(int& width, int& height) const;

    // Overlays.
    void showText(bool show);
    void setTemplateText(const QString& text);
    // The view takes ownership of the provider. position is a cell of a 3 x 3 grid, 0 to 8, row by row.
    void setTemplateText(const QString& text, const QColor& textColor, const QColor& backColor, int opacity,
                         const QFont& font, int position, bool isRichText, TemplateInfo* provider);
    void updateText();
    void setShowGrid(bool show);
    bool showGrid() const { return m_showGrid; }
    void setGrid(const GridSettings& grid);
    void setUsePan(bool use);
    bool usePan() const;
    void setPanSize(const QSize& size);
    QSize panSize() const;
    void restoreHistogramState(const QByteArray& state);  // an empty state hides it
    QByteArray saveHistogramState() const;
    void setUseHisto(bool use);
    bool useHisto() const;
    void moveHisto();  // also repositions the text overlay

    // Mouse and keys.
    void setFeature(MouseButton button, ButtonFlags features);
    void setWheelFeature(WheelFlags feature, bool withControl);
    void setHandleEnterKey(bool handle) { m_handleEnterKey = handle; }
    void setAutoHideCursor(bool hide, int milliseconds);
    void setShowColourInfo(bool show);
    QString createTooltipText(int x, int y) const;

public slots:
    void setXPosition(int x);
    void setYPosition(int y);
    void zoomIn() { zoomIn(nullptr); }
    void zoomOut() { zoomOut(nullptr); }
    void realSize();  // zooms to the print size
    void setZoom(int zoom = 10000);
    void setZoomPerc(int percent) { setZoomPerc(double(percent)); }
    void setZoomPerc(double percent);
    void bestFit() { setFit(BestFit); }
    void zoom100() { setZoom(); }
    void selectAll();
    void clearSelection();
    void previousPage();
    void nextPage();
    void firstPage();
    void lastPage();
    void reload();  // shows the picture afresh, without reading its file
    void toggleUseSmooth();
    void onPanSelectionMoved(const QRect& visible);
    void onPanBitmapAreaResized();
    void onCursorTimer();

signals:
    void xPositionChanged(int x);
    void yPositionChanged(int y);
    void zoomChanged(int zoom);
    void fitChanged(int fit);
    void imageLoaded(int page);
    void imageChanged();
    void cursorChanged(const QPoint& picturePoint);
    void selectionStarted();
    void selectionChangedBegin();
    void selectionMoved(int x, int y);
    void selectionChanged(int x, int y);
    void selectionChangedEnd();
    void contextMenuRequested(const QPoint& screenPoint);
    void doubleClicked(Qt::MouseButtons buttons);
    void middleClicked();
    void extraButtonClicked(Qt::MouseButton button);
    void enterKeyPressed();
    void mouseWheel(int delta);
    void lockZoomRequested();
    void channelChanged();
    void buttonClicked(int button);
    // Emitted only if the owner makes the view grab swipe gestures.
    void leftSwipeTriggered();
    void rightSwipeTriggered();
    void upSwipeTriggered();
    void downSwipeTriggered();

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    enum MouseMode { Idle, Panning, Selecting, Rotating };
    typedef SelectionFrame::Zone Zone;

    bool loadPage(const QFileInfo& file, const TvkLoadParams& params);
    void turnToPage(int page);
    void setPicture(const BitmapLevels& picture);
    void showChanged(const Bitmap& picture);
    void init();
    void setFlag(unsigned flag, bool isOn);

    MyBitmapWidget* host() const;
    QSize pictureSize() const { return imageSize() * m_displayScale; }
    QSizeF drawnSize() const;
    QSize fittedSize(const QSize& fullSize) const;
    QSizeF pixelSize() const;
    QRect pictureRect() const { return {-m_position, m_viewSize}; }
    void computeViewSize();
    void resetViewport();
    void updateView();
    void zoomAround(double percent, const QPoint& widgetPoint);
    void centreOn(const QPointF& picturePoint);
    void scrollTo(const QPoint& position);

    void dropSelection();
    void setSelectionUpdate();
    void orientByPicture();
    SelectionFrame selectionFrame() const;
    void checkMouseWithSelection(const QPoint& widgetPoint);

    bool isSmooth() const;
    void drawPicture(QPainter& painter, const QRect& area);

    void updateNavigator();

    ButtonFlags featuresOf(const QMouseEvent* event) const;
    void beginSelecting(const QPoint& widgetPoint);
    void beginPanning(const QMouseEvent* event);
    void rotateSelection(const QPoint& widgetPoint);
    void dragSelection(const QMouseEvent* event);
    void moveSelection(const QPoint& widgetPoint);
    void scrollAlong(const QPoint& widgetPoint);
    void showDragSize();
    void endGesture();
    bool commitSelection();
    void zoomToDrag(Qt::MouseButton button);
    void zoomByWheel(QWheelEvent* event);
    void gestureEvent(QGestureEvent* event);
    void swipeTriggered(const QSwipeGesture* swipe);

    QString m_fileName;
    PicturePainter m_painter;  // owns the picture
    TvkFileInfo m_fileInfo;
    int m_imageIndex = 0, m_imagesCount = 0;
    int m_displayScale = 1;
    bool m_isReducing = false;  // a thread is running BitmapLevels::reduce()

    unsigned m_flags = 0;
    bool m_tiled = false, m_useCheckerBoard = true;
    QColor m_backgroundColor = Qt::black, m_borderLineColor;
    QPixmap m_checkerPixmap;
    QString m_placeholder;

    QVector<int> m_zoomSteps;  // percent, ascending
    FitFlag m_fitMode = FitWindow;
    double m_zoom = 100, m_aspectRatio = 1;
    bool m_adjustZoomDpi = true;
    QSize m_zoomedSize{0, 0}, m_viewSize{0, 0};  // the zoomed picture in device pixels, and in logical ones
    double m_sizedForRatio = 1;                  // the device pixel ratio between them
    QPoint m_position, m_maxPosition;            // m_position is negative where the picture is centred

    QRect m_selection;
    SelectionDrag m_drag;
    SelectionConstraint m_constraint;
    SelectionGridType m_selectionGridType = SelectionFrame::Thirds;
    double m_selectionAngle = 0, m_startAngle = 0;
    Zone m_hitZone = SelectionFrame::Outside;

    QString m_templateText;
    std::unique_ptr<TemplateInfo> m_templateInfo;
    int m_textPosition = 0;
    InfoLabel *const m_infoLabel, *const m_sizeLabel;
    bool m_showGrid = false;
    GridSettings m_grid;
    QPointer<PanWidget> m_pan;
    QSize m_panSize;
    QPointer<MyHistogram> m_histogram;  // borrows the picture

    ButtonFlags m_buttonFeatures[5] = {ButtonSelects, ButtonZooms, 0, ButtonPans, 0};
    WheelFlags m_wheelFeature = WheelZooms, m_controlWheelFeature = WheelZooms;
    MouseMode m_mouseMode = Idle;
    bool m_dragZooms = false;
    QPoint m_pressAnchor;                // content point
    std::optional<QPoint> m_rightPress;  // reset once the mouse starts dragging
    struct SavedZoom {
        double zoom;
        FitFlag fit;
    };
    std::optional<SavedZoom> m_savedZoom;  // while a press shows the full size
    WheelNotches m_notches;
    bool m_handleEnterKey = true;
    QTimer* m_cursorTimer = nullptr;
};
