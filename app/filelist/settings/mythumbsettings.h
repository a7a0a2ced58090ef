// The global options of the file lists. Loaded at start-up, before any list or thread exists, and read-only
// afterwards. Members are named after their settings keys.
#pragma once

#include <QColor>
#include <QSize>
#include <QStringList>
#include <QVector>

#include "app/core/files/xmpsidecar.h"
#include "app/core/singleton.h"
#include "app/filelist/delegates/itemappearance.h"
#include "app/filelist/settings/itemviewsettings.h"

class MyThumbSettings {
public:
    // How ratings, labels, keywords and comments are written into files.
    struct MetadataSettings {
        bool importKeywords, updateFileChanged, exportKeywords, applyParent;
        unsigned exportFlags;  // blocks to create if the file lacks them: 1 XMP, 2 IPTC
        bool readHierarchical, writeHierarchical;
        unsigned characters;
        bool useOther, updateSidecar, useFilenameXmp;
        bool sidecarJPEG, sidecarPNG, sidecarRAW, sidecarMovie, sidecarOther, importFace;
        bool xmpRating, xmpLabel, xmpComment;

        XmpSidecars sidecars() const
        {
            return {sidecarJPEG, sidecarPNG, sidecarRAW, sidecarMovie, sidecarOther};
        }
    };

    struct ColorLabel {
        QString shownName() const { return label.isEmpty() ? name : label; }

        QString name, label;  // built-in name, user-defined name
        QStringList read;     // XMP label texts recognised as this label
        QString write;
    };

    MyThumbSettings();  // the defaults

    void load(QSettings& store);
    void save(QSettings& store) const;

    // The index of the colour label for an XMP label text, or 0 if there is none.
    int colourLabelOf(const QString& xmpLabel) const;

    int openAction[7];
    unsigned searchFlags;  // ItemModel::SearchIn
    MetadataSettings metadata;
    QVector<ColorLabel> colorLabels;  // index 0 is "uncoloured"
    int defaultCodec, commentCodec, exifCodec;
    bool utf8Save, useUtf8ForDescription, forceUtf8ForDescription;
    bool catMatchAll, catFirst;
    int catMode;
    bool keyDelayedPrev, selectOnEnterFolder, newFilesAtBottom;
    bool rotationKeepDate, rotationChangeExif, rotationUseLossless;
    bool useThumbSize;
    QSize customThumbSize, thumbSize;
    int thumbsPerColumn;
    bool use4VideoThumb, use4Thumb;
    QColor folderColor1, folderColor2, folderColor3, folderColor4, folderColor5;
    bool toolBar, statusBar, smallToolBar, showPaneTitle, vTabs;
    int statusBarFlags, statusBarDate, statusBarMargin, toolbarFlags, littleBarVersion, scanHeaders;
    QString categoryStatus;
    bool favShowFiles, favSetFocus, templateXMP;
    int audioVolume;
    QColor prevBackColor;
    bool useRating, scrollPerThumb;
    int tagReset;
    QStringList ratingLabel, ratingNames;  // user-defined and built-in names, indexed by rating
    ItemAppearance appearance;
    ItemViewSettings viewSettings;
};
