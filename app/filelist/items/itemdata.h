// One entry of a file list: a file, a folder, or ".." for the parent folder. Once added to a model, an entry
// is owned by it and used on the GUI thread only. Only methods that write, or are marked so, access the disk.
#pragma once

#include <QDateTime>
#include <QIcon>
#include <QImage>
#include <QStringList>
#include <QVector>
#include <memory>

#include "app/filelist/items/iteminfo.h"
#include "app/filelist/items/picturefacts.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "libtvk/api/bitmap.h"

class Description;
class TextPattern;
struct IPTC_DATA;
struct LoadedItem;
struct TvkFileInfo;

// A file's record in a picture catalogue.
struct DBInfo {
    int id = -1;
    int rating = 0, label = 0;
    bool tagged = false;
};

class ItemData {
public:
    enum Flag : unsigned {
        FlagThumbnailLoaded = 0x1,
        FlagInfoLoaded = 0x2,
        FlagHasFacts = 0x4,  // size and dates of the file are known
        FlagParentEntry = 0x10,
        FlagIptc = 0x20,
        FlagExif = 0x40,
        FlagXmp = 0x80,
        FlagGps = 0x100,
        FlagIcc = 0x200,
        FlagEmbeddedThumbnail = 0x400,
        FlagRotated = 0x800,
        FlagNothingToLoad = 0x2000,  // ".." and entries inside archives
        FlagTagged = 0x4000,
        FlagFaceTag = 0x10000,
        FlagRequested = 0x40000,  // a loader request is pending
        FlagSidecar = 0x80000,    // an XMP file beside the picture
        FlagSeen = 0x10000000,    // by the last folder scan
        FlagHidden = 0x20000000,
    };

    // Which kinds of files pass the filter.
    enum Filter : unsigned {
        FilterImages = 0x1,
        FilterAudio = 0x2,
        FilterMovies = 0x4,
        FilterText = 0x10,
        FilterArchives = 0x20,
        FilterDocuments = 0x40,  // PostScript and PDF
        FilterFolders = 0x80,
        FilterParentEntry = 0x100,
        FilterOthers = 0x200,
        FilterHideCustom1 = 0x400,
        FilterShowCustom2 = 0x800,
        FilterTaggedOnly = 0x1000,  // only works without other bits
    };

    explicit ItemData(std::unique_ptr<ItemInfo> file);
    explicit ItemData(const FileFacts& facts);
    static ItemData* parentOf(const QString& folder);  // the entry ".."
    ItemData(const ItemData& other);
    ItemData& operator=(const ItemData&) = delete;
    ~ItemData();

    const ItemInfo& file() const { return *m_file; }
    const FileFacts* facts() const;  // null for entries inside an archive
    bool hasFacts() const { return has(FlagHasFacts); }
    QString archivePath() const;  // empty unless the entry lies inside an archive
    QString fullFilename() const { return m_file->filePath(); }
    QString canonicalFullFilename() const { return m_file->canonicalFilePath(); }  // accesses the disk
    QString filename() const;  // ".." for the parent entry
    QString extension() const { return m_file->suffix(); }
    QString filenameWithoutExtension() const { return m_file->completeBaseName(); }
    QString pathname() const;  // of the folder, with its "/"
    QDateTime fileDate() const { return m_file->lastModified(); }
    QDateTime fileDateCreated() const { return m_file->birthTime(); }
    bool isHTML() const { return QStringList({"htm", "html", "url"}).contains(extension()); }
    bool isIcon() const { return extension() == "ico"; }
    bool isFolder() const { return m_file->isDir(); }
    unsigned fileFormat() const;            // FileKind bits
    void setFilename(const QString& name);  // call after the file was renamed

    void update(LoadedItem& result);  // moves the data out of result
    void update(const DBInfo& record);
    void reset();                                // discards the loaded info and the tag
    void reset(std::unique_ptr<ItemInfo> file);  // the same, for a file that changed
    void setRebuildThumbnail() { set(FlagThumbnailLoaded, false); }
    void setReloadMetadata();
    void dropThumbnail();  // it is reloaded when needed again

    const PictureFacts* picture() const { return m_picture.get(); }  // null when none is known
    bool hasLoadedInfo(bool thumbnail) const { return has(thumbnail ? FlagThumbnailLoaded : FlagInfoLoaded); }
    bool isOk() const { return has(FlagThumbnailLoaded); }
    bool isPicture() const { return m_picture && m_picture->width > 0; }
    bool isPicture(bool asksDisk) const;  // asksDisk: read the file if nothing is loaded yet
    bool isViewable() const;              // also true while nothing is loaded yet
    // Whether a larger thumbnail than the present one would look better at this size.
    bool needsThumbnail(const QSize& size) const;
    QString getType() const;  // human-readable file type
    bool pictureInfo(int& width, int& height, int& bitsPerPixel) const;
    QString embeddedComment() const;
    const QImage* getImage() const { return m_thumbnail.get(); }
    void setImage(const QImage& image) { setBitmap(image.isNull() ? nullptr : new QImage(image)); }
    void setBitmap(QImage* image) { m_thumbnail.reset(image); }  // takes ownership
    QIcon icon() const;
    // Synchronous alternative to the loader; reads from the disk. The caller frees the bitmap.
    bool createThumbnailForFolder(int width, int height, TVK_BITMAP* bitmap) const;
    // Applies the EXIF orientation to a thumbnail and shrinks it to fit. Returns false, changing nothing, if
    // it was not rotated.
    bool checkBitmap(TVK_BITMAP* bitmap, TVK_FILEINFO* info, int width, int height);

    // The text lines under the thumbnail, according to the global appearance settings.
    QVector<QString> getLabels() const;
    QString getTooltipsText(int row, int count, const QString& tmpl) const;

    bool has(unsigned flag) const { return m_flags & flag; }
    void setRequested(bool requested) { set(FlagRequested, requested); }
    void setFlag(bool seen) { set(FlagSeen, seen); }
    bool flag() const { return has(FlagSeen); }
    void setVisible(bool visible) { set(FlagHidden, !visible); }
    bool isVisible() const { return !has(FlagHidden); }
    void setTagged(bool tagged) { set(FlagTagged, tagged); }
    bool isTagged() const { return has(FlagTagged); }
    bool isDotDot() const { return has(FlagParentEntry); }
    bool isEditable() const { return !isDotDot(); }
    bool hasEXIF() const { return has(FlagExif); }
    bool hasEXIFDate() const { return has(FlagExif); }
    bool hasIPTC() const { return has(FlagIptc); }
    bool hasXMP() const { return has(FlagXmp); }
    bool hasGPS() const { return has(FlagGps); }
    bool hasICC() const { return has(FlagIcc); }
    bool hasFaceTag() const { return has(FlagFaceTag); }
    bool hasSidecar() const { return has(FlagSidecar); }
    bool isEmbeddedThumbnail() const { return has(FlagEmbeddedThumbnail); }
    bool isRotated() const { return has(FlagRotated); }
    bool canEditEXIF() const;
    bool canEditIPTC() const;

    int rating() const { return qMin(int(m_ratingAndLabel & 0xff), 5); }
    bool hasRating() const { return m_ratingAndLabel & 0xff; }
    int colourLabel() const { return qMin(int(m_ratingAndLabel >> 8 & 0xff), 9); }
    bool hasColourLabel() const { return m_ratingAndLabel >> 8 & 0xff; }
    static QString labelForColourLabel(int label);  // the label's text in XMP
    QString labelForColourLabel() const { return labelForColourLabel(colourLabel()); }

    // Whether the entry passes the filter. Pictures are recognised by extension if recognizeByExt is set,
    // otherwise by the loaded info.
    bool check(unsigned filter, bool recognizeByExt) const;

    // Metadata getters. All return empty values until the picture's info is loaded.
    QDateTime getEXIFDateTaken() const { return m_exifTaken; }
    QDateTime getEXIFDateModified() const { return m_exifModified; }
    QDate exifDateTaken() const { return m_exifTaken.date(); }
    QDate exifDateModified() const { return m_exifModified.date(); }
    int exifISO() const;
    QString exifMaker() const;
    QString exifModel() const;
    QString exifShutterSpeed() const;
    QString exifExposureTime() const;
    QString exifFocalLength() const;
    QString exifAperture() const;
    bool exifPosition(double* latitude, double* longitude) const;  // in degrees, south and west negative
    double exifLatitude() const;                                   // 0 without a position
    double exifLongitude() const;
    QString iptcField(int dataset) const;
    QStringList iptcKeywords() const;                                // sorted
    static QStringList iptcKeywords(const _tvk_metadatentry* list);  // in stored order
    QStringList iptcCategories() const;
    bool xmpKeywords(QStringList* flat, QStringList* hierarchical) const;
    QStringList keywords(bool fromXmp, bool withHierarchical) const;
    bool searchInIPTC(const TextPattern& pattern) const;
    bool searchInXMP(const TextPattern& pattern) const;

    // Methods that write to the file; stop the loader first. The entry reflects only what was actually
    // written, and false means that something was not. Camera raw files are never modified.
    typedef MyThumbSettings::MetadataSettings MetadataSettings;
    enum IptcUpdateMode : int {
        UpdateIptc,        // also writes the list's XMP packet unchanged
        UpdateIptcAndXmp,  // this mode and the next two derive the XMP from the IPTC record
        UpdateXmp,
        UpdateXmpAndIptc,  // always replaces list-valued fields
    };
    // These two do not update the entry.
    bool setRatingIntoMetadata(int rating, const MetadataSettings& settings);
    bool setLabelIntoMetadata(int label, const MetadataSettings& settings);
    bool setKeywords(const QStringList& paths);  // levels are separated by "|"
    bool setKeywords(const QStringList& flat, const QStringList& hierarchical,
                     const MetadataSettings& settings);
    bool updateKeywords(const QStringList& added, const QStringList& removed,
                        const MetadataSettings& settings);
    // description goes into the folder's comment file, fileComment into the picture. A null string leaves
    // that comment unchanged.
    bool setComment(const QString& description, const QString& fileComment, int codePage,
                    Description& descriptions, bool intoXmp);
    bool saveIPTC(const IPTC_DATA& record, _tvk_metadatentry*& list, IptcUpdateMode mode, bool replaceLists);
    bool setIPTC(const IPTC_DATA& record, _tvk_metadatentry*& list, IptcUpdateMode mode, bool keepDates,
                 bool replaceLists);
    bool cleanMetadata(unsigned flags);  // tvkRemoveFlags
    bool rotateExifThumbnail(int degrees);
    bool rename(const QString& name, bool isWhole);  // keeps the extension unless isWhole

    int row = -1;     // maintained by the model; -1 if not shown
    int dbId = -1;    // in a catalogue
    QString comment;  // from the folder's comment file

private:
    void set(unsigned flag, bool on) { m_flags = on ? m_flags | flag : m_flags & ~flag; }
    QString exifText(int tag) const;
    bool refresh(bool hasChanged);  // re-reads the file if hasChanged; returns hasChanged
    void takeInfo(TvkFileInfo& info);

    std::unique_ptr<ItemInfo> m_file;
    unsigned m_flags = 0;
    unsigned m_ratingAndLabel = 0;  // the rating in bits 0 to 7, the colour label in bits 8 to 15
    std::unique_ptr<PictureFacts> m_picture;
    std::unique_ptr<QImage> m_thumbnail;
    QDateTime m_exifTaken, m_exifModified;
};
