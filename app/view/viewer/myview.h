// A panel that shows one file at a time: a picture, all pictures of an icon file, or a text.
#pragma once

#include <QStackedWidget>

#include "app/view/image/mybitmapview.h"

class BitmapLoadThread;
class QTextEdit;

class MyView : public QStackedWidget {
    Q_OBJECT

public:
    explicit MyView(QWidget* parent = nullptr);

    MyBitmapView* view() const { return m_bitmapView; }

    // These return true if the file is shown or being loaded, and false on failure or if it was already
    // shown.
    bool set(const QString& path, bool inBackground, bool force, bool keepSelection);
    bool set(const QFileInfo& file);
    bool set(const QString& path, const Bitmap& picture, const TvkFileInfo& info, bool keepSelection);
    bool loadSnapshot(const QString& path, const TvkFileInfo& info);  // the sheet of an icon file
    void snapshotOnOff();
    void clean();
    void clear();  // also cancels a running load
    void stopThread();
    void wait();                         // for the running load
    bool checkPDF(const QString& path);  // tells the user if PDF support is missing

    void setUsePreview(bool use) { m_usePreview = use; }  // show a fast low-resolution preview first
    void setResetXY(bool reset) { m_resetXY = reset; }    // scroll new pictures to the top left
    void setScrollBarValue(int singleStep);

    bool isOk() const;
    bool isBitmap() const { return m_bitmapView->hasPicture(); }
    bool isIcon() const;
    bool isRGB() const { return isBitmap() && m_bitmapView->bitmap().componentsPerPixel() > 2; }
    bool hasAlpha() const { return isBitmap() && m_bitmapView->bitmap().hasAlpha(); }
    bool hasTransparentIndex() const
    {
        return isBitmap() && m_bitmapView->bitmap().depth() <= 8;
    }  // or could have one
    bool useTransparentIndex() const { return m_bitmapView->useTransparentIndex(); }
    bool useAlpha() const { return channelViewed() == BitmapDisplay::TypeRGBA; }
    bool showMask() const { return channelViewed() == BitmapDisplay::TypeAlpha; }
    BitmapDisplay::Type channelViewed() const { return m_bitmapView->channel(); }
    bool lockZoom() const { return m_lockZoom; }
    int fit() const { return m_fit; }
    int zoom() const { return int(m_bitmapView->zoom()); }

public slots:
    void zoomIn() { m_bitmapView->zoomIn(); }
    void zoomOut() { m_bitmapView->zoomOut(); }
    void zoom100() { m_bitmapView->zoom100(); }
    void setZoom(int zoom) { m_bitmapView->setZoom(zoom); }
    void setFit(int fit);
    void toggleLockZoom();
    void toggleUseTranspIndex() { m_bitmapView->setUseTransparentIndex(!useTransparentIndex()); }
    void toggleUseAlphaChannel();
    void toggleShowAlpha() { toggleChannel(BitmapDisplay::TypeAlpha); }
    void toggleShowRed() { toggleChannel(BitmapDisplay::TypeRed); }
    void toggleShowGreen() { toggleChannel(BitmapDisplay::TypeGreen); }
    void toggleShowBlue() { toggleChannel(BitmapDisplay::TypeBlue); }
    void toggleTiled() { m_bitmapView->setTiled(!m_bitmapView->isTiled()); }
    void onLockZoomRequested();

signals:
    void loaded(const QString& path, bool isShown);
    void mouseWheel(int delta);
    void doubleClicked(Qt::MouseButtons buttons);
    void middleClicked();
    void buttonClicked(int button);
    void enterKeyPressed();
    void upKeyPressed();
    void downKeyPressed();
    void leftKeyPressed();
    void rightKeyPressed();

private:
    bool showQuickPreview(const QString& path);
    void startLoader(const QString& path, const QSize& previewSize);
    void onLoaded(const QString& path, bool isLoaded, bool isFull);
    bool loadDirectly(const QString& path);
    bool loadIcon(const QString& path);
    bool loadBestIcon(const QString& path);
    bool showText(const QString& path);
    bool showPicture(const QString& path, const Bitmap& picture, const TvkFileInfo& info);
    void beginPicture(const QString& path);
    void finishPicture();
    void showPage(QWidget* page);
    void toggleChannel(BitmapDisplay::Type channel);

    MyBitmapWidget* const m_bitmapWidget;
    MyBitmapView* const m_bitmapView;
    QTextEdit* const m_textEdit;
    BitmapLoadThread* const m_loader;
    QString m_filename, m_loadingFilename;
    MyBitmapView::FitFlag m_fit = MyBitmapView::BestFit;
    bool m_usePreview = false, m_snapshot = false, m_lockZoom = false, m_resetXY = true;
    QRect m_keptSelection;  // kept until the next picture is loaded at full size
};
