// The appearance of the thumbnail view's cells. Members are named after their settings keys. An unset colour
// is an invalid QColor and follows the desktop's palette.
#pragma once

#include <QColor>
#include <QFont>
#include <QHash>
#include <QString>
#include <QVector>

class QSettings;

class ItemAppearance {
public:
    // Bits of overlayIcons.
    enum OverlayIcon : unsigned {
        OverlayLink = 1,
        OverlayState = 2,  // an embedded preview, a person's name, an XMP file beside the picture
        OverlayRotated = 4,
        OverlayIptc = 8,
        OverlayExif = 16,
        OverlayXmp = 32,
        OverlayIcc = 64,
        OverlayGps = 128,
        OverlayTagBox = 256,
        OverlayRating = 512,
        OverlayColourLabel = 1024,
        OverlayCategory = 2048,
    };

    // If textColor is not set, backColor is applied as a tint over the desktop's colours.
    struct FormatColor {
        QString extension;  // or a format's short name in square brackets
        int formatIndex = -1;
        QColor backColor, textColor;
    };

    ItemAppearance();  // the defaults

    void load(QSettings& store);  // group "Appearance"
    void save(QSettings& store) const;

    // Looks up a file's colours by extension, then by format. The result's extension is empty if there is no
    // match.
    FormatColor getFileFormatColor(const QString& extension, int formatIndex) const;
    void buildFileFormatColorCache();  // call after changing formatColors

    int thumbWidth = 96, thumbHeight = 96;  // of the picture in a cell, in logical pixels
    int itemSpacing;
    bool useShadow;
    int borderSize;
    QColor borderColor;
    QVector<int> thumbLabels;       // the text lines under a picture, as template indices
    QVector<QString> customLabels;  // templates of the user-defined lines
    QColor defaultLabelColor, defaultLabelBColor;
    QVector<QColor> labelColors, labelBColors;  // text and background colour per line
    bool useLabelSpacing;
    int labelAlign;  // 0 left, 1 centre, else right
    QFont labelFont;
    bool useThumbBackColor;
    QColor thumbBackColor;
    int thumbBorderSize;
    QColor thumbBorderColor;
    int thumbPadding;
    unsigned overlayIcons;  // OverlayIcon
    bool hoverHighlight = true;
    QColor selectedColor;
    bool useFormatColor;
    QVector<FormatColor> formatColors;

private:
    QHash<QString, FormatColor> m_formatColorCache;
};
