// The options of the file lists, shared by the whole program. Start-up reads them before a list or a thread
// exists; afterwards they are only read. Members bear the names of their keys.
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
        unsigned exportFlags;  // 1 XMP, 2 IPTC also for files without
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

        QString name, label;  // the program's and the user's
        QStringList read;     // what files call it
        QString write;
    };

    MyThumbSettings();  // the defaults

    void load(QSettings& store);
    void save(QSettings& store) const;

    // The label that a file's XMP names so, 0 for none.
    int colourLabelOf(const QString& xmpLabel) const;

    int openAction[7];
    unsigned searchFlags;  // ItemModel::SearchIn
    MetadataSettings metadata;
    QVector<ColorLabel> colorLabels;  // from 0, "uncoloured", on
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
    QStringList ratingLabel, ratingNames;  // the user's names of the ratings from 0 on, and the program's
    ItemAppearance appearance;
    ItemViewSettings viewSettings;
};
