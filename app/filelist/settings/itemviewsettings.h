// How one list sorts, filters and describes its files. Members are named after their settings keys.
#pragma once

#include <QString>
#include <QStringList>

class QSettings;

class ItemViewSettings {
public:
    // The list's columns, plus other sort criteria. The values are stored in the settings.
    enum ColumnRole {
        CustomOrder = -999,  // made by the user, kept in the folder
        Unsorted = -998,     // as the files were added
        WholeName = -5,      // by the locale's rules alone
        Orientation = -4,
        KeepRole = -1,  // re-sort by the current criterion
        Name = 0,
        Number,
        Info,
        Size,
        ModifiedDate,
        CreatedDate,
        ExifDateTaken,
        Properties,
        PrintSize,
        Type,
        Rating,
        ColourLabel,
        Tag,
        Comment,
        Folder,
        Ratio,
        Width,
        Height,
        Dpi,
        Extension,
        ExifMaker,
        ExifModel,
        ExifIso,
        ExifShutterSpeed,
        ExifFocalLength,
        ExifAperture,
        ExifLatitude,
        ExifLongitude,
        IptcCaption,
        IptcCaptionWriter,
        IptcHeadline,
        IptcKeywords,
        IptcCategories,
        IptcByline,
        IptcBylineTitle,
        IptcCredit,
        IptcSource,
        IptcCopyright,
        IptcContact,
        IptcCity,
        IptcLocation,
        IptcState,
        IptcCountry,
        IptcObjectName,
        ExifDateModified,
        Categories,
        ExifExposureTime,
        ColumnCount,
    };

    // Which files show.
    enum FilterType {
        Images,
        Movies,
        Audio,
        Archives,
        Custom,  // as customFilter says
        AllFiles,
        Tagged,
        ImagesAndFolders,
        MoviesAndFolders,
        AudioAndFolders,
        ArchivesAndFolders,
    };

    ItemViewSettings();  // the defaults

    // These use the store's current group.
    void load(QSettings& store);
    void save(QSettings& store) const;

    bool onTheFly;  // thumbnails only for what is on the screen
    bool sizeInBytes;
    int commentField;    // 2 embedded comment, 3 folder's comment file, else the first non-empty
    int sort;            // ColumnRole
    int sortOrder;       // Qt::SortOrder
    int sortNameMethod;  // 0 numbers by their value, 1 by the locale's rules, 2 without regard to case
    bool mixFileFolder, allowCustomOrder, folderAlphabeticalSorting, useFileDateWhenNoExif, recognizeByExt,
        showHiddenFiles, showCompanionFiles;
    int filter;                              // FilterType
    unsigned customFilter, thumbnailFilter;  // ItemData's filter bits
    QStringList custom1Ext, custom2Ext;      // extensions for FilterHideCustom1 and FilterShowCustom2
    int viewAs, layout;
    bool useTooltips;
    QString tooltips, titleBarTemplate;  // text templates
};
