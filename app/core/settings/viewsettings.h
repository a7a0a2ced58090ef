// The options of the picture viewer, group "Viewer". Members are named after their keys.
#pragma once

#include <QByteArray>
#include <QColor>
#include <QFont>
#include <QRect>
#include <QSize>
#include <QString>

class QSettings;

// The tables' ranges are applied on construction and in load() only. Code that assigns a member
// directly has to keep to them itself, for example 0.01 to 99.99 for gamma.
class ViewSettings {
public:
    ViewSettings();  // the defaults

    // Sets the table options anew: a missing key or a refused value gives the default, not the
    // value held before the call.
    void load(QSettings& store);
    void save(QSettings& store) const;

    bool inchPrintSize() const { return printSizeUnit == 0; }  // otherwise centimetres

    // Bit mask; load() may add bit 0x2 to the stored value.
    unsigned viewFilter;
    bool readAhead, cacheBehind, loop;
    int slideDelay;  // milliseconds
    int slideDir;
    bool adjustZoomDpi;
    int ratio;
    bool useAnimation;
    int fit, fullscreenFit, defaultFit, defaultFullscreenFit;
    bool resetFit, resetXY;
    int scrollbarValue;
    bool autoPlay, playVideo, loopVideo, hideScrollbar, useGamma;
    double gamma;
    bool useSharpen;
    int sharpen;
    bool highlightSelection;
    int selectionGrid;
    QRect savedSelection;
    bool useZoom;
    int zoomFixed;
    double zoomRelative;
    int lKeyLR, lKeyUD, spaceKey, lButtonAction, lButtonCtrlAction, mButtonAction, rButtonAction,
        rButtonCtrlAction, wheelAction, wheelCtrlAction;
    int zoomQuality, resizeFilter;
    QColor backColor;
    bool useChecker;
    QColor checkerColor1, checkerColor2;
    int checkBoardSize;
    QColor fullBackColor;
    bool full2Monitor, full2HideTB, full2HideSB, fullFloatView, fullHideMouse, useBorderLine;
    QColor borderLineColor;
    QString infoTemplate;
    bool infoHTMLTags;
    QString titleTemplate;
    QColor infoColor, infoBackColor;
    int infoOpacity;
    QFont infoFont;
    int infoPosition;
    bool infoOnlyFullscreen, pasteKeepRatio;
    QByteArray defaultFormat;  // short name
    QString saveFolder;
    bool useNewName, saveUseOrg, saveasUseFormat, saveCopy, iconSnapshot, usePan;
    QByteArray histoState;
    // Loaded only if both sides are within 0 to 9999: a stored 200 x 10000 gives the default 90 x
    // 90, not a trimmed size.
    QSize panSize;
    bool usePlaybar, useInfo, showRating, showRegion, multipleView;
    int maxViewTab;
    bool lastTab;
    QSize prevSize;
    bool lockZoom, lockZoomFlag, videoPlaybar;
    // 0 to 1 when loaded; a stored 1.5 gives 1.0 because that is the default, not because it is
    // cut to the limit.
    double audioVolume;
    bool hdpiPixel, useAlpha, statusBar, toolBar;
    int printSizeUnit;  // 0 inches
    // load() reads it, but save() does not write it.
    int maxCharsFilename;
    QColor clearColor;
};
